// Reads and checks the command line.
#include "cli/options.h"

#include <CLI/CLI.hpp>
#include <iostream>

#include "host/language/spell_check.h"
#include "host/services/files.h"
#include "host/services/settings.h"

namespace zelk::cli {
namespace {

constexpr int least_dpi = 30;
constexpr int greatest_dpi = 4800;

LanguageSet languages_named(const std::string& list) {
  if (list.empty()) throw CLI::ValidationError("--lang", "no language given");
  LanguageSet languages;
  for (const std::string& code : CLI::detail::split(list, ',')) {
    const std::optional<LANGUAGES> language = language_from_code(code);
    if (!language) throw CLI::ValidationError("--lang", "unknown language '" + code + "'");
    languages.insert(*language);
  }
  return languages;
}

// A folder without any dictionary is left for the engine to complain about.
void require_data_for(const LanguageSet& wanted) {
  const LanguageSet available = languages_with_dictionary();
  for (const LANGUAGES language : wanted.list()) {
    if (available.empty() || available.contains(language)) continue;
    const std::string others = CLI::detail::join(available.list(), language_code, ", ");
    throw CLI::ValidationError("--lang",
                               "no data for '" + std::string(language_code(language)) + "'; there is " + others);
  }
}

void apply_setting(const std::string& assignment) {
  const std::size_t equals = assignment.find('=');
  if (equals == std::string::npos) throw CLI::ValidationError("--set", "'" + assignment + "' is not KEY=VALUE");
  const std::string key = assignment.substr(0, equals);
  const std::string value = assignment.substr(equals + 1);
  const SetResult result = set_value(key, value);
  if (result == SetResult::unknown_key) throw CLI::ValidationError("--set", "unknown key '" + key + "'");
  if (result == SetResult::bad_value) throw CLI::ValidationError("--set", "'" + value + "' is no value for " + key);
}

}  // namespace

std::variant<Options, ExitStatus> parse_command_line(int argc, char** argv) {
  Options options;
  std::string languages = "eng";
  std::vector<std::string> settings;
  std::string data_folder;

  CLI::App app("Finds the layout of scanned pages and reads their text.", "zelk");
  app.add_option("--lang", languages, "The languages of the text")->option_text("eng,fra,...");
  app.add_option("--dpi", options.dpi, "The images' resolution; judged from the size of the text when not given")
      ->check(CLI::Range(least_dpi, greatest_dpi))
      ->option_text("N");
  app.add_flag("--layout", options.layout_only, "Stop after finding the zones");
  app.add_flag("--json", options.json, "Print each page as one line of JSON");
  app.add_option("--set", settings, "Change a setting or tunable")->allow_extra_args(false)->option_text("KEY=VALUE");
  app.add_option("--data", data_folder, "The folder of the trained data")
      ->check(CLI::ExistingDirectory)
      ->option_text("DIR");
  app.add_option("IMAGE", options.images, "PNG, JPEG, TIFF or PNM files")->required()->option_text("...");

  try {
    app.parse(argc, argv);
    options.languages = languages_named(languages);
    for (const std::string& setting : settings) apply_setting(setting);
    if (!data_folder.empty()) set_data_folder(data_folder);
    require_data_for(options.languages);
  } catch (const CLI::CallForHelp&) {
    return std::cout << app.help() << std::flush ? ExitStatus::success : ExitStatus::failure;
  } catch (const CLI::ParseError& error) {
    std::cerr << "zelk: " << error.what() << " (see zelk --help)\n";
    return ExitStatus::bad_usage;
  }
  return options;
}

}  // namespace zelk::cli
