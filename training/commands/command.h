// The sub-commands of zelk-train. Each lives in its own file and enters itself here.
#pragma once

#include <string>
#include <vector>

namespace CLI {
class App;
}

namespace zelk::training {

// Define one at namespace scope. `configure` adds the options and the callback, which throws on failure.
struct Command {
  Command(std::string name, std::string description, void (*configure)(CLI::App&));

  static std::vector<const Command*>& all();

  std::string name;
  std::string description;
  void (*configure)(CLI::App&);
};

// Adds --data, which names an existing folder.
void add_output_folder(CLI::App& app, std::string& folder);

}  // namespace zelk::training
