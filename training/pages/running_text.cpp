/*
 * Makes English text for training pages. Passages of prose, single words and names are read from
 * the fortunes files once, at construction, and do not change afterwards; each variation comes
 * from the caller's Random. For running text, salted_passage puts tokens and markup marks among
 * the words of a passage, and paragraphs joins such passages into lines and may turn typewriter
 * signs into typographic ones as the last step. Headings, lone lines, tables and records are
 * filled in from patterns instead. random_page draws a design first, then as much text as its area
 * calls for.
 */
#include "training/pages/running_text.h"

#include <algorithm>
#include <fstream>
#include <span>
#include <sstream>
#include <stdexcept>

#include "training/pages/markup.h"

namespace zelk::training {

namespace {

constexpr std::string_view prose_folder = "/usr/share/games/fortunes/";
constexpr std::string_view prose_files[] = {"literature", "wisdom", "people",   "politics", "science", "law",
                                            "education",  "work",   "medicine", "art",      "news",    "humorists"};
// A line that begins so tells who said the passage: it is kept out of the passage, and names are
// taken from nowhere else.
constexpr std::string_view author_lead = "\t\t--";

// How often a word is preceded by something else. With more, the model would trust "ahnost" beside "almost".
constexpr float min_salt = 0.015f;
constexpr float max_salt = 0.15f;

// Repeated entries are weights: half of what salts business text is figures. The arrays are static
// because the returned span points into them.
std::span<const TokenKind> salt_of(Subject subject) {
  using enum TokenKind;
  static constexpr TokenKind of_books[] = {name, reference};
  static constexpr TokenKind of_business[] = {name, name, figure, figure, figure, figure, code, address};
  static constexpr TokenKind of_computing[] = {name, figure, code, address, address, identifier, identifier};
  if (subject == Subject::book) return of_books;
  return subject == Subject::business ? std::span<const TokenKind>(of_business) : of_computing;
}

bool is_small_ascii(char16_t c) { return c >= u'a' && c <= u'z'; }
bool is_ascii_letter(char16_t c) { return is_small_ascii(c) || (c >= u'A' && c <= u'Z'); }

// Leaves out tables, drawings and anything else that is not plain sentences.
bool is_prose(std::u16string_view passage) {
  // The range from space to z shuts out tabs, braces and bars, and also bytes beyond ASCII.
  // Further down, more than seven characters in ten must be letters, and spaces are not: 100
  // characters need at least 71.
  const auto is_plain = [](char16_t c) { return c >= u' ' && c <= u'z' && c != u'_' && c != u'`' && c != u'\\'; };
  // Spaced ellipses are far commoner here than in print, where a lone dot is mostly a speck.
  return passage.size() > 40 && passage.find(u" .") == passage.npos && std::ranges::all_of(passage, is_plain) &&
         std::ranges::count_if(passage, is_ascii_letter) * 10 > std::ssize(passage) * 7;
}

bool is_name(std::u16string_view word) {
  return word.size() >= 4 && word[0] >= u'A' && word[0] <= u'Z' && std::ranges::all_of(word.substr(1), is_small_ascii);
}

// A book sets a dash close between its words, where the typist has left spaces.
std::u16string with_closed_dashes(std::u16string text) {
  // Before a quotation mark one space stays, since with_typographic_marks would take a quote right
  // after a dash for a closing one: said -- "no" becomes said-- "no".
  for (std::size_t at = 0; (at = text.find(u" -- ", at)) != text.npos;) {
    const bool before_mark = at + 4 < text.size() && !is_ascii_letter(text[at + 4]);
    text.replace(at, 4, before_mark ? u"-- " : u"--");
  }
  return text;
}

}  // namespace

std::u16string with_typographic_marks(std::u16string_view text) {
  constexpr char16_t before_opening[] = {u' ', u'\n', u'(', u'[', u'“', emphasis_mark, small_capitals_mark};
  std::u16string result;
  bool is_typed = false;
  for (const char16_t c : text) {
    // Typewriter type lasts from its mark to the next space or line feed, so the two hyphens of an
    // option such as --all stay as they are.
    is_typed = c == typewriter_mark || (is_typed && c > u' ');
    // Looks at what has been written, not at the input, so that a single quote right after an
    // opening double one opens too. An apostrophe inside a word becomes a closing quote.
    const bool opens = result.empty() || std::ranges::count(before_opening, result.back()) > 0;
    if (is_typed)
      result += c;
    else if (c == u'-' && result.ends_with(u'-'))
      result.back() = u'—';
    else
      result += c == u'"' ? (opens ? u'“' : u'”') : c == u'\'' ? (opens ? u'‘' : u'’') : c;
  }
  return result;
}

struct RunningText::Sources {
  // Each on one line, with a space after every word, the last included; salted_passage finds the
  // words by that space.
  std::vector<std::u16string> passages;
  std::vector<std::u16string> words;
  std::vector<std::u16string> names;
};

RunningText::Sources RunningText::read_sources() {
  Sources sources;
  for (const std::string_view name : prose_files) {
    const std::string path = std::string(prose_folder) + std::string(name);
    std::ifstream file(path);
    if (!file) throw std::runtime_error("cannot read " + path);
    std::u16string passage;
    for (std::string line; std::getline(file, line);) {
      // A passage is judged and stored only at the % line that ends it.
      if (line == "%") {
        if (is_prose(passage)) sources.passages.push_back(passage);
        passage.clear();
        continue;
      }
      std::istringstream words(line);
      for (std::string bytes; words >> bytes;) {
        const std::u16string word(bytes.begin(), bytes.end());
        if (!line.starts_with(author_lead)) passage += word + u' ';
        if (line.starts_with(author_lead) && is_name(word)) sources.names.push_back(word);
        // Author lines and passages that is_prose turns down supply words as well. A word with
        // punctuation attached is not taken.
        if (word.size() > 3 && std::ranges::all_of(word, is_small_ascii)) sources.words.push_back(word);
      }
    }
  }
  // Each once, so that the rare ones come up.
  for (std::vector<std::u16string>* list : {&sources.names, &sources.words}) {
    std::ranges::sort(*list);
    list->erase(std::unique(list->begin(), list->end()), list->end());
  }
  return sources;
}

RunningText::RunningText() : RunningText(read_sources()) {}

RunningText::RunningText(Sources sources)
    : passages_(std::move(sources.passages)), patterns_(std::move(sources.words), std::move(sources.names)) {}

std::u16string RunningText::salted_passage(Subject subject, float salt, float small_capitals, Random& random) const {
  std::u16string passage = random.pick(passages_);
  if (subject == Subject::book) passage = with_closed_dashes(std::move(passage));
  if (random.chance(0.02f)) passage = in_capitals(std::move(passage));
  if (random.chance(0.25f)) std::ranges::replace(passage, u'"', u'\'');
  // Old books have many more semicolons than our sources.
  const float semicolons = subject == Subject::book ? 0.2f : 0;
  // Usually about 3 words in 100 are emphasised, but in 4 passages of 100 it is all those not set
  // in small capitals.
  const float emphasis = random.chance(0.04f) ? 1 : 0.03f;

  std::u16string text;
  for (std::size_t start = 0, end = 0; (end = passage.find(u' ', start)) != passage.npos; start = end + 1) {
    // A token goes in front of a word, never in its place, so the sentence stays whole.
    if (random.chance(salt)) {
      const TokenKind kind = random.pick(salt_of(subject));
      if (kind == TokenKind::name && random.chance(small_capitals)) text += small_capitals_mark;
      if (kind == TokenKind::identifier || (kind == TokenKind::address && random.chance(0.3f))) text += typewriter_mark;
      text += patterns_.token(kind, random) + u' ';
    }
    std::u16string word = passage.substr(start, end - start);
    if (word.ends_with(u',') && random.chance(semicolons)) word.back() = u';';
    // With small_capitals at 0.5, half the passages open with a word in them, and further on 1
    // word in 40 has them.
    if (random.chance(start == 0 ? small_capitals : small_capitals / 20))
      text += small_capitals_mark + word;
    else
      text += random.chance(emphasis) ? emphasis_mark + word + emphasis_mark : word;
    text += u' ';
  }
  return text;
}

std::u16string RunningText::paragraphs(std::size_t length, bool typographic, Random& random, Subject subject) const {
  // Drawn once, so that one text is salted evenly. Subjects other than books get from 0.024 to
  // 0.24 tokens a word.
  const float salt = random.log_uniform(min_salt, max_salt) * (subject == Subject::book ? 1 : 1.6f);
  const float small_capitals = subject == Subject::book && random.chance(0.25f) ? 0.5f : 0;
  std::u16string text;
  while (text.size() < length) {
    for (int count = random.between(1, 6); count > 0; --count)
      text += salted_passage(subject, salt, small_capitals, random);
    text.back() = u'\n';
  }
  return typographic ? with_typographic_marks(text) : text;
}

std::u16string RunningText::heading(Random& random) const {
  // One form serves the whole heading, which has two to four words.
  const std::u16string_view word = random.chance(0.5f) ? u"<WORD>" : u"<Word>";
  std::u16string pattern(word);
  for (int count = random.between(1, 3); count > 0; --count) pattern.append(u" ").append(word);
  return patterns_.filled_in(pattern, random);
}

std::u16string RunningText::lone_line(Random& random) const {
  // 9# gives a number from 10 to 99, as 9 is never 0. Braces keep the letters of a word such as
  // CHAPTER from being read as pattern signs.
  constexpr std::u16string_view lines[] = {u"9",
                                           u"9#",
                                           u"9#",
                                           u"9##",
                                           u"1##",
                                           u"<roman>",
                                           u"<roman>.",
                                           u"<small roman>",
                                           u"{CHAPTER|BOOK|PART|PLATE|Chapter} <roman>",
                                           u"{FIG.|Fig.|Table|Page} 9#",
                                           u"<year>",
                                           u"[ 9# ]",
                                           u"- 9# -",
                                           u"<Word>"};
  return patterns_.filled_in(random.pick(lines), random);
}

std::u16string RunningText::table(int rows, int columns, Random& random) const {
  constexpr std::u16string_view labels[] = {u"<Word>", u"<Word>", u"N", u"<WORD>"};
  const std::u16string_view label = random.pick(labels);
  // Each column keeps one pattern that about 70 cells in 100 follow, so that it looks alike from
  // row to row; the others draw from all cell patterns.
  std::vector<std::u16string_view> usual_entries;
  for (int column = 0; column < columns; ++column)
    usual_entries.push_back(TokenPatterns::pattern(TokenKind::cell, random));
  std::u16string text;
  for (int row = 0; row < rows; ++row) {
    text += patterns_.filled_in(label, random);
    for (const std::u16string_view usual : usual_entries) {
      text += u" \t ";
      text += random.chance(0.7f) ? patterns_.filled_in(usual, random) : patterns_.token(TokenKind::cell, random);
    }
    text += u'\n';
  }
  return text;
}

std::u16string RunningText::records(std::size_t length, Random& random) const {
  using enum TokenKind;
  constexpr TokenKind kinds[] = {figure, cell, cell, code, code, address, address};
  constexpr std::u16string_view words[] = {u"<Word>", u"<word>", u"<word>", u"<Word>:", u"N"};
  // Two kinds, possibly the same, serve the whole text, so that its lines resemble each other.
  const TokenKind own_kinds[] = {random.pick(kinds), random.pick(kinds)};
  std::u16string text;
  while (text.size() < length) {
    for (int count = random.between(1, 3); count > 0; --count) {
      if (random.chance(0.7f)) text += patterns_.filled_in(random.pick(words), random) + u' ';
      text += patterns_.token(random.pick(own_kinds), random) + u' ';
    }
    text.back() = u'\n';
  }
  return text;
}

RenderedPage random_page(const RunningText& source, const std::vector<FontEntry>& fonts, std::uint64_t seed,
                         float severity) {
  constexpr float max_characters_per_square_em = 2.6f;
  // One generator serves design, heading and text in turn, so an added or moved draw changes the
  // page that a seed gives.
  Random random(seed);
  PageDesign design = random_design(fonts, random, severity);
  if (random.chance(0.6f)) design.title = source.heading(random);
  // The page area in squares of the type size: 2000 by 3000 pixels with an em of 40 make 3750,
  // which calls for 9750 characters.
  const float square_ems = design.width * design.height / (design.em_pixels() * design.em_pixels());
  const bool typographic = design.justified || random.chance(0.4f);
  return render_page(source.paragraphs(square_ems * max_characters_per_square_em, typographic, random), design);
}

}  // namespace zelk::training
