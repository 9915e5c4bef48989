// zelk-train zpx: trains the ZPX classifier.

#include <CLI/CLI.hpp>
#include <algorithm>
#include <iostream>
#include <iterator>
#include <memory>

#include "engine/recognition/classify/zpx_languages.h"
#include "engine/recognition/zpx/data/file_format.h"
#include "host/base/checksum_trailer.h"
#include "training/commands/command.h"
#include "training/corpus/saving.h"
#include "training/zpx/builtin_tables.h"
#include "training/zpx/trainer.h"

namespace zelk::training {
namespace {

void train(const ZpxTraining& training, const std::vector<std::string>& scripts, const std::string& folder) {
  for (const ScriptGroup group : script_groups) {
    const std::string file = zpx_script_file_name(group);
    // An empty list stands for all scripts. Naming some skips only the other script files: the
    // character set and the language files below are written in either case.
    if (!scripts.empty() && std::ranges::count(scripts, file) == 0) continue;
    std::cerr << file << '\n';
    const ZpxCharacters characters(group);
    // Each script file is saved as soon as its training ends, so a later failure does not lose the
    // ones already done.
    save_in(folder, file,
            with_checksum_trailer(zpx_script_file(characters, train_zpx(characters, training, std::cerr))));
  }
  save_in(folder, zpx_charset_file, with_checksum_trailer(zpx_charset_table_file()));
  for (const ZpxLanguage& language : zpx_trained_languages()) {
    // Languages without a file name of their own are passed over.
    if (!language.file.empty()) save_in(folder, language.file, with_checksum_trailer(zpx_language_file(language)));
  }
}

const Command zpx_command("zpx", "Train ZPX (*.shp, charsettable.chr, *.lng)", [](CLI::App& app) {
  const auto scripts = std::make_shared<std::vector<std::string>>();
  std::vector<std::string> all_scripts;
  // These are the same names that `train` compares with, so a name that passes the check below
  // matches a group there.
  std::ranges::transform(script_groups, std::back_inserter(all_scripts), zpx_script_file_name);
  const auto training = std::make_shared<ZpxTraining>();
  const auto folder = std::make_shared<std::string>("data");
  add_output_folder(app, *folder);
  // Without leading dashes this is a positional argument, and as it is a vector it takes several
  // names.
  app.add_option("SCRIPT", *scripts, "The files to train; all unless any is named")->check(CLI::IsMember(all_scripts));
  app.add_option("--samples", training->samples, "How many glyphs")->check(CLI::Range(10'000, 100'000'000));
  app.add_option("--epochs", training->epochs, "How often the networks see each")->check(CLI::PositiveNumber);
  app.add_option("--threads", training->threads, "The result depends on it")->check(CLI::PositiveNumber);
  app.add_option("--seed", training->seed);
  // The pointers are captured by copy, which keeps the parsed values alive until the callback
  // runs.
  app.callback([=] { train(*training, *scripts, *folder); });
});

const Command builtin_command("zpx-builtin", "Make the tables that are compiled into ZPX", [](CLI::App& app) {
  // The default is relative to the working directory.
  const auto folder = std::make_shared<std::string>("src/engine/recognition/zpx/shape");
  app.add_option("--source", *folder, "The folder to write to")->check(CLI::ExistingDirectory);
  app.callback([=] {
    // The whole text is made before anything is saved, so an exception while making it leaves the
    // existing file as it was.
    const std::string text = zpx_builtin_tables(std::cerr);
    save_in(*folder, "builtin_tables.inc", std::vector<std::uint8_t>(text.begin(), text.end()));
  });
});

}  // namespace
}  // namespace zelk::training
