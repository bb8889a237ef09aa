// Vorlinde copies, flips, converts, composes and resizes images that lie in the memory of a host program.
//
// The host loads the library, gets an object from `CreateVorlinder`, describes its images with `ImageDescriptor` and
// calls the operations of the object. This header is all that it needs.
//
// An operation returns true if it did its work. It returns false, and leaves the images as they were, if it does not
// support the formats, if an image has no data, or if a destination cannot hold what would be written. Images of
// different sizes are processed up to the smaller width and the smaller height. Any number of threads may call one
// object at the same time, as long as none of them writes pixels that another one uses.
#pragma once

#include <cstdint>

namespace vorlinde {

// 0 is no, every other value is yes.
using Flag = uint8_t;

// The samples of a pixel in the order in which they lie in memory. Float samples run from 0 to 1.
enum class PixelFormat : int32_t {
  BgraU8 = 0,
  ArgbU8 = 1,
  BgraF32 = 3,
  ArgbF32 = 4,
  GrayU8 = 6,
  GrayF32 = 7,
  BgraU16 = 8,
  ArgbU16 = 9,
  Yuy2 = 11,      // 8-bit Y0, Cb, Y1, Cr for every two pixels
  AlphaQ12 = 12,  // 16-bit alpha from 0 to 4096
  RgbaU8 = 15,
  RgbaF32 = 16,
};

// Describes an image; its pixels belong to the host.
struct ImageDescriptor {
  uint8_t* data;          // the first row
  int32_t width;          // in pixels
  int32_t height;         // in rows
  int32_t step;           // bytes from one row to the next; negative if the first row has the highest address
  int32_t bytesPerPixel;  // 2 for Yuy2
  uint8_t reserved[8];    // not used
  PixelFormat format;
  Flag orientation;    // for the host's own use: whether the first row is the top of the picture
  Flag premultiplied;  // the colours are multiplied by alpha already
};
static_assert(sizeof(ImageDescriptor) == 40, "hosts and the library share this layout");

// Identifies an interface.
struct InterfaceId {
  uint32_t data1;
  uint16_t data2;
  uint16_t data3;
  uint8_t data4[8];
};

// What `QueryInterface` returns.
using HResult = int32_t;
constexpr HResult kSuccess = 0;
constexpr HResult kNoInterface = static_cast<HResult>(0x80004002);
constexpr HResult kFailure = static_cast<HResult>(0x80004005);

// The base of all interfaces: it counts references and finds the other interfaces of an object.
struct IUnknown {
  static constexpr InterfaceId kId{0x00000000, 0x0000, 0x0000, {0xC0, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x46}};

  // Gives the interface `id` of this object, with a reference that the host has to release; null if there is none.
  virtual HResult QueryInterface(const InterfaceId* id, void** object) = 0;
  // Both return the new number of references. The object ends with its last one.
  virtual uint32_t AddRef() = 0;
  virtual uint32_t Release() = 0;
};

// A channel is the place of a sample in its pixel, 0 to 3: channel 0 is blue in BgraU8 and alpha in ArgbU8.
//
// Except where an operation says otherwise, it starts at the row of each image that has the lowest address. So a copy
// between images whose steps have different signs turns the picture over.
struct IVorlinder : IUnknown {
  static constexpr InterfaceId kId{0x73C2EA3B, 0x4BE9, 0x4D8E, {0xBD, 0x2F, 0x3F, 0x81, 0x16, 0x60, 0x4A, 0x30}};

  // Copies pixels of BgraU8, ArgbU8, BgraF32, ArgbF32 and GrayF32; of any other format if the destination has one byte
  // per pixel.
  virtual bool Copy(const ImageDescriptor* src, const ImageDescriptor* dst) = 0;
  // Scales the whole source to the size of the destination, first row to first row: four samples per pixel, 8-bit or
  // float. `interpolation` is 0 for the nearest pixel, 1 for linear, 2 for cubic. An image may shrink in place: into a
  // destination with the same `data` and `step` that is neither wider nor higher. Otherwise they must not overlap.
  // Linear and cubic put the first pixel on the first and the last on the last; only nearest maps pixel centres. At a
  // quarter, the ramp 0, 10, ... 150 gives 0, 50, 100, 150, not 15, 55, 95, 135.
  virtual bool Resize(const ImageDescriptor* src, const ImageDescriptor* dst, int32_t interpolation) = 0;
  // Converts between the B,G,R,A, A,R,G,B and R,G,B,A orders of 8-bit or of float samples; source and destination may
  // be one image. From BgraU8 or ArgbU8 to either of them, the samples are reversed, and so for floats.
  virtual bool ConvertChannelOrder(const ImageDescriptor* src, const ImageDescriptor* dst) = 0;
  // Converts Yuy2 in BT.601 video range to BgraU8 with this alpha, first row to first row. Steps must be positive;
  // formats are not looked at.
  virtual bool Yuy2ToBgra(const ImageDescriptor* src, const ImageDescriptor* dst, uint8_t alpha) = 0;
  // The way back; alpha is dropped.
  virtual bool BgraToYuy2(const ImageDescriptor* src, const ImageDescriptor* dst) = 0;
  // Sets one channel of a B,G,R,A or A,R,G,B image, 8-bit or float; 255 is 1.0 in a float image.
  virtual bool FillChannel(const ImageDescriptor* image, int32_t channel, uint8_t value) = 0;
  // Lays `foreground` over `background`: four samples per pixel, 8-bit or float, all images in the foreground's format.
  // `premultiplied` says whether the colours of both are multiplied by alpha; those of the result always are.
  virtual bool ComposeOver(const ImageDescriptor* dst, const ImageDescriptor* foreground,
                           const ImageDescriptor* background, Flag premultiplied) = 0;
  // Gives every pixel a new order of samples: channel c becomes what channel order[c] was. B,G,R,A and A,R,G,B images,
  // 8-bit or float.
  virtual bool ReorderChannels(const ImageDescriptor* image, const int32_t order[4]) = 0;
  // Multiplies the colours of a B,G,R,A or A,R,G,B image, 8-bit or float, by alpha and sets `image->premultiplied`.
  // False if that is set already.
  virtual bool Premultiply(ImageDescriptor* image) = 0;
};

struct IVorlinder2 : IVorlinder {
  static constexpr InterfaceId kId{0x549398AB, 0x7023, 0x40E9, {0xAA, 0xEC, 0x6C, 0xD0, 0xA1, 0xC0, 0x50, 0x06}};

