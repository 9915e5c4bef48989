// Runs the searches that give a word its rival readings.

#include <algorithm>

#include "engine/model/word/word_group.h"
#include "engine/recognition/core/lattice_print.h"
#include "engine/recognition/core/viterbi/beam_search.h"
#include "engine/recognition/core/viterbi/top_choice_words.h"
#include "engine/recognition/core/word_search/word_search.h"
#include "engine/recognition/langpack/dictionary_manager.h"
#include "engine/recognition/langpack/language_pack.h"
#include "engine/run/global_info.h"
#include "host/base/threshold.h"
#include "host/language/alphabets.h"
#include "host/language/character_classes.h"
#include "host/language/script_groups.h"
#include "host/page/page_characters.h"

namespace zelk {
namespace {

FLOAT_THRESHOLD viterbi_weight{"viterbi_weight", 0.5f};  // of the letters' trigrams against their shapes
// The same where only first choices compete.
FLOAT_THRESHOLD langpack_topchoice_viterbi_weight{"langpack_topchoice_viterbi_weight", 0.2f};
// Also for languages that the trigrams were not trained on.
INT_THRESHOLD langpack_viterbi_all_langs{"langpack_viterbi_all_langs", 1};

constexpr int readings_per_search = 2;
constexpr int viterbi_beam = 20;

// Too ambiguous to stand for the word's reading as letters.
bool is_bare_strokes(const WORD_CH& reading) {
  constexpr std::u16string_view bare[] = {u"I", u"1", u"II", u"11", u"III", u"111"};
  return std::ranges::count(bare, reading.string()) > 0;
}

class PosetSearch {
 public:
  PosetSearch(WORDGRP& word, POLY_REGN& region, const char* wildcards, WordPoset& slots)
      : word_(word), region_(region), wildcards_(wildcards), slots_(slots) {}

  void file(int slot, std::unique_ptr<WORD_CH> reading) {
    if (reading) slots_[slot] = insert_word_into_poset(std::move(reading), word_.hypotheses);
  }

  void file_best(int first_slot, WORD_CH_LIST& readings) {
    for (int i = 0; i < readings_per_search && !readings.empty(); ++i) {
      readings.front()->rank = i + 1;
      file(first_slot + i, readings.pop_front());
    }
  }

  std::unique_ptr<WORD_CH> best_letter_string(const PFSM_FACTORY& factory) {
    WORD_CH_LIST readings = machine_search({.letter_strings = true, .top_choices = true}, factory);
    if (readings.empty() || is_bare_strokes(*readings.front())) {
      readings = machine_search({.letter_strings = true}, factory);
    }
    if (!readings.empty()) readings.front()->source = WordSource::TOPALPHA;
    return readings.pop_front();
  }

  int file_dictionary_words(const PFSM_FACTORY& factory) {
    WORD_CH_LIST readings = machine_search({}, factory);
    readings.erase_if([](const WORD_CH& reading) { return !reading.from_dictionary(); });
    for (WORD_CH& reading : readings) reading.set_flag(WORD_CH_FLAGS::valued);
    const int count = readings.size();
    file_best(WordPoset::dictionary, readings);
    return count;
  }

  WORD_CH_LIST viterbi(LANGUAGES language, ViterbiWeights weights) {
    WORD_CH_LIST readings;
    viterbi_search(language, weights, word_.first_clump(), word_.end_clump(), readings_per_search, viterbi_beam,
                   readings);
    return readings;
  }

  WORD_CH_LIST top_choices(LANGUAGES language) {
    WORD_CH_LIST readings = viterbi(language, {.shape = langpack_topchoice_viterbi_weight});
    if (readings.empty()) {
      if (auto plain = top_choice_search(word_.first_clump(), word_.end_clump())) readings.push_back(std::move(plain));
    }
    for (WORD_CH& reading : readings) reading.source = WordSource::TOPCHOICE;
    return readings;
  }

 private:
  WORD_CH_LIST machine_search(WordSearchMode mode, const PFSM_FACTORY& factory) {
    WORD_CH_LIST readings;
    word_search(word_.first_clump(), word_.end_clump(), word_.first_break->font, wildcards_, mode, region_, factory,
                readings);
    return readings;
  }

  WORDGRP& word_;
  POLY_REGN& region_;
  const char* wildcards_;
  WordPoset& slots_;
};

void force_script(WORDGRP& word, LANGUAGES language) {
  for (CLUMP& clump : word.clumps()) {
    for (CLUMPGRP& group : clump.groups) {
      for (CLASS_CH& choice : group.choices) {
        std::u16string text = choice.safe_get_str();
        for (char16_t& ch : text) ch = qI2U(ChrPageModify2Language(language, U2I(ch)));
        choice.set_string(text);
      }
    }
  }
}

struct ScriptReadings {
  WORD_CH_LIST readings;
  WordPoset slots;
  int dictionary_count = 0;
  // Of the best reading, before its choices are rewritten into the other script.
  int letters = 0;
  int strangers = 0;  // letters of the other script among them

