// One line of text in a region. In the other regions, region boxing uses the same record for plain boxes.
#pragma once

#include <memory>

#include "engine/geometry/region/curves.h"
#include "engine/geometry/region/extender.h"
#include "host/base/box.h"
#include "host/base/flags.h"
#include "host/base/list.h"

namespace zelk {

class CLUMP;
class POLY_REGN;
class WORDBRK;
struct SPACE_VAR;

enum class TEXTLINE_FLAGS {
  restored = 0,          // Made of clumps that had been set aside, such as a lone tall one.
  fixed_pitch = 1,       // `pitch` is valid.
  borrowed_xheight = 2,  // Its x-height comes from other lines. Cleared whenever its clumps change.
  weak_baseline = 3,     // Too little evidence: it takes a neighbour's baseline, shifted by whole line spacings.
  indented = 4,          // Starts right of its column's left margin.
  short_end = 5,         // Ends left of its column's right margin.
};

class TEXT_LINE : public DLIST_PTR {
 public:
  bool flag(Flags<TEXTLINE_FLAGS> any_of) const { return flags.has_any(any_of); }
  void set_flag(Flags<TEXTLINE_FLAGS> which, bool on = true) { flags.set(which, on); }

  // Puts both limits and both edges on the sides of a box.
  void set_sides(const I2BOX& sides) {
    left_limit = left_edge = sides.left;
    right_limit = right_edge = sides.right;
  }

  I2BOX box;  // Empty from line making until the regions are boxed.
  POLY_REGN* region = nullptr;
  std::unique_ptr<EXTENDER> block_info;        // Its BK_LINE; null for a plain box.
  std::unique_ptr<EXTENDER> pitch_group_info;  // The BK_REGN of the pitch group that it was measured in.
  BSPLINE baseline;
  Flags<TEXTLINE_FLAGS> flags;

  float xheight = 0;
  int pitch = 0;
  float digit_pitch = 0;
  int digit_pitch_count = 0;
  DLIST<SPACE_VAR> space_vars;  // Space and kern sizes on this line, per font.

  // Where the region's polygon may run beside this line at the most, and where it does run.
  int left_limit = 0;
  int left_edge = 0;
  int right_limit = 0;
  int right_edge = 0;
  // A run is a stretch of lines that share one edge.
  TEXT_LINE* left_run_end = nullptr;
  TEXT_LINE* right_run_start = nullptr;

  // Into the region's lists. Null while the clumps belong to the BK_LINE.
  CLUMP* first_clump = nullptr;
  CLUMP* end_clump = nullptr;  // The space that closes the line.
  WORDBRK* first_word = nullptr;
  WORDBRK* last_word = nullptr;
};

using TEXT_LINE_LIST = DLIST<TEXT_LINE>;
using TEXT_LINE_IT = DLIST_ITERATOR<TEXT_LINE>;

}  // namespace zelk
