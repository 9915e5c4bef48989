// zelk-train zpx: trains the ZPX classifier.

#include <CLI/CLI.hpp>
#include <iostream>
#include <memory>

#include "engine/recognition/zpx/data/file_format.h"
#include "host/base/checksum_trailer.h"
#include "training/commands/command.h"
#include "training/corpus/saving.h"
#include "training/zpx/builtin_tables.h"
#include "training/zpx/trainer.h"

namespace zelk::training {
namespace {

void train(const ZpxTraining& training, const std::string& folder) {
  const ZpxCharacters characters;
  save_in(folder, "latin1.shp",
          with_checksum_trailer(zpx_script_file(characters, train_zpx(characters, training, std::cerr))));
  save_in(folder, zpx_charset_file, with_checksum_trailer(zpx_charset_table_file(characters)));
  for (const ZpxLanguage& language : zpx_trained_languages) {
    save_in(folder, std::string(language.name) + ".lng", with_checksum_trailer(zpx_language_file(language)));
  }
}

const Command zpx_command("zpx", "Train ZPX (latin1.shp, charsettable.chr, *.lng)", [](CLI::App& app) {
  const auto training = std::make_shared<ZpxTraining>();
  const auto folder = std::make_shared<std::string>("data");
  add_output_folder(app, *folder);
  app.add_option("--samples", training->samples, "How many glyphs")->check(CLI::Range(10'000, 100'000'000));
  app.add_option("--epochs", training->epochs, "How often the networks see each")->check(CLI::PositiveNumber);
  app.add_option("--threads", training->threads, "The result depends on it")->check(CLI::PositiveNumber);
  app.add_option("--seed", training->seed);
  app.callback([=] { train(*training, *folder); });
});

const Command builtin_command("zpx-builtin", "Make the tables that are compiled into ZPX", [](CLI::App& app) {
  const auto folder = std::make_shared<std::string>("src/engine/recognition/zpx/shape");
  app.add_option("--source", *folder, "The folder to write to")->check(CLI::ExistingDirectory);
  app.callback([=] {
    const std::string text = zpx_builtin_tables(std::cerr);
    save_in(*folder, "builtin_tables.inc", std::vector<std::uint8_t>(text.begin(), text.end()));
  });
});

}  // namespace
}  // namespace zelk::training
