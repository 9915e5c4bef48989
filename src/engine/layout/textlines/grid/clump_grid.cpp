#include "engine/layout/textlines/grid/clump_grid.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <ranges>
#include <utility>
#include <vector>

#include "engine/layout/records/clump_heights.h"
#include "engine/layout/records/region_record.h"
#include "host/base/arithmetic.h"
#include "host/base/histogram.h"
#include "host/base/median.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

enum GridMode { no_attachment = 0, attachment = 1, box_bands_for_letters = 2, box_bands_for_all = 3 };
// Where a clump's band comes from, and whether specks join letters.
INT_THRESHOLD bkgrid_mode{"bkgrid_mode", attachment};

// Lower clumps have no say in the typical height.
INT_THRESHOLD bkgrid_height_floor{"bkgrid_height_floor", 9};
// On a page of large print this is the floor.
INT_THRESHOLD bkgrid_large_print_floor{"bkgrid_large_print_floor", 17};

// All in typical heights.
DOUBLE_THRESHOLD bkgrid_tall_factor{"bkgrid_tall_factor", 1.875};         // a higher clump is no single letter
DOUBLE_THRESHOLD bkgrid_small_factor{"bkgrid_small_factor", 0.4};         // a lower one is a mark
DOUBLE_THRESHOLD bkgrid_attach_radius{"bkgrid_attach_radius", 0.75};      // how far a mark looks for its letter
DOUBLE_THRESHOLD bkgrid_max_mark_height{"bkgrid_max_mark_height", 0.75};  // nothing higher is attached
DOUBLE_THRESHOLD bkgrid_close_distance{"bkgrid_close_distance", 0.25};    // a letter this near counts as touching
// A letter that is further off may not make a pair with the mark that is higher than this.
DOUBLE_THRESHOLD bkgrid_max_pair_height{"bkgrid_max_pair_height", 1.75};

DOUBLE_THRESHOLD bkgrid_base_ratio{"bkgrid_base_ratio", 1.5};  // a letter is so many times as high as its mark
// In heights of the letter; a mark further off is not its own.
DOUBLE_THRESHOLD bkgrid_max_distance{"bkgrid_max_distance", 0.5};
// Also attaches marks to letters that already have one.
BOOL_THRESHOLD bkgrid_attach_all_sizes{"bkgrid_attach_all_sizes", false};
BOOL_THRESHOLD bkgrid_drop_specks{"bkgrid_drop_specks", false};  // on clean pages

constexpr double tiny_heights_per_inch = 100;

// A cell with more than these holds dirt.
constexpr int max_small_marks = 3;
constexpr int max_tiny_marks = 2;

void take_band_from_box(CLUMP& clump) {
  clump.band_top = clump.box.top;
  clump.band_bottom = clump.box.bottom;
}

// Of the small letters that one region holds with a word of huge ones, such as the price for a kilogram close under a
// price. By the height of the latter they would be marks that belong to no line, and get lost.
std::optional<int> height_of_small_print(const CLUMP_LIST& clumps, int typical_height) {
  constexpr std::size_t min_letters = 4;
  constexpr int min_ratio = 4;
  std::vector<int> small_heights;
  std::vector<const CLUMP*> huge_letters;
  for (const CLUMP& clump : clumps) {
    const int height = clump.box.height();
    if (height < bkgrid_height_floor || !ChrUIsAlNum(clump.first_char())) continue;
    if (min_ratio * height <= typical_height) small_heights.push_back(height);
    if (2 * height > typical_height) huge_letters.push_back(&clump);
  }
  // The dashes between the rows of a receipt are fewer than its letters.
  const bool are_outnumbered = small_heights.size() <= std::max(min_letters, huge_letters.size());
  if (are_outnumbered || pairs_in_words(std::move(huge_letters)).empty()) return std::nullopt;
  return median_of(std::move(small_heights));
}

int nearest_occupied(const HISTOGRAM& heights, int height) {
  for (int distance = 0; distance < heights.upper(); ++distance) {
    if (heights.count(height + distance) > 0) return height + distance;
    if (heights.count(height - distance) > 0) return height - distance;
  }
  return height;
}

CLUMP_LIST& max_clumps(BK_CELL& cell) { return cell.tall.empty() ? cell.normal : cell.tall; }

