// Finds the cheapest chain of cuts, about one pitch apart, through one segment of a line: a stretch between two white
// gaps that are nearly a pitch wide.
#pragma once

#include <vector>

#include "engine/layout/records/line_record.h"

namespace zelk {

// The columns by which a step may miss the pitch.
inline INT_THRESHOLD fpchop_cut_slack{"fpchop_cut_slack", 2, {0, 20}};

inline constexpr double unreachable_cost = 9999.0;

struct PitchCut {
  int x;  // A page column.
  FP_CHOP_TYPE kind;
};

struct CutChain {
  std::vector<PitchCut> cuts;  // From left to right; empty when there is no chain.
  double cost = unreachable_cost;
};

class CutChainFinder {
 public:
  // `margin` is how far outside the segment its first and last cut may lie.
  explicit CutChainFinder(int margin) : margin_(margin) {}

  // From `start` up to `end`, in columns of the line's profiles.
  void set_segment(BK_LINE& line, int start, int end);
  // Opens the ink to cuts wherever two blank runs lie a whole number of pitches apart with nothing blank between them.
  void mark_expected_cuts(int tolerance, int pitch);
  // Valid until the next call.
  const CutChain& find_best_cut_path(int pitch);

 private:
  struct Column {
    FP_CHOP_TYPE kind = FPCHOP_BLANK;
    int blanks_before = 0;
    int blanks_after = 0;
    // The best chain that ends here, and the deviations of its steps.
    int count = 0;
    int predecessor = -1;
    double cost = 0;
    double sum = 0;
    double squares = 0;
  };

  struct BlankRun {
    int start;
    int end;
  };

  int size() const { return static_cast<int>(columns_.size()); }
  void mark_ink_borders();
  void find_blank_runs();
  void mark_cuts_after(int run_index, int tolerance, int pitch);
  void open_ink(int start, int end);
  void extend_chains_to(int index, int pitch);

  int margin_;
  BK_LINE* line_ = nullptr;
  int first_column_ = 0;  // The profile column of columns_[0].
  std::vector<Column> columns_;
  std::vector<BlankRun> blank_runs_;
  CutChain chain_;
};

}  // namespace zelk
