// Values the readings of a word and puts the best first.

#include <algorithm>
#include <map>
#include <string>

#include "engine/model/word/hypothesis.h"
#include "engine/recognition/langpack/class_model.h"
#include "engine/recognition/langpack/feature_keys.h"
#include "engine/recognition/langpack/language_pack.h"
#include "engine/recognition/langpack/model_observer.h"
#include "engine/recognition/langpack/words/acronyms.h"
#include "engine/recognition/langpack/words/apostrophes.h"
#include "engine/recognition/langpack/words/initial_i.h"
#include "engine/recognition/langpack/words/lone_ring.h"
#include "engine/recognition/langpack/words/micro_sign.h"
#include "engine/recognition/langpack/words/touching_letters.h"
#include "host/base/threshold.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

// Non-zero: a character weighs as much as its outline is long, so that cutting a word finer gains nothing.
INT_THRESHOLD langpack_conf_mode{"langpack_conf_mode", 1};

// The share of its letters' score that counts when a reading is ranked. To a word tree all letters that fit badly are
// alike: without this share "EUR" was read as "FUR", though the "F" had one chance in 700. With a share of 1, worn
// print gets non-words for words, as "eame" for "came".
FLOAT_THRESHOLD langpack_rank_class_share{"langpack_rank_class_share", 0.3f};

// A reading may fit the print worse by so much at its worst letter, and still win as the better word.
INT_THRESHOLD langpack_rank_tolerated_misfit{"langpack_rank_tolerated_misfit", 150000};

constexpr int lowest_word_lp = -2147383647;  // leaves room to add a word's value

int mean_class_lp(const WORD_CH& reading) {
  std::int64_t sum = 0;
  std::int64_t weight = 0;
  for (const auto& [group, choice] : reading.pairs()) {
    if (!choice) continue;
    const std::int64_t lp = LANGPACK::class_seg_lp(*choice, group);
    const bool is_gap = choice->get_ch() == no_space_char || choice->get_ch() == u' ';
    if (!langpack_conf_mode) {
      sum += lp;
      weight += !is_gap && choice->get_ch() != null_char;
    } else if (!is_gap && group) {
      sum += lp * group->weight;
      weight += group->weight;
    }
  }
  return static_cast<int>(std::max<std::int64_t>(sum / std::max<std::int64_t>(weight, 1), lowest_word_lp));
}

// The same for strings that only figures and signs tell apart: an old-style "100" has the shape of "loo", and in small
// print "$295" that of "S29S".
std::u16string shape_of(std::u16string text) {
  for (char16_t& ch : text) {
    if (is_one_of(ch, u"oO0")) ch = u'o';
    if (is_one_of(ch, u"Il1")) ch = u'l';
    if (is_one_of(ch, u"S5$")) ch = u'S';
  }
  return text;
}

int flow_of_letters(std::u16string text) {
  std::ranges::transform(text, text.begin(), ChrUConv2Lower);
  return vt_word_score(text);
}

// No list holds all words. Where the letters speak clearly for one that it lacks, and follow each other as well as
// those of its neighbour, the neighbour was not printed: "impostare" became "impastare". In worn print a "c" may pass
// for an "e" just as clearly, but "eountry" is too odd to be a word. The Norwegian "kontolisten" is a little odd too,
// but nothing wears an "l" to the "r" of "kontoristen". Where letters touch, as in "l·l", the classifiers have no say.
bool is_mere_neighbour(const WORD_CH& reading, const WORD_CH& printed) {
  constexpr int min_clear_class_lp = -10000;  // three letters in four
  constexpr int max_misfit_by_wear = 245000;
  const bool differs_in_single_letters =
      reading.strlen() == printed.strlen() &&
      std::ranges::equal(reading.pairs(), printed.pairs(), {}, &GRPNCH::group, &GRPNCH::group);
  if (!differs_in_single_letters || printed.class_lp <= min_clear_class_lp) return false;
  const int misfit = word_ch_delta(reading, &printed);
  const int tolerated_oddity = 2 * std::max(misfit - max_misfit_by_wear, 0);
  return misfit > langpack_rank_tolerated_misfit && shape_of(reading.string()) != shape_of(printed.string()) &&
         flow_of_letters(printed.string()) + tolerated_oddity >= flow_of_letters(reading.string());
}

