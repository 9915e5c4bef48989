// Marks the clumps that lie on a line of the page, corrects the marks at the line's ends and beside characters, and
// deletes the clumps that stay marked.

#include "engine/layout/rules/page_lines/mark_line_clumps.h"

#include <algorithm>

#include "engine/geometry/region/region.h"
#include "engine/layout/rules/page_lines/line_coverage.h"
#include "engine/layout/rules/page_lines/piece_reexamination.h"
#include "host/base/threshold.h"
#include "host/page/page.h"

namespace zelk {
namespace {

INT_THRESHOLD pparse_noise_MarkLinePartClumps{"pparse_noise_MarkLinePartClumps", 1};  // bits of a broken rule are noise

constexpr double min_excess_millimetres = 5;  // of the line's length over the clump's
constexpr double hairline_millimetres = 0.2;
constexpr int min_thick_width = 6;
constexpr double min_share_of_thick_line = 0.8;
constexpr int piece_height_slack = 5;
constexpr double piece_offset_slack = 3;
constexpr double min_crossed_height_ratio = 3;
constexpr double min_covered_share = 0.9;
constexpr int max_piece_gap = 50;

// The stretch of a line that runs along a clump.
struct Stroke {
  Stroke(const BAND_LINE& line, const I2BOX& clump)
      : at_start(line.cross(clump.left)), at_end(line.cross(clump.right)), half_width(line.width * 0.5) {}

  double middle() const { return (at_start + at_end) * 0.5; }
  double top() const { return std::min(at_start, at_end) - half_width; }
  double bottom() const { return std::max(at_start, at_end) + half_width; }
  // A rising line counts as thinner than a falling one.
  double height() const { return at_end - at_start + 2 * half_width; }

