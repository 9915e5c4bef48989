#include "engine/recognition/langpack/words/apostrophes.h"

#include <algorithm>

#include "engine/model/word/hypothesis.h"
#include "engine/recognition/langpack/words/preference.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

constexpr std::u16string_view apostrophe_marks = u"'’";

// In most faces the mark of ď, ľ and ť stands beside the letter like an apostrophe, and the rest is often a word too.
// But no Czech or Slovak word ends with an apostrophe.
constexpr std::u16string_view with_caron = u"ďľťĽ";
constexpr std::u16string_view without_caron = u"dltL";

bool is_split_spelling(std::u16string_view text, std::u16string_view word) {
  bool is_split = false;
  for (const char16_t letter : word) {
    const auto at = with_caron.find(letter);
    const char16_t read_as = at == with_caron.npos ? letter : without_caron[at];
    if (text.empty() || text.front() != read_as) return false;
    text.remove_prefix(1);
    if (at == with_caron.npos) continue;
    if (text.empty() || !is_one_of(text.front(), apostrophe_marks)) return false;
    text.remove_prefix(1);
    is_split = true;
  }
  return is_split && text.empty();
}

// Which form is printed is for the classifiers to say, not for the words. To these an apostrophe suits any word, but a
// small raised figure none: "44 km²," would be read as "44 km’,".
bool has_worse_form(const WORD_CH& reading, const WORD_CH& meant) {
  constexpr std::u16string_view raised_figures = u"023456789";
  const auto agree = [&](char16_t a, char16_t b) {
    return a == b ||
           (is_one_of(a, apostrophe_marks) && (is_one_of(b, apostrophe_marks) || is_one_of(b, raised_figures)));
  };
  return reading.class_lp < meant.class_lp && reading.string() != meant.string() &&
         std::ranges::equal(reading.string(), meant.string(), agree);
}

// Their accent stands before them like an apostrophe.
constexpr std::u16string_view accented_greek_capitals = u"ΆΈΉΊΌΎΏ";

// Whether the reading makes one letter of an apostrophe and the ink beside it, though the print speaks for the two. An
// "l'" has the shape of a "P" whose bowl is open: "l'Asie" would be read as "PAsie". The lists lack most names, but no
// word has its second letter alone large.
bool joins_apostrophe(const WORD_CH& reading, const WORD_CH& meant) {
  if (reading.class_lp >= meant.class_lp) return false;
  const std::span<const GRPNCH> letters = meant.pairs();
  const auto char_at = [&](std::size_t at) { return letters[at].choice ? letters[at].choice->get_ch() : null_char; };
  const auto has_accent = [](const GRPNCH& pair) {
    return pair.choice && is_one_of(pair.choice->get_ch(), accented_greek_capitals);
  };
  const auto is_joined = [&](const CLUMPGRP& mark) {
    return std::ranges::any_of(reading.pairs(), [&](const GRPNCH& pair) {
      return (pair.group->start == mark.start) != (pair.group->end == mark.end) && !has_accent(pair);
    });
  };
  for (std::size_t at = 1; at + 2 < letters.size(); ++at) {
    const bool precedes_name = ChrUIsUpper(char_at(at + 1)) && ChrUIsLower(char_at(at + 2));
    if (precedes_name && is_one_of(char_at(at), apostrophe_marks) && is_joined(*letters[at].group)) return true;
  }
  return false;
}

}  // namespace

void settle_apostrophes(const WordPoset& slots) {
  for (WORD_CH* meant : slots) {
    if (!meant) continue;
    for (WORD_CH* reading : slots) {
      if (!reading) continue;
      const bool is_split = meant->from_dictionary() && is_split_spelling(reading->string(), meant->string());
      const bool is_joined = !reading->from_dictionary() && joins_apostrophe(*reading, *meant);
      if (is_split || is_joined || has_worse_form(*reading, *meant)) prefer_to_misreading(*meant, *reading);
    }
  }
}

}  // namespace zelk
