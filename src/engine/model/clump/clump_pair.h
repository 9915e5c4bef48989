// What the search for the direction of text knows about a clump.
#pragma once

#include "engine/model/clump/clump_flags.h"
#include "engine/model/model_fwd.h"
#include "host/base/box.h"

namespace zelk {

// Links a clump with a copy of it whose x and y are exchanged. The two own the record together: it goes when either
// of them does.
struct CLUMP2 : SmallBlock {
  CLUMP* clump;
  CLUMP* transposed;
  CLUMP2* left = nullptr;  // the nearest neighbours
  CLUMP2* right = nullptr;
  CLUMP2* above = nullptr;
  CLUMP2* below = nullptr;
  int confidence = 0;  // in the direction
  I2BOX start_box;     // the clump's box when the tests began
  I2BOX clearance;     // the free space around it

  static CLUMP2& link(CLUMP& clump, CLUMP& transposed);
  CLUMP2(const CLUMP2&) = delete;
  CLUMP2& operator=(const CLUMP2&) = delete;
  ~CLUMP2();

  CLUMP_DIR direction() const { return direction_; }
  void set_direction(CLUMP_DIR direction) { direction_ = direction; }

 private:
  CLUMP2(CLUMP& clump, CLUMP& transposed) : clump(&clump), transposed(&transposed) {}

  CLUMP_DIR direction_ = CLUMP_DIR::undecided;
};

}  // namespace zelk
