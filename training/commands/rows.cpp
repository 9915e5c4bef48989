// zelk-train rows: fits the judge that tells rows of text from entries that wrap.

#include <CLI/CLI.hpp>
#include <fstream>
#include <iostream>
#include <iterator>
#include <memory>
#include <string>
#include <vector>

#include "training/commands/command.h"
#include "training/corpus/parallel.h"
#include "training/corpus/saving.h"
#include "training/rows/fitting.h"

namespace zelk::training {
namespace {

struct RowsOptions {
  std::string source = "src/host/page/tables/cells/row_judge.cpp";
  int tables = 4000;
  int first_seed = 1;
  int tries = 2000;
  int threads = 4;
  bool test = false;
};

// Table i comes from seed first_seed + i and goes into slot i. The vector has its full size before
// the threads start, so they write without a lock, and the order in which they finish does not
// matter. They all call `table` on the same `rows` object at once.
std::vector<RowsSample> drawn_tables(const DrawnRows& rows, int first_seed, const RowsOptions& options) {
  std::vector<RowsSample> samples(options.tables);
  parallel_for(samples.size(), options.threads, [&](std::size_t i) { samples[i] = rows.table(first_seed + i); });
  return samples;
}

void report(const std::vector<RowsSample>& samples, int threads) {
  for (const auto& [kind, share] : rows_found(samples, threads))
    std::cout << "  " << kind << ": " << 100 * share << " %\n";
}

std::string fitted_source(const std::string& path) {
  // A file that cannot be opened reads as empty text here.
  std::ifstream file(path);
  return with_fitted_weights({std::istreambuf_iterator<char>(file), {}});
}

void fit(const RowsOptions& options) {
  const DrawnRows rows;
  // These seeds start right after those used for learning, so the two sets share none: by default
  // 4001 to 8000 here, against 1 to 4000 for the fit.
  const std::vector<RowsSample> others = drawn_tables(rows, options.first_seed + options.tables, options);
  std::cout << "Rows found in tables that are not learnt from:\n";
  report(others, options.threads);
  if (options.test) return;
  fitted_source(options.source);  // throws now rather than after the fit
  // Nothing is returned to this function. The later calls to `report` and `fitted_source` are not
  // handed any weights either, so the fit has to come before both.
  fit_row_judge(drawn_tables(rows, options.first_seed, options), options.tries, options.threads, std::cerr);
  std::cout << "and afterwards:\n";
  // The same samples are measured before and after, so a difference between the two reports is due
  // to the fit.
  report(others, options.threads);
  const std::string fitted = fitted_source(options.source);  // which may have been edited meanwhile
  save_or_throw(options.source, std::vector<std::uint8_t>(fitted.begin(), fitted.end()));
}

const char* const about_rows =
    "Fit the judge that tells rows of text from entries that wrap, and write its weights to its source";
const Command rows_command("rows", about_rows, [](CLI::App& app) {
  // CLI11 writes the parsed values into these fields and runs the callback after this lambda has
  // returned, so the options are shared with the callback to stay alive.
  const auto options = std::make_shared<RowsOptions>();
  app.add_option("--source", options->source, "The file that holds the weights")->check(CLI::ExistingFile);
  app.add_option("--tables", options->tables, "How many to learn from")->check(CLI::PositiveNumber);
  app.add_option("--seed", options->first_seed, "Of the first table");
  app.add_option("--tries", options->tries, "How often to change the weights")->check(CLI::PositiveNumber);
  app.add_option("--threads", options->threads)->check(CLI::PositiveNumber);
  app.add_flag("--test", options->test, "Only measure");
  app.callback([options] { fit(*options); });
});

}  // namespace
}  // namespace zelk::training
