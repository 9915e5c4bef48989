// Quotation marks, fractions, bullets, full stops under a letter, and letters that were cut in half.
//
// Classifiers see one clump at a time and know no marks of several. Two ticks side by side would stay two marks, as in
// “citizens.’’, and the bullets of a list would be read as full stops or small squares.

#include "engine/layout/words/prechop/mark_fixes.h"

#include <algorithm>
#include <array>
#include <initializer_list>
#include <span>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/region/region.h"
#include "engine/layout/words/clump_gap.h"
#include "engine/layout/words/prechop/prechop_scores.h"
#include "engine/layout/words/prechop/stop_under_arm.h"
#include "engine/model/clump/bullet_limits.h"
#include "engine/model/edit/clump_edit.h"
#include "engine/recognition/chop/group_joiner.h"
#include "engine/recognition/chop/separation_chopper.h"
#include "engine/recognition/classify/registry.h"
#include "engine/run/global_info.h"
#include "host/base/arithmetic.h"
#include "host/language/character_classes.h"
#include "host/services/settings.h"

namespace zelk {
namespace {

// Two marks this alike are a pair, such as quotation marks.
DOUBLE_THRESHOLD pair_size_ratio{"precore_pair_size_ratio", 1.5};
DOUBLE_THRESHOLD bullet_digit_gap{"precore_bullet_digit_gap", 0.625};  // in x-heights

constexpr std::u16string_view ticks = u"'`‘’";
constexpr std::u16string_view bullets = u"•■";
constexpr std::u16string_view bullet_like = u"•■0Oo*";

struct QuoteForms {
  char16_t curled(int side) const { return side > 0 ? closing : side < 0 ? opening : straight; }

