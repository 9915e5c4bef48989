// Offers the pieces of a broken letter, taken together, as one more candidate.

#include "engine/recognition/chop/group_joiner.h"

#include <algorithm>
#include <memory>

#include "engine/geometry/region/region.h"
#include "engine/model/clump/lattice_choices.h"
#include "engine/recognition/classify/pcc_face.h"
#include "engine/recognition/classify/registry.h"
#include "engine/recognition/langpack/language_pack.h"
#include "engine/run/global_info.h"
#include "host/image/pixels.h"
#include "host/language/character_classes.h"
#include "host/language/currency_signs.h"

namespace zelk {
namespace {

DEBUGCLASS join_debug_control{"join_debug_control"};
// A joined reading less likely than this is dropped.
INT_THRESHOLD join_poor_lp_floor{"join_poor_lp_floor", -1000000000, {-1000000000, 0}};

// A join is dropped when its segmentation log-probability is this many times that of its worse part.
constexpr std::int64_t hopeless_join_factor = 700;

bool is_hopeless(const CLUMPGRP& joined, const CLUMPGRP& left, const CLUMPGRP& right) {
  return joined.top_choice && left.top_choice && right.top_choice &&
         joined.segmentation_lp < hopeless_join_factor * std::min(left.segmentation_lp, right.segmentation_lp);
}

bool is_point(const CLUMPGRP& group) {
  const CLASS_CH* top = group.top_nonrej();
  return top && is_one_of(top->get_ch(), u".,:;");
}

// Two points side by side, as in "Encl.:", are no pieces of a letter unless a classifier sees one. PCC offers an "a"
// for them even where it would rather read nothing.
bool are_two_points(const CLUMPGRP& joined, const CLUMPGRP& left, const CLUMPGRP& right) {
  const bool is_read = std::ranges::any_of(joined.choices, [](const CLASS_CH& choice) {
    return !choice.is_reject() && choice.rank == 0 && choice.classifier != CLASSIFIER_NAME::RCOMB;
  });
  return !is_read && is_point(left) && is_point(right);
}

// Raised figures are pieces of fractions and of percent signs at most. But ".³⁰" and ".⁵,⁹" look like a quotation mark
// or a "™", too, and "d.⁴" like an "e".
bool is_raised_figure_beside_character(const CLUMPGRP& joined, const CLUMPGRP& left, const CLUMPGRP& right) {
  const bool may_be_sign =
      std::ranges::any_of(joined.choices, [](const CLASS_CH& choice) { return choice.is_any_of(u"%‰½¼¾⅓⅔⅛⅜⅝⅞"); });
  return !may_be_sign && (is_raised_figure(left) || is_raised_figure(right));
}

bool are_angles_apart(const CLUMPGRP& left, const CLUMPGRP& right) {
  const auto are_both = [&](char16_t angle) { return left.first_char() == angle && right.first_char() == angle; };
  return (are_both(u'<') || are_both(u'>')) && !are_angles_of_quote(left.box, right.box);
}

// With its comma, the "¾" of "3¾," looks like a "‰".
bool is_fraction_before_point(const CLUMPGRP& left, const CLUMPGRP& right) {
  const CLASS_CH* top = left.top_nonrej();
  return top && is_one_of(top->get_ch(), u"½¼¾") && is_point(right);
}

// As in "t.a.v." and "€,", which would become "ta.v." and "€", before the tail of the j in "italic, jagged", and in the
// angle 85°13'03" and in a bold "11.11.2011". Nor do "J/g" and "S/V" become "Mg" and "SN". The foot that broke off a
// "t" makes it no worse.
bool is_mark_beside_character(const CLUMPGRP& joined, const CLUMPGRP& character, const CLUMPGRP& mark) {
  // By CSEL. With the foot, letters lose 1 or gain, and with a stop they lose 10 or more.
  constexpr int min_loss = 8;
  const CLASS_CH* best = character.first_choice_of(CLASSIFIER_NAME::PCC);
  const CLASS_CH* alone = character.first_choice_of(CLASSIFIER_NAME::CSEL);
  const CLASS_CH* together = joined.first_choice_of(CLASSIFIER_NAME::CSEL);
  if (!best || !alone || !together || !character.is_clear(best->get_ch())) return false;
  const bool is_figure = ChrUIsDigit(best->get_ch());
  const bool may_have_stop = is_figure || ChrUIsAlpha(best->get_ch()) || is_currency_sign(best->get_ch());
  // With the slash, a J looks like an M or y, a V like an N and a W like "AN". Others are read no better without it.
  const bool slash_follows = mark.box.left > character.box.left;
  const bool may_have_slash = best->is_any_of(slash_follows ? u"J" : u"VW");
  const bool is_apart = (may_have_stop && (mark.is_clear(u'.') || mark.is_clear(u','))) ||
                        (is_figure && mark.is_clear(u'\'')) || (may_have_slash && mark.first_char() == u'/');
  return is_apart && together->distance >= alone->distance + min_loss;
}

// As in "1800-t.", which would become "18004."
bool is_hyphen_before_t(const CLUMPGRP& left, const CLUMPGRP& right) {
  const CLASS_CH* top = left.top_nonrej();
  return top && top->is(u'-') && right.is_clear(u't') && !right.flag(CLUMPGRP_FLAGS::chopped);
}

// As in "A.Ş.", which would become "AŞ.". Elsewhere a point that is swallowed may be a speck or a piece of a letter.
bool is_point_between_initials(const CLUMPGRP& left, const CLUMPGRP& right) {
  const CLUMP* initial = left.start->previous();
  const CLUMP* before = initial ? initial->previous() : nullptr;
  const bool precedes_point = right.end && right.end->first_char() == u'.';
  const bool was_cut = left.flag(CLUMPGRP_FLAGS::chopped) || right.flag(CLUMPGRP_FLAGS::chopped);
  return is_point(left) && precedes_point && !was_cut && initial && ChrUIsUpper(initial->first_char()) &&
         ChrUIsUpper(right.first_char()) && (!before || !ChrUIsAlpha(before->first_char()));
}

// The accent of a Greek capital stands before it like a quote.
bool has_greek_accents() { return std::ranges::count(GlobalInfo::langs, LANGUAGES::greek) > 0; }

// Before the words are parted, only the gap tells. A mark within a word is a piece of a "%" or of a broken letter.
bool may_begin_word(const CLUMPGRP& mark) {
  constexpr int min_gap_share = 5;  // of the x-height
  const CLUMP* before = mark.start->previous();
  if (!before || before->is_space() || before->flag(CLUMP_FLAGS::line_end)) return true;
  if (ChrUIsDigit(before->first_char())) return false;
  if (!ChrUIsAlpha(before->first_char())) return true;
  return min_gap_share * (mark.box.left - before->box.right) > mark.start->sublines.x_height();
}

// Before the slope of an "A" there is room for an apostrophe but for no part of the letter, which reads the same with
// both: "d'Arc" would become "dArc". The accent of an "À" stands higher.
bool stands_before_slope(const CLUMPGRP& mark, const CLUMPGRP& letter) {
  return mark.box.bottom <= letter.box.centre_y() && mark.box.right <= letter.box.centre_x() &&
         2 * (letter.box.top - mark.box.top) < mark.box.height();
}

bool group_choices_all_poor(const CLUMPGRP& group) {
  return std::ranges::none_of(group.choices, [](const CLASS_CH& choice) {
    const int lp = LANGPACK::log_prob(choice);
    return lp > join_poor_lp_floor || (choice.classifier == CLASSIFIER_NAME::PCC && lp > unset_lp);
  });
}

// Redraws the candidate with its broken strokes joined; false if there were none left.
bool rejoin_group_image(CLUMPGRP& group) {
  auto image = std::make_unique<PIXELS>();
  group.render(*image);
  if (!join_image(*image, group).changed) return false;
  group.set_image(std::move(image), group.box.min_corner());
  return true;
}

// Makes the joins of one request, and counts them.
struct Joiner {
  int font;
  int vintage;
  POLY_REGN& region;
  CLASS_MGR& classifiers;
  int made = 0;

