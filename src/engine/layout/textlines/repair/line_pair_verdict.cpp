/*
 * Decides whether two text lines that run into each other vertically should be joined, give clumps
 * one to the other, or stay as they are. classify_line_pair tries the explanations in turn: a
 * column edge, two pieces of one line, indexes, and last accents over letters. For indexes, the
 * clumps of both lines are walked from left to right and each change of line is weighed. Nothing
 * is altered here; the caller acts on the verdict. Vertical coordinates grow downwards.
 */
#include "engine/layout/textlines/repair/line_pair_verdict.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/layout/textlines/making/column_edges.h"
#include "engine/model/choice/choice.h"
#include "host/base/arithmetic.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

// Between the clumps of interleaved lines, in x-heights: how far they may run into each other, and the widest kern.
DOUBLE_THRESHOLD repair_max_overlap{"repair_max_overlap", 0.25};
DOUBLE_THRESHOLD repair_max_gap{"repair_max_gap", 0.75};
// Indexes reach so far into the ascenders or descenders of their line.
DOUBLE_THRESHOLD repair_zone_overlap{"repair_zone_overlap", 0.75};
INT_THRESHOLD repair_max_index_clumps{"repair_max_index_clumps", 12};  // a line of indexes has no more
// By which the main line outdoes its indexes, in its number of clumps and in their height.
DOUBLE_THRESHOLD repair_count_ratio{"repair_count_ratio", 2.0};
DOUBLE_THRESHOLD repair_height_ratio{"repair_height_ratio", 1.25};

// Counted as letters in content_of, so that an index such as "(n+1)" does not pass for
// punctuation.
constexpr std::u16string_view formula_signs = u"()[]{}+";

// Where, from left to right, a clump of one line is followed by one of the other.
struct LineChange {
  const CLUMP* before;
  const CLUMP* after;
  bool leaves_first;
};

// Merges the two lists by left edge, a tie going to the first line. Left edges 0, 20, 50 and 30,
// 60 give three changes: 20 to 30, 30 to 50, 50 to 60. If either line is empty there are none.
std::vector<LineChange> line_changes(const BK_LINE& first, const BK_LINE& second) {
  std::vector<LineChange> changes;
  const CLUMP* a = first.clumps.front();
  const CLUMP* b = second.clumps.front();
  const CLUMP* previous = nullptr;
  for (bool was_first = false; a || b;) {
    const bool is_first = !b || (a && a->box.left <= b->box.left);
    const CLUMP*& clump = is_first ? a : b;
    if (previous && is_first != was_first) changes.push_back({previous, clump, was_first});
    previous = std::exchange(clump, clump->next());
    was_first = is_first;
  }
  return changes;
}

bool are_interleaved(const SizedLine& first, const SizedLine& second) {
  const double max_overlap = repair_max_overlap * first.xheight;
  bool after_wide_gap = false;
  for (const LineChange& change : line_changes(first.line, second.line)) {
    const int gap = change.after->box.left - change.before->box.right;
    const bool wide = gap > repair_max_gap * first.xheight;
    // At an x-height of 20, a gap above 15 is wide. One is let through, but two at successive
    // changes leave a run of clumps standing apart on both sides. An overlap of more than 5 also
    // fails, unless the clump before is itself no higher than 5.
    if (wide ? after_wide_gap : -gap > max_overlap && change.before->box.height() > max_overlap) return false;
    after_wide_gap = wide;
  }
  return true;
}

struct Content {
  int digits = 0;
  int x_letters = 0;
  int letters = 0;
  int punctuation = 0;

  int non_digits() const { return x_letters + letters + punctuation; }
  bool is_mostly_punctuation() const { return punctuation > letters + digits; }
};

