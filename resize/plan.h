// What a resize has to know before it touches a pixel: for every destination column and row, where its taps lie in the
// source and what they weigh. A plan is made once per call and serves all planes.
#pragma once

#include <span>

#include "core/image.h"
#include "core/status.h"
#include "resize/images.h"
#include "resize/resize.h"
#include "resize/scratch.h"

namespace vorlinde {

// Neighbouring columns or rows: `begin` is the first, `end` the one behind the last.
struct AxisRun {
  int32_t begin;
  int32_t end;

  int32_t Count() const { return end - begin; }
};

// One axis of a resize, as a view of tables that lie elsewhere. The taps of destination column i are the source columns
// firstTap[i], firstTap[i] + 1, and so on, counted from the image's first column. Taps never go back from one column to
// the next. Taps outside the image repeat its edge.
struct ResizeAxis {
  int32_t srcLength;  // of the whole image
  int32_t count;
  int32_t weightsEach;  // as many as the kernel asks for
  const int32_t* firstTap;
  const float* weights;

  const float* WeightsOf(int64_t i) const { return weights + i * weightsEach; }
  ResizeAxis Part(AxisRun run) const {
    return {srcLength, run.Count(), weightsEach, firstTap + run.begin, WeightsOf(run.begin)};
  }
  // The destination columns whose taps all lie inside the image.
  AxisRun Interior(int taps) const;
  // The source columns from the first to the last that a tap reads.
  AxisRun Reach(int taps) const;
};

struct ResizePlan {
  ResizeFormat format;
  ResizeAxis columns;
  ResizeAxis rows;
};

// Whether a destination lies, if only in part, between the first and the last byte of its source. A kernel must then
// read each source row just once, before it writes over it.
bool MayOverwriteSource(const ResizePlan& plan, std::span<const ResizePlane> planes);

// The weight of the second of two linear taps, as integer samples need it: a whole number of 1/16384.
float WholeLinearWeight(double fraction);

// What all whole-image resizes ask about a request before they plan it.
Status CheckRequest(const ResizeRequest& request, ResizeImages* images);
ImageRect ClippedSource(const ResizeRequest& request);     // the part of the rectangle that lies in the image
int32_t ReachedPixels(double scaledLength, int32_t most);  // destination pixels to write; 0 for less than half a pixel

// Makes the plan of a checked request. `interpolation` becomes the one that suits the size of the source.
Status PlanResize(const ResizeRequest& request, ResizeFormat format, Scratch& scratch, InterpolationKind* interpolation,
                  ResizePlan* plan);

}  // namespace vorlinde