// By which the readings are ranked. Those of one shape share the best score of their letters.
std::map<const WORD_CH*, double> rank_values(const WORD_CH_LIST& readings) {
  std::map<std::u16string, int> class_lp_by_shape;
  for (const WORD_CH& reading : readings) {
    int& best = class_lp_by_shape.try_emplace(shape_of(reading.string()), reading.class_lp).first->second;
    best = std::max(best, reading.class_lp);
  }
  std::map<const WORD_CH*, double> values;
  for (const WORD_CH& reading : readings) {
    const double class_lp = class_lp_by_shape.at(shape_of(reading.string()));
    values[&reading] = reading.word_lp + static_cast<double>(langpack_rank_class_share) * class_lp;
  }
  const auto printed = std::ranges::find_if(
      readings, [](const WORD_CH& reading) { return reading.source == WordSource::VITERBI && reading.rank == 1; });
  if (printed == readings.end()) return values;
  for (const WORD_CH& reading : readings) {
    double& value = values[&reading];
    const double value_in_print = values[&*printed];
    if (value > value_in_print && is_mere_neighbour(reading, *printed)) value = value_in_print - 1;
  }
  return values;
}

}  // namespace

void LANGPACK::compute_confidence(WORD_CH& reading) const {
  reading.class_lp = loaded_ ? mean_class_lp(reading) : 0;
  total_score(reading);
}

int LANGPACK::total_score(WORD_CH& reading) { return reading.confidence = reading.word_lp + reading.class_lp; }

void LANGPACK::value_word_poset(const WordPoset& slots, WTREE_TYPES stage, const WORDGRP& word) const {
  const WTREE_TYPES type = word_tree_type(stage, get_dnv_mode(slots));
  const TREE_PROB& tree = word_tree.at(static_cast<int>(type));
  for (WORD_CH* reading : slots) {
    if (!reading) continue;
    reading->set_flag(WORD_CH_FLAGS::unrivalled, !slots[WordPoset::second_top_choice]);
    const int tie_break = reading->source == WordSource::SYS_DICT ? 0 : -1;
    const int key = word_kcon(*reading, slots);
    if (model_observer) model_observer->on_reading(type, key, *reading);
    reading->word_lp = tree.ch_to_lp(0, key) + tie_break;
    total_score(*reading);
  }
  settle_initial_i(slots, word, latin_lang_);
  settle_numeral(slots, word);
  settle_contracted_i(slots, latin_lang_);
  settle_micro_sign(slots);
  settle_lone_ring(slots, word);
  settle_zeros_among_capitals(slots, word);
  settle_touching_letters(slots);
  settle_apostrophes(slots);
  settle_acronyms(slots);
}

void LANGPACK::order_word_poset(WORD_CH_LIST& readings) const {
  const auto values = rank_values(readings);
  readings.sort([&](const WORD_CH& a, const WORD_CH& b) { return values.at(&a) > values.at(&b); });
  if (!readings.empty() && readings.front()->string().find_first_of(u"1I") != std::u16string::npos) {
    reorder_I_and_1(StrokeBias::none, readings);
  }
}

void LANGPACK::order_word_poset_total(WORD_CH_LIST& readings) { readings.sort(sort_words_by_conf); }

void LANGPACK::reset_duplicates(const WordPoset& slots) {
  for (auto slot = slots.begin(); slot != slots.end(); ++slot) {
    if (!*slot) continue;
    const auto spells_it = [&](const WORD_CH* earlier) { return earlier && *earlier == **slot; };
    (*slot)->set_flag(WORD_CH_FLAGS::duplicate, std::any_of(slots.begin(), slot, spells_it));
  }
}

}  // namespace zelk