  // Convert ArgbF32 images between R, G, B and BT.601 Y, Cb, Cr in the same channels. Chroma has video range around
  // 128/255; luma runs from 0 to 219/255. The alpha of the destination is not written. Source and destination may be
  // one image.
  virtual bool YCbCrToRgb(const ImageDescriptor* src, const ImageDescriptor* dst) = 0;
  virtual bool RgbToYCbCr(const ImageDescriptor* src, const ImageDescriptor* dst) = 0;
  // Turns an image of any format upside down. An image without data is flipped already: true.
  virtual bool FlipVertical(const ImageDescriptor* image) = 0;
  // Copies an image of any format upside down. The images must not overlap.
  virtual bool CopyFlipVertical(const ImageDescriptor* src, const ImageDescriptor* dst) = 0;
  // Copies one channel, 8-bit to 8-bit or float to float. Either image may have one sample per pixel in place of four;
  // its channel number is not looked at then.
  virtual bool CopyChannel(const ImageDescriptor* src, const ImageDescriptor* dst, int32_t srcChannel,
                           int32_t dstChannel) = 0;
  // Replaces the samples v of a channel, or all of a one-sample image, by 255 - v or 1.0 - v.
  virtual bool Invert(const ImageDescriptor* image, int32_t channel) = 0;
};

struct IVorlinder3 : IVorlinder2 {
  static constexpr InterfaceId kId{0x6A3FC07D, 0x45D9, 0x4FB1, {0xA6, 0x4F, 0x79, 0x09, 0x7A, 0xA0, 0x16, 0xC7}};

  // These three work on all four samples of BgraF32 and ArgbF32 images.
  virtual bool Square(const ImageDescriptor* image) = 0;
  // Negative samples become NaN; the result is false then, though all samples are processed.
  virtual bool SquareRoot(const ImageDescriptor* image) = 0;
  // Raises the samples of channel c that are below low[c] to low[c].
  virtual bool ClampBelow(const ImageDescriptor* image, const float low[4]) = 0;
  // Converts between 8-bit and float samples of the same order, to the nearest value.
  virtual bool ConvertU8F32(const ImageDescriptor* src, const ImageDescriptor* dst) = 0;
  // Converts between 16-bit and float samples, B,G,R,A or A,R,G,B on either side.
  virtual bool ConvertU16F32(const ImageDescriptor* src, const ImageDescriptor* dst) = 0;
  // Divide the colours of a premultiplied B,G,R,A or A,R,G,B image, 8-bit or float, by alpha, and clear `premultiplied`
  // of the destination or image. Pixels that are not premultiplied are copied or stay as they are.
  virtual bool UnpremultiplyTo(const ImageDescriptor* src, ImageDescriptor* dst) = 0;
  virtual bool Unpremultiply(ImageDescriptor* image) = 0;
};

struct IVorlinder4 : IVorlinder3 {
  static constexpr InterfaceId kId{0x9B5312C1, 0x312B, 0x4AA3, {0x97, 0x60, 0x09, 0xE7, 0x33, 0x04, 0xAC, 0x9B}};

  // Copies an image like `Copy` if both formats are the same, and converts its order of samples if only that differs.
  // Between 8-bit and float it converts BgraU8 to and from BgraF32, ArgbU8 to and from ArgbF32, BgraU8 to ArgbF32 and
  // RgbaF32, and ArgbF32 to BgraU8.
  virtual bool ConvertFormat(const ImageDescriptor* src, const ImageDescriptor* dst) = 0;
  // Convert between Yuy2 and BgraU8, in BT.601 video range or, with `bt709`, in BT.709 full range. Alpha comes from, or
  // goes to, an AlphaQ12 image; without one (null) the result is opaque, or alpha is dropped. Pixels go in pairs: an odd
  // last column stays as it is.
  virtual bool Yuy2AlphaToBgra(const ImageDescriptor* src, const ImageDescriptor* alpha, const ImageDescriptor* dst,
                               Flag bt709) = 0;
  virtual bool BgraToYuy2Alpha(const ImageDescriptor* src, const ImageDescriptor* dst, const ImageDescriptor* alpha,
                               Flag bt709) = 0;
};

// Makes an object with one reference, for the host to release; null if there is no memory for it. This is the one
// function that the library exports.
extern "C" IVorlinder4* CreateVorlinder();

}  // namespace vorlinde
