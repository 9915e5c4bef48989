// zelk-train look-alike-samples: characters that look alike, as the engine reads them on pages with known text.

#include <CLI/CLI.hpp>
#include <memory>

#include "training/commands/command.h"
#include "training/corpus/image.h"
#include "training/langpack/sampling.h"
#include "training/look_alikes/sampler.h"

namespace zelk::training {
namespace {

// Makes a practice sheet for each seed, saves its picture if a folder for pictures is given, and
// turns the look-alikes noted on it into lines of the sample file. write_samples is in control: it
// calls the function passed to it with a seed and gets that sheet's text back.
struct SamplesOptions {
  Sampling sampling;
  std::string pictures;
  bool held_out = false;
};

void write_look_alikes(const SamplesOptions& options) {
  // Built once for the whole run, since the choice between held-out and other families is the same
  // for all sheets. The function below only refers to it.
  const PracticeSheets sheets(options.held_out);
  write_samples(options.sampling, [&](std::uint64_t seed) {
    const PracticeSheet sheet = sheets.sheet(seed);
    // The name consists of the seed alone, so runs with overlapping seeds need separate folders to
    // keep both sets of pictures.
    if (!options.pictures.empty())
      write_pgm(sheet.page.printed.grey, options.pictures + "/" + std::to_string(seed) + ".pgm");
    std::string lines;
    // The lines are joined with nothing in between, so any line end has to come from as_line. A
    // sheet without samples gives an empty string.
    for (const LookAlikeSample& sample : samples_of(sheet, seed)) lines += as_line(sample);
    return lines;
  });
}

const Command look_alike_samples(
    "look-alike-samples", "Read practice sheets, and note what each character that has look-alikes is",
    [](CLI::App& app) {
      const auto options = std::make_shared<SamplesOptions>();
      app.add_option("file", options->sampling.path, "Where to write them")->required();
      app.add_option("--data", options->sampling.data, "The folder of the data files")->check(CLI::ExistingDirectory);
      app.add_option("--pictures", options->pictures, "A folder for the pages as printed")
          ->check(CLI::ExistingDirectory);
      app.add_option("--pages", options->sampling.pages)->check(CLI::PositiveNumber);
      app.add_option("--seed", options->sampling.first_seed, "Of the first page");
      app.add_option("--workers", options->sampling.workers)->check(CLI::PositiveNumber);
      app.add_flag("--held-out", options->held_out, "Use the held-out families");
      app.callback([options] { write_look_alikes(*options); });
    });

}  // namespace
}  // namespace zelk::training
