// Decides among I, l and 1, and between full stop and comma, where the classifiers disagree most.

#include <algorithm>
#include <utility>

#include "engine/model/choice/choice_order.h"
#include "engine/model/font/font_manager.h"
#include "engine/model/word/word_group.h"
#include "engine/recognition/langpack/choices/choice_zones.h"
#include "engine/recognition/langpack/choices/retired_choices.h"
#include "engine/recognition/langpack/feature_keys.h"
#include "engine/recognition/langpack/language_pack.h"
#include "engine/recognition/langpack/model_observer.h"
#include "engine/recognition/langpack/tunables.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

using enum CLASSIFIER_NAME;

INT_THRESHOLD langpack_il1_filter_on{"langpack_il1_filter_on", 1};    // lets the shape of the stroke's top decide
INT_THRESHOLD langpack_enable_Il1_fix{"langpack_enable_Il1_fix", 1};  // decides between I, l and 1 by a tree of its own

constexpr CLASSIFIER_NAME voters[] = {CSEL, PCC, SISITS, ZPX, AMM};

// The classifier's last answer with that character, or null.
const CLASS_CH* answer_of(CLASSIFIER_NAME classifier, char16_t ch, const CLUMPGRP& group) {
  const CLASS_CH* found = nullptr;
  for (const CLASS_CH& answer : answers_in(group.choices)) {
    if (answer.classifier == classifier && answer.is(ch)) found = &answer;
  }
  return found;
}

// Which of the three strokes the classifier offers.
StrokeReadings il1_response(CLASSIFIER_NAME classifier, const CLUMPGRP& group) {
  StrokeReadings offered;
  offered.set(StrokeReading::one, answer_of(classifier, u'1', group) != nullptr);
  offered.set(StrokeReading::capital_i, answer_of(classifier, u'I', group) != nullptr);
  offered.set(StrokeReading::small_l, answer_of(classifier, u'l', group) != nullptr);
  return offered;
}

// The classifier's votes for a full stop less those for a comma. It gives two to a mark that it offers, but only one
// if it prefers the other.
int dotcom_response(CLASSIFIER_NAME classifier, const CLUMPGRP& group) {
  const CLASS_CH* dot = answer_of(classifier, u'.', group);
  const CLASS_CH* comma = answer_of(classifier, u',', group);
  const auto votes = [](const CLASS_CH* own, const CLASS_CH* rival) {
    if (!own) return 0;
    return rival && rival->rank < own->rank ? 1 : 2;
  };
  return votes(dot, comma) - votes(comma, dot);
}

struct Lookalikes {
  bool stroke = false;
  bool barred_stroke = false;
  bool dot_or_comma = false;
};

Lookalikes find_lookalikes(const CLUMPGRP& group, bool polish) {
  Lookalikes found;
  for (const CLASS_CH& choice : scored_in(group.choices)) {
    if (!is_combined(choice)) continue;
    found.stroke |= choice.is_any_of(u"Il1") || (polish && choice.is(u't'));
    found.barred_stroke |= choice.is(barred_l);
    found.dot_or_comma |= choice.is_any_of(u".,");
  }
  return found;
}

bool is_combined_digit(const CLASS_CH& choice) {
  return is_combined(choice) && choice.length() == 1 && ChrUIsDigit(choice.get_ch());
}

// The first of them, unless one classifier stands alone with it, and finds another nearly as near, which a second one
// sees, too. In a worn "250,000", CSEL put a 3 at 46 and the 2 at 49. In a "1940" whose 0 was broken, ZPX put a 3 at 64
// and the 0 at 65, and CSEL that at 10.
const CLASS_CH* best_digit(const CLUMPGRP& group) {
  constexpr int max_difference = 10;
  constexpr int max_distance = 30;  // of what CSEL sees besides ZPX
  const CLASS_CH* first = nullptr;
  const CLASS_CH* nearest = nullptr;  // the lone classifier's answer
  for (const CLASS_CH& choice : scored_in(group.choices)) {
    if (!is_combined_digit(choice)) continue;
    const auto answer_by = [&](CLASSIFIER_NAME classifier) { return answer_of(classifier, choice.get_ch(), group); };
    if (!first) {
      // PCC may take a 1 for an "l", and offer no 1.
      if (answer_by(PCC) || choice.is(u'1')) return &choice;
      first = &choice;
      nearest = answer_by(CSEL);
      if (!nearest && !answer_by(AMM)) nearest = answer_by(ZPX);
      if (!nearest) return first;
      continue;
    }
    const CLASS_CH* answer = answer_by(nearest->classifier);
    const CLASS_CH* second = answer_by(nearest->classifier == CSEL ? PCC : CSEL);
    const bool is_backed = second && (second->classifier == PCC || second->distance <= max_distance);
    if (answer && is_backed && answer->distance <= nearest->distance + max_difference) return &choice;
  }
  return first;
}

