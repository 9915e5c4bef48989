// Marks that lie in one clump with a letter or with each other, since one reaches over the other. The clump would be
// read as the letter alone.

#include "engine/layout/words/prechop/touching_marks.h"

#include <algorithm>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/region/region.h"
#include "engine/layout/words/prechop/mark_readings.h"
#include "engine/layout/words/prechop/prechop_scores.h"
#include "engine/model/clump/stop_under_arm.h"
#include "engine/model/edit/clump_edit.h"
#include "engine/recognition/chop/group_joiner.h"
#include "engine/recognition/chop/separation_chopper.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

const POLY_STEP* find_mark(const CLUMP& clump, bool (*is_mark)(const POLY_STEP&, const CLUMP&)) {
  if (clump.outlines.empty() || clump.outlines.has_one_member()) return nullptr;
  for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) {
    if (is_mark(outline, clump)) return &outline;
  }
  return nullptr;
}

// Parts the outlines of a clump, if `is_right` agrees with how the two pieces then read, from left to right.
template <class IsRight>
void part_clump(CLUMP_IT& it, const Separation& line, POLY_REGN& region, IsRight is_right) {
  ChopProposal cut;
  cut.separation = line;
  CLUMP_LIST pieces;
  POLY_BASE_LIST outlines;
  const auto [left, right] = test_sep_chop_clump(*it, cut, pieces, outlines);
  if (!left) return;
  classify_and_score(*left->groups.front(), region);
  classify_and_score(*right->groups.front(), region);
  if (is_right(*left, *right)) make_chop_permanent(pieces, outlines, it, region.children, &region);
}

enum class MarkSide { left, right };

// Cuts the mark off its letter.
template <class IsRight>
void part_mark(CLUMP_IT& it, const POLY_STEP& mark, MarkSide side, POLY_REGN& region, IsRight is_right) {
  const int position = mark.box.left + mark.box.right - (side == MarkSide::right ? 1 : 0);
  part_clump(it, {.doubled_position = position}, region, is_right);
}

// Of the two ticks of a straight quotation mark, one alone may hang over the letter: '"Apply"' would be read as
// "'Apply"". Those of "','" have a comma between them and stand further apart.
bool completes_quote(const CLUMP* other, const I2BOX& tick) {
  if (!reads(other, ticks)) return false;
  const I2BOX& box = other->box;
  const int height = tick.height();
  return are_like_sizes(box.height(), height) && std::abs(box.top - tick.top) <= height / 4 &&
         2 * std::max(tick.left - box.right, box.left - tick.right) <= height + 1;
}

// What the second tick of a double mark may hang over. A run of touching letters reads as nothing yet. In worn print,
// the scraps of a figure or of a "%" may look like ticks as well.
bool may_stand_beside_quote(const CLUMP& letter, bool opens) {
  if (!opens) return reads(&letter, u")]}");
  return ChrUIsAlpha(letter.first_char()) || reads(&letter, u"/") || letter.box.width() > letter.sublines.x_height();
}

// A tick and the stop or comma under it.
struct TickOverStop {
  const POLY_STEP* tick = nullptr;
  const POLY_STEP* stop = nullptr;

  // A line that is so flat leaves the stop on its right, whichever is further left.
  Separation tick_first() const {
    constexpr int flat = 2;
    const auto place = [](const I2BOX& box) { return flat * (box.left + box.right) + box.top + box.bottom; };
    return {.slope = flat, .doubled_position = (place(tick->box) + place(stop->box)) / 2};
  }
  Separation stop_first() const {
    return {.doubled_position = (tick->box.left + tick->box.right + stop->box.left + stop->box.right) / 2};
  }
};

TickOverStop tick_over_stop(const CLUMP& clump) {
  const Sublines& lines = clump.sublines;
  TickOverStop found;
  int outlines = 0;
  for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) {
    ++outlines;
    if (has_size_and_place_of_stop(outline, lines)) {
      found.stop = &outline;
    } else if (2 * outline.box.top <= lines.cap_line + lines.x_line && outline.box.bottom <= middle_of(lines)) {
      found.tick = &outline;
    }
  }
  if (outlines != 2 || !found.tick || !found.stop) return {};
  // The two halves of a broken "l" lie closer.
  const bool are_apart = 3 * (found.stop->box.top - found.tick->box.bottom) >= lines.x_height();
  return are_apart ? found : TickOverStop();
}

// Its twin may still be hidden in the next letter.
bool belongs_to_pair(const CLUMP& tick) {
  if (completes_quote(tick.previous(), tick.box)) return true;
  const POLY_STEP* hidden = tick.next() ? find_mark(*tick.next(), stands_over_shoulder) : nullptr;
  return hidden && completes_quote(&tick, hidden->box);
}

