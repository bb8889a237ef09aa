/*
 * Times dilation for each pairing of a pixel format with a mask shape. Add loops over the shapes
 * and gives each benchmark a setup that builds mask, state and images, and returns the closure to
 * be run. Only the dilation itself is in that closure; it keeps state and images alive through
 * shared pointers.
 */
#include "morphology/morphology.h"

#include <cmath>
#include <memory>
#include <string>
#include <vector>

#include "benchmarks/support/benchmark.h"

namespace vorlinde::bench {
namespace {

struct Shape {
  const char* name;
  int side;
  bool (*isSet)(int x, int y);  // counted from the centre
};

constexpr auto kAll = [](int, int) { return true; };
// The disc reaches 7 cells from its centre: (7, 2) is in at 7.28, (7, 3) is out at 7.62. The last
// shape is a checkerboard that includes the centre.
constexpr Shape kShapes[] = {
    {"3 x 3", 3, kAll},
    {"15 x 15", 15, kAll},
    {"63 x 63", 63, kAll},
    {"disc of 15", 15, [](int x, int y) { return std::hypot(x, y) <= 7.5; }},
    {"13 cells of 5 x 5", 5, [](int x, int y) { return (x + y) % 2 == 0; }},
};

// A -0 in every row keeps floats of one channel from the faster way that other rows take.
template <class T, class Create, class Dilate>
void Add(const std::string& format, int samples, Create create, Dilate dilate, bool negativeZeros = false) {
  for (const Shape& shape : kShapes) {
    const int64_t bytes = int64_t{kFullHd.width} * kFullHd.height * samples * sizeof(T);
    // Constructing the object is enough; it is not kept. The closure copies the shape, not the
    // loop's reference.
    Benchmark("morphology/dilate " + format + ", " + shape.name, bytes, [=] {
      const int side = shape.side, centre = side / 2;
      std::vector<uint8_t> mask(side * side);
      // Row by row: in a side of 5, i = 7 is column 2, row 1, so x = 0 and y = -1.
      for (int i = 0; i < side * side; ++i) mask[i] = shape.isSet(i % side - centre, i / side - centre);
      MorphologyState* created = nullptr;
      create(kFullHd.width, mask.data(), {side, side}, {centre, centre}, &created);
      const std::shared_ptr<MorphologyState> state(created, FreeMorphologyState);
      auto src = std::make_shared<BenchImage<T>>(kFullHd, samples),
           dst = std::make_shared<BenchImage<T>>(kFullHd, samples);
      // One sample per row is enough. The flag is set for floats only, since integers have no -0.
      for (int y = 0; negativeZeros && y < kFullHd.height; ++y) *Rows{src->data(), src->step()}[y] = -T{0};
      return [=] {
        dilate(src->data(), src->step(), dst->data(), dst->step(), kFullHd, BorderType::Replicate, state.get());
      };
    });
  }
}

// Runs the registrations during static initialisation; the value itself is not used.
[[maybe_unused]] const bool kRegistered = [] {
  Add<uint8_t>("U8C1", 1, CreateMorphologyState_U8C1, Dilate_U8C1);
  Add<uint8_t>("U8C4", 4, CreateMorphologyState_U8C4, Dilate_U8C4);
  Add<float>("F32C1", 1, CreateMorphologyState_F32C1, Dilate_F32C1);
  Add<float>("F32C1 with -0", 1, CreateMorphologyState_F32C1, Dilate_F32C1, true);
  Add<float>("F32C4", 4, CreateMorphologyState_F32C4, Dilate_F32C4);
  return true;
}();

}  // namespace
}  // namespace vorlinde::bench
