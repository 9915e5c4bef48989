// A line lies among text if enough of the cells along it have text near them.

#include "engine/layout/decomp/regions/line_retyping.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "engine/geometry/region/region.h"
#include "engine/layout/axis.h"
#include "engine/layout/decomp/maps/painting.h"
#include "engine/model/clump/clump.h"
#include "host/base/arithmetic.h"
#include "host/page/page.h"

namespace zelk {
namespace {

// The test is strict: of 200 cells along a line, 20 with text near them are not enough, while 21
// are.
DOUBLE_THRESHOLD text_share{"pparse_line_text_share", 0.1};  // of a line's cells that makes it text
// A rule at the very edge of text is an underline.
DOUBLE_THRESHOLD underline_tolerance{"pparse_underline_tolerance", 0.1};

// Divisors of the resolution.
constexpr int page_margin_divisor = 6;
constexpr int stack_tolerance_divisor = 10;
// The quotient is used as a number of cells, not pixels: at 300 dots per inch, text is sought 10
// cells to either side of a line.
constexpr int reach_divisor = 30;
// At 300 dots per inch, clumps up to 5 pixels high are left out of the average height.
constexpr int speck_height_divisor = 60;
constexpr int default_allowance_divisor = 90;
constexpr int min_allowance_divisor = 120;

// The horizontal lines of a block from the top down, to recognise the evenly spaced lines of a form.
class RuleStack {
 public:
  // Lines more than one inch apart do not count as neighbours. Positions may differ by less than a
  // tenth of an inch, which is 30 pixels at 300 dots per inch.
  RuleStack(const RULE_LINE_LIST& lines, I2COORD resolution)
      : max_spacing_(resolution.y), tolerance_(resolution / stack_tolerance_divisor) {
    for (const RULE_LINE& line : lines) {
      if (line.is_horizontal()) lines_.push_back(&line);
    }
    // The order by start.y is what the binary search in holds and the early break in next_aligned
    // rely on.
    merge_sort(lines_, [](const RULE_LINE* a, const RULE_LINE* b) { return a->start.y < b->start.y; });
  }

  // It is one of three aligned lines at equal distances.
  bool holds(const RULE_LINE& line) const {
    // The line's place is looked up by height alone, so the walks up and down start from the first
    // entry that is not above it.
    const auto place = std::ranges::lower_bound(lines_, line.start.y, {}, [](auto* other) { return other->start.y; });
    const Entry own{static_cast<int>(place - lines_.begin()), line.start.y};
    const std::optional<Entry> upper = next_aligned(line, own, -1), lower = next_aligned(line, own, 1);
    // The line may be the lowest, the highest or the middle one of the three, in that order of the
    // tests. With lines at 100, 150 and 202 and a tolerance of 30, the gaps differ by 2, so the
    // test succeeds from whichever of them it starts.
    return (upper && lies_midway(*upper, own, next_aligned(line, *upper, -1))) ||
           (lower && lies_midway(*lower, own, next_aligned(line, *lower, 1))) ||
           (upper && lies_midway(own, *upper, lower));
  }

 private:
  struct Entry {
    int index;
    float y;
  };

  // Walks up (step -1) or down (step 1) to the nearest line whose two ends match those of `line`.
  // Both steps of a search compare with the same original line, so small shifts to the side cannot
  // add up from neighbour to neighbour.
  std::optional<Entry> next_aligned(const RULE_LINE& line, Entry from, int step) const {
    for (int i = from.index + step; i >= 0 && i < std::ssize(lines_); i += step) {
      const RULE_LINE& other = *lines_[i];
      // The entries are sorted, so those further on in this direction lie at least as far away.
      if (std::abs(other.start.y - from.y) > max_spacing_) break;
      if (std::abs(other.start.x - line.start.x) < tolerance_.x && std::abs(other.end.x - line.end.x) < tolerance_.x) {
        return Entry{i, other.start.y};
      }
    }
    return std::nullopt;
  }

  // The sum is the difference between the two gaps: gaps of 50 and 75 give 25 and pass a tolerance
  // of 30, gaps of 50 and 80 do not. A missing third line gives false.
  bool lies_midway(Entry middle, Entry one, std::optional<Entry> other) const {
    return other && std::abs(2 * middle.y - one.y - other->y) < tolerance_.y;
  }

