// zelk-train column-samples and columns: learn whether neighbouring columns are read by rows.

#include <CLI/CLI.hpp>
#include <algorithm>
#include <iostream>
#include <iterator>
#include <memory>

#include "host/page/tables/columns/column_judge.h"
#include "training/columns/sampler.h"
#include "training/columns/trainer.h"
#include "training/commands/command.h"
#include "training/corpus/saving.h"
#include "training/langpack/sampling.h"

namespace zelk::training {
namespace {

// Two commands form the two ends of one process: column-samples makes pages from seeds and writes
// what was noted of them as text, and columns reads such files back, joins them, and trains or
// tests the judge. In both, CLI11 fills a shared options struct while parsing, and the callback
// then passes it to the function that does the work.
struct ColumnSamplesOptions {
  Sampling sampling{.path = {}, .data = {}, .pages = 5000};
  std::string pictures;
};

void write_columns(const ColumnSamplesOptions& options) {
  const PracticeColumns columns;
  // The seed goes into the sample and also names the picture, so that a sample can be matched to
  // its page.
  write_samples(options.sampling, [&](std::uint64_t seed) {
    const ColumnsPage page = columns.page(seed);
    if (!options.pictures.empty()) write_pgm(page.printed.grey, options.pictures + "/" + std::to_string(seed) + ".pgm");
    return as_text(sample_of(page, seed));
  });
}

const char* const about_samples = "Read pages of tables, lists and texts side by side, and note how they were printed";
const Command column_samples("column-samples", about_samples, [](CLI::App& app) {
  const auto options = std::make_shared<ColumnSamplesOptions>();
  app.add_option("file", options->sampling.path, "Where to write them")->required();
  app.add_option("--data", options->sampling.data, "The folder of the data files")->check(CLI::ExistingDirectory);
  app.add_option("--pictures", options->pictures, "A folder for the pages as printed")->check(CLI::ExistingDirectory);
  app.add_option("--pages", options->sampling.pages)->check(CLI::PositiveNumber);
  app.add_option("--seed", options->sampling.first_seed, "Of the first page");
  app.add_option("--workers", options->sampling.workers)->check(CLI::PositiveNumber);
  app.callback([options] { write_columns(*options); });
});

struct ColumnJudgeOptions {
  std::string folder = "data";
  std::vector<std::string> samples;
  // Of these five, only rounds and leaves can be changed from the command line.
  BoostingPlan plan{.rounds = 900, .leaves = 12, .learning_rate = 0.06F, .smallest_leaf = 3, .caution = 2};
  bool test = false;
};

// Prints the kinds read by columns first, then those read by rows. Each block ends with the plain
// mean of its shares, so a kind with few pairs weighs as much as one with many: 90 % of 10 and 100
// % of 1000 average 95 %.
void report(const std::vector<ColumnsReport>& reports) {
  for (const bool by_rows : {false, true}) {
    double right = 0;
    int kinds = 0;
    for (const ColumnsReport& part : reports) {
      if (part.by_rows != by_rows) continue;
      // 100.0 makes this a division of doubles: 3 misjudged of 40 give 100 - 7.5 = 92.5.
      const double share = 100 - 100.0 * part.misjudged / part.pairs;
      std::cout << "  " << part.part << ": " << share << " % of " << part.pairs << '\n';
      right += share;
      ++kinds;
    }
    // With no kind in this block, max turns the divisor 0 into 1, and the mean is printed as 0.
    std::cout << (by_rows ? "rows" : "columns") << ": " << right / std::max(kinds, 1) << " % on average\n";
  }
}

void learn_columns(const ColumnJudgeOptions& options) {
  std::vector<ColumnsSample> samples;
  for (const std::string& path : options.samples)
    std::ranges::move(read_columns_samples(path), std::back_inserter(samples));
  // A test returns here, before save_in, so the judge's file in the folder stays as it was.
  if (options.test) return report(test_column_judge(samples, options.plan));
  save_in(options.folder, ColumnJudge::file_name, train_column_judge(samples, options.plan));
}

const char* const about_judge = "Train the judge that tells rows from columns (columns.bin)";
const Command columns_command("columns", about_judge, [](CLI::App& app) {
  const auto options = std::make_shared<ColumnJudgeOptions>();
  add_output_folder(app, options->folder);
  app.add_option("samples", options->samples, "What `column-samples` wrote")->required();
  app.add_option("--rounds", options->plan.rounds);
  app.add_option("--leaves", options->plan.leaves);
  app.add_flag("--test", options->test, "Only count the errors on kinds of tables and lists that were not learnt from");
  app.callback([options] { learn_columns(*options); });
});

}  // namespace
}  // namespace zelk::training
