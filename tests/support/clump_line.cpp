#include "tests/support/clump_line.h"

#include <algorithm>
#include <utility>

namespace zelk::test {
namespace {

bool are_stacked(const I2BOX& a, const I2BOX& b) {
  return 2 * a.h_overlap(b) > std::min(a.width(), b.width()) && a.v_overlap(b) <= 0;
}

CLUMP* insert_space_after(CLUMP& clump, CLUMP_SPACE space, CLUMP_LIST& list) {
  CLUMP* gap = list.at(&clump).append(clump.space_clump(clump.next(), space));
  gap->line = clump.line;
  clump.single_group()->set_end(gap);
  return gap;
}

}  // namespace

ClumpLine::ClumpLine(PIXELS pixels, const Sublines& lines) : tree_(std::move(pixels)) {
  for (POLY_STEP* outline : tree_.outlines()) {
    if (!clumps().empty() && are_stacked(clumps().back()->box, outline->box)) {
      clumps().back()->add_outline(outline);
    } else {
      clumps().emplace_back(outline);
    }
  }
  TEXT_LINE* line = region().textlines.emplace_back();
  line->region = &region();
  line->xheight = static_cast<float>(lines.x_height());
  for (CLUMP& clump : clumps()) {
    clump.set_sublines(lines);
    clump.line = line;
    clump.make_clumpgrp(clump.next());
    line->box |= clump.box;
  }
  if (clumps().empty()) return;
  line->first_clump = clumps().front();
  line->end_clump = insert_space_after(*clumps().back(), CLUMP_SPACE::definite, clumps());
  line->end_clump->set_flag(CLUMP_FLAGS::line_end);
}

ClumpLine ClumpLine::of_boxes(const std::vector<I2BOX>& inked, const Sublines& lines) {
  I2BOX all;
  for (const I2BOX& box : inked) all |= box;
  return ClumpLine(pixels_from_boxes(all.right + 2, all.bottom + 2, inked), lines);
}

POLY_BASE_ILIST ClumpLine::regions() {
  POLY_BASE_ILIST list;
  list.push_back(&region());
  return list;
}

std::vector<CLUMP*> ClumpLine::ink() {
  std::vector<CLUMP*> found = clumps().pointers();
  std::erase_if(found, [](const CLUMP* clump) { return clump->is_space(); });
  return found;
}

void ClumpLine::read_as(std::u16string_view text) {
  int index = 0;
  for (const char16_t ch : text) {
    CLUMPGRP& candidate = group(index++);
    candidate.clear_choices();
    candidate.top_choice = candidate.choices.emplace_back(CLASSIFIER_NAME::CSEL, 0, ch);
    candidate.top_choice->rank = 0;
    candidate.start->forget_slant();
  }
}

void ClumpLine::break_words(int min_gap, CLUMP_SPACE space) {
  for (CLUMP* clump : ink()) {
    const CLUMP* next = clump->next();
    if (!next->is_space() && next->box.left - clump->box.right >= min_gap) insert_space_after(*clump, space, clumps());
  }
  WORDBRK* run = region().wordbrks.emplace_back();
  text_line().first_word = run;
  for (CLUMP& clump : clumps()) {
    if (!clump.is_space()) {
      if (!run->first_clump) run->first_clump = &clump;
      run->box |= clump.box;
      ++run->clump_count;
      continue;
    }
    run->end_clump = &clump;
    run->space = clump.space();
    run->line = &text_line();
    text_line().last_word = run;
    WORDBRK* next = region().wordbrks.emplace_back();
    run->make_wordgrp(run, next, run->box, 1);
    run = next;
  }
}

}  // namespace zelk::test