  // These point into the block's own list of lines, which must outlive the stack and keep its
  // nodes.
  std::vector<const RULE_LINE*> lines_;
  int max_spacing_;
  I2COORD tolerance_;
};

// How many rows of cells above an underline are searched for its text.
int height_allowance(const POLY_REGN& block, int resolution) {
  int sum = 0, count = 0;
  for (const CLUMP& clump : block.clumps) {
    // Dots and specks would pull the average down and make the search too shallow.
    if (clump.box.height() <= resolution / speck_height_divisor) continue;
    sum += clump.box.height();
    ++count;
  }
  // Without a clump of real height there is no average to take, and the division below would be by
  // zero.
  if (count == 0) return resolution / default_allowance_divisor;
  // A quarter of the average height, but no less than the minimum: at 300 dots per inch an average
  // of 40 gives 10 rows, and an average of 6 gives 2.
  return std::max(resolution / min_allowance_divisor, sum / count / 4);
}

// What the map shows around the lines of a block.
class LineSurroundings {
 public:
  LineSurroundings(const POLY_REGN& block, const CellMap& map, int resolution)
      : map_(map), allowance_(height_allowance(block, resolution)), reach_(resolution / reach_divisor) {}

  // Decides by dash kind and shape whether a line is open to a new kind. An underline or
  // strike-through qualifies if it sticks out beyond its text, unless `keep_underlines` is set;
  // shapes not named here stay as they are.
  bool may_be_retyped(const RULE_LINE& line, bool keep_underlines) const {
    if (line.dash_kind != DashKind::solid) return false;
    switch (line.shape) {
      case POLY_SHAPE::underline:
      case POLY_SHAPE::strike_through:
        return !keep_underlines && partly_underlines_text(line);
      case POLY_SHAPE::horizontal_line:
      case POLY_SHAPE::vertical_line:
      case POLY_SHAPE::horizontal_rule:
      case POLY_SHAPE::vertical_rule:
        return true;
      default:
        return false;
    }
  }

  bool has_text_along(const RULE_LINE& line, CellBit mark) const {
    const I2BOX ends(cell_of(line.start), cell_of(line.end));
    const bool vertical = !line.is_horizontal();
    // The ends are cells that belong to the line, so 1 is added to get exclusive bounds.
    // along_line lets the loop below treat a vertical line as if it ran from left to right, and
    // turns the strips back for the lookup.
    const tagRECT cells = along_line(tagRECT{ends.left, ends.top, ends.right + 1, ends.bottom + 1}, vertical);
    const int first = std::max(cells.left, 0);
    const int end = std::min(cells.right, along_line(map_.bounds(), vertical).right);
    int with_text = 0;
    for (int i = first; i < end; ++i) {
      // One strip, a cell wide and reaching out on both sides of the line, adds at most 1, however
      // much text it holds.
      with_text += holds(along_line(tagRECT{i, cells.top - reach_, i + 1, cells.bottom + reach_}, vertical), mark);
    }
    // The share is taken of the part within the map. A line wholly outside it gives 0 > 0, which
    // is false.
    return with_text > dblmuldbl(text_share, std::max(end - first, 0));
  }

 private:
  I2COORD cell_of(F4COORD point) const { return (point - map_.origin()).truncated() / cell_size; }

  bool holds(const tagRECT& range, CellBit mark) const { return count_cells(map_, range, mark) > 0; }

  // There is text above it, but the line sticks out beyond that.
  bool partly_underlines_text(const RULE_LINE& line) const {
    const I2COORD start = cell_of(line.start), end = cell_of(line.end);
    const int left = std::max<int>(start.x, 0);
    const int span = std::min<int>(end.x, map_.width() - 1) - left;
    // Collects the offsets from the left end, in cells, at which text was found.
    Extent text;
    for (int i = 0; i <= span; ++i) {
      // The bottom bound is exclusive, so the row of the line's right end is not searched.
      if (holds({left + i, start.y - allowance_, left + i + 1, end.y}, CellBit::text)) text.include(i);
    }
    // The text must leave more than a tenth of the line bare at one end. With a span of 100, text
    // from 0 to 85 makes the line open to retyping, while text from 5 to 95 leaves it an
    // underline. An empty extent, as for a line off the map, gives false.
    return !text.empty() &&
           (text.low > dblmuldbl(underline_tolerance, span) || text.high < (1 - underline_tolerance) * span);
  }

