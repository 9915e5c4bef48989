// Turns the network's outputs into candidates and scores.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "host/pcc/model.h"
#include "host/pcc/pcc.h"

namespace zelk::pcc {

inline constexpr int never_answered = -1;

// What the page's languages make of a class.
struct ClassAdmission {
  int answered_as = never_answered;  // the class itself, or its base letter
  int prior = 0;                     // added to its logit
  bool has_twin = false;             // another class of its shape may be answered
};
using Admission = std::vector<ClassAdmission>;

// No languages admit everything.
Admission admit(std::span<const CharacterClass> classes, const LanguageSet& languages);

class Verdict {
 public:
  // The model and the admission must outlive the verdict.
  Verdict(const Model& model, const Admission& admission, const Network::PixelSums& pixel_sums,
          const GeometryFeatures& geometry);

  PccAnswer best() const;
  PccAnswer rating_of(char16_t code) const;

 private:
  int likeliest_of_shape(int shape) const;
  // The plausible characters beside the first, the likeliest in front.
  std::vector<int> runners_up(int first) const;

  std::span<const CharacterClass> classes_;
  std::span<const ClassAdmission> admission_;
  std::vector<double> of_class_;  // probabilities
  std::vector<double> of_shape_;
};

}  // namespace zelk::pcc
