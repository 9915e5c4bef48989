// Cuts and joins what can be told from single characters, before any word is read.
//
// A clump that is hardly one whole letter is cut where its pieces read best: "walking" would be read as "walleng". One
// that is hardly complete is joined with its neighbour: "programming" would be read as "progranuning". If the neighbour
// may be a piece as well, all three are tried, since a broken m can have more than two: "time" would become "thne".
//
// Ways of segmenting are compared by the mean score of their characters, each weighted by its perimeter.

#include "engine/layout/words/prechop/prechop_scores.h"

#include <algorithm>
#include <initializer_list>

#include "engine/geometry/region/region.h"
#include "engine/layout/words/clump_gap.h"
#include "engine/layout/words/prechop/chop_state_search.h"
#include "engine/layout/words/prechop/mark_readings.h"
#include "engine/model/clump/foreign_letters.h"
#include "engine/model/clump/stop_under_arm.h"
#include "engine/model/edit/clump_edit.h"
#include "engine/recognition/chop/group_joiner.h"
#include "engine/recognition/chop/separation_chopper.h"
#include "engine/recognition/classify/registry.h"
#include "engine/recognition/langpack/language_pack.h"
#include "engine/run/global_info.h"
#include "host/base/arithmetic.h"
#include "host/language/character_classes.h"
#include "host/page/letter.h"

