// zelk-train pcc: trains the host's neural classifier.

#include <CLI/CLI.hpp>
#include <iostream>
#include <memory>
#include <stdexcept>

#include "host/base/data_file.h"
#include "training/commands/command.h"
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
  const std::string path = folder + '/' + std::string(pcc::model_file_name);
  if (!save_file(path, serialise(train_pcc(training)))) throw std::runtime_error("cannot write " + path);
}

const Command pcc_command("pcc", "Train the PCC network (pcc.bin)", [](CLI::App& app) {
  const auto training = std::make_shared<PccTraining>();
  const auto folder = std::make_shared<std::string>("data");
  app.add_option("--data", *folder, "The folder to write to")->check(CLI::ExistingDirectory);
  app.add_option("--rounds", training->rounds, "How long to train")->check(CLI::PositiveNumber);
  app.add_option("--threads", training->learners, "The result depends on it")->check(CLI::PositiveNumber);
  app.add_option("--seed", training->seed);
  app.callback([=] { train(*training, *folder); });
});

}  // namespace

}  // namespace zelk::training
