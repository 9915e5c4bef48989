#include "reader/mending/look_alikes/doubtful_word.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "host/base/threshold.h"
#include "host/language/character_classes.h"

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

bool is_figure(const Doubt& doubt, std::size_t reading) { return ChrUIsDigit(doubt.kind->readings[reading]); }

bool has_mixture(std::u16string_view word) {
  if (word.ends_with(u'o')) word.remove_suffix(1);  // as in "5o", the Portuguese for "5th"
  const bool is_hexadecimal = word.starts_with(u"0x");
  return !is_hexadecimal && std::ranges::adjacent_find(word, [](char16_t a, char16_t b) {
                              return (ChrUIsDigit(a) && ChrUIsLower(b)) || (ChrUIsLower(a) && ChrUIsDigit(b));
                            }) != word.end();
}

template <class Test>
std::size_t best_reading(const Doubt& doubt, Test is_allowed) {
  std::size_t best = doubt.read;
  float highest = is_allowed(is_figure(doubt, best)) ? static_cast<float>(look_alikes_min_odds)
                                                     : -std::numeric_limits<float>::infinity();
  for (std::size_t reading = 0; reading < doubt.kind->readings.size(); ++reading) {
    if (reading == doubt.read || doubt.odds[reading] < highest || !is_allowed(is_figure(doubt, reading))) continue;
    best = reading;
    highest = doubt.odds[reading];
  }
  return best;
}

}  // namespace

DoubtfulWord::DoubtfulWord(std::u16string_view text, std::span<const Doubt> doubts) : start_(doubts.front().index) {
  const auto is_in_word = [&](std::size_t at) { return at < text.size() && ChrUIsAlNum(text[at]); };
  std::size_t end = start_ + 1;
  while (is_in_word(start_ - 1)) --start_;  // wraps around before the first character
  while (is_in_word(end)) ++end;
  doubts_ = {doubts.begin(), std::ranges::find_if(doubts, [&](const Doubt& doubt) { return doubt.index >= end; })};
  text_ = text.substr(start_, end - start_);
  const std::size_t behind = doubts_.back().index + 1 - start_;
  if (std::ranges::count(ordinal_endings, std::u16string_view(text_).substr(behind)) > 0) text_.resize(behind);

  std::u16string others = text_;
  for (const Doubt& doubt : doubts_) others[doubt.index - start_] = u' ';
  is_mixed_ = std::ranges::any_of(others, ChrUIsDigit) && std::ranges::any_of(others, ChrUIsAlpha);
}

std::vector<std::size_t> DoubtfulWord::judged() const {
  std::vector<std::size_t> best;
  for (const Doubt& doubt : doubts_) best.push_back(doubt.read);
  float highest = value_of(best) + static_cast<float>(look_alikes_min_odds);
  const auto propose = [&](auto is_allowed) {
    std::vector<std::size_t> readings;
    for (const Doubt& doubt : doubts_) readings.push_back(best_reading(doubt, is_allowed));
    const float value = value_of(readings);
    if (value < highest) return;
    highest = value;
    best = std::move(readings);
  };
  propose([](bool) { return true; });
  if (is_mixed_) return best;
  propose([](bool is_figure) { return is_figure; });
  propose([](bool is_figure) { return !is_figure; });
  return best;
}

std::u16string DoubtfulWord::text_with(std::span<const std::size_t> readings) const {
  std::u16string text = text_;
  for (std::size_t i = 0; i < readings.size(); ++i)
    text[doubts_[i].index - start_] = doubts_[i].kind->readings[readings[i]];
  return text;
}

float DoubtfulWord::value_of(std::span<const std::size_t> readings) const {
  float value = 0;
  for (std::size_t i = 0; i < readings.size(); ++i) value += doubts_[i].odds[readings[i]];
  return !is_mixed_ && has_mixture(text_with(readings)) ? value - static_cast<float>(look_alikes_min_odds_of_mixture)
                                                        : value;
}

}  // namespace zelk::reader
