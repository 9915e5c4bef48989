// A region of the page layout: a polygon in the outline tree together with all that the stages learn about the block
// it encloses. Its children are the outlines traced inside it and the regions nested in it.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <memory>
#include <optional>

#include "engine/geometry/outline/vertex_polygon.h"
#include "engine/geometry/region/extender.h"
#include "engine/geometry/region/region_types.h"
#include "engine/geometry/region/rule_line.h"
#include "engine/geometry/region/text_line.h"
#include "host/base/flags.h"
#include "host/base/threshold.h"
#include "host/language/languages.h"

namespace zelk {

class PARA_CH;
class PIXELS;

// Counts the pieces that one cleaning step threw away.
struct RemovedPieces {
  int total = 0;
  std::array<int, 4> by_area{};  // Of 1, 2, 3, and 4 or more pixels.

  void add(int area) {
    ++total;
    if (area > 0) ++by_area[std::min(area, 4) - 1];
  }
};

// What a region hands on to a copy of itself. Sizes are in pixels.
struct RegionAttributes {
  REGN_TYPE type = REGN_TYPE::CONT;
  Flags<REGN_FLAGS> region_flags;
  std::optional<LANGUAGES> language;
  JUSTIFICATION justification = JUSTIFICATION::undecided;
  int order = 0;     // Place in the reading order; in a PDF parse, the index of the OCR zone it came from.
  int sequence = 0;  // Numbers the pieces of a region that was split by line count.
  int section = 0;   // Of a tagged PDF page.
  int border_colour = no_outline_color;

  int text_tally = 0;   // How much its clumps look like text, summed. Decides which of two merged regions dominates.
  int orient_vote = 0;  // -1, 0 or 1.
  int pitch = 0;        // Of fixed-pitch text.
  // Of text, the typical character width; of a frame or cell, the thickness of its border; of a column, the mean
  // width of its lines.
  int unit_width = 0;
  float xheight = 0;  // Of a column, the mean height of its text.

  float join_fraction = 0;  // The share of characters that pre-chopping put together from pieces...
  float chop_fraction = 0;  // ...and the share that it cut apart.

  RemovedPieces removed_on_restore;
  RemovedPieces removed_underline_pieces;
  RemovedPieces removed_subline_noise;
  float tiny_outline_rate = 0;  // Specks per clump: the region's level of noise.
  float big_outline_rate = 0;   // Outlines of more than two pixels per clump.
  float stroke_width = 0;
  float dot_area = 0;   // Of full stops and i-dots.
  float dot_size = 0;   // Their mean width or height; 0 when there are none.
  int speck_limit = 0;  // The largest area that counts as a speck.
};

class POLY_REGN : public POLY_VECT, public RegionAttributes {
 public:
  static bool is_kind_of(const POLY_BASE& node) { return node.is_region(); }

  POLY_REGN();
  // A rectangle.
  explicit POLY_REGN(const I2BOX& rectangle, REGN_TYPE region_type = REGN_TYPE::CONT);
  ~POLY_REGN() override;

  using POLY_VECT::setup;
  // Takes the source's polygon, parent, attributes, parse controls and own outline, but none of its contents.
  void setup(const POLY_REGN& source);
  // Drops the polygon, the clumps, the ruling lines, both extensions and the own outline.
  void clear();

  bool region_flag(Flags<REGN_FLAGS> any_of) const { return region_flags.has_any(any_of); }
  void set_region_flag(Flags<REGN_FLAGS> which, bool on = true) { region_flags.set(which, on); }

  PARSE_CONTROL textcol_flag() const { return textcol_; }
  PARSE_CONTROL table_flag() const { return table_; }
  PARSE_CONTROL graphics_flag() const { return graphics_; }
  void set_textcol_flag(PARSE_CONTROL control) { textcol_ = control; }
  void set_table_flag(PARSE_CONTROL control) { table_ = control; }
  void set_graphics_flag(PARSE_CONTROL control) { graphics_ = control; }
  void set_parse_controls(PARSE_CONTROL textcol, PARSE_CONTROL table, PARSE_CONTROL graphics);

  // The nearest region of that type above this one, or null.
  POLY_REGN* typed_ancestor(REGN_TYPE wanted) const;

  // Takes over the other's children and contents, except noise and column cuts. The caller deletes the other.
  void append_regn(POLY_REGN& other);
  // Adds only the other's tally and box.
  void append_to_col(const POLY_REGN& other);

  // Quarter turns in a frame of the given size. Clumps, ruling lines, cuts and the boxes of text lines turn too.
  void rotate_right(I2COORD frame, bool subtree) override;
  void rotate_left(I2COORD frame, bool subtree) override;

  // Toggles the pixels along the vertical edges in a 1-bit image, with the corner of the box at (x, y).
  void put_contour(int x, int y, PIXELS& image) const;

  // Sets the margins and the justification. The lines must have been broken into words.
  void compute_justification();

  // The words chosen for the region, in reading order.
  PARA_CH& para() { return *para_; }
  const PARA_CH& para() const { return *para_; }

  std::unique_ptr<EXTENDER> decomp_info;  // Its TTBK_INFO, while it is being decomposed.
  std::unique_ptr<EXTENDER> block_info;   // Its BK_REGN, from blocking on.
  std::unique_ptr<POLY_STEP> outline;     // The traced outline that it was made from, if any.

  DLIST<CLUMP> clumps;        // Loose ones during blocking; afterwards all, in reading order, with their spaces.
  DLIST<CLUMP> clumps_bak;    // Set aside, to be restored.
  DLIST<CLUMP> noise_clumps;  // Specks, and clumps that fit no line.
  RULE_LINE_LIST lines;
  RULE_LINE_LIST colcuts;
  TEXT_LINE_LIST textlines;
  DLIST<WORDBRK> wordbrks;
  POLY_BASE_LIST noise_outlines;

  float kern_gap = 0;  // Typical gap between characters.
  float space_size = 0;
  float digit_pitch = 0;
  int digit_pitch_count = 0;
  int main_font = 0;
  int left_margin = 0;
  int right_margin = 0;

  int zone_index = -1;                 // The user zone that it lies in, or -1.
  int zone_order = -1;                 // The place that a zone or a structure tag prescribes for it, or -1.
  std::uint32_t character_filter = 1;  // The host's character filters that apply, as a mask.

  POLY_REGN* owning_graphic = nullptr;  // The graphic that may swallow this text.
  POLY_REGN* stands_for = nullptr;      // The text region that is held aside while this rectangle takes its place.
  POLY_BASE* color_outline = nullptr;   // The colour outline that a colour zone was made from.

 private:
  std::unique_ptr<PARA_CH> para_;
  PARSE_CONTROL textcol_ = PARSE_CONTROL::decide;
  PARSE_CONTROL table_ = PARSE_CONTROL::decide;
  PARSE_CONTROL graphics_ = PARSE_CONTROL::decide;
};

// Null unless the node is a region of that type.
inline POLY_REGN* region_of_type(POLY_BASE* node, REGN_TYPE type) {
  POLY_REGN* region = outline_cast<POLY_REGN>(node);
  return region && region->type == type ? region : nullptr;
}

// List order: by the left edge.
inline int region_left_cmp(const POLY_BASE& a, const POLY_BASE& b) { return a.box.left - b.box.left; }

}  // namespace zelk
