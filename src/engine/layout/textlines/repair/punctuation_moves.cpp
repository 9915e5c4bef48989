// Moves dots, accents, commas and indexes from a false line of their own to the line that they belong to.

#include "engine/layout/records/line_record.h"
#include "engine/layout/textlines/baselines/baseline_fit.h"
#include "host/base/arithmetic.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

// How far a mark may lie from its letter, in mean heights.
DOUBLE_THRESHOLD bkline_mark_gap_above{"bkline_mark_gap_above", 0.125};
DOUBLE_THRESHOLD bkline_mark_gap_beside{"bkline_mark_gap_beside", 0.25};

constexpr int letter_weight = 10;

using MarkTest = bool (*)(const I2BOX& mark, const CLUMP& letter, const BK_LINE& line);

bool sits_on_letter(const I2BOX& mark, const CLUMP& letter, const BK_LINE& line) {
  return letter.box.left < mark.right && mark.width() < letter.box.width() &&
         letter.box.top - mark.bottom < dblmuldbl(bkline_mark_gap_above, line.mean_height);
}

bool stands_beside_letter(const I2BOX& mark, const CLUMP& letter, const BK_LINE& line) {
  if (letter.box.left < mark.left) return false;
  const float max_gap = dblmuldbl(bkline_mark_gap_beside, line.mean_height);
  return (letter.previous() && mark.left - letter.previous()->box.right < max_gap) ||
         letter.box.left - mark.right < max_gap;
}

// Each mark is tested against the first clump of the line that does not lie left of it.
int take_marks(BK_LINE& line, BK_LINE& other, MarkTest belongs) {
  int taken = 0;
  const CLUMP* letter = line.clumps.front();
  for (CLUMP* mark : other.clumps.pointers()) {
    while (letter && letter->box.right < mark->box.left) letter = letter->next();
    if (!letter) break;
    if (mark->box.bottom > line.top_at(mark->box.left) && belongs(mark->box, *letter, line)) {
      line.add_clump(other.remove_clump(mark));
      ++taken;
    }
  }
  return taken;
}

void renew_baseboxes(BK_LINE& a, BK_LINE& b) {
  recreate_line_baseboxes(a);
  recreate_line_baseboxes(b);
}

// Whether the clumps of `other` that lie within `line` go together with its left end rather than its right one.
bool left_end_comes_along(const BK_LINE& line, const BK_LINE& other) {
  if (other.right <= line.right) return false;
  if (other.left >= line.left) return true;
  int right_excess = 0;
  for (const CLUMP& clump : other.clumps) {
    if (clump.groups.empty()) continue;
    const int weight = ChrUIsAlNum(clump.first_char()) ? letter_weight : 1;
    if (clump.box.left < line.left) {
      right_excess -= weight;
    } else if (clump.box.right > line.right) {
      right_excess += weight;
    }
  }
  return right_excess > 0;
}

}  // namespace

int BK_LINE::steal_punctuation2(BK_LINE& other) {
  int taken = take_marks(*this, other, sits_on_letter);
  taken += take_marks(*this, other, stands_beside_letter);
  if (taken > 0) renew_baseboxes(*this, other);
  return taken;
}

int BK_LINE::steal_punctuation(BK_LINE& other) {
  const bool left_end = left_end_comes_along(*this, other);
  const int from = left_end ? other.left : left;
  const int to = left_end ? right : other.right;
  CLUMP_LIST within =
      other.clumps.extract_if([&](const CLUMP& clump) { return clump.box.left >= from && clump.box.right <= to; });
  const int taken = within.size();
  add_clumps(std::move(within));

  other.clump_count = other.clumps.size();
  other.recompute_ends();
  renew_baseboxes(*this, other);
  if (line) line->set_flag(TEXTLINE_FLAGS::borrowed_xheight, false);
  return taken;
}

int BK_LINE::steal_sub_or_super(CLUMP_FLAGS mark, BK_LINE& other) {
  const int taken = other.clumps.size();
  while (auto clump = other.clumps.pop_front()) add_clump(std::move(clump))->set_flag(mark);
  other.clump_count = 0;
  other.baseboxes.clear();
  return taken;
}

}  // namespace zelk
