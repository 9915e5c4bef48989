// Makes ruling lines of whole outlines, and joins lines that continue each other.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "engine/geometry/outline/outline_node.h"
#include "engine/geometry/region/rule_line.h"

namespace zelk {

class LineWindows;

// A line along the outline's whole box, at `across` in the other axis. It has no member yet.
std::unique_ptr<RULE_LINE> rule_along_outline(const POLY_BASE& outline, POLY_SHAPE kind, float across);
// Through the middle of the box.
std::unique_ptr<RULE_LINE> rule_along_outline(const POLY_BASE& outline, POLY_SHAPE kind);

struct RemovalResults;
// Adds the line to the results, with the stroke as its only member.
void add_rule_of_stroke(std::unique_ptr<RULE_LINE> line, std::unique_ptr<POLY_BASE> stroke, RemovalResults& results);

// Whether the middle of the stroke from a to b lies on a given line of its direction, or on that line's extension.
bool lies_on_given_line(F4COORD a, F4COORD b, const RULE_LINE_LIST& given_lines);

void merge_collinear_rule_lines(RULE_LINE_LIST& rules);

// Lengthens the first of the region's lines that the new one continues, if need be over thin outlines in the gap.
// The new line itself is then superfluous.
bool join_rule_line_to_region(const RULE_LINE& line, std::span<RULE_LINE* const> region_lines, LineWindows& windows);
// Those of the region's lines that any of the new ones might continue, in their order.
std::vector<RULE_LINE*> rule_lines_level_with(const RULE_LINE_LIST& new_lines, RULE_LINE_LIST& region_lines);

}  // namespace zelk