  CLUMPGRP* join(CLUMPGRP& left, CLUMPGRP& right) {
    if (CLUMPGRP* existing = group_between(*left.start, right.end)) return existing;
    CLUMPGRP* joined = make_joined_group(left, right, font, vintage, region, classifiers);
    if (joined) ++made;
    return joined;
  }
};

}  // namespace

bool is_raised_figure(const CLUMPGRP& group) {
  const CLASS_CH* read = group.first_choice_of(CLASSIFIER_NAME::PCC);
  const Sublines& lines = group.start->sublines;
  // No classifier is sure of a stroke.
  return read && ChrUIsDigit(read->get_ch()) && lines.is_raised(group.box.bottom) &&
         (read->is(u'1') ? lines.is_higher_than_tick(group.box.height()) : group.is_clear(read->get_ch()));
}

bool is_opening_quote(const CLUMPGRP& mark, const CLUMPGRP& letter, const CLUMPGRP& joined) {
  constexpr int min_height_share = 4;
  constexpr int min_gap_share = 7;
  constexpr int min_loss = 5;
  const CLASS_CH* quote = mark.first_choice_of(CLASSIFIER_NAME::CSEL);
  const CLASS_CH* alone = letter.first_choice_of(CLASSIFIER_NAME::CSEL);
  const CLASS_CH* together = joined.first_choice_of(CLASSIFIER_NAME::CSEL);
  if (!quote || !alone || !together || !quote->is_any_of(u"'‘’") || !ChrUIsAlNum(alone->get_ch())) return false;
  const int height = letter.box.height();
  if (alone->is(u'A') && together->is(u'A') && stands_before_slope(mark, letter)) return true;
  return may_begin_word(mark) && min_height_share * mark.box.height() >= height &&
         (min_gap_share * (letter.box.left - mark.box.right) > height ||
          together->distance > alone->distance + min_loss);
}

bool are_angles_of_quote(const I2BOX& left, const I2BOX& right) {
  constexpr double max_step = 0.72;  // in their height; a "«" has up to 0.62, and a "<<" in narrow type 0.85 or more
  return right.left - left.left <= max_step * std::max(left.height(), right.height());
}

bool is_stop_before_bracket(const CLUMPGRP& mark, const CLUMPGRP& bracket) {
  const CLASS_CH* read = bracket.top_nonrej();
  const Sublines& lines = mark.start->sublines;
  const bool hangs_below_line = 8 * (bracket.box.bottom - lines.baseline) > lines.x_height();
  return is_point(mark) && read && read->is_any_of(u")]") && hangs_below_line;
}

CLUMPGRP* make_joined_group(CLUMPGRP& left, CLUMPGRP& right, int font, int vintage, POLY_REGN& region,
                            CLASS_MGR& classifiers) {
  CLUMPGRP* joined = join_debug_control.enabled() ? left.start->join(right.end) : nullptr;
  if (!joined) return nullptr;
  joined->set_vintage(vintage);
  langpack.classify_and_prune(*joined, nullptr, font, classifiers, region);
  if (is_hopeless(*joined, left, right) || are_two_points(*joined, left, right) || are_angles_apart(left, right) ||
      is_raised_figure_beside_character(*joined, left, right) || is_fraction_before_point(left, right) ||
      is_point_between_initials(left, right) || is_hyphen_before_t(left, right) ||
      is_mark_beside_character(*joined, left, right) || is_mark_beside_character(*joined, right, left) ||
      is_stop_before_bracket(left, right) || (!has_greek_accents() && is_opening_quote(left, right, *joined))) {
    left.start->groups.erase(joined);
    return nullptr;
  }
  while (tarvo_uses_pcc != 0 && group_choices_all_poor(*joined) && rejoin_group_image(*joined)) {
    classifiers.joined_classify_group(*joined, region);
  }
  return joined;
}

int join_with_previous_group(CLUMPGRP& group, CLUMPGRP* previous, int font, int vintage, POLY_REGN& region,
                             CLASS_MGR& classifiers, CLUMPGRP** joined) {
  if (joined) *joined = nullptr;
  if (!previous || previous->is_space()) return 0;
  Joiner joiner{font, vintage, region, classifiers};
  CLUMPGRP* with_one_clump = joiner.join(*previous, group);
  if (previous->clump_count > 1) {
    CLUMPGRP* nearest = CLUMPGRP::single_group(group.start->ending_groups());
    with_one_clump = nearest ? joiner.join(*nearest, group) : nullptr;
  }
  if (joined) *joined = with_one_clump;
  return joiner.made;
}

int join_with_next_group(CLUMPGRP& group, CLUMPGRP* next, int font, int vintage, POLY_REGN& region,
                         CLASS_MGR& classifiers) {
  if (!next || next->is_space()) return 0;
  Joiner joiner{font, vintage, region, classifiers};
  joiner.join(group, *next);
  if (next->clump_count > 1) {
    if (CLUMPGRP* nearest = next->start->single_group()) joiner.join(group, *nearest);
  }
  return joiner.made;
}

}  // namespace zelk
