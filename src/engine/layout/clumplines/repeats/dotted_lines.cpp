// Decides which chains of repeats are ruling lines, and makes them.

#include "engine/layout/clumplines/repeats/dotted_lines.h"

#include <algorithm>
#include <cmath>

#include "engine/geometry/region/region.h"
#include "engine/geometry/region/region_tree.h"
#include "engine/layout/clumplines/repeats/dashed_frames.h"
#include "engine/layout/clumplines/repeats/repeat_chain.h"
#include "engine/layout/rules/shapes/rule_shapes.h"
#include "engine/model/word/word_debug.h"
#include "host/base/arithmetic.h"
#include "host/base/statistics.h"

namespace zelk {
namespace {

// How far above and below dots text is looked for, in their heights.
DOUBLE_THRESHOLD edges_dotted_line_window_y{"edges_dotted_line_window_y", 10.0};
// Clumps up to this size beside a row of dots may be text.
DOUBLE_THRESHOLD edges_dotted_line_text_factor{"edges_dotted_line_text_factor", 1.0};
// Heights of text beside the row, by its length, that make it a line of text.
DOUBLE_THRESHOLD edges_dotted_line_text_fraction{"edges_dotted_line_text_fraction", 0.1};

constexpr double max_slope = 0.05;
// The mean distance of the pieces from their line, in thicknesses.
constexpr double max_scatter = 0.3;
constexpr double max_long_chain_scatter = 0.7;
constexpr int long_chain = 101;
constexpr int min_row_members = 4;
constexpr int min_column_members = 6;
constexpr int min_arabic_repeats = 6;
constexpr int max_speck_length = 4;
constexpr int max_speck_thickness = 5;
constexpr int min_dash_aspect = 3;
constexpr double max_members_per_run_member = 1.5;
constexpr double min_share_in_step = 0.75;
constexpr double min_gap_between_lines = 0.5;  // in heights of the capitals
constexpr double min_capital = 0.06;           // in inches: print of 6 points

int count_marked(const RepeatChain& chain, Flags<CLUMP_FLAGS> marks) {
  return static_cast<int>(std::ranges::count_if(chain.members, [&](const CLUMP* clump) { return clump->flag(marks); }));
}

// Through the centres, as seen along the axis; nothing unless they lie straight and nearly level.
std::optional<CLMS::Line> fit_line(const RepeatChain& chain) {
  CLMS fit;
  for (const CLUMP* member : chain.members) {
    const I2COORD centre = along(chain.axis, member->box).centre();
    fit.Add(centre.x, centre.y);
  }
  const CLMS::Line line = fit.Calc();
  double residual = 0;
  for (const CLUMP* member : chain.members) {
    const I2COORD centre = along(chain.axis, member->box).centre();
    residual += std::abs(line.intercept + line.slope * centre.x - centre.y);
  }
  const double scatter = fit.count() >= long_chain ? max_long_chain_scatter : max_scatter;
  if (std::abs(line.slope) >= max_slope || residual >= scatter * fit.count() * chain.piece_thickness) {
    return std::nullopt;
  }
  return line;
}

bool may_be_row_line(const RepeatChain& chain, ParseFlags flags) {
  const int members = static_cast<int>(chain.members.size());
  const int repeats = count_marked(chain, repeat_marks(RunAxis::row));
  if (members < min_row_members) return false;
  // Arabic letters carry rows of dots.
  const bool specks = chain.piece_length <= max_speck_length || chain.piece_thickness <= max_speck_thickness;
  if (flags.has(ParseFlag::arabic) && !specks && repeats < min_arabic_repeats) return false;
  const bool dashes = chain.piece_length >= min_dash_aspect * chain.piece_thickness;
  return dashes || members - repeats < 2 ||
         members <= max_members_per_run_member * count_marked(chain, CLUMP_FLAGS::row_repeat_run);
}

// The ones of a column of figures, or the brackets of a list, look like a dashed line.
bool is_column_of_characters(const RepeatChain& chain) {
  const auto strokes = std::ranges::count_if(chain.members, [](const CLUMP* clump) {
    const char16_t low_byte = clump->first_char() & 0xFF;
    return clump->first_choice() && (low_byte == null_char || is_one_of(low_byte, u"1(){}[]"));
  });
  return std::ssize(chain.members) < 2 * strokes;
}

// Dashes are often smaller, or stand closer.
bool has_size_and_gaps_of_letters(const RepeatChain& chain, int dpi) {
  const int span = chain.members.back()->box.bottom - chain.members.front()->box.top;
  const double gap = (span - chain.piece_count * chain.piece_length) / (chain.piece_count - 1);
  return chain.piece_length > min_capital * dpi && gap > min_gap_between_lines * chain.piece_length;
}

// The widths of the clumps beside a column that reach across that height. The dashes of another column are no text: the
// sides of a coupon keep step with each other.
int ink_beside(EDGES_GRID& grid, const CLUMP& mark, int y, int reach) {
  const CellRange cells{grid.column_of(mark.box.left - reach), grid.column_of(mark.box.right + reach),
                        grid.row_of(y - grid.dpi / 4), grid.row_of(y + grid.dpi / 4)};
  int ink = 0;
  for (const CLUMP& clump : grid.clumps_in(cells)) {
    const bool beside = clump.box.right <= mark.box.left || mark.box.right <= clump.box.left;
    if (beside && !clump.flag(repeat_marks(RunAxis::column)) && clump.box.top <= y && y < clump.box.bottom)
      ink += clump.box.width();
  }
  return ink;
}

// A list may hold an "l" or a bar in every line, which no reading tells from a dash. But each has its line of text
// beside it, and white beside the gap to the next. A column between ruling lines is a block of its own with nothing
// beside it.
bool keeps_step_with_text(EDGES_GRID& grid, const RepeatChain& chain, int reach) {
  int in_step = 0;
  int ink_before = 0;
  bool stands_alone = true;
  for (std::size_t i = 0; i + 1 < chain.members.size(); ++i) {
    const CLUMP& mark = *chain.members[i];
    const int ink = ink_beside(grid, mark, mark.box.centre_y(), reach);
    const int ink_after = ink_beside(grid, mark, (mark.box.bottom + chain.members[i + 1]->box.top) / 2, reach);
    in_step += ink > 2 * std::max(ink_before, ink_after);
    stands_alone &= ink == 0 && ink_after == 0;
    ink_before = ink_after;
  }
  if (stands_alone) return reach >= grid.area.width() && has_size_and_gaps_of_letters(chain, grid.dpi);
  return in_step >= min_share_in_step * (std::ssize(chain.members) - 1);
}

std::unique_ptr<RULE_LINE> make_line(const RepeatChain& chain, CLMS::Line fit) {
  const auto point_at = [&](int position) {
    return along(chain.axis, F4COORD(position, fit.intercept + fit.slope * position));
  };
  const int from = along(chain.axis, chain.members.front()->box).left;
  const int to = along(chain.axis, chain.members.back()->box).right;
  auto line = std::make_unique<RULE_LINE>();
  line->shape = dotted_line_shape(chain.axis);
  line->start = point_at(from);
  line->end = point_at(to);
  line->length = static_cast<float>(to - from);
  line->width = static_cast<float>(chain.piece_thickness);
  line->dash_length = round_to_int(chain.piece_length);
  line->dash_count = chain.piece_count;
  line->dash_kind = 2 * chain.piece_thickness < chain.piece_length ? DashKind::dashed : DashKind::dotted;
  return line;
}

void convert_to_line(const RepeatChain& chain, CLMS::Line fit) {
  std::unique_ptr<RULE_LINE> line = make_line(chain, fit);
  for (CLUMP* member : chain.members) {
    POLY_BASE* outline = member->first_outline();
    member->set_shape(line->shape);
    outline->set_shape(line->shape);
    outline->set_flag(POLY_FLAGS::rule_piece);
    line->members.push_back(outline);
    line->box |= member->box;
  }
  POLY_REGN* region = enclosing_region(*line->members.back());
  if (!region) return;
  line->members.sort_by([&](const POLY_BASE& outline) { return along(chain.axis, outline.box).left; });
  for (POLY_BASE& outline : line->members) outline.set_flag(POLY_FLAGS::in_clump, false);
  region->lines.push_back(std::move(line));
}

// True if the chain became a line.
bool settle_chain(const RepeatChain& chain, bool may_be_line) {
  if (const auto fit = may_be_line ? fit_line(chain) : std::nullopt) {
    convert_to_line(chain, *fit);
    return true;
  }
  for (CLUMP* member : chain.members) member->set_flag(CLUMP_FLAGS::failed_dotted_line);
  return false;
}

void chain_row_repeats(EDGES_GRID& grid, CLUMP& seed, ParseFlags flags) {
  const std::optional<RepeatChain> chain = grow_chain(grid, RunAxis::row, seed);
  if (!chain || !settle_chain(*chain, may_be_row_line(*chain, flags))) return;
  follow_frame(grid, *chain, [](const RepeatChain& side, int level) {
    convert_to_line(side, {.slope = 0, .intercept = static_cast<double>(level)});
  });
}

void chain_column_repeats(EDGES_GRID& grid, CLUMP& seed) {
  const std::optional<RepeatChain> chain = grow_chain(grid, RunAxis::column, seed);
  if (!chain) return;
  // The first letters of "Investment" in every line of a table keep step with their words, if not with all other
  // columns.
  const bool characters = is_column_of_characters(*chain) || keeps_step_with_text(grid, *chain, 3 * grid.dpi) ||
                          keeps_step_with_text(grid, *chain, grid.area.width());
  if (characters) {
    for (CLUMP* member : chain->members) member->set_flag(CLUMP_FLAGS::column_repeat_run, false);
  }
  settle_chain(*chain, !characters && std::ssize(chain->members) >= min_column_members);
}

bool may_start_chain(const CLUMP& clump, RunAxis axis) {
  return clump.flag(repeat_marks(axis)) && !clump.flag(CLUMP_FLAGS::failed_dotted_line) && is_live_clump(clump);
}

// Counts the clumps whose centres lie within their own height above the line, or on either side of it. Those that the
// line strikes out count wherever their centres lie: else "never", which has no tall letters, would be lost under it.
bool has_text_along(GridWalk clumps, MANWIN* debug, const RULE_LINE& line, bool on_both_sides) {
  int height_sum = 0;
  for (const CLUMP& clump : clumps) {
    const float offset = (F4COORD(clump.box.centre()) - line.start).cross(line.end - line.start);  // positive above
    const float limit = dblmuldbl(clump.box.height() * line.length, edges_dotted_line_text_factor);
    const float least = on_both_sides ? -limit : -limit / 3;
    const bool counts = least < offset && offset < limit;
    if (counts) height_sum += clump.box.height();
    if (debug) plot_clump(clump, *debug, counts ? MW_COLOR::red : MW_COLOR::blue);
  }
  return height_sum > dblmuldbl(line.length, edges_dotted_line_text_fraction);
}

void retype(RULE_LINE& line, POLY_SHAPE shape) {
  line.shape = shape;
  for (POLY_BASE& outline : line.members) outline.set_shape(shape);
}

}  // namespace

void find_dotted_lines(EDGES_GRID& grid, ParseFlags flags) {
  for (CLUMP& clump : grid.clumps()) {
    if (may_start_chain(clump, RunAxis::row)) chain_row_repeats(grid, clump, flags);
  }
  for (CLUMP& clump : grid.clumps()) {
    if (may_start_chain(clump, RunAxis::column)) chain_column_repeats(grid, clump);
  }
}

void mark_dotted_line_over_text(EDGES_GRID& grid, MANWIN* debug, RULE_LINE& line) {
  const GridWalk near = grid.clumps_in(grid.window_around(line.box, 0, edges_dotted_line_window_y));
  if (!is_border_shape(line.shape) && has_text_along(near, debug, line, false)) retype(line, POLY_SHAPE::underline);
}

void mark_dotted_line_beside_text(EDGES_GRID& grid, MANWIN* debug, RULE_LINE& line) {
  const GridWalk near = grid.clumps_in(grid.window_around(line.box, edges_dotted_line_window_y, 0));
  if (!is_border_shape(line.shape) && has_text_along(near, debug, line, true))
    retype(line, POLY_SHAPE::vertical_through_text);
}

void check_block_dotted_lines(POLY_REGN& block, EDGES_GRID& grid) {
  for (RULE_LINE& line : block.lines) {
    if (line.shape == POLY_SHAPE::horizontal_line) mark_dotted_line_over_text(grid, nullptr, line);
  }
}

}  // namespace zelk
