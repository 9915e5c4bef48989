// The text of a technical manual: sentences that name functions, files and options, and listings of programs.
#pragma once

#include <string>
#include <vector>

#include "training/corpus/random.h"

namespace zelk::training {

class ManualText {
 public:
  // Reads the sources of Debian's package `python3.11-doc`; throws when it is not installed.
  ManualText();

  // Paragraphs of at least `length` characters in all, one a line, with the marks of markup.h.
  std::u16string paragraphs(std::size_t length, Random& random) const;
  // Lines of programs, all in typewriter type, none longer than `columns`.
  std::u16string listing(std::size_t length, std::size_t columns, Random& random) const;

 private:
  void read(const std::string& path);

  std::vector<std::u16string> paragraphs_;
  std::vector<std::u16string> program_lines_;
};

}  // namespace zelk::training