// No word model can tell one digit from another, so only the best is worth searching.
void keep_best_digit(CLUMPGRP& group) {
  group.set_flag(CLUMPGRP_FLAGS::digits_pruned, false);
  const CLASS_CH* best = best_digit(group);
  for_each_scored(group.choices, [&](CLASS_CH& choice) {
    if (!is_combined_digit(choice) || &choice == best) return;
    retire_choice(group, choice);
    group.set_flag(CLUMPGRP_FLAGS::digits_pruned);
  });
}

bool is_last_scored(const CLASS_CH& choice) {
  const CLASS_CH* next = next_in_list(&choice);
  return !next || !next->is_log_prob();
}

// The filter knows a bar by the ink beside the stem, and misses that of "Paweł" in print with short bars.
bool sees_bar(const CLUMPGRP& group) {
  const CLASS_CH* answer = answer_of(PCC, barred_l, group);
  return answer && answer->rank == 0;
}

bool is_ruled_out(const CLASS_CH& choice, StrokeReadings keep) {
  if (choice.is(u'1')) return !keep.has(StrokeReading::one);
  if (choice.is(u'I')) return !keep.has(StrokeReading::capital_i);
  if (choice.is(u'l')) return !keep.has(StrokeReading::small_l);
  return keep == StrokeReading::barred_l ? choice.is(u't') : choice.is(barred_l);
}

CLASS_CH_LIST take_out_strokes(CLUMPGRP& group, StrokeReadings keep, bool has_barred_choice) {
  CLASS_CH_LIST ruled_out;
  const bool has_bar = sees_bar(group);
  bool needs_barred_choice = keep == StrokeReading::barred_l && !has_barred_choice;
  for_each_scored(group.choices, [&](CLASS_CH& choice) {
    if (!is_ruled_out(choice, keep) || is_last_scored(choice) || (has_bar && choice.is(barred_l))) return;
    if (std::exchange(needs_barred_choice, false)) {
      choice.set_ch(barred_l);
    } else {
      ruled_out.push_back(take_from_list(&choice));
    }
  });
  return ruled_out;
}

void drop_marks(CLUMPGRP& group, LANGPACK::DotComma keep) {
  for_each_scored(group.choices, [&](CLASS_CH& choice) {
    const bool ruled_out = (choice.is(u'.') && !keep.dot) || (choice.is(u',') && !keep.comma);
    if (ruled_out && !is_last_scored(choice)) retire_choice(group, choice);
  });
}

// An old-style 1 has the very serifs of an I, and only its height gives it away.
bool is_x_high(const CLUMPGRP& group) {
  const Sublines& lines = group.start->sublines;
  return lines.known() && group.box.top > (lines.cap_line + lines.x_line) / 2;
}

// A comma's tail hangs below the line. In the small points of some sans serif type, which are higher than wide, most
// classifiers see a comma none the less.
bool stands_on_baseline(const CLUMPGRP& group) {
  const Sublines& lines = group.start->sublines;
  return lines.known() && group.box.bottom <= lines.baseline;
}

NUM_CHOP_TYPE stroke_context(const CLUMPGRP& group, const WORDGRP* word) {
  if (!word || group.flag(CLUMPGRP_FLAGS::chopped)) return NUM_CHOP_TYPE::unknown;
  return word->flag(WORDGRP_FLAGS::numeric) ? NUM_CHOP_TYPE::numeric : NUM_CHOP_TYPE::text;
}

}  // namespace

void LANGPACK::prune_comb_chs(CLUMPGRP& group, const WORDGRP* word, int font) const {
  const Lookalikes found = find_lookalikes(group, current_lang_ == LANGUAGES::polish);
  keep_best_digit(group);

  CLASS_CH_LIST strokes;
  if (found.stroke) {
    strokes = take_out_strokes(group, il1_filter(group, stroke_context(group, word), font), found.barred_stroke);
  }
  if (found.dot_or_comma) drop_marks(group, dotcom_filter(group));

  while (CLASS_CH* stroke = strokes.front()) {
    if (langpack_reject_keep >= keep_filtered_strokes_level) {
      stroke->clp = stored_lp(unset_lp);
      insert_choice_into_poset(strokes.pop_front(), group.choices);
    } else {
      retire_choice(group, *stroke);
    }
  }
}

