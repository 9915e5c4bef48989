// Most keys are too rare to be judged by their own samples. So the samples are first summed up in a logistic model
// with a weight for each value of each feature, for each pair of them and for each whole key; the trees are then
// grown to answer as it does.
#pragma once

#include <cstdint>
#include <span>
#include <unordered_map>
#include <vector>

#include "training/langpack/samples.h"

namespace zelk::training {

class SmoothEstimate {
 public:
  // The samples may be of several trees whose keys all have these digits. A greater `stiffness` asks more
  // evidence for what only a combination of features explains.
  SmoothEstimate(std::span<const int> dims, std::span<const Sample> samples, double stiffness = 1);

  double log_odds(const Question& question) const;

 private:
  using Features = std::vector<std::uint32_t>;

  // The weights for all combinations of values of a few features.
  struct Term {
    std::vector<int> features;
    double stiffness;  // how strongly they are drawn to 0
    std::unordered_map<std::uint64_t, std::uint32_t> places{};
    std::vector<double> weights{};

    std::uint64_t combination(const Features& values) const;
  };

  Features features_of(const Question& question) const;
  void choose_terms(std::span<const Features> rows, double stiffness);
  void fit(std::span<const Sample> samples, std::span<const Features> rows);

  std::vector<int> dims_;
  std::vector<Term> terms_;
};

double probability_of(double log_odds);

}  // namespace zelk::training