  char16_t straight;
  char16_t opening;
  char16_t closing;
};

constexpr QuoteForms single_quote{u'\'', u'‘', u'’'};
constexpr QuoteForms double_quote{u'"', u'“', u'”'};

bool starts_with_any(const CLUMP* clump, std::u16string_view set) {
  return clump && is_one_of(clump->first_char(), set);
}

bool reads(const CLUMP* clump, std::u16string_view set) {
  return clump && clump->first_choice() && clump->first_choice()->is_any_of(set);
}

bool reads_cleanly(const CLUMP* clump, std::u16string_view set) {
  return reads(clump, set) && !clump->first_choice()->flag(CLASS_CH_FLAGS::bad_sublines);
}

int middle_of(const Sublines& lines) { return (lines.baseline + lines.x_line) / 2; }
int quote_side(const CLUMP& clump) { return sts_quoteInTarvo ? clump.groups.front()->quote_side() : 0; }

bool have_like_heights(const CLUMP& a, const CLUMP& b) {
  return approximately_equal(a.box.height(), b.box.height(), pair_size_ratio);
}

// Not across a blank to fill in, as in "I, ____, agree". One of a worn pair may lie a little off its place.
bool is_followed_by_twin(const CLUMP& clump, std::u16string_view set) {
  const CLUMP* next = clump.next();
  return reads(&clump, set) && reads(next, set) && (reads_cleanly(&clump, set) || reads_cleanly(next, set)) &&
         have_like_heights(clump, *next) &&
         approximately_equal(clump.box.width(), next->box.width(), pair_size_ratio) &&
         next->box.left - clump.box.right <= clump.box.height();
}

bool twin_pairs_with_third(const CLUMP& clump, std::u16string_view set) {
  const CLUMP& twin = *clump.next();
  return starts_with_any(twin.next(), set) && gap_between(twin, *twin.next()) < gap_between(clump, twin);
}

void join_as(std::u16string_view text, CLUMP_IT& it, int count, POLY_REGN& region) {
  std::unique_ptr<CLUMPGRP> joined = it->test_join(it[count]);
  if (!joined) return;
  class_mgr.fake_classify_group(*joined, text, region);
  make_join_permanent(std::move(joined), it);
}

void join_pair_as(char16_t ch, CLUMP_IT& it, POLY_REGN& region) { join_as({&ch, 1}, it, 2, region); }

// False when nothing tells which way.
bool curl(CLUMP& clump, const QuoteForms& forms) {
  const int side = quote_side(clump);
  if (side == 0) return false;
  clump.first_choice()->set_ch(forms.curled(side));
  // One that PCC is not sure of may be the arm of a broken "T", and must stay free to be joined.
  CLUMPGRP& group = *clump.groups.front();
  group.set_flag(CLUMPGRP_FLAGS::forced, group.sure_quote() || !group.first_choice_of(CLASSIFIER_NAME::PCC));
  return true;
}

bool both_classifiers_are_sure_of(const CLUMPGRP& group, char16_t mark) {
  constexpr int max_distance = 20;  // as that of marks in ordinary print
  return std::ranges::all_of(std::array{CLASSIFIER_NAME::CSEL, CLASSIFIER_NAME::PCC}, [&](CLASSIFIER_NAME name) {
    const CLASS_CH* choice = group.first_choice_of(name);
    return choice && choice->is(mark) && choice->distance <= max_distance;
  });
}

// Where the hairline of a "?" wears through, its ball passes for a quotation mark: "meeting?" came out as "meeting‘?".
// A real one closes the word, or begins one, or stands as high as the "?".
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

// True if it settled what the tick is.
bool fix_tick(CLUMP_IT& it, POLY_REGN& region) {
  if (!it[1]) return false;
  if (reads(it.get(), ticks) && join_ball_of_question_mark(it, region)) return true;
  if (!is_followed_by_twin(*it, ticks)) return reads_cleanly(it.get(), ticks) && curl(*it, single_quote);
  if (twin_pairs_with_third(*it, ticks)) return false;
  join_pair_as(double_quote.curled(quote_side(*it) + quote_side(*it[1])), it, region);
  return true;
}

// In italics, the upper dot of a colon leans so far to the right that it may be a clump of its own, which passes for a
// quotation mark: "Motto:" came out as "Motto.“".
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

// The spaces are not all known yet.
bool begins_word(const CLUMP& tick) {
  const CLUMP* before = tick.previous();
  return !before || before->is_space() || is_one_of(before->first_char(), u",;:([{=") ||
         3 * gap_between(*before, tick) > tick.sublines.x_height();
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

// In worn print the two commas may have lost their tails, and "„alles“" would begin with two stops.
void fix_low_quote(CLUMP_IT& it, POLY_REGN& region) {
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
  return is_small_angle(it.get()) && is_small_angle(it[1]) && have_like_heights(*it, *it[1]);
}

// Of three in a row, the outer one is a real bracket.
void fix_guillemet(CLUMP_IT& it, POLY_REGN& region) {
  if (is_angle_pair(it, u"(<‹")) {
    if (it->first_char() != u'(' || !starts_with_any(it[2], u"(<‹")) join_pair_as(u'«', it, region);
  } else if (is_angle_pair(it, u")>›") && !starts_with_any(it[2], u">›")) {
    join_pair_as(u'»', it, region);
  }
}

// A small character above the slash and one below, both so near that they share columns with it.
bool stand_around_slash(const CLUMP_IT& it) {
  const Sublines& lines = it->sublines;
  const I2BOX& numerator = it->box;
  const I2BOX& slash = it[1]->box;
  const I2BOX& denominator = it[2]->box;
  const bool is_raised = numerator.bottom < (2 * lines.baseline + lines.x_line) / 3 && numerator.bottom < slash.bottom;
  const bool is_lowered = denominator.top >= lines.x_line - 1 && denominator.top > slash.top;
  return is_raised && is_lowered && slash.left <= numerator.right && denominator.left < slash.right;
}

void fix_fraction(CLUMP_IT& it, POLY_REGN& region) {
  const bool is_three = it->first_char() == u'3';
  if (!reads(it.get(), u"13Il'") || !reads(it[1], u"/") || !starts_with_any(it[2], is_three ? u"4" : u"24") ||
      !stand_around_slash(it))
    return;
  const char16_t text[]{is_three ? u'3' : u'1', u'/', it[2]->first_char(), 0};
  join_as(text, it, 3, region);
}

// The rings of some percent signs stand free of the stroke, and "0/0" passes for a number: "8.4%" came out as "8.40/0".
void fix_percent_sign(CLUMP_IT& it, POLY_REGN& region) {
  constexpr std::u16string_view rings = u"0OoQ°ОоΟο";
  if (!starts_with_any(it.get(), rings) || !reads(it[1], u"/") || !starts_with_any(it[2], rings) ||
      !stand_around_slash(it))
    return;
  std::unique_ptr<CLUMPGRP> joined = it->test_join(it[3]);
  if (!joined) return;
  classify_and_score(*joined, region);
  if (joined->first_char() == u'%') make_join_permanent(std::move(joined), it);
}

// The last ring of "‰" stands free of the others, and "3 ‰" came out as "3 %o".
void fix_per_mille_sign(CLUMP_IT& it, POLY_REGN& region) {
  if (!starts_with_any(it.get(), u"%") || !it[1] || !ChrUIsAlNum(it[1]->first_char())) return;  // "%," looks like "‰"
  std::unique_ptr<CLUMPGRP> joined = it->test_join(it[2]);
  if (!joined) return;
  class_mgr.pre_classify_group(*joined, 0, region, true);  // CSEL does not know the sign, so PCC has to be asked, too
  const CLASS_CH* answer = joined->first_choice_of(CLASSIFIER_NAME::PCC);
  if (answer && answer->is(u'‰')) make_join_permanent(std::move(joined), it);
}

// The last cut between touching figures may go through the "%" after them, whose halves look like a 9 and a 6.
void mend_cut_percent_sign(CLUMP_IT& it, POLY_REGN& region) {
  constexpr std::u16string_view left_halves = u"90Oo";
  constexpr std::u16string_view right_halves = u"60Oo";
  if (!starts_with_any(it.get(), left_halves) || !starts_with_any(it[1], right_halves) ||
      it[1]->box.left > it->box.right)
    return;
  std::unique_ptr<CLUMPGRP> joined = it->test_join(it[2]);
  if (!joined) return;
  classify_and_score(*joined, region);
  if (both_classifiers_are_sure_of(*joined, u'%')) make_join_permanent(std::move(joined), it);
}

bool has_bullet_shape(const CLUMP& clump, const CLUMPGRP& group) {
  const int shorter = std::min(group.box.width(), group.box.height());
  const int longer = std::max(group.box.width(), group.box.height());
  const Sublines& lines = clump.sublines;
  const int twice_below_middle = clump.box.top + clump.box.bottom - lines.baseline - lines.x_line;
  return longer <= dblmuldbl(shorter, bullet_aspect_ratio) + 1 && twice_below_middle <= lines.x_height() / 4 &&
         group.bullet_shape();
}

bool reads_like_bullet(const CLUMPGRP& group) {
  return is_one_of(group.top_choice->get_ch(), bullet_like) ||
         std::ranges::any_of(group.choices, [](const CLASS_CH& c) {
           return !c.is_log_prob() && c.rank == 0 && is_one_of(c.get_ch(), bullet_like);
         });
}

char16_t best_char(const CLUMP* clump) {
  const CLASS_CH* choice = clump && !clump->groups.empty() ? clump->groups.front()->top_nonrej() : nullptr;
  return choice ? choice->get_ch() : null_char;
}

// Among digits it is more likely a zero.
double min_bullet_gap(const CLUMP& clump, const POLY_REGN& region) {
  if (clump.flag(CLUMP_FLAGS::fixed_pitch)) return region.pitch;
  const char16_t before = best_char(clump.previous());
  const char16_t after = clump.previous() ? best_char(clump.next()) : null_char;
  const auto may_be_digit = [](char16_t ch) { return ChrUIsDigit(ch) || is_one_of(ch, u"lO"); };
  const int xheight = clump.sublines.x_height();
  if (may_be_digit(before) && may_be_digit(after)) return dblmuldbl(xheight, bullet_digit_gap);
  return xheight / (ChrUIsDigit(before) || ChrUIsDigit(after) ? 2 : 3);
}

bool stands_apart(const CLUMP& clump, double gap) {
  const CLUMP* left = clump.previous();
  const CLUMP* right = clump.next();
  if (left && !left->is_space() && left->box.left < clump.box.left && gap_between(*left, clump) < gap) return false;
  return !(right && !right->is_space() && right->box.right > clump.box.right && gap_between(clump, *right) < gap);
}

bool choices_vote_for_bullet(const CLUMPGRP& group) {
  bool ranks_first = false;
  int vote = 0;
  for (const CLASS_CH& choice : group.choices) {
    const char16_t ch = choice.get_ch();
    if (is_one_of(ch, bullets) && choice.rank == 0) {
      ranks_first = true;
      vote += 2;
    } else if (is_one_of(ch, bullet_like) || ch == u'.') {
      ++vote;
    } else if (!is_one_of(ch, u"68") && !choice.flag(CLASS_CH_FLAGS::bad_sublines)) {
      --vote;
    }
  }
  return ranks_first && vote > 0;
}

const POLY_STEP* find_mark(const CLUMP& clump, bool (*is_mark)(const POLY_STEP&, const CLUMP&)) {
  if (clump.outlines.empty() || clump.outlines.has_one_member()) return nullptr;
  for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) {
    if (is_mark(outline, clump)) return &outline;
  }
  return nullptr;
}

bool page_is_in(std::initializer_list<LANGUAGES> languages) {
  return std::ranges::find_first_of(GlobalInfo::langs, languages) != GlobalInfo::langs.end();
}

struct Halves {
  char16_t left;
  std::u16string_view right;
  char16_t whole;
};
// Blocking cuts æ at its waist.
constexpr Halves ligatures[] = {{u'a', u"e", u'æ'}, {u'A', u"E", u'Æ'}};
// The caron of a tall letter is printed as an apostrophe beside it.
constexpr Halves caron_letters[] = {{u'd', u"'’", u'ď'}, {u'l', u"'’", u'ľ'}, {u'L', u"'’", u'Ľ'}, {u't', u"'’", u'ť'}};

// English would lose the apostrophe of "it's".
std::span<const Halves> letters_often_halved() {
  if (page_is_in({LANGUAGES::danish, LANGUAGES::norwegian})) return ligatures;
  if (page_is_in({LANGUAGES::czech, LANGUAGES::slovak}) && !page_is_in({LANGUAGES::english})) return caron_letters;
  return {};
}

// CSEL does not know them all.
bool pcc_reads(const CLUMPGRP& group, char16_t letter) {
  return std::ranges::any_of(group.choices, [&](const CLASS_CH& choice) {
    return choice.classifier == CLASSIFIER_NAME::PCC && choice.rank == 0 && choice.is(letter);
  });
}

bool are_close(const CLUMP& left, const CLUMP& right) {
  constexpr int min_gaps_per_xheight = 5;
  return min_gaps_per_xheight * gap_between(left, right) <= left.sublines.x_height();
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
    } else if (!fix_tick(it, region)) {
      fix_fraction(it, region);
      fix_percent_sign(it, region);
      fix_per_mille_sign(it, region);
    }
  }
}

