// Understands as much of reStructuredText as it takes to tell sentences from listings and to find the quoted code.

#include "training/pages/manual_text.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "training/corpus/alphabet.h"
#include "training/pages/markup.h"

namespace zelk::training {
namespace {

constexpr std::string_view manual_folder = "/usr/share/doc/python3.11/html/_sources/";
constexpr std::string_view manual_chapters[] = {"tutorial", "howto", "using", "faq", "extending", "install"};
constexpr std::size_t shortest_paragraph = 80;

// An empty text passes; a tab or an accented letter fails.
bool is_plain_ascii(std::string_view text) {
  return std::ranges::all_of(text, [](char c) { return c >= ' ' && c <= '~'; });
}

// Code stands between back quotes, of which the first may follow a role such as :func:. Stars mark emphasis.
std::u16string with_our_marks(const std::string& paragraph) {
  std::u16string text;
  // Kept from word to word, because code of several words between one pair of quotes is split at
  // its spaces.
  bool in_code = false;
  std::istringstream words(paragraph);
  for (std::string word; words >> word;) {
    // In :func:`len` the role ends at index 5, so six characters go and the quoted name is left. A
    // bracket before the role stays.
    if (const std::size_t role_end = word.find(":`"); role_end != word.npos && !in_code) {
      const std::size_t role_start = word.find(':');
      word.erase(role_start, role_end + 1 - role_start);
    }
    // Asked before the quotes are taken out, as the closing word is still code although in_code is
    // false after it.
    const bool is_code = in_code || word.find('`') != word.npos;
    // A whole run of quotes goes at once and flips in_code once, so double quotes work like single
    // ones. With a run at the end of the word the count is huge, and erase stops at the end.
    for (std::size_t at = 0; (at = word.find('`', at)) != word.npos; in_code = !in_code)
      word.erase(at, word.find_first_not_of('`', at) - at);
    if (word.ends_with("::")) word.pop_back();

    if (is_code) {
      text += typewriter_mark + to_utf16(word);
    } else if (word.starts_with('*') || word.starts_with('_')) {
      // The word's own stars and underscores go first, so **bold**, comes out as _bold,_ with one
      // pair of marks.
      std::erase_if(word, [](char c) { return c == '*' || c == '_'; });
      text += emphasis_mark + to_utf16(word) + emphasis_mark;
    } else {
      text += to_utf16(word);
    }
    text += u' ';
  }
  return text;
}

std::u16string in_typewriter_type(const std::string& line) {
  std::u16string text;
  std::istringstream words(line);
  // The mark holds for one word, so each gets its own. Splitting at white space drops the
  // indentation, and a blank line gives an empty text.
  for (std::string word; words >> word;) text += typewriter_mark + to_utf16(word) + u' ';
  return text;
}

}  // namespace

ManualText::ManualText() {
  std::vector<std::string> paths;
  for (const std::string_view chapter : manual_chapters)
    for (const auto& entry : std::filesystem::directory_iterator(std::string(manual_folder).append(chapter)))
      paths.push_back(entry.path().string());
  // The order of a directory is not specified; sorted paths keep the stored order the same, so
  // that equal draws pick equal text.
  std::ranges::sort(paths);
  for (const std::string& path : paths) read(path);
}

// A listing is what is indented after a paragraph that ends in two colons.
void ManualText::read(const std::string& path) {
  std::ifstream file(path);
  std::string paragraph;
  bool in_listing = false;
  for (std::string line; std::getline(file, line);) {
    if (line.empty()) {
      // The length is tested first, so there is a first character to look at. The mask keeps the
      // argument of isupper within its range, as a negative char is not allowed there.
      const bool is_prose = paragraph.size() >= shortest_paragraph && std::isupper(paragraph[0] & 0x7F) &&
                            is_plain_ascii(paragraph) && paragraph.find("---") == paragraph.npos &&
                            paragraph.find("===") == paragraph.npos;
      if (is_prose) paragraphs_.push_back(with_our_marks(paragraph));
      paragraph.clear();
    } else if (line[0] != ' ') {
      paragraph += line + ' ';
      // Only unindented lines change this, so a listing goes on over its empty lines. A directive
      // such as .. note:: also ends in two colons, but it opens with a full stop and is left out.
      in_listing = line.ends_with("::") && line[0] != '.';
    } else if (in_listing && is_plain_ascii(line) && line.find("-----") == line.npos) {
      if (std::u16string text = in_typewriter_type(line); !text.empty()) program_lines_.push_back(std::move(text));
    }
  }
}

std::u16string ManualText::paragraphs(std::size_t length, Random& random) const {
  // Marks count towards the length, and the last paragraph is added whole, so the text can be
  // longer than asked.
  std::u16string text;
  while (text.size() < length) text += random.pick(paragraphs_) + u'\n';
  return text;
}

std::u16string ManualText::listing(std::size_t length, std::size_t columns, Random& random) const {
  constexpr float skip_share = 0.15f;
  std::u16string text;
  for (std::size_t index = random.below(program_lines_.size()); text.size() < length; ++index) {
    // Lines mostly follow each other as in their program, with a jump elsewhere about once in
    // seven lines.
    if (random.chance(skip_share)) index = random.below(program_lines_.size());
    const std::u16string& line = program_lines_[index % program_lines_.size()];
    // Marks are not printed and so not counted, but the space after the last word is: x = 1 is
    // stored as nine characters and counts as six. Some line must fit the columns for the loop to
    // end.
    if (line.size() - std::ranges::count(line, typewriter_mark) <= columns) text += line + u'\n';
  }
  return text;
}

}  // namespace zelk::training
