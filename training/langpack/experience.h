// The lessons of all pages read so far, and the model that follows from them.
#pragma once

#include <map>
#include <vector>

#include "training/langpack/letter_spacing.h"
#include "training/langpack/samples.h"

namespace zelk::training {

// What `langpack` answers.
double model_probability(const Question& question);

class Experience {
 public:
  // `trusts_model`: what the present model answers counts as much as what is seen. So a model that has learnt from many
  // pages does not forget them over the next few.
  explicit Experience(bool trusts_model) : trusts_model_(trusts_model) {}

  void add(const PageLesson& lesson);
  // Makes what is known count less, since the next model will ask other questions.
  void fade();

  // Both replace trees of `langpack`, which must hold a model; a tree that was hardly asked stays as it is. The keys of
  // the word trees are made of the answers of the others, so those trees fit best when they are the last to change.
  void fit_character_trees(int threads) const;
  void fit_word_trees(int threads) const;

 private:
  bool trusts_model_;
  std::map<Question, Tally> tallies_;
  LetterSpacing spacing_;
  std::vector<int> signs_of_dirt_;  // by class: how much oftener dirt is read as such than it is printed alone
};

}  // namespace zelk::training
