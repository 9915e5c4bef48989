#include "engine/recognition/core/passes/cuts/cut_signs.h"

#include <algorithm>
#include <cstdlib>
#include <span>
#include <vector>

#include "engine/geometry/region/region.h"
#include "engine/model/clump/candidate.h"
#include "engine/model/clump/clump.h"
#include "engine/model/clump/lattice_choices.h"
#include "engine/model/word/hypothesis.h"
#include "engine/model/word/word_group.h"
#include "engine/model/word/word_path.h"
#include "engine/recognition/classify/registry.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"

namespace zelk {
namespace {

constexpr std::u16string_view cut_signs = u"½¼¾⅓⅔⅛⅜⅝⅞%‰";

// Whether the characters follow each other and nearly touch, at whatever height.
bool are_joined(std::span<const GRPNCH> pieces, int height) {
  constexpr int min_gaps_in_height = 8;
  for (std::size_t i = 1; i < pieces.size(); ++i) {
    const CLUMPGRP& left = *pieces[i - 1].group;
    const CLUMPGRP& right = *pieces[i].group;
    if (right.start != left.end || min_gaps_in_height * (right.box.left - left.box.right) > height) return false;
  }
  return true;
}

I2BOX box_of(std::span<const GRPNCH> pieces) {
  I2BOX box;
  for (const GRPNCH& piece : pieces) box |= piece.group->box;
  return box;
}

// As a "‰" does, and no number.
bool ends_in_small_ring(std::span<const GRPNCH> pieces) {
  const GRPNCH& last = pieces.back();
  return last.choice->is_any_of(u"oO0°") && 4 * last.group->box.height() < 3 * box_of(pieces).height();
}

// As the halves of an "∞" are, which is no higher than small letters.
bool are_small_rings(std::span<const GRPNCH> pieces) {
  const I2BOX box = box_of(pieces);
  const int x_height = pieces.front().group->start->sublines.x_height();
  return pieces.size() == 2 && 8 * box.height() <= 9 * x_height && are_joined(pieces, box.height()) &&
         std::ranges::all_of(pieces, [](const GRPNCH& piece) { return piece.choice->is_any_of(u"oO0cC"); });
}

// In small print the slash of a "%" may be as thick as its rings, and the cut leaves each of them a part of it. The
// sign stands behind a figure and is narrower than two of them, so that "19:46" and "1996" are left alone. A 1 is too
// narrow to compare.
bool are_halves_of_percent(std::span<const GRPNCH> pieces, const GRPNCH* before) {
  if (pieces.size() != 2 || !before || !before->group || !before->choice || !ChrUIsDigit(before->choice->get_ch()))
    return false;
  const I2BOX box = box_of(pieces);
  const bool is_narrow = 5 * box.width() < 6 * box.height() &&
                         (before->choice->is(u'1') || 4 * box.width() < 7 * before->group->box.width());
  return is_narrow && pieces.front().choice->is_any_of(u"943") && pieces.back().choice->is(u'6') &&
         are_joined(pieces, box.height());
}

// As those of "™", which would be read as "Tm" or "rm".
bool are_raised_letters(std::span<const GRPNCH> pieces) {
  const auto is_raised = [](const GRPNCH& piece) {
    return piece.group->start->sublines.is_raised(piece.group->box.bottom);
  };
  return pieces.size() == 2 && std::ranges::all_of(pieces, is_raised) && pieces.front().choice->is_any_of(u"Ttr") &&
         pieces.back().choice->is_any_of(u"Mm") && pieces.back().group->start == pieces.front().group->end;
}

// No two characters stand like this, but the dash that a cut has made of one arm of a "±" is over its bar.
bool is_dash_over_bar(std::span<const GRPNCH> pieces) {
  const auto is_dash = [](const GRPNCH& piece) { return piece.choice->is_any_of(u"-–"); };
  const I2BOX box = box_of(pieces);
  return std::ranges::any_of(pieces, is_dash) && std::ranges::any_of(pieces, [&](const GRPNCH& piece) {
           return !is_dash(piece) && piece.group->box.left == box.left && piece.group->box.right == box.right;
         });
}

// Whether a small character stands at the top of a stroke, or one at its foot, and one of them reads as a figure or as
// a part of such a sign. So stand the pieces of a fraction, but also "H₂" and "2³".
bool may_be_sign(std::span<const GRPNCH> pieces, const GRPNCH* before) {
  if (!std::ranges::all_of(pieces, [](const GRPNCH& piece) { return piece.group && piece.choice; })) return false;
  if (are_small_rings(pieces) || are_halves_of_percent(pieces, before) || are_raised_letters(pieces) ||
      is_dash_over_bar(pieces))
    return true;
  const I2BOX box = box_of(pieces);
  const auto is_part = [](const GRPNCH& piece) {
    const char16_t ch = piece.choice->get_ch();
    return ChrUIsDigit(ch) || ch == u'/' || is_one_of(ch, cut_signs);
  };
  const GRPNCH& first = pieces.front();
  const GRPNCH& last = pieces.back();
  const int quarter = box.height() / 4;
  const bool is_diagonal = first.group->box.bottom <= box.bottom - quarter || last.group->box.top >= box.top + quarter;
  const int max_width_in_half_heights = ends_in_small_ring(pieces) ? 5 : 3;
  return is_diagonal && 2 * box.width() <= max_width_in_half_heights * box.height() &&
         are_joined(pieces, box.height()) && (is_part(last) || ChrUIsAlpha(last.choice->get_ch())) &&
         std::ranges::any_of(pieces, is_part);
}

// The sign that both classifiers see in the pieces, or null. The figures may be so small that CSEL takes a 3 for a 1.
char16_t sign_of(std::span<const GRPNCH> pieces, const GRPNCH* before, POLY_REGN& region, CLASS_MGR& classifiers) {
  constexpr int doubtful_distance = 40;  // a "96" as narrow as a sign has less than 20
  const std::unique_ptr<CLUMPGRP> whole = pieces.front().group->start->test_join(pieces.back().group->end);
  if (!whole) return null_char;
  classifiers.pre_classify_group(*whole, 0, region, true);
  const CLASS_CH* by_csel = whole->first_choice_of(CLASSIFIER_NAME::CSEL);
  const CLASS_CH* by_pcc = whole->first_choice_of(CLASSIFIER_NAME::PCC);
  if (are_raised_letters(pieces)) return by_pcc && by_pcc->is(u'™') ? u'™' : null_char;
  if (is_dash_over_bar(pieces)) return by_pcc && by_pcc->is(u'±') ? u'±' : null_char;
  // CSEL does not know these. PCC also sees a "‰" in a "¾,".
  if (by_pcc && by_pcc->is(u'‰') && ends_in_small_ring(pieces)) return u'‰';
  // To PCC, a "4¼" with small figures looks much like a "⅔".
  if (by_pcc && by_pcc->is_any_of(u"⅓⅔") && pieces.back().choice->is_any_of(u"½¼¾⅛⅜⅝⅞")) return null_char;
  if (whole->is_clear(u'⅓') || whole->is_clear(u'⅔') || whole->is_clear(u'∞')) return by_pcc->get_ch();
  if (are_small_rings(pieces)) return null_char;
  // CSEL sees the sign in a true "96" as well. PCC is sure that this is no character, but not of a blurred "%".
  if (are_halves_of_percent(pieces, before) && by_csel && by_csel->is(u'%') && by_pcc &&
      by_pcc->distance > doubtful_distance)
    return u'%';
  if (!by_csel || !by_pcc || !by_csel->is_any_of(cut_signs) || !by_pcc->is_any_of(cut_signs)) return null_char;
  const char16_t sign = by_pcc->get_ch();
  return by_csel->is(sign) || whole->is_clear(sign) ? sign : null_char;
}

// As the "96" of "1968" does, which may look like a "%" in narrow type. A raised figure may follow a sign: "15 %²".
bool stands_within_number(std::span<const GRPNCH> pieces, const GRPNCH* before, std::span<const GRPNCH> after) {
  const I2BOX box = box_of(pieces);
  const auto is_figure_beside = [&](const GRPNCH& character) {
    return character.group && character.choice && ChrUIsDigit(character.choice->get_ch()) &&
           4 * std::abs(character.group->box.bottom - box.bottom) < box.height();
  };
  return before && !after.empty() && is_figure_beside(*before) && is_figure_beside(after.front());
}

// How many of the characters are the pieces of one sign, which is then the reading of `whole`; 0 if none are.
std::size_t find_sign(std::span<const GRPNCH> characters, const GRPNCH* before, POLY_REGN& region,
                      CLASS_MGR& classifiers, GRPNCH& whole) {
  constexpr std::size_t max_pieces = 4;  // of a "‰"
  for (std::size_t count = std::min(max_pieces, characters.size()); count > 1; --count) {
    const std::span<const GRPNCH> pieces = characters.first(count);
    if (!may_be_sign(pieces, before)) continue;
    // But the "±" of "24.1±1.5" has its place there.
    if (!is_dash_over_bar(pieces) && stands_within_number(pieces, before, characters.subspan(count))) continue;
    const char16_t sign = sign_of(pieces, before, region, classifiers);
    if (sign == null_char) continue;
    CLUMP& start = *pieces.front().group->start;
    CLUMP* const end = pieces.back().group->end;
    CLUMPGRP* group = group_between(start, end);
    if (!group) group = start.join(end);
    if (!group) return 0;
    whole = {group, &correct_to({&sign, 1}, *group)};
    return count;
  }
  return 0;
}

void restore_signs(WORD_CH& reading, POLY_REGN& region, CLASS_MGR& classifiers) {
  std::vector<GRPNCH> pairs;
  for (std::span<const GRPNCH> rest = reading.pairs(); !rest.empty();) {
    GRPNCH whole = rest.front();
    const std::size_t pieces = find_sign(rest, pairs.empty() ? nullptr : &pairs.back(), region, classifiers, whole);
    pairs.push_back(whole);
    rest = rest.subspan(std::max<std::size_t>(pieces, 1));
  }
  if (std::ssize(pairs) < reading.grp_count()) reading.setup(pairs);
}

}  // namespace

void restore_cut_signs(const CorePage& page) {
  for (POLY_REGN& region : only<POLY_REGN>(page.regions)) {
    for (const auto& [word, reading] : region.para()) {
      if (word && reading && !word->flag(WORDGRP_FLAGS::fixed)) restore_signs(*reading, region, page.classifiers);
    }
  }
}

}  // namespace zelk
