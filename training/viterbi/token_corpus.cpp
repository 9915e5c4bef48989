// Mixes the sources of tokens. One model serves all languages, so each source gets a fixed share whatever its size.

#include "training/viterbi/token_corpus.h"

#include <algorithm>
#include <fstream>
#include <stdexcept>

#include "host/language/character_classes.h"
#include "training/corpus/alphabet.h"
#include "training/pages/manual_text.h"
#include "training/pages/markup.h"
#include "training/pages/running_text.h"
#include "training/pages/translated_text.h"

namespace zelk::training {
namespace {

using Tokens = std::vector<std::u16string>;

struct Source {
  const char* path;
  double share;
};

constexpr double english_prose_share = 0.62;
constexpr Source prose_files[] = {
    {"/usr/share/games/fortunes/de/zitate", 0.10},
    {"/usr/share/games/fortunes/es/sabiduria.fortunes", 0.03},
    {"/usr/share/games/fortunes/es/vida.fortunes", 0.03},
    {"/usr/share/games/fortunes/es/arte.fortunes", 0.02},
};
constexpr double share_of_translated_language = 0.007;
constexpr std::size_t translated_length = 200'000;
constexpr Source word_lists[] = {
    {"/usr/share/dict/american-english", 0.05},
    {"/usr/share/dict/french", 0.05},
    {"/usr/share/dict/ngerman", 0.025},
    {"/usr/share/dict/spanish", 0.025},
};

// Prose and word lists have few abbreviations and units, so that "Pl." would be read as "PI." and "s. o." as "s. 0.".
constexpr double abbreviation_share = 0.008;
Tokens abbreviations(Random& random) {
  constexpr std::u16string_view shapes[] = {u"Aa.", u"a.", u"A.", u"aa.", u"a.a.", u"aa/a", u"µa/a", u"a/aaa"};
  constexpr int letters = 26;
  Tokens tokens(16000);
  for (std::u16string& token : tokens) {
    token = random.pick(shapes);
    for (char16_t& c : token) {
      if (c == u'a' || c == u'A') c += random.below(letters);
    }
  }
  return tokens;
}

// Who makes up codes in `token_patterns.cpp` mostly keeps clear of I, so that "I0012" would be read as "l0012".
constexpr double article_number_share = 0.0007;
Tokens article_numbers(Random& random) {
  constexpr int letters = 26;
  Tokens numbers(2000);
  for (std::u16string& number : numbers) {
    const std::u16string zeros(random.between(0, 4), u'0');
    number = static_cast<char16_t>(u'A' + random.below(letters)) + zeros;
    for (int figures = random.between(2, 4); figures > 0; --figures) number += random.between(u'0', u'9');
  }
  return numbers;
}

constexpr double corpus_size = 2e6;  // tokens
constexpr double all_capitals_share = 0.04;
constexpr int english_batches = 4000;
constexpr std::size_t batch_length = 10000;

Tokens split(std::u16string_view text) {
  Tokens tokens(1);
  for (const char16_t ch : text) {
    if (ch > u' ') {
      tokens.back() += ch;
    } else if (!tokens.back().empty()) {
      tokens.emplace_back();
    }
  }
  std::erase(tokens, u"");
  return tokens;
}

Tokens read_tokens(const std::string& path) {
  std::ifstream file(path);
  if (!file) throw std::runtime_error("cannot read " + path);
  std::u16string text;
  for (std::string line; std::getline(file, line);) {
    const std::size_t start = line.find_first_not_of(" \t");
    const bool names_author = start != line.npos && line.compare(start, 2, "--") == 0;
    if (line != "%" && !names_author) text += to_utf16(line) + u' ';
  }
  return split(text);
}

Tokens english_prose() {
  const RunningText prose;
  const ManualText manual;
  Random random(1);
  std::u16string text;
  for (int batch = 0; batch < english_batches; ++batch) {
    text += prose.paragraphs(batch_length / 2, batch % 2 == 0, random, Subject::book);
    text += prose.paragraphs(batch_length / 3, batch % 2 == 0, random, Subject::business);
    text += prose.records(batch_length / 8, random);
    text += prose.paragraphs(batch_length / 20, false, random, Subject::computing);
    text += manual.paragraphs(batch_length / 20, random);
    text += manual.listing(batch_length / 30, batch_length, random);
  }
  Tokens tokens = split(text);
  MarkupReader markup;
  for (std::u16string& token : tokens) token = markup.read(token).text;
  return tokens;
}

double once(const std::u16string&) { return 1; }
// A list has each word once, but text has the short ones far more often.
double by_shortness(const std::u16string& word) { return 1.0 / static_cast<double>(word.size() * word.size()); }

void add_source(ClassCounts& counts, Tokens tokens, double share, double (*frequency)(const std::u16string&)) {
  double total = 0;
  for (const std::u16string& token : tokens) total += frequency(token);
  for (std::u16string& token : tokens) {
    const double weight = corpus_size * share * frequency(token) / total;
    counts.add_token(token, weight * (1 - all_capitals_share));
    std::ranges::transform(token, token.begin(), ChrUConv2Upper);
    counts.add_token(token, weight * all_capitals_share);
  }
}

}  // namespace

ClassCounts count_corpus() {
  ClassCounts counts;
  Random random(2);
  add_source(counts, english_prose(), english_prose_share, once);
  for (const auto& [path, share] : prose_files) add_source(counts, read_tokens(path), share, once);
  for (const LANGUAGES language : translated_languages()) {
    std::u16string text = TranslatedText(language).paragraphs(translated_length, 0, random);
    std::erase(text, emphasis_mark);
    add_source(counts, split(text), share_of_translated_language, once);
  }
  add_source(counts, abbreviations(random), abbreviation_share, once);
  add_source(counts, article_numbers(random), article_number_share, once);
  for (const auto& [path, share] : word_lists) add_source(counts, read_tokens(path), share, by_shortness);
  return counts;
}

}  // namespace zelk::training
