// Ruled tables of any contents whose rows are known, as the judge of rows is asked about them. They are set, but
// neither printed nor read, so thousands take seconds.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "host/page/tables/cells/row_judge.h"
#include "training/columns/entries.h"

namespace zelk::training {

struct RowsSample {
  struct Row {
    int first_baseline = 0;
    int last_baseline = 0;
  };

  std::string kind;
  std::vector<std::unique_ptr<TextPiece>> pieces;  // to which the ruled rows point
  std::vector<RuledRow> ruled_rows;
  std::vector<std::vector<Row>> rows;  // within each of them, from the top down
  bool may_begin_with_headings = false;
};

class DrawnRows {
 public:
  // Throws when the text or the fonts are not installed.
  DrawnRows();

  // The same seed gives the same table.
  RowsSample table(std::uint64_t seed) const;

 private:
  Entries entries_;
  std::vector<std::string> fonts_;
};

}  // namespace zelk::training
