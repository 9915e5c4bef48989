// Writes the listings of words and letters.

#include "engine/style/letters/word_table_debug.h"

#include <algorithm>
#include <cstdio>

#include "engine/style/letters/stroke_runs.h"
#include "host/base/threshold.h"
#include "host/services/files.h"

namespace zelk::style {
namespace {

// Lists every word table that is built.
INT_THRESHOLD fcon_list_words{"fcon_list_words", 0};

char face_sign(const GalleyLetter& letter) {
  if (letter.attributes.has(LetterStyle::serif)) return 'e';
  return letter.attributes.has(LetterStyle::sans_serif) ? 'a' : 'n';
}

}  // namespace

char shown_as(Ravlin code) { return number_of(code) < 128 ? static_cast<char>(code) : '?'; }

std::string text_of(const GalleyWord& word) {
  std::string text;
  for (const GalleyLetter& letter : word.letters) text += shown_as(letter.code);
  return text;
}

void list_words_if_asked(std::span<const GalleyWord> words) {
  if (!fcon_list_words) return;
  const File file = open_debug_file("word_table.txt", "a");
  if (!file) {
    fcon_list_words = 0;
    return;
  }
  for (int index = 0; const GalleyWord& word : words) {
    std::string weights, inks, faces;
    for (const GalleyLetter& letter : word.letters) {
      weights += letter.is_bold() ? 'b' : 'r';
      inks += std::to_string(letter.ink_share) + ',';
      faces += face_sign(letter);
    }
    std::fprintf(file.get(), "%d\t%s\t%s\t%s\t%s\t%d\t%d\n", index++, text_of(word).c_str(), weights.c_str(),
                 inks.c_str(), faces.c_str(), word.ink, word.stem);
  }
}

void dump_stroke_data(std::span<const GalleyLetter> letters, int cluster, const CImage& image) {
  constexpr Ravlin first_visible{30};
  const File file = open_debug_file("stroke.dat");
  if (!file) return;
  for (int number = 0; const GalleyLetter& letter : letters) {
    if (letter.code < first_visible || (cluster != no_cluster && letter.cluster != cluster)) continue;
    const BoxPixels pixels = count_box_pixels(letter.box(), image);
    std::fprintf(file.get(), "%3d %c %3d %3d %4d %4d %2d\n", ++number, shown_as(letter.code), letter.width,
                 letter.height, pixels.black, pixels.boundary, letter.cluster);
  }
}

void dump_bold_words(std::span<const GalleyWord> words) {
  constexpr int inks_shown = 6;
  const File file = open_debug_file("gwords.txt", "a");
  if (!file) return;
  std::fprintf(file.get(), "\n%s\nwnum |  word       len nch bld fnt|   g_dens\n", std::string(45, '=').c_str());
  for (int index = 0; const GalleyWord& word : words) {
    if (word.starts_line()) std::fputs("### new line\n", file.get());
    if (word.flags.has(WordFlag::starts_sentence)) std::fputs("### new sentence\n", file.get());
    std::fprintf(file.get(), "%4d |%-15s%2d %2d %2d  %2d | ", index++, text_of(word).c_str(), word.length(),
                 word.alphanumerics, word.bold_marked, word.letters.front().cluster);
    for (const GalleyLetter& letter : word.letters.first(std::min(word.length(), inks_shown))) {
      std::fprintf(file.get(), " %2d", letter.ink_share);
    }
    std::fputc('\n', file.get());
  }
}

}  // namespace zelk::style
