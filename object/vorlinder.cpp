// The object that a host holds. It has no state but its reference count, so any number of calls may run at once.
#include <atomic>
#include <cstring>
#include <new>

#include "color/yuy2.h"
#include "object/operations.h"
#include "object/platform.h"

namespace vorlinde {
namespace {

// A null descriptor means that there is no alpha image, which is allowed; it must not be confused
// with a view that has no data.
std::optional<ImageView> OptionalView(const ImageDescriptor* image) {
  return image == nullptr ? std::nullopt : std::optional<ImageView>(*image);
}

// The methods refuse null descriptors, then hand over to the functions of the namespace.
// Dereferenced descriptors turn into temporary ImageViews, which make negative steps positive, so
// changes to a view never reach the host. Calls need the prefix vorlinde:: where a method of the
// same name would hide the function.
class Vorlinder final : public IVorlinder4 {
 public:
  HResult QueryInterface(const InterfaceId* id, void** object) override {
    if (object == nullptr) return kFailure;
    *object = nullptr;
    // Every known id yields the same pointer, typed as the newest interface.
    for (const InterfaceId& known :
         {IUnknown::kId, IVorlinder::kId, IVorlinder2::kId, IVorlinder3::kId, IVorlinder4::kId}) {
      if (id != nullptr && std::memcmp(id, &known, sizeof known) == 0) {
        *object = static_cast<IVorlinder4*>(this);
        // The pointer handed out carries its own reference, which the receiver must give back with
        // Release.
        AddRef();
        return kSuccess;
      }
    }
    return kNoInterface;
  }
  uint32_t AddRef() override { return ++refCount_; }
  uint32_t Release() override {
    // The count goes into a local because the object may be gone once it has dropped: by the
    // delete below or by another thread's Release. The decrement is atomic, so only one caller
    // sees 0.
    const int32_t left = --refCount_;
    if (left == 0) delete this;
    return left;
  }

  bool Copy(const ImageDescriptor* src, const ImageDescriptor* dst) override {
    return !AnyNull(src, dst) && CopyPixels(*src, *dst);
  }
  bool Resize(const ImageDescriptor* src, const ImageDescriptor* dst, int32_t interpolation) override {
    return !AnyNull(src, dst) && ResizePixels(*src, *dst, interpolation);
  }
  bool ConvertChannelOrder(const ImageDescriptor* src, const ImageDescriptor* dst) override {
    return !AnyNull(src, dst) && vorlinde::ConvertChannelOrder(*src, *dst);
  }
  bool Yuy2ToBgra(const ImageDescriptor* src, const ImageDescriptor* dst, uint8_t alpha) override {
    // The steps are tested on the descriptors, since a view would already have turned a negative
    // one positive. A step of 0 is refused too.
    return !AnyNull(src, dst) && src->step > 0 && dst->step > 0 && Run(Yuy2ToBgra_U8C4, 4, *src, *dst, alpha);
  }
  bool BgraToYuy2(const ImageDescriptor* src, const ImageDescriptor* dst) override {
    // The destination has 2 bytes per pixel, which sets the room that Run asks for.
    return !AnyNull(src, dst) && src->step > 0 && dst->step > 0 && Run(BgraToYuy2_U8C4, 2, *src, *dst);
  }
  bool FillChannel(const ImageDescriptor* image, int32_t channel, uint8_t value) override {
    return !AnyNull(image) && vorlinde::FillChannel(*image, channel, value);
  }
  bool ComposeOver(const ImageDescriptor* dst, const ImageDescriptor* foreground, const ImageDescriptor* background,
                   Flag premultiplied) override {
    // The destination moves from first place to last.
    return !AnyNull(dst, foreground, background) &&
           vorlinde::ComposeOver(*foreground, *background, *dst, premultiplied != 0);
  }
  bool ReorderChannels(const ImageDescriptor* image, const int32_t order[4]) override {
    return !AnyNull(image) && vorlinde::ReorderChannels(*image, order);
  }
  bool Premultiply(ImageDescriptor* image) override {
    // Pixels already marked as premultiplied are refused, since a second pass would multiply by
    // alpha twice.
    if (AnyNull(image) || image->premultiplied != 0 || !vorlinde::Premultiply(*image)) return false;
    // The mark is set on the host's descriptor, and only after success, so a failed call leaves it
    // as it was.
    image->premultiplied = 1;
    return true;
  }