StrokeReadings LANGPACK::il1_filter(const CLUMPGRP& group, NUM_CHOP_TYPE mode, int font) const {
  int ones = 0;
  int eyes = 0;
  int ells = 0;
  for (const CLASSIFIER_NAME voter : voters) {
    const StrokeReadings offered = il1_response(voter, group);
    ones += offered.has(StrokeReading::one);
    eyes += offered.has(StrokeReading::capital_i);
    ells += offered.has(StrokeReading::small_l);
  }
  const int enough = std::max({ones, eyes, ells}) - 1;
  StrokeReadings keep;
  keep.set(StrokeReading::one, ones >= enough);
  keep.set(StrokeReading::capital_i, eyes >= enough);
  keep.set(StrokeReading::small_l, ells >= enough);

  // The serifs tell an "I" from the other two, but not those from each other.
  const bool i_has_rival = keep.has(StrokeReading::capital_i) && keep != StrokeReading::capital_i;
  if (!i_has_rival || mode == NUM_CHOP_TYPE::unknown || !langpack_il1_filter_on || is_x_high(group)) return keep;

  const FONT_STAT* stats = font_mgr.nfont_from_index(font);
  StrokeReadings shape =
      group.analyse_I_top(stats ? stats->italic_vect() : upright_slant, current_lang_ == LANGUAGES::polish);
  // The long serifs of a typewriter's I pass for a bar: "Irena" would become "łrena".
  if (shape.has(StrokeReading::barred_l) && group.is_clear(u'I')) return keep;
  if (mode == NUM_CHOP_TYPE::numeric) shape.set(StrokeReading::one);
  // In small type the flag of an "l" blurs into the serifs of an "I", and no dictionary could then mend "purpIe".
  if (ells >= eyes && !shape.has(StrokeReading::barred_l)) shape.set(StrokeReading::small_l);
  return shape & (keep | StrokeReading::barred_l);
}

LANGPACK::DotComma LANGPACK::dotcom_filter(const CLUMPGRP& group) {
  int lead = 0;
  for (const CLASSIFIER_NAME voter : voters) lead += dotcom_response(voter, group);
  return {.dot = lead >= -1 || stands_on_baseline(group), .comma = lead <= 1};
}

int LANGPACK::auto_I1_lp(CLUMPGRP& group, const CLASS_CH& choice) const {
  if (group.is_space() || !choice.is_any_of(u"I1") || !langpack_enable_Il1_fix) return 0;
  const COMB_TYPES type = combiner_for_group(group);
  const int key = is_pre(type) ? precomb_Il1_kcon(choice, group) : comb_Il1_kcon(group);
  if (model_observer) model_observer->on_stroke(type, key, group, choice);
  return Il1cls_tree[static_cast<int>(type)].ch_to_lp(choice.is(u'1'), key);
}

bool LANGPACK::forgiveable_error(const CLASS_CH* a, const CLASS_CH* b) {
  if (!a || !b) return false;
  const auto both_in = [&](std::u16string_view set) { return a->is_any_of(set) && b->is_any_of(set); };
  const auto reject_for_cut = [](const CLASS_CH* reject, const CLASS_CH* cut) {
    return reject->is(reject_char) && (cut->is(split_char) || cut->is(join_char));
  };
  return *a == *b || both_in(u"0O") || both_in(u"1Il") || both_in(u"i¡") || reject_for_cut(a, b) ||
         reject_for_cut(b, a);
}

bool LANGPACK::check_amm_validity(const CLUMPGRP& group) {
  const CLASS_CH* amm = group.amm_choice;
  const CLASS_CH* top = group.top_choice;
  if (!amm || !top) return amm != nullptr;
  const auto confirms = [&](const CLASS_CH& choice) {
    if (choice.classifier == AMM) return forgiveable_error(&choice, top);
    return (choice.classifier == CSEL || choice.classifier == PCC) && forgiveable_error(&choice, amm);
  };
  if (std::ranges::any_of(group.choices, confirms)) return true;
  if (top->amm_rating == amm_has_no_prototype) return group.flag(CLUMPGRP_FLAGS::bad_sublines);
  return amm->distance * langpack_amm_as_factor < top->amm_rating;
}

}  // namespace zelk
