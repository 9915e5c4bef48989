// Writes the dumps and draws the pictures of the bold and italic pass.

#include "engine/style/weight/weight_debug.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <string>

#include "engine/style/letters/word_table_debug.h"
#include "host/base/threshold.h"
#include "host/image/pixels.h"
#include "host/services/debug_window.h"
#include "host/services/files.h"

namespace zelk::style {
namespace {

// Writes the weight of each word at three points of the pass.
INT_THRESHOLD fcon_bold_dump{"fcon_bold_dump", 0};
// Draws the letters' evidence of weight and their uprightness.
INT_THRESHOLD fcon_bold_display{"fcon_bold_display", 0};
// Lists the words with their final weight, in a file named after the page's.
INT_THRESHOLD fcon_bold_listing{"fcon_bold_listing", 0};

// PIXELS is given a pointer to a local copy, because the caller's image is const.
std::unique_ptr<MANWIN> window_on(const CImage& image, std::string_view title) {
  CImage copy = image;
  return MANWIN::create_window(title, PIXELS(&copy));
}

// Samples lie in rows of bold_model_sizes, so stepping by that number stays within one column. The
// column must be below the number of samples, since its first entry is read before the loop to
// start both extremes.
void dump_column_ranges(std::FILE* file, std::span<const BoldSample> samples, int column) {
  // The loop runs over pointers to members, which lets one body measure all three fields. They
  // must have the same type for the list to be deduced.
  for (const auto measure : {&BoldSample::width, &BoldSample::height, &BoldSample::stem}) {
    int least = samples[column].*measure;
    int most = least;
    for (std::size_t i = column; i < samples.size(); i += bold_model_sizes) {
      least = std::min<int>(least, samples[i].*measure);
      most = std::max<int>(most, samples[i].*measure);
    }
    std::fprintf(file, "\t%d\t%d", least, most);
  }
  std::fputc('\n', file);
}

}  // namespace

void dump_word_weights(std::span<const GalleyWord> words, std::string_view file_name) {
  // The file is null both when the tunable is 0, where no opening is tried, and when the opening
  // fails, so one test covers both.
  const File file = fcon_bold_dump ? open_debug_file(file_name) : nullptr;
  if (!file) return;
  for (const GalleyWord& word : words) {
    std::fputs(word.is_bold() ? "X " : "O ", file.get());
    if (word.ends_line()) std::fputc('\n', file.get());
  }
}

// Boxes are blue for bold evidence, red for regular and magenta for neither. A letter with
// evidence of both kinds is shown as bold, since that is asked first.
void display_evidence(const PageAnalysis& analysis) {
  if (!fcon_bold_display) return;
  const auto window = window_on(analysis.facade.image, "Bold: blue, Regular:red");
  window->text_size(10);
  for (const GalleyLetter& letter : analysis.letters) {
    const bool bold = letter.flags.has(EntryFlag::bold_evidence);
    const bool regular = letter.flags.has(EntryFlag::regular_evidence);
    window->pen_color(bold ? MW_COLOR::blue : regular ? MW_COLOR::red : MW_COLOR::magenta);
    window->rectangle(letter.box());
    // Letters without evidence keep their box but get no margin written beside it.
    if (!bold && !regular) continue;
    window->text_color(bold ? MW_COLOR::red : MW_COLOR::green);
    window->text({static_cast<float>(letter.left), static_cast<float>(letter.top)}, std::to_string(letter.margin));
  }
}

// Shares its tunable with the evidence picture. Magenta covers every letter without the upright
// mark, including those that were never candidates for the test.
void display_upright_letters(const PageAnalysis& analysis) {
  if (!fcon_bold_display) return;
  const auto window = window_on(analysis.facade.image, "Non italic:green");
  for (const GalleyLetter& letter : analysis.letters) {
    window->pen_color(letter.italic_state.has(ItalicMark::upright) ? MW_COLOR::green : MW_COLOR::magenta);
    window->rectangle(letter.box());
  }
}

void list_word_weights(const PageAnalysis& analysis) {
  if (!fcon_bold_listing) return;
  const char* source = analysis.facade.page.GetPathName();
  // A page from scan.tif is listed under scan.txt, and one without a path name under page.txt.
  const File file = open_debug_file(std::filesystem::path(source ? source : "page").replace_extension("txt").string());
  if (!file) return;
  // The number goes up with each word, so it equals the word's index in the table.
  for (int number = 0; const GalleyWord& word : analysis.words) {
    std::fprintf(file.get(), "%d\t%s\t\t\t%c\n", number++, text_of(word).c_str(), word.is_bold() ? 'B' : 'R');
  }
}

// No tunable guards this one, so each call writes the file. It goes through the letters twice,
// first for their style groups alone and then for weight and group together.
void list_letter_fonts(std::span<const GalleyLetter> letters) {
  const File file = open_debug_file("letter_fonts.txt");
  if (!file) return;
  std::fputs("Font azonositok:\n", file.get());
  for (const GalleyLetter& letter : letters)
    std::fprintf(file.get(), "%c\t%d\n", shown_as(letter.code), letter.cluster);
  std::fputs("CBold fontok:\n", file.get());
  for (const GalleyLetter& letter : letters) {
    std::fprintf(file.get(), "%c\t%c\t\t\t%d\n", shown_as(letter.code), letter.is_bold() ? 'b' : ' ', letter.cluster);
  }
}

// Writes one file for each table, named by the table's tag. Within it each character has its index
// on a line, followed by one line of ranges for each size column.
void dump_bold_model(const BoldModel& model) {
  for (int number = 0; number < BoldTable::count; ++number) {
    const BoldTable table = BoldTable::numbered(number);
    const File file = open_debug_file(table.tag() + ".txt");
    // Testing the file in the loop condition skips a table whose file did not open and still goes
    // on to the next table.
    for (int index = 0; file && index < BoldModel::character_count; ++index) {
      std::fprintf(file.get(), "%d\n", index);
      const std::span<const BoldSample> samples = model.samples(table, index);
      // A character with fewer samples than there are sizes has no later columns. The bound keeps
      // the first read in dump_column_ranges within the samples, and a character with none gets
      // only its index line.
      for (int column = 0; column < std::min<int>(bold_model_sizes, samples.size()); ++column) {
        dump_column_ranges(file.get(), samples, column);
      }
    }
  }
}

}  // namespace zelk::style
