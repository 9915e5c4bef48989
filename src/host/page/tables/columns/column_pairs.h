// Neighbouring columns of text, and what tells whether they are read by rows or one after the other.
#pragma once

#include <functional>
#include <span>
#include <string>
#include <vector>

#include "host/page/tables/unruled/text_pieces.h"

namespace zelk {

struct ColumnPair {
  // From the top down. What stands on one line of a column is one piece here.
  std::vector<TextPiece> left;
  std::vector<TextPiece> right;
  tagRECT white;              // between them, as far up and down as either of them goes on
  std::vector<float> inputs;  // of the judge, in the order of column_pair_inputs(); unknown ones are no numbers (NaN)
};

// A column may belong to two pairs, one on either side.
std::vector<ColumnPair> find_column_pairs(const Pieces& pieces, std::span<const RLINE> rules);

const std::vector<std::string>& column_pair_inputs();

// Lets a trainer see in what the pairs of a page are sought. Empty except in training.
inline std::function<void(const Pieces&, std::span<const RLINE>)> column_pair_observer;

}  // namespace zelk
