// From ruling lines to page lines. A rule is traced in pieces wherever another colour crosses it, and a double rule as
// two.
#include <algorithm>

#include "engine/geometry/region/rule_line_walk.h"
#include "engine/layout/pdf/lines/line_axis.h"
#include "engine/layout/pdf/page_lines.h"
#include "engine/layout/pdf/tree/tree_editing.h"
#include "host/image/pixels.h"
#include "host/page/page.h"
#include "host/page/page_lines.h"

namespace zelk {
namespace {

// Page lines are made from the tree's ruling lines, and pieces of one stroke are then united, as
// are the two strokes of a double line. A LineAxis tells which fields of a line run along it and
// which across, so one body of code serves both directions. Lines that are used up are at first
// merely marked as discarded, because the sorted lists point into the page's own lines; they are
// deleted once both directions are done. Joined double lines wait in a list of their own for the
// same reason.
constexpr int deepest_piece_overlap = 2;
// The strokes of a double line lie at most so many widths apart, and so many pixels.
constexpr int double_line_widths = 4;
constexpr int widest_horizontal_double = 18;
constexpr int widest_vertical_double = 20;

bool is_absorbed(const RLINE& line) { return line.kind == LineKind::discarded; }

// The order by level is what lets the callers search for neighbours by bisection or stop at the
// first line that lies too far off. Levels must therefore stay as they are while the list is in
// use.
std::vector<RLINE*> sorted_lines(CPage& page, const LineAxis& axis) {
  std::vector<RLINE*> lines;
  for (RLINE& line : page.lines()) {
    if (axis.has(line)) lines.push_back(&line);
  }
  std::ranges::stable_sort(lines, {}, axis.level);
  return lines;
}

// Lengthens the line up to the far end of the piece and leaves its level and width alone. With a
// gap limit of 15, a line from 100 to 200 takes in a piece from 203 to 300, as the gap is 3, and
// then ends at 300. A piece that starts at 150 gives a gap of -50 and is refused.
bool absorb_piece(RLINE& line, RLINE& piece, const LineAxis& axis, int gap_limit) {
  if (&piece == &line || is_absorbed(piece)) return false;
  const bool before = piece.*axis.from < line.*axis.from;
  const int gap = before ? line.*axis.from - piece.*axis.to : piece.*axis.from - line.*axis.to;
  if (gap < -deepest_piece_overlap || gap >= gap_limit) return false;
  const auto end = before ? axis.from : axis.to;
  line.*end = piece.*end;
  piece.kind = LineKind::discarded;
  return true;
}

void merge_collinear_pieces(CPage& page, const LineAxis& axis, int band, int gap_limit) {
  const std::vector<RLINE*> lines = sorted_lines(page, axis);
  for (RLINE* line : lines) {
    // The band is measured from the line's own level, which absorbing does not change, so a chain
    // of slightly shifted pieces cannot lead the line astray.
    const auto first = std::ranges::lower_bound(lines, line->*axis.level - band, {}, axis.level);
    const auto end = std::ranges::upper_bound(lines, line->*axis.level + band, {}, axis.level);
    // A line that has grown may now reach pieces that were too far away before, so the band is
    // searched again until a pass adds nothing. Lines already absorbed get no pass at all.
    for (bool grew = !is_absorbed(*line); std::exchange(grew, false);) {
      for (auto piece = first; piece != end; ++piece) grew |= absorb_piece(*line, **piece, axis, gap_limit);
    }
  }
}

RLINE double_line_of(const RLINE& first, const RLINE& second, const LineAxis& axis) {
  RLINE line = first;
  line.*axis.from = std::min(first.*axis.from, second.*axis.from);
  line.*axis.to = std::max(first.*axis.to, second.*axis.to);
  line.*axis.level = line.*axis.far_level = (first.*axis.level + second.*axis.level) / 2;
  // The distance between the centres plus half of both widths spans the pair from outer edge to
  // outer edge. Strokes of width 2 at levels 100 and 106 give level 103 and width 8, which is 99
  // to 107. The second level must not be the smaller one; the sorting sees to that.
  line.width = (first.width + second.width) / 2 + second.*axis.level - first.*axis.level;
  line.style = LineStyle::doubled;
  return line;
}

bool is_free_stroke(const RLINE& line) { return !is_absorbed(line) && line.style != LineStyle::doubled; }

void join_double_lines(CPage& page, const LineAxis& axis, int widest) {
  const std::vector<RLINE*> lines = sorted_lines(page, axis);
  std::vector<RLINE> joined;
  for (auto at = lines.begin(); at != lines.end(); ++at) {
    if (!is_free_stroke(**at)) continue;
    // A copy, so that the joined line inherits the kind the stroke had before it was marked as
    // discarded. Otherwise it would be deleted along with its strokes.
    const RLINE first = **at;
    // A stroke of width 2 looks 8 pixels ahead, while a horizontal one of width 6 is held to 18
    // instead of 24. With width 0 the reach is 0, and no pair can pass the strict comparison of
    // the ends.
    const int reach = std::min(double_line_widths * first.width, widest);
    for (auto next = at + 1; next != lines.end() && **next.*axis.level <= first.*axis.level + reach; ++next) {
      RLINE& second = **next;
      if (is_free_stroke(second) && std::abs(first.*axis.from - second.*axis.from) < reach &&
          std::abs(first.*axis.to - second.*axis.to) < reach) {
        joined.push_back(double_line_of(first, second, axis));
        (*at)->kind = second.kind = LineKind::discarded;
      }
    }
  }
  for (const RLINE& line : joined) page.InsertLine(-1, line);
}

}  // namespace

void make_page_lines_from_rule_lines(CPage& page, const PIXELS& image, const POLY_BASE_LIST& tree) {
  const Palette palette = image.get_cimage()->GetPalette();
  for_each_rule_line(tree, [&](const RULE_LINE& rule) {
    const I2COORD start = rule.start.truncated();
    const I2COORD end = rule.end.truncated();
    const int colour = colour_of_rule(rule);
    // A rule that is as high as it is wide, or a mere dot, counts as vertical.
    const bool horizontal = std::abs(end.x - start.x) > std::abs(end.y - start.y);
    page.InsertLine(-1, {.x1 = start.x,
                         .y1 = start.y,
                         .x2 = end.x,
                         .y2 = end.y,
                         .width = static_cast<int>(rule.width + 0.5f),
                         .style = LineStyle::single,
                         .colour = colour < no_outline_color ? palette[colour].packed() : no_line_colour,
                         .flags = horizontal ? LineFlag::horizontal : LineFlag::vertical});
  });
}

void merge_page_lines(CPage& page, int dpi) {
  // At 300 dpi, horizontal pieces may lie 1 pixel apart in level with gaps below 15, and vertical
  // ones 5 pixels apart with gaps below 16.
  merge_collinear_pieces(page, horizontal_lines, /*band=*/1, /*gap_limit=*/dpi / 20);
  merge_collinear_pieces(page, vertical_lines, /*band=*/dpi / 60, /*gap_limit=*/dpi / 18);
  delete_lines_if(page, is_absorbed);

  const auto ends = [&](int index) {
    const RLINE& line = page.Line(index);
    return tagRECT{line.x1, line.y1, line.x2, line.y2};
  };
  // Lines with equal ends overlap along their whole length, which absorb_piece refuses unless they
  // are tiny, so they are dealt with here. The walk goes backwards so that a deletion does not
  // shift the indices still to come. Just neighbours are compared, by their ends alone, and the
  // earlier one stays.
  for (int index = page.LineCount() - 1; index > 0; --index) {
    if (ends(index) == ends(index - 1)) page.DeleteLine(index);
  }
}

void join_double_page_lines(CPage& page) {
  join_double_lines(page, horizontal_lines, widest_horizontal_double);
  join_double_lines(page, vertical_lines, widest_vertical_double);
  delete_lines_if(page, is_absorbed);
  // The joined lines were appended at the end, so the order has to be made anew. Lines of neither
  // direction go last and keep their order among themselves.
  std::ranges::stable_sort(page.lines(), {}, [](const RLINE& line) {
    if (line.horizontal()) return std::pair(0, line.y1);
    return line.vertical() ? std::pair(1, line.x1) : std::pair(2, 0);
  });
}

}  // namespace zelk
