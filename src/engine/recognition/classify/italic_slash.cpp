// Decides between a slash and a leaning I, l or 1, and rewrites each classifier's answers to agree.

#include "engine/recognition/classify/italic_slash.h"

#include <algorithm>
#include <string_view>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/model/clump/candidate.h"
#include "engine/model/font/font_manager.h"
#include "host/base/threshold.h"

namespace zelk {
namespace {

// The steepness from which a stroke is no slash, without and with the test of its shape.
INT_THRESHOLD _clump_max_nonslash{"_clump_max_nonslash", 6};
INT_THRESHOLD _clump_max_newnonslash{"_clump_max_newnonslash", 8};
// Notes a sure slash on the candidate, for the fonts and the confidence of the letter.
BOOL_THRESHOLD _clump_use_certainslash{"_clump_use_certainslash", true};
// Also tests the shape of the stroke.
BOOL_THRESHOLD _clump_use_newslashcondition{"_clump_use_newslashcondition", true};
// A letter may be less steep than its italic font by this.
DOUBLE_THRESHOLD slash_slant_margin{"clump_slash_slant_margin", 1.5};

constexpr std::u16string_view upright_strokes = u"1Il";
constexpr int min_letter_steepness = 3;
constexpr int max_profile_rows = 256;

enum class Verdict { slash, perhaps_letter, leave };

// The top quarter keeps to the right and the bottom quarter to the left.
bool is_slash_shaped(const CLUMP& clump) {
  const FreeCorners free = free_corners(clump);
  const int third = clump.box.width() / 3;
  return free.top_left > third && free.bottom_right > third;
}

// No such letter reaches below the baseline. An italic slash of Schoolbook leans like its letters, and in "/usr/lib" it
// would be read as an "I".
bool hangs_below_letters(const CLUMP& clump) {
  constexpr double min_overhang = 0.08;  // in heights of the stroke
  return clump.box.bottom - clump.sublines.baseline >= min_overhang * clump.box.height() && is_slash_shaped(clump);
}

Verdict judge(const FONT_STAT& font, const CLUMP& clump, const CLUMPGRP& group, I2COORD slant) {
  const bool leans_alone = font.italic_count < 0 && slant.x >= 1;
  const int steepness = -slant.y;
  if (!_clump_use_newslashcondition) {
    if (!leans_alone) return Verdict::perhaps_letter;
    return steepness < _clump_max_nonslash ? Verdict::slash : Verdict::leave;
  }
  if (group.flag(CLUMPGRP_FLAGS::no_slash)) return Verdict::perhaps_letter;
  if (group.flag(CLUMPGRP_FLAGS::certain_slash)) return Verdict::slash;
  const CLASS_CH* csel = group.first_choice_of(CLASSIFIER_NAME::CSEL);
  if (!leans_alone || (csel && csel->get_ch() == u')')) return Verdict::perhaps_letter;
  return steepness < _clump_max_newnonslash && is_slash_shaped(clump) ? Verdict::slash : Verdict::leave;
}

bool leans_like_font(const FONT_STAT& font, I2COORD slant) {
  const int steepness = -slant.y;
  return font.is_italic() && slant.x >= 1 && steepness >= min_letter_steepness &&
         steepness > font.italic_slope.mean - slash_slant_margin;
}

void rerank(CLASSIFIER_NAME classifier, CLUMPGRP& group, CLASS_CH_LIST& list) {
  const bool ranks_misfits_lower = classifier == CLASSIFIER_NAME::CSEL || classifier == CLASSIFIER_NAME::ZPX;
  const auto misfit = [](const CLASS_CH& choice) { return choice.flag(CLASS_CH_FLAGS::bad_sublines); };
  CLASS_CH* best = nullptr;
  const CLASS_CH* previous = nullptr;
  for (CLASS_CH& choice : list) {
    if (choice.classifier != classifier) continue;
    if (previous) {
      const bool worse =
          choice.distance != previous->distance || (ranks_misfits_lower && misfit(choice) && !misfit(*previous));
      choice.rank = static_cast<std::int16_t>(previous->rank + worse);
    } else {
      choice.rank = 0;
      best = &choice;
    }
    previous = &choice;
  }
  if (classifier == CLASSIFIER_NAME::CSEL) group.top_choice = best;
}

void drop_answers(CLASSIFIER_NAME classifier, std::u16string_view characters, CLUMPGRP& group, CLASS_CH_LIST& list) {
  for (const CLASS_CH* choice : list.pointers()) {
    if (choice->classifier == classifier && is_one_of(choice->get_ch(), characters)) group.erase_choice(choice);
  }
  rerank(classifier, group, list);
}

void convert_slash_to_one(SlashOrOne choices, CLUMPGRP& group, CLASS_CH_LIST& list) {
  CLASS_CH* slash = choices.slash;
  if (!slash) return;
  if (choices.one) {
    drop_answers(slash->classifier, u"/", group, list);
    return;
  }
  slash->set_ch(u'l');
  auto it = list.at(slash);
  for (const char16_t twin : {u'I', u'1'}) {
    it.append(std::make_unique<CLASS_CH>(slash->classifier, slash->distance, twin))->rank = slash->rank;
  }
}

void make_slash(SlashOrOne choices, CLUMPGRP& group, CLASS_CH_LIST& list, bool mark_only) {
  if (!choices.one) return;
  if (!mark_only || !_clump_use_newslashcondition) convert_one_to_slash(choices, group, list);
  if (_clump_use_newslashcondition && _clump_use_certainslash) group.set_flag(CLUMPGRP_FLAGS::certain_slash);
}

}  // namespace

FreeCorners free_corners(const CLUMP& clump) {
  const I2BOX& box = clump.box;
  const int rows = std::min(box.height() / 4, max_profile_rows);
  const POLY_STEP* outline = outline_cast<POLY_STEP>(clump.first_outline());
  if (!outline || rows <= 0) return {};
  std::vector<int> lefts(rows, max_coordinate);
  std::vector<int> rights(rows, -max_coordinate);
  outline->left_edge_profile(box.top, box.top + rows, lefts);
  outline->right_edge_profile(box.bottom - rows, box.bottom, rights);
  return {std::ranges::min(lefts) - box.left, box.right - std::ranges::max(rights)};
}

SlashOneChoices find_slash_one_choices(CLASS_CH_LIST& list) {
  SlashOneChoices found;
  for (CLASS_CH& choice : list) {
    if (choice.classifier > CLASSIFIER_NAME::SYSTEM) continue;
    SlashOrOne& own = found[static_cast<int>(choice.classifier)];
    if (!own.slash && choice.is(u'/')) own.slash = &choice;
    if (!own.one && choice.is_any_of(upright_strokes)) own.one = &choice;
  }
  return found;
}

void convert_one_to_slash(SlashOrOne choices, CLUMPGRP& group, CLASS_CH_LIST& list) {
  const auto [slash, one] = choices;
  if (!one) return;
  // The better of the two keeps its place as the slash; the other is dropped as an upright stroke.
  if (!slash || one->distance < slash->distance) {
    one->set_ch(u'/');
    if (slash) slash->set_ch(u'l');
  }
  drop_answers(one->classifier, upright_strokes, group, list);
}

void resolve_italic_slash(int font, CLUMP& clump, CLUMPGRP& group, CLASS_CH_LIST& list, bool mark_only) {
  const FONT_STAT* stats = font_mgr.nfont_from_index(font);
  if (!stats || stats->italic_count == 0) return;
  const SlashOneChoices found = find_slash_one_choices(list);
  if (std::ranges::none_of(found, [](SlashOrOne own) { return own.slash || own.one; })) return;

  const I2COORD slant = clump.evaluate_italic_vect();
  const Verdict verdict = judge(*stats, clump, group, slant);
  if (verdict == Verdict::slash) {
    for (const SlashOrOne own : found) make_slash(own, group, list, mark_only);
  } else if (verdict == Verdict::perhaps_letter && leans_like_font(*stats, slant) && !hangs_below_letters(clump)) {
    for (const SlashOrOne own : found) convert_slash_to_one(own, group, list);
  }
}

}  // namespace zelk
