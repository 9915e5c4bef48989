// Keeps the rules of a table from being taken for underlines or leaders.
#include <algorithm>
#include <cstdlib>

#include "engine/postprocess/underlines/steps.h"
#include "host/page/page.h"

namespace zelk {
namespace {

constexpr int row_rule_reach = 8;
constexpr int column_rule_reach = 3;
constexpr int spanning_tolerance = 31;

bool is_steep(const HLINE_REC& line) { return line.x1 == line.x2 || (line.y2 - line.y1) / (line.x2 - line.x1) > 1; }

// A broken line that does not span the table is more likely a leader in a cell.
bool may_be_row_rule(const HLINE_REC& line, const tagRECT& table) {
  const bool broken = line.is_single(DashKind::dashed) || line.is_single(DashKind::dotted);
  const bool spans =
      std::abs(line.x1 - table.left) <= spanning_tolerance && std::abs(line.x2 - table.right) <= spanning_tolerance;
  return !line.uses.has(LineUse::table_rule) && (!broken || spans) && !is_steep(line);
}

// As in "Name ____ of applicant". A list of such lines is taken for a table.
bool is_blank_to_fill_in(const HLINE_REC& line, std::span<const LETTER> letters) {
  return std::ranges::none_of(
      letters, [&](const LETTER& letter) { return !letter.is_space() && line_under_letter(letter, line); });
}

// The rules of a table keep clear of its text.
bool continues_text_line(const HLINE_REC& line, std::span<const LETTER> letters) {
  constexpr int min_clearance = 5;  // the letter's size over the distance from its baseline
  return std::ranges::any_of(letters, [&](const LETTER& letter) {
    return !letter.is_space() && min_clearance * std::abs(line.y1 - letter.baseline) < letter.size;
  });
}

// A ledger's text stands close to the rules, whose pieces in empty cells would pass for blanks.
bool has_ruled_columns(const CTable& table) {
  return std::ranges::any_of(table.vertical_splitters(),
                             [](const Splitter& column) { return column.style != LineStyle::none; });
}

void claim_row_rules(std::span<HLINE_REC> lines, std::span<const LETTER> letters, const tagRECT& table,
                     const Splitter& boundary, bool may_have_blanks) {
  const tagRECT strip = tagRECT{boundary.start, boundary.position, boundary.end, boundary.position}
                            .moved(table.left, table.top)
                            .grown(0, row_rule_reach);
  for (HLINE_REC& line : lines) {
    if (!may_be_row_rule(line, table) || !segment_touches_rect(line, strip)) continue;
    // Without descenders the last row ends where its blanks are.
    if (may_have_blanks && continues_text_line(line, letters) && is_blank_to_fill_in(line, letters)) continue;
    line.uses = LineUse::table_rule;
    if (line.partner) lines[*line.partner].uses = LineUse::table_rule;
  }
}

// The columns of a list of blanks meet in them. Cut there, a blank would end too close to its word to be found.
void cut_at_column(std::span<HLINE_REC> lines, std::span<const LETTER> letters, const tagRECT& table,
                   const Splitter& boundary) {
  const int x = table.left + boundary.position;
  const LineSegment rule{x, table.top + boundary.start, x, table.top + boundary.end};
  const tagRECT strip{x - column_rule_reach, rule.y1, x + column_rule_reach, rule.y2};
  for (HLINE_REC& line : lines) {
    if (line.uses.has(LineUse::table_rule) || !segment_touches_rect(line, strip)) continue;
    if (is_steep(line)) {
      line.uses = LineUse::table_rule;
    } else if (const std::optional<tagPOINT> crossing = intersect_segments(line, rule);
               crossing && !is_blank_to_fill_in(line, letters)) {
      line.x2 = crossing->x;
      line.y2 = crossing->y;
    }
  }
}

}  // namespace

void apply_table_splitters(CPage& page, std::span<HLINE_REC> lines) {
  for (CZone& zone : page.ocr_zones()) {
    if (zone.type != ZONETYPE::table || !zone.table) continue;
    const tagRECT& table = zone.bounds();
    const std::span<const LETTER> letters = page.GetText();
    const bool may_have_blanks = !has_ruled_columns(*zone.table);
    for (const Splitter& boundary : zone.table->horizontal_splitters()) {
      claim_row_rules(lines, letters, table, boundary, may_have_blanks);
    }
    for (const int edge : {0, table.height()}) {
      claim_row_rules(lines, letters, table, {edge, 0, table.width()}, may_have_blanks);
    }
    for (const Splitter& boundary : zone.table->vertical_splitters()) cut_at_column(lines, letters, table, boundary);
    zone.table->Sort();
  }
}

}  // namespace zelk
