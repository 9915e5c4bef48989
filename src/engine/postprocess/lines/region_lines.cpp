/*
 * Turns the rules and frames of the engine's regions into page lines. Rules are gathered in one
 * walk over the tree, converted, and either returned, which is what the voter uses, or appended to
 * the page. Frames without rules take another path: a recursion through tables and cells appends
 * four edges of zero width for a box or coloured container. Nothing here looks for a line that is
 * already on the page, so a second call hands over the same lines again.
 */
#include "engine/postprocess/lines/region_lines.h"

#include <algorithm>

#include "engine/geometry/region/rule_line_walk.h"
#include "engine/postprocess/zones/zone_colours.h"

namespace zelk {
namespace {

LineStyle style_of(DashKind dashes) {
  switch (dashes) {
    case DashKind::solid:
      return LineStyle::single;
    case DashKind::dashed:
      return LineStyle::dashed;
    case DashKind::dotted:
      return LineStyle::dotted;
  }
  return LineStyle::none;
}

LineKind kind_of(POLY_SHAPE shape) {
  switch (shape) {
    case POLY_SHAPE::ragged:
      // tidy_page_rule_lines deletes lines of this kind, so a ragged rule does not outlast that
      // pass.
      return LineKind::discarded;
    case POLY_SHAPE::underline:
    case POLY_SHAPE::strike_through:
      return LineKind::underline;
    case POLY_SHAPE::horizontal_border:
    case POLY_SHAPE::vertical_border:
      return LineKind::border;
    case POLY_SHAPE::adopted_underline:
      return LineKind::strikethrough;
    default:
      return LineKind::plain;
  }
}

// The first member's colour stands for the whole rule. A rule without members, or whose first
// member has no colour index, becomes black.
Colour colour_of(const RULE_LINE& rule, const Palette* palette) {
  const int index = rule.members.empty() ? no_outline_color : rule.members.front()->color();
  return index >= no_outline_color ? black_colour : color_from_index(palette, index);
}

RLINE to_page_line(const RULE_LINE& rule, const Palette* palette) {
  const I2COORD start = rule.start.truncated();
  const I2COORD end = rule.end.truncated();
  const F4COORD extent = rule.end - rule.start;
  return {.x1 = start.x,
          .y1 = start.y,
          .x2 = end.x,
          .y2 = end.y,
          .width = static_cast<int>(std::abs(rule.width) + 0.5f),
          .style = style_of(rule.dash_kind),
          .colour = colour_of(rule, palette),
          .kind = kind_of(rule.shape),
          .flags = std::abs(extent.x) > std::abs(extent.y) ? LineFlag::horizontal : LineFlag::vertical};
}

// The start point alone decides; a line that enters a table from outside does not count.
bool starts_in_table(const CPage& page, const RLINE& line) {
  return std::ranges::any_of(page.ocr_zones(), [&](const CZone& zone) {
    return zone.type == ZONETYPE::table && zone.bounds().contains_pixel(line.x1, line.y1);
  });
}

bool holds_cells(const POLY_REGN& region) {
  return region.type == REGN_TYPE::TABL || region.type == REGN_TYPE::CELL || region.type == REGN_TYPE::CTAB;
}

bool has_unruled_frame(const POLY_REGN& region) {
  const bool colour_box = region.type == REGN_TYPE::CONT && region.color() != no_outline_color &&
                          region.custom_flag(POLY_CUSTOM::color_box);
  return (colour_box || region.type == REGN_TYPE::BOXR) && region.unit_width == 0;
}

void add_frame(CPage& page, const I2BOX& box) {
  const auto add_edge = [&](int x1, int y1, int x2, int y2, LineFlags flags) {
    // The style keeps these edges apart from drawn lines: lines_along_borders skips it, so they
    // cannot make a border double.
    page.InsertLine(-1, {x1, y1, x2, y2, 0, LineStyle::frame_edge, no_colour, LineKind::plain, flags});
  };
  add_edge(box.left, box.bottom, box.right, box.bottom, {LineFlag::horizontal, LineFlag::bottom_edge});
  add_edge(box.left, box.top, box.right, box.top, {LineFlag::horizontal, LineFlag::top_edge});
  add_edge(box.left, box.top, box.left, box.bottom, {LineFlag::vertical, LineFlag::left_edge});
  add_edge(box.right, box.top, box.right, box.bottom, {LineFlag::vertical, LineFlag::right_edge});
}

// Text is entered only directly below a table, and graphics only directly below a cell.
bool may_hold_frames(const POLY_REGN& region, const POLY_REGN& parent) {
  if (region.type == REGN_TYPE::TEXT) return parent.type == REGN_TYPE::TABL;
  if (region.type == REGN_TYPE::GRPH) return parent.type == REGN_TYPE::CELL;
  return holds_cells(region) || region.type == REGN_TYPE::BOXR || region.type == REGN_TYPE::CONT;
}

void add_child_frame_lines(CPage& page, const POLY_REGN& parent) {
  for (const POLY_REGN& child : only<POLY_REGN>(parent.children)) {
    // A child gets its own frame even if the recursion does not enter it.
    if (has_unruled_frame(child)) add_frame(page, child.box);
    if (may_hold_frames(child, parent)) add_child_frame_lines(page, child);
  }
}

}  // namespace

std::vector<RLINE> collect_region_rule_lines(const CPage& page, const POLY_BASE_LIST& tree, const Palette* palette) {
  const CImage* picture = page.GetImage(IMAGEINDEX::preprocessed);
  // A palette from the caller wins; without one and without a picture it stays null.
  if (!palette && picture) palette = picture->GetPaletteAddress();
  std::vector<RLINE> lines;
  for_each_rule_line(tree, [&](const RULE_LINE& rule) { lines.push_back(to_page_line(rule, palette)); });
  return lines;
}

void insert_region_rule_lines(CPage& page, const POLY_BASE_LIST& tree, const Palette* palette) {
  for (RLINE& line : collect_region_rule_lines(page, tree, palette)) {
    if (line.kind == LineKind::border && starts_in_table(page, line)) line.kind = LineKind::plain;
    page.InsertLine(-1, line);
  }
}

void add_region_frame_lines(CPage& page, const POLY_BASE_ILIST& regions) {
  const int page_height = GetImgSize(page, IMAGEINDEX::bilevel).height;
  for (const POLY_REGN& region : only<POLY_REGN>(regions)) {
    // A region that touches the top or bottom of the page is passed over with everything in it.
    if (region.box.top == 0 || region.box.bottom == page_height) continue;
    // At the top level only cell-holding regions are searched, so a box nested in a plain
    // container there gets no frame.
    if (holds_cells(region)) add_child_frame_lines(page, region);
    if (has_unruled_frame(region)) add_frame(page, region.box);
  }
}

}  // namespace zelk
