// zelk-train viterbi: learns which characters follow each other in words.

#include <CLI/CLI.hpp>
#include <memory>
#include <stdexcept>

#include "engine/recognition/core/viterbi/class_model.h"
#include "host/base/checksum_trailer.h"
#include "training/commands/command.h"
#include "training/viterbi/token_corpus.h"

namespace zelk::training {

namespace {

const Command viterbi_command("viterbi", "Train the model of character sequences (vtdata.bin)", [](CLI::App& app) {
  const auto folder = std::make_shared<std::string>("data");
  app.add_option("--data", *folder, "The folder to write to")->check(CLI::ExistingDirectory);
  app.callback([=] {
    const std::string path = *folder + '/' + std::string(viterbi_file_name);
    if (!save_file(path, with_checksum_trailer(count_corpus().model_file())))
      throw std::runtime_error("cannot write " + path);
  });
});

}  // namespace

}  // namespace zelk::training
