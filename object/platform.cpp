/*
 * Runs DllMain as the library is loaded and unloaded, ignoring its result.
 */
#include "object/platform.h"

namespace vorlinde {
namespace {

[[gnu::constructor]] void OnLoad() { DllMain(LoaderEvent::ProcessAttach); }
[[gnu::destructor]] void OnUnload() { DllMain(LoaderEvent::ProcessDetach); }

}  // namespace
}  // namespace vorlinde
