#include "reader/mending/look_alikes/doubts.h"

#include <algorithm>
#include <iterator>
#include <limits>

#include "host/base/threshold.h"
#include "host/language/character_classes.h"
#include "host/language/utf8.h"
#include "host/services/log.h"

namespace zelk::reader {
namespace {

// Below it, the characters stay as recognition read them.
FLOAT_THRESHOLD look_alikes_min_odds{"look_alikes_min_odds", 1};

// What it takes besides to put a figure next to a small letter. The witnesses are asked about each character alone: of
// a "W.11" on a typewriter whose 1 is an l, only one would become a figure, and a "to" a "t0". More than the odds
// above would make a "101" of a "10l" against the witnesses.
FLOAT_THRESHOLD look_alikes_min_odds_of_mixture{"look_alikes_min_odds_of_mixture", 1};

// Behind figures, these letters make no mixture.
constexpr std::u16string_view ordinal_endings[] = {u"st", u"nd", u"rd", u"th", u"er"};

// Each stroke of a "III" and an "Ill" is judged alone, and then some may become an "IlI".
constexpr std::u16string_view mixed_strokes = u"lI";

bool has_mixture(std::u16string_view word) {
  if (word.find(mixed_strokes) != word.npos) return true;
  if (word.ends_with(u'o')) word.remove_suffix(1);  // as in "5o", the Portuguese for "5th"
  const bool is_hexadecimal = word.starts_with(u"0x");
  return !is_hexadecimal && std::ranges::adjacent_find(word, [](char16_t a, char16_t b) {
                              return (ChrUIsDigit(a) && ChrUIsLower(b)) || (ChrUIsLower(a) && ChrUIsDigit(b));
                            }) != word.end();
}

// What was read stays unless another has clear odds.
char16_t likeliest_reading(const Doubt& doubt, bool (*is_allowed)(char16_t)) {
  return std::ranges::max(doubt.kind, {}, [&](char16_t reading) {
    if (!is_allowed(reading)) return -std::numeric_limits<float>::infinity();
    return reading == doubt.kind[doubt.read] ? look_alikes_min_odds.value() : doubt.gain(reading, doubt.by_both);
  });
}

// Each doubt may be judged by itself, but few words mix figures with letters. So all may become figures, or letters.
// The doubts count from `start`, where the word begins.
std::u16string judged_word(const std::u16string& word, std::size_t start, std::span<const Doubt> doubts) {
  std::u16string others = word;
  for (const Doubt& doubt : doubts) others[doubt.index - start] = u' ';
  const bool is_mixed = std::ranges::any_of(others, ChrUIsDigit) && std::ranges::any_of(others, ChrUIsAlpha);
  const auto value_of = [&](const std::u16string& proposed) {
    float value = 0;
    for (const Doubt& doubt : doubts) value += doubt.gain(proposed[doubt.index - start], doubt.by_both);
    return !is_mixed && has_mixture(proposed) ? value - look_alikes_min_odds_of_mixture : value;
  };

  std::u16string best = word;
  float highest = value_of(word) + look_alikes_min_odds;
  const auto consider = [&](const std::u16string& proposed) {
    if (const float value = value_of(proposed); value >= highest) {
      highest = value;
      best = proposed;
    }
  };
  for (const auto is_allowed : {ChrUIsAlNum, ChrUIsDigit, ChrUIsAlpha}) {
    std::u16string proposed = word;
    for (const Doubt& doubt : doubts) proposed[doubt.index - start] = likeliest_reading(doubt, is_allowed);
    consider(proposed);
    if (const std::size_t place = proposed.find(mixed_strokes); place != proposed.npos) {
      for (const std::u16string_view alike : {u"ll", u"II"})
        consider(std::u16string(proposed).replace(place, 2, alike));
    }
    if (is_mixed) break;
  }
  return best;
}

void log_evidence(const std::u16string& read, const std::u16string& best, std::size_t start,
                  std::span<const Doubt> doubts) {
  float by_text = 0;  // what spoke for the word as it was read
  float by_both = 0;
  for (const Doubt& doubt : doubts) {
    by_text -= doubt.gain(best[doubt.index - start], doubt.by_text);
    by_both -= doubt.gain(best[doubt.index - start], doubt.by_both);
  }
  log_message(LogLevel::correction, "\"%s\" -> \"%s\": text %.1f, print %.1f", to_utf8(read).c_str(),
              to_utf8(best).c_str(), by_text, by_both - by_text);
}

}  // namespace

std::u16string judged(std::u16string text, std::span<const Doubt> doubts) {
  for (const Doubt& doubt : doubts) text[doubt.index] = doubt.kind[doubt.read];
  while (!doubts.empty()) {
    const std::u16string_view around = word_around(text, doubts.front().index);
    const std::size_t start = around.data() - text.data();
    const auto next =
        std::ranges::find_if(doubts, [&](const Doubt& doubt) { return doubt.index >= start + around.size(); });
    const std::span<const Doubt> in_word(doubts.begin(), next);
    const std::size_t behind = in_word.back().index + 1 - start;
    const bool is_ordinal = std::ranges::count(ordinal_endings, around.substr(behind)) > 0;
    const std::u16string word(around.substr(0, is_ordinal ? behind : around.npos));
    const std::u16string best = judged_word(word, start, in_word);
    if (best != word) log_evidence(word, best, start, in_word);
    text.replace(start, word.size(), best);
    doubts = {next, doubts.end()};
  }
  return text;
}

std::u16string_view word_around(std::u16string_view text, std::size_t place) {
  const auto is_outside = [](char16_t character) { return !ChrUIsAlNum(character); };
  const auto at = text.begin() + place;
  return {std::find_if(std::reverse_iterator(at), text.rend(), is_outside).base(),
          std::find_if(at, text.end(), is_outside)};
}

}  // namespace zelk::reader
