// What the English practice pages say.
#pragma once

#include <string>

#include "training/pages/manual_text.h"
#include "training/pages/running_text.h"

namespace zelk::training {

// Throws when a text is not installed. Each function gives about `length` characters, and fits the design to them.
class EnglishPages {
 public:
  // Prose with running heads, chapter numerals and page numbers.
  std::u16string book(std::size_t length, bool typographic, PageDesign& design, Random& random) const;
  // A letter, a table, a list of records, a manual or a program.
  std::u16string office_paper(std::size_t length, PageDesign& design, Random& random) const;

 private:
  std::u16string title(Random& random) const;
  std::u16string table(std::size_t length, PageDesign& design, Random& random) const;

  RunningText prose_;
  ManualText manual_;
};

}  // namespace zelk::training
