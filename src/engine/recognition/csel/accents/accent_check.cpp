/*
 * Settles the accents of a list of answers after the letters have been classified. An accented
 * letter is reduced to its base and composed again with the accent that the pixels show, and is
 * dropped if that only repeats another answer. Punctuation may instead bring in a further answer,
 * the accent mark that it resembles. The marks offered for punctuation are kept between calls and
 * must be set beforehand, while those for a letter are worked out each time from the language
 * passed in.
 */
#include "engine/recognition/csel/accents/accent_check.h"

#include <algorithm>
#include <utility>

#include "engine/model/characters/character_tables.h"
#include "engine/recognition/csel/accents/accent_decision.h"

namespace zelk::csel {
namespace {

constexpr std::pair<Accent, Ravlin> accent_codes[] = {
    {Accent::acute, Ravlin::acute},    {Accent::grave, Ravlin::grave},
    {Accent::circumflex, ravlin('^')}, {Accent::diaeresis, Ravlin::diaeresis},
    {Accent::ring, Ravlin::ring},      {Accent::tilde, ravlin('~')},
    {Accent::dot, ravlin('.')},        {Accent::macron, Ravlin::macron}};

// Ring and tilde are missing, so without a language neither is ever a candidate.
constexpr Accents accents_of_any_language{Accent::acute, Accent::grave, Accent::circumflex, Accent::diaeresis,
                                          Accent::dot};

Accents accent_with_code(Ravlin code) {
  for (const auto& [accent, its_code] : accent_codes) {
    if (its_code == code) return accent;
  }
  return {};
}

// `Ravlin::null` unless there is exactly one accent.
Ravlin code_of(Accents accents) {
  for (const auto& [accent, code] : accent_codes) {
    if (accents == accent) return code;
  }
  return Ravlin::null;
}

// If this yields a single accent, `cs_detect_accent` returns it without looking at the pixels.
Accents cs_letter_accents(Ravlin letter, RavlinLanguage language) {
  if (language == RavlinLanguage::none) return accents_of_any_language;
  Accents accents;
  for (const Ravlin member : _xambiginlang(letter, language, CharacterSet::all)) {
    accents |= member == 'i' || member == 'j' ? Accent::dot : accent_with_code(_xaccent(member).accent);
  }
  return accents;
}

// Returns false when the entry has become a repeat of another.
bool cs_apply_accent(AnswerList& answers, std::size_t index, Accents detected) {
  const Ravlin base = _xaccent(answers[index].code).base;
  const Ravlin composed = x_makeaccent(base, code_of(detected));
  // The bare base stands in where no accent was found or the two do not compose.
  answers[index].code = composed == Ravlin::null ? base : composed;
  // The count includes this entry, so 1 means no other. If an accented e loses its accent beside a
  // plain e, the count is 2 and the entry goes.
  return answers[index].code != base || std::ranges::count(answers, base, &Answer::code) == 1;
}

void cs_add_accent_entry(AnswerList& answers, Accents detected) {
  const Ravlin code = code_of(detected);
  if (code == Ravlin::null || answers.size() >= max_answers - 1) return;
  if (code == '.' && std::ranges::count(answers, code, &Answer::code) > 0) return;
  // A closing `join` has to stay last, so the new entry goes in front of it.
  const auto place = answers.back().code == Ravlin::join ? answers.end() - 1 : answers.end();
  answers.insert(place, {code, answers.back().rating, true});
}

}  // namespace

void AccentCheck::cs_set_language_accents(RavlinLanguage language) {
  if (language == RavlinLanguage::none) {
    standalone_ = accents_of_any_language;
    return;
  }
  standalone_ = Accent::dot;
  for (const Ravlin code : _xaccentinlang(language)) standalone_ |= accent_with_code(code);
}

void AccentCheck::cs_verify_accents(const segment_struct& segment, AnswerList& answers, RavlinLanguage language) const {
  // Emptied at the first punctuation mark. An empty set comes back from `cs_detect_accent` as it
  // is and adds nothing, so entries inserted during the loop cannot breed more.
  Accents standalone = cs_language_accents();
  for (std::size_t index = 0; index < answers.size();) {
    const Ravlin code = answers[index].code;
    const CharTypes types = _Xtype(code);
    bool keep = true;
    if (types.has_any(letter_types)) {
      if (code == 'i' || x_ishighaccent(_xaccent(code).accent, language)) {
        keep = cs_apply_accent(answers, index,
                               cs_detect_accent(segment, cs_letter_accents(code, language), MarkPlace::above_letter));
      }
    } else if (types.has(CharType::punctuation)) {
      // Only the first mark is looked at.
      cs_add_accent_entry(answers, cs_detect_accent(segment, std::exchange(standalone, {}), MarkPlace::standalone));
    }
    if (keep) {
      ++index;
    } else {
      // The next answer moves into this place, so the index stays.
      answers.erase(answers.begin() + index);
    }
  }
}

}  // namespace zelk::csel
