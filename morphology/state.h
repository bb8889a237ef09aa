// A mask, prepared for dilation and erosion: what shape it has, and work memory for images up to a given width.
#pragma once

#include <cstdint>

#include "core/image.h"
#include "core/status.h"

namespace vorlinde {

enum class MorphologySampleType : int32_t { U8 = 1, F32 = 13 };

// The shape of the set cells.
enum class MorphologyAlgorithm : int32_t {
  GenericMask = 0,  // none of the others
  Rectangle = 1,    // they fill a rectangle, wherever the anchor lies
  RowRuns = 2,      // see MorphologyRuns
  EmptyMask = 3,    // there are none
};

// The box around the set cells, and the anchor as seen from its first cell.
struct [[gnu::packed]] MorphologyRect {
  int32_t width;
  int32_t height;
  int32_t anchorX;
  int32_t anchorY;
};

// A mask like a disc: no row has more than one run of set cells, every run covers the anchor's column, runs of the same
// length cover the same columns, and the anchor lies in the box.
struct [[gnu::packed]] MorphologyRuns : MorphologyRect {
  int64_t reserved;
  int32_t rowCount;    // rows that have a run
  int32_t runCount;    // different runs
  int32_t* rowOffset;  // of each such row: its place in the box
  int32_t* rowRun;     // and the index of its run
  int32_t* runLength;  // of each run, from the longest to the shortest
  int32_t* runAnchor;  // and its cells left of the anchor
};

// The head of one block of `totalBytes`, in which lies all that it points to. A state serves every CPU level, but only
// one call at a time: each call writes to the work buffer. The block may start at any address, so read the arrays of
// its runs with Load.
struct [[gnu::packed]] MorphologyState {
  const uint8_t* mask;        // the caller's whole mask
  const uint8_t* erodeMask;   // GenericMask: the same; otherwise null
  const uint8_t* dilateMask;  // likewise
  uint8_t* workBuffer;
  const void* algorithmRecord;  // the MorphologyRect of a Rectangle, the MorphologyRuns of RowRuns

  // Rectangle and RowRuns: the box. GenericMask: the whole mask. EmptyMask: its size, and an anchor of (0, 0).
  int32_t maskWidth;
  int32_t maskHeight;
  int32_t anchorX;
  int32_t anchorY;

  // GenericMask only, otherwise 0.
  int32_t rightExtent;       // columns right of the anchor
  int32_t bottomExtent;      // rows below it
  int32_t borderedRowBytes;  // from one row of the work buffer to the next

  int32_t totalBytes;
  MorphologySampleType sampleType;
  int32_t channels;
  int32_t maxWidth;
  int32_t reserved;
  MorphologyAlgorithm algorithm;
  int32_t padding;  // to 96 bytes
};

// Makes a state for images of one format that are at most `maxWidth` pixels wide. `mask` holds a byte for each cell,
// row after row; every value but 0 sets the cell.
// Checks: null mask; `maxWidth` and mask size (BadSize); anchor; a state of more than 2^31 - 1 bytes (NoMemory); null
// `state`; memory.
Status CreateMorphologyState_U8C1(int32_t maxWidth, const uint8_t* mask, FilterMaskSize maskSize, FilterAnchor anchor,
                                  MorphologyState** state);
Status CreateMorphologyState_U8C4(int32_t maxWidth, const uint8_t* mask, FilterMaskSize maskSize, FilterAnchor anchor,
                                  MorphologyState** state);
Status CreateMorphologyState_F32C1(int32_t maxWidth, const uint8_t* mask, FilterMaskSize maskSize, FilterAnchor anchor,
                                   MorphologyState** state);
Status CreateMorphologyState_F32C4(int32_t maxWidth, const uint8_t* mask, FilterMaskSize maskSize, FilterAnchor anchor,
                                   MorphologyState** state);

// Releases a state that the library allocated. Checks: null pointer.
Status FreeMorphologyState(MorphologyState* state);

enum class MorphologyBuildMode : int32_t {
  QuerySize = 0,    // the size of the state goes to `*sizeOut`
  InitInPlace = 1,  // `*state` points to that many bytes of the caller's
  Allocate = 2,     // a new state goes to `*state`
};

// The same for 1, 3 or 4 channels, and for memory of the caller's. Unless `noRowRuns` is 0, a mask of row runs is
// treated as a generic one. Every mode needs a little memory of its own while it looks at the mask.
// Checks: as above, for the pointer that the mode uses; after the anchor: sample type, channels and mode (BadArgument).
Status BuildMorphologyState(MorphologySampleType sampleType, int32_t channels, int32_t maxWidth, const uint8_t* mask,
                            FilterMaskSize maskSize, FilterAnchor anchor, MorphologyState** state, int32_t* sizeOut,
                            MorphologyBuildMode mode, int32_t noRowRuns);

}  // namespace vorlinde