namespace zelk {
namespace {

INT_THRESHOLD chop_trial_lp{"precore_chop_trial_lp", -10234};  // a candidate less likely to be one letter is tried cut
INT_THRESHOLD join_trial_lp{"precore_join_trial_lp", -1824};   // a join that scores this well is also accepted
// A joined reading must be this much likelier than the two halves.
DOUBLE_THRESHOLD join_gain{"precore_join_gain", 2.0};
BOOL_THRESHOLD rescore_tail{"precore_rescore_tail", false};  // judges the rest of a cut clump anew

// These overhang their neighbours, so blocking may have merged the two.
constexpr std::u16string_view kerned_letters = u"wWvVyYTPp";

// CSEL rejects some letters of other alphabets just as it does letters that touch, and then nobody else is asked. In
// bold and italic type a "Д" would be cut into a comma and a "Ц".
bool is_rejected_foreign_letter(const CLUMPGRP& group, POLY_REGN& region) {
  if (!GlobalInfo::lang_isnt_latin() || !group.top_choice || !group.top_choice->is_reject()) return false;
  const std::unique_ptr<CLUMPGRP> whole = group.start->test_join(group.start->next());
  class_mgr.pre_classify_group(*whole, 0, region, /*retry=*/true);
  return is_clear_foreign_letter(*whole);
}

bool may_be_touching(const CLUMPGRP& group, POLY_REGN& region) {
  return group.joined_lp < chop_trial_lp && !is_clear_foreign_letter(group) && !is_ligature(group) &&
         !is_rejected_foreign_letter(group, region);
}
bool may_be_broken(const CLUMPGRP& group) { return group.broken_lp < join_trial_lp; }
bool is_ink(const CLUMP* clump) { return clump && !clump->is_space(); }

bool is_settled(const CLUMP& clump) {
  return clump.is_space() || clump.flag(CLUMP_FLAGS::row_repeat) || clump.groups.front()->flag(CLUMPGRP_FLAGS::forced);
}

// That it is one character, and ends where it does.
int own_score(const CLUMPGRP& group) { return group.joined_lp + group.broken_lp; }

struct Scored {
  const CLUMPGRP& character;
  int score;
};

int mean_score(std::initializer_list<Scored> characters) {
  double sum = 0;
  int weight = 0;
  for (const auto& [character, score] : characters) {
    sum += static_cast<double>(character.weight) * score;
    weight += character.weight;
  }
  return weight > 0 ? static_cast<int>(sum / weight) : 0;
}

int score_apart(const CLUMPGRP& left, const CLUMPGRP& right) {
  return mean_score({{left, own_score(left)}, {right, left.broken_lp + right.joined_lp}});
}

bool is_worth_joining(int joined, int apart) {
  return joined > apart && (dblmuldbl(join_gain, joined) > static_cast<float>(apart) || joined >= join_trial_lp);
}

std::unique_ptr<CLUMPGRP> trial_join(CLUMP& first, const CLUMP& last, POLY_REGN& region) {
  std::unique_ptr<CLUMPGRP> joined = first.test_join(last.next());
  classify_and_score(*joined, region);
  return joined;
}

// A slash or bracket is no piece of the touching letters behind it. With them it may score a little better and yet make
// nothing that can be read: the slash and the "www" of "//www.ior.com" would become one "~".
bool is_sign_before_touching_letters(const CLUMPGRP& first, const CLUMPGRP& second, const CLUMPGRP& joined) {
  return is_one_of(first.first_char(), u"/([") && second.joined_lp < chop_trial_lp && joined.top_choice &&
         joined.top_choice->is_reject();
}

std::unique_ptr<CLUMPGRP> best_join_of_two(const CLUMPGRP& first, const CLUMPGRP& second, POLY_REGN& region) {
  std::unique_ptr<CLUMPGRP> pair = trial_join(*first.start, *second.start, region);
  return is_worth_joining(own_score(*pair), score_apart(first, second)) ? std::move(pair) : nullptr;
}

// Worn small print leaves of an apostrophe no more than its head, a dot as high as the capitals. With the stem before
// it that is an "F" or an "r" to all classifiers but PCC, which knows how such letters break: "l'image" would become
// "Fimage".
bool is_head_of_apostrophe(const CLUMP& mark, const CLUMPGRP& joined) {
  constexpr int max_distance = 60;  // of PCC's answer; broken letters have up to 50
  const Sublines& lines = mark.sublines;
  if (!lines.known() || !mark.outlines.has_one_member() || mark.box.bottom > lines.x_line + 1 ||
      2 * mark.box.top > lines.cap_line + lines.x_line || 2 * mark.box.width() > lines.x_height())
    return false;
  // The accent of a "Č" stands over its letter.
  const CLUMP* next = mark.next();
  if (mark.previous()->box.right > mark.box.left || (next && !next->is_space() && next->box.left < mark.box.right))
    return false;
  const CLASS_CH* by_pcc = joined.first_choice_of(CLASSIFIER_NAME::PCC);
  return by_pcc && (by_pcc->is_reject() || by_pcc->distance > max_distance) && joined.first_char() != u'f' &&
         is_one_of(mark.groups.front()->first_char(), u".'’‘`");
}

std::unique_ptr<CLUMPGRP> best_join_of_three(const CLUMPGRP& first, const CLUMPGRP& second, const CLUMPGRP& third,
                                             POLY_REGN& region) {
  std::unique_ptr<CLUMPGRP> head = trial_join(*first.start, *second.start, region);
  std::unique_ptr<CLUMPGRP> whole = trial_join(*first.start, *third.start, region);
  const std::unique_ptr<CLUMPGRP> tail = trial_join(*second.start, *third.start, region);
  const int break_before_tail = rescore_tail ? langpack.prebroken_lp(&first, tail.get(), region) : first.broken_lp;

  const int apart = mean_score({{first, own_score(first)},
                                {second, first.broken_lp + own_score(second)},
                                {third, second.broken_lp + third.joined_lp}});
  const int with_head = score_apart(*head, third);
  const int with_tail =
      mean_score({{first, first.joined_lp + break_before_tail}, {*tail, break_before_tail + own_score(*tail)}});
  if (own_score(*whole) > std::max(with_head, with_tail) && is_worth_joining(own_score(*whole), apart) &&
      !is_head_of_apostrophe(*third.start, *whole))
    return whole;
  return with_head > with_tail && is_worth_joining(with_head, apart) ? std::move(head) : nullptr;
}

// "un" and "nu" may break into four stems, of which three together look like an "m": "une" would become "tme".
std::unique_ptr<CLUMPGRP> first_pair_of_four_stems(const CLUMP_IT& it, POLY_REGN& region) {
  constexpr std::u16string_view stems = u"Il1ı|";
  constexpr int count = 4;
  for (int index = 0; index < count; ++index) {
    if (!is_ink(it[index]) || !is_one_of(it[index]->first_char(), stems)) return nullptr;
    const Sublines& lines = it[index]->sublines;
    if (2 * it[index]->box.top < lines.cap_line + lines.x_line) return nullptr;  // an l
    if (index < count - 1 && !may_be_broken(*it[index]->groups.front())) return nullptr;
  }
  const CLUMPGRP& first = *it->groups.front();
  const CLUMPGRP& last = *it[3]->groups.front();
  std::unique_ptr<CLUMPGRP> left = trial_join(*it, *it[1], region);
  const std::unique_ptr<CLUMPGRP> right = trial_join(*it[2], *it[3], region);
  const std::unique_ptr<CLUMPGRP> head = trial_join(*it, *it[2], region);
  const std::unique_ptr<CLUMPGRP> tail = trial_join(*it[1], *it[3], region);
  return score_apart(*left, *right) > std::max(score_apart(*head, last), score_apart(first, *tail)) ? std::move(left)
                                                                                                    : nullptr;
}

// Many typefaces set a closing quote above the stop before it: "holds.’" ended in a question mark.
bool is_quote_over_stop(const CLUMPGRP& first, const CLUMPGRP& second) {
  // In x-heights. Bold Times leaves 0.36; the bar of a "!" is half as far from its dot.
  constexpr double min_gap = 0.3;
  const auto is_over = [](const CLUMPGRP& quote, const CLUMPGRP& stop) {
    return is_one_of(quote.first_char(), u"'’\"”") && is_one_of(stop.first_char(), u".,") &&
           stop.box.top - quote.box.bottom > min_gap * stop.start->sublines.x_height();
  };
  return is_over(first, second) || is_over(second, first);
}

// The outline of a full stop or comma, or null.
const POLY_STEP* point_of(const CLUMPGRP& mark) {
  const POLY_BASE_ILIST& outlines = mark.start->outlines;
  const bool is_point = is_one_of(mark.first_char(), u".,") && !outlines.empty() && outlines.has_one_member();
  return is_point ? outlines.front()->as<POLY_STEP>() : nullptr;
}

// The classifiers may know a bold "ί" only by what it resembles together with its stop.
bool has_accent(const CLUMPGRP& letter) {
  for (const POLY_STEP& outline : only<POLY_STEP>(letter.start->outlines)) {
    if (outline.box.bottom <= letter.start->sublines.x_line + 1) return true;
  }
  return false;
}

// The letter reads as well with the mark as without it, so the scores cannot tell: "sorry." would lose its stop.
bool is_stop_under_arm(const CLUMPGRP& letter, const CLUMPGRP& mark, const CLUMPGRP& joined) {
  const POLY_STEP* point = point_of(mark);
  return point && stands_under_arm(*point, *letter.start) && (has_accent(letter) || !needs_stop(letter, mark, joined));
}

// Old figures hang below the line and reach under the point or comma before them: "5.34" would become "534", and
// "2,541" would become "2641". The foot that broke off a figure is needed to read it well.
bool is_point_before_digit(const CLUMPGRP& mark, const CLUMPGRP& digit, const CLUMPGRP& joined) {
  const POLY_STEP* point = point_of(mark);
  const CLASS_CH* alone = digit.choices.front();
  const CLASS_CH* together = joined.choices.front();
  const CLUMP* before = mark.start->previous();
  const bool follows_digit = before && ChrUIsDigit(before->first_char());
  if (!point || !alone || !(ChrUIsDigit(alone->get_ch()) || (follows_digit && is_one_of(alone->get_ch(), u"Il"))))
    return false;
  if (!together || together->is_reject()) return true;
  return has_size_and_place_of_stop(*point, mark.start->sublines) && together->distance >= alone->distance;
}

// Whether nothing but a numeral comes before the stem, and no letter after the point.
bool ends_numeral(const CLUMP_IT& stem) {
  constexpr std::u16string_view numerals = u"IVXl1|/";
  const CLUMP* after = stem[2];
  return (begins_word(*stem) || is_one_of(stem[-1]->first_char(), numerals)) &&
         (!is_ink(after) || begins_word(*after) || is_one_of(after->first_char(), u",;:)"));
}

// In worn tables a 4 may be no more than its stem, which looks like an "L" with the point after it: "354.02" would
// become "35L02". So does the end of an italic "II.".
bool is_point_after_stem(const CLUMP_IT& it, const CLUMPGRP& mark, const CLUMPGRP& joined) {
  const POLY_STEP* point = point_of(mark);
  if (!point || joined.first_char() != u'L' || !has_size_and_place_of_stop(*point, mark.start->sublines)) return false;
  return (is_ink(it[-1]) && ChrUIsDigit(it[-1]->groups.front()->first_char())) || ends_numeral(it);
}

// A stop and the capital of the next sentence make the shape of another letter: ". Invoice" would become "Лnvoice".
bool is_stop_before_word(const CLUMPGRP& mark, const CLUMPGRP& next) {
  // In x-heights. The foot that broke off a letter lies close to it. Roboto leaves 0.6 after a stop.
  constexpr double widest_break = 0.3;
  const POLY_STEP* point = point_of(mark);
  const Sublines& lines = mark.start->sublines;
  return point && has_size_and_place_of_stop(*point, lines) &&
         gap_between(*mark.start, *next.start) > widest_break * lines.x_height();
}

// "rı" may be a broken "n", but where ı is a letter it is mostly just that, and "planlan" is as good a word as
// "planları". The word search can still join the two.
bool has_dotless_i(const CLUMP& first, const CLUMP* second) {
  const auto may_be_dotless_i = [](const CLUMP* clump) {
    return clump && !clump->is_space() &&
           std::ranges::any_of(clump->groups.front()->choices, [](const CLASS_CH& choice) { return choice.is(u'ı'); });
  };
  return std::ranges::find(GlobalInfo::langs, LANGUAGES::turkish) != GlobalInfo::langs.end() &&
         (may_be_dotless_i(&first) || may_be_dotless_i(second));
}

// The first three marks of "‘I’ll" look like a T, and "I’" like an f. The word search can still join them.
bool is_in_contraction(const CLUMP_IT& it) {
  constexpr std::u16string_view marks = u"'`‘’";
  constexpr std::u16string_view strokes = u"Il1";
  const auto reads_as = [&](int index, std::u16string_view set) {
    const CLUMP* clump = it[index];
    return clump && !clump->is_space() && is_one_of(clump->groups.front()->first_char(), set);
  };
  const int first = reads_as(0, marks);
  return (first == 1 && reads_as(1, strokes) && reads_as(2, strokes)) ||
         (reads_as(first, strokes) && reads_as(first + 1, marks) && reads_as(first + 2, u"Il1vdm"));
}

// Whether nothing but a numeral stands around the two stems, as in "II" and "XIII".
bool are_in_numeral(const CLUMP& left, const CLUMP& right) {
  constexpr std::u16string_view numerals = u"IVXl1|/";
  const CLUMP* first = &left;
  while (!begins_word(*first) && is_one_of(first->previous()->first_char(), numerals)) first = first->previous();
  const CLUMP* after = right.next();
  while (after && !begins_word(*after) && is_one_of(after->first_char(), numerals)) after = after->next();
  return begins_word(*first) && (!after || begins_word(*after) || !ChrUIsAlNum(after->first_char()));
}

bool goes_below_line(const CLUMP& stem) {
  constexpr double min_depth = 0.1;  // of its height; bars do so by 0.11 or more in five typewriter faces
  return stem.sublines.known() && stem.box.bottom - stem.sublines.baseline >= min_depth * stem.box.height();
}

bool follows_figure(const CLUMP& clump) {
  const CLUMP* before = clump.previous();
  return !begins_word(clump) && is_ink(before) && ChrUIsDigit(before->groups.front()->first_char());
}

// "rn" set close looks like an "m", and "cl" like a "d": "burns" would be read as "bums", and "club" as "dub". The
// numeral II looks like a "П", and "||" like an H. Only the word can tell, and its search can still join the two.
bool may_be_two_letters(const CLUMPGRP& first, const CLUMPGRP& second, const CLUMPGRP& joined) {
  // In x-heights. A letter that broke at 300 dpi shows a gap of 0.05, and "rn" in small print one of 0.09.
  constexpr double widest_break = 0.07;
  constexpr I2COORD italic_slant{1, -4};
  constexpr std::u16string_view stems = u"|Il1ІіΙι";
  const auto read = [&](std::u16string_view left, std::u16string_view right, std::u16string_view whole) {
    return is_one_of(first.first_char(), left) && is_one_of(second.first_char(), right) &&
           is_one_of(joined.first_char(), whole);
  };
  if (joined.clump_count != 2) return false;
  const CLUMP& left = *first.start;
  const CLUMP& right = *second.start;
  const double widest = widest_break * left.sublines.x_height();
  // The long serifs of an italic "II" leave no gap across the slant, but one in each row.
  if (read(stems, stems, u"ПпНнИиШшΠπΗ")) return left.horz_gap(right) > widest;
  // The bar of an H is the first to fade: "HAVE" would become "I lAVE". But in worn ledgers "8811" would become "88H".
  if (read(stems, stems, u"HN")) {
    return (goes_below_line(left) || are_in_numeral(left, right) || follows_figure(left)) &&
           left.horz_gap(right) > widest;
  }
  return (read(u"r", u"n", u"m") || read(u"c", u"lI1", u"d")) &&
         std::max(gap_between(left, right), left.italic_gap(right, italic_slant)) > widest;
}

// The dot behind a stem may also be the upper left of a broken "?" or "2". With an l it looks like a 1, as in "I’ll".
bool begins_next_character(const CLUMP_IT& it, POLY_REGN& region) {
  constexpr int max_distance = 60;
  constexpr std::u16string_view strokes = u"Il1";
  if (!is_ink(it[2])) return false;
  const std::unique_ptr<CLUMPGRP> next = trial_join(*it[1], *it[2], region);
  const CLASS_CH* by_pcc = next->first_choice_of(CLASSIFIER_NAME::PCC);
  if (next->first_char() == u'?') return true;
  if (!by_pcc || by_pcc->is_reject() || by_pcc->distance > max_distance) return false;
  return !(is_one_of(it[2]->first_char(), strokes) && is_ink(it[3]) && is_one_of(it[3]->first_char(), strokes));
}

void join_or_leave(CLUMP_IT& it, POLY_REGN& region, bool may_join, PrechopCounts& counts) {
  if (may_join && may_be_broken(*it->groups.front()) && !has_dotless_i(*it, it[1]) && !is_in_contraction(it) &&
      join_by_scores(it, region)) {
    ++counts.joins;
  } else {
    counts.add_untouched(*it->groups.front());
  }
}

bool has_usable_letter(const LETTER_GRID& letters, const CLUMP& clump, const CLUMP* before) {
  const CLUMP* after = clump.next();
  const LETTER* letter =
      letters.overlapping_boxes(clump.box, before ? &before->box : nullptr, after ? &after->box : nullptr).first;
  return letter && !letter->in_suspect_word();
}

// The box of the clump that ends the run, since a join may swallow the clump itself.
I2BOX end_of_letterless_run(const LETTER_GRID& letters, const CLUMP& start) {
  for (const CLUMP& clump : ClumpRun(start.next(), nullptr)) {
    if (clump.flag(CLUMP_FLAGS::line_end) ||
        (!clump.is_space() && has_usable_letter(letters, clump, clump.previous()))) {
      return clump.box;
    }
  }
  return {max_coordinate, 0, max_coordinate, 0};
}

void prechop_letterless_clump(CLUMP_IT& it, POLY_REGN& region, const I2BOX& end, PrechopCounts& counts) {
  CLUMPGRP& group = *it->groups.front();
  const bool separable = is_one_of(group.first_char(), kerned_letters) && test_for_sep_chop(group);
  if ((may_be_touching(group, region) || separable) && chop_by_state_search(it, region)) {
    ++counts.chops;
    if (may_be_broken(*it->groups.front()) && join_by_scores(it, region)) ++counts.joins;
  } else {
    join_or_leave(it, region, it[1] && it[1]->box.right < end.right, counts);
  }
}

}  // namespace

void PrechopCounts::add_untouched(const CLUMPGRP& group) {
  ++untouched;
  width_sum += group.box.width();
}

void PrechopCounts::count_sliced_clump(const CLUMP& clump) {
  constexpr int accented_letter_pieces = 3;
  const CLUMPGRP& group = *clump.groups.front();
  if (!group.top_choice) return;
  const bool accented = U2I(group.top_choice->get_ch()).accent != AccentMark::none;
  if (clump.outlines.size() > (accented ? accented_letter_pieces : 1)) {
    ++joins;
  } else if (is_ink(clump.next()) && clump.next()->box.left <= clump.box.right) {
    ++chops;
  } else {
    add_untouched(group);
  }
}

PrechopCounts prechop_by_scores(POLY_REGN& region) {
  PrechopCounts counts;
  for (CLUMP_IT it = region.clumps.begin(); it; ++it) {
    if (is_settled(*it)) continue;
    if (it->flag(CLUMP_FLAGS::fixed_pitch)) {
      counts.count_sliced_clump(*it);
    } else if (may_be_touching(*it->groups.front(), region) && chop_by_state_search(it, region)) {
      ++counts.chops;
    } else {
      join_or_leave(it, region, true, counts);
    }
  }
  return counts;
}

void prechop_letterless_run(POLY_REGN& region, const LETTER_GRID& letters, CLUMP_IT& it, PrechopCounts& counts) {
  const I2BOX end = end_of_letterless_run(letters, *it);
  const auto is_past_run = [&](const CLUMP& clump) {
    return clump.flag(CLUMP_FLAGS::line_end) || (clump.box.left >= end.left && clump.box.right >= end.right);
  };
  if (is_past_run(*it)) return;
  if (is_ink(it[-1]) && !has_usable_letter(letters, *it[-1], nullptr) && !is_past_run(*it[-1])) --it;

  for (; it && !is_past_run(*it); ++it) {
    if (is_settled(*it)) continue;
    if (it->flag(CLUMP_FLAGS::fixed_pitch)) {
      counts.count_sliced_clump(*it);
    } else {
      prechop_letterless_clump(it, region, end, counts);
    }
  }
  --it;
}

bool join_by_scores(CLUMP_IT& it, POLY_REGN& region) {
  if (!is_ink(it[1])) return false;
  const CLUMPGRP& first = *it->groups.front();
  const CLUMPGRP& second = *it[1]->groups.front();
  if (is_quote_over_stop(first, second) || is_stop_before_word(first, second) || is_stop_before_bracket(first, second))
    return false;
  if (std::unique_ptr<CLUMPGRP> pair = first_pair_of_four_stems(it, region))
    return make_join_permanent(std::move(pair), it);
  std::unique_ptr<CLUMPGRP> joined = is_ink(it[2]) && may_be_broken(second)
                                         ? best_join_of_three(first, second, *it[2]->groups.front(), region)
                                         : best_join_of_two(first, second, region);
  if (joined && joined->clump_count == 2 && is_head_of_apostrophe(*second.start, *joined)) {
    const bool stands_in_word = !is_ink(it[2]) || 2 * gap_between(*it[1], *it[2]) <= it->sublines.x_height();
    if (ChrUIsAlNum(first.first_char()) && stands_in_word && !begins_next_character(it, region))
      class_mgr.fake_classify_group(*it[1]->groups.front(), u"’", region);
    return false;
  }
  if (!joined || is_opening_quote(first, second, *joined) || is_stop_under_arm(first, second, *joined) ||
      is_point_before_digit(first, second, *joined) || is_point_after_stem(it, second, *joined) ||
      may_be_two_letters(first, second, *joined) || is_sign_before_touching_letters(first, second, *joined)) {
    return false;
  }
  return make_join_permanent(std::move(joined), it);
}

void classify_and_score(CLUMPGRP& group, POLY_REGN& region) {
  class_mgr.pre_classify_group(group, 0, region);
  langpack.set_preseg_lp(group, region);
}

}  // namespace zelk
