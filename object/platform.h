// What the object takes from the platform, beside the conventions that hosts see.
#pragma once

#include <mutex>

namespace vorlinde {

// A critical section, entered and left through `section`.
struct CCritSect {
  virtual ~CCritSect() = default;
  std::mutex section;
};

}  // namespace vorlinde
