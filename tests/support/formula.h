// The one way to hold an operation on images against a plain formula.
#pragma once

#include <functional>
#include <type_traits>

#include "core/status.h"
#include "tests/support/image.h"

namespace vorlinde::test {

template <class Src>
struct FormulaCases {
  PixelType type = PixelType::C1;
  Border border = {};    // of the source
  bool upwards = true;   // the operation takes negative steps
  bool inPlace = false;  // source and destination are one image
  std::function<void(const TestImage<Src>&)> fill = [](const TestImage<Src>& src) { FillRandom(src, 1); };
};

// Runs operation(src, dst) for every image case at every level; it returns Ok or nothing. Each sample must become
// formula(src, old destination, x, y, sample), bit for bit. Kept fourth samples must stay, and the memory of both
// images lacks the last of them.
template <class Src, class Dst = Src, class Operation, class Formula>
void ExpectFormula(const FormulaCases<Src>& cases, Operation operation, Formula formula) {
  const int samples = SamplesOf(cases.type), channels = ChannelsOf(cases.type);
  ForEachImageCase([&](ImageCase c) {
    if (c.layout.upwards && !cases.upwards) return;
    c.layout.missingSamples = c.dstLayout.missingSamples = samples - channels;
    const TestImage<Src> src(c.size, samples, c.layout, cases.border);
    const TestImage<Dst> old(c.size, samples, cases.inPlace ? c.layout : c.dstLayout);
    cases.fill(src);
    FillRandom(old, 2);
    if (cases.inPlace) old.fill([&](int x, int y, int s) { return static_cast<Dst>(src.get(x, y, s)); });
    const TestImage<Dst> expected(old);
    expected.fill([&](int x, int y, int s) {
      return s < channels ? static_cast<Dst>(formula(src, old, x, y, s)) : old.get(x, y, s);
    });
    ForEachLevel([&] {
      const TestImage<Dst> dst(old);
      const TestImage<Src>* from = &src;
      if constexpr (std::is_same_v<Src, Dst>) from = cases.inPlace ? &dst : &src;
      if constexpr (std::is_void_v<decltype(operation(src, dst))>) {
        operation(*from, dst);
      } else {
        ASSERT_EQ(operation(*from, dst), Status::Ok);
      }
      ExpectSameImage(expected, dst);
    });
  });
}

}  // namespace vorlinde::test
