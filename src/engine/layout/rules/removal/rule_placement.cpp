// Lines climb from the node that they were cut in to the first region that holds them.

#include "engine/layout/rules/removal/rule_placement.h"

#include <algorithm>

#include "engine/geometry/region/region.h"
#include "engine/layout/axis.h"
#include "engine/layout/rules/removal/rule_line_joining.h"
#include "engine/layout/rules/shapes/rule_shapes.h"
#include "host/page/page.h"

namespace zelk {
namespace {

// A rule through as many letters strikes them out.
INT_THRESHOLD touchline_min_crossed_chars{"touchline_min_crossed_chars", 4};

// Pixels taken off each side of a line's box before its corners are tested, as a line may run
// right up to the region's edge.
constexpr int corner_inset = 2;

bool passes_through(const RULE_LINE& vertical_line, const I2BOX& box) {
  const F4COORD down = vertical_line.end - vertical_line.start;
  const F4COORD near = F4COORD(box.min_corner()) - vertical_line.start;
  const F4COORD far = F4COORD(box.max_corner()) - vertical_line.start;
  // The box must overlap the line lengthwise and have a corner strictly on either side. For a line
  // from (50, 0) to (50, 100), a box from x 40 to 60 is crossed and one that starts at 50 is only
  // touched. The signs require the line to run from top to bottom.
  return down.dot(far) > 0 && down.dot(near) < down.dot(down) && down.cross(near) > 0 && down.cross(far) < 0;
}

bool holds_line(const POLY_REGN& region, const RULE_LINE& line) {
  const I2BOX core = line.box.grown(-corner_inset, -corner_inset);
  const I2COORD first = core.min_corner();
  const I2COORD last = core.max_corner();
  if (region.winding_number(first) != 0 && region.winding_number(last) != 0) return true;
  // For tables and cells the box is enough, even where the region's outline does not wind round
  // the points.
  return (region.type == REGN_TYPE::CTAB || region.type == REGN_TYPE::CELL) && region.box.contains(first) &&
         region.box.contains(last);
}

bool holds_line_outline(POLY_BASE& node, const POLY_BASE& outline) {
  const I2COORD centre = outline.outline_centre_coord();
  if (node.winding_number(centre) != 0) return true;
  // A stroke on the very side of a box region may have its centre just outside, so one pixel of
  // slack is allowed.
  return region_of_type(&node, REGN_TYPE::BOXR) && outline.flag(POLY_FLAGS::rule_piece) &&
         node.box.grown(1, 1).contains(centre);
}

bool lies_in_page_margin(const RULE_LINE& line, const PIXELS& image) {
  const I2BOX page(0, 0, image.x_size(), image.y_size());
  // An eighth of an inch on each side, 37 pixels at 300 dpi. An image too small to have anything
  // left inside loses no lines.
  const I2BOX printable = page.grown(-image.x_resolution() / 8, -image.y_resolution() / 8);
  return !printable.is_empty() && !printable.touches(line.box);
}

void give_lines_to_region(const LineSearch& search, RULE_LINE_LIST& rules, POLY_REGN& region) {
  const bool is_scan = !search.page() || !search.page()->isTextualPdf();
  const bool drops_margin_lines = is_scan && !search.in_mode(LineMode::ignore_regions);
  // Lines that the region does not hold stay in `rules` and climb on to the next ancestor.
  RULE_LINE_LIST inside = rules.extract_if([&](const RULE_LINE& line) { return holds_line(region, line); });
  std::vector<RULE_LINE*> level = rule_lines_level_with(inside, region.lines);
  while (std::unique_ptr<RULE_LINE> line = inside.pop_front()) {
    if (drops_margin_lines && lies_in_page_margin(*line, search.image())) continue;
    // The region's line has taken over the members, so the new line can be destroyed.
    if (is_scan && join_rule_line_to_region(*line, level, search.windows)) continue;
    // The line becomes a candidate too, so that later ones of the same batch can join it.
    level.push_back(region.lines.push_back(std::move(line)));
  }
}

}  // namespace

void mark_lines_through_text(RULE_LINE_LIST& rules, const POLY_BASE_LIST& characters) {
  for (RULE_LINE& line : rules) {
    if (line.shape != POLY_SHAPE::vertical_line) continue;
    const auto is_crossed = [&](const POLY_BASE& character) { return passes_through(line, character.box); };
    // Each line is counted by itself, before any merging in run().
    if (std::ranges::count_if(characters, is_crossed) >= touchline_min_crossed_chars) {
      line.shape = POLY_SHAPE::vertical_through_text;
    }
  }
}

void mark_border_lines(RULE_LINE_LIST& rules, const I2BOX& rectangle, Resolution dpi) {
  for (RULE_LINE& line : rules) {
    if (!is_line_shape(line.shape)) continue;
    const bool vertical = line.is_vertical();
    const I2BOX interior = along_line(rectangle.grown(-dpi.x / 30, -dpi.y / 30), vertical);
    // One end in the outer thirtieth of an inch is enough: with sides at 100 and 500 and 300 dpi,
    // a line at 105 is a border. The braces matter, since minmax() of two arguments would return
    // references to temporaries.
    const auto [low, high] = std::minmax({along_line(line.start, vertical).y, along_line(line.end, vertical).y});
    if (low < interior.top || high > interior.bottom) line.shape = border_shape(vertical);
  }
}

void place_rule_lines(const LineSearch& search, POLY_BASE* target, RemovalResults& results) {
  // The kinds must be final by now, and the lines still together, as the loop below hands them
  // out.
  for (const RULE_LINE& line : results.rules) {
    for (POLY_BASE& member : line.members) member.set_shape(line.shape);
  }
  // The climb ends with the last rule, so strokes not placed by then stay in `results`, and
  // insert_results() puts them in at the walk.
  for (; target && !results.rules.empty(); target = target->parent) {
    if (POLY_REGN* region = target->as<POLY_REGN>()) give_lines_to_region(search, results.rules, *region);
    POLY_BASE_LIST inside = results.line_outlines.extract_if(
        [&](const POLY_BASE& outline) { return holds_line_outline(*target, outline); });
    target->add_children(inside);
  }
}

}  // namespace zelk
