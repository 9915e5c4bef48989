// Pages of columns whose order is known: tables, which are read by rows, and texts, lists and addresses that stand
// beside each other, which are read one after the other. What stands in them is drawn by lot, so that no kind of page
// is learnt by heart.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "training/columns/entries.h"
#include "training/corpus/font_catalogue.h"
#include "training/pages/rendered_page.h"

namespace zelk::training {

struct ColumnsPage {
  RenderedPage printed;
  std::vector<std::string> parts;  // what each is; TrueLine::paragraph is an index into it
};

class PracticeColumns {
 public:
  // Throws when the text or the fonts are not installed.
  PracticeColumns();

  // The same seed gives the same page.
  ColumnsPage page(std::uint64_t seed) const;

 private:
  Entries entries_;
  std::vector<FontEntry> fonts_;
};

}  // namespace zelk::training
