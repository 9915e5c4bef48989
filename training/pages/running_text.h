// English text to fill pages with: real sentences, salted with the figures, names and signs that documents have.
#pragma once

#include <string>
#include <vector>

#include "training/corpus/random.h"
#include "training/pages/rendered_page.h"
#include "training/pages/token_patterns.h"

namespace zelk::training {

// Decides what the sentences are salted with.
enum class Subject { book, business, computing };

// All its texts may hold the marks of markup.h.
class RunningText {
 public:
  // Reads the prose of Debian's package `fortunes`; throws when it is not installed.
  RunningText();

  // Paragraphs of at least `length` characters in all, one a line.
  std::u16string paragraphs(std::size_t length, bool typographic, Random& random,
                            Subject subject = Subject::book) const;
  std::u16string heading(Random& random) const;
  // What stands on a line of its own: a page number, a numeral, "CHAPTER XIV".
  std::u16string lone_line(Random& random) const;
  // Rows of a label and figures, with tabs between.
  std::u16string table(int rows, int columns, Random& random) const;
  // Lines as in a list of orders or contacts: a few words, and amounts, codes or addresses.
  std::u16string records(std::size_t length, Random& random) const;

  // What all this is made of: plain prose of a sentence or a few, and words and names.
  const std::vector<std::u16string>& passages() const { return passages_; }
  const TokenPatterns& patterns() const { return patterns_; }

 private:
  struct Sources;
  explicit RunningText(Sources sources);
  static Sources read_sources();

  std::u16string salted_passage(Subject subject, float salt, float small_capitals, Random& random) const;

  std::vector<std::u16string> passages_;
  TokenPatterns patterns_;
};

// Curly quotes and dashes for their typewriter forms, except in typewriter type.
std::u16string with_typographic_marks(std::u16string_view text);

// A full page of running text in a random design; the same seed gives the same page.
RenderedPage random_page(const RunningText& source, const std::vector<FontEntry>& fonts, std::uint64_t seed,
                         float severity = 1);

}  // namespace zelk::training
