/*
 * Sets the common ground for the classifiers' reports: which fonts are sampled, and how answers
 * are tallied one by one before the percentage and the commonest mistakes are read.
 */
#include "training/evaluation/evaluation.h"

#include <algorithm>
#include <functional>
#include <utility>
#include <vector>

namespace zelk::training {

SamplerOptions Evaluation::held_out() const {
  return {
      .fonts = font_catalogue(FontSet::held_out), .seed = 2, .severity = severity, .variation = 0, .chopped_share = 0};
}

bool Confusions::add(std::u16string_view truth, std::u16string_view answer) {
  const std::u16string expected = shape_twin(truth);
  const std::u16string given = shape_twin(answer);
  right_.add(expected == given);
  // Only mistakes get an entry, keyed by the merged shapes, so twins share one count.
  if (expected != given) ++mistakes_[to_utf8(expected) + "→" + (given.empty() ? "reject" : to_utf8(given))];
  return expected == given;
}

std::string Confusions::commonest(int count) const {
  std::vector<std::pair<std::string, int>> ranked(mistakes_.begin(), mistakes_.end());
  // Being stable, the sort leaves equal counts in the map's key order, which keeps reports
  // repeatable.
  std::ranges::stable_sort(ranked, std::greater{}, &std::pair<std::string, int>::second);
  ranked.resize(std::min<std::size_t>(count, ranked.size()));
  std::string text;
  for (const auto& [mistake, times] : ranked) {
    text += (text.empty() ? "" : ", ") + mistake + ' ' + std::to_string(times);
  }
  return text;
}

}  // namespace zelk::training
