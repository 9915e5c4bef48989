// Fits would-be frames to the zones of the page, so that no frame cuts through a zone or another frame.
#pragma once

#include <span>

#include "engine/geometry/region/region.h"
#include "host/page/page.h"

namespace zelk {

struct FRAME_CAND {
  const POLY_REGN* region = nullptr;
  tagRECT frame;
  tagRECT inner;  // around the text zone rectangles inside the frame; empty without any
  tagRECT outer;  // around the frame and those that cross it; empty without any
  int count = 0;  // of those inside
  bool grown = false;
  bool dropped = false;
};

// Moves the candidates' edges, or drops them. A table that takes a frame's place, and a graphic around a frame, get
// its colour; slivers of graphics that reach into a frame are cut off.
void fit_frames_to_zones(CPage& page, std::span<FRAME_CAND> candidates, const Palette* palette);

// Drops each candidate that nearly fills another of its colour.
void mark_duplicate_frames(std::span<FRAME_CAND> candidates);

}  // namespace zelk
