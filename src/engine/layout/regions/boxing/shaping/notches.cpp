/*
 * Gives a region a polygon along its bands, then measures the white space around the lines of each
 * overlapping sibling as a stack of rows and cuts that hole out. A hole that is open at the top or
 * bottom becomes a notch in the corner ring if the bands beside it stay in one piece; otherwise
 * the bands are cut and new regions take the region's place. The polygon must exist before any
 * hole is measured, because its steps bound the hole. Measuring also writes limits into the
 * sibling's lines.
 */
#include "engine/layout/regions/boxing/shaping/notches.h"

#include <algorithm>
#include <optional>
#include <ranges>
#include <vector>

#include "engine/geometry/region/region_tree.h"
#include "engine/layout/regions/boxing/bands.h"
#include "engine/layout/regions/boxing/shaping/edge_tightening.h"
#include "engine/layout/regions/line_outline.h"

namespace zelk {
namespace {

// The white space around one line of the sibling, and where the notch's sides run in it.
struct HoleRow {
  I2BOX box;
  int left_edge;
  int right_edge;
};
using Hole = std::vector<HoleRow>;

enum class Opening { top, bottom };

// Strict on both sides: 10 to 50 spans 20 to 40, but not 10 to 40.
bool spans(const I2BOX& wide, const I2BOX& narrow) { return wide.left < narrow.left && narrow.right < wide.right; }

// The columns that a hole may take: those of the polygon's steps beside the sibling, if it has any.
I2BOX hole_bounds(const POLY_REGN& region, const I2BOX& sibling) {
  // Starts inside out, so that a polygon without fitting steps leaves right below left and the
  // region's whole box is answered.
  I2BOX bounds(region.box.right, region.box.top, region.box.left, region.box.bottom);
  for (const PolygonEdge edge : region.edges()) {
    if (edge.vector.y != 0 || edge.from.y <= sibling.top || edge.from.y >= sibling.bottom) continue;
    const I2BOX span(edge.from, edge.to());
    if (span.left <= sibling.left && sibling.left <= span.right) bounds.left = std::min(bounds.left, edge.from.x);
    if (span.left <= sibling.right && sibling.right <= span.right) bounds.right = std::max(bounds.right, edge.to().x);
  }
  return bounds.right < bounds.left ? region.box : bounds;
}

Hole find_hole_rows(const POLY_REGN& region, const POLY_REGN& sibling) {
  const I2BOX bounds = hole_bounds(region, sibling.box);
  Hole hole;
  auto band = region.textlines.begin();
  for (const TEXT_LINE& line : sibling.textlines) {
    I2BOX row = line.box;
    // Rows reach down to the next line, so that the hole has no gaps: lines at 10 to 20 and 24 to
    // 34 give rows at 10 to 24 and 24 to 34.
    if (const TEXT_LINE* next = next_in_list(&line); next && next->box.top > row.top) row.bottom = next->box.top;
    while (band && !(rows_meet(band->box, row) && spans(band->box, row))) ++band;
    if (!band) {
      // No band from the last stop onwards surrounds this line. It gets no row, and the next line
      // searches from the first band again.
      band = region.textlines.begin();
      continue;
    }
    const I2BOX left = content_within(region, {region.box.left, row.top, row.left, row.bottom});
    const I2BOX right = content_within(region, {row.right, row.top, region.box.right, row.bottom});
    if (!has_width(left) || !has_width(right)) continue;
    // The row widens to the nearest contents, but not past the steps. With contents ending at 30
    // and starting at 75, and bounds of 25 to 70, it runs from 30 to 70.
    row.left = std::max(left.right, bounds.left);
    row.right = std::min(right.left, bounds.right);
    hole.push_back({row, row.left, row.right});
  }
  return hole;
}

// The sides run straight wherever the sibling's lines allow, and become the limits of those lines.
Hole make_hole_lines(const POLY_REGN& region, POLY_REGN& sibling) {
  Hole hole = find_hole_rows(region, sibling);
  if (hole.empty()) return hole;
  // The columns that are free in all the rows: left ends at 30 and 36 give a shaft that starts at
  // 36.
  I2BOX shaft = region.box;
  for (const HoleRow& row : hole) {
    shaft.left = std::max(shaft.left, row.box.left);
    shaft.right = std::min(shaft.right, row.box.right);
  }
  TEXT_LINE_IT line = sibling.textlines.begin();
  while (line && line->box.top < hole.front().box.top) ++line;
  for (auto row = hole.begin(); line && row != hole.end(); ++row, ++line) {
    if (line->left_edge > sibling.box.left) row->left_edge = line->left_edge;
    // Comes second to override the line's own edge. With a shaft from 36, a line starting at 40
    // gets its side at 36, while one starting at 33 sticks out and keeps the edge chosen before.
    if (line->box.left >= shaft.left) row->left_edge = shaft.left;
    if (line->right_edge < sibling.box.right) row->right_edge = line->right_edge;
    if (line->box.right <= shaft.right) row->right_edge = shaft.right;
    line->left_limit = row->left_edge;
    line->right_limit = row->right_edge;
  }
  return hole;
}

// None when the region closes around the hole. Also trims the open end to the region's bands.
std::optional<Opening> find_opening(const TEXT_LINE_LIST& bands, Hole& hole) {
  I2BOX& first = hole.front().box;
  I2BOX& last = hole.back().box;
  bool roofed = false;
  auto band = bands.begin();
  for (; band && !band->box.overlaps(first); ++band) roofed |= spans(band->box, first);
  if (!band) return std::nullopt;
  if (!roofed) first.top = std::max(first.top, band->box.top);

  while (band && !band->box.overlaps(last)) ++band;
  if (!band) return std::nullopt;
  // An open top is preferred, so the bottom end is then neither tested nor trimmed.
  if (!roofed) return Opening::top;

  while (band && band->box.overlaps(last)) ++band;
  last.bottom = std::min(last.bottom, (band ? band.get() : bands.back())->box.bottom);
  const bool floored = band && band[1] && band[1]->box.h_overlap(last) > 0;
  return floored ? std::nullopt : std::optional(Opening::bottom);
}

// What is left of a band beside the hole; none when the hole misses it.
std::optional<std::vector<I2BOX>> parts_beside(const Hole& hole, const I2BOX& band) {
  // The first row that meets the band decides. A band from 0 to 100 and a row from 30 to 70 leave
  // 0 to 30 and 70 to 100. An empty list, unlike none, means that the hole covers the whole band.
  const auto row = std::ranges::find_if(hole, [&](const HoleRow& candidate) { return candidate.box.overlaps(band); });
  if (row == hole.end()) return std::nullopt;
  std::vector<I2BOX> parts{{band.left, band.top, row->box.left, band.bottom},
                           {row->box.right, band.top, band.right, band.bottom}};
  std::erase_if(parts, [](const I2BOX& part) { return part.is_empty(); });
  return parts;
}

// A trial on boxes alone, which leaves the region's bands as they are until the number of pieces
// has decided between a notch and a split.
POLY_BASE_LIST pieces_around(const Hole& hole, const POLY_REGN& region) {
  std::vector<I2BOX> boxes;
  for (const TEXT_LINE& band : region.textlines) {
    for (const I2BOX& part : parts_beside(hole, band.box).value_or(std::vector{band.box})) boxes.push_back(part);
  }
  return boxarray_to_tree(boxes);
}

void cut_bands_at(const Hole& hole, TEXT_LINE_LIST& bands) {
  for (TEXT_LINE* band : bands.pointers()) {
    const auto parts = parts_beside(hole, band->box);
    if (!parts) continue;
    for (const I2BOX& box : *parts) {
      TEXT_LINE& part = *bands.at(band).insert(make_band_like(*band, box));
      part.left_edge = box.left;
      part.right_edge = box.right;
    }
    bands.erase(band);
  }
}

void replace_by_pieces(POLY_REGN& region, const POLY_BASE_LIST& pieces, POLY_BASE_IIT& walk) {
  // Only the list entry goes here; the region must live on, since its bands, children and parent
  // are still needed below.
  walk.erase();
  for (const POLY_VECT& piece : only<POLY_VECT>(pieces)) {
    POLY_REGN& part = add_sibling_region(region);
    part.setup_shape(piece);
    // An item goes with the piece that holds its centre. The bands must be cut by then, as the
    // centre of an uncut one may lie in the hole.
    const auto lies_in_piece = [&](const auto& item) { return piece.winding_number(item.box.centre()) != 0; };
    part.textlines = region.textlines.extract_if(lies_in_piece);
    part.children = region.children.extract_if(lies_in_piece);
    for (TEXT_LINE& band : part.textlines) band.region = &part;
    for (POLY_BASE& child : part.children) child.set_parent(&part);
    walk.insert(&part);
  }
  // Children that lie in no piece move up to the parent, right after the region, before the region
  // is deleted.
  for (POLY_BASE& child : region.children) child.set_parent(region.parent);
  region.parent->children.at(&region).append_list(region.children);
}

// Up the left side of the hole and down its right side, without the two ends.
void trace_hole(const Hole& hole, std::vector<I2COORD>& corners) {
  const auto step_to = [&](int x, int y) {
    // Adds corners only where the side shifts. Rows at 10 to 20 and 20 to 30 with left edges 36
    // and 30 add (30, 20) and (36, 20) on the way up from (30, 50).
    if (x != corners.back().x) corners.insert(corners.end(), {{corners.back().x, y}, {x, y}});
  };
  for (const HoleRow& row : hole | std::views::reverse) step_to(row.left_edge, row.box.bottom);
  for (const HoleRow& row : hole) step_to(row.right_edge, row.box.top);
}

// `ring` ends on its first corner again. Answers it unchanged when none of its bottom edges lies in the hole's mouth.
std::vector<I2COORD> notched_from_below(const std::vector<I2COORD>& ring, const Hole& hole) {
  const HoleRow& mouth = hole.back();
  const auto entry = std::ranges::adjacent_find(ring, [&](I2COORD from, I2COORD to) {
    return mouth.box.top < from.y && from.y <= mouth.box.bottom && from.x <= mouth.left_edge && mouth.left_edge <= to.x;
  });
  if (entry == ring.end()) return ring;
  const int far_side = std::min<int>(mouth.box.right, mouth.right_edge);
  // Corners between the two sides of the mouth are dropped. The sides may end at different
  // heights, each at that of its own ring corner.
  const auto exit = std::find_if(entry + 1, ring.end(), [&](I2COORD corner) { return corner.x >= far_side; });
  if (exit == ring.end()) return ring;

  std::vector<I2COORD> corners(ring.begin(), entry + 1);
  corners.emplace_back(mouth.left_edge, entry->y);
  trace_hole(hole, corners);
  corners.emplace_back(mouth.right_edge, exit->y);
  corners.insert(corners.end(), exit, ring.end());
  return corners;
}

void turn_upside_down(std::vector<I2COORD>& ring) {
  // Negating x as well as y makes a half turn, which keeps the ring's direction. Mirroring y alone
  // would reverse it, and the bottom edges would no longer run from left to right as the notching
  // expects.
  for (I2COORD& corner : ring) corner = -corner;
}

void turn_upside_down(Hole& hole) {
  std::ranges::reverse(hole);
  for (HoleRow& row : hole) {
    row = {{-row.box.right, -row.box.bottom, -row.box.left, -row.box.top}, -row.right_edge, -row.left_edge};
  }
}

void cut_notch(POLY_REGN& region, Hole hole, Opening opening) {
  std::vector<I2COORD> ring = region.vertices();
  if (ring.empty()) return;
  // Starting at the leftmost corner keeps the bottom in one stretch, so that the search from entry
  // to exit need not cross the end of the ring.
  std::ranges::rotate(ring, std::ranges::min_element(ring, {}, &I2COORD::x));
  ring.push_back(ring.front());
  if (opening == Opening::top) {
    turn_upside_down(ring);
    turn_upside_down(hole);
  }
  ring = notched_from_below(ring, hole);
  if (opening == Opening::top) turn_upside_down(ring);
  ring.pop_back();
  region.setup_from_vertices(ring);
}

// True when pieces have replaced the region, which is then empty.
bool cut_region_around_hole(POLY_REGN& region, Hole hole, POLY_BASE_IIT& walk) {
  const std::optional<Opening> opening = hole.empty() ? std::nullopt : find_opening(region.textlines, hole);
  if (!opening) return false;
  const POLY_BASE_LIST pieces = pieces_around(hole, region);
  if (pieces.size() < 2) {
    cut_notch(region, std::move(hole), *opening);
    return false;
  }
  cut_bands_at(hole, region.textlines);
  replace_by_pieces(region, pieces, walk);
  return true;
}

}  // namespace

void notch_region_at_siblings(POLY_REGN& region, POLY_BASE_IIT& walk) {
  make_line_outline(region);
  const bool replaced = region.type != REGN_TYPE::BOXR && any_overlapping_sibling(region, [&](POLY_REGN& sibling) {
                          return cut_region_around_hole(region, make_hole_lines(region, sibling), walk);
                        });
  if (replaced) {
    take_from_list(&region);
  } else {
    tighten_outline_edges(region);
  }
}

}  // namespace zelk
