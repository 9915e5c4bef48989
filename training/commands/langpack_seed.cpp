// zelk-train langpack-seed: writes the language model from which training starts.

#include <CLI/CLI.hpp>
#include <memory>
#include <stdexcept>

#include "engine/recognition/langpack/language_pack.h"
#include "engine/recognition/langpack/model_file.h"
#include "training/commands/command.h"
#include "training/langpack/seed_model.h"

namespace zelk::training {
namespace {

// Fills the engine's langpack object by rule and serialises that same object into the chosen
// folder. Filling has to come first, since the file is made from what the object holds at that
// moment. A failed write throws, which ends the command with an error.
void write_seed(const std::string& folder) {
  const std::string path = folder + '/' + std::string(language_model_file_name);
  fill_seed_model(langpack);
  if (!langpack.serialize(path.c_str())) throw std::runtime_error("cannot write " + path);
}

const Command seed_command("langpack-seed", "Write a language model by rule (lpdata.bin)", [](CLI::App& app) {
  const auto folder = std::make_shared<std::string>("data");
  add_output_folder(app, *folder);
  app.callback([=] { write_seed(*folder); });
});

}  // namespace
}  // namespace zelk::training
