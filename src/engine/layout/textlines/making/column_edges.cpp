#include "engine/layout/textlines/making/column_edges.h"

#include <algorithm>
#include <vector>

#include "engine/layout/textlines/grid/broken_line.h"
#include "host/base/threshold.h"

namespace zelk {
namespace {

// No line crosses an edge that is shared by many lines.
BOOL_THRESHOLD makeline_respect_column_edges{"makeline_respect_column_edges", false};

// An edge runs along the very ends of the lines, so it may lie just inside them.
constexpr int edge_slack = 2;

// Stays where the last query left it, since the next is usually close by.
class EdgeCursor {
 public:
  explicit EdgeCursor(const BRK_LINE_LIST& edges) : edge_(edges.begin()) {}

  bool finds_edge(int from_x, int to_x, double top, double bottom) {
    if (!edge_) edge_.to_first();
    while (edge_ && !edge_.at_first() && edge_->at(top) >= from_x) --edge_;
    for (; edge_ && edge_->at(top) <= to_x; ++edge_) {
      const bool beside = std::min<double>(edge_->last, bottom) > std::max<double>(edge_->first, top);
      if (beside && edge_->at(top) >= from_x) return true;
    }
    return false;
  }

 private:
  BRK_LINE_LIST::const_iterator edge_;
};

std::vector<EdgeCursor> cursors;

}  // namespace

ColumnEdgeScope::ColumnEdgeScope(const Alignments& alignments) {
  cursors = {EdgeCursor(alignments.left_edges), EdgeCursor(alignments.right_edges)};
}

ColumnEdgeScope::~ColumnEdgeScope() { cursors.clear(); }

bool column_edge_between(int from_x, int to_x, double top, double bottom) {
  if (!makeline_respect_column_edges || from_x > to_x) return false;
  return std::ranges::any_of(cursors, [&](EdgeCursor& cursor) { return cursor.finds_edge(from_x, to_x, top, bottom); });
}

bool column_edge_separates(int left_a, int right_a, int left_b, int right_b, double top, double bottom) {
  const int gap_start = std::min(right_a, right_b);
  const int gap_end = std::max(left_a, left_b);
  return gap_start < gap_end && column_edge_between(gap_start - edge_slack, gap_end + edge_slack, top, bottom);
}

}  // namespace zelk
