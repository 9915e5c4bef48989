// Estimates trigram probabilities. The engine cannot fall back on shorter contexts, so they are mixed in here.

#include "training/viterbi/class_counts.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>

#include "engine/recognition/langpack/class_model.h"
#include "engine/recognition/langpack/probability_tree.h"

namespace zelk::training {
namespace {

using Distribution = std::vector<double>;

constexpr int space_class = 1;
// However often a context was seen, pages hold names and codes that the corpus does not.
constexpr double min_fallback_share = 0.02;

// Witten and Bell: the more different successors a context has had, the likelier is a new one.
Distribution smoothed(std::span<const double> counts, const Distribution& fallback) {
  const double total = std::accumulate(counts.begin(), counts.end(), 0.0);
  const auto kinds = static_cast<double>(std::ranges::count_if(counts, [](double count) { return count > 0; }));
  if (total == 0) return fallback;
  const double fallback_share = std::max(min_fallback_share, kinds / (kinds + total));
  Distribution mixed(counts.size());
  for (std::size_t i = 0; i < mixed.size(); ++i) {
    mixed[i] = (1 - fallback_share) * counts[i] / total + fallback_share * fallback[i];
  }
  return mixed;
}

// Sums over the first class of a table.
std::vector<double> without_first(const std::vector<double>& counts, int size) {
  std::vector<double> sums(counts.size() / size);
  for (std::size_t i = 0; i < counts.size(); ++i) sums[i % sums.size()] += counts[i];
  return sums;
}

std::int16_t stored_score(double probability) {
  const double score = std::log(probability) * lp_per_nat / ClassModel::lp_per_unit;
  return static_cast<std::int16_t>(std::lround(std::max<double>(score, ClassModel::no_data + 1)));
}

void begin_dense_record(DataWriter& file, std::int16_t value, int size) {
  file.write(value);
  file.write(static_cast<std::int8_t>(-size));
}

}  // namespace

void ClassCounts::add_token(std::u16string_view token, double weight) {
  if (token.empty()) return;
  std::vector<VITCHMAP> padded(token.size() + 2, viterbi_mapping(u' '));
  std::ranges::transform(token, padded.begin() + 1, viterbi_mapping);
  for (auto& [classes, size, trigrams, first_characters] : alphabets_) {
    first_characters[padded[1].*classes] += weight;
    for (std::size_t i = 2; i < padded.size(); ++i) {
      trigrams[(padded[i - 2].*classes * size + padded[i - 1].*classes) * size + padded[i].*classes] += weight;
    }
  }
}

void ClassCounts::Alphabet::write(DataWriter& file) const {
  const auto row = [&](const std::vector<double>& table, int index) {
    return std::span(table).subspan(index * size, size);
  };
  const std::vector<double> bigrams = without_first(trigrams, size);
  const Distribution anywhere = smoothed(without_first(bigrams, size), Distribution(size, 1.0 / size));
  const Distribution at_start = smoothed(first_characters, anywhere);
  for (int first = 0; first < size; ++first) {
    begin_dense_record(file, 0, size);
    for (int second = 0; second < size; ++second) {
      begin_dense_record(file, stored_score(first == space_class ? at_start[second] : 1), size);
      for (const double p : smoothed(row(trigrams, first * size + second), smoothed(row(bigrams, second), anywhere))) {
        file.write(stored_score(p));
      }
    }
  }
}

std::vector<std::uint8_t> ClassCounts::model_file() const {
  constexpr std::int32_t sparse_cells = 0;
  constexpr std::int32_t language_blocks = 0;
  std::int32_t rows = 0;
  std::int32_t dense_cells = 0;
  for (const Alphabet& alphabet : alphabets_) {
    rows += alphabet.size * alphabet.size;
    dense_cells += static_cast<std::int32_t>(alphabet.trigrams.size());
  }
  DataWriter file;
  file.write_all(std::array{rows, sparse_cells, dense_cells, language_blocks});
  for (const Alphabet& alphabet : alphabets_) alphabet.write(file);
  return file.bytes();
}

}  // namespace zelk::training
