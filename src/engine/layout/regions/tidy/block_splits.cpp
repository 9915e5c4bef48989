/*
 * Cuts text regions in two where the lines leave their block sideways. One pass also asks for a
 * jump in the line pitch, the other for a point after which the remaining lines hardly share
 * columns with those above. Both gather lines into a growing block box and return the lines around
 * the break as a stretch, which split_listed_region cuts. The upper part is listed before the
 * iterator, so the walk does not visit it. Boxes are redone only after the walk, as reboxing can
 * drop regions from the list.
 */
#include "engine/layout/regions/tidy/block_splits.h"

#include <algorithm>
#include <ranges>
#include <vector>

#include "engine/layout/records/region_relations.h"
#include "engine/layout/regions/rebox.h"
#include "engine/layout/regions/split_join.h"

namespace zelk {
namespace {

// In pixels. Narrower lines count neither for the pitch nor for the block.
constexpr int min_pitch_line_width = 6;
constexpr int min_pitch_pairs = 6;
constexpr int block_seed_lines = 3;
constexpr double pitch_jump_factor = 1.3;
constexpr double block_overhang = 0.7;  // In widths of the block.

constexpr double min_shift_width_inches = 1.5;
constexpr int min_shift_lines = 4;
constexpr double same_row_share = 0.8;
constexpr double same_block_share = 0.2;

enum class Walk { down, up };

bool shows_pitch(const TEXT_LINE& line) { return line.box.width() >= min_pitch_line_width; }

// 0 with too few lines.
int mean_line_pitch(const POLY_REGN& region) {
  std::vector<int> bottoms;
  for (const TEXT_LINE& line : region.textlines) {
    if (shows_pitch(line)) bottoms.push_back(line.box.bottom);
  }
  // The cast comes before the subtraction, so that an empty list gives -1 and not a huge unsigned
  // number. Seven lines with bottoms from 100 to 280 give 180 / 6 = 30.
  const int pairs = static_cast<int>(bottoms.size()) - 1;
  return pairs < min_pitch_pairs ? 0 : (bottoms.back() - bottoms.front()) / pairs;
}

// A block from 100 to 200 has a reach of 70, so a line must end beyond 270 or start before 30.
bool sticks_out(const I2BOX& line, const I2BOX& block) {
  const double reach = block_overhang * block.width();
  return line.right > block.right + reach || line.left < block.left - reach;
}

LineStretch first_pitch_jump(POLY_REGN& region, int pitch, Walk walk) {
  // With a pitch of 30 the bottoms must lie more than 39 apart.
  const auto jump_between = [&](TEXT_LINE* upper, TEXT_LINE* lower) {
    return lower->box.bottom - upper->box.bottom > pitch_jump_factor * pitch ? LineStretch{upper, lower}
                                                                             : LineStretch{};
  };
  std::vector<TEXT_LINE*> lines = region.textlines.pointers();
  if (walk == Walk::up) std::ranges::reverse(lines);

  I2BOX block = lines.front()->box;
  std::vector<TEXT_LINE*> taken;
  for (TEXT_LINE* line : lines) {
    if (!shows_pitch(*line)) continue;
    // The negative overlap demands white between the rows, so a neighbour in the same row is no
    // break. A line that sticks out without a jump joins the block and widens it for the lines
    // that follow.
    if (taken.size() >= block_seed_lines && sticks_out(line->box, block) &&
        line->box.v_overlap(taken.back()->box) < 0) {
      LineStretch jump = walk == Walk::down ? jump_between(taken.back(), line) : jump_between(line, taken.back());
      // The short last line of the block above may have passed for a part of this one.
      if (!jump && walk == Walk::up) jump = jump_between(taken.back(), taken[taken.size() - 2]);
      if (jump) return jump;
    }
    block |= line->box;
    taken.push_back(line);
  }
  return {};
}

bool share_columns(const I2BOX& a, const I2BOX& b) {
  return a.h_overlap(b) >= same_block_share * std::min(a.width(), b.width());
}

// Pieces of one row are judged together. A row wholly within the block's height also passes,
// however far to the side it lies.
bool continues_block(const I2BOX& line, const I2BOX& previous, const I2BOX& block) {
  const bool same_row = line.v_overlap(previous) > same_row_share * std::min(line.height(), previous.height());
  const I2BOX row = same_row ? line | previous : line;
  return share_columns(row, block) || row.v_overlap(block) >= row.height();
}

I2BOX box_from(const TEXT_LINE& first) {
  I2BOX box;
  for (const TEXT_LINE* line = &first; line; line = next_in_list(line)) box |= line->box;
  return box;
}

LineStretch first_block_shift(POLY_REGN& region) {
  if (region.textlines.size() < min_shift_lines) return {};
  I2BOX block;
  for (TEXT_LINE& line : region.textlines) {
    TEXT_LINE* previous = previous_in_list(&line);
    // A single shifted line is not enough: the box of all lines from here on must miss the block
    // too. The two lines returned are neighbours, so the cut falls exactly between them.
    if (previous && !continues_block(line.box, previous->box, block) && !share_columns(block, box_from(line))) {
      return {previous, &line};
    }
    block |= line.box;
  }
  return {};
}

}  // namespace

void split_by_line_pitch(const TidyPage& page) {
  bool changed = false;
  for (POLY_BASE_IIT it = page.text.begin(); it; ++it) {
    POLY_REGN& region = region_at(it);
    if (!may_be_split(region) || region.box.width() < 2 * page.dpi) continue;
    const auto overlaps = [&](const POLY_REGN& other) { return &other != &region && other.box.overlaps(region.box); };
    const int pitch = any_region(page.text, overlaps) ? mean_line_pitch(region) : 0;
    if (pitch == 0) continue;
    // After a downward cut the region keeps just the lower lines, at least one, and the upward
    // walk searches those with the pitch measured before the cut.
    for (const Walk walk : {Walk::down, Walk::up}) {
      changed |= split_listed_region(it, first_pitch_jump(region, pitch, walk), page.skew);
    }
  }
  if (changed) rebox_text_regions(page);
}

void split_at_block_shift(const TidyPage& page) {
  bool changed = false;
  for (POLY_BASE_IIT it = page.text.begin(); it; ++it) {
    POLY_REGN& region = region_at(it);
    const bool is_large = region.box.width() >= min_shift_width_inches * page.dpi && region.box.height() >= page.dpi;
    if (may_be_split(region) && is_large) changed |= split_listed_region(it, first_block_shift(region), page.skew);
  }
  if (changed) rebox_text_regions(page);
}

}  // namespace zelk
