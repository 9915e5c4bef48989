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

// What it takes besides to put a figure among letters or a letter among figures. The witnesses are asked about each
// character alone: of a "W.11" on a typewriter whose 1 is an l, only one became a figure, and a "to" became "t0".
FLOAT_THRESHOLD look_alikes_min_odds_of_mixture{"look_alikes_min_odds_of_mixture", 1.5};

// Behind figures, these letters make no mixture.
constexpr std::u16string_view ordinal_endings[] = {u"st", u"nd", u"rd", u"th", u"er"};

bool is_figure(const Doubt& doubt, std::size_t reading) { return ChrUIsDigit(doubt.kind->readings[reading]); }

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

DoubtfulWord::DoubtfulWord(std::u16string_view text, std::span<const Doubt> doubts) {
  const auto is_in_word = [&](std::size_t at) { return at < text.size() && ChrUIsAlNum(text[at]); };
  std::size_t start = doubts.front().index;
  std::size_t end = start + 1;
  while (is_in_word(start - 1)) --start;  // wraps around before the first character
  while (is_in_word(end)) ++end;
  doubts_ = {doubts.begin(), std::ranges::find_if(doubts, [&](const Doubt& doubt) { return doubt.index >= end; })};
  for (std::size_t at = start; at < end; ++at) {
    if (std::ranges::find(doubts_, at, &Doubt::index) != doubts_.end()) continue;
    (ChrUIsDigit(text[at]) ? has_figure_ : has_letter_) = true;
  }
  const std::size_t behind = doubts_.back().index + 1;
  if (std::ranges::count(ordinal_endings, text.substr(behind, end - behind)) > 0) has_letter_ = has_figure_;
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
  if (has_figure_ && has_letter_) return best;
  propose([](bool is_figure) { return is_figure; });
  propose([](bool is_figure) { return !is_figure; });
  return best;
}

float DoubtfulWord::value_of(std::span<const std::size_t> readings) const {
  float value = 0;
  bool has_figure = has_figure_;
  bool has_letter = has_letter_;
  for (std::size_t i = 0; i < readings.size(); ++i) {
    value += doubts_[i].odds[readings[i]];
    (is_figure(doubts_[i], readings[i]) ? has_figure : has_letter) = true;
  }
  return has_figure && has_letter ? value - static_cast<float>(look_alikes_min_odds_of_mixture) : value;
}

}  // namespace zelk::reader
