// zelk-train: makes the files in data/ from fonts and text.

#include <CLI/CLI.hpp>
#include <exception>
#include <iostream>
#include <utility>

#include "training/commands/command.h"
#include "training/corpus/font_files.h"

namespace zelk::training {

// Each command is an object at namespace scope whose constructor enters it in a common list while
// the program's static objects are set up. main turns that list into subcommands and lets CLI11
// parse, which runs the callback of the chosen one. The list keeps plain pointers, so a Command
// must live as long as it is used.
Command::Command(std::string name, std::string description, void (*configure)(CLI::App&))
    : name(std::move(name)), description(std::move(description)), configure(configure) {
  all().push_back(this);
}

// A local static is created at the first call, so the list exists whichever file's command is
// constructed first.
std::vector<const Command*>& Command::all() {
  static std::vector<const Command*> commands;
  return commands;
}

void add_output_folder(CLI::App& app, std::string& folder) {
  app.add_option("--data", folder, "The folder to write to")->check(CLI::ExistingDirectory);
}

}  // namespace zelk::training

int main(int argc, char** argv) {
  CLI::App app{"Trains the data files of the Zelk OCR engine."};
  app.require_subcommand(1);
  for (const auto* command : zelk::training::Command::all()) {
    command->configure(*app.add_subcommand(command->name, command->description));
  }
  zelk::training::allow_training_fonts();
  try {
    app.parse(argc, argv);
  } catch (const CLI::ParseError& error) {
    // A request for help also arrives here, with exit code 0. Wrong usage gives 2, which keeps it
    // apart from a command that failed with 1.
    return app.exit(error) == 0 ? 0 : 2;
  } catch (const std::exception& error) {
    std::cerr << "zelk-train: " << error.what() << '\n';
    return 1;
  }
}
