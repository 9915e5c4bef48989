// A rule that was printed or scanned with breaks is found in pieces; these put it together again.

#include "engine/layout/rules/removal/rule_line_joining.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <vector>

#include "engine/layout/axis.h"
#include "engine/layout/outlines/metrics.h"
#include "engine/layout/rules/removal/line_debug.h"
#include "engine/layout/rules/removal/search_context.h"

namespace zelk {
namespace {

// In pixels along the line. Below this two lines are joined directly; from 4 on, merging refuses
// and joining to a region's line needs a bridge.
constexpr float min_open_gap = 4;
constexpr float merge_level_tolerance = 1;
constexpr float join_level_tolerance = 1.1f;
// Added to the length at each join, whatever the real gap was.
constexpr float assumed_gap_length = 2;
// The widest hole in a bridge must stay below this.
constexpr float min_unbridged_gap = 5;
constexpr float bridge_thickness_slack = 1.5f;

enum class Orientation { horizontal, vertical, other };

// Relies on the order of POLY_SHAPE: the kinds from horizontal_line to vertical_rule must stay
// together.
Orientation orientation_of(const RULE_LINE& line) {
  if (line.shape < POLY_SHAPE::horizontal_line || line.shape > POLY_SHAPE::vertical_rule) return Orientation::other;
  return line.is_horizontal() ? Orientation::horizontal : Orientation::vertical;
}

// Lines of orientation `other` are measured as vertical ones, and two of them count as having the
// same orientation.
bool runs_down(const RULE_LINE& line) { return orientation_of(line) != Orientation::horizontal; }

// From the end of one line to the start of the next: x along them and y across, both without sign.
F4COORD gap_between(const RULE_LINE& first, const RULE_LINE& second) {
  const F4COORD gap = along_line(second.start - first.end, runs_down(first));
  // Without the sign, an overlap counts like a gap: if the first line ends at 100, a start at 97
  // and one at 103 both give 3.
  return {std::abs(gap.x), std::abs(gap.y)};
}

// Only pointers are added. The outlines belong to another list, so `from` can be destroyed
// afterwards.
void append_rule_line_members(const RULE_LINE& from, RULE_LINE& to) {
  for (POLY_BASE& member : from.members) to.members.push_back(&member);
}

void lengthen(RULE_LINE& line, const RULE_LINE& addition, bool at_start) {
  if (at_start) {
    line.start = addition.start;
  } else {
    line.end = addition.end;
  }
  line.box |= addition.box;
  // A plain mean that ignores the lengths, so the order of joining matters: widths 2, 2 and 5
  // joined in turn give 3.5.
  line.width = (line.width + addition.width) / 2;
  // Lengths 50 and 40 give 92, even if the new ends lie further apart.
  line.length += addition.length + assumed_gap_length;
  append_rule_line_members(addition, line);
}

bool merge_if_collinear(RULE_LINE& line, const RULE_LINE& other) {
  if (orientation_of(line) != orientation_of(other)) return false;
  const auto is_closed = [](F4COORD gap) { return gap.x < min_open_gap && gap.y < merge_level_tolerance; };
  // If the other line does not follow this one it may still precede it, and is then added at the
  // start. The caller has to erase `other` after a merge.
  const bool follows = is_closed(gap_between(line, other));
  if (!follows && !is_closed(gap_between(other, line))) return false;
  lengthen(line, other, !follows);
  return true;
}

// The thin outlines that fill the gap between the two lines, in order; none when they leave a hole in it.
std::vector<POLY_STEP*> find_bridge(const RULE_LINE& a, const RULE_LINE& b, POLY_BASE& parent) {
  const bool vertical = runs_down(a);
  const auto position = [&](F4COORD point) { return along_line(point, vertical).x; };
  const bool a_is_first = position(a.start) < position(b.start);
  // If the lines overlap, the start lies beyond the end and no outline can fit between them.
  const float gap_start = position((a_is_first ? a : b).end);
  const float gap_end = position((a_is_first ? b : a).start);
  const I2BOX band = along_line(a.box | b.box, vertical).grown(0, 1);
  const float max_thickness = std::abs(a.width + b.width) / 2 + bridge_thickness_slack;

  std::vector<POLY_STEP*> pieces;
  for (POLY_STEP& outline : only<POLY_STEP>(parent.children)) {
    const I2BOX box = along_line(outline.box, vertical);
    if (box.height() <= max_thickness && box.top >= band.top && box.bottom <= band.bottom && box.left >= gap_start &&
        box.right <= gap_end) {
      pieces.push_back(&outline);
    }
  }
  std::ranges::stable_sort(pieces, {}, [&](const POLY_STEP* piece) { return along_line(piece->box, vertical).left; });

  // With a gap from 100 to 120, pieces at 103 to 110 and 113 to 118 leave holes of 3, 3 and 2 and
  // form a bridge. Without the second the last hole is 10, and nothing is returned.
  float reached = gap_start;
  for (const POLY_STEP* piece : pieces) {
    const I2BOX box = along_line(piece->box, vertical);
    if (box.left - reached >= min_unbridged_gap) return {};
    reached = box.right;
  }
  if (gap_end - reached >= min_unbridged_gap) return {};
  return pieces;
}

bool bridge_rule_line_gap(const RULE_LINE& line, RULE_LINE& existing, LineWindows& windows) {
  // The members lead to the parent whose children may fill the gap, so a line without any cannot
  // be bridged.
  if (line.members.empty() || existing.members.empty()) return false;
  POLY_BASE* parent = line.members.front()->parent;
  if (parent != existing.members.front()->parent) return false;
  const std::vector<POLY_STEP*> pieces = find_bridge(line, existing, *parent);
  for (POLY_STEP* piece : pieces) {
    // The pieces stay in the tree and become members of the line. Of what they enclose, only
    // subtrees with a line outline are kept.
    piece->children.erase_if([](const POLY_BASE& hole) { return !subtree_has_line_outline(hole); });
    piece->set_flag(POLY_FLAGS::rule_piece);
    existing.members.push_back(piece);
    windows.display_bridge_piece(*piece);
  }
  // A gap of 4.5 with nothing in it passes the test for holes but yields no piece, so it is not
  // bridged.
  return !pieces.empty();
}

}  // namespace

std::unique_ptr<RULE_LINE> rule_along_outline(const POLY_BASE& outline, POLY_SHAPE kind, float across) {
  const bool vertical = is_vertical_rule_shape(kind);
  const I2BOX box = along_line(outline.box, vertical);
  // The mean thickness: an area of 600 over a length of 200 gives 3. The box must have some extent
  // along the line.
  const float thickness = static_cast<float>(std::abs(outline.area)) / static_cast<float>(box.width());
  auto line = std::make_unique<RULE_LINE>(kind, along_line(F4COORD(box.left, across), vertical),
                                          along_line(F4COORD(box.right, across), vertical), thickness);
  line->box = outline.box;
  return line;
}

std::unique_ptr<RULE_LINE> rule_along_outline(const POLY_BASE& outline, POLY_SHAPE kind) {
  const I2BOX box = along_line(outline.box, is_vertical_rule_shape(kind));
  return rule_along_outline(outline, kind, static_cast<float>(box.top + box.bottom) / 2);
}

void add_rule_of_stroke(std::unique_ptr<RULE_LINE> line, std::unique_ptr<POLY_BASE> stroke, RemovalResults& results) {
  stroke->set_flag(POLY_FLAGS::rule_piece);
  // The list of outlines owns the stroke and the line only points to it, so the stroke must move
  // with its address unchanged.
  line->members.push_back(results.line_outlines.push_front(std::move(stroke)));
  results.rules.push_back(std::move(line));
}

bool lies_on_given_line(F4COORD a, F4COORD b, const RULE_LINE_LIST& given_lines) {
  // An exact diagonal counts as vertical.
  const bool horizontal = std::abs(b.y - a.y) < std::abs(b.x - a.x);
  const POLY_SHAPE kind = horizontal ? POLY_SHAPE::horizontal_line : POLY_SHAPE::vertical_line;
  return std::ranges::any_of(given_lines, [&](const RULE_LINE& line) {
    const F4COORD vector = line.end - line.start;
    // A given line without length has no direction, and its length is the divisor below.
    if (line.shape != kind || vector == F4COORD()) return false;
    // The distance of the middle from the endless line. For a given line from (0, 100) to (400,
    // 100) of width 3, a middle at (600, 103) is 3 away and within the limit of 4, though it lies
    // past the end.
    return std::abs(((a + b) / 2 - line.start).cross(vector)) / vector.length() <= line.width + 1;
  });
}

void merge_collinear_rule_lines(RULE_LINE_LIST& rules) {
  // A line that has grown may now reach one that was passed over before. With pieces in the order
  // A, C, B, the first pass joins A and B, and the second adds C.
  for (bool merged = true; merged;) {
    merged = false;
    for (RULE_LINE_IT line = rules.begin(); line; ++line) {
      for (RULE_LINE_IT other = std::next(line); other;) {
        if (merge_if_collinear(*line, *other)) {
          other.erase();
          merged = true;
        } else {
          ++other;
        }
      }
    }
  }
}

std::vector<RULE_LINE*> rule_lines_level_with(const RULE_LINE_LIST& new_lines, RULE_LINE_LIST& region_lines) {
  if (new_lines.empty()) return {};
  I2BOX ends;
  // One box round the ends of all new lines. An end that is level with it in either axis is
  // enough, so this only narrows the choice; join_rule_line_to_region() makes the exact test.
  for (const RULE_LINE& line : new_lines) ends |= I2BOX(line.start.rounded(), line.end.rounded()).grown(1, 1);
  const auto is_level = [&](F4COORD point) {
    return (point.x > ends.left - join_level_tolerance && point.x < ends.right + join_level_tolerance) ||
           (point.y > ends.top - join_level_tolerance && point.y < ends.bottom + join_level_tolerance);
  };
  std::vector<RULE_LINE*> level;
  for (RULE_LINE& line : region_lines) {
    if (is_level(line.start) || is_level(line.end)) level.push_back(&line);
  }
  return level;
}

bool join_rule_line_to_region(const RULE_LINE& line, std::span<RULE_LINE* const> region_lines, LineWindows& windows) {
  windows.display_new_line(line);
  for (RULE_LINE* candidate : region_lines) {
    RULE_LINE& existing = *candidate;
    if (orientation_of(existing) != orientation_of(line)) continue;
    const F4COORD before = gap_between(line, existing);
    const F4COORD after = gap_between(existing, line);
    // The nearer pair of ends tells the order. For a new line from 10 to 90 and an existing one
    // from 93 to 200 the gaps are 3 and 190, so the existing line gets its start moved to 10.
    const bool precedes = before.x <= after.x;
    const F4COORD gap = precedes ? before : after;
    if (gap.y >= join_level_tolerance) continue;
    // Comes after the test across the lines because bridging already changes outlines and members.
    // Once it succeeds, the lines must be joined.
    if (gap.x >= min_open_gap && !bridge_rule_line_gap(line, existing, windows)) continue;
    lengthen(existing, line, precedes);
    windows.display_joined_line(existing);
    return true;
  }
  return false;
}

}  // namespace zelk
