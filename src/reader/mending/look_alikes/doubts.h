// Characters that many typefaces print alike, so that only the text around them and small measures tell them apart.
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <span>
#include <string>
#include <string_view>

#include "host/language/is_one_of.h"

namespace zelk::reader {

// The readings of each kind. What is known of them stands in their order.
inline constexpr std::u16string_view strokes = u"Il1";
inline constexpr std::u16string_view rings = u"O0o";  // the old-style zero is as low as an "o"
inline constexpr std::u16string_view all_readings = u"Il1O0o";
inline constexpr std::size_t reading_count = 3;  // of a kind

// The kind of a character; empty if it resembles no other.
constexpr std::u16string_view look_alikes_of(char16_t character) {
  return is_one_of(character, strokes) ? strokes : is_one_of(character, rings) ? rings : std::u16string_view();
}

// The logarithm of how likely each reading is, beside the likeliest, which has 0.
using Likelihoods = std::array<float, reading_count>;

constexpr std::size_t likeliest(const Likelihoods& likelihoods) {
  return std::ranges::max_element(likelihoods) - likelihoods.begin();
}

// Of that reading against the likeliest other.
constexpr float odds_of(std::size_t reading, const Likelihoods& likelihoods) {
  const float others[] = {likelihoods[(reading + 1) % reading_count], likelihoods[(reading + 2) % reading_count]};
  return likelihoods[reading] - std::ranges::max(others);
}

// A character that resembles others.
struct Doubt {
  std::size_t index = 0;  // in the text
  std::u16string_view kind;
  std::size_t read = 0;  // which of its readings recognition has chosen
  Likelihoods by_text{};
  Likelihoods by_both{};  // what the text and the print say together

  // What a witness says for a reading against the one that was read.
  constexpr float gain(char16_t reading, const Likelihoods& witness) const {
    return witness.at(kind.find(reading)) - witness[read];
  }
};

// The text with a reading for each doubt, where those of a word are judged together. What recognition read stays unless
// the odds are clear.
std::u16string judged(std::u16string text, std::span<const Doubt> doubts);

// The letters and figures around that place.
std::u16string_view word_around(std::u16string_view text, std::size_t place);

}  // namespace zelk::reader
