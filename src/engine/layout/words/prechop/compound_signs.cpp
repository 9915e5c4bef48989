// Fractions and percent signs, whose figures, rings and strokes are clumps of their own.

#include "engine/layout/words/prechop/compound_signs.h"

#include "engine/geometry/region/region.h"
#include "engine/layout/words/prechop/mark_readings.h"
#include "engine/layout/words/prechop/prechop_scores.h"
#include "engine/model/edit/clump_edit.h"
#include "engine/recognition/chop/group_joiner.h"
#include "engine/recognition/classify/registry.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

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

}  // namespace

void join_compound_sign(CLUMP_IT& it, POLY_REGN& region) {
  fix_fraction(it, region);
  fix_percent_sign(it, region);
  fix_per_mille_sign(it, region);
}

void fix_fractions(POLY_REGN& region) {
  for (CLUMP_IT it = region.clumps.begin(); it; ++it) {
    if (it->flag(CLUMP_FLAGS::row_repeat_run)) continue;
    join_compound_sign(it, region);
    mend_cut_percent_sign(it, region);
  }
}

}  // namespace zelk