void fix_fractions(POLY_REGN& region) {
  for (CLUMP_IT it = region.clumps.begin(); it; ++it) {
    if (it->flag(CLUMP_FLAGS::row_repeat_run)) continue;
    fix_fraction(it, region);
    fix_percent_sign(it, region);
    fix_per_mille_sign(it, region);
    mend_cut_percent_sign(it, region);
  }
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

// Of the two ticks of a straight quotation mark, one alone may hang over the letter: '"Apply"' came out as "'Apply"".
// Those of "','" have a comma between them and stand further apart.
bool completes_quote(const CLUMP* other, const I2BOX& tick) {
  if (!reads(other, ticks)) return false;
  const I2BOX& box = other->box;
  const int height = tick.height();
  return approximately_equal(box.height(), height, pair_size_ratio) && std::abs(box.top - tick.top) <= height / 4 &&
         2 * std::max(tick.left - box.right, box.left - tick.right) <= height + 1;
}

// What the second tick of a double mark may hang over. A run of touching letters reads as nothing yet. In worn print,
// the scraps of a figure or of a "%" may look like ticks as well.
bool may_stand_beside_quote(const CLUMP& letter, bool opens) {
  if (!opens) return reads(&letter, u")]}");
  return ChrUIsAlpha(letter.first_char()) || reads(&letter, u"/") || letter.box.width() > letter.sublines.x_height();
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

// The ticks around the commas of "','", "'A','B'" and '"A","B"' are no pairs.
bool may_close_double_quotation(const CLUMP* tick) {
  return reads(tick, ticks) && !begins_word(*tick) && !closes_single_quotation(*tick) &&
         !completes_quote(tick->previous(), tick->box);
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

// Both "'S'," and "them,'" are common, so their places must tell.
bool is_tick_first(const TickOverStop& marks, const CLUMP& clump) {
  constexpr int slope = 4;
  const I2BOX& tick = marks.tick->box;
  const I2BOX& stop = marks.stop->box;
  const int lean = stands_in_italics(clump) ? (stop.centre_y() - tick.centre_y()) / slope : 0;
  return tick.left + tick.right - 2 * lean < stop.left + stop.right;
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

void part_stops(POLY_REGN& region) {
  for (CLUMP_IT it = region.clumps.begin(); it; ++it) {
    if (it->is_space() || it->flag(CLUMP_FLAGS::row_repeat_run) || it->flag(CLUMP_FLAGS::fixed_pitch)) continue;
    const POLY_STEP* stop = find_mark(*it, stands_under_arm);
    if (!stop) continue;
    part_mark(it, *stop, MarkSide::right, region, [&](const CLUMP& letter, const CLUMP& point) {
      return reads_cleanly(&point, u".,") && letter.first_choice() &&
             !needs_mark(*letter.groups.front(), *it->groups.front());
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

void rejoin_halved_letters(POLY_REGN& region) {
  const std::span<const Halves> letters = letters_often_halved();
  if (letters.empty()) return;
  for (CLUMP_IT it = region.clumps.begin(); it; ++it) {
    const CLUMP* right = it[1];
    if (it->is_space() || !right || right->is_space() || !are_close(*it, *right)) continue;
    const auto letter = std::ranges::find_if(letters, [&](const Halves& halves) {
      return it->first_char() == halves.left && is_one_of(right->first_char(), halves.right);
    });
    std::unique_ptr<CLUMPGRP> joined = letter != letters.end() ? it->test_join(it[2]) : nullptr;
    if (!joined) continue;
    classify_and_score(*joined, region);
    if (pcc_reads(*joined, letter->whole)) make_join_permanent(std::move(joined), it);
  }
}

// To the classifiers a small round bullet looks square.
void fix_bullets(POLY_REGN& region) {
  for (CLUMP& clump : region.clumps) {
    CLUMPGRP* group = clump.groups.front();
    if (clump.flag(CLUMP_FLAGS::row_repeat_run) || !group || !group->top_choice) continue;
    if (choices_vote_for_bullet(*group) && reads_like_bullet(*group) && has_bullet_shape(clump, *group) &&
        stands_apart(clump, min_bullet_gap(clump, region))) {
      class_mgr.fake_classify_group(*group, u'•', region);
    }
  }
}

}  // namespace zelk
