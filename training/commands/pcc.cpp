// zelk-train pcc: trains the host's neural classifier.

#include <CLI/CLI.hpp>
#include <iostream>
#include <memory>

#include "training/commands/command.h"
#include "training/corpus/saving.h"
#include "training/pcc/trainer.h"

namespace zelk::training {
namespace {

void train(PccTraining training, const std::string& folder) {
  constexpr int rounds_per_report = 100;
  float loss_sum = 0;
  training.progress = [&](int round, float loss) {
    loss_sum += loss;
    if (round % rounds_per_report != 0) return;
    std::cerr << "round " << round << " of " << training.rounds << ": loss " << loss_sum / rounds_per_report << '\n';
    loss_sum = 0;
  };
  save_in(folder, pcc::model_file_name, serialise(train_pcc(training)));
}

const Command pcc_command("pcc", "Train the PCC network (pcc.bin)", [](CLI::App& app) {
  const auto training = std::make_shared<PccTraining>();
  const auto folder = std::make_shared<std::string>("data");
  add_output_folder(app, *folder);
  app.add_option("--rounds", training->rounds, "How long to train")->check(CLI::PositiveNumber);
  app.add_option("--threads", training->learners, "The result depends on it")->check(CLI::PositiveNumber);
  app.add_option("--seed", training->seed);
  app.callback([=] { train(*training, *folder); });
});

}  // namespace
}  // namespace zelk::training
