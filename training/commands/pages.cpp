// zelk-train pages: random pages with their true text, to look at and to measure the engine on.

#include <CLI/CLI.hpp>
#include <functional>
#include <memory>
#include <stdexcept>

#include "host/base/data_file.h"
#include "host/language/utf8.h"
#include "training/commands/command.h"
#include "training/corpus/font_files.h"
#include "training/corpus/saving.h"
#include "training/pages/ordinary_things.h"
#include "training/pages/running_text.h"
#include "training/pages/translated_text.h"

namespace zelk::training {
namespace {

// Renders one page for each seed in a range and writes it as an image beside a file with its true
// text. page_maker decides once, from the options, which text and fonts to use, and returns a
// function from seed to page. write_pages calls that function for each seed and names both files
// after it.
struct PagesOptions {
  std::string folder;
  int count = 10;
  int first_seed = 1;
  float severity = 1;
  bool held_out = false;
  bool test_fonts = false;
  bool grey = false;
  bool things = false;
  std::string language = "eng";
};

// The returned function holds its own copies of the options, fonts and text source, so it stays
// valid after this call. An unknown language throws here, before any page is written.
std::function<RenderedPage(int seed)> page_maker(const PagesOptions& options) {
  const std::optional<LANGUAGES> language = language_from_code(options.language);
  if (!language) throw std::runtime_error("unknown language '" + options.language + "'");
  std::vector<FontEntry> fonts = font_catalogue(options.held_out ? FontSet::held_out : FontSet::training);
  // Narrows the set chosen above, so --held-out with --test-fonts leaves only fonts that are in
  // both.
  if (options.test_fonts) std::erase_if(fonts, [](const FontEntry& font) { return !is_test_font(font.name); });
  // Tested before the language, so --things replaces prose in English and in the other languages
  // alike.
  if (options.things) {
    return [=, fonts = fonts_for(*language, fonts)](int seed) {
      return things_page(*language, fonts, seed, options.severity);
    };
  }
  if (language == LANGUAGES::english) {
    // The source is built once, when the function is made, and then serves all pages. English
    // takes the fonts as they are, while the other branches pass them through fonts_for.
    return [=, source = RunningText()](int seed) { return random_page(source, fonts, seed, options.severity); };
  }
  return [=, source = TranslatedText(*language), fonts = fonts_for(*language, fonts)](int seed) {
    return random_page(source, fonts, seed, options.severity);
  };
}

void write_pages(const PagesOptions& options) {
  const auto page_for = page_maker(options);
  // The end is exclusive: a first seed of 5 and a count of 3 give pages 5, 6 and 7. A count of
  // zero or less writes nothing.
  for (int seed = options.first_seed; seed < options.first_seed + options.count; ++seed) {
    const RenderedPage page = page_for(seed);
    const std::string stem = options.folder + "/page" + std::to_string(seed);
    // Only one of the two images is written; the text file accompanies either.
    if (options.grey) {
      write_pgm(page.grey, stem + ".pgm");
    } else {
      write_pbm(page.ink, stem + ".pbm");
    }
    DataWriter truth;
    truth.write_text(to_utf8(page.text()));
    save_or_throw(stem + ".txt", truth.bytes());
  }
}

const Command pages("pages", "Render random pages at 300 dpi, each with its text", [](CLI::App& app) {
  const auto options = std::make_shared<PagesOptions>();
  app.add_option("folder", options->folder, "Where to write them")->required()->check(CLI::ExistingDirectory);
  app.add_option("--count", options->count, "How many");
  app.add_option("--seed", options->first_seed, "Of the first page");
  app.add_option("--severity", options->severity, "Of the degradation: 0 is clean, 1 is as in training");
  app.add_option("--lang", options->language, "The code of the text's language");
  app.add_flag("--held-out", options->held_out, "Use the held-out families");
  app.add_flag("--test-fonts", options->test_fonts, "Use only the fonts that ./check installs");
  app.add_flag("--things", options->things, "Names, abbreviations, codes and signs in place of prose");
  app.add_flag("--grey", options->grey, "Write grey images in place of bilevel ones");
  app.callback([options] { write_pages(*options); });
});

}  // namespace
}  // namespace zelk::training
