// The characters of a word that resemble others, judged together.
#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "reader/mending/look_alikes/kinds.h"

namespace zelk::reader {

struct Doubt {
  std::size_t index = 0;  // in the text
  const LookAlikes* kind = nullptr;
  std::size_t read = 0;  // which of the kind's readings recognition has chosen
  Likelihoods by_text{};
  Likelihoods by_print{};
  Likelihoods odds{};  // of each reading against the one that was read: what both witnesses say together
};

class DoubtfulWord {
 public:
  // Takes the doubts that stand in one word with the first; those after them belong to the next words.
  DoubtfulWord(std::u16string_view text, std::span<const Doubt> doubts);

  // A reading for each doubt. What recognition read stays unless the odds are clear.
  std::vector<std::size_t> judged() const;

  const std::u16string& text() const { return text_; }
  std::u16string text_with(std::span<const std::size_t> readings) const;

 private:
  float value_of(std::span<const std::size_t> readings) const;

  std::span<const Doubt> doubts_;
  std::u16string text_;
  std::size_t start_;      // of the word, where the doubts count from
  bool is_mixed_ = false;  // whatever the doubtful characters are
};

}  // namespace zelk::reader
