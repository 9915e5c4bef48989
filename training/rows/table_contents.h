// What stands in the cells of a ruled table.
#pragma once

#include <string>
#include <vector>

#include "training/columns/entries.h"

namespace zelk::training {

// Where rules stand below the headings of a table.
enum class RowRules { none, between_groups, between_rows };

struct TableContents {
  struct Column {
    Entries::Maker make;  // a line feed begins a part of a cell, such as the teacher below a lesson
    float blanks = 0;     // the share of its cells that are
    bool wraps = false;   // rather than being as wide as its longest entry
  };

  std::string kind;
  std::vector<Column> columns;
  int rows = 0;
  RowRules rules = RowRules::none;
  bool has_long_entries = false;
  bool has_wide_parts = false;  // those of a cell stand apart
};

TableContents random_contents(const Entries& entries, Random& random);

}  // namespace zelk::training