Content content_of(const BK_LINE& line) {
  Content content;
  for (const CLUMP& clump : line.clumps) {
    const CLASS_CH* choice = clump.first_choice();
    if (!choice) continue;
    const char16_t ch = choice->get_ch();
    if (ChrUIsDigit(ch)) {
      ++content.digits;
    } else if (is_one_of(ch, u"xX")) {
      ++content.x_letters;
    } else if (is_one_of(ch, formula_signs) || (!ChrUIsPunct(ch) && !choice->flag(CLASS_CH_FLAGS::bad_sublines))) {
      ++content.letters;
    } else {
      ++content.punctuation;
    }
  }
  return content;
}

bool is_much_longer(const BK_LINE& line, const BK_LINE& other) {
  const float multiple = dblmuldbl(repair_count_ratio, other.clump_count);
  // Against 3 clumps 7 are enough, but with 2 or fewer the line must have four times as many: 8
  // against 2, 4 against 1.
  return line.clump_count > multiple &&
         (other.clump_count > repair_count_ratio || line.clump_count >= dblmuldbl(repair_count_ratio, multiple));
}

bool is_a_size_larger(const SizedLine& line, const SizedLine& other) {
  const double least = repair_height_ratio * other.xheight;
  // Has an upper bound too: against an x-height of 16, only heights between 20 and 25 count.
  return least < line.xheight && line.xheight < repair_height_ratio * least;
}

// Failing length and size, indexes are the line with more digits, and "x" is what they are attached to.
bool second_is_main(const SizedLine& first, const SizedLine& second) {
  if (is_much_longer(first.line, second.line)) return false;
  if (is_much_longer(second.line, first.line)) return true;
  if (is_a_size_larger(first, second)) return false;
  if (is_a_size_larger(second, first)) return true;
  const Content a = content_of(first.line);
  const Content b = content_of(second.line);
  if (a.digits > 0 && b.digits > 0 && (a.x_letters > 0) != (b.x_letters > 0)) return b.x_letters > 0;
  // Compares the shares of digits crosswise, which spares a division by zero. With 3 digits and 1
  // other against 2 digits and 6 others, 6 * 3 > 1 * 2 makes the second line the main one. A tie
  // leaves it the first.
  return b.non_digits() * a.digits > a.non_digits() * b.digits;
}

bool lies_lower(const CLUMP& clump, const CLUMP& other) {
  return (clump.sublines.x_line + clump.sublines.baseline) / 2 > other.sublines.baseline;
}

PairVerdict decide_line_pair_repair(const SizedLine& first, const SizedLine& second) {
  const bool second_takes = second_is_main(first, second);
  const std::vector<LineChange> changes = line_changes(first.line, second.line);
  int lowered = 0;  // Of the line that is not the main one.
  int raised = 0;
  for (const LineChange& change : changes) {
    const bool leaves_main = change.leaves_first != second_takes;
    if (lies_lower(*change.before, *change.after)) {
      ++(leaves_main ? raised : lowered);
    } else if (lies_lower(*change.after, *change.before)) {
      ++(leaves_main ? lowered : raised);
    }
  }

  const bool marks = content_of(second_takes ? first.line : second.line).is_mostly_punctuation();
  // More than half of the changes must agree, so 3 out of 5. Those between clumps at about the
  // same level count for neither side but still raise the bar.
  if (2 * raised > std::ssize(changes)) {
    return {marks ? Repair::take_punctuation : Repair::take_superscripts, second_takes};
  }
  if (2 * lowered > std::ssize(changes) && !marks) return {Repair::take_subscripts, second_takes};
  return {};
}

bool could_be_indexes(const SizedLine& first, const SizedLine& second, double overlap) {
  const double highest_zone =
      std::max({first.descender, second.descender, first.capheight - first.xheight, second.capheight - second.xheight});
  // If the highest ascender or descender zone is 8, the overlap must exceed 6. A line without a
  // height word adds no zone, as its two heights are equal and its descender is 0.
  return overlap > repair_zone_overlap * highest_zone && 2 * first.capheight >= second.xheight &&
         2 * second.capheight >= first.xheight &&
         std::min(first.line.clump_count, second.line.clump_count) <= repair_max_index_clumps;
}

