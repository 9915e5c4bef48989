#include "engine/layout/words/breaking/ground_truth_words.h"

#include "engine/geometry/rects/bucket_grids.h"
#include "engine/layout/records/region_record.h"
#include "engine/layout/words/breaking/word_records.h"
#include "engine/model/io/box_file.h"
#include "engine/model/word/word_break.h"

namespace zelk {
namespace {

const boxstruct* true_box_of(const CLUMP& clump) { return pxy_grid.overlapping_boxes(clump.box).first; }

std::unique_ptr<CLUMP> true_space(const CLUMP& before, CLUMP& after) {
  auto space = before.space_clump(&after, CLUMP_SPACE::definite);
  if (const boxstruct* box = true_box_of(after)) {
    space->set_flag(CLUMP_FLAGS::line_end, box->break_before == BoxBreak::new_line);
    space->set_flag(CLUMP_FLAGS::wide_space, box->break_before == BoxBreak::spaces);
  }
  return space;
}

// Answers the clump that reaches furthest right.
const CLUMP& break_line(POLY_REGN& region, TEXT_LINE& line) {
  CLUMP_LIST& waiting = bk_line(line)->clumps;
  line.first_clump = region.clumps.push_back(waiting.pop_front());
  const CLUMP* rightmost = line.first_clump;
  const boxstruct* word_box = true_box_of(*rightmost);
  while (CLUMP* clump = waiting.front()) {
    const boxstruct* box = true_box_of(*clump);
    if (box && box != word_box && box->break_before != BoxBreak::none) {
      region.clumps.push_back(true_space(*rightmost, *clump));
      word_box = box;
    }
    region.clumps.push_back(waiting.pop_front());
    if (clump->box.right > rightmost->box.right) rightmost = clump;
  }
  return *rightmost;
}

void break_region(POLY_REGN& region) {
  prepare_for_words(region);
  for (TEXT_LINE& line : region.textlines) {
    const CLUMP& rightmost = break_line(region, line);
    if (const TEXT_LINE* next = next_in_list(&line)) {
      line.end_clump = region.clumps.push_back(true_space(rightmost, *bk_line(*next)->clumps.front()));
    } else {
      line.end_clump = region.clumps.push_back(region.clumps.back()->space_clump(nullptr, CLUMP_SPACE::probable));
      line.end_clump->set_flag(CLUMP_FLAGS::line_end);
    }
  }
  make_word_records(region);
  for (WORDBRK& word : region.wordbrks) word.space = CLUMP_SPACE::probable;
  if (const CLUMP* last_space = region.clumps.back()) region.wordbrks.back()->box = last_space->box;
}

}  // namespace

void make_cheat_words(POLY_BASE_ILIST& regions) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) break_region(region);
}

}  // namespace zelk