bool is_solid(const CLUMP& clump) { return clump.first_outline() && clump.first_outline()->children.empty(); }

// By a good part each way, without one lying within the other.
bool boxes_interlock(const I2BOX& a, const I2BOX& b) {
  const int columns = a.h_overlap(b);
  const int rows = a.v_overlap(b);
  return 3 * columns > std::max(a.width(), b.width()) && 3 * rows > std::max(a.height(), b.height()) &&
         (columns < std::min(a.width(), b.width()) || rows < std::min(a.height(), b.height()));
}

enum class Among { all_clumps, clustered_clumps };

int count_interlocking(BK_GRID& grid, const CLUMP& clump, Among among) {
  const I2BOX& box = clump.box;
  if (!is_solid(clump) || 2 * box.width() <= box.height() || 2 * box.height() <= box.width()) return 0;
  int count = 0;
  grid.for_each_cell(grid.cell_range(box.grown(box.width() / 2, box.width() / 2)), [&](BK_CELL& cell) {
    for (const CLUMP& other : max_clumps(cell)) {
      count += boxes_interlock(box, other.box) && is_solid(other) &&
               (among == Among::all_clumps || other.flag(CLUMP_FLAGS::in_box_cluster));
    }
  });
  return count;
}

// Finds the letter that a dot or accent belongs to.
class BaseSearch {
 public:
  BaseSearch(BK_GRID& grid, const CLUMP& mark) : grid_(grid), mark_(mark.box) {}

  const CLUMP* run() {
    const int reach = round_to_int(grid_.typical_height * bkgrid_tall_factor / 2 + radius_);
    const I2BOX range = grid_.cell_range(mark_.grown(reach, reach));
    const int column = grid_.column_of(mark_.centre_x());
    const int row = grid_.row_of(mark_.centre_y());
    const int rings = std::max({column - range.left, range.right - column, row - range.top, range.bottom - row});
    for (int ring = 0; ring <= rings && !best_; ++ring) {
      for (int dy = -ring; dy <= ring; ++dy) {
        const int stride = std::abs(dy) == ring ? 1 : 2 * ring;
        for (int dx = -ring; dx <= ring; dx += stride) search(grid_.find_cell(column + dx, row + dy));
      }
    }
    return best_;
  }

 private:
  int in_pixels(double typical_heights) const { return round_to_int(dblmuldbl(grid_.typical_height, typical_heights)); }

  void search(const BK_CELL* cell) {
    if (!cell) return;
    for (const CLUMP& base : cell->normal) {
      if (base.box.height() >= round_to_int(bkgrid_base_ratio * mark_.height())) consider(base);
    }
  }

  // Marks stand above their letters more often than below, and never off a corner.
  void consider(const CLUMP& base) {
    const int above = base.box.top - mark_.bottom;
    const int below = mark_.top - base.box.bottom;
    const int row_gap = below > above ? 2 * below : above;
    const int column_gap = -mark_.h_overlap(base.box);
    if (row_gap >= 0 && column_gap >= 0 && row_gap + column_gap > 0) return;

    const int gap = std::max(row_gap, 0);
    const int distance = gap + std::max(column_gap, 0) / 2;
    const int span = (mark_ | base.box).height();
    if (distance > dblmuldbl(base.box.height(), bkgrid_max_distance) || !is_better(distance, gap, span)) return;
    best_ = &base;
    best_distance_ = distance;
    best_gap_ = gap;
    best_span_ = span;
  }

  // Among close bases, one that is level with the mark wins, and then the one that makes the lower pair.
  bool is_better(int distance, int gap, int span) const {
    const int close = in_pixels(bkgrid_close_distance);
    if (distance > close) return distance < best_distance_ && span < in_pixels(bkgrid_max_pair_height);
    if (best_distance_ > close) return true;
    return (gap == 0) != (best_gap_ == 0) ? gap == 0 : span < best_span_;
  }

  BK_GRID& grid_;
  const I2BOX mark_;
  const int radius_ = in_pixels(bkgrid_attach_radius);
  const CLUMP* best_ = nullptr;
  int best_distance_ = radius_ + 1;
  int best_gap_ = radius_ + 1;
  int best_span_ = std::numeric_limits<int>::max();
};

}  // namespace

