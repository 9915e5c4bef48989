// Reads and checks the command line.
#include "cli/options.h"

#include <CLI/CLI.hpp>
#include <cerrno>
#include <cstring>
#include <iostream>

#include "cli/terminal.h"

namespace zelk::cli {
namespace {

// Turns the reader's refusal into bad usage of `option`.
template <class Action>
void apply_option(const char* option, Action action) try {
  action();
} catch (const reader::Error& error) {
  throw CLI::ValidationError(option, error.what());
}

void apply_setting(const std::string& assignment) {
  const std::size_t equals = assignment.find('=');
  if (equals == std::string::npos) throw CLI::ValidationError("--set", "'" + assignment + "' is not KEY=VALUE");
  apply_option("--set", [&] { reader::set(assignment.substr(0, equals), assignment.substr(equals + 1)); });
}

// Without the last line's end.
std::string settings_text() {
  std::string text;
  for (const auto& [key, value, range] : reader::settings()) {
    text += (text.empty() ? "" : "\n") + key + '=' + value + (range.empty() ? "" : "\t(" + range + ')');
  }
  return text;
}

ExitStatus print_and_end(const std::string& text) {
  if (std::cout << text << std::flush) return ExitStatus::success;
  complain(std::string("standard output: ") + std::strerror(errno));
  return ExitStatus::failure;
}

// CLI11 misses the image first, and never names what it took for an option, such as a file called "-dash.png".
std::string complaint_of(const CLI::App& app, const CLI::ParseError& error) {
  const std::vector<std::string> unknown = app.remaining();
  return unknown.empty() ? error.what() : CLI::ExtrasError(unknown).what();
}

}  // namespace

std::variant<Options, ExitStatus> parse_command_line(int argc, char** argv) {
  Options options;
  std::string languages = "eng";
  std::vector<std::string> settings;
  std::string data_folder;

  CLI::App app("Finds the layout of scanned pages and reads their text.", "zelk");
  app.set_version_flag("--version", "zelk " + std::string(reader::version()), "Print the version and exit");
  app.add_option("--lang", languages, "The languages of the text")->option_text("eng,fra,...");
  app.add_option("--dpi", options.reading.dpi,
                 "The images' resolution; judged from the size of the text when not given")
      ->check(CLI::Range(reader::Options::min_dpi, reader::Options::max_dpi))
      ->option_text("N");
  app.add_flag("--layout", options.reading.layout_only, "Stop after finding the zones");
  app.add_flag("--json", options.json, "Print each page as one line of JSON");
  app.add_flag("--colour", options.reading.colour, "Find coloured boxes, and the colours of letters, zones and cells");
  const CLI::Option* layers =
      app.add_option("--layers", options.layers_folder, "Write each page's MRC layers into a folder under DIR")
          ->option_text("DIR");
  app.add_option("--set", settings, "Change a setting or tunable")->allow_extra_args(false)->option_text("KEY=VALUE");
  app.add_flag_callback(
         "--settings", [] { throw CLI::CallForVersion(settings_text(), 0); },
         "List the keys of --set with their defaults")
      ->trigger_on_parse();
  app.add_option("--data", data_folder, "The folder of the trained data")
      ->check(CLI::ExistingDirectory)
      ->option_text("DIR");
  app.add_option("IMAGE", options.images, "PNG, JPEG, TIFF, PNM or PDF files; - is standard input")
      ->required()
      ->option_text("...");

  app.footer([] { return "Languages:\n  " + CLI::detail::join(reader::available_languages(), " "); });

  try {
    app.parse(argc, argv);
    if (!data_folder.empty()) reader::use_data_folder(data_folder);
    for (const std::string& setting : settings) apply_setting(setting);
    options.reading.languages = CLI::detail::split(CLI::detail::to_lower(languages), ',');
    for (std::string& code : options.reading.languages) CLI::detail::trim(code);
    apply_option("--lang", [&] { reader::check_languages(options.reading.languages); });
    options.reading.layers = layers->count() > 0;
    options.reading.styles = options.json;  // plain text does not show them
  } catch (const CLI::CallForHelp&) {
    return print_and_end(app.help());
  } catch (const CLI::CallForVersion& answer) {
    return print_and_end(std::string(answer.what()) + '\n');
  } catch (const CLI::ParseError& error) {
    complain(complaint_of(app, error) + " (see zelk --help)");
    return ExitStatus::bad_usage;
  }
  return options;
}

}  // namespace zelk::cli
