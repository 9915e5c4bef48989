#include "training/rows/fitting.h"

#include <algorithm>
#include <iterator>
#include <numeric>
#include <ostream>
#include <stdexcept>
#include <string_view>
#include <vector>

#include "host/base/threshold.h"
#include "training/corpus/parallel.h"
#include "training/corpus/random.h"

namespace zelk::training {
namespace {

std::vector<THRESHOLD*> weights_of_judge() {
  std::vector<THRESHOLD*> weights;
  std::ranges::copy_if(THRESHOLD::all(), std::back_inserter(weights), [](const THRESHOLD* weight) {
    return std::string_view(weight->name()).starts_with("rows_for_");
  });
  return weights;
}

double share_found(const RowsSample& sample) {
  const std::vector<RowsInCells> judged = judge_rows(sample.ruled_rows, sample.may_begin_with_headings);
  int found = 0;
  int all = 0;
  for (std::size_t i = 0; i < judged.size(); ++i) {
    std::vector<int> breaks = judged[i].breaks;
    std::ranges::sort(breaks);
    const auto row_at = [&](int baseline) { return std::ranges::lower_bound(breaks, baseline) - breaks.begin(); };
    const std::vector<RowsSample::Row>& rows = sample.rows[i];
    for (std::size_t row = 0; row < rows.size(); ++row) {
      const auto at = row_at(rows[row].first_baseline);
      const bool is_alone = (row == 0 || row_at(rows[row - 1].last_baseline) != at) &&
                            (row + 1 == rows.size() || row_at(rows[row + 1].first_baseline) != at);
      found += is_alone && row_at(rows[row].last_baseline) == at;
      ++all;
    }
  }
  return static_cast<double>(found) / all;
}

std::vector<double> shares_found(std::span<const RowsSample> samples, int threads) {
  std::vector<double> shares(samples.size());
  parallel_for(samples.size(), threads, [&](std::size_t i) { shares[i] = share_found(samples[i]); });
  return shares;
}

}  // namespace

std::map<std::string, double> rows_found(std::span<const RowsSample> samples, int threads) {
  const std::vector<double> shares = shares_found(samples, threads);
  std::map<std::string, double> found;
  std::map<std::string, int> counts;
  for (std::size_t i = 0; i < samples.size(); ++i) {
    found[samples[i].kind] += shares[i];
    ++counts[samples[i].kind];
  }
  for (auto& [kind, share] : found) share /= counts[kind];
  return found;
}

void fit_row_judge(std::span<const RowsSample> samples, int tries, int threads, std::ostream& log) {
  constexpr int most_weights = 3;
  constexpr int steps[] = {1, 2, 4, 8, 16};
  const std::vector<THRESHOLD*> weights = weights_of_judge();
  const auto mean_found = [&](std::span<const RowsSample> some) {
    const std::vector<double> shares = shares_found(some, threads);
    // Unlike std::reduce, it adds in the same order everywhere, so that a fit can be repeated.
    return std::accumulate(shares.begin(), shares.end(), 0.0) / static_cast<double>(shares.size());
  };
  // Most changes do harm, and a few tables show it.
  constexpr double chance = 0.004;
  constexpr double least_gain = 0.0001;  // less may be chance, too
  const std::span few = samples.first((samples.size() + 7) / 8);
  Random random(1);
  double best = mean_found(samples);
  double best_of_few = mean_found(few);
  for (; tries > 0; --tries) {
    std::vector<std::string> saved;
    for (const THRESHOLD* weight : weights) saved.push_back(weight->text());
    for (int count = random.between(1, most_weights); count > 0; --count) {
      THRESHOLD* weight = random.pick(weights);
      int value = 0;
      parse_value(weight->text(), value);
      const int step = random.pick(steps);
      weight->set_from_text(value_text(random.chance(0.5F) ? value + step : value - step));
    }
    const double of_few = mean_found(few);
    const double found = of_few > best_of_few - chance ? mean_found(samples) : 0;
    if (found > best + least_gain) {
      best = found;
      best_of_few = of_few;
      log << tries << " tries left: " << 100 * best << " %" << std::endl;
    } else {
      for (std::size_t i = 0; i < weights.size(); ++i) weights[i]->set_from_text(saved[i]);
    }
  }
}

std::string with_fitted_weights(std::string source) {
  for (const THRESHOLD* weight : weights_of_judge()) {
    const std::string name = '"' + std::string(weight->name()) + "\", ";
    const std::size_t at = source.find(name);
    if (at == source.npos) throw std::runtime_error("the source lacks " + std::string(weight->name()));
    const std::size_t value = at + name.size();
    source.replace(value, source.find('}', value) - value, weight->text());
  }
  return source;
}

}  // namespace zelk::training