BK_GRID::BK_GRID(const I2BOX& area, int dots_per_inch)
    : box(area.is_unset() ? I2BOX(0, 0, 0, 0) : area),
      resolution(dots_per_inch),
      cols(box.width() / grid_cell_size + 1),
      rows(box.height() / grid_cell_size + 1),
      cells(static_cast<std::size_t>(cols) * rows),
      tiny_limit(round_to_int(resolution / tiny_heights_per_inch)) {}

void BK_GRID::measure_heights(const CLUMP_LIST& clumps) {
  const HeightCensus heights(clumps, box_height, bkgrid_height_floor, bkgrid_large_print_floor);
  typical_height = nearest_occupied(heights.without_leaders, heights.median(/*ignore_leaders=*/true));
  typical_height = height_of_small_print(clumps, typical_height).value_or(typical_height);
  tall_limit = static_cast<int>(std::ceil(dblmuldbl(typical_height, bkgrid_tall_factor)));
  small_limit = static_cast<int>(dblmuldbl(typical_height, bkgrid_small_factor));
  typical_height = std::max(typical_height, 1);
}

void BK_GRID::file_proxies(CLUMP& clump, int count) {
  const int width = clump.box.width() / count;
  for (int i = 0; i < count; ++i) {
    auto proxy = std::make_unique<CLUMP>(clump);
    proxy->real_clump = &clump;
    proxy->box = {clump.box.left + i * width, clump.box.top, clump.box.left + (i + 1) * width, clump.box.bottom};
    BK_CELL& home = cell_of(*proxy);
    home.normal.push_back(std::move(proxy));
  }
  proxy_count_ += count;
}

void BK_GRID::file_by_height(std::unique_ptr<CLUMP> clump) {
  BK_CELL& home = cell_of(*clump);
  const int height = clump->box.height();
  if (height < small_limit) {
    home.small.push_back(std::move(clump));
    return;
  }
  if (bkgrid_mode == box_bands_for_letters) take_band_from_box(*clump);
  if (height > tall_limit) {
    home.tall.push_back(std::move(clump));
    return;
  }
  const int glyph_width = std::max(typical_height, grid_cell_size);
  if (height > typical_height / 2 && clump->box.width() > 2 * glyph_width) {
    file_proxies(*clump, clump->box.width() / glyph_width);
  } else if (ChrUIsAlNum(clump->first_char())) {
    ++alnum_clumps_;
  }
  home.normal.push_back(std::move(clump));
}

int BK_GRID::file_clumps(CLUMP_LIST& clumps) {
  for (CLUMP* clump : clumps.pointers()) {
    clump->blocking_line = nullptr;
    if (bkgrid_mode >= box_bands_for_all) take_band_from_box(*clump);
    BK_CELL& home = cell_of(*clump);
    if (clump->box.height() < tiny_limit) {
      home.tiny.push_back(clumps.remove(clump));
      ++home.tiny_count;
    } else if (clump->box.height() > max_glyph_inches * resolution) {
      home.tall.push_back(clumps.remove(clump));
    }
  }
  measure_heights(clumps);
  while (auto clump = clumps.pop_front()) file_by_height(std::move(clump));
  return typical_height;
}

void BK_GRID::remove_overlapping_boxes() {
  std::vector<CLUMP*> clustered;
  for (BK_CELL& home : cells) {
    for (CLUMP& clump : max_clumps(home)) {
      if (count_interlocking(*this, clump, Among::all_clumps) >= 2) clump.set_flag(CLUMP_FLAGS::in_box_cluster);
      if (clump.flag(CLUMP_FLAGS::in_box_cluster) && is_solid(clump)) clustered.push_back(&clump);
    }
  }
  for (CLUMP* clump : clustered) {
    if (count_interlocking(*this, *clump, Among::clustered_clumps) > 0) clump->set_flag(CLUMP_FLAGS::row_repeat);
  }
  for (CLUMP* clump : clustered) {
    if (clump->flag(CLUMP_FLAGS::row_repeat)) take_from_list(clump);
  }
}

