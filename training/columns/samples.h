// Pages of columns as the engine reads them, with the lines that were printed. The judge's inputs are measured on them
// when it is trained, so that they may change without reading all pages anew.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "host/page/rule_line.h"
#include "host/page/tables/unruled/text_pieces.h"

namespace zelk::training {

struct ColumnsSample {
  struct Line {
    tagRECT box;
    std::string part;  // what it belongs to, such as "table of words"
  };

  std::uint64_t seed = 0;
  std::vector<Line> lines;  // in the order in which they are read
  std::vector<TextPiece> pieces;
  std::vector<RLINE> rules;
};

// Lines that a person can look through.
std::string as_text(const ColumnsSample& sample);
// Throws when the file cannot be read or holds anything else.
std::vector<ColumnsSample> read_columns_samples(const std::string& path);

}  // namespace zelk::training
