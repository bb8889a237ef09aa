// Tap weights: how much each of the source samples around a position adds to the resized sample.
#pragma once

#include <cstdint>

namespace vorlinde {

// A position lies `fraction` behind source sample s, 0 to 1. The four weights of its record belong to the samples s - 1
// to s + 2. They are not normalised: their sum is 1 up to rounding.
void BuildCubicLagrangeWeights(const float* fractions, int32_t count, float* weights);
void BuildCubicBSplineWeights(const float* fractions, int32_t count, float* weights);
void BuildCubicCatmullRomWeights(const float* fractions, int32_t count, float* weights);
void BuildCubicB05C03Weights(const float* fractions, int32_t count, float* weights);

// Six weights for the samples s - 2 to s + 3, which add up to 1.
void BuildLanczosWeights(const float* fractions, int32_t count, float* weights);

// The Lanczos kernel with three lobes, sinc(x) sinc(x / 3), at x = 0, 0.01, 0.02 to 3. Zeros follow.
extern const float LanczosKernelSamples[304];

}  // namespace vorlinde
