// A frame is a character if its strokes have the weight of one, and its edges agree with those of its neighbours.

#include "engine/layout/outlines/boxed_characters.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "engine/geometry/region/region.h"
#include "engine/layout/axis.h"
#include "engine/layout/outlines/metrics.h"
#include "engine/layout/outlines/tunables.h"
#include "host/base/statistics.h"

namespace zelk {
namespace {

// Tests the frames in the order given and flags as characters those that pass. A frame must first
// have a plausible size and stroke weight; then the characters beside it, in a row or else in a
// column, must be numerous enough and agree with its edges. Columns go through the same row code,
// on boxes that along() has converted. The evidence comes from in_clump flags, so the ordinary
// characters must have been marked before. A frame that passes becomes evidence itself, for the
// frames after it but not for those before.
constexpr int min_neighbours = 3;
constexpr int too_many_holes = 12;

// Negates and swaps the sides, so that a box from 10 to 30 runs from -30 to -10 and left stays
// below right.
I2BOX mirrored(const I2BOX& box) { return {-box.right, box.top, -box.left, box.bottom}; }

// The neighbours of a character in its row, as they are followed outwards on either side.
class RowEvidence {
 public:
  explicit RowEvidence(const I2BOX& target) : target_(target) {}

  // `boxes` lie to the right of `right_edge`, nearest first. Those that overlap are parts of one character.
  void follow(std::span<const I2BOX> boxes, int right_edge) {
    I2BOX character;
    for (const I2BOX& box : boxes) {
      // The gap counts from the box before, and one of more than two target heights ends the row:
      // at height 40, a box may start up to 80 beyond the last edge.
      if (box.left > right_edge + 2 * target_.height()) break;
      right_edge = box.right;
      ++count_;
      // A box that starts at or beyond the right edge of the character so far closes it. On the
      // first round the character is still unset, and finish() ignores it.
      if (box.left >= character.right) finish(character);
      character |= box;
    }
    finish(character);
  }

  bool lines_up() const {
    // For a target 60 high, the mean top and the mean bottom may each be off by 10. Both sides of
    // the row feed the same means and the same count.
    const int tolerance = target_.height() / 6;
    const auto agrees = [&](const CMean& edges, int edge) { return std::abs(edges.Get(10, 2) - edge) <= tolerance; };
    return count_ >= min_neighbours && agrees(tops_, target_.top) && agrees(bottoms_, target_.bottom);
  }

 private:
  void finish(I2BOX& character) {
    if (character.is_unset()) return;
    tops_.Add(character.top);
    bottoms_.Add(character.bottom);
    character = {};
  }

  I2BOX target_;
  int count_ = 0;
  CMean tops_;
  CMean bottoms_;
};

bool stands_in_line(I2BOX target, std::span<const I2BOX> characters, RunAxis axis) {
  target = along(axis, target);
  std::vector<I2BOX> before;
  std::vector<I2BOX> after;
  for (I2BOX box : characters) {
    box = along(axis, box);
    const int overlap = box.v_overlap(target);
    // The overlap must reach half of the box and a third of the target. Beside a target 60 high, a
    // box 40 high needs 20, and one only 10 high can't qualify.
    if (overlap < box.height() / 2 || overlap < target.height() / 3) continue;
    (box.left < target.left ? before : after).push_back(box);
  }
  // Descending order puts the nearest first on this side. With the target's left edge at 100, a
  // box from 60 to 90 is mirrored to -90 to -60 and so starts 10 beyond -100, the edge passed to
  // follow().
  std::ranges::stable_sort(before, std::ranges::greater(), &I2BOX::left);
  std::ranges::transform(before, before.begin(), mirrored);
  std::ranges::stable_sort(after, {}, &I2BOX::left);

  RowEvidence row(target);
  row.follow(before, -target.left);
  row.follow(after, target.right);
  return row.lines_up();
}

POLY_BASE* possible_character(POLY_BASE& frame, int dpi) {
  const int width = frame.box.width();
  const int height = frame.box.height();
  // The proportion is limited one way only: a frame may be much taller than wide, but not more
  // than twice as wide as high.
  if (width > 2 * height || width > 4 * dpi || height > 4 * dpi) return nullptr;
  if (frame.is_step()) return &frame;
  POLY_REGN* container = region_of_type(&frame, REGN_TYPE::CONT);
  const bool is_small_and_coloured = container && container->flag(POLY_FLAGS::has_color) && width < dpi && height < dpi;
  return is_small_and_coloured ? region_main_outline(*container) : nullptr;
}

bool is_larger_than(const POLY_BASE& outline, int size) {
  return outline.box.width() > size || outline.box.height() > size;
}

bool has_strokes_of_character(const POLY_BASE& outline, ParseFlags flags) {
  const auto is_sizeable = [](const POLY_BASE& hole) { return is_larger_than(hole, pparse_child_height_floor); };
  if (!flags.has_any(chinese_parse) && std::ranges::count_if(outline.children, is_sizeable) >= too_many_holes) {
    return false;
  }
  const int line_width = static_cast<int>(evaluate_linewidth_metric(outline));
  // A box 80 wide accepts line widths from 2 to 40.
  return outline.box.width() / 40 <= line_width && line_width <= outline.box.width() / 2;
}

}  // namespace

void adopt_boxed_characters(const POLY_BASE_LIST& outlines, int dpi, std::span<POLY_BASE* const> frames,
                            ParseFlags flags) {
  if (frames.empty()) return;
  std::vector<I2BOX> characters;
  for (const POLY_STEP& outline : only<POLY_STEP>(outlines)) {
    // At 300 dpi, an outline needs a width or height above 75 to serve as evidence.
    if (outline.flag(POLY_FLAGS::in_clump) && is_larger_than(outline, dpi / 4)) characters.push_back(outline.box);
  }

  for (POLY_BASE* frame : frames) {
    POLY_BASE* target = possible_character(*frame, dpi);
    if (!target || !has_strokes_of_character(*target, flags)) continue;
    const auto lines_up = [&](RunAxis axis) { return stands_in_line(target->box, characters, axis); };
    if (!lines_up(RunAxis::row) && !lines_up(RunAxis::column)) continue;
    target->set_flag(POLY_FLAGS::in_clump);
    // For a container, target is the outline inside it. The flag on the frame tells the clump
    // finder not to enter it, and to dissolve it if it is no outline.
    frame->set_flag(POLY_FLAGS::in_clump);
    characters.push_back(frame->box);
  }
}

POLY_BASE* region_main_outline(POLY_REGN& region) {
  constexpr int margin = 3;

  POLY_BASE_LIST& outlines = region.children;
  if (outlines.empty() || !std::ranges::all_of(outlines, &POLY_BASE::is_step)) return nullptr;
  POLY_BASE& largest = *std::ranges::max_element(outlines, {}, [](const POLY_BASE& node) { return node.box.area(); });
  // Compares areas, not positions: a region of 100 by 100 asks for at least 94 by 94, or 8836.
  const bool fills_region = largest.box.area() >= region.box.grown(-margin, -margin).area();
  return outlines.has_one_member() || fills_region ? &largest : nullptr;
}

}  // namespace zelk
