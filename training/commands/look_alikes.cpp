// zelk-train look-alikes-text: learns which of several look-alikes belongs where in a text.

#include <CLI/CLI.hpp>
#include <iostream>
#include <memory>

#include "host/language/utf8.h"
#include "reader/mending/look_alikes/text_witness.h"
#include "training/commands/command.h"
#include "training/corpus/saving.h"
#include "training/look_alikes/text_trainer.h"

namespace zelk::training {
namespace {

struct TextWitnessOptions {
  std::string folder = "data";
  TextTraining training;
  int shown = 0;
};

void show_passages(int count) {
  const PracticeText source;
  Random random(1);
  for (; count > 0; --count) std::cout << to_utf8(source.passage(random, TextShare::all)) << '\n';
}

const Command text_witness_command("look-alikes-text",
                                   "Train the judge of look-alikes by the text around them (look-alikes-text.bin)",
                                   [](CLI::App& app) {
                                     const auto options = std::make_shared<TextWitnessOptions>();
                                     add_output_folder(app, options->folder);
                                     app.add_option("--rounds", options->training.rounds);
                                     app.add_option("--threads", options->training.learners);
                                     app.add_option("--show", options->shown,
                                                    "Only print so many passages of the text to learn from");
                                     app.callback([options] {
                                       if (options->shown > 0) return show_passages(options->shown);
                                       options->training.progress = [&](int round, float loss) {
                                         if (round % 20 == 0)
                                           std::cerr << "round " << round << " of " << options->training.rounds << ": "
                                                     << loss << '\n';
                                       };
                                       save_in(options->folder, reader::text_witness_file,
                                               train_text_witness(PracticeText(options->folder), options->training));
                                     });
                                   });

}  // namespace
}  // namespace zelk::training
