// A straight line traced through the cells of the clump grid from one sample per cell, with gaps allowed: a row of
// dots, or the aligned ends of text lines. "Along" is x for a horizontal line and y for a vertical one.
#pragma once

#include <memory>
#include <vector>

#include "engine/model/model_fwd.h"
#include "host/base/box.h"
#include "host/base/statistics.h"

namespace zelk {

inline constexpr int grid_cell_size = 16;

struct LINE_PART {
  int across = 0;
  int along = 0;
  int step = 0;       // The index of its cell along the line.
  int thickness = 0;  // Of the rule, or of the white beside the edge.
};

class BRK_LINE : public DLIST_PTR {
 public:
  double at(double along) const { return slope * along + intercept; }
  double distance(int across, int along) const { return std::abs(at(along) - across); }
  int part_count() const { return static_cast<int>(parts.size()); }
  bool runs_beside(const BRK_LINE& other) const { return std::min(last, other.last) > std::max(first, other.first); }

  // A text line spans about two steps, so of two samples that close only the one that fits better is kept. True when
  // the part was appended without such a contest.
  bool add_part(const LINE_PART& part);

  void fit() { fit_with_slope(samples_.m()); }
  void fit_with_slope(double new_slope);
  // After `parts` has been edited; keeps the slope.
  void refit();
  bool is_good(double max_rms) const;
  // Moves the parts from there on to a new line.
  std::unique_ptr<BRK_LINE> split_at(int along);

  std::vector<LINE_PART> parts;  // By ascending step.
  double slope = 0;
  double intercept = 0;
  double rms = 0;
  int first = 0;  // Its extent along.
  int last = 0;
  int blocked_steps = 0;   // Cells crossed in which text runs through the line...
  int pending_blocks = 0;  // ...and those met since the last part.
  bool is_separator = false;

 protected:
  std::vector<LINE_PART>::iterator place_for(int step);

 private:
  void keep_better(LINE_PART& old_part, const LINE_PART& part);
  void extend_to(int along);

  LINLSQ samples_;
  bool replaced_ = true;  // The last part went through a contest.
};

using BRK_LINE_LIST = DLIST<BRK_LINE>;

// A horizontal rule, solid or of specks.
class BrokenRule : public BRK_LINE {
 public:
  explicit BrokenRule(double level) : reference(level) {}

  // Fits nothing. `spacing` is that of the dots in the cell, or 0.
  void add_rule_part(LINE_PART part, int spacing);
  void fit_rule();
  // Drops the stray parts at both ends and averages the dot spacing. False when too little is left.
  bool trim_sparse_ends();

  bool carries(const I2BOX& speck) const;
  // A glyph that the rule passes through.
  bool is_crossed_by(const I2BOX& glyph) const;
  int delete_clumps_on_line(CLUMP_LIST& clumps) const;
  // Those within a dot spacing of the columns from `left` to `right`.
  int count_clumps_on_line_in_range(const CLUMP_LIST& clumps, int left, int right) const;

  double reference;  // Its y at the left edge of the grid.
  double mean_thickness = 0;
  int dot_spacing = 0;
  int weighted_parts = 0;  // Those that came with a dot spacing.
  bool dotted = false;
};

// The vertical lines of a page; edges and gaps are sorted by intercept.
struct Alignments {
  BRK_LINE_LIST left_edges;
  BRK_LINE_LIST right_edges;
  BRK_LINE_LIST gaps;        // Between the cells of fixed-pitch text.
  BRK_LINE_LIST separators;  // Where a left and a right edge coincide, as on a thin rule.
};

}  // namespace zelk
