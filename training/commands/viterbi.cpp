// zelk-train viterbi: learns which characters follow each other in words.

#include <CLI/CLI.hpp>
#include <memory>

#include "engine/recognition/langpack/class_model.h"
#include "host/base/checksum_trailer.h"
#include "training/commands/command.h"
#include "training/corpus/saving.h"
#include "training/viterbi/token_corpus.h"

namespace zelk::training {
namespace {

const Command viterbi_command("viterbi", "Train the model of character sequences (vtdata.bin)", [](CLI::App& app) {
  const auto folder = std::make_shared<std::string>("data");
  add_output_folder(app, *folder);
  // The corpus is counted only when this command is run. By then the enclosing lambda has
  // returned, so the callback keeps its own shared pointer to the folder, which holds the parsed
  // value.
  app.callback([=] { save_in(*folder, viterbi_file_name, with_checksum_trailer(count_corpus().model_file())); });
});

}  // namespace
}  // namespace zelk::training
