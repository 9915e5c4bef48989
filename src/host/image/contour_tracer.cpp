// The bilevel tracer. It never looks at single pixels: the two ends of every run are vertical edges, one pass over
// each pair of rows tells which edge follows which, and a contour is a cycle of these links.
#include "host/image/contour_tracer.h"

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <deque>

#include "host/image/runs.h"

namespace zelk {
namespace {

// Edge 2n is the left end of run n and is walked upwards; edge 2n + 1 is its right end, walked downwards.
bool goes_down(int edge) { return (edge & 1) != 0; }

class Tracer {
 public:
  explicit Tracer(const RunTable& runs) : runs_(runs), next_edge_(2 * runs.size()), owner_(2 * runs.size()) {
    for (int y = runs.top(); y <= runs.bottom(); ++y) link_edges_at(y);
    steps_.resize(step_count_);
    for (int y = runs.bottom() - 1; y >= runs.top(); --y) trace_new_contours_in(y);
  }

  const std::vector<Contour*>& outermost() const { return outermost_; }

 private:
  struct Node {
    Contour contour;
    Node* parent = nullptr;
    Contour* last_inner = nullptr;
  };

  int x_of(int edge) const { return goes_down(edge) ? runs_[edge >> 1].end : runs_[edge >> 1].start; }
  int first_edge(int y) const { return 2 * runs_.first_of(std::clamp(y, runs_.top(), runs_.bottom())); }

  // The edges that touch the grid line y, taken from left to right, are joined in pairs. Where two runs meet at a
  // corner the left end comes first, which is what connects ink diagonally.
  void link_edges_at(int y) {
    int above = first_edge(y - 1);
    const int boundary = first_edge(y);
    int below = boundary;
    const int end = first_edge(y + 1);
    const auto order = [&](int edge, int limit) { return edge < limit ? 2 * x_of(edge) + (edge & 1) : INT_MAX; };
    const auto take = [&] { return order(above, boundary) <= order(below, end) ? above++ : below++; };
    while (above < boundary || below < end) {
      const int first = take();
      const int second = take();
      const bool first_arrives = goes_down(first) == (first < boundary);
      next_edge_[first_arrives ? first : second] = first_arrives ? second : first;
      step_count_ += 1 + x_of(second) - x_of(first);
    }
  }

  // A new contour lies either inside the contour to its left or beside it.
  void trace_new_contours_in(int y) {
    Node* neighbour = nullptr;
    for (int edge = first_edge(y), end = first_edge(y + 1); edge < end; neighbour = owner_[edge++]) {
      if (owner_[edge]) continue;
      Node& node = nodes_.emplace_back();
      trace(edge, y, node);
      const bool is_beside = neighbour && neighbour->contour.is_hole == node.contour.is_hole;
      attach(node, is_beside ? neighbour->parent : neighbour);
    }
  }

  void trace(int lowest_edge, int row, Node& node) {
    Contour& contour = node.contour;
    int x = x_of(lowest_edge);
    int y = row + 1;
    contour.start_x = x;
    contour.is_hole = goes_down(lowest_edge);
    tagRECT box{x, y, x, y};
    std::int64_t area = 0;
    std::uint8_t* const first_step = steps_.data() + steps_used_;
    std::uint8_t* step = first_step;
    const auto move_across_to = [&](int target) {
      for (; x < target; ++x) *step++ = contour_right;
      for (; x > target; --x) *step++ = contour_left;
    };

    // A hole's lowest edge leads down to the start, so it is walked last.
    for (int edge = contour.is_hole ? next_edge_[lowest_edge] : lowest_edge; !owner_[edge]; edge = next_edge_[edge]) {
      owner_[edge] = &node;
      move_across_to(x_of(edge));
      const int dy = goes_down(edge) ? 1 : -1;
      *step++ = goes_down(edge) ? contour_down : contour_up;
      y += dy;
      area += dy * x;
      box = {std::min(box.left, x), std::min(box.top, y), std::max(box.right, x), box.bottom};
    }
    move_across_to(contour.start_x);

    contour.box = box;
    contour.area = static_cast<int>(std::abs(area));
    contour.steps = {first_step, step};
    steps_used_ += contour.steps.size();
  }

  void attach(Node& node, Node* parent) {
    node.parent = parent;
    if (!parent) return outermost_.push_back(&node.contour);
    (parent->last_inner ? parent->last_inner->next_sibling : parent->contour.first_inner) = &node.contour;
    parent->last_inner = &node.contour;
  }

  const RunTable& runs_;
  std::vector<int> next_edge_;
  std::vector<Node*> owner_;
  std::deque<Node> nodes_;
  std::vector<Contour*> outermost_;
  std::vector<std::uint8_t> steps_;
  std::size_t step_count_ = 0;
  std::size_t steps_used_ = 0;
};

}  // namespace

void ImageSegmentContour(const CImage& image, int black_value, const tagRECT& area,
                         const std::function<int(Contour&)>& report) {
  const RunTable runs(image, &area, black_value != 0);
  const Tracer tracer(runs);
  for (Contour* contour : tracer.outermost()) {
    if (report(*contour) != 0) return;
  }
}

}  // namespace zelk