  const CellMap& map_;
  int allowance_;
  int reach_;  // In cells.
};

// The margin is a sixth of an inch, 50 pixels at 300 dots per inch. Just the two line shapes are
// tested, so a horizontal_rule or vertical_rule at the edge can still be retyped.
bool lies_at_page_edge(const RULE_LINE& line, I2COORD page_size, I2COORD resolution) {
  const I2COORD margin = resolution / page_margin_divisor;
  if (line.shape == POLY_SHAPE::vertical_line) return line.start.x < margin.x || line.start.x > page_size.x - margin.x;
  return line.shape == POLY_SHAPE::horizontal_line &&
         (line.start.y < margin.y || line.start.y > page_size.y - margin.y);
}

// Outlines flagged rule_piece are passed over, so that pieces of rules do not count as something
// the line touches.
bool stands_free(const RULE_LINE& line, const POLY_REGN& block) {
  return std::ranges::none_of(block.children, [&](const POLY_BASE& child) {
    return !child.flag(POLY_FLAGS::rule_piece) && child.box.touches(line.box);
  });
}

void set_line_kind(RULE_LINE& line, bool among_text, CellMap& map) {
  const POLY_SHAPE horizontal = among_text ? POLY_SHAPE::horizontal_line : POLY_SHAPE::horizontal_rule;
  const POLY_SHAPE shape = line.is_horizontal() ? horizontal : rotated_shape(horizontal);
  // Without a change of shape the map is left untouched. An underline or strike-through gets past
  // this test, as the new shape is a line or a rule.
  if (shape == line.shape) return;
  line.shape = shape;
  if (among_text) {
    repaint_rule_line(line, shape, map, CellBit::graphics, CellBit::picture);
  } else {
    repaint_rule_line(line, shape, map, CellBit::picture, CellBit::graphics);
  }
}

}  // namespace

// The stack and the surroundings are set up once, before the first line changes its shape. Lines
// at the page edge are skipped before their surroundings are looked at.
void retype_lines(POLY_REGN& block, CellMap& map, I2COORD page_size, I2COORD resolution, bool prepared) {
  const RuleStack stack(block.lines, resolution);
  const LineSurroundings surroundings(block, map, resolution.x);
  for (RULE_LINE& line : block.lines) {
    if (lies_at_page_edge(line, page_size, resolution) || !surroundings.may_be_retyped(line, prepared)) continue;
    // On a form any text will do; elsewhere it takes a region with much of it.
    const CellBit mark = line.is_horizontal() && stack.holds(line) ? CellBit::text : CellBit::horizontal;
    set_line_kind(line, surroundings.has_text_along(line, mark), map);
  }
}

void retype_lines_PDF(POLY_REGN& block, CellMap& map, I2COORD resolution) {
  const LineSurroundings surroundings(block, map, resolution.x);
  for (RULE_LINE& line : block.lines) {
    if (!surroundings.may_be_retyped(line, false)) continue;
    // A line with text along it settles the matter at once; the outlines of the block are compared
    // with it just when there is too little text.
    set_line_kind(line, surroundings.has_text_along(line, CellBit::horizontal) || stands_free(line, block), map);
  }
}

void repaint_rule_line(RULE_LINE& line, POLY_SHAPE shape, CellMap& map, Cell from, Cell to) {
  for (POLY_BASE& member : line.members) {
    member.set_shape(shape);
    if (const auto* outline = member.as<POLY_STEP>()) {
      // Clearing comes before marking, so that a bit present in both `from` and `to` ends up set.
      // Members that are not POLY_STEP get the new shape but leave the map alone.
      mark_map_cells(*outline, map, from, Contours::outer, Paint::clear);
      mark_map_cells(*outline, map, to, Contours::outer);
    }
  }
}

bool page_line_overlaps_box(const POLY_BASE& node, const CPage& page) {
  const I2BOX& box = node.box;
  return std::ranges::any_of(page.lines(), [&](const RLINE& line) {
    // The comparisons are strict, so a line that merely meets an edge of the box does not overlap
    // it.
    return line.horizontal() && box.left < line.x2 && box.top < line.y2 && box.right > line.x1 && box.bottom > line.y1;
  });
}

}  // namespace zelk
