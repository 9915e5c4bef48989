// Closes the corners of a page's lines, and gives lines to the boxes and tables that are drawn without any.
#include <algorithm>

#include "engine/layout/pdf/lines/line_axis.h"
#include "engine/layout/pdf/page_lines.h"
#include "engine/layout/pdf/tree/tree_editing.h"
#include "host/image/pixels.h"
#include "host/page/page.h"

namespace zelk {
namespace {

// Line ends are carried on to the lines they nearly meet, and then along the sides of tinted boxes
// of their colour. Where boxes and tables have no drawn frame, borders of width 0 are added
// instead. Each end is held by reference in a small guard that lets it move once per step, so the
// changes go straight into the page's lines. Boxes are turned to the direction of the line first,
// which lets one comparison serve horizontal and vertical lines alike.
constexpr int side_tolerance = 4;

// A tinted box hides a rule of its own colour that runs along its edge.
struct TintedBox {
  I2BOX box;
  RGB8 colour;
};

std::vector<TintedBox> frameless_tinted_boxes(const POLY_BASE_LIST& tree, const Palette& palette) {
  std::vector<TintedBox> boxes;
  for_each_region(tree, [&](const POLY_REGN& region) {
    // A box with a drawn frame is left out, and so is one without a colour, which could not be
    // looked up in the palette.
    if (region.type == REGN_TYPE::BOXR && frame_thickness(region) == 0 && region.color() < no_outline_color) {
      boxes.push_back({region.box, palette[region.color()]});
    }
  });
  return boxes;
}

// A line that is not horizontal is treated as vertical, without a further test.
const LineAxis& axis_of_line(const RLINE& line) { return line.horizontal() ? horizontal_lines : vertical_lines; }

// Each end of a line moves once, to the first place that is offered.
struct MovableEnd {
  int& place;
  bool moved = false;

  // True just when the end has moved now, so that the caller can go on to the next candidate. An
  // end that has moved before gives false, and the other end gets its turn.
  bool move_if(bool fits, int to) {
    if (moved || !fits) return false;
    place = to;
    return moved = true;
  }
};

void snap_to_crossing_lines(RLINE& line, std::span<const RLINE> lines) {
  const LineAxis& axis = axis_of_line(line);
  const LineAxis& cross = line.horizontal() ? vertical_lines : horizontal_lines;
  const int level = line.*axis.level;
  MovableEnd from{line.*axis.from};
  MovableEnd to{line.*axis.to};
  for (const RLINE& other : lines) {
    // The other line must have the same colour and must pass this line's level, or come within
    // this line's width of it.
    if (!cross.has(other) || other.colour != line.colour || other.*cross.from > level + line.width ||
        other.*cross.to < level - line.width) {
      continue;
    }
    const int crossing = other.*cross.level;
    // The end has to stop short of the crossing line's centre by less than that line's width, and
    // is then set one pixel beyond the centre. With a crossing line of width 5 at 100, a start at
    // 103 moves to 99, while a start at 105 stays.
    if (from.move_if(crossing < from.place && from.place - other.width < crossing, crossing - 1)) continue;
    to.move_if(to.place < crossing && crossing < to.place + other.width, crossing + 1);
  }
}

void snap_to_box_sides(RLINE& line, std::span<const TintedBox> boxes, bool has_palette) {
  const LineAxis& axis = axis_of_line(line);
  const RGB8 colour = RGB8::from_packed(line.colour);
  const int reach = line.width + side_tolerance;
  MovableEnd from{line.*axis.from};
  MovableEnd to{line.*axis.to};
  for (const TintedBox& tinted : boxes) {
    // Without a palette the red channel alone decides.
    if (has_palette ? tinted.colour != colour : tinted.colour.red != colour.red) continue;
    const I2BOX box = along(axis.axis, tinted.box);
    for (const int side : {box.top, box.bottom}) {
      if (std::abs(side - line.*axis.level) > line.width) continue;
      // The box must end about where the line begins, and the line then takes in that whole side.
      // For a line of width 2 the reach is 6: if it starts at 200, a box whose right side lies
      // from 195 to 204 moves the start to the left side of the box. The other end mirrors this.
      if (from.move_if(from.place - reach < box.right && box.right <= from.place + side_tolerance, box.left)) continue;
      to.move_if(to.place - side_tolerance <= box.left && box.left < to.place + reach, box.right);
    }
  }
}

void add_frame_lines(CPage& page, const tagRECT& rect) {
  const auto add = [&](int x1, int y1, int x2, int y2, LineFlag direction) {
    page.InsertLine(-1, {x1, y1, x2, y2, 0, LineStyle::none, no_line_colour, LineKind::border, direction});
  };
  for (const int y : {rect.top, rect.bottom}) add(rect.left, y, rect.right, y, LineFlag::horizontal);
  for (const int x : {rect.left, rect.right}) add(x, rect.top, x, rect.bottom, LineFlag::vertical);
}

void mark_box_frame_lines(CPage& page, const POLY_REGN& region) {
  for (RLINE& line : page.lines()) {
    const LineAxis& axis = axis_of_line(line);
    const I2BOX box = along(axis.axis, region.box);
    // The tolerance is the line's own width, so a line of width 3 may miss a corner by 3 pixels,
    // and a border of width 0 has to match exactly.
    const auto is_at = [&](int RLINE::*field, int place) { return std::abs(line.*field - place) <= line.width; };
    if ((is_at(axis.level, box.top) || is_at(axis.level, box.bottom)) && is_at(axis.from, box.left) &&
        is_at(axis.to, box.right)) {
      line.kind = LineKind::border;
    }
  }
}

}  // namespace

void snap_page_line_ends(const PIXELS& image, CPage& page, POLY_BASE_LIST& tree) {
  const std::vector<TintedBox> boxes = frameless_tinted_boxes(tree, image.get_cimage()->GetPalette());
  for (RLINE& line : page.lines()) {
    // Crossing lines come first, and the box sides are then measured from the ends as this step
    // leaves them. Lines later in the list also see the ends that earlier ones have been given.
    snap_to_crossing_lines(line, page.lines());
    snap_to_box_sides(line, boxes, image.get_palette() != nullptr);
  }
}

void add_box_frame_lines(CPage& page, const POLY_BASE_LIST& tree) {
  for_each_region(tree, [&](const POLY_REGN& region) {
    if (region.type != REGN_TYPE::BOXR) return;
    // Boxes with a drawn frame get no new lines, but their drawn ones are still marked as borders
    // below.
    if (frame_thickness(region) == 0) add_frame_lines(page, to_rect(region.box));
    mark_box_frame_lines(page, region);
  });
}

void add_table_zone_frame_lines(CPage& page) {
  for (const CZone& zone : page.ocr_zones()) {
    if (zone.type == ZONETYPE::table) add_frame_lines(page, zone.bounds());
  }
}

}  // namespace zelk
