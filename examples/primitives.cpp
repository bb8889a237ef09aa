// A program that is linked with the primitives: it paints a picture and sends it through each family.
//
//   primitives DIRECTORY
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <random>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "core/border.h"
#include "core/channels.h"
#include "core/cpu_info.h"
#include "filters/bilateral.h"
#include "filters/convolution/convolution.h"
#include "filters/fixed/fixed_filter.h"
#include "filters/wiener.h"
#include "morphology/morphology.h"
#include "png.h"
#include "region_resize/region_resize.h"
#include "scene.h"
#include "warp/warp.h"

using namespace vorlinde;

namespace {

constexpr ImageSize kSize{kWidth / 2, kHeight / 2};
constexpr ImageRect kAll{0, 0, kSize.width, kSize.height};

// A negative status is an error, and nothing has been written. A positive one is a warning.
void Check(Status status, const std::string& what) {
  const int code = static_cast<int>(status);
  if (code < 0) throw std::runtime_error(what + ": error " + std::to_string(code));
  if (code > 0) std::printf("  %s: warning %d\n", what.c_str(), code);
}

// R, G, B, A bytes, or one channel, inside a border. All start as 255.
class Image {
 public:
  explicit Image(ImageSize size = kSize, int samples = 4, int border = 0)
      : size_(size),
        step_((size.width + 2 * border) * samples),
        first_(border * (step_ + samples)),
        memory_(size_t(step_) * (size.height + 2 * border), 255) {}

  uint8_t* data() { return memory_.data() + first_; }
  const uint8_t* data() const { return memory_.data() + first_; }
  int32_t step() const { return step_; }
  ImageSize size() const { return size_; }

  // Filters read around their source, and what lies there is the caller's. Here it repeats the edge.
  Image WithBorder(int border) const {
    Image framed(size_, 4, border);
    Check(CopyReplicateBorder_U8C4(data(), step_, size_, framed.memory_.data(), framed.step_,
                                   {size_.width + 2 * border, size_.height + 2 * border}, border, border),
          "border");
    return framed;
  }

