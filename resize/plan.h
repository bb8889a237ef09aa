// What a resize has to know before it touches a pixel: for every destination column and row, where its taps lie in the
// source and what they weigh. A plan is made once per call and serves all planes.
#pragma once

#include <span>

#include "core/image.h"
#include "core/memory.h"
#include "core/status.h"
#include "resize/resize.h"

namespace vorlinde {

struct ResizeFormat {
  ResizeSampleType sampleType;
  ResizeLayout layout;  // the samples of a pixel that are resized
  int32_t pixelStep;    // samples from one pixel to the next
};

// One axis of a resize. The taps of destination column i are the source columns firstTap[i], firstTap[i] + 1, and so
// on, counted from the image's first column; the numbers that weigh them start at weights[i * kWeights], kWeights being
// the kernel's. Taps never go back from one column to the next. Taps outside the image repeat its edge.
struct ResizeAxis {
  int32_t srcLength = 0;  // of the whole image
  int32_t count = 0;
  AlignedBuffer<int32_t> firstTap;
  AlignedBuffer<float> weights;
};

struct ResizePlan {
  ResizeFormat format;
  ResizeAxis columns;
  ResizeAxis rows;
};

// An image, or one plane of it.
struct ResizePlane {
  const void* src;  // the image's first sample, wherever the resized part begins
  int64_t srcStep;
  void* dst;
  int64_t dstStep;
};

// What all resizes ask about a request before they plan it.
Status CheckRequest(const ResizeRequest& request);
ResizeFormat FormatOf(const ResizeRequest& request);       // of each plane
ImageRect ClippedSource(const ResizeRequest& request);     // the part of the rectangle that lies in the image
int32_t ReachedPixels(double scaledLength, int32_t most);  // destination pixels to write; 0 for less than half a pixel
std::span<const ResizePlane> PlanesOf(const ResizeRequest& request, ResizePlane (&room)[4]);

// Checks a whole-image request and makes its plan. `interpolation` becomes the one that suits the size of the source.
Status PlanResize(const ResizeRequest& request, InterpolationKind* interpolation, ResizePlan* plan);

}  // namespace vorlinde
