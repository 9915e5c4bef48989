// Keeps lines from growing across the aligned ends of other lines. This is off unless a tunable asks for it.
#pragma once

namespace zelk {

struct Alignments;

// Makes the edges known to column_edge_between for as long as it lives. The lists must not change meanwhile.
class ColumnEdgeScope {
 public:
  explicit ColumnEdgeScope(const Alignments& alignments);
  ColumnEdgeScope(const ColumnEdgeScope&) = delete;
  ColumnEdgeScope& operator=(const ColumnEdgeScope&) = delete;
  ~ColumnEdgeScope();
};

// Whether an edge runs between the two columns somewhere between the two rows.
bool column_edge_between(int from_x, int to_x, double top, double bottom);

// The same for the gap between two stretches of columns, in either order; false when they overlap.
bool column_edge_separates(int left_a, int right_a, int left_b, int right_b, double top, double bottom);

}  // namespace zelk