  bool YCbCrToRgb(const ImageDescriptor* src, const ImageDescriptor* dst) override {
    return !AnyNull(src, dst) && vorlinde::YCbCrToRgb(*src, *dst);
  }
  bool RgbToYCbCr(const ImageDescriptor* src, const ImageDescriptor* dst) override {
    return !AnyNull(src, dst) && vorlinde::RgbToYCbCr(*src, *dst);
  }
  bool FlipVertical(const ImageDescriptor* image) override { return !AnyNull(image) && vorlinde::FlipVertical(*image); }
  bool CopyFlipVertical(const ImageDescriptor* src, const ImageDescriptor* dst) override {
    return !AnyNull(src, dst) && vorlinde::CopyFlipVertical(*src, *dst);
  }
  bool CopyChannel(const ImageDescriptor* src, const ImageDescriptor* dst, int32_t srcChannel,
                   int32_t dstChannel) override {
    return !AnyNull(src, dst) && vorlinde::CopyChannel(*src, *dst, srcChannel, dstChannel);
  }
  bool Invert(const ImageDescriptor* image, int32_t channel) override {
    return !AnyNull(image) && InvertChannel(*image, channel);
  }

  bool Square(const ImageDescriptor* image) override { return !AnyNull(image) && vorlinde::Square(*image); }
  bool SquareRoot(const ImageDescriptor* image) override { return !AnyNull(image) && vorlinde::SquareRoot(*image); }
  bool ClampBelow(const ImageDescriptor* image, const float low[4]) override {
    return !AnyNull(image) && vorlinde::ClampBelow(*image, low);
  }
  bool ConvertU8F32(const ImageDescriptor* src, const ImageDescriptor* dst) override {
    return !AnyNull(src, dst) && vorlinde::ConvertU8F32(*src, *dst);
  }
  bool ConvertU16F32(const ImageDescriptor* src, const ImageDescriptor* dst) override {
    return !AnyNull(src, dst) && vorlinde::ConvertU16F32(*src, *dst);
  }
  bool UnpremultiplyTo(const ImageDescriptor* src, ImageDescriptor* dst) override {
    // The mark of the source is not consulted, so the pixels are divided even if it is 0. Only the
    // destination's mark is cleared.
    if (AnyNull(src, dst) || !vorlinde::Unpremultiply(*src, *dst)) return false;
    dst->premultiplied = 0;
    return true;
  }
  bool Unpremultiply(ImageDescriptor* image) override {
    // Without the mark there is nothing to undo, and that is success, whereas Premultiply fails if
    // the mark is already set. Otherwise the image is its own destination, so its mark is cleared.
    return !AnyNull(image) && (image->premultiplied == 0 || UnpremultiplyTo(image, image));
  }

  bool ConvertFormat(const ImageDescriptor* src, const ImageDescriptor* dst) override {
    return !AnyNull(src, dst) && vorlinde::ConvertFormat(*src, *dst);
  }
  bool Yuy2AlphaToBgra(const ImageDescriptor* src, const ImageDescriptor* alpha, const ImageDescriptor* dst,
                       Flag bt709) override {
    return !AnyNull(src, dst) && vorlinde::Yuy2AlphaToBgra(*src, OptionalView(alpha), *dst, bt709 != 0);
  }
  bool BgraToYuy2Alpha(const ImageDescriptor* src, const ImageDescriptor* dst, const ImageDescriptor* alpha,
                       Flag bt709) override {
    // `alpha` is an output here, and comes after the destination; in Yuy2AlphaToBgra it is an
    // input and comes before it.
    return !AnyNull(src, dst) && vorlinde::BgraToYuy2Alpha(*src, *dst, OptionalView(alpha), bt709 != 0);
  }

 private:
  // Only Release ends an object. The destructor stands last, so that hosts may count the entries before it.
  virtual ~Vorlinder() { ResetImageView(view_); }

  // Starts at 1 for the reference that CreateVorlinder hands to its caller, so one Release without
  // any AddRef ends the object.
  std::atomic<int32_t> refCount_{1};
  ImageView view_;  // stays empty: no operation keeps an image
};

}  // namespace

// Gives null instead of throwing if memory runs out, so the caller must test the result.
IVorlinder4* CreateVorlinder() { return new (std::nothrow) Vorlinder; }

// The library has no state to build or to take down.
bool DllMain(LoaderEvent) { return true; }

}  // namespace vorlinde
