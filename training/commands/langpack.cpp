// zelk-train langpack: trains the language model on the engine's own readings of generated pages.

#include <CLI/CLI.hpp>
#include <memory>

#include "training/commands/command.h"
#include "training/langpack/trainer.h"

namespace zelk::training {
namespace {

// Lets CLI11 fill the settings and hands them to train_langpack in the callback; a setting that is
// not given keeps the initial value from LangpackTraining.
const Command langpack_command("langpack", "Train the language model (lpdata.bin)", [](CLI::App& app) {
  const auto options = std::make_shared<LangpackTraining>();
  app.add_option("--data", options->folder, "The folder of the other data files, and of the result")
      ->check(CLI::ExistingDirectory);
  // Zero rounds are accepted here, while the numbers of pages and workers below must be above
  // zero.
  app.add_option("--rounds", options->rounds)->check(CLI::NonNegativeNumber);
  app.add_option("--pages", options->pages, "How many the largest round reads")->check(CLI::PositiveNumber);
  app.add_option("--test-pages", options->test_pages, "How many each model is measured on")->check(CLI::PositiveNumber);
  app.add_option("--workers", options->workers)->check(CLI::PositiveNumber);
  // Without this flag the model already in the folder is not the starting point.
  app.add_flag("--resume", options->resume, "Start from the folder's model instead of the seed model");
  app.callback([=] { train_langpack(*options); });
});

}  // namespace
}  // namespace zelk::training
