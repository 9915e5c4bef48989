// Characters that many typefaces print alike, so that only the text around them and small measures tell them apart.
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <string_view>

namespace zelk::reader {

inline constexpr std::size_t most_readings = 3;

struct LookAlikes {
  std::u16string_view readings;

  constexpr std::size_t index_of(char16_t reading) const { return readings.find(reading); }
  bool operator==(const LookAlikes&) const = default;
};

inline constexpr LookAlikes strokes{u"Il1"};
inline constexpr LookAlikes rings{u"O0o"};  // the old-style zero is as low as an "o"
inline constexpr std::array all_look_alikes{strokes, rings};

// Null for a character that resembles no other.
constexpr const LookAlikes* look_alikes_of(char16_t character) {
  for (const LookAlikes& kind : all_look_alikes)
    if (kind.index_of(character) != kind.readings.npos) return &kind;
  return nullptr;
}

// For each reading of a kind, in the kind's order: the logarithm of how likely it is, beside the likeliest, which has
// 0.
using Likelihoods = std::array<float, most_readings>;

constexpr std::size_t likeliest(const Likelihoods& likelihoods) {
  return std::ranges::max_element(likelihoods) - likelihoods.begin();
}

}  // namespace zelk::reader