  double at_start;
  double at_end;
  double half_width;
};

// A thick line has no business with what is thinner than itself, nor with the white text that it may be the ground of.
bool thick_line_ignores(const BAND_LINE& line, const CLUMP& clump, const I2BOX& box, const LineGrid& grid) {
  if (line.width < min_thick_width || box.height() <= grid.pixels_in(hairline_millimetres)) return false;
  return line.x1 > box.right || line.x2 < box.left || box.height() <= min_share_of_thick_line * line.width ||
         clump.flag(CLUMP_FLAGS::inverse);
}

// The side of a low box is a single clump, as long as its line. It would be read as a letter, and part "Total" from the
// sum in the box. A short level line may be a dash or the line of a form, and stays.
bool is_side_of_box(const BAND_LINE& line, const I2BOX& box) {
  return line.vertical && box.left >= line.x1 - piece_offset_slack && box.right <= line.x2 + piece_offset_slack;
}

bool lies_beside_stroke(const I2BOX& box, const Stroke& stroke) {
  if (stroke.at_start < box.top && stroke.at_end < box.top) {
    return box.bottom > stroke.middle() + stroke.half_width + piece_offset_slack;
  }
  return stroke.at_start > box.bottom && stroke.at_end > box.bottom &&
         stroke.middle() - stroke.half_width + piece_offset_slack > box.top;
}

bool is_crossed(const I2BOX& box, const BAND_LINE& line, const Stroke& stroke) {
  const int overlap = line.x2 < box.right ? line.x2 - box.left : box.right - line.x1;
  const double probe = stroke.middle() + (line.vertical ? stroke.half_width : 0);
  return box.height() > min_crossed_height_ratio * line.width && 2 * overlap > box.width() && box.top < probe &&
         probe < box.bottom;
}

void test_against_line(LINE_PART_RECORD& record, PAGE_LINE_PARTS& entry, const LineGrid& grid) {
  const BAND_LINE& line = entry.band_line;
  const I2BOX box = entry.box_along(record);
  const Stroke stroke(line, box);
  if (stroke.bottom() < box.top - 1 || stroke.top() > box.bottom + 1) return;
  const bool is_much_longer = line.x2 - line.x1 - box.width() >= grid.pixels_in(min_excess_millimetres, line.vertical);
  if (!is_much_longer && !is_side_of_box(line, box)) return;
  if (thick_line_ignores(line, *record.clump, box, grid) || !record.meets_first_time(entry)) return;

  if (box.height() - piece_height_slack <= stroke.height()) {
    if (line.width >= min_thick_width || lies_beside_stroke(box, stroke)) return;
    record.state = LPS_PART;
    record.thin_part = true;
    entry.parts.push_back(&record);
  } else if (is_crossed(box, line, stroke)) {
    add_crossing_coverage(record, stroke.top(), stroke.bottom(), line.vertical);
    record.state = LPS_CROSSED;
  }
}

void test_against_near_lines(LINE_PART_RECORD& record, LineGrid& grid) {
  const GridSpan rows = grid.rows_of(record.box);
  const GridSpan columns = grid.columns_of(record.box);
  for (int row = rows.first; row <= rows.last; ++row) {
    for (PAGE_LINE_PARTS* line : grid.band(row, false)) test_against_line(record, *line, grid);
    if (row > rows.first) continue;
    for (int column = columns.first; column <= columns.last; ++column) {
      for (PAGE_LINE_PARTS* line : grid.band(column, true)) test_against_line(record, *line, grid);
    }
  }
}

auto first_part_from(PAGE_LINE_PARTS& entry, int x, int y) {
  return std::ranges::lower_bound(entry.parts, std::pair(x, y), {},
                                  [&](const LINE_PART_RECORD* part) { return entry.position(*part); });
}

// Moves the start over the pieces that follow each other closely, and drops those before the first wide gap.
void fit_start(PAGE_LINE_PARTS& entry) {
  BAND_LINE& line = entry.band_line;
  auto chain = std::min(first_part_from(entry, line.x1, line.y1), entry.parts.end() - 1) + 1;
  for (; chain != entry.parts.begin(); --chain) {
    const I2BOX box = entry.box_along(*chain[-1]);
    if (line.start_x - box.right > max_piece_gap) break;
    line.start_x = box.left;
  }
  line.start_y = line.cross(line.start_x);
  for (auto part = entry.parts.begin(); part != chain; ++part) {
    if (entry.box_along(**part).right < line.x1) (*part)->state = LPS_NONE;
  }
  entry.parts.erase(entry.parts.begin(), chain);
}

void fit_end(PAGE_LINE_PARTS& entry) {
  BAND_LINE& line = entry.band_line;
  auto beyond = first_part_from(entry, line.x2, line.y2);
  for (; beyond != entry.parts.end(); ++beyond) {
    const I2BOX box = entry.box_along(**beyond);
    if (box.left - line.end_x > max_piece_gap) break;
    line.end_x = box.right;
  }
  for (auto part = beyond; part != entry.parts.end(); ++part) {
    if (entry.box_along(**part).left > line.x2) (*part)->state = LPS_NONE;
  }
  entry.parts.erase(beyond, entry.parts.end());
}

void fit_lines_to_their_pieces(LineGrid& grid) {
  for (PAGE_LINE_PARTS& line : grid.lines) {
    if (line.parts.empty()) continue;
    std::ranges::stable_sort(line.parts, {}, [&](const LINE_PART_RECORD* part) { return line.position(*part); });
    fit_start(line);
    fit_end(line);
    grid.file_in_cells(line, max_piece_gap);
  }
  // What one line has dropped may still be a piece of another.
  for (const PAGE_LINE_PARTS& line : grid.lines) {
    for (LINE_PART_RECORD* part : line.parts) part->state = LPS_PART;
  }
}

bool belongs_to_line(const LINE_PART_RECORD& record) {
  if (record.state != LPS_CROSSED) return record.state == LPS_PART;
  const int area = record.clump->area();
  return area != 0 && static_cast<double>(record.covered) / area > min_covered_share;
}

// A form has a block in each of its boxes, and most of its lines pass far from any one of them.
void add_lines_near(const CLUMP_LIST& clumps, const CPage& page, LineGrid& grid) {
  I2BOX ink;
  for (const CLUMP& clump : clumps) ink |= clump.box;
  const tagRECT area = to_rect(ink).grown(2 * grid.cell_side(), 2 * grid.cell_side());
  for (const RLINE& line : page.lines()) {
    const auto passes = [&](int from, int to, int least, int greatest) {
      return std::max(from, to) + line.width >= least && std::min(from, to) - line.width <= greatest;
    };
    if (line.vertical() ? passes(line.x1, line.x2, area.left, area.right)
                        : passes(line.y1, line.y2, area.top, area.bottom)) {
      grid.add_line(line);
    }
  }
}

void delete_line_piece(CLUMP& clump, POLY_REGN& block) {
  for (POLY_BASE& outline : clump.outlines) {
    outline.set_flag(POLY_FLAGS::in_clump, false);
    outline.set_flag(POLY_FLAGS::rule_piece);
  }
  block.clumps.erase(&clump);
}

}  // namespace

void mark_clumps_by_lines(POLY_REGN& block, const CPage& page) {
  const CImage* image = page.GetImage(IMAGEINDEX::bilevel);
  if (!pparse_noise_MarkLinePartClumps || !image || page.lines().empty() || block.clumps.empty()) return;

  LineGrid grid(*image);
  add_lines_near(block.clumps, page, grid);
  for (CLUMP& clump : block.clumps) grid.add_clump(clump);
  for (LINE_PART_RECORD& record : grid.records) test_against_near_lines(record, grid);
  fit_lines_to_their_pieces(grid);
  reexamine_line_pieces(grid, block.box);
  for (const LINE_PART_RECORD& record : grid.records) {
    if (belongs_to_line(record) && clump_is_line_like(*record.clump)) delete_line_piece(*record.clump, block);
  }
}

}  // namespace zelk
