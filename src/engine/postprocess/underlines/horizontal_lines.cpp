/*
 * Turns the rules of an outline tree into line records, links those that form double lines, and
 * tests whether a line runs along a letter's foot. Partners are stored as indices into the same
 * sequence, so once lines are paired, removing or reordering records would break the links.
 */
#include "engine/postprocess/underlines/horizontal_lines.h"

#include <algorithm>
#include <cmath>

#include "engine/geometry/region/rule_line_walk.h"

namespace zelk {
namespace {

constexpr double max_level_slope = 0.026;
constexpr int max_double_line_shift = 9;
constexpr int max_double_line_distance = 14;

HLINE_REC record_of(const RULE_LINE& rule) {
  const I2COORD start = rule.start.truncated();
  const I2COORD end = rule.end.truncated();
  HLINE_REC line;
  static_cast<LineSegment&>(line) = {start.x, start.y, end.x, end.y};
  line.uses.set(LineUse::strike, rule.shape == POLY_SHAPE::strike_through);
  line.style = rule.dash_kind;
  line.count = rule.dash_count;
  line.dash = static_cast<std::uint8_t>(rule.dash_length);
  if (line.count >= 2) {
    // What the dashes leave of the length is shared among the gaps: length 100 with ten dashes of
    // 6 gives 40 / 9 = 4. Overlong dashes would make it negative, hence the floor of zero.
    const int gap = static_cast<int>(rule.length - static_cast<float>(line.dash * line.count)) / (line.count - 1);
    line.gap = static_cast<std::uint8_t>(std::max(gap, 0));
  }
  return line;
}

bool form_double_line(const HLINE_REC& a, const HLINE_REC& b) {
  // A paired line does not match a free one, so of three close lines the first two pair up and the
  // third stays single.
  return a.style == b.style && a.partner.has_value() == b.partner.has_value() &&
         std::max(std::abs(a.x1 - b.x1), std::abs(a.x2 - b.x2)) <= max_double_line_shift &&
         std::max(std::abs(a.y1 - b.y1), std::abs(a.y2 - b.y2)) <= max_double_line_distance;
}

}  // namespace

std::vector<HLINE_REC> collect_horizontal_rule_lines(const POLY_BASE_LIST& tree, bool level_only) {
  const double max_slope = level_only ? max_level_slope : 1;
  std::vector<HLINE_REC> lines;
  for_each_rule_line(tree, [&](const RULE_LINE& rule) {
    const F4COORD extent = rule.end - rule.start;
    // Over a width of 1000 a level rule may rise by less than 26. Without `level_only` anything
    // flatter than 45 degrees passes.
    if (std::abs(extent.x) * max_slope > std::abs(extent.y)) lines.push_back(record_of(rule));
  });
  return lines;
}

void pair_double_lines(std::span<HLINE_REC> lines) {
  for (int i = 0; i < std::ssize(lines); ++i) {
    for (int j = i + 1; j < std::ssize(lines); ++j) {
      if (!form_double_line(lines[i], lines[j])) continue;
      lines[i].partner = j;
      lines[j].partner = i;
    }
  }
}

bool line_under_letter(const LETTER& letter, const LineSegment& line) {
  constexpr double margin = 0.4;
  const double depth = line.y_at(letter.left + letter.width / 2.0) - letter.bottom();
  return line.x1 < letter.left + margin * letter.width && line.x2 > letter.right() - margin * letter.width &&
         std::abs(depth) < margin * letter.height;
}

}  // namespace zelk
