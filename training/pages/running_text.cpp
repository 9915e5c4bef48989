#include "training/pages/running_text.h"

#include <algorithm>
#include <fstream>
#include <sstream>
#include <stdexcept>

namespace zelk::training {

namespace {

constexpr std::string_view prose_folder = "/usr/share/games/fortunes/";
constexpr std::string_view prose_files[] = {"literature", "wisdom", "people",   "politics", "science", "law",
                                            "education",  "work",   "medicine", "art",      "news",    "humorists"};

// In a pattern, # is any figure, 9 one that is not zero, A a capital, a a small letter and N a name.
constexpr std::u16string_view oddities[] = {
    u"N",       u"N",          u"N",       u"N",          u"N",       u"N,",   u"A. N",      u"N's",
    u"(N)",     u"N-N",        u"9",       u"9#",         u"9##",     u"1###", u"19##,",     u"20##",
    u"9,###",   u"9#.#%",      u"$9##.##", u"£9#",        u"(9#)",    u"[9]",  u"9#-9#",     u"9/9#/##",
    u"9#:##",   u"p. 9##",     u"0.##",    u"9#th",       u"(a)",     u"AAA",  u"A.A.",      u"AA-9#",
    u"&",       u"§ 9#",       u"9#°",     u"II",         u"III.",    u"XIV",  u"VI,",       u"N*",
    u"a@N.org", u"9 + 9 = 9#", u"N/N",     u"$9,###,###", u"(9,###)", u"•",    u"N.N@N.com", u"www.N.com",
    u"AAAAA",   u"9½",         u"N—N",     u"9##-####",   u"Mr. N",   u"N.",   u"N;",
};

constexpr std::u16string_view table_entries[] = {
    u"9",     u"9#",     u"9##",    u"9,###",   u"9#,###", u"9##,###", u"$9,###", u"$ 9##",        u"(9##)",
    u"(9.#)", u"9#.#",   u"9.##",   u"0.###",   u"9#%",    u"9.#%",    u"-9.#",   u"(0#/1#/20##)", u"20##",
    u"9#.#x", u"$9#.##", u"AA20##", u"(AAA.A)", u"A",      u"N",       u"—",      u"N/A",
};

bool is_letter(char16_t c) { return (c >= u'a' && c <= u'z') || (c >= u'A' && c <= u'Z'); }
char16_t upper(char16_t c) { return c >= u'a' && c <= u'z' ? c - u'a' + u'A' : c; }

// Leaves out tables, drawings and anything else that is not plain sentences.
bool is_prose(std::u16string_view passage) {
  const auto is_plain = [](char16_t c) { return c >= u' ' && c <= u'z' && c != u'_' && c != u'`' && c != u'\\'; };
  // Spaced ellipses are far commoner here than in print, where a lone dot is mostly a speck.
  return passage.size() > 40 && passage.find(u" .") == passage.npos && std::ranges::all_of(passage, is_plain) &&
         std::ranges::count_if(passage, is_letter) * 10 > std::ssize(passage) * 7;
}

std::u16string with_typographic_marks(std::u16string_view text) {
  std::u16string result;
  for (const char16_t c : text) {
    const bool opens =
        result.empty() || std::u16string_view(u" \n([“").find(result.back()) != std::u16string_view::npos;
    if (c == u'-' && result.ends_with(u'-'))
      result.back() = u'—';
    else
      result += c == u'"' ? (opens ? u'“' : u'”') : c == u'\'' ? (opens ? u'‘' : u'’') : c;
  }
  return result;
}

}  // namespace

RunningText::RunningText() {
  for (const std::string_view name : prose_files) {
    const std::string path = std::string(prose_folder) + std::string(name);
    std::ifstream file(path);
    if (!file) throw std::runtime_error("cannot read " + path);
    std::u16string passage;
    for (std::string line; std::getline(file, line);) {
      if (line == "%") {
        if (is_prose(passage)) passages_.push_back(passage);
        passage.clear();
      } else if (!line.starts_with("\t\t--")) {  // names the author
        std::istringstream words(line);
        for (std::string bytes; words >> bytes;) {
          const std::u16string word(bytes.begin(), bytes.end());
          passage += word + u' ';
          if (word.size() >= 6 && std::ranges::all_of(word, is_letter)) long_words_.push_back(word);
        }
      }
    }
  }
}

// The start of one word and the end of another: it can be pronounced, but no dictionary has it.
std::u16string RunningText::made_up_name(Random& random) const {
  std::u16string name = random.pick(long_words_).substr(0, random.between(2, 4));
  const std::u16string& ending = random.pick(long_words_);
  name += ending.substr(ending.size() - random.between(2, 5));
  name[0] = upper(name[0]);
  return name;
}

std::u16string RunningText::filled_in(std::u16string_view pattern, Random& random) const {
  std::u16string text;
  for (const char16_t c : pattern) {
    if (c == u'N')
      text += made_up_name(random);
    else if (c == u'#' || c == u'9')
      text += random.between(c == u'#' ? u'0' : u'1', u'9');
    else if (c == u'A' || c == u'a')
      text += c + random.below(26);
    else
      text += c;
  }
  return text;
}

std::u16string RunningText::salted_passage(float salt, Random& random) const {
  const std::u16string& passage = random.pick(passages_);
  const bool is_shouted = random.chance(0.02f);
  const float emphasis = random.chance(0.04f) ? 1 : 0.03f;
  const bool has_single_quotes = random.chance(0.25f);
  std::u16string text;
  for (std::size_t start = 0, end = 0; (end = passage.find(u' ', start)) != passage.npos; start = end + 1) {
    if (random.chance(salt)) text += filled_in(random.pick(oddities), random) + u' ';
    std::u16string word = passage.substr(start, end - start);
    if (is_shouted) std::ranges::transform(word, word.begin(), upper);
    if (has_single_quotes) std::ranges::replace(word, u'"', u'\'');
    text += (random.chance(emphasis) ? u'_' + word + u'_' : word) + u' ';
  }
  return text;
}

std::u16string RunningText::paragraphs(std::size_t length, bool typographic, Random& random) const {
  const float salt = random.log_uniform(0.03f, 0.3f);
  std::u16string text;
  while (text.size() < length) {
    for (int count = random.between(1, 6); count > 0; --count) text += salted_passage(salt, random);
    text.back() = u'\n';
  }
  return typographic ? with_typographic_marks(text) : text;
}

std::u16string RunningText::heading(Random& random) const {
  const bool in_capitals = random.chance(0.5f);
  std::u16string text;
  for (int count = random.between(2, 4); count > 0; --count) {
    std::u16string word = random.pick(long_words_);
    std::transform(word.begin(), in_capitals ? word.end() : word.begin() + 1, word.begin(), upper);
    text += (text.empty() ? u"" : u" ") + word;
  }
  return text;
}

std::u16string RunningText::table(int rows, int columns, Random& random) const {
  std::vector<std::u16string_view> usual_entries;
  for (int column = 0; column < columns; ++column) usual_entries.push_back(random.pick(table_entries));
  std::u16string text;
  for (int row = 0; row < rows; ++row) {
    std::u16string label = random.chance(0.25f) ? made_up_name(random) : random.pick(long_words_);
    label[0] = upper(label[0]);
    text += label;
    for (const std::u16string_view usual : usual_entries)
      text += u" \t " + filled_in(random.chance(0.7f) ? usual : random.pick(table_entries), random);
    text += u'\n';
  }
  return text;
}

RenderedPage random_page(const RunningText& source, const std::vector<FontEntry>& fonts, std::uint64_t seed,
                         float severity) {
  constexpr float most_characters_per_square_em = 2.6f;
  Random random(seed);
  PageDesign design = random_design(fonts, random, severity);
  if (random.chance(0.6f)) design.title = source.heading(random);
  const float square_ems = design.width * design.height / (design.em_pixels() * design.em_pixels());
  const bool typographic = design.justified || random.chance(0.4f);
  return render_page(source.paragraphs(square_ems * most_characters_per_square_em, typographic, random), design);
}

}  // namespace zelk::training
