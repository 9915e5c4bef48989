// Cuts a text region in two between its lines, and folds one region into another.
#pragma once

#include "engine/geometry/region/region.h"
#include "engine/layout/regions/tidy_page.h"

namespace zelk {

// Lines between which a region is to be cut; empty when it is not.
struct LineStretch {
  TEXT_LINE* from = nullptr;
  TEXT_LINE* to = nullptr;

  explicit operator bool() const { return from != nullptr; }
};

// Narrow regions, such as columns of numbers, show too little of their spacing and sizes.
bool is_wide_enough_to_split(const POLY_REGN& region);

// An empty region with the polygon, attributes and statistics of `region`, whose sublines are then due again. The
// caller puts it among the children of the same parent.
std::unique_ptr<POLY_REGN> make_region_part(POLY_REGN& region);

// For parts that hold loose clumps. Those that get no lines leave the list.
void make_lines_anew(POLY_BASE_ILIST& parts, const TidyPage& page);

// Cuts at the widest white gap between `from` and `to` (null: the last line). All lines above the gap go to a new
// region, which precedes `region` in the tree; the caller lists it and reboxes both. Null when `from` is the last line
// or the region has no parent.
POLY_REGN* split_region_at_line(TEXT_LINE& from, POLY_REGN& region, const TEXT_LINE* to, double skew);
// The same for the region at `it`, with the upper part listed before it. False when nothing was cut.
bool split_listed_region(POLY_BASE_IIT it, const LineStretch& stretch, double skew);

// Joins other regions to one, which can thus take in hundreds of labels. Most of its lines stay as they are each time,
// so between two joins nothing else may change the glyphs of its lines.
class RegionJoiner {
 public:
  RegionJoiner(POLY_REGN& region, POLY_BASE_ILIST& text, bool renumber, ParseFlags flags)
      : region_(region), text_(text), renumber_(renumber), flags_(flags) {}
  RegionJoiner(POLY_REGN& region, const TidyPage& page)
      : RegionJoiner(region, page.text, page.colour_parse, page.flags) {}
  ~RegionJoiner();

  // Takes `other` out of the list of regions and deletes it; walks that stand on other members stay valid. The lines
  // are refitted, ordered, boxed and, where they overlap, merged: at once, or in a region of hundreds of lines a few
  // joins later.
  void join(POLY_REGN& other);
  // Due after the last join: arranges lines that still wait, and finds out how the lines are aligned.
  void finish();

 private:
  void arrange_lines();

  POLY_REGN& region_;
  POLY_BASE_ILIST& text_;
  bool renumber_;
  ParseFlags flags_;
  int waiting_joins_ = 0;  // Since the lines were last arranged.
};

inline void join_regions(POLY_REGN& keep, POLY_REGN& other, POLY_BASE_ILIST& text, bool renumber, ParseFlags flags) {
  RegionJoiner joiner(keep, text, renumber, flags);
  joiner.join(other);
  joiner.finish();
}
inline void join_regions(POLY_REGN& keep, POLY_REGN& other, const TidyPage& page) {
  join_regions(keep, other, page.text, page.colour_parse, page.flags);
}

}  // namespace zelk
