// Grows the box of a graphic for as long as it meets nothing but graphics, and then takes in what lies in that box.
#include "engine/layout/pdf/tree/graphics_joining.h"

#include <algorithm>
#include <array>
#include <optional>

#include "engine/geometry/region/region_tree.h"
#include "engine/layout/axis.h"
#include "engine/layout/pdf/tree/tree_editing.h"

namespace zelk {
namespace {

constexpr int joining_reach = 10;

// Also a box that holds no text.
bool is_graphic_like(const POLY_REGN& region) {
  // Only the direct children of a box are asked about, and an empty box passes.
  if (region.type != REGN_TYPE::BOXR) return is_found_graphic(region);
  return std::ranges::none_of(region.children, [&](const POLY_BASE& child) {
    return has_region_type(&child, REGN_TYPE::TEXT, REGN_TYPE::TABL) ||
           (is_graphic_region(child) && region.graphics_flag() == PARSE_CONTROL::forced);
  });
}

// The union of two boxes also covers corners that neither had, so it is the union that must be
// free of text. Bounding boxes are compared first; a text region whose box overlaps but whose
// actual shape stays clear does not stand in the way.
bool union_meets_only_graphics(const I2BOX& box, const POLY_BASE_LIST& nodes, const POLY_REGN& region) {
  const I2BOX both = box | region.box;
  for (const POLY_REGN& other : only<POLY_REGN>(nodes)) {
    if (other.box.overlaps(both) && !is_graphic_like(other) && other.intersect(both) != 0) return false;
  }
  return true;
}

// A region already within the box is passed over, so whatever is returned makes the box larger,
// and the loop in grown_over_graphics() comes to an end. Text that overlaps the box itself stops
// the search when it is reached first; text that is merely within reach does not.
const POLY_REGN* find_joinable_graphic(const I2BOX& box, const POLY_BASE_LIST& nodes) {
  const I2BOX reach = box.grown(joining_reach, joining_reach);
  for (const POLY_REGN& region : only<POLY_REGN>(nodes)) {
    if (!region.box.overlaps(reach)) continue;
    if (!is_graphic_like(region)) {
      if (region.box.overlaps(box)) return nullptr;
    } else if (!box.contains(region.box) && union_meets_only_graphics(box, nodes, region)) {
      return &region;
    }
  }
  return nullptr;
}

I2BOX grown_over_graphics(I2BOX box, const POLY_BASE_LIST& nodes) {
  while (const POLY_REGN* next = find_joinable_graphic(box, nodes)) box |= next->box;
  return box;
}

// Empty boxes side by side are a form, not a drawing.
bool has_graphic_content(const POLY_BASE_LIST& nodes, const I2BOX& box) {
  constexpr int min_share_divisor = 50000;
  std::int64_t area = 0;
  for (const POLY_BASE& node : nodes) {
    // Only the area of graphics counts. In a box of 1000 by 1000 they must cover more than 20
    // pixels.
    if (is_graphic_region(node) && box.contains(node.box)) area += std::abs(node.area);
  }
  return area > box.area() / min_share_divisor;
}

void absorb_box_content(POLY_REGN& graphic, POLY_BASE_LIST& nodes, const I2BOX& box) {
  // `graphic` itself is left out because it lies in the same list, and the callers' loops are
  // standing on it. Nodes that are only partly in the box stay where they are.
  POLY_BASE_LIST inside =
      nodes.extract_if([&](const POLY_BASE& node) { return &node != &graphic && box.contains(node.box); });
  while (std::unique_ptr<POLY_BASE> node = inside.pop_front()) {
    if (is_graphic_region(*node)) {
      // Graphics are dissolved, so only their children and ruling lines remain. Other nodes are
      // moved over whole.
      move_children_and_rule_lines(*node, graphic);
    } else {
      graphic.children.push_back(std::move(node))->set_parent(&graphic);
    }
  }
  // The graphic ends up as a plain rectangle. A box that was joined changes its type here too.
  graphic.type = REGN_TYPE::GRPH;
  graphic.setup(box);
}

template <class Step>
void repeat_in_containers(POLY_BASE_LIST& nodes, Step step) {
  // The steps passed in call this again for the lists they are given, which is how they reach
  // containers within containers.
  for (POLY_BASE& node : nodes) {
    if (has_region_type(&node, REGN_TYPE::CONT, REGN_TYPE::BOXR)) step(node.children);
  }
}

RunAxis axis_of_rule(const RULE_LINE& line) { return runs_upright(line) ? RunAxis::column : RunAxis::row; }

// Only across the line, and to one side.
std::optional<I2BOX> extend_box_to_rule_line(const POLY_REGN& graphic, const RULE_LINE& line) {
  // For an upright line the boxes are turned, so that top and bottom stand for its two long sides;
  // the same call turns the result back. If a graphic spans 50 to 200 and the rule 40 to 52, the
  // top moves to 40. A rule that juts out on neither side gives nothing.
  const RunAxis axis = axis_of_rule(line);
  I2BOX box = along(axis, graphic.box);
  const I2BOX rule = along(axis, line.box);
  if (rule.top < box.top) {
    box.top = rule.top;
  } else if (rule.bottom > box.bottom) {
    box.bottom = rule.bottom;
  } else {
    return std::nullopt;
  }
  return along(axis, box);
}

// The overlap is taken with the graphic's shape rather than its box, and must exceed a third of
// the line's own area.
bool lies_in_graphic(const RULE_LINE& line, const POLY_REGN& graphic) {
  return line.box.overlaps(graphic.box) && std::abs(graphic.intersect(line.box)) > line.box.area() / 3;
}

// The top edge of a picture's frame: right over the graphic, which fills its length a little further down.
bool caps_graphic(const RULE_LINE& line, const POLY_REGN& graphic) {
  constexpr int max_overhang = 20;
  constexpr int probe_depth = 15;
  constexpr double min_filled_share = 0.8;
  const int y = static_cast<int>((line.start.y + line.end.y) / 2);
  // The probe is one pixel high, so the area it shares with the graphic is a count of covered
  // pixels. For a graphic whose top is at 100, a line at 95 qualifies by height and the row at 110
  // is probed; at least four fifths of the line's length must be exceeded there.
  const I2BOX probe(line.box.left, y + probe_depth, line.box.right, y + probe_depth + 1);
  return !runs_upright(line) && y > graphic.box.top - joining_reach && y < graphic.box.top &&
         line.start.x > static_cast<float>(graphic.box.left - max_overhang) &&
         line.end.x < static_cast<float>(graphic.box.right + max_overhang) &&
         std::abs(graphic.intersect(probe)) > min_filled_share * (line.end.x - line.start.x);
}

std::optional<I2BOX> box_with_rule_line(const POLY_REGN& graphic, const RULE_LINE& line, const POLY_BASE_LIST& nodes) {
  const bool inside = lies_in_graphic(line, graphic);
  if (!inside && !caps_graphic(line, graphic)) return std::nullopt;
  // The full union is tried first. If text stands in its way, a line lying in the graphic may
  // still widen it across the line, without taking in the line's ends. A line that only caps the
  // graphic has no such second chance.
  if (union_meets_only_graphics(line.box, nodes, graphic)) return graphic.box | line.box;
  const std::optional<I2BOX> extended = inside ? extend_box_to_rule_line(graphic, line) : std::nullopt;
  return extended && union_meets_only_graphics(*extended, nodes, graphic) ? extended : std::nullopt;
}

void take_in_rule_lines(POLY_REGN& graphic, RULE_LINE_LIST& lines, POLY_BASE_LIST& nodes) {
  for (RULE_LINE* line : lines.pointers()) {
    const std::optional<I2BOX> box = box_with_rule_line(graphic, *line, nodes);
    if (!box) continue;
    // Absorbing enlarges the graphic, so the next line is measured against the new box.
    absorb_box_content(graphic, nodes, grown_over_graphics(*box, nodes));
    // A line whose ends still stick out stays a ruling line of the region around.
    if (graphic.box.contains(line->box)) lines.erase(line);
  }
}

// The lines that lie right against the box, from outside.
std::vector<const RULE_LINE*> lines_along_sides(const I2BOX& page_box, const RULE_LINE_LIST& lines) {
  constexpr int tolerance = 1;
  std::array<const RULE_LINE*, 4> sides{};
  for (const RULE_LINE& line : lines) {
    const RunAxis axis = axis_of_rule(line);
    const I2BOX box = along(axis, page_box);
    const I2BOX rule = along(axis, line.box);
    // Slots 0 and 1 are the top and bottom, 2 and 3 the left and right. Where several lines lie
    // along one side, the last one found keeps the slot.
    const std::size_t near_side = axis == RunAxis::row ? 0 : 2;
    // A line must run along more than half of the side.
    if (rule.h_overlap(box) <= box.width() / 2) continue;
    if (std::abs(rule.bottom - box.top) <= tolerance) {
      sides[near_side] = &line;
    } else if (std::abs(rule.top - box.bottom) <= tolerance) {
      sides[near_side + 1] = &line;
    }
  }
  std::vector<const RULE_LINE*> found(sides.begin(), sides.end());
  std::erase(found, nullptr);
  return found;
}

void frame_box(POLY_REGN& region, const RULE_LINE_LIST& lines) {
  const std::vector<const RULE_LINE*> sides = lines_along_sides(region.box, lines);
  // Three sides are enough to grow the box, but not to give it a frame.
  if (sides.size() < 3) return;
  I2BOX box = region.box;
  float widths = 0;
  for (const RULE_LINE* side : sides) {
    const RunAxis axis = axis_of_rule(*side);
    const I2BOX flat = along(axis, box);
    const I2BOX rule = along(axis, side->box);
    // The box grows only across the rule. Its own extent along the rule is kept, so a rule that
    // runs on past the corner does not lengthen it.
    box |= along(axis, I2BOX(flat.left, rule.top, flat.right, rule.bottom));
    widths += side->width;
  }
  region.setup(box);

  const int colour = colour_of_rule(*sides.front());
  const auto alike = std::ranges::count(sides, colour, [](const RULE_LINE* side) { return colour_of_rule(*side); });
  // A box with fewer than four sides of one known colour keeps its larger size, with no frame
  // noted.
  if (alike < 4 || colour == no_outline_color) return;
  region.border_colour = colour;
  // The mean is rounded down but is at least 1, since a thickness of zero means that no frame is
  // known. Four widths of 2.5 give 2.
  frame_thickness(region) = std::max(static_cast<int>(widths / 4), 1);
}

}  // namespace

void join_graphic_regions(POLY_BASE_LIST& nodes) {
  for (POLY_REGN& region : only<POLY_REGN>(nodes)) {
    if (!is_graphic_like(region)) continue;
    const I2BOX box = grown_over_graphics(region.box, nodes);
    if (box == region.box || !has_graphic_content(nodes, box)) continue;
    // Absorbing turns the region into a graphic of another size, so the old rectangle is first
    // kept as a box within it.
    if (region.type == REGN_TYPE::BOXR) region.add_child(std::make_unique<POLY_REGN>(region.box, REGN_TYPE::BOXR));
    absorb_box_content(region, nodes, box);
  }
  // The list itself is joined first, so the descent sees only the containers and boxes that are
  // left after that.
  repeat_in_containers(nodes, join_graphic_regions);
}

void join_graphics_with_rule_lines(POLY_BASE_LIST& nodes) {
  for (POLY_REGN& region : only<POLY_REGN>(nodes)) {
    // Ruling lines are kept by the enclosing region, so a graphic with none around it has no lines
    // to take in.
    POLY_REGN* around = enclosing_region(region);
    if (around && is_found_graphic(region)) take_in_rule_lines(region, around->lines, nodes);
  }
  repeat_in_containers(nodes, join_graphics_with_rule_lines);
}

void frame_boxes_from_rule_lines(POLY_BASE_LIST& nodes) {
  for (POLY_REGN& region : only<POLY_REGN>(nodes)) {
    const POLY_REGN* around = enclosing_region(region);
    // A box whose frame is already known is left alone.
    if (around && region.type == REGN_TYPE::BOXR && frame_thickness(region) == 0) frame_box(region, around->lines);
  }
  repeat_in_containers(nodes, frame_boxes_from_rule_lines);
}

}  // namespace zelk
