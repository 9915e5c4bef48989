// zelk-train pcc: trains the host's neural classifier.

#include <CLI/CLI.hpp>
#include <iostream>
#include <memory>
#include <stdexcept>

#include "training/commands/command.h"
#include "training/corpus/alphabet.h"
#include "training/corpus/saving.h"
#include "training/pcc/trainer.h"

namespace zelk::training {
namespace {

// Trains either the general network or the one for receipts and saves it under its own name. With
// --from, training starts from a stored network, which is loaded while the command line is still
// being parsed, so an unreadable file throws before training begins. The options that limit
// learning to some characters require --from, since the others are to stay as that network has
// them.
TrainedPcc read_network(const std::string& path) {
  const std::optional<LoadedFile> file = LoadedFile::open(path);
  std::optional<TrainedPcc> network = file ? pcc::parse_stored_model(file->bytes()) : std::nullopt;
  if (!network) throw std::runtime_error("cannot read " + path);
  return std::move(*network);
}

// Takes the training by value because it installs a progress function, which refers to this copy
// and to loss_sum; both last until train_pcc has returned.
void train(PccTraining training, const std::string& folder) {
  constexpr int rounds_per_report = 100;
  float loss_sum = 0;
  training.progress = [&](int round, float loss) {
    // Every round counts towards the sum, but only each hundredth prints. The figure is thus a
    // mean: a sum of 42 over 100 rounds is shown as 0.42.
    loss_sum += loss;
    if (round % rounds_per_report != 0) return;
    std::cerr << "round " << round << " of " << training.rounds << ": loss " << loss_sum / rounds_per_report << '\n';
    // Without this, later reports would also contain the losses of earlier hundreds.
    loss_sum = 0;
  };
  // The separate name keeps a network for receipts from replacing the general one in the same
  // folder.
  const auto name = training.receipts ? pcc::receipt_model_file_name : pcc::model_file_name;
  save_in(folder, name, serialise(train_pcc(training)));
}

const Command pcc_command("pcc", "Train the PCC networks (pcc*.bin)", [](CLI::App& app) {
  const auto training = std::make_shared<PccTraining>();
  const auto folder = std::make_shared<std::string>("data");
  add_output_folder(app, *folder);
  app.add_option("--rounds", training->rounds, "How long to train")->check(CLI::PositiveNumber);
  app.add_option("--threads", training->learners, "The result depends on it")->check(CLI::PositiveNumber);
  app.add_option("--seed", training->seed);
  app.add_flag("--receipts", training->receipts, "Train the network for receipts (pcc-receipts.bin)");
  // The option is kept in a variable so that the two below can name it as the one they need.
  CLI::Option* from = app.add_option_function<std::string>(
      "--from", [=](const std::string& path) { training->start = read_network(path); },
      "A pcc.bin to go on from, instead of random weights");
  app.add_flag("--only-new", training->only_new_classes,
               "Learn only the characters that the network to go on from lacks, and leave the others as they are")
      ->needs(from);
  app.add_option_function<std::string>(
         "--only", [=](const std::string& characters) { training->only = to_utf16(characters); },
         "Learn only these characters, and leave the others as they are")
      ->needs(from);
  app.callback([=] { train(*training, *folder); });
});

}  // namespace
}  // namespace zelk::training
