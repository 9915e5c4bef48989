// The ink of outlines as runs, row by row or column by column.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"

namespace zelk {

// A run is an I2COORD that covers the pixels x .. y - 1 of its line.
class OutlineRuns {
 public:
  // Lines first .. end - 1 of the chain-code outlines of the list, with their subtrees.
  void setup(const POLY_BASE_ILIST& outlines, int first, int end);
  // The lines of the outline's box, with its subtree.
  void setup(const POLY_BASE& root);
  // Further outlines count once end() has been called.
  void add(const POLY_BASE& root);
  void end();
  void free();

  int num_of_runs() const { return static_cast<int>(crossings_.size() / 2); }
  // In ascending order; none outside the range. Valid until the next change.
  std::span<const I2COORD> scan_line(int line) const;

 protected:
  explicit OutlineRuns(bool by_columns) : by_columns_(by_columns) {}

 private:
  struct Crossing {
    std::uint16_t line;  // From first_.
    std::int16_t position;
  };

  void set_range(int first, int end);
  void add_steps(const POLY_STEP& outline);

  bool by_columns_;
  int first_ = 0;
  int line_count_ = 0;
  std::vector<Crossing> crossings_;
  std::vector<I2COORD> runs_;
  std::vector<int> first_run_;  // Of each line, and one past the last.
};

// Rows. A region counts with the outline that it was made from.
class POLY_STEP_RUN_IT : public OutlineRuns {
 public:
  POLY_STEP_RUN_IT() : OutlineRuns(false) {}
};

// Columns. Regions and what lies in them do not count.
class POLY_STEP_VRUN_IT : public OutlineRuns {
 public:
  POLY_STEP_VRUN_IT() : OutlineRuns(true) {}
};

}  // namespace zelk
