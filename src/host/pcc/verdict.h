// Turns the network's outputs into candidates and scores.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "host/pcc/model.h"
#include "host/pcc/pcc.h"

namespace zelk::pcc {

// For each class, the class that is answered in its place: itself, its base letter, or `never_answered`.
using Admission = std::vector<int>;
inline constexpr int never_answered = -1;

// No languages admit everything.
Admission admit(std::span<const CharacterClass> classes, const LanguageSet& languages);

class Verdict {
 public:
  // The model must outlive the verdict.
  Verdict(const Model& model, const Admission& admission, const Features& features);

  PccAnswer best() const;
  PccAnswer rating_of(char16_t code) const;

 private:
  int likeliest_of_shape(int shape) const;
  bool has_twin(int index) const;
  // The plausible characters beside the first, the likeliest in front.
  std::vector<int> runners_up(int first) const;

  std::span<const CharacterClass> classes_;
  std::vector<double> of_class_;  // probabilities
  std::vector<double> of_shape_;
};

}  // namespace zelk::pcc