// Whether a mark that follows a word may end a quotation that a single tick has opened. In worn print, no more than two
// such marks may be left of a "3".
bool closes_single_quotation(const CLUMP& mark) {
  constexpr int max_length = 60;
  const CLUMP* before = mark.previous();
  if (!before || !ChrUIsAlpha(before->first_char())) return false;
  for (int length = 0; before && length < max_length; before = before->previous(), ++length) {
    if (ChrUIsDigit(before->first_char()) || is_one_of(before->first_char(), u"\"“”„.!|/\\()[]")) return false;
    if (reads_cleanly(before, ticks)) return begins_word(*before) && !belongs_to_pair(*before);
  }
  return false;
}

// The ticks around the commas of "','", "'A','B'" and '"A","B"' are no pairs. Behind a figure, ticks may be what is
// left of a fraction: "2¾," would be read as "227,".
bool may_close_double_quotation(const CLUMP* tick) {
  return reads(tick, ticks) && !begins_word(*tick) && !ChrUIsDigit(tick->previous()->first_char()) &&
         !closes_single_quotation(*tick) && !completes_quote(tick->previous(), tick->box);
}

// Joins the stop in the middle of a quotation mark with the second tick.
void gather_stop_in_quote(CLUMP_IT& it) {
  if (!may_close_double_quotation(it.get()) || !reads(it[1], u".,") || !it[2] ||
      !completes_quote(it.get(), it[2]->box) || it[2]->box.left >= it[1]->box.right)
    return;
  CLUMP_IT stop = it;
  ++stop;
  std::unique_ptr<CLUMPGRP> joined = stop->test_join(stop[2]);
  if (joined) make_join_permanent(std::move(joined), stop);
}

// By the letters before it.
bool stands_in_italics(const CLUMP& clump) {
  constexpr int max_letters = 8;
  int leaning = 0;
  int letters = 0;
  for (const CLUMP* before = clump.previous(); before && letters < max_letters; before = before->previous()) {
    if (before->is_space() || !ChrUIsAlpha(before->first_char())) continue;
    leaning += before->groups.front()->italicness();
    ++letters;
  }
  return leaning > 0;
}

// The bar of a 7 and the flag of a 1 reach back over the point or comma before them. The foot that broke off a 1 is
// flat.
bool stands_under_left_arm(const POLY_STEP& mark, const CLUMP& figure) {
  const bool is_flat = mark.box.width() > mark.box.height() + 1;
  if (!has_size_and_place_of_stop(mark, figure.sublines) || is_flat) return false;
  const I2BOX before(figure.box.left, middle_of(figure.sublines), mark.box.right, figure.box.bottom);
  for (const POLY_STEP& outline : only<POLY_STEP>(figure.outlines)) {
    if (&outline == &mark) continue;
    const bool is_first = outline.box.left + outline.box.right <= mark.box.left + mark.box.right;
    if (is_first || outline.intersect(before) > 0) return false;
  }
  return true;
}

// Both "'S'," and "them,'" are common, so their places must tell.
bool is_tick_first(const TickOverStop& marks, const CLUMP& clump) {
  constexpr int slope = 4;
  const I2BOX& tick = marks.tick->box;
  const I2BOX& stop = marks.stop->box;
  const int lean = stands_in_italics(clump) ? (stop.centre_y() - tick.centre_y()) / slope : 0;
  return tick.left + tick.right - 2 * lean < stop.left + stop.right;
}

}  // namespace

void part_stops(POLY_REGN& region) {
  for (CLUMP_IT it = region.clumps.begin(); it; ++it) {
    if (it->is_space() || it->flag(CLUMP_FLAGS::row_repeat_run) || it->flag(CLUMP_FLAGS::fixed_pitch)) continue;
    const POLY_STEP* stop = find_mark(*it, stands_under_arm);
    if (!stop) continue;
    part_mark(it, *stop, MarkSide::right, region, [&](const CLUMP& letter, const CLUMP& point) {
      return reads_cleanly(&point, u".,") && letter.first_choice() &&
             !needs_stop(*letter.groups.front(), *point.groups.front(), *it->groups.front());
    });
  }
}

// In small narrow type, "782.79" would be read as "78279".
void part_decimal_points(POLY_REGN& region) {
  // Under the bowl of a 9, such a mark is a speck. A run of touching figures reads as nothing yet.
  const auto has_left_arm = [](const CLUMP& clump) {
    return reads(&clump, u"147Il") || clump.first_char() == reject_char;
  };
  for (CLUMP_IT it = region.clumps.begin(); it; ++it) {
    if (it->is_space() || it->flag(CLUMP_FLAGS::row_repeat_run) || !it->previous() ||
        !ChrUIsDigit(it->previous()->first_char()))
      continue;
    const POLY_STEP* point = find_mark(*it, stands_under_left_arm);
    if (!point) continue;
    part_mark(it, *point, MarkSide::left, region, [&](const CLUMP& mark, const CLUMP& figure) {
      return reads_cleanly(&mark, u".,") && has_left_arm(figure) &&
             !needs_stop(*figure.groups.front(), *mark.groups.front(), *it->groups.front());
    });
  }
}

