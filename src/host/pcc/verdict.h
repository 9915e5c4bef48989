// Turns the network's outputs into candidates and scores.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "host/pcc/model.h"
#include "host/pcc/pcc.h"

namespace zelk::pcc {

inline constexpr int never_answered = -1;

// What the page's languages make of a class.
struct ClassAdmission {
  int answered_as = never_answered;  // the class itself, or its base letter
  bool is_guest = false;             // answered as itself where it is clear
  bool must_win = false;             // counts only where it is the likeliest, and else leaves the others as they are
  bool has_twin = false;             // another class of its shape may be answered
};
struct Admission {
  std::vector<ClassAdmission> classes;
  std::vector<std::int16_t> priors;  // added to the classes' logits
  std::vector<int> drawn_signs;      // the classes that are taken for unknown unless they are clear
};

// The "₺" of Turkish, and the like.
std::u16string signs_for_money_of(const LanguageSet& languages);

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
  void add(int answer, double odds);
  // Takes the guest letters of a shape, such as "Ö" and "ö", for themselves if there is hardly a doubt of their mark.
  void answer_clear_guests(int shape, std::span<const std::int16_t> logits, double total);
  // The plausible characters beside the first, the likeliest in front.
  std::vector<int> runners_up(int first) const;

  std::span<const CharacterClass> classes_;
  std::span<const ClassAdmission> admission_;
  std::vector<int> answers_;      // the classes that may be answered and are at all likely, in order
  std::vector<double> of_class_;  // probabilities
  std::vector<double> of_shape_;
};

}  // namespace zelk::pcc
