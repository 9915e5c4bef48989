/*
 * Spoils one weight of the row judge, fits the weights again on drawn tables and checks that the
 * result improves and can be written into source text. The weights are global, so each measurement
 * uses whatever was set last.
 */
#include <gtest/gtest.h>

#include <sstream>
#include <vector>

#include "host/base/threshold.h"
#include "training/rows/fitting.h"

namespace zelk::training {
namespace {

TEST(RowFitting, MendsASpoiltWeightAndWritesItToTheSource) {
  const DrawnRows drawn;
  std::vector<RowsSample> samples;
  for (int seed = 1; seed <= 240; ++seed) samples.push_back(drawn.table(seed));
  // Each kind of table counts equally, however many samples it has.
  const auto mean_found = [&] {
    double sum = 0;
    const auto found = rows_found(samples, 2);
    for (const auto& [kind, share] : found) sum += share;
    return sum / static_cast<double>(found.size());
  };
  EXPECT_GT(mean_found(), 0.75);

  THRESHOLD& weight = *THRESHOLD::find("rows_for_two_figures").at(0);
  weight.set_from_text("-60");
  const double spoilt = mean_found();
  std::ostringstream log;
  fit_row_judge(samples, 200, 2, log);
  EXPECT_GT(mean_found(), spoilt + 0.02);
  std::string source;
  for (const THRESHOLD* tunable : THRESHOLD::all()) source += '"' + std::string(tunable->name()) + "\", 0}\n";
  EXPECT_NE(with_fitted_weights(source).find("\"rows_for_two_figures\", " + weight.text() + '}'), source.npos);
  // The global weights would otherwise stay changed for later tests in the same process.
  for (THRESHOLD* tunable : THRESHOLD::all()) tunable->reset();
}

}  // namespace
}  // namespace zelk::training
