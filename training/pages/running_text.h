// English text to fill pages with: real sentences, salted with the figures, names and signs that documents have.
#pragma once

#include <string>
#include <vector>

#include "training/corpus/random.h"
#include "training/pages/rendered_page.h"

namespace zelk::training {

class RunningText {
 public:
  // Reads the prose of Debian's package `fortunes`; throws when it is not installed.
  RunningText();

  // Paragraphs of at least `length` characters in all, one a line, with emphasis between underscores.
  std::u16string paragraphs(std::size_t length, bool typographic, Random& random) const;
  std::u16string heading(Random& random) const;
  // Rows of a label and figures, with tabs between.
  std::u16string table(int rows, int columns, Random& random) const;

 private:
  std::u16string salted_passage(float salt, Random& random) const;
  std::u16string filled_in(std::u16string_view pattern, Random& random) const;
  std::u16string made_up_name(Random& random) const;

  std::vector<std::u16string> passages_;
  std::vector<std::u16string> long_words_;
};

// A full page of running text in a random design; the same seed gives the same page.
RenderedPage random_page(const RunningText& source, const std::vector<FontEntry>& fonts, std::uint64_t seed,
                         float severity = 1);

}  // namespace zelk::training
