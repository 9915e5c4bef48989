// Trains the judge that says whether neighbouring columns are read by rows or one after the other.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "host/page/tables/columns/column_pairs.h"
#include "training/columns/samples.h"
#include "training/look_alikes/boosted_trees.h"

namespace zelk::training {

struct TrueOrder {
  bool by_rows = false;
  std::string part;  // of the page, in which the pair stands
};

// Nothing for a gap within a line, or where the order is neither.
std::optional<TrueOrder> true_order_of(const ColumnPair& pair, const ColumnsSample& sample);

// Returns the contents of the judge's file.
std::vector<std::uint8_t> train_column_judge(std::span<const ColumnsSample> samples, const BoostingPlan& plan);

struct ColumnsReport {
  std::string part;
  bool by_rows = false;
  int pairs = 0;
  int misjudged = 0;
};

// Leaves some kinds of parts out in turn, and counts the errors on them.
std::vector<ColumnsReport> test_column_judge(std::span<const ColumnsSample> samples, const BoostingPlan& plan);

}  // namespace zelk::training
