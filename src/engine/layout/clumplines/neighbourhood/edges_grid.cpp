// Places clumps in the grid, and keeps its maps of ink and of votes.

#include "engine/layout/clumplines/neighbourhood/edges_grid.h"

#include <algorithm>
#include <utility>

#include "engine/layout/clumplines/neighbourhood/edges_tunables.h"
#include "host/image/image.h"

namespace zelk {
namespace {

// White that must surround a letter's neighbours, in sizes of the clump.
DOUBLE_THRESHOLD edges_neighbour_greenbelt_Latin{"edges_neighbour_greenbelt_Latin", 0.5};
// The same for Asian text.
DOUBLE_THRESHOLD edges_neighbour_greenbelt_Chinese{"edges_neighbour_greenbelt_Chinese", 0.7};

// All in pixels at 300 dpi. A lower clump may be a mark, and the ink beside it shows the height of its line.
INT_THRESHOLD edges_band_max_height{"edges_band_max_height", 16};
INT_THRESHOLD edges_coverage_max_height{"edges_coverage_max_height", 40};  // higher clumps do not count as that ink
// No line of text is higher than this and also much higher than the clump.
INT_THRESHOLD edges_band_max_extent{"edges_band_max_extent", 50};
INT_THRESHOLD edges_coverage_pad_height{"edges_coverage_pad_height", 16};  // and lower ones are padded
INT_THRESHOLD edges_band_gap{"edges_band_gap", 7};                         // rows without ink that part two lines
INT_THRESHOLD edges_band_min_peak{"edges_band_min_peak", 16};              // a row of text holds at least this much ink
INT_THRESHOLD edges_band_min_peak_low{"edges_band_min_peak_low", 5};       // the same on PDF pages
// What stands alone between two gaps is a line only if it is higher.
INT_THRESHOLD edges_band_island_max{"edges_band_island_max", 45};
// 0 leaves them all as they are at other resolutions.
INT_THRESHOLD edges_scale_by_resolution{"edges_scale_by_resolution", 1};

// Low clumps are padded by this part of what they lack.
INT_THRESHOLD edges_coverage_pad_divisor{"edges_coverage_pad_divisor", 4, {1, 1000}};

constexpr double min_asian_perimeter_metric = 1.5;
constexpr int max_coverage = 255;
constexpr int max_cell_vote = 127;

int scaled(int size, const GridSetup& setup) {
  return edges_scale_by_resolution ? (size * setup.dpi + standard_dpi / 2) / standard_dpi : size;
}

double by_script(const GridSetup& setup, double latin, double chinese) {
  return setup.flags.has_any(chinese_parse) ? chinese : latin;
}

int cell_count(int length) { return std::max(length, 0) / EDGES_GRID::cell_size + 1; }

int cell_of(int offset, int length) { return std::max(std::min(offset, length - 1), 0) / EDGES_GRID::cell_size; }

int coordinate(double value) { return std::clamp(static_cast<int>(value), -max_coordinate, max_coordinate); }

bool may_be_letter(const CLUMP& clump, ParseFlags flags) {
  const POLY_BASE* outline = clump.first_outline();
  if (!outline || outline->count < edges_min_outline_points) return false;
  return !flags.has_any(asian_parse) || clump.evaluate_perimeter_metric() > min_asian_perimeter_metric;
}

}  // namespace

std::vector<CLUMP*> GridWalk::pointers() const {
  std::vector<CLUMP*> clumps;
  for (CLUMP& clump : *this) clumps.push_back(&clump);
  return clumps;
}

EDGES_GRID::EDGES_GRID(const GridSetup& setup)
    : area(setup.area),
      dpi(setup.dpi),
      cols(cell_count(area.width())),
      rows(cell_count(area.height())),
      search_x(by_script(setup, edges_neighbour_search_Latin_x, edges_neighbour_search_Chinese_x)),
      search_y(by_script(setup, edges_neighbour_search_Latin_y, edges_neighbour_search_Chinese_y)),
      search_narrow(by_script(setup, edges_neighbour_search_narrow_Latin, edges_neighbour_search_narrow_Chinese)),
      greenbelt(by_script(setup, edges_neighbour_greenbelt_Latin, edges_neighbour_greenbelt_Chinese)),
      band_max_height(scaled(edges_band_max_height, setup)),
      coverage_max_height(scaled(edges_coverage_max_height, setup)),
      band_max_extent(scaled(edges_band_max_extent, setup)),
      coverage_pad_height(scaled(edges_coverage_pad_height, setup)),
      band_gap(scaled(edges_band_gap, setup)),
      band_min_peak(scaled(setup.pdf_page ? edges_band_min_peak_low : edges_band_min_peak, setup)),
      band_island_max(scaled(edges_band_island_max, setup)),
      cells_(cols * rows),
      coverage_(cols * rows * cell_size),
      vote_map_(cols * rows) {}

int EDGES_GRID::column_of(int x) const { return cell_of(x - area.left, area.width()); }
int EDGES_GRID::row_of(int y) const { return cell_of(y - area.top, area.height()); }

CLUMP& EDGES_GRID::place(std::unique_ptr<CLUMP> clump) {
  clump->band_quarter = band_unmeasured;
  CLUMP_LIST& cell = cell_at(clump->box.centre());
  return *cell.push_back(std::move(clump));
}

void EDGES_GRID::place_large(CLUMP_LIST& list, ParseFlags flags) {
  CLUMP_LIST large = list.extract_if([&](const CLUMP& clump) { return may_be_letter(clump, flags); });
  while (!large.empty()) place(large.pop_front());
}

void EDGES_GRID::place_all(CLUMP_LIST& list) {
  while (!list.empty()) {
    CLUMP& clump = place(list.pop_front());
    clump.line_vote = clump.hline_vote = neighbourhood_vote(clump.box.centre());
  }
}

void EDGES_GRID::release(CLUMP_LIST& list) {
  for (CLUMP* placed : clumps().pointers()) {
    std::unique_ptr<CLUMP> clump = take_from_list(placed);
    if (!is_live_clump(*clump)) continue;
    clump->sublines.cap_line = clump->sublines.descender_line = Sublines::unset;
    list.push_back(std::move(clump));
  }
}

SearchWindow EDGES_GRID::window_around(const I2BOX& box, double x_factor, double y_factor) const {
  const int height = std::max<int>(box.height(), edges_min_size);
  const int width = std::clamp<int>(box.width(), edges_min_size, height);
  const I2BOX window{coordinate(box.left - width * x_factor), coordinate(box.top - height * y_factor),
                     coordinate(box.right + width * x_factor), coordinate(box.bottom + height * y_factor)};
  return {.box = window,
          .cells = {.first_column = std::max((window.left - area.left - width) / cell_size, 0),
                    .last_column = std::min((window.right - area.left + width) / cell_size, cols - 1),
                    .first_row = std::max((window.top - area.top - height / 2) / cell_size, 0),
                    .last_row = std::min((window.bottom - area.top + height / 2) / cell_size, rows - 1)},
          .unit = height};
}

void EDGES_GRID::build_coverage() {
  std::ranges::fill(coverage_, 0);
  profile_key_.reset();
  for (const CLUMP& clump : clumps()) {
    if (clump.box.height() < coverage_max_height) add_coverage(clump.box);
  }
}

// Low clumps are padded, so that the pieces of broken letters add up to one band.
void EDGES_GRID::add_coverage(const I2BOX& box) {
  int pad = (coverage_pad_height - box.height()) / edges_coverage_pad_divisor;
  if (pad > 0 && box.width() > band_max_height && box.height() > band_max_height / 2) pad = 0;
  const int first_column = std::max((box.left - area.left) / cell_size, 0);
  const int last_column = std::min((box.right - area.left) / cell_size, cols - 1);
  const int end_row = std::min(box.bottom + pad - area.top, rows * cell_size);
  for (int row = std::max(box.top - pad - area.top, 0); row < end_row; ++row) {
    for (int column = first_column; column <= last_column; ++column) {
      std::uint8_t& ink = coverage_[row * cols + column];
      ink = static_cast<std::uint8_t>(std::min(ink + box.width(), max_coverage));
    }
  }
}

const RowProfile& EDGES_GRID::profile(const CellRange& range) {
  if (profile_key_ == range) return profile_;
  profile_key_ = range;
  profile_.first = area.top + cell_size * range.first_row;
  profile_.last = std::min(area.top + cell_size * (range.last_row + 1), int{area.bottom}) - 1;
  profile_.ink.clear();
  for (int row = profile_.first; row <= profile_.last; ++row) {
    int ink = 0;
    for (int column = range.first_column; column <= range.last_column; ++column) {
      ink += coverage(column, row - area.top);
    }
    profile_.ink.push_back(ink);
  }
  return profile_;
}

void EDGES_GRID::build_vote_map() {
  for (std::size_t i = 0; i < cells_.size(); ++i) {
    vote_map_[i].reset();
    if (cells_[i].empty()) continue;
    int sum = 0;
    for (const CLUMP& clump : cells_[i]) sum += clump.line_vote;
    vote_map_[i] = static_cast<std::int8_t>(std::clamp(sum / cells_[i].size(), -max_cell_vote, max_cell_vote));
  }
}

int EDGES_GRID::neighbourhood_vote(I2COORD point) const {
  const int centre_column = column_of(point.x);
  const int centre_row = row_of(point.y);
  int sum = 0;
  int count = 0;
  for (int row = std::max(centre_row - 1, 0); row <= std::min(centre_row + 1, rows - 1); ++row) {
    for (int column = std::max(centre_column - 1, 0); column <= std::min(centre_column + 1, cols - 1); ++column) {
      if (const auto vote = vote_map_[row * cols + column]) {
        sum += *vote;
        ++count;
      }
    }
  }
  return count > 0 ? sum / count : 0;
}

}  // namespace zelk