 private:
  ImageSize size_;
  int32_t step_, first_;
  std::vector<uint8_t> memory_;
};

// A part of the evening, with stars.
Image Paint() {
  Image image;
  std::minstd_rand random;
  uint8_t* sample = image.data();
  for (int y = 0; y < kSize.height; ++y) {
    for (int x = 0; x < kSize.width; ++x) {
      const bool star = y < 80 && random() % 900 == 0;
      for (const int channel : {2, 1, 0, 3})
        *sample++ = star ? 255 : uint8_t(255 * Landscape(180 + x * 3 / 2, y * 3 / 2, channel));
    }
  }
  return image;
}

Image AddNoise(Image image) {
  std::minstd_rand random;
  for (int i = 0; i < image.step() * kSize.height; ++i) {
    int noise = 0;
    for (int dice = 0; dice < 4; ++dice) noise += int(random() % 25) - 12;
    if (i % 4 != 3) image.data()[i] = uint8_t(std::clamp(image.data()[i] + noise, 0, 255));
  }
  return image;
}

// A region resize works in a buffer of the caller's.
void Place(const Image& src, Image& dst, double factor, double x, double y, int32_t interpolation) {
  const ImageRect everywhere{0, 0, dst.size().width, dst.size().height};
  int32_t bytes;
  Check(RegionResizeBufferSize(&kAll, &everywhere, 4, interpolation, &bytes), "size of the resize buffer");
  std::vector<uint8_t> buffer(bytes);
  Check(RegionResize_U8C4(src.data(), kSize, src.step(), &kAll, dst.data(), dst.step(), &everywhere, factor, factor, x,
                          y, interpolation, buffer.data()),
        "region resize");
}

Image ResizeWithShift(const Image& src) {
  Image dst;
  const int32_t interpolation =
      InterpolationCode(InterpolationKind::Lanczos3, RegionResizeEdgeMode::BlendIntoDestination);
  Place(src, dst, 0.71, 12.4, 10.5, interpolation);
  Place(src, dst, 0.33, 305.5, 168.25, interpolation);
  return dst;
}

Image WarpInPerspective(const Image& src) {
  Image dst;
  const WarpQuad corners{{{95, 45}, {440, 8}, {465, 260}, {20, 215}}};
  WarpPerspectiveCoeffs coeffs;
  Check(PerspectiveCoefficientsFromQuad(&kAll, &corners, &coeffs), "matrix");
  Check(WarpPerspective_U8C4(src.data(), kSize, src.step(), &kAll, dst.data(), dst.step(), &kAll, &coeffs,
                             InterpolationCode(InterpolationKind::CubicLagrange, WarpEdgeMode::SmoothEdges)),
        "warp");
  return dst;
}

// A mask is prepared once, as a state that the library allocates.
Image DilateWithDisc(const Image& src) {
  constexpr int kRadius = 5, kSide = 2 * kRadius + 1;
  uint8_t disc[kSide * kSide];
  for (int i = 0; i < kSide * kSide; ++i) disc[i] = std::hypot(i % kSide - kRadius, i / kSide - kRadius) < kSide / 2.0;
  MorphologyState* state;
  Check(CreateMorphologyState_U8C4(kSize.width, disc, {kSide, kSide}, {kRadius, kRadius}, &state), "mask");
  const std::unique_ptr<MorphologyState, decltype(&FreeMorphologyState)> owner(state, FreeMorphologyState);
  Image dst;
  Check(Dilate_U8C4(src.data(), src.step(), dst.data(), dst.step(), kSize, BorderType::Replicate, state), "dilation");
  return dst;
}

// The camera moves along a diagonal.
Image BlurByMotion(const Image& picture) {
  constexpr int kRadius = 7, kSide = 2 * kRadius + 1;
  float kernel[kSide * kSide] = {};
  for (int i = 0; i < kSide; ++i) kernel[i * kSide + i] = 1.0f / kSide;
  const Image src = picture.WithBorder(kRadius);
  Image dst;
  Check(
      Filter2D_U8C4(src.data(), src.step(), dst.data(), dst.step(), kSize, kernel, {kSide, kSide}, {kRadius, kRadius}),
      "convolution");
  return dst;
}

// Bytes keep the positive part: where the right is darker than the left. C4x leaves the alpha as it is.
Image FindEdges(const Image& picture) {
  const Image src = picture.WithBorder(1);
  Image dst;
  Check(FixedFilter_U8(src.data(), src.step(), dst.data(), dst.step(), kSize, FixedFilterKind::SobelX, PixelType::C4x),
        "Sobel filter");
  return dst;
}

Image DenoiseWithWiener(const Image& picture) {
  constexpr FilterMaskSize kMask{7, 7};
  const Image src = picture.WithBorder(3);
  int32_t bytes;
  Check(WienerBufferSize(kSize, kMask, 3, &bytes), "size of the Wiener buffer");
  std::vector<uint8_t> buffer(bytes);
  float noise[3] = {};  // zeros ask for an estimate
  Image dst;
  Check(WienerFilter_U8C4x(src.data(), src.step(), dst.data(), dst.step(), kSize, kMask, {3, 3}, noise, buffer.data()),
        "Wiener filter");
  std::printf("  the noise in the red is about %.0f of 255\n", 255 * std::sqrt(noise[0]));
  return dst;
}

// The state lies in memory of the caller's. The filter takes one channel at a time.
Image DenoiseWithBilateral(const Image& picture) {
  constexpr int kRadius = 4;
  constexpr FilterMaskSize kMask{2 * kRadius + 1, 2 * kRadius + 1};
  int32_t bytes;
  Check(BilateralStateSize(BilateralKind::Weights14Bit, kSize, kMask, &bytes), "size of the bilateral state");
  std::vector<uint8_t> state(bytes);
  Check(InitBilateralState(BilateralKind::Weights14Bit, kMask, 30 * 30, 4 * 4, 1, state.data()), "bilateral state");
  Image dst, src(kSize, 1, kRadius), smooth(kSize, 1);
  for (int c = 0; c < 3; ++c) {
    Check(ExtractChannel_U8C4(picture.data() + c, picture.step(), src.data(), src.step(), kSize), "channel");
    Check(ReplicateBorder_U8C1InPlace(src.data(), src.step(), kSize,
                                      {kSize.width + 2 * kRadius, kSize.height + 2 * kRadius}, kRadius, kRadius),
          "border");
    Check(BilateralFilter_U8C1(src.data(), src.step(), smooth.data(), smooth.step(), kSize, kMask, state.data()),
          "bilateral filter");
    Check(InsertChannel_U8C4(smooth.data(), smooth.step(), dst.data() + c, dst.step(), kSize), "channel");
  }
  return dst;
}

void Save(const std::string& path, const Image& image) {
  if (!WritePng(path, image.data(), image.size().width, image.size().height)) {
    throw std::runtime_error(path + " could not be written");
  }
  std::printf("%s\n", path.c_str());
}

void Work(const std::string& directory) {
  // The highest level that this CPU has.
  Check(SetCpuLevel(HasAvx() ? 0x46 : HasSse41() ? 0x23 : HasSsse3() ? 0x21 : HasSse3() ? 0x20 : 0), "CPU level");

  const Image evening = Paint(), noisy = AddNoise(evening);
  const std::pair<const char*, Image> results[] = {
      {"region-resize", ResizeWithShift(evening)},
      {"warp", WarpInPerspective(evening)},
      {"dilation", DilateWithDisc(evening)},
      {"convolution", BlurByMotion(evening)},
      {"sobel", FindEdges(evening)},
      {"noisy", noisy},
      {"wiener", DenoiseWithWiener(noisy)},
      {"bilateral", DenoiseWithBilateral(noisy)},
  };

  // All of them once more, at half their size, in two rows of four.
  constexpr int kGap = 4, kAcross = kSize.width / 2 + kGap, kDown = kSize.height / 2 + kGap;
  Image overview({4 * kAcross - kGap, 2 * kDown - kGap});
  int place = 0;
  for (const auto& [name, image] : results) {
    Save(directory + "/" + name + ".png", image);
    Place(image, overview, 0.5, place % 4 * kAcross, place / 4 * kDown,
          InterpolationCode(InterpolationKind::AreaAverage));
    ++place;
  }
  Save(directory + "/overview.png", overview);
}

}  // namespace

int main(int argc, char** argv) {
  try {
    if (argc != 2) throw std::runtime_error(std::string("usage: ") + argv[0] + " DIRECTORY");
    Work(argv[1]);
    return EXIT_SUCCESS;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return EXIT_FAILURE;
  }
}