int BK_GRID::attach_all(CLUMP_LIST& marks, CLUMP_LIST& attached) {
  const int max_height = round_to_int(dblmuldbl(typical_height, bkgrid_max_mark_height));
  int count = 0;
  for (auto next = marks.begin(); next;) {
    CLUMP& mark = *next++;
    const CLUMP* base = mark.box.height() <= max_height ? BaseSearch(*this, mark).run() : nullptr;
    if (!base) continue;
    mark.band_top = std::min(mark.box.top, base->box.top);
    mark.band_bottom = std::max(mark.box.bottom, base->box.bottom);
    if (&marks != &attached) attached.push_back(marks.remove(&mark));
    ++count;
  }
  return count;
}

void BK_GRID::attach_small_clumps() {
  if (bkgrid_mode == no_attachment) return;
  for (BK_CELL& home : std::views::reverse(cells)) {
    const int attached = home.normal.empty() ? 0 : attach_all(home.normal, home.normal);
    attached_count_ += attached;
    if (attached > 0 && !bkgrid_attach_all_sizes) continue;
    if (!home.small.empty() && home.small.size() <= max_small_marks) {
      attached_count_ += attach_all(home.small, home.normal);
    }
    if (!home.tiny.empty() && home.tiny_count <= max_tiny_marks) attach_all(home.tiny, home.normal);
  }
}

bool BK_GRID::has_letter_beside(const CLUMP& mark) {
  const int reach = mark.box.height();
  bool found = false;
  for_each_cell(cell_range(mark.box.grown(2 * reach, reach)), [&](const BK_CELL& near) {
    for (const CLUMP& other : near.normal) {
      found |= &other != &mark && -mark.box.h_overlap(other.box) < reach &&
               2 * mark.box.v_overlap(other.box) > std::min(mark.box.height(), other.box.height());
    }
  });
  return found;
}

void BK_GRID::give_marks_to_large_print() {
  std::vector<const CLUMP*> letters;
  for (const BK_CELL& home : cells) {
    for (const CLUMP& clump : home.tall) {
      if (ChrUIsAlNum(clump.first_char()) || clump.first_char() == u'/') letters.push_back(&clump);
    }
    // The 4 of "8,432" is a little lower than the round figures, and may fall short of the limit.
    for (const CLUMP& clump : home.normal) {
      if (ChrUIsDigit(clump.first_char()) && 5 * clump.box.height() > 4 * tall_limit) letters.push_back(&clump);
    }
  }
  for (const auto& [left, right] : pairs_in_words(std::move(letters))) {
    if (std::max(left->box.height(), right->box.height()) <= tall_limit) continue;
    const I2BOX word = left->box | right->box;
    const I2BOX area = word.grown(word.height() / 2, 0);
    const auto is_mark_of_word = [&](const CLUMP& mark) {
      return 4 * mark.box.v_overlap(word) >= mark.box.height() && mark.box.h_overlap(area) > 0 &&
             !has_letter_beside(mark);
    };
    for_each_cell(cell_range(area.grown(0, word.height() / 4)), [&](BK_CELL& near) {
      for (CLUMP_LIST* list : {&near.small, &near.normal}) {
        for (CLUMP& mark : *list) {
          if (!is_mark_of_word(mark)) continue;
          mark.band_top = std::min(mark.box.top, word.top);
          mark.band_bottom = std::max(mark.box.bottom, word.bottom);
        }
      }
    });
  }
}

void BK_GRID::put_back(CLUMP_LIST& clumps) {
  const bool drop_specks = bkgrid_drop_specks && !is_speckled();
  for (BK_CELL& home : std::views::reverse(cells)) {
    if (drop_specks) home.tiny.erase_if([](const CLUMP& speck) { return !speck.flag(CLUMP_FLAGS::row_repeat_run); });
    for (CLUMP_LIST* list : home.lists()) {
      while (auto clump = list->pop_front()) {
        if (!is_proxy(*clump)) clumps.push_back(std::move(clump));
      }
    }
  }
}

void filter_region_clumps(POLY_BASE_ILIST& regions, int resolution) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    BK_REGN& info = ensure_bk_regn(region);
    BK_GRID grid(region.box, resolution);
    info.typical_height = grid.file_clumps(region.clumps);
    info.small_limit = grid.small_limit;
    grid.attach_small_clumps();
    grid.give_marks_to_large_print();
    grid.put_back(region.clumps);
  }
}

}  // namespace zelk
