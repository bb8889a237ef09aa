/*
 * Checks the builders of filter weights on their own, with no images or kernels involved. Each
 * test asks for the record of one fraction at a time and compares it with a kernel evaluated in
 * double at the distance of each tap. Dense sweeps over the fractions allow a small error, while
 * chosen fractions must give exact floats.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "resize/weights.h"

namespace vorlinde {
namespace {

// --- weights

using BuildWeights = void (*)(const float* fractions, int32_t count, float* weights);

template <int kTaps>
std::vector<float> Weights(BuildWeights build, float fraction) {
  std::vector<float> weights(kTaps);
  build(&fraction, 1, weights.data());
  return weights;
}

// The two-parameter family of cubics that the B-spline, Catmull-Rom and the one between them belong to.
double MitchellNetravali(double b, double c, double x) {
  // The kernel is even, so the sign of a distance does not matter.
  x = std::abs(x);
  if (x < 1) return ((12 - 9 * b - 6 * c) * x * x * x + (-18 + 12 * b + 6 * c) * x * x + 6 - 2 * b) / 6;
  if (x < 2) {
    // At x = 1 with b = 1 and c = 0 this gives (-1 + 6 - 12 + 8) / 6 = 1/6, the outer weight of
    // the B-spline on a whole position.
    return ((-b - 6 * c) * x * x * x + (6 * b + 30 * c) * x * x + (-12 * b - 48 * c) * x + 8 * b + 24 * c) / 6;
  }
  return 0;
}

// The cubic through the nodes -1, 0, 1 and 2 that is 1 at one of them and 0 at the others.
double Lagrange(int node, double t) {
  double product = 1;
  for (int other = -1; other <= 2; ++other) {
    // For node 1 and t = 0.25 the factors are 1.25 / 2, 0.25 / 1 and -1.75 / -1, whose product is
    // 35/128.
    if (other != node) product *= (t - other) / (node - other);
  }
  return product;
}

TEST(Weights, CubicsFollowTheirKernels) {
  for (int i = 0; i <= 64; ++i) {
    const float t = static_cast<float>(i) / 64;
    const auto lagrange = Weights<4>(BuildCubicLagrangeWeights, t), spline = Weights<4>(BuildCubicBSplineWeights, t),
               catmullRom = Weights<4>(BuildCubicCatmullRomWeights, t),
               between = Weights<4>(BuildCubicB05C03Weights, t);
    for (int tap = 0; tap < 4; ++tap) {
      // The four taps surround the position, which lies between tap 1 and tap 2.
      const double distance = tap - 1 - t;
      EXPECT_NEAR(lagrange[tap], Lagrange(tap - 1, t), 1e-7) << t;
      EXPECT_NEAR(spline[tap], MitchellNetravali(1, 0, distance), 1e-7) << t;
      EXPECT_NEAR(catmullRom[tap], MitchellNetravali(0, 0.5, distance), 1e-7) << t;
      EXPECT_NEAR(between[tap], MitchellNetravali(0.5, 0.3, distance), 1e-7) << t;
    }
  }
}

TEST(Weights, CubicsAreExactWhereFloatsAre) {
  using Record = std::vector<float>;
  for (const auto build : {BuildCubicLagrangeWeights, BuildCubicCatmullRomWeights}) {
    // On a pixel these two cubics return that pixel alone, unlike the B-spline below, which still
    // blends in its neighbours.
    EXPECT_EQ(Weights<4>(build, 0), (Record{0, 1, 0, 0}));
    EXPECT_EQ(Weights<4>(build, 1), (Record{0, 0, 1, 0}));
    EXPECT_EQ(Weights<4>(build, 0.5f), (Record{-1 / 16.f, 9 / 16.f, 9 / 16.f, -1 / 16.f}));
  }
  EXPECT_EQ(Weights<4>(BuildCubicLagrangeWeights, 0.25f), (Record{-7 / 128.f, 105 / 128.f, 35 / 128.f, -5 / 128.f}));
  EXPECT_EQ(Weights<4>(BuildCubicCatmullRomWeights, 0.25f), (Record{-9 / 128.f, 111 / 128.f, 29 / 128.f, -3 / 128.f}));
  EXPECT_EQ(Weights<4>(BuildCubicBSplineWeights, 0), (Record{1 / 6.f, 2 / 3.f, 1 / 6.f, 0}));
  EXPECT_EQ(Weights<4>(BuildCubicB05C03Weights, 0.5f), (Record{-13 / 480.f, 253 / 480.f, 253 / 480.f, -13 / 480.f}));
}

double Lanczos(double x) {
  const double angle = M_PI * std::abs(x);
  // At x = 1.5 this is 3 * -1 * 1 / (1.5 * pi)^2, about -0.135: the first lobe beside the centre
  // is negative.
  return x == 0 ? 1 : angle >= 3 * M_PI ? 0 : 3 * std::sin(angle) * std::sin(angle / 3) / (angle * angle);
}

TEST(Weights, LanczosFollowsItsKernelAndAddsUpToOne) {
  for (int i = 0; i < 304; ++i) EXPECT_NEAR(LanczosKernelSamples[i], Lanczos(i / 100.0), 1e-7) << i;
  for (int i = 0; i <= 300; ++i) {
    const float t = static_cast<float>(i) / 300;
    const auto weights = Weights<6>(BuildLanczosWeights, t);
    double exact[6], exactSum = 0, sum = 0;
    // Stores each raw value while adding it up; the comparison divides by the sum because the
    // builder's weights have to total 1.
    for (int tap = 0; tap < 6; ++tap) exactSum += exact[tap] = Lanczos(tap - 2 - t);
    for (int tap = 0; tap < 6; ++tap) {
      EXPECT_NEAR(weights[tap], exact[tap] / exactSum, 1e-4) << t;  // the table is read with straight lines
      sum += weights[tap];
    }
    EXPECT_NEAR(sum, 1, 3e-7) << t;
  }
  EXPECT_EQ(Weights<6>(BuildLanczosWeights, 0), (std::vector<float>{0, 0, 1, 0, 0, 0}));
  EXPECT_EQ(Weights<6>(BuildLanczosWeights, 1), (std::vector<float>{0, 0, 0, 1, 0, 0}));
}

}  // namespace
}  // namespace vorlinde