void return_accents(POLY_REGN& region) {
  constexpr std::u16string_view narrow_letters = u"iìíîïjіїјίϊΐ";
  for (CLUMP_IT it = region.clumps.begin(); it; ++it) {
    CLUMP* next = it[1];
    if (it->is_space() || !next || next->is_space() || !are_close(*it, *next)) continue;
    const POLY_STEP* stop = find_mark(*next, stands_under_accent);
    if (!stop) continue;
    CLUMP_IT marks = it;
    part_mark(++marks, *stop, MarkSide::right, region,
              [](const CLUMP&, const CLUMP& point) { return reads_cleanly(&point, u".,"); });
    std::unique_ptr<CLUMPGRP> letter = marks.get() != next ? it->test_join(it[2]) : nullptr;
    if (!letter) continue;
    classify_and_score(*letter, region);
    if (is_one_of(letter->first_char(), narrow_letters)) make_join_permanent(std::move(letter), it);
  }
}

void return_dots(POLY_REGN& region) {
  for (CLUMP_IT it = region.clumps.begin(); it; ++it) {
    CLUMP* next = it[1];
    if (it->is_space() || !next || next->is_space() || next->box.left > it->box.right) continue;
    const POLY_STEP* dot = find_mark(*next, is_first_dot_over_tail);
    if (!dot || it->box.top < dot->box.bottom) continue;
    CLUMP_IT marks = it;
    part_mark(++marks, *dot, MarkSide::left, region,
              [](const CLUMP&, const CLUMP& letter) { return reads(&letter, u"j"); });
    std::unique_ptr<CLUMPGRP> letter = marks.get() != next ? it->test_join(it[2]) : nullptr;
    if (!letter) continue;
    classify_and_score(*letter, region);
    if (is_one_of(letter->first_char(), u"ij")) make_join_permanent(std::move(letter), it);
  }
}

void part_apostrophes(POLY_REGN& region) {
  for (CLUMP_IT it = region.clumps.begin(); it; ++it) {
    if (it->is_space()) continue;
    const POLY_STEP* mark = find_mark(*it, stands_over_foot);
    if (!mark) continue;
    part_mark(it, *mark, MarkSide::right, region, [](const CLUMP& letter, const CLUMP& apostrophe) {
      return reads(&letter, u"L") && reads_cleanly(&apostrophe, ticks);
    });
  }
}

void part_opening_quotes(POLY_REGN& region) {
  for (CLUMP_IT it = region.clumps.begin(); it; ++it) {
    if (it->is_space() || it->flag(CLUMP_FLAGS::row_repeat_run)) continue;
    const POLY_STEP* mark = find_mark(*it, stands_over_shoulder);
    if (!mark) continue;
    part_mark(it, *mark, MarkSide::left, region, [&](const CLUMP& quote, const CLUMP& letter) {
      const CLUMPGRP& alone = *letter.groups.front();
      const CLUMPGRP& together = *it->groups.front();
      if (!reads(&quote, ticks)) return false;
      if (completes_quote(it->previous(), quote.box))
        return may_stand_beside_quote(letter, begins_word(*it->previous()));
      return reads_cleanly(&quote, ticks) && ChrUIsAlpha(letter.first_char()) &&
             (!needs_mark(alone, together) || is_opening_quote(*quote.groups.front(), alone, together));
    });
  }
}

void part_quotes_from_stops(POLY_REGN& region) {
  for (CLUMP_IT it = region.clumps.begin(); it; ++it) {
    if (it->is_space() || it->flag(CLUMP_FLAGS::row_repeat_run)) continue;
    gather_stop_in_quote(it);
    const TickOverStop marks = tick_over_stop(*it);
    if (!marks.tick) continue;
    const bool follows_tick =
        may_close_double_quotation(it->previous()) && completes_quote(it->previous(), marks.tick->box);
    const bool precedes_tick = !follows_tick && completes_quote(it[1], marks.tick->box);
    if (!follows_tick && !precedes_tick && !closes_single_quotation(*it)) continue;
    if (follows_tick || (!precedes_tick && is_tick_first(marks, *it))) {
      part_clump(it, marks.tick_first(), region,
                 [](const CLUMP& tick, const CLUMP& stop) { return reads(&tick, ticks) && reads(&stop, u".,"); });
    } else {
      part_clump(it, marks.stop_first(), region,
                 [](const CLUMP& stop, const CLUMP& tick) { return reads(&stop, u".,") && reads(&tick, ticks); });
    }
  }
}

}  // namespace zelk
