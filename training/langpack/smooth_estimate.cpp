/*
 * Fits a logistic regression to tallied samples and then answers any question with the sum of its
 * weights. The constructor turns the samples into rows of features, picks the combinations that
 * get weights, and fits them with Newton sweeps, one term after the other. Each term maps a packed
 * combination to a place in its weights; the sweeps use the places, later questions the map. Both
 * go through the same coding of features.
 */
#include "training/langpack/smooth_estimate.h"

#include <algorithm>
#include <cmath>

namespace zelk::training {
namespace {

// Positions in a row of features. The digits of the key follow from first_digit on, so that name
// must stay last.
enum Feature { whole_key, tree, table, table2, first_digit };

constexpr double single_stiffness = 0.3;
constexpr double pair_stiffness = 3;
constexpr double key_stiffness = 3;
constexpr int sweeps = 24;
constexpr double longest_step = 1;

// One Newton step for all weights of a term; they do not interact, as each sample has just one of them.
void improve(std::vector<double>& weights, double stiffness, std::span<const std::uint32_t> places,
             std::span<const Sample> samples, std::vector<double>& odds) {
  std::vector<double> slope(weights.size());
  std::vector<double> curvature(weights.size());
  for (std::size_t i = 0; i < samples.size(); ++i) {
    // The odds are e to the sum of a sample's weights, so odds of 3 give 0.75.
    const double p = odds[i] / (1 + odds[i]);
    slope[places[i]] += samples[i].tally.right - samples[i].tally.asked * p;
    curvature[places[i]] += samples[i].tally.asked * p * (1 - p);
  }
  std::vector<double> factors(weights.size());
  for (std::size_t j = 0; j < weights.size(); ++j) {
    // The pull towards 0 enters both the slope and the divisor, which keeps the divisor above 0
    // even where the curvature vanishes. A weight of 0 with 9 right of 10 at p = 0.5 has slope 4
    // and curvature 2.5; with stiffness 0.3 the step would be 1.43 and is cut to 1.
    const double step =
        std::clamp((slope[j] - stiffness * weights[j]) / (curvature[j] + stiffness), -longest_step, longest_step);
    weights[j] += step;
    factors[j] = std::exp(step);
  }
  // Adding to a weight multiplies the odds. The next term thus sees what this one has explained,
  // without summing all weights again.
  for (std::size_t i = 0; i < samples.size(); ++i) odds[i] *= factors[places[i]];
}

}  // namespace

double probability_of(double log_odds) { return 1 / (1 + std::exp(-log_odds)); }

std::uint64_t SmoothEstimate::Term::combination(const Features& values) const {
  std::uint64_t code = 0;
  // A feature takes 32 bits, so a term can hold two at most. With no features the code is 0 for
  // all rows, which makes that term the constant.
  for (const int feature : features) code = code << 32 | values[feature];
  return code;
}

SmoothEstimate::SmoothEstimate(std::span<const int> dims, std::span<const Sample> samples, double stiffness)
    : dims_(dims.begin(), dims.end()) {
  std::vector<Features> rows;
  for (const Sample& sample : samples) rows.push_back(features_of(sample.question));
  choose_terms(rows, stiffness);
  fit(samples, rows);
}

SmoothEstimate::Features SmoothEstimate::features_of(const Question& question) const {
  Features values(first_digit + dims_.size());
  values[whole_key] = question.key;
  values[tree] = question.tree.number;
  values[table] = question.table;
  values[table2] = question.table2;
  int rest = question.key;
  // The last digit varies fastest. With dims {3, 4}, key 7 gives 7 % 4 = 3 and then 1, so the
  // digits are 1 and 3.
  for (std::size_t i = dims_.size(); i-- > 0; rest /= dims_[i]) values[first_digit + i] = rest % dims_[i];
  return values;
}

// The general terms come first, so that the particular ones explain only what is left.
void SmoothEstimate::choose_terms(std::span<const Features> rows, double stiffness) {
  std::vector<int> varying;
  for (int feature = tree; feature < first_digit + std::ssize(dims_); ++feature) {
    // A feature that is the same in all rows would only repeat the constant term.
    if (std::ranges::any_of(rows, [&](const Features& row) { return row[feature] != rows.front()[feature]; })) {
      varying.push_back(feature);
    }
  }

  terms_.push_back({{}, single_stiffness});
  for (const int feature : varying) terms_.push_back({{feature}, single_stiffness});
  for (const int first : varying) {
    for (const int second : varying) {
      if (first < second) terms_.push_back({{first, second}, stiffness * pair_stiffness});
    }
  }
  terms_.push_back({{whole_key}, stiffness * key_stiffness});
  if (std::ranges::count(varying, table) > 0) terms_.push_back({{whole_key, table}, stiffness * key_stiffness});
}

void SmoothEstimate::fit(std::span<const Sample> samples, std::span<const Features> rows) {
  std::vector<std::vector<std::uint32_t>> places;
  for (Term& term : terms_) {
    std::vector<std::uint32_t>& own = places.emplace_back();
    for (const Features& row : rows) {
      // The size is taken before the insertion, so a new combination gets the next free place and
      // a known one keeps its own.
      own.push_back(term.places.try_emplace(term.combination(row), term.places.size()).first->second);
    }
    term.weights.resize(term.places.size());
  }

  std::vector<double> odds(samples.size(), 1);
  for (const bool singles_only : {true, false}) {
    for (int sweep = 0; sweep < sweeps; ++sweep) {
      for (std::size_t i = 0; i < terms_.size(); ++i) {
        // Stopping here relies on choose_terms having put the single features first.
        if (singles_only && terms_[i].stiffness != single_stiffness) break;
        improve(terms_[i].weights, terms_[i].stiffness, places[i], samples, odds);
      }
    }
  }
}

double SmoothEstimate::log_odds(const Question& question) const {
  const Features values = features_of(question);
  double sum = 0;
  for (const Term& term : terms_) {
    // A combination that never came up adds 0, so a rare key falls back on the more general terms.
    if (const auto place = term.places.find(term.combination(values)); place != term.places.end()) {
      sum += term.weights[place->second];
    }
  }
  return sum;
}

}  // namespace zelk::training
