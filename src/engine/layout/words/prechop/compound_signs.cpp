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

// A small character beside the top of the slash and one beside its foot, both almost over or under it. Only the slash
// tells: on a line of little but fractions, the line's heights may be those of their small figures.
bool stand_around_slash(const CLUMP_IT& it) {
  const I2BOX& above = it->box;
  const I2BOX& slash = it[1]->box;
  const I2BOX& below = it[2]->box;
  const int eighth = slash.height() / 8;
  const bool has_comma = below.bottom > slash.bottom + eighth;  // of "¾,", the 4 and the comma may be one clump
  return above.bottom <= slash.bottom - 2 * eighth && below.top >= slash.top + 2 * eighth && !has_comma &&
         slash.left - above.right <= eighth && below.left - slash.right <= eighth;
}

// The figures of a fraction and the rings of some percent signs stand free of the stroke: "3½" would be read as "31/2",
// and "8.4%" as "8.40/0". What the pieces are read as tells little, for they are too small: a 3 passes for a tick.
void join_around_slash(CLUMP_IT& it, POLY_REGN& region) {
  constexpr std::u16string_view signs = u"½¼¾⅓⅔⅛⅜⅝⅞%";
  if (it->is_space() || !reads(it[1], u"/") || !it[2] || it[2]->is_space() || !stand_around_slash(it)) return;
  std::unique_ptr<CLUMPGRP> joined = it->test_join(it[3]);
  if (!joined) return;
  classify_and_score(*joined, region);
  const char16_t sign = joined->first_char();
  const CLASS_CH* second_answer = joined->first_choice_of(CLASSIFIER_NAME::PCC);
  const bool is_third = joined->is_clear(u'⅓') || joined->is_clear(u'⅔');  // which PCC alone knows
  if (is_third || (is_one_of(sign, signs) && second_answer && second_answer->is(sign)))
    make_join_permanent(std::move(joined), it);
}

// The last ring of "‰" stands free of the others, and "3 ‰" would be read as "3 %o". PCC takes a colon for one, too:
// "6%:" would be read as "6‰". But a colon is narrow.
bool is_last_ring(const CLUMP* clump, const CLUMP& sign) {
  if (!clump || clump->is_space() || !are_close(sign, *clump)) return false;
  const int quarter = sign.box.height() / 4;
  const bool is_round = 2 * clump->box.width() > clump->box.height();
  return is_round && clump->box.top >= sign.box.top + quarter && clump->box.height() > quarter &&
         clump->box.bottom <= sign.box.bottom + 1;  // a comma hangs lower
}

void fix_per_mille_sign(CLUMP_IT& it, POLY_REGN& region) {
  if (!starts_with_any(it.get(), u"%") || !is_last_ring(it[1], *it)) return;
  std::unique_ptr<CLUMPGRP> joined = it->test_join(it[2]);
  if (!joined) return;
  class_mgr.pre_classify_group(*joined, 0, region, true);  // CSEL does not know the sign, so PCC has to be asked, too
  const CLASS_CH* answer = joined->first_choice_of(CLASSIFIER_NAME::PCC);
  if (answer && answer->is(u'‰')) join_as(u"‰", it, 2, region);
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

void join_compound_signs(POLY_REGN& region) {
  for (CLUMP_IT it = region.clumps.begin(); it; ++it) {
    if (it->flag(CLUMP_FLAGS::row_repeat_run)) continue;
    join_around_slash(it, region);
    fix_per_mille_sign(it, region);
    mend_cut_percent_sign(it, region);
  }
}

}  // namespace zelk
