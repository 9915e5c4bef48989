// What all passes over clump lines do to their records.
#include "engine/layout/clumplines/line_merge/clump_line.h"

#include <string_view>

#include "engine/layout/clumplines/line_merge/clump_line_tunables.h"
#include "host/base/statistics.h"

namespace zelk {
namespace {

// Estimates a line's levels from the classes of its characters, and keeps its box, characters and
// mean size in step when lines merge. A merge only marks the victim; the end of the pass drops it
// and sorts the rest, so that loops over the lines can run on undisturbed. Transposing a block
// turns its records between rows and columns.
constexpr std::u16string_view on_baseline = u"!#%&.0123456789?ABCDEFGHIKLMNOPRSTUVWXYZabcdehiklmnorstuvwxz";
constexpr std::u16string_view descending = u"gjpq";
constexpr std::u16string_view of_x_height = u"acegjmnopqrsuvwxyz";
constexpr std::u16string_view ascending = u"!#$%&()/0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ[\\]bdfhikl";

// An edge that lies on the level itself counts four times as much as a level worked out from the
// height of the box.
constexpr int measured_weight = 4;
constexpr int inferred_weight = 1;
constexpr int min_sized_height = 10;

// Of two with the same left edge the newcomer goes first.
void move_clumpchars_in_x_order(std::vector<CLUMPCHAR*>& destination, std::vector<CLUMPCHAR*>& source) {
  std::vector<CLUMPCHAR*> all;
  all.reserve(destination.size() + source.size());
  // Both ranges must already be in order. The source comes first because a merge takes equal
  // elements from its first range.
  std::ranges::merge(source, destination, std::back_inserter(all),
                     [](const CLUMPCHAR* a, const CLUMPCHAR* b) { return a->box.left < b->box.left; });
  destination = std::move(all);
  source.clear();
}

}  // namespace

LevelEstimates clumpchar_levels(const CLUMPCHAR& character) {
  const char16_t code = character.code();
  const I2BOX& box = character.box;
  LevelEstimates levels;
  if (is_one_of(code, on_baseline)) levels.bottom = {box.bottom, measured_weight};
  // The baseline is put two fifths of the height above the bottom: a box from 100 to 150 gives
  // 130. The added 2 rounds to the nearest.
  if (is_one_of(code, descending)) levels.bottom = {(3 * box.bottom + 2 * box.top + 2) / 5, inferred_weight};
  if (is_one_of(code, of_x_height)) levels.top = {box.top, measured_weight};
  // Three sevenths of the height down from the top: a box from 100 to 150 gives 121. A character
  // in none of the sets keeps a weight of 0.
  if (is_one_of(code, ascending)) levels.top = {(3 * box.bottom + 4 * box.top + 3) / 7, inferred_weight};
  return levels;
}

void set_clumpline_mean_size(CLUMPLINE& line) {
  // Cleared first, so that a line too low to be measured does not keep an old size.
  line.mean_size = 0;
  if (line.box.height() < min_sized_height) return;
  CMean sizes;
  for (const CLUMPCHAR* character : line.chars) {
    for (const CLUMP& clump : character->clumps) {
      if (clump.band_quarter > 0) sizes.Add(clump.band_quarter);
    }
  }
  line.mean_size = sizes.Get(5, 1);
}

int size_tolerance(int mean_size) {
  // The divisor is held at 1 or more, which rules out a division by zero. The threshold is the
  // least tolerance for small sizes.
  return std::max<int>(mean_size / std::max<int>(clumpline_linesize_div, 1), clumpline_linesize_thr);
}

void absorb_clumpline(CLUMPLINE& survivor, CLUMPLINE& victim) {
  survivor.box |= victim.box;
  victim.merged = true;
  move_clumpchars_in_x_order(survivor.chars, victim.chars);
  // This comes last because it needs the joint height and the characters of both lines.
  set_clumpline_mean_size(survivor);
}

void drop_merged_clumplines(CLUMPLINE_SET& set) {
  std::erase_if(set.lines, [](const CLUMPLINE* line) { return line->merged; });
}

int finish_line_pass(CLUMPLINE_SET& set, int merges) {
  // Without merges the array is untouched and still in order. A merge can move a survivor's bottom
  // edge, hence the sort.
  if (merges > 0) {
    drop_merged_clumplines(set);
    sort_by_bottom(set.lines);
  }
  return merges;
}

void transpose_clumpblock(CLUMPBLOCK& block) {
  // A second call restores the boxes. The block, its lines, their bands and their characters must
  // turn together, as they are compared with each other.
  block.box = block.box.transposed();
  for (CLUMPLINE* line : block.lines) {
    line->box = line->box.transposed();
    line->band = line->band.transposed();
    for (CLUMPCHAR* character : line->chars) character->box = character->box.transposed();
  }
}

}  // namespace zelk
