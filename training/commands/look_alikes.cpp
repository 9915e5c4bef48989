// zelk-train look-alikes-text and look-alikes-print: learn to tell look-alikes by the text and by the print.

#include <CLI/CLI.hpp>
#include <algorithm>
#include <iostream>
#include <iterator>
#include <memory>
#include <stdexcept>

#include "host/language/utf8.h"
#include "host/services/files.h"
#include "reader/mending/look_alikes/print_witness.h"
#include "reader/mending/look_alikes/text_witness.h"
#include "training/commands/command.h"
#include "training/corpus/saving.h"
#include "training/look_alikes/print_trainer.h"
#include "training/look_alikes/text_trainer.h"

namespace zelk::training {
namespace {

// Trains two judges of look-alikes. The one for the text can run in four ways, chosen by its
// options: print passages, average two stored files, go on from the stored one, or train without
// it. The one for the print learns from sample files or, when testing, only reports its errors. It
// is pointed at the data folder that holds the text judge's file, so the text command comes first.
struct TextWitnessOptions {
  std::string folder = "data";
  TextTraining training;
  bool finish = false;
  std::string earlier;
  int shown = 0;
};

reader::TextWitness stored_witness(const std::string& path) {
  const std::optional<LoadedFile> file = LoadedFile::open(path);
  // Parsing is tried only if the file could be opened. Both failures leave the optional empty, so
  // the one check below covers a missing file and a malformed one.
  std::optional<reader::TextWitness> witness = file ? reader::TextWitness::parse(file->bytes()) : std::nullopt;
  if (!witness) throw std::runtime_error("cannot read " + path);
  return *std::move(witness);
}

void show_passages(const TextWitnessOptions& options) {
  const PracticeText source(options.folder);
  // The seed is fixed, so each run makes the same random draws.
  Random random(1);
  for (int count = options.shown; count > 0; --count)
    std::cout << to_utf8(source.passage(random, TextShare::all)) << '\n';
}

// Takes the options by value because it sets the start, share and progress of the training in
// them; the progress function refers to this copy.
void learn_text(TextWitnessOptions options) {
  const std::string path = options.folder + '/' + std::string(reader::TextWitness::file_name);
  // Averaging returns at once, so --finish and --rounds have no effect beside --mean-with. Both
  // files are read before save_in is called, which matters because the result goes to the path of
  // the first.
  if (!options.earlier.empty())
    return save_in(options.folder, reader::TextWitness::file_name,
                   mean_of(stored_witness(path), stored_witness(options.earlier)));
  // Declared outside the block because training.start will point into it: it has to live until
  // train_text_witness has returned.
  std::optional<reader::TextWitness> present;
  if (options.finish) {
    present = stored_witness(path);
    options.training.start = &*present;
    options.training.share = TextShare::all;
  }
  options.training.progress = [&](int round, float loss) {
    // Shows the loss of every twentieth round by itself, not a mean over the twenty.
    if (round % 20 == 0) std::cerr << "round " << round << " of " << options.training.rounds << ": " << loss << '\n';
  };
  save_in(options.folder, reader::TextWitness::file_name,
          train_text_witness(PracticeText(options.folder), options.training));
}

const char* const about_text = "Train the judge of look-alikes by the text around them (look-alikes-text.bin)";
const Command text_witness_command("look-alikes-text", about_text, [](CLI::App& app) {
  const auto options = std::make_shared<TextWitnessOptions>();
  add_output_folder(app, options->folder);
  app.add_option("--rounds", options->training.rounds);
  app.add_option("--threads", options->training.learners);
  app.add_flag("--finish", options->finish, "Go on from the present file, also with the text of the practice pages");
  app.add_option("--mean-with", options->earlier, "Only take the mean of the present file and this earlier one")
      ->check(CLI::ExistingFile);
  app.add_option("--show", options->shown, "Only print so many passages of the text to learn from");
  // Showing passages takes precedence over all other options, and nothing is trained or saved
  // then. Zero or a negative number leads to learning.
  app.callback([options] { options->shown > 0 ? show_passages(*options) : learn_text(*options); });
});

struct PrintWitnessOptions {
  std::string folder = "data";
  std::vector<std::string> samples;
  BoostingPlan plan;
  bool test = false;
};

void learn_print(const PrintWitnessOptions& options) {
  // Has to precede both training and testing, as neither is passed the folder.
  set_data_folder(options.folder);  // has the witness of the text
  std::vector<LookAlikeSample> samples;
  // All files are joined into one set, in the order given on the command line.
  for (const std::string& path : options.samples) std::ranges::move(read_samples(path), std::back_inserter(samples));
  // Only this branch writes a file, and it hands over all the samples. A test goes on below and
  // just prints one line for each report.
  if (!options.test)
    return save_in(options.folder, reader::PrintWitness::file_name, train_print_witness(samples, options.plan));
  for (const PrintReport& report : test_print_witness(samples, options.plan))
    std::cout << report.kind << ": of " << report.examples << ", misread " << report.misread << ", wrong by the text "
              << report.wrong_by_text << ", by both " << report.wrong_by_both << '\n';
}

const char* const about_print = "Train the judge of look-alikes by their print (look-alikes-print.bin)";
const Command print_witness_command("look-alikes-print", about_print, [](CLI::App& app) {
  const auto options = std::make_shared<PrintWitnessOptions>();
  add_output_folder(app, options->folder);
  app.add_option("samples", options->samples, "What `look-alike-samples` wrote")->required();
  app.add_option("--rounds", options->plan.rounds);
  app.add_option("--leaves", options->plan.leaves);
  app.add_flag("--test", options->test, "Only learn from most sets and count the errors in the others");
  app.callback([options] { learn_print(*options); });
});

}  // namespace
}  // namespace zelk::training
