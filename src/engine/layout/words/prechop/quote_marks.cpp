// Quotation marks of several clumps.
//
// Classifiers see one clump at a time. Two ticks side by side would stay two marks, as in “citizens.’’.

#include "engine/layout/words/prechop/quote_marks.h"

#include <algorithm>

#include "engine/geometry/region/region.h"
#include "engine/layout/words/clump_gap.h"
#include "engine/layout/words/prechop/mark_readings.h"
#include "engine/layout/words/prechop/prechop_scores.h"
#include "engine/model/edit/clump_edit.h"
#include "engine/recognition/chop/group_joiner.h"
#include "engine/recognition/classify/registry.h"
#include "host/language/character_classes.h"
#include "host/services/settings.h"

namespace zelk {
namespace {

struct QuoteForms {
  char16_t curled(int side) const { return side > 0 ? closing : side < 0 ? opening : straight; }

  char16_t straight;
  char16_t opening;
  char16_t closing;
};

constexpr QuoteForms single_quote{u'\'', u'‘', u'’'};
constexpr QuoteForms double_quote{u'"', u'“', u'”'};

int quote_side(const CLUMP& clump) { return sts_quoteInTarvo ? clump.groups.front()->quote_side() : 0; }

bool have_like_heights(const CLUMP& a, const CLUMP& b) { return are_like_sizes(a.box.height(), b.box.height()); }

// Small capitals pass for capitals, and the quotation marks of a page set in them stand higher than its lines. A raised
// figure that is too small to read passes for a tick as well, but not with PCC.
bool is_raised_tick(const CLUMP& clump) {
  const CLASS_CH* answer = clump.groups.front()->first_choice_of(CLASSIFIER_NAME::PCC);
  return clump.sublines.known() && clump.box.bottom <= clump.sublines.x_line && answer && answer->is_any_of(ticks);
}

// Not across a blank to fill in, as in "I, ____, agree". One of a worn pair may lie a little off its place.
bool is_followed_by_twin(const CLUMP& clump, std::u16string_view set) {
  const CLUMP* next = clump.next();
  return reads(&clump, set) && reads(next, set) &&
         (reads_cleanly(&clump, set) || reads_cleanly(next, set) || (is_raised_tick(clump) && is_raised_tick(*next))) &&
         have_like_heights(clump, *next) && are_like_sizes(clump.box.width(), next->box.width()) &&
         next->box.left - clump.box.right <= clump.box.height();
}

bool twin_pairs_with_third(const CLUMP& clump, std::u16string_view set) {
  const CLUMP& twin = *clump.next();
  return starts_with_any(twin.next(), set) && gap_between(twin, *twin.next()) < gap_between(clump, twin);
}

void join_pair_as(char16_t ch, CLUMP_IT& it, POLY_REGN& region) { join_as({&ch, 1}, it, 2, region); }

// Leaves it as it is when nothing tells which way.
void curl(CLUMP& clump, const QuoteForms& forms) {
  const int side = quote_side(clump);
  if (side == 0) return;
  clump.first_choice()->set_ch(forms.curled(side));
  // One that PCC is not sure of may be the arm of a broken "T", and must stay free to be joined.
  CLUMPGRP& group = *clump.groups.front();
  group.set_flag(CLUMPGRP_FLAGS::forced, group.sure_quote() || !group.first_choice_of(CLASSIFIER_NAME::PCC));
}

// Where the hairline of a "?" wears through, its ball passes for a quotation mark: "meeting?" would be read as
// "meeting‘?". A real one closes the word, or begins one, or stands as high as the "?".
bool join_ball_of_question_mark(CLUMP_IT& it, POLY_REGN& region) {
  constexpr int min_gaps_before_word = 3;  // in an x-height
  if (!starts_with_any(it[1], u"?") || gap_between(*it, *it[1]) > 1 || it->box.top <= it[1]->box.top ||
      quote_side(*it) > 0 || !it[-1] || min_gaps_before_word * gap_between(*it[-1], *it) > it->sublines.x_height())
    return false;
  std::unique_ptr<CLUMPGRP> joined = it->test_join(it[2]);
  if (!joined) return false;
  classify_and_score(*joined, region);
  return both_classifiers_are_sure_of(*joined, u'?') && make_join_permanent(std::move(joined), it);
}

// CSEL takes any small raised mark for a tick, and "2⁴⁹" ended in a quotation mark. PCC sees its true size.
bool may_be_raised_figure(const CLUMP& clump) {
  const CLASS_CH* answer = clump.groups.front()->first_choice_of(CLASSIFIER_NAME::PCC);
  return answer && ChrUIsDigit(answer->get_ch());
}

void fix_tick(CLUMP_IT& it, POLY_REGN& region) {
  if (!it[1] || may_be_raised_figure(*it)) return;
  if (reads(it.get(), ticks) && join_ball_of_question_mark(it, region)) return;
  if (!is_followed_by_twin(*it, ticks)) {
    if (reads_cleanly(it.get(), ticks)) curl(*it, single_quote);
  } else if (!twin_pairs_with_third(*it, ticks)) {
    join_pair_as(double_quote.curled(quote_side(*it) + quote_side(*it[1])), it, region);
  }
}

// In italics, the upper dot of a colon leans so far to the right that it may be a clump of its own, which passes for a
// quotation mark: "Motto:" would be read as "Motto.“".
void fix_colon(CLUMP_IT& it, POLY_REGN& region) {
  const CLUMP* upper = it[1];
  if (!reads(upper, ticks) || !have_like_heights(*it, *upper) || upper->box.bottom >= it->box.top ||
      upper->box.left >= it->box.right || 2 * upper->box.top <= it->sublines.cap_line + it->sublines.x_line)
    return;
  std::unique_ptr<CLUMPGRP> joined = it->test_join(it[2]);
  if (!joined) return;
  classify_and_score(*joined, region);
  if (joined->first_char() == u':') join_pair_as(u':', it, region);
}

bool quotation_ends_after(const CLUMP& start) {
  const auto is_raised = [](const CLUMP* clump) {
    return clump && is_one_of(clump->first_char(), u".'‘’`") && clump->box.bottom <= middle_of(clump->sublines);
  };
  for (const CLUMP* clump = &start; clump; clump = clump->next()) {
    if (!is_one_of(clump->first_char(), u"\"“”„") && !(is_raised(clump) && is_raised(clump->next()))) continue;
    const CLUMP* before = clump->previous();
    return !before->is_space() && 3 * gap_between(*before, *clump) <= clump->sublines.x_height();
  }
  return false;
}

// Some people write "..and then" with two dots.
bool is_worn_low_quote(const CLUMP_IT& it) {
  return is_followed_by_twin(*it, u".,") && begins_word(*it) && it[2] && ChrUIsAlNum(it[2]->first_char()) &&
         gap_between(*it[1], *it[2]) < it->sublines.x_height() / 2 && quotation_ends_after(*it[2]);
}

// In worn print the two commas may have lost their tails, and "„alles“" would begin with two stops. The lowered figure
// of "CO₂," passes for a comma as well, but behind a letter no quotation opens.
void fix_low_quote(CLUMP_IT& it, POLY_REGN& region) {
  if (!begins_word(*it) && ChrUIsAlNum(it[-1]->first_char())) return;
  if ((is_followed_by_twin(*it, u",") || is_worn_low_quote(it)) &&
      std::min(it->box.top, it[1]->box.top) > middle_of(it->sublines) && !twin_pairs_with_third(*it, u",")) {
    join_pair_as(u'„', it, region);
  }
}

// Of a worn closing quotation mark, the heads of its two ticks may be left. With the stop before it, these two dots as
// high as the capitals look like a 7: "“if you don’t.”" ended in "don’t7".
bool fix_worn_quote(CLUMP_IT& it, POLY_REGN& region) {
  const auto is_head = [&](const CLUMP* clump) {
    return reads(clump, u".'`‘’") && clump->sublines.known() && clump->box.bottom <= clump->sublines.x_line + 1 &&
           2 * clump->box.top <= clump->sublines.cap_line + clump->sublines.x_line;
  };
  const CLUMP* twin = it[1];
  if (!is_head(it.get()) || !is_head(twin) || is_head(it[2]) || is_head(it[-1]) || !have_like_heights(*it, *twin) ||
      !(starts_with_any(it.get(), u".") || starts_with_any(twin, u".")) || std::abs(it->box.top - twin->box.top) > 1 ||
      twin->box.left - it->box.right > it->box.height())
    return false;
  const CLUMP* before = it[-1];
  const CLUMP* after = it[2];
  const bool ends_word =
      !after || after->is_space() || 3 * (after->box.left - twin->box.right) > twin->sublines.x_height();
  // The accents of an "ű" stand over their letter.
  const bool follows_word = before && (is_one_of(before->first_char(), u".,") ||
                                       (before->box.right <= it->box.left &&
                                        (ChrUIsAlNum(before->first_char()) || is_one_of(before->first_char(), u"!?"))));
  if (!ends_word || !follows_word) return false;
  join_pair_as(u'”', it, region);
  return true;
}

bool is_angle_pair(const CLUMP_IT& it, std::u16string_view angles) {
  const Sublines& lines = it->sublines;
  const auto is_small_angle = [&](const CLUMP* clump) {
    if (!reads(clump, angles)) return false;
    const I2BOX& box = clump->box;
    return box.top < middle_of(lines) && middle_of(lines) < box.bottom && box.top >= lines.x_line - 1 &&
           box.bottom <= lines.baseline + 1;
  };
  return is_small_angle(it.get()) && is_small_angle(it[1]) && have_like_heights(*it, *it[1]) &&
         are_angles_of_quote(it->box, it[1]->box);
}

// Of three in a row, the outer one is a real bracket.
void fix_guillemet(CLUMP_IT& it, POLY_REGN& region) {
  if (is_angle_pair(it, u"(<‹")) {
    if (it->first_char() != u'(' || !starts_with_any(it[2], u"(<‹")) join_pair_as(u'«', it, region);
  } else if (is_angle_pair(it, u")>›") && !starts_with_any(it[2], u">›")) {
    join_pair_as(u'»', it, region);
  }
}

}  // namespace

void fix_quotes(POLY_REGN& region) {
  for (CLUMP_IT it = region.clumps.begin(); it; ++it) {
    if (it->flag(CLUMP_FLAGS::row_repeat_run)) continue;
    if (fix_worn_quote(it, region)) continue;
    if (reads_cleanly(it.get(), u"\"")) {
      curl(*it, double_quote);
    } else if (it->first_char() == u',') {
      fix_low_quote(it, region);
    } else if (it->first_char() == u'.') {
      fix_colon(it, region);
      fix_low_quote(it, region);
    } else if (starts_with_any(it.get(), u"(<‹)>›")) {
      fix_guillemet(it, region);
    } else {
      fix_tick(it, region);
    }
  }
}

}  // namespace zelk
