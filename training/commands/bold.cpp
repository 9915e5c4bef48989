// zelk-train bold: measures regular and bold letters.

#include <CLI/CLI.hpp>
#include <memory>

#include "training/bold/bold_model_trainer.h"
#include "training/commands/command.h"
#include "training/corpus/saving.h"

namespace zelk::training {
namespace {

// Registers the command that trains the bold model and saves it under the folder given by --data;
// the folder string is shared because the callback runs after this configuring function has
// returned.
const Command bold_command("bold", "Make the model of bold letters (bold300.knb)", [](CLI::App& app) {
  const auto folder = std::make_shared<std::string>("data");
  add_output_folder(app, *folder);
  app.callback([=] { save_in(*folder, style::bold_model_file, train_bold_model()); });
});

}  // namespace
}  // namespace zelk::training
