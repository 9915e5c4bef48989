// zelk-train evaluate: how well the trained classifiers read fonts that they have not seen.

#include <CLI/CLI.hpp>
#include <algorithm>
#include <iostream>
#include <memory>

#include "training/commands/command.h"
#include "training/evaluation/evaluation.h"

namespace zelk::training {
namespace {

// Runs the wanted evaluations from a fixed table and prints them to standard output. The same
// table supplies the names that the command line accepts, so a new row is enough to offer another
// classifier. Each section gets the same settings.
struct Section {
  std::string name;
  void (*write)(const Evaluation&, std::ostream&);
};

const Section sections[] = {
    {"csel", evaluate_csel},
    {"pcc", evaluate_pcc},
    {"zpx", evaluate_zpx},
};

const Command evaluate("evaluate", "Measure the classifiers on held-out font families", [](CLI::App& app) {
  const auto evaluation = std::make_shared<Evaluation>();
  const auto wanted = std::make_shared<std::vector<std::string>>();
  std::vector<std::string> names;
  for (const Section& section : sections) names.push_back(section.name);
  app.add_option("classifiers", *wanted, "Only these")->check(CLI::IsMember(names));
  app.add_option("--data", evaluation->data_folder, "The folder of the trained files")->check(CLI::ExistingDirectory);
  app.add_option("--samples", evaluation->samples, "How many glyphs")->check(CLI::PositiveNumber);
  app.add_option("--severity", evaluation->severity, "Of the degradation: 0 is clean, 1 is as in training");
  app.callback([=] {
    for (const Section& section : sections) {
      // No names at all mean every section. The loop goes over the table, not over the names, so
      // "zpx csel" still prints csel first, and a name given twice runs once.
      if (wanted->empty() || std::ranges::count(*wanted, section.name) > 0) section.write(*evaluation, std::cout);
    }
  });
});

}  // namespace
}  // namespace zelk::training