bool carries(const CLUMP& letter, const I2BOX& accent) {
  // Only the reach upwards is limited: for a letter top at 100 and a zone of 10, the accent must
  // come down to 90 and start no higher than 85.
  const int zone = letter.sublines.x_line - letter.sublines.cap_line;
  return letter.box.h_overlap(accent) > 0 && letter.box.top - zone <= accent.bottom &&
         letter.box.top - 3 * zone / 2 <= accent.top;
}

PairVerdict judge_as_accents(const BK_LINE& accents, const BK_LINE& letters) {
  bool some_carried = false;
  bool some_outside = false;
  for (const CLUMP& accent : accents.clumps) {
    if (accent.box.left < letters.left || accent.box.right > letters.right) {
      some_outside = true;
    } else if (std::ranges::any_of(letters.clumps, [&](const CLUMP& letter) { return carries(letter, accent.box); })) {
      some_carried = true;
    } else {
      return {};
    }
  }
  if (!some_carried) return {};
  // Marks beyond the ends of the letters may belong elsewhere, so then the second line takes just
  // the marks that fit instead of the whole line.
  return some_outside ? PairVerdict{Repair::take_punctuation, true} : PairVerdict{Repair::merge};
}

// A line without letters has no baseline or heights worth the name.
double top_at(const SizedLine& sized, int x) {
  const BK_LINE& line = sized.line;
  if (line.alnum_count > 0 || line.clumps.empty()) return line.line->baseline.evaluate(x) - sized.capheight;
  const CLUMP* nearest = line.clumps.front();
  for (const CLUMP& clump : line.clumps) {
    if (std::abs(clump.box.centre_x() - x) < std::abs(nearest->box.centre_x() - x)) nearest = &clump;
    // Relies on the clumps running from left to right: past x, later ones only lie further off.
    if (clump.box.centre_x() > x) break;
  }
  return nearest->box.top;
}

}  // namespace

SizedLine::SizedLine(BK_LINE& record, int typical_height)
    : line(record), xheight(typical_height), capheight(typical_height) {
  if (const BK_WORD* heights = record.height_words.front()) {
    xheight = heights->xheight;
    capheight = heights->capheight;
    descender = heights->descender;
  }
}

double line_pair_overlap(const SizedLine& first, const SizedLine& second) {
  // The middle of the stretch that both lines cover, or of the gap between them: 100 to 400 and
  // 300 to 700 meet at 350.
  const int x = (std::max(first.line.left, second.line.left) + std::min(first.line.right, second.line.right)) / 2;
  return first.line.line->baseline.evaluate(x) + first.descender - top_at(second, x);
}

PairVerdict classify_line_pair(const SizedLine& first, const SizedLine& second, double overlap) {
  const BK_LINE& first_line = first.line;
  const BK_LINE& second_line = second.line;
  if (column_edge_separates(first_line.left, first_line.right, second_line.left, second_line.right,
                            std::min(first_line.band_top, second_line.band_top),
                            std::max(first_line.band_bottom, second_line.band_bottom))) {
    return {};
  }
  // Pieces of one line are of like size, so each line's capitals must reach at least the other's
  // x-height.
  if (overlap >= std::max(first.xheight, second.xheight) && second.capheight >= first.xheight &&
      first.capheight >= second.xheight) {
    return {Repair::merge};
  }

  if (could_be_indexes(first, second, overlap)) {
    const int shared = first_line.h_overlap(second_line);
    // The shared width is negative for lines that stand apart. At an x-height of 20, it must lie
    // between -15 and 5.
    const bool end_to_end = -shared < repair_max_gap * first.xheight && shared < repair_max_overlap * first.xheight;
    if (end_to_end || (shared > 0 && are_interleaved(first, second))) {
      const PairVerdict verdict = decide_line_pair_repair(first, second);
      // For lines end to end, even a verdict of none is final; interleaved ones may still prove to
      // be accents.
      if (end_to_end || verdict.repair != Repair::none) return verdict;
    }
  }
  return judge_as_accents(first_line, second_line);
}

}  // namespace zelk
