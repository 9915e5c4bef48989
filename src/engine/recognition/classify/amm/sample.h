// One candidate character as AMM sees it, and what a cluster of them has in common.
#pragma once

#include <cstdlib>
#include <utility>

#include "engine/recognition/classify/amm/bitmap.h"
#include "host/base/list.h"

namespace zelk {

// Scores that stand for no match at all.
inline constexpr int mm_no_match = 9999;
inline constexpr int mm_wrong_width = 9998;

// Width and x-height of a sample that is placed on the line; the spreads of the ink of one placed by its centroid.
struct GlyphSize {
  float x = 0;
  float y = 0;
};

// 0 when `size` is near enough to the range, else mm_wrong_width or (for the height) mm_no_match.
int check_size(GlyphSize smallest, GlyphSize largest, GlyphSize size);

// The pixels on which all members of a cluster agree, and where between the pixels its members lie on average.
struct MM_PATTERN {
  MM_DATA black;
  MM_DATA white;
  int sample_count = 0;
  float mean_fraction_x = 0;
  float mean_offset_y = 0;    // Of the reference rows.
  float mean_centroid_y = 0;  // Of the ink.

  // Joins another cluster to this one, whose mean_centroid_y stays.
  void fold(const MM_PATTERN& other);
  // Always ink is black, always paper is white, and the rest is grey.
  PIXELS make_pixels() const;
};

// The images are the candidate's box, with 1 for ink.
class MM_SAMP : public DLIST_PTR {
 public:
  // Around the centroid of its ink.
  static MM_SAMP create(const PIXELS& image, int font);
  // Around the middle of the x-height band, which lies `midline` rows below the top of the image.
  static MM_SAMP create_bln(const PIXELS& image, int font, float midline, float x_height);

  // The best of the nearest alignments. A score above the budget is not exact.
  int match(const MM_PATTERN& pattern, bool display, int budget = mm_no_match) const;
  int match(const MM_SAMP& other, int budget = MM_DATA::no_budget) const;
  // How many rows lower it lies than a pattern or sample with these offsets.
  float drop_below(float centroid_y, float reference_y) const;

  const MM_DATA& bitmap(bool second) const { return second ? second_ : first_; }
  float vertical_symmetry() const;
  StemOccupancy il_occupancy() const { return first_.il_occupancy(); }
  PIXELS make_pixels() const;
  // With the ink thickened, and thinned.
  std::pair<MM_SHRINK, MM_SHRINK> make_shrinks() const;

  // No match with another sample scores less.
  int min_score(const MM_SAMP& other) const { return std::abs(ink_area - other.ink_area); }

  int font = 0;
  int ink_area = 0;
  GlyphSize size;
  // From the reference pixel to the exact reference position, and down to the centroid.
  float fraction_x = 0;
  float fraction_y = 0;
  float centroid_offset_y = 0;

 private:
  int match_from_here(const MM_SAMP& other, int budget) const;

  MM_DATA first_;
  MM_DATA second_;  // With the reference pixel one column to the right.
};

using MM_SAMP_LIST = DLIST<MM_SAMP>;

}  // namespace zelk