  // The shares are compared, not the numbers: cut into its strokes, the first letter of "Шаље" gives the Latin reading
  // "IIIaљe" more letters of its own.
  bool is_purer_than(const ScriptReadings& other) const {
    if (letters == 0 || other.letters == 0) return letters > 0;
    return strangers * other.letters < other.strangers * letters;
  }
};

// Whether the word before leans to the page's non-Latin script.
bool follows_foreign_word(const WORDGRP& word) {
  for (const WORDGRP& before : word.first_break->ending_words()) {
    const WORD_CH* best = before.hypotheses.front();
    if (best && std::ranges::any_of(best->string(), [](char16_t ch) { return ChrUIsAlpha(ch) && ch >= u'Ά'; }))
      return true;
  }
  return false;
}

bool in_latin_capitals(const WORD_CH& reading) {
  const std::u16string_view text = reading.string();
  return std::ranges::count_if(text, ChrUIsAlpha) > 1 &&
         std::ranges::none_of(text, [](char16_t ch) { return ChrUIsLower(ch) || (ChrUIsAlpha(ch) && ch >= u'Ά'); });
}

// As the "BY" of "GROUP BY".
bool follows_latin_capitals(const WORDGRP& word) {
  return std::ranges::any_of(word.first_break->ending_words(), [](const WORDGRP& before) {
    return !before.hypotheses.empty() && in_latin_capitals(*before.hypotheses.front());
  });
}

// Such as "HTTP" and "TCP". The page's own acronyms, as "НАТО", are in its dictionary. Longer words in capitals are
// rather headings.
bool is_latin_acronym(const WORD_CH& latin, const WORDGRP& word) {
  constexpr int shortest = 3;  // "ОС" is as common as "OS"
  constexpr int longest = 5;
  const auto letters = std::ranges::count_if(latin.string(), ChrUIsAlpha);
  return in_latin_capitals(latin) && letters <= longest && (letters >= shortest || follows_latin_capitals(word));
}

// A quoted option, as “-p”, a name with a counter, as "xx01", or a number as "0x37". In capitals, "СО2" is as common.
bool is_latin_code(const WORD_CH& latin) {
  std::u16string_view text = latin.string();
  const bool quoted = !text.empty() && is_one_of(text.front(), u"\"'“”„‘’«(");
  text.remove_prefix(std::min(text.find_first_not_of(u"\"'“”„‘’«("), text.size()));
  while (!text.empty() && !ChrUIsAlNum(text.back())) text.remove_suffix(1);
  if (text.starts_with(u"0x") || text.starts_with(u"0X")) return true;
  if (text.size() == 2 && text[0] == u'-') return quoted && ChrUIsAlpha(text[1]);
  return std::ranges::all_of(text, [](char16_t ch) { return ChrUIsLower(ch) || ChrUIsDigit(ch); }) &&
         std::ranges::count_if(text, ChrUIsLower) > 1 && ChrUIsDigit(text.empty() ? u' ' : text.back());
}

// The Ukrainian word "І" is the shape of an l in sans serif type. In longer words the other letters tell.
bool is_lone_stroke(const WORD_CH& foreign, const WORD_CH& latin) {
  const auto twin_in_shape = [](char16_t letter) { return letter == u'l' ? u'I' : latin_twin(letter); };
  return std::ranges::count_if(latin.string(), ChrUIsAlpha) == 1 &&
         std::ranges::equal(foreign.string(), latin.string(), {}, twin_in_shape, twin_in_shape);
}

// For a word that can be spelt wholly in either script. Where the two readings are different letters, as "все" and
// "ace", the classifiers know which is printed. Where they are twins, as "со" and "co", only its company tells, unless
// the word is known in Latin letters alone.
bool is_foreign_at_a_tie(const WORD_CH& foreign, const WORD_CH& latin, const WORDGRP& word,
                         std::optional<LANGUAGES> region_language) {
  if (!foreign.from_dictionary() && is_latin_code(latin)) return false;
  if (!std::ranges::equal(foreign.string(), latin.string(), {}, latin_twin) && !is_lone_stroke(foreign, latin)) {
    return foreign.confidence > latin.confidence;
  }
  if (!foreign.from_dictionary() && (latin.from_dictionary() || is_latin_acronym(latin, word))) return false;
  if (region_language) return region_language == GlobalInfo::nonlatin_lang();
  if (foreign.from_dictionary() != latin.from_dictionary()) return foreign.from_dictionary();
  return follows_foreign_word(word);
}

}  // namespace

void LANGPACK::force_latin_word(WORDGRP& word) { force_script(word, LANGUAGES::portuguese); }
void LANGPACK::force_russian_word(WORDGRP& word) { force_script(word, GlobalInfo::nonlatin_lang()); }

bool LANGPACK::viterbi_on() const { return !has_unmapped_lang_ || langpack_viterbi_all_langs; }

int LANGPACK::get_dnv_mode(const WordPoset& slots) const {
  constexpr int with_viterbi = 2;
  constexpr int without_second_choice = 4;
  const int with_dictionary = dict_mgr.lang_dict_loaded();
  if (!slots[WordPoset::second_top_choice]) return without_second_choice + with_dictionary;
  return (viterbi_on() ? with_viterbi : 0) + with_dictionary;
}

int LANGPACK::real_compute_word_poset(WORDGRP& word, POLY_REGN& region, const PFSM_FACTORY* factory,
                                      const char* wildcards, WordPoset& slots) const {
  word.hypotheses.clear();
  slots = {};
  PosetSearch search(word, region, wildcards, slots);

  search.file(WordPoset::alphabetic,
              factory ? search.best_letter_string(*factory) : top_alpha_search(word.first_clump(), word.end_clump()));
  const int dictionary_count = factory ? search.file_dictionary_words(*factory) : 0;

  WORD_CH_LIST top_choices = search.top_choices(main_lang_);
  if (!top_choices.empty()) compute_confidence(*top_choices.front());
  search.file_best(WordPoset::top_choice, top_choices);

  if (viterbi_on()) {
    WORD_CH_LIST likely = search.viterbi(main_lang_, {.letter = viterbi_weight});
    search.file_best(WordPoset::viterbi, likely);
  }
  search.file(WordPoset::capitals, top_cap_search(word.first_clump(), word.end_clump()));
  return dictionary_count;
}

// Many Cyrillic and Greek letters look Latin, so such a page has each word read in both scripts. Read only once, a
// quoted "Microsoft" would come out with the page's own M and o.
int LANGPACK::compute_word_poset(WORDGRP& word, POLY_REGN& region, const PFSM_FACTORY* factory, const char* wildcards,
                                 WordPoset& slots) const {
  if (!GlobalInfo::lang_isnt_latin()) {
    const std::uint64_t lattice = factory && !wildcards ? lattice_print(word, region, current_lang_) : 0;
    if (lattice != 0 && lattice == word.read_lattice) {
      refile_readings(word, slots);
      return word.dictionary_count;
    }
    word.read_lattice = lattice;
    return real_compute_word_poset(word, region, factory, wildcards, slots);
  }
  const auto read_in = [&](void (*force)(WORDGRP&), const PFSM_FACTORY* words, bool is_latin_reading) {
    ScriptReadings result;
    force(word);
    result.dictionary_count = real_compute_word_poset(word, region, words, wildcards, result.slots);
    value_word_poset(result.slots, WTREE_TYPES::iterations, word);
    result.readings.splice_back(word.hypotheses);
    order_word_poset(result.readings);
    if (const WORD_CH* best = result.readings.front()) {
      result.letters = static_cast<int>(std::ranges::count_if(best->string(), ChrUIsAlpha));
      const int others = result.letters + (is_latin_reading ? 1 : -1) * best->count_non_latin();
      result.strangers = others / 2;
    }
    return result;
  };
  ScriptReadings foreign = read_in(force_russian_word, factory, false);
  ScriptReadings latin = read_in(force_latin_word, factory ? &dict_mgr.latin_factory() : nullptr, true);

  const LANGUAGES language = GlobalInfo::nonlatin_lang();
  const bool in_doubt = foreign.strangers == latin.strangers && foreign.letters > 0 && latin.letters > 0;
  const bool is_foreign =
      in_doubt ? is_foreign_at_a_tie(*foreign.readings.front(), *latin.readings.front(), word, current_lang_)
               : foreign.is_purer_than(latin);
  ScriptReadings& winner = is_foreign ? foreign : latin;
  word.hypotheses.splice_back(winner.readings);
  if (is_foreign) {
    if (WORD_CH* best = word.hypotheses.front()) best->language = language;
    force_russian_word(word);
  }
  slots = winner.slots;
  return winner.dictionary_count;
}

int LANGPACK::collect_word_poset(WORDGRP& word, WordPoset& slots) {
  slots = {};
  int dictionary_count = 0;
  for (WORD_CH& reading : word.hypotheses) {
    const int second = reading.rank != 1;
    if (reading.from_dictionary()) {
      slots[WordPoset::dictionary + second] = &reading;
      ++dictionary_count;
    }
    if (reading.source == WordSource::VITERBI) slots[WordPoset::viterbi + second] = &reading;
    if (reading.source == WordSource::TOPCHOICE) slots[WordPoset::top_choice + second] = &reading;
    if (reading.source == WordSource::TOPALPHA) slots[WordPoset::alphabetic] = &reading;
    if (reading.source == WordSource::ALLCAPS) slots[WordPoset::capitals] = &reading;
  }
  return dictionary_count;
}

}  // namespace zelk
