// Pictures of the votes and the coverage, and some experiments on the same grid.

#include "engine/layout/clumplines/neighbourhood/neighbourhood_debug.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <string>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/layout/clumplines/neighbourhood/edges_tunables.h"
#include "engine/layout/clumplines/neighbourhood/line_votes.h"
#include "engine/layout/clumplines/neighbourhood/neighbourhood_search.h"
#include "engine/layout/clumplines/neighbourhood/text_bands.h"
#include "engine/layout/clumplines/repeats/repeat_runs.h"
#include "engine/run/global_info.h"
#include "host/services/debug_window.h"

namespace zelk {
namespace {

// An outline area, sign dropped. It is both the least size of a big neighbour and the border
// between a speck and a piece that can be voted text; an area of exactly 12 passes both tests.
constexpr int speck_area = 12;
constexpr int enough_neighbours = 24;
constexpr int min_noise_reach = 50;
constexpr int min_shown_block_side = 1001;

enum class Placed { large, all };

// Runs `step` on a grid filled from `clumps`, then gives them back. The coverage is summed from
// the placed clumps, so placing comes first, and the votes pass over a clump without a band, so
// the bands come before `step`. The grid dies on return, so `step` must keep nothing that points
// into it.
template <class Step>
void with_bands(const GridSetup& setup, CLUMP_LIST& clumps, Placed placed, Step step) {
  EDGES_GRID grid(setup);
  if (placed == Placed::large) {
    // What cannot be a letter stays behind in `clumps` and is no neighbour to anyone during
    // `step`.
    grid.place_large(clumps, setup.flags);
  } else {
    grid.place_all(clumps);
  }
  grid.build_coverage();
  find_bands(grid);
  step(grid);
  grid.release(clumps);
}

// A stroke for the ink of each row of a cell, and a square whose colour counts its specks.
void show_coverage_map(EDGES_GRID& grid, MANWIN& window) {
  constexpr int size = EDGES_GRID::cell_size;
  // Each clump in the grid must have a first outline here; there is no test for null.
  const auto is_speck = [](const CLUMP& clump) { return clump.first_outline()->count < edges_min_outline_points; };
  for (int column = 0; column < grid.cols; ++column) {
    const int x = grid.area.left + column * size;
    window.pen_color(MW_COLOR::blue);
    for (int row = 0; row < grid.rows * size; ++row) {
      const int y = grid.area.top + row;
      // Five pixels of ink make one of stroke: ink of 80 spans the cell's 16 pixels, and more runs
      // on into the next column.
      if (const int ink = grid.coverage(column, row)) window.line({x, y}, {x + ink / 5, y});
    }
    for (int row = 0; row < grid.rows; ++row) {
      const int y = grid.area.top + row * size;
      const int specks = static_cast<int>(std::ranges::count_if(grid.cell_at({x, y}), is_speck));
      // Colour 1 stands for no specks and colour 10 for nine or more.
      window.pen_color(static_cast<MW_COLOR>(1 + std::min(specks, 9)));
      window.rectangle(I2BOX{x, y, x + 2, y + 2});
    }
  }
  window.update();
}

void set_outline_flag_deep(POLY_BASE_ILIST& outlines, bool is_rule_piece) {
  for (POLY_BASE& outline : outlines) {
    for_each_in_tree(outline, [&](POLY_BASE& node) { node.set_flag(POLY_FLAGS::rule_piece, is_rule_piece); });
  }
}

// What surrounds a clump. `text` counts the neighbours with a positive hline_vote and `big` is a
// part of `text`. After an early stop these are counts of a sample, so compare them with `count`
// and not with fixed numbers.
struct Company {
  int count = 0;
  int text = 0;
  int big = 0;  // text much larger than the clump
  bool contained = false;
  bool touched = false;  // by a big one
};

// Level with it, and nearer than its own size.
bool is_beside(const I2BOX& box, const I2BOX& letter) {
  // An overlap below zero is a gap. A box level with a letter 20 wide is beside it at a gap of 15,
  // but not at 20. The letter's size sets the limit, not the box's.
  return (box.v_overlap(letter) > 0 && -box.h_overlap(letter) < letter.width()) ||
         (box.h_overlap(letter) > 0 && -box.v_overlap(letter) < letter.height());
}

// The hline_vote of the neighbours must be set already. The cells reach beyond the window, so each
// clump is tested again by its representative place.
Company company_of(EDGES_GRID& grid, const CLUMP& clump, int area) {
  const SearchWindow window = grid.window_around(clump.box, grid.search_x, grid.search_y);
  Company company;
  for (const CLUMP& other : grid.clumps_in(window)) {
    const I2COORD place{representative_x(other.box, window.box), other.box.centre_y()};
    if (&other == &clump || !window.box.contains(place)) continue;
    const int counted_before = company.count++;
    if (other.hline_vote <= 0) continue;
    ++company.text;
    company.contained |= other.box.contains(clump.box);
    // For a clump of area 10 a big neighbour has at least 30; for one of area 2 the floor of 12
    // holds.
    if (std::abs(other.first_outline()->area) >= std::max(speck_area, 3 * area)) {
      ++company.big;
      company.touched |= is_beside(clump.box, other.box);
    }
    // Goes on past 24 only while big ones are the majority and none touches, since one that
    // touches could still clear the clump. With 12 big after 24 others it stops: 12 of 25 is no
    // majority.
    if (counted_before >= enough_neighbours && (2 * company.big <= counted_before || company.touched)) break;
  }
  return company;
}

// A piece among letters is no part of a rule; a stray speck is.
void mark_line_clump_outlines(EDGES_GRID& grid, CLUMP& clump) {
  const POLY_BASE& outline = *clump.first_outline();
  const int area = std::abs(outline.area);
  const Company near = company_of(grid, clump, area);
  // More than three quarters must be text: of 8 neighbours, 7 are enough and 6 are not.
  const bool voted_text = outline.flag(POLY_FLAGS::rule_piece) && area >= speck_area && clump.hline_vote >= 1 &&
                          4 * near.text > 3 * near.count;
  // Without neighbours the first two tests fail, but the third holds as 0 >= 0, so a lone outline
  // marked not_a_line is cleared.
  if ((2 * near.big >= near.count && near.touched) || voted_text ||
      (outline.custom_flag(POLY_CUSTOM::not_a_line) && 3 * near.big >= 2 * near.count)) {
    set_outline_flag_deep(clump.outlines, false);
  } else if (area <= speck_area && !near.contained) {
    set_outline_flag_deep(clump.outlines, true);
  }
}

// The window only adds the numbers; the outlines are marked without one too. Marking reads votes,
// boxes and areas of the neighbours but not their flags, so the order of the walk does not matter.
void show_hline_votes(MANWIN* window, EDGES_GRID& grid) {
  if (window) {
    window->text_size(3);
    window->text_color(MW_COLOR::red);
  }
  for (CLUMP& clump : grid.clumps()) {
    if (GlobalInfo::cancel) break;
    if (window) window->text(clump.box.min_corner(), std::to_string(clump.hline_vote));
    // Clumps with other votes are looked at again only if they already count as a rule piece.
    const bool unsupported = clump.hline_vote == -1 || clump.hline_vote == 0;
    if (unsupported || clump.first_outline()->flag(POLY_FLAGS::rule_piece)) mark_line_clump_outlines(grid, clump);
  }
  if (window) window->update();
}

bool has_letters_near(EDGES_GRID& grid, const CLUMP& clump) {
  constexpr float intricate_letter = 10;
  constexpr float simple_letter = 5;
  constexpr int enough_simple_letters = 3;

  // Measured from the centre: a clump 10 wide and 80 high grows the point by 50 across and 80
  // down.
  const I2BOX reach =
      I2BOX(clump.box.centre(), clump.box.centre())
          .grown(std::max(clump.box.width(), min_noise_reach), std::max(clump.box.height(), min_noise_reach));
  int simple_letters = 0;
  // Zero factors add no margin to the box. The clumps of the cells are not tested against it, so
  // some that lie a little outside count too.
  for (const CLUMP& other : grid.clumps_in(grid.window_around(reach, 0, 0))) {
    if (&other == &clump) continue;
    const float intricacy = other.evaluate_perimeter_metric();
    // One intricate neighbour is enough, or the third simple one.
    if (intricacy > intricate_letter || (intricacy > simple_letter && ++simple_letters == enough_simple_letters))
      return true;
  }
  return false;
}

}  // namespace

// The result stays in `clump` after the grid has gone: its hline_vote is overwritten, with 0 if it
// has no band.
void test_hlines(MANWIN* window, const GridSetup& setup, CLUMP_LIST& clumps, CLUMP& clump) {
  with_bands(setup, clumps, Placed::large, [&](EDGES_GRID& grid) { vote_hline(grid, window, clump); });
}

void test_textlines(MANWIN* window, const GridSetup& setup, CLUMP_LIST& clumps, CLUMP& clump) {
  with_bands(setup, clumps, Placed::large, [&](EDGES_GRID& grid) { vote_textline(grid, window, clump); });
}

void test_repeats(MANWIN* window, const GridSetup& setup, CLUMP_LIST& clumps, CLUMP& clump) {
  with_bands(setup, clumps, Placed::all, [&](EDGES_GRID& grid) { find_row_repeats(grid, window, clump); });
}

void test_vrepeats(MANWIN* window, const GridSetup& setup, CLUMP_LIST& clumps, CLUMP& clump) {
  with_bands(setup, clumps, Placed::all, [&](EDGES_GRID& grid) { find_column_repeats(grid, window, clump); });
}

void test_occs(MANWIN* window, const GridSetup& setup, CLUMP_LIST& clumps) {
  with_bands(setup, clumps, Placed::all, [&](EDGES_GRID& grid) {
    if (window) show_coverage_map(grid, *window);
  });
}

void run_search_with_vote_display(MANWIN* window, const GridSetup& setup, CLUMP_LIST& clumps) {
  EDGES_GRID grid(setup);
  place_and_vote(grid, clumps, {});
  if (GlobalInfo::cancel) return;
  show_hline_votes(window, grid);
  grid.release(clumps);
}

// The grid must be filled before the call, as the clumps of the list are judged only by what it
// holds. Around an empty grid they all become noise.
void mark_noise_clumps(EDGES_GRID& grid, const PIXELS* image, CLUMP_LIST& clumps) {
  const bool shown = image && std::min(grid.area.width(), grid.area.height()) >= min_shown_block_side;
  const std::unique_ptr<MANWIN> window = shown ? MANWIN::create_window("noise clumps", *image) : nullptr;
  for (CLUMP& clump : clumps) {
    const bool is_noise = !has_letters_near(grid, clump);
    if (is_noise) clump.set_map_type(MAP_TYPE::noise);
    if (!window) continue;
    window->pen_color(is_noise ? MW_COLOR::red : MW_COLOR::green);
    window->rectangle(clump.box);
  }
}

// Fits one line to the points where the outline runs left and another to those where it runs
// right. A point is judged by the five steps around it.
HorizontalRuns fit_horizontal_runs(const POLY_STEP& outline) {
  constexpr int reach = 2;  // steps on either side of a point
  const std::vector<I2COORD> points = outline.points();
  CLMS leftwards;
  CLMS rightwards;
  // The five steps do not wrap around the outline's start: of 10 steps, the middles are 2 to 7,
  // and fewer than 5 steps give no points.
  for (int middle = reach; middle + reach < outline.count; ++middle) {
    std::array<int, 4> steps{};
    for (int i = middle - reach; i <= middle + reach; ++i) ++steps[outline.chain_code(i)];
    const auto [right, up, left, down] = steps;
    // At most one step up and one down leave three or more level ones, so a point can join only
    // one fit. Left, left, up, left, left counts as leftwards; a mix of left and right joins
    // neither.
    if (up > 1 || down > 1) continue;
    if (right == 0) leftwards.Add(points[middle].x, points[middle].y);
    if (left == 0) rightwards.Add(points[middle].x, points[middle].y);
  }
  return {leftwards.Calc(), rightwards.Calc()};
}

}  // namespace zelk
