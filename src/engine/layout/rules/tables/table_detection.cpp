// A filled band shows as an upper and a lower edge that are too far apart to be partners.

#include "engine/layout/rules/tables/table_detection.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "engine/geometry/region/region_tree.h"
#include "engine/layout/outlines/metrics.h"
#include "engine/layout/rules/removal/line_debug.h"
#include "engine/layout/rules/shapes/line_shape_tests.h"
#include "engine/layout/rules/tables/outline_splitting.h"

namespace zelk {
namespace {

// Cuts an outline in pieces at the edges of a filled band that crosses it. The band is sought
// among the rejected crossing lines and the rules around it among the accepted ones, with upper
// edges under WEST and lower ones under EAST. split_table_at_header first turns away outlines of
// the wrong size or shape, then lets the height decide between a header over columns and a band in
// a flat frame. An empty list means no throughout, and leaves the outline whole.
constexpr float min_solid_fill = 0.75f;
constexpr int min_width_inches = 4;
constexpr int top_slack = 10;
constexpr int bottom_slack = 16;
constexpr int min_columns = 3;

using Edges = std::vector<const CROSSING_LINE*>;

float row_of(const CROSSING_LINE* edge) { return edge->fit_start.y; }
// Null for no edges, as std::ranges::min must not be given an empty range; y grows downwards.
const CROSSING_LINE* highest(const Edges& edges) {
  return edges.empty() ? nullptr : std::ranges::min(edges, {}, row_of);
}
const CROSSING_LINE* lowest(const Edges& edges) {
  return edges.empty() ? nullptr : std::ranges::max(edges, {}, row_of);
}

Edges solid_edges(const CROSSING_LINE_LIST& lines) {
  Edges edges = lines.pointers();
  std::erase_if(edges, [](const CROSSING_LINE* edge) { return edge->fill <= min_solid_fill; });
  return edges;
}

// Upper edges run from right to left.
StraightCut cut_along(const CROSSING_LINE& edge) {
  // An upper edge from (300, 52) to (20, 50) gives {50, 52}, left side first.
  return edge.start.x <= edge.end.x ? StraightCut{edge.start.y, edge.end.y} : StraightCut{edge.end.y, edge.start.y};
}

bool is_upright_box(const POLY_STEP& outline) { return outline.check_box_shape(slope_tolerances(outline.box, 100)); }

bool may_be_table(const POLY_STEP& outline, const LineSearch& search) {
  if (outline.area < 0 || outline.box.width() < min_width_inches * search.dpi()) return false;
  const POLY_REGN* region = search.in_mode(LineMode::ignore_regions) ? nullptr : enclosing_region(outline);
  if (region && (region->textcol_flag() == PARSE_CONTROL::forced || region->graphics_flag() == PARSE_CONTROL::forced)) {
    return false;
  }
  return !subtree_has_line_outline(outline) && is_upright_box(outline);
}

bool has_tall_columns(const POLY_STEP& outline, int dpi) {
  int columns = 0;
  int column_area = 0;
  for (const POLY_BASE& child : outline.children) {
    // One child that is not an outline rules out the table, while small or crooked ones are merely
    // not counted.
    if (!child.is_step()) return false;
    // At 300 dpi, in an outline 600 high, a column must be at least 200 high and 75 wide.
    if (child.box.height() < outline.box.height() / 3 || child.box.width() < dpi / 4) continue;
    if (!is_upright_box(*child.as<POLY_STEP>())) continue;
    ++columns;
    column_area += std::abs(child.area);
  }
  return columns >= min_columns && column_area >= outline.area / 3;
}

bool is_filled_down_to(const POLY_STEP& outline, int bottom) {
  const int rows = std::max(bottom - outline.box.top, 0);
  std::vector<int> widths(rows);
  outline.horizontal_profile(outline.box.top, outline.box.top + rows, true, widths);
  // Of 30 rows, 20 must have ink over more than half the width.
  return std::ranges::count_if(widths, [&](int width) { return width > outline.box.width() / 2; }) >= 2 * rows / 3;
}

bool has_bottom_rule(const POLY_STEP& outline, const CrossingLines& accepted, int dpi) {
  const CROSSING_LINE* upper_edge = lowest(solid_edges(accepted[WEST]));
  const CROSSING_LINE* lower_edge = lowest(solid_edges(accepted[EAST]));
  const int max_thickness = dpi / 12;
  // The lowest upper edge close above the lowest lower edge is taken for the same thin rule: at
  // most 25 pixels apart at 300 dpi.
  return upper_edge && lower_edge && row_of(lower_edge) >= outline.box.bottom - bottom_slack &&
         row_of(upper_edge) >= row_of(lower_edge) - max_thickness;
}

bool is_between(float value, int least, int most) { return least <= value && value <= most; }

void mark_low_table_body(POLY_BASE_LIST& parts, int dpi) {
  // The list must not be empty. The largest part with a positive area counts as the body, or the
  // first if no such part is larger.
  POLY_BASE* body = parts.front();
  for (POLY_BASE& part : parts) {
    if (part.area > 0 && part.box.area() > body->box.area()) body = &part;
  }
  if (body->box.height() < dpi) body->set_custom_flag(POLY_CUSTOM::no_table);
}

// Columns under a filled header.
POLY_BASE_LIST split_below_header(const POLY_STEP& outline, const CrossingLines& accepted,
                                  const CrossingLines& rejected, int dpi) {
  const CROSSING_LINE* top = highest(solid_edges(rejected[WEST]));
  const CROSSING_LINE* separator = highest(solid_edges(rejected[EAST]));
  if (!top || !separator) return {};
  // At 300 dpi the header is 25 to 300 pixels high.
  const bool has_header =
      row_of(top) <= outline.box.top + top_slack && is_between(row_of(separator) - row_of(top), dpi / 12, dpi);
  if (!has_header || !has_tall_columns(outline, dpi)) return {};
  if (!is_filled_down_to(outline, separator->box.top) || !has_bottom_rule(outline, accepted, dpi)) return {};

  // Cutting along the lower edge leaves the whole fill in the upper part.
  auto [header, body] = split_outline_by_line(outline, true, cut_along(*separator));
  if (header.empty() || body.empty()) return {};
  // Comes before the splice, while the list holds only what lies below the header.
  mark_low_table_body(body, dpi);
  header.splice_back(body);
  return std::move(header);
}

const CROSSING_LINE* lower_edge_of_band(const CROSSING_LINE& upper, const Edges& lower_edges, int dpi) {
  // Only the first lower edge with more fill than the upper one is looked at; if its distance is
  // wrong there is no band.
  const auto lower =
      std::ranges::find_if(lower_edges, [&](const CROSSING_LINE* edge) { return edge->fill > upper.fill; });
  if (lower == lower_edges.end()) return nullptr;
  // Both ends are measured, so edges that spread too far apart are refused: 25 to 75 pixels at 300
  // dpi.
  const bool makes_band = is_between((*lower)->fit_start.y - upper.fit_start.y, dpi / 12, dpi / 4) &&
                          is_between((*lower)->fit_end.y - upper.fit_end.y, dpi / 12, dpi / 4);
  return makes_band ? *lower : nullptr;
}

// A flat frame with one filled band across it.
POLY_BASE_LIST split_around_band(const POLY_STEP& outline, const CrossingLines& accepted, const CrossingLines& rejected,
                                 int dpi) {
  const CROSSING_LINE* top = highest(accepted[WEST].pointers());
  const CROSSING_LINE* bottom = lowest(accepted[EAST].pointers());
  const int lowest_bottom = outline.box.bottom - dpi / 10;
  if (!top || !bottom || row_of(top) > outline.box.top + top_slack || row_of(bottom) < lowest_bottom) return {};

  const Edges lower_edges = solid_edges(rejected[EAST]);
  std::vector<std::pair<StraightCut, StraightCut>> bands;
  for (const CROSSING_LINE* upper : solid_edges(rejected[WEST])) {
    const CROSSING_LINE* lower = lower_edge_of_band(*upper, lower_edges, dpi);
    if (lower) bands.emplace_back(cut_along(*upper), cut_along(*lower));
  }
  // Two bands would need more cuts than are made here.
  if (bands.size() != 1) return {};
  auto [above, band, below] = split_outline_by_two_lines(outline, bands.front().first, bands.front().second);
  // With nothing above or below, the cut would only give the band back.
  if (above.empty() && below.empty()) return {};
  above.splice_back(band);
  above.splice_back(below);
  return std::move(above);
}

}  // namespace

POLY_BASE_LIST split_table_at_header(const LineSearch& search, const POLY_STEP& outline, const CrossingLines& accepted,
                                     const CrossingLines& rejected) {
  const int dpi = search.dpi();
  const int height = outline.box.height();
  if (height < dpi / 6 || !may_be_table(outline, search)) return {};
  search.windows.display_table_edges(height >= dpi / 2 ? "table" : "table2", accepted, rejected);
  POLY_BASE_LIST parts;
  // An outline of exactly half an inch is tried both ways, header first.
  if (height >= dpi / 2) parts = split_below_header(outline, accepted, rejected, dpi);
  if (parts.empty() && height <= dpi / 2) parts = split_around_band(outline, accepted, rejected, dpi);
  return parts;
}

}  // namespace zelk
