/*
 * Turns fractional positions into weight records for resizing, four weights per position for the
 * cubic kernels and six for Lanczos. The cubic builders differ only in the two polynomials they
 * hand to BuildCubicWeights, which measures the distance of each tap and picks the piece. The
 * Lanczos builder instead interpolates in a table and divides by the sum of its taps. Records are
 * written back to back in the order of the fractions, so the caller's buffer must hold 4 or 6
 * floats for each of them.
 */
#include "resize/weights.h"

#include <cmath>

namespace vorlinde {

// Every digit decides last bits of all Lanczos results, so this is a table and not a formula.
// clang-format off
const float LanczosKernelSamples[304] = {
    1, 0.9998172f, 0.9992691f, 0.99835597f, 0.99707854f, 0.99543775f, 0.99343479f, 0.99107116f,
    0.98834857f, 0.98526905f, 0.98183484f, 0.97804848f, 0.97391274f, 0.96943065f, 0.96460551f, 0.95944083f,
    0.95394041f, 0.94810825f, 0.94194861f, 0.93546598f, 0.92866508f, 0.92155084f, 0.91412844f, 0.90640325f,
    0.89838086f, 0.89006705f, 0.88146782f, 0.87258936f, 0.86343804f, 0.85402041f, 0.8443432f, 0.83441331f,
    0.82423782f, 0.81382393f, 0.80317902f, 0.7923106f, 0.78122632f, 0.76993397f, 0.75844143f, 0.74675673f,
    0.73488799f, 0.72284344f, 0.71063138f, 0.69826021f, 0.68573842f, 0.67307456f, 0.66027722f, 0.64735508f,
    0.63431684f, 0.62117126f, 0.6079271f, 0.59459318f, 0.58117831f, 0.56769132f, 0.55414102f, 0.54053625f,
    0.52688579f, 0.51319843f, 0.49948291f, 0.48574795f, 0.4720022f, 0.45825427f, 0.44451272f, 0.43078603f,
    0.4170826f, 0.40341077f, 0.38977876f, 0.37619472f, 0.36266668f, 0.3492026f, 0.33581027f, 0.32249739f,
    0.30927154f, 0.29614016f, 0.28311053f, 0.27018982f, 0.25738503f, 0.24470302f, 0.23215046f, 0.21973389f,
    0.20745967f, 0.19533398f, 0.18336282f, 0.17155202f, 0.15990722f, 0.14843387f, 0.13713723f, 0.12602235f,
    0.11509409f, 0.10435713f, 0.09381591f, 0.08347468f, 0.07333749f, 0.06340817f, 0.05369032f, 0.04418737f,
    0.03490249f, 0.02583867f, 0.01699865f, 0.00838497f, -0.0f, -0.00815418f, -0.01607575f, -0.02376296f,
    -0.03121437f, -0.03842875f, -0.04540507f, -0.05214252f, -0.0586405f, -0.06489863f, -0.07091672f, -0.07669481f,
    -0.08223311f, -0.08753206f, -0.09259231f, -0.09741466f, -0.10200016f, -0.10635f, -0.11046559f, -0.11434852f,
    -0.11800055f, -0.12142361f, -0.12461983f, -0.12759148f, -0.13034101f, -0.13287102f, -0.13518427f, -0.13728368f,
    -0.13917231f, -0.14085335f, -0.14233013f, -0.14360613f, -0.14468493f, -0.14557026f, -0.14626594f, -0.14677591f,
    -0.14710422f, -0.147255f, -0.14723253f, -0.1470411f, -0.14668514f, -0.14616913f, -0.14549763f, -0.14467528f,
    -0.14370676f, -0.14259682f, -0.14135025f, -0.13997188f, -0.13846659f, -0.13683929f, -0.13509491f, -0.13323841f,
    -0.13127476f, -0.12920895f, -0.12704595f, -0.12479076f, -0.12244837f, -0.12002373f, -0.1175218f, -0.11494753f,
    -0.11230581f, -0.10960153f, -0.10683952f, -0.10402459f, -0.1011615f, -0.09825495f, -0.0953096f, -0.09233003f,
    -0.0893208f, -0.08628636f, -0.08323111f, -0.08015938f, -0.07707542f, -0.07398338f, -0.07088735f, -0.06779134f,
    -0.06469923f, -0.06161485f, -0.0585419f, -0.05548401f, -0.05244469f, -0.04942735f, -0.0464353f, -0.04347174f,
    -0.04053976f, -0.03764233f, -0.03478233f, -0.03196251f, -0.02918549f, -0.02645381f, -0.02376987f, -0.02113595f,
    -0.01855422f, -0.01602673f, -0.01355541f, -0.01114206f, -0.00878839f, -0.00649595f, -0.0042662f, -0.00210048f,
    0, 0.00203414f, 0.00400096f, 0.00589959f, 0.00772927f, 0.00948938f, 0.01117937f, 0.01279883f,
    0.01434746f, 0.01582505f, 0.01723149f, 0.01856681f, 0.01983109f, 0.02102456f, 0.0221475f, 0.02320032f,
    0.0241835f, 0.02509762f, 0.02594335f, 0.02672142f, 0.02743268f, 0.02807803f, 0.02865846f, 0.02917501f,
    0.02962883f, 0.03002109f, 0.03035307f, 0.03062607f, 0.03084148f, 0.03100073f, 0.0311053f, 0.03115671f,
    0.03115656f, 0.03110645f, 0.03100804f, 0.03086302f, 0.03067312f, 0.0304401f, 0.03016572f, 0.02985179f,
    0.02950014f, 0.02911259f, 0.02869101f, 0.02823726f, 0.02775319f, 0.02724069f, 0.02670162f, 0.02613786f,
    0.02555128f, 0.02494374f, 0.02431709f, 0.02367315f, 0.02301376f, 0.02234072f, 0.02165582f, 0.0209608f,
    0.02025741f, 0.01954735f, 0.01883231f, 0.01811392f, 0.0173938f, 0.01667352f, 0.01595463f, 0.01523861f,
    0.01452694f, 0.01382101f, 0.01312221f, 0.01243185f, 0.01175122f, 0.01108154f, 0.01042399f, 0.0097797f,
    0.00914975f, 0.00853517f, 0.00793692f, 0.00735593f, 0.00679305f, 0.0062491f, 0.00572484f, 0.00522095f,
    0.00473809f, 0.00427684f, 0.00383773f, 0.00342123f, 0.00302778f, 0.00265773f, 0.00231139f, 0.00198902f,
    0.00169082f, 0.00141694f, 0.00116746f, 0.00094244f, 0.00074186f, 0.00056567f, 0.00041376f, 0.00028596f,
    0.00018208f, 0.00010186f, 0.00004501f, 0.00001118f, 0, 0, 0, 0,
};
// clang-format on

namespace {

// A kernel function in two pieces, for taps less than 1 and less than 2 away; it is zero beyond, and 1 for NaN.
template <class Inner, class Outer>
void BuildCubicWeights(const float* fractions, int32_t count, float* weights, Inner inner, Outer outer) {
  // The 64-bit index keeps 4 * i from overflowing for large counts. A count of zero or less writes
  // nothing.
  for (int64_t i = 0; i < count; ++i) {
    // Signed distance from the position to tap s - 1. A fraction of 0.25 gives -1.25, so the four
    // taps lie 1.25, 0.25, 0.75 and 1.75 away.
    const float first = -1 - fractions[i];
    for (int tap = 0; tap < 4; ++tap) {
      // The distance is rounded as a float and only then widened, so moving this sum to double
      // would change last bits.
      const double x = std::abs(first + static_cast<float>(tap));
      // The order of the tests matters: a distance of exactly 1 takes the outer piece, exactly 2
      // gives zero, and NaN fails all three comparisons and ends at 1.
      const double weight = x >= 2 ? 0 : x < 1 ? inner(x, x * x) : x >= 1 ? outer(x, x * x) : 1;
      weights[4 * i + tap] = static_cast<float>(weight);
    }
  }
}

}  // namespace

void BuildCubicLagrangeWeights(const float* fractions, int32_t count, float* weights) {
  // Halfway between two samples the outer taps get -0.0625 and the inner ones 0.5625. At a
  // fraction of 0.25 the first tap gets about -0.0547, where Catmull-Rom gives about -0.0703.
  BuildCubicWeights(
      fractions, count, weights, [](double x, double xx) { return (x * xx - x) * 0.5 + (1 - xx); },
      [](double x, double xx) { return (-1 / 6.0 * xx - 11 / 6.0) * x + (xx + 1); });
}

void BuildCubicBSplineWeights(const float* fractions, int32_t count, float* weights) {
  // This kernel smooths even on a sample: a fraction of 0 gives 1/6, 2/3, 1/6 and 0, so the source
  // value is not reproduced.
  BuildCubicWeights(
      fractions, count, weights, [](double x, double xx) { return x * xx * 0.5 + 2 / 3.0 - xx; },
      [](double x, double xx) { return x * xx * (-1 / 6.0) + 4 / 3.0 + xx - x - x; });
}

void BuildCubicCatmullRomWeights(const float* fractions, int32_t count, float* weights) {
  // The inner piece is 1 at distance 0 and the outer one is 0 at distance 1, so a fraction of 0
  // returns the source sample unchanged.
  BuildCubicWeights(
      fractions, count, weights, [](double x, double xx) { return (x * 1.5 - 2.5) * xx + 1; },
      [](double x, double xx) { return (-0.5 * x + 2.5) * xx + (2 - 4 * x); });
}

void BuildCubicB05C03Weights(const float* fractions, int32_t count, float* weights) {
  // The coefficients are those of the two-parameter cubic family with B = 0.5 and C = 0.3. A
  // fraction of 0 gives 1/12, 5/6, 1/12 and 0, a milder smoothing than the B-spline.
  BuildCubicWeights(
      fractions, count, weights, [](double x, double xx) { return (x * 0.95 - 1.7) * xx + 5 / 6.0; },
      [](double x, double xx) { return (-23 / 60.0 * x + 2) * xx + (28 / 15.0 - 3.4 * x); });
}

void BuildLanczosWeights(const float* fractions, int32_t count, float* weights) {
  for (int64_t i = 0; i < count; ++i, weights += 6) {
    // Signed distance to tap s - 2; a fraction of 0.25 puts the six taps 2.25, 1.25, 0.25, 0.75,
    // 1.75 and 2.75 away.
    const float first = -2 - fractions[i];
    float sum = 0;
    for (int tap = 0; tap < 6; ++tap) {
      const float x = std::abs(static_cast<float>(tap) + first);
      float weight = 0;
      // This bound keeps the table index in range. A fraction of 1 puts the first tap exactly 3
      // away, and it keeps the weight 0.
      if (x < 3) {
        const float position = x * 100;
        // The distance is not negative, so the cast rounds down to the entry at or before the
        // position.
        const int index = static_cast<int>(position);
        const float* sample = LanczosKernelSamples + index;
        // Linear interpolation between two entries: a distance of 0.255 is position 25.5, halfway
        // between 0.89006705 and 0.88146782, so about 0.88577. The entries past 3 let sample[1] be
        // read at the end of the kernel.
        weight = (sample[1] - sample[0]) * (position - static_cast<float>(index)) + sample[0];
      }
      weights[tap] = weight;
      sum += weight;
    }
    // The raw taps do not quite add up to 1. At a fraction of 0.5 their sum is about 0.9943, and
    // dividing lifts the two middle weights from 0.6079 to 0.6114.
    for (int tap = 0; tap < 6; ++tap) weights[tap] /= sum;
  }
}

}  // namespace vorlinde
