// zelk-train csel: trains the engine's main shape classifier.

#include <CLI/CLI.hpp>
#include <iostream>
#include <memory>

#include "training/commands/command.h"
#include "training/csel/model_files.h"

namespace zelk::training {
namespace {

// Draws one set of glyph examples, learns one set of prototypes from it, and then builds and
// writes the files of each trained language from these same two results. Only the last step
// depends on the language, so the drawing and learning are done once. CLI11 fills the options
// before the callback calls train.
struct CselTraining {
  std::string folder = "data";
  int glyphs = 700'000;
  int glyphs_per_prototype = 26;
  int threads = 4;
  SamplerOptions sampler;
};

// The engine can ask for no others. Most languages beyond Western Europe get the Portuguese files, and the Cyrillic
// ones the English.
using enum RavlinLanguage;
constexpr RavlinLanguage trained_languages[] = {english, french,    german, spanish,    italian, dutch,
                                                swedish, norwegian, danish, portuguese, finnish, brazilian};

void train(const CselTraining& training) {
  // One pair is asked for per ten glyphs, so the default 700,000 glyphs come with 70,000 pairs.
  // The division is of integers: fewer than ten glyphs give no pairs.
  constexpr int glyphs_per_pair = 10;
  std::cerr << "drawing glyphs\n";
  const auto examples =
      draw_shape_examples(training.sampler, training.glyphs, training.glyphs / glyphs_per_pair, training.threads);
  std::cerr << "learning prototypes\n";
  const auto prototypes = learn_prototypes(examples, training.glyphs_per_prototype, training.threads);
  // Stands outside the loop because it takes no language: one such file serves the whole folder.
  write_normalisation_file(training.folder);
  for (const RavlinLanguage language : trained_languages) {
    write_language_files(training.folder, language, build_language_model(language, examples, prototypes));
  }
}

const Command csel_command("csel", "Train the CSEL prototypes (qv*.bin)", [](CLI::App& app) {
  const auto training = std::make_shared<CselTraining>();
  add_output_folder(app, training->folder);
  app.add_option("--glyphs", training->glyphs, "How many to learn from")->check(CLI::PositiveNumber);
  app.add_option("--glyphs-per-prototype", training->glyphs_per_prototype)->check(CLI::PositiveNumber);
  app.add_option("--threads", training->threads)->check(CLI::PositiveNumber);
  app.add_option("--seed", training->sampler.seed);
  app.callback([=] { train(*training); });
});

}  // namespace
}  // namespace zelk::training
