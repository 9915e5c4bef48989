// Where a polygon's edges cross a row or a column, and the filling of its notches.

#include "engine/geometry/region/polygon_scan.h"

#include <algorithm>

#include "engine/geometry/rects/polygon_rects.h"

namespace zelk {
namespace {

// Turns a polygon into runs along one row or column, and fills notches in rectilinear polygons. A
// scan collects edge crossings, sorts them and pairs them up, reusing the scanner's two buffers
// each time. Notch filling works on a plain ring of corners, repeats until a pass changes nothing,
// and then rebuilds the polygon.
constexpr int min_notched_edges = 5;

// Where the edges cross the middle of row `line`, or of that column when transposed.
void add_crossings(const POLY_VECT& polygon, int line, bool transposed, std::vector<int>& crossings) {
  for (PolygonEdge edge : polygon.edges()) {
    if (transposed) edge = {edge.from.transposed(), edge.vector.transposed()};
    // An end exactly on the line counts as above it, so a vertex shared by two edges is not
    // counted twice and horizontal edges drop out.
    if ((edge.from.y <= line) == (edge.to().y <= line)) continue;
    const float rise = static_cast<float>(line - edge.from.y) + 0.5f;
    crossings.push_back(static_cast<int>(edge.vector.x * rise / edge.vector.y + edge.from.x + 0.5f));
  }
}

bool spans(const I2BOX& box, int line, bool transposed) {
  return transposed ? box.left <= line && line < box.right : box.top <= line && line < box.bottom;
}

// Fills the notch, if any, whose four corners begin at `first`.
bool fill_notch(std::vector<I2COORD>& ring, int first) {
  const auto corner = [&](int k) -> I2COORD& { return ring[(first + k) % ring.size()]; };
  I2COORD& entry = corner(0);
  I2COORD& exit = corner(3);
  const bool in_bottom = corner(1).y < entry.y && corner(2).x > corner(1).x && exit.y > corner(2).y;
  const bool in_top = corner(1).y > entry.y && corner(2).x < corner(1).x && exit.y < corner(2).y;
  if (!in_bottom && !in_top) return false;

  // With level rims all four corners go, and the sides before and after join in one straight line.
  if (entry.y == exit.y) {
    remove_from_ring_array(ring, first, 4);
    return true;
  }
  // The lower rim of the notch slides across to the other wall.
  if ((entry.y < exit.y) == in_bottom) {
    // For the bottom corners (10, 50), (10, 40), (20, 40), (20, 60), entry moves to (20, 50) and
    // the middle two go, leaving a single step at x = 20.
    entry.x = exit.x;
  } else {
    exit.x = entry.x;
  }
  remove_from_ring_array(ring, first + 1, 2);
  return true;
}

bool fill_notches_once(std::vector<I2COORD>& ring) {
  bool changed = false;
  // A removal shifts later corners past the index, so one pass can miss a notch; the caller runs
  // further passes.
  for (int i = 0; i < std::ssize(ring) && std::ssize(ring) >= min_notched_edges; ++i) changed |= fill_notch(ring, i);
  return changed;
}

}  // namespace

std::span<const I2COORD> POLY_VECT_RUN_IT::scan(int line, bool transposed) {
  if (!spans(polygon_->box, line, transposed)) return {};

  crossings_.clear();
  add_crossings(*polygon_, line, transposed, crossings_);
  if (with_children_) {
    for (const POLY_BASE& child : polygon_->children) {
      if (!child.is_polygon()) break;
      // Child crossings join the same list, which cuts the child out: 10 and 50 with a child's 20
      // and 30 become runs 10-20 and 30-50.
      if (spans(child.box, line, transposed)) add_crossings(*child.as<POLY_VECT>(), line, transposed, crossings_);
    }
  }
  std::ranges::sort(crossings_);

  runs_.clear();
  for (std::size_t i = 0; i + 1 < crossings_.size(); i += 2) runs_.emplace_back(crossings_[i], crossings_[i + 1]);
  return runs_;
}

std::vector<I2BOX> poly_to_boxlist(const POLY_VECT& polygon) {
  std::vector<I2BOX> boxes;
  for (const tagRECT& band : PolyToRectArray(polygon)) boxes.push_back(to_box(band));
  return boxes;
}

void simplify_rect_polygon(POLY_VECT& polygon) {
  std::vector<I2COORD> ring;
  for (const PolygonEdge edge : polygon.edges()) {
    // Zero-length edges would repeat a corner and hide a notch from the four-corner test.
    if (edge.vector != I2COORD()) ring.push_back(edge.from);
  }
  bool changed = false;
  while (fill_notches_once(ring)) changed = true;
  if (changed) polygon.setup_from_vertices(ring);
}

void remove_from_ring_array(std::vector<I2COORD>& ring, int start, int length) {
  if (ring.empty()) return;
  const int count = static_cast<int>(ring.size());
  const int first = start % count;
  const int at_back = std::min(length, count - first);
  ring.erase(ring.begin() + first, ring.begin() + first + at_back);
  // With 6 entries, start 5 and length 2, one goes at the back and one here. The cap keeps an
  // overlong length within the ring.
  ring.erase(ring.begin(), ring.begin() + std::min(length - at_back, first));
}

}  // namespace zelk
