// The batch's words as the votes on their weight see them: with their neighbours, and with the fonts that differ only
// in weight taken as one.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "engine/style/letters/word_table.h"
#include "engine/style/weight/bold_pass_state.h"
#include "engine/style/weight/histogram_splits.h"

namespace zelk::style {

// The words of a family: of one typeface and size, in any weight.
struct FamilyWords {
  using Stems = std::array<int, 64>;
  Stems regular_stems{};
  Stems bold_stems{};
  PercentHistogram regular_inks{};
  int doubted = 0;  // bold words that are to be checked
  int total = 0;

  int regular_stem() const { return first_maximum(regular_stems); }
};

struct WordContext {
  explicit WordContext(BoldPassState& pass_state);

  BoldPassState& state;
  const Words words;
  std::vector<int> family_of_group;  // a family has the number of one of its groups
  std::vector<FamilyWords> families;

  int count() const { return static_cast<int>(words.size()); }
  int family_of(const GalleyWord& word) const { return family_of_group[word.group]; }
  int family_height(const GalleyWord& word) const { return state.analysis.group(family_of(word)).tall_height; }
  bool is_in_table(const GalleyWord& word) const;
  int index_of(const GalleyWord& word) const { return static_cast<int>(&word - words.data()); }
  Words line_around(int index) const;

  // Whether `test(nearer, further)` holds for the two words that follow the first word of a line, or precede the last;
  // or `test_inside(before, after)` for the neighbours of any other.
  template <class Test, class InsideTest>
  bool surroundings_are(int index, Test test, InsideTest test_inside) const {
    const GalleyWord& word = words[index];
    if (word.starts_line() && index + 2 < count() && test(words[index + 1], words[index + 2])) return true;
    if (word.ends_line() && index >= 2 && test(words[index - 1], words[index - 2])) return true;
    return !word.starts_line() && !word.ends_line() && index + 1 < count() &&
           test_inside(words[index - 1], words[index + 1]);
  }
  template <class Test>
  bool surroundings_are(int index, Test test) const {
    return surroundings_are(index, test, test);
  }

  // The two words of its line that a word's ink is compared with, passing over one whose ink is unknown. Nothing in a
  // line of fewer than three words.
  struct References {
    const GalleyWord& first;
    const GalleyWord& second;
  };
  std::optional<References> references_of(int index) const;
  // The other word of a line of two.
  const GalleyWord* partner_of(int index) const;

  // A single letter, with a line of its own, more than twice as high as the letter that follows.
  bool is_drop_capital(int index) const;
};

// The mean of the values that are not 0.
class KnownMean {
 public:
  void add(int value) {
    sum_ += value;
    count_ += value != 0;
  }
  int value() const { return count_ == 0 ? 0 : sum_ / count_; }

 private:
  int sum_ = 0;
  int count_ = 0;
};

}  // namespace zelk::style
