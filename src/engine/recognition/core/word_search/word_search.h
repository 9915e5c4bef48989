// Finds the best readings of a word that a word machine accepts.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string_view>

#include "engine/model/model_fwd.h"

namespace zelk {

class PFSM_FACTORY;
class POLY_REGN;

// Numbers are accepted in every mode.
struct WordSearchMode {
  bool letter_strings = false;  // instead of dictionary words
  bool top_choices = false;     // of each candidate only the best acceptable choice and its look-alikes
};

// A wildcard step replaces so many candidates by so many characters that the dictionary proposes.
struct WildcardShape {
  std::uint8_t candidates = 0;
  std::uint8_t characters = 0;

  bool operator==(const WildcardShape&) const = default;
};

// The steps that a search may take, once in a word.
class WILDCARDS {
 public:
  // Pairs of numbers, each parted from the next by any one character: "1>0 2>1".
  explicit WILDCARDS(std::string_view text = {});

  bool empty() const { return count_ == 0; }
  std::span<const WildcardShape> shapes() const { return std::span(shapes_).first(count_); }

 private:
  std::array<WildcardShape, 16> shapes_{};
  std::size_t count_ = 0;
};

struct WORD_SEARCH_RESULT {
  int words_found = 0;     // complete paths; some may spell the same
  int clumps_reached = 0;  // by the path that got furthest without a wildcard
};

// Adds the readings of the clumps from `first` up to `end` to the list, best first. `wildcards` may be null.
WORD_SEARCH_RESULT word_search(CLUMP* first, CLUMP* end, int font, const char* wildcards, WordSearchMode mode,
                               POLY_REGN& region, const PFSM_FACTORY& factory, WORD_CH_LIST& readings);
WORD_SEARCH_RESULT word_search_2(CLUMP* first, CLUMP* end, int font, const WILDCARDS& wildcards, WordSearchMode mode,
                                 POLY_REGN& region, const PFSM_FACTORY& factory, WORD_CH_LIST& readings);

}  // namespace zelk
