// Each region is copied to a working map, cut there and traced again.

#include "engine/layout/decomp/cuts/column_cuts.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <iterator>
#include <ranges>
#include <span>
#include <utility>
#include <vector>

#include "engine/geometry/region/region.h"
#include "engine/layout/decomp/cuts/cut_closing.h"
#include "engine/layout/decomp/cuts/projection_search.h"
#include "engine/layout/decomp/cuts/region_cells.h"
#include "engine/layout/decomp/cuts/turned_maps.h"
#include "engine/layout/decomp/decomp_debug.h"
#include "engine/layout/decomp/regions/cell_tracing.h"
#include "engine/run/debug_control.h"

namespace zelk {
namespace {

INT_THRESHOLD rounds_with_new_cuts{"colcuts_rounds_with_new_cuts", 5};  // later rounds only check the cuts there are

constexpr int min_region_cells = 3;
constexpr int max_lines_with_space = 2;
constexpr int max_lines_with_wide_space = 4;  // narrow justified columns have spaces as wide as the gap between them
// In books, papers and typescripts, spaces were found to stand under each other in up to 5 lines. The gutters of
// narrow typewriter columns, no wider than the spaces beside them, went on for 18 lines and more.
constexpr int max_lines_with_river = 8;
constexpr double cells_per_line = 1.6;  // in text sizes
constexpr Cell text_kinds{CellBit::text, CellBit::undecided};

// The values of the working map.
constexpr std::int8_t blank_cell = 0;
constexpr std::int8_t text_cell = 127;
constexpr std::int8_t cut_cell = -1;

bool holds_vertical_text(const POLY_BASE& region) {
  return region.as<POLY_REGN>()->region_flag(REGN_FLAGS::vertical_text);
}

// Of two cuts whose bands touch and that share more than half of either, the shorter goes.
void remove_overlapping_cuts(RULE_LINE_LIST& cuts) {
  cuts.sort_by([](const RULE_LINE& cut) { return std::pair(band_start(cut), cut_start(cut)); });
  for (auto cut = cuts.begin(); cut;) {
    bool outdone = false;
    for (auto other = std::next(cut); !outdone && other && band_start(*other) <= band_end(*cut);) {
      const float shared = std::min(cut_end(*cut), cut_end(*other)) - std::max(cut_start(*cut), cut_start(*other));
      if (shared <= std::min(cut->length, other->length) / 2) {
        ++other;
      } else if (cut->length >= other->length) {
        other.erase();
      } else {
        outdone = true;
      }
    }
    if (outdone) {
      cut.erase();
    } else {
      ++cut;
    }
  }
}

struct RowText {
  CellSpan extent;             // from the first cell of text to behind the last
  std::vector<CellSpan> gaps;  // the blanks between two stretches of text
  int text = 0;
  int blank = 0;
};

// The rows of a region's box. They are read once, as many cuts may run through each.
class RegionRows {
 public:
  RegionRows(const CellGrid<std::int8_t>& map, const I2BOX& box) : top_(box.top), rows_(box.height()) {
    for (int y = box.top; y < box.bottom; ++y) {
      RowText& row = rows_[y - top_];
      const std::span cells = map.row(y);
      for (int x = box.left; x < box.right; ++x) {
        if (cells[x] == text_cell) add_text(x, row);
      }
    }
  }

  const RowText& operator[](int y) const { return rows_[y - top_]; }

 private:
  static void add_text(int x, RowText& row) {
    if (row.text++ == 0) row.extent = {x, x};
    if (const CellSpan gap{row.extent.end, x}; gap.length() > 0) {
      row.blank += gap.length();
      row.gaps.push_back(gap);
    }
    row.extent.end = x + 1;
  }

  int top_;
  std::vector<RowText> rows_;
};

bool overlap(CellSpan a, CellSpan b) { return a.start < b.end && b.start < a.end; }

class ColumnCutter {
 public:
  ColumnCutter(TTBK_INFO& maps, RULE_LINE_LIST& kept_cuts, const ColumnCutOptions& options)
      : kinds_(maps.kinds),
        work_(maps.size()),
        field_{work_.width(), work_.cells().data(), maps.values.cells().data(), options.fixed_gap, options.flags},
        single_column_(options.single_column),
        kept_cuts_(kept_cuts) {}

  void cut_regions(POLY_BASE_LIST& regions, bool vertical_text) {
    for (auto region = regions.begin(); region;) {
      POLY_BASE_LIST pieces;
      if (holds_vertical_text(*region) == vertical_text) pieces = cut_region(*region->as<POLY_REGN>());
      if (pieces.size() < 2) {
        ++region;
        continue;
      }
      for (POLY_REGN& piece : only<POLY_REGN>(pieces)) {
        piece.move(region->box.min_corner());
        if (vertical_text) piece.set_region_flag(REGN_FLAGS::vertical_text);
      }
      region.append_list(pieces);
      region.erase();
    }
  }

 private:
  // The pieces are in pixels from the corner of the region's box.
  POLY_BASE_LIST cut_region(const POLY_REGN& region) {
    const I2BOX box = cell_box(region, kinds_);
    if (box.width() < min_region_cells || box.height() < min_region_cells) return {};
    work_.fill(to_rect(box), blank_cell);
    for_each_region_cell(region, kinds_, [&](int x, int y) {
      if (kinds_.at(x, y).has_any(text_kinds)) work_.put(x, y, text_cell);
    });
    trace_point();

    CutLists cuts = closed_cuts(box);
    trace_point();
    paint_cuts(cuts.horizontal);
    if (!single_column_) paint_cuts(cuts.vertical);
    kept_cuts_.splice_front(cuts.vertical);
    kept_cuts_.splice_front(cuts.horizontal);
    trace_point();
    return find_text_regions(burn_cuts(region, box), true);
  }

  RULE_LINE_LIST candidate_cuts(RunAxis axis, const I2BOX& box) const {
    RULE_LINE_LIST cuts = find_cuts(axis, field_, box, box, 1);
    remove_overlapping_cuts(cuts);
    cuts.sort_by([](const RULE_LINE& cut) { return std::pair(cut_centre(cut), cut_start(cut)); });
    return cuts;
  }

  CutLists closed_cuts(const I2BOX& box) const {
    CutLists cuts;
    cuts.horizontal = candidate_cuts(RunAxis::row, box);
    if (!single_column_) cuts.vertical = candidate_cuts(RunAxis::column, box);
    int round = 0;
    do {
      trace_point();
      check_cut_lists(cuts, box, field_, round++ < rounds_with_new_cuts);
    } while (split_crossing_cuts(cuts, box, field_));
    drop_word_gaps(cuts.vertical, box);
    return cuts;
  }

  // Counts no further than just beyond the limit.
  static int rows_between_text(const RULE_LINE_LIST& cuts, float centre, const RegionRows& rows, double limit) {
    int count = 0;
    for (const RULE_LINE& cut : cuts) {
      if (std::abs(cut_centre(cut) - centre) >= 1) continue;
      const CellSpan extent = cut_extent(cut), band = cut_band(cut);
      for (int row = extent.start; row < extent.end && count <= limit; ++row) {
        count += rows[row].extent.start < band.start && band.end < rows[row].extent.end;
      }
    }
    return count;
  }

  // Spread text may have joined the columns in a single line, which then is a region of its own. There the gap between
  // them looks like a space, but it goes on between the lines above or below.
  bool goes_on_beyond_region(const RULE_LINE& cut, const I2BOX& box, double longest_river) const {
    const CellSpan band = cut_band(cut);
    const auto is_blank = [&](int row, int from, int to) {
      for (int x = from; x < to; ++x) {
        if (kinds_.at(x, row).has_any(text_kinds)) return false;
      }
      return true;
    };
    int rows = 0;
    for (const int step : {-1, 1}) {
      for (int row = step < 0 ? box.top - 1 : box.bottom;
           row >= 0 && row < kinds_.height() && rows <= longest_river && is_blank(row, band.start, band.end);
           row += step) {
        rows += !is_blank(row, box.left, band.start) && !is_blank(row, band.end, box.right);
      }
    }
    return rows > longest_river;
  }

  static bool parts(const RULE_LINE& cut, int row, CellSpan gap) {
    const CellSpan extent = cut_extent(cut);
    return extent.start <= row && row < extent.end && overlap(cut_band(cut), gap);
  }

  // The gaps of a row that a cut runs through.
  struct CrossedGaps {
    CrossedGaps(int row, CellSpan band, const std::vector<CellSpan>& all) : row(row), band(band), all(all) {
      for (const CellSpan gap : all) {
        if (overlap(band, gap)) at_cut = gap.length();
      }
    }
    auto others() const {
      return std::views::filter(all, [band = band](CellSpan gap) { return !overlap(band, gap); });
    }

    int row;
    CellSpan band;
    const std::vector<CellSpan>& all;
    int at_cut = 0;
  };

  // Of the rows that the gap at the cut runs through.
  template <class Test>
  static bool holds_for_most_rows(const RULE_LINE_LIST& cuts, const RULE_LINE& cut, const RegionRows& rows, Test test) {
    int holds = 0;
    int fails = 0;
    for (const RULE_LINE& part : cuts) {
      if (std::abs(cut_centre(part) - cut_centre(cut)) >= 1) continue;
      const CellSpan extent = cut_extent(part), band = cut_band(part);
      for (int row = extent.start; row < extent.end; ++row) {
        if (rows[row].text < rows[row].blank) continue;  // a row of ascenders is mostly blank
        const CrossedGaps gaps(row, band, rows[row].gaps);
        if (gaps.at_cut > 0) ++(test(gaps) ? holds : fails);
      }
    }
    return holds > fails;
  }

  // In a typewriter paragraph, a few spaces easily stand under each other, and in a justified one they are wider than
  // the text is high. But the gap between two columns is clearly wider than most others in its rows: by more than the
  // one cell by which even spaces may differ on the map. Gaps that another cut may part do not count.
  static bool is_river(const RULE_LINE_LIST& cuts, const RULE_LINE& cut, const RegionRows& rows) {
    const auto widest_other = [&](const CrossedGaps& gaps) {
      int widest = 0;
      for (const CellSpan gap : gaps.others()) {
        const auto parts_it = [&](const RULE_LINE& other) { return parts(other, gaps.row, gap); };
        if (gap.length() > widest && std::ranges::none_of(cuts, parts_it)) widest = gap.length();
      }
      return widest;
    };
    return holds_for_most_rows(cuts, cut, rows,
                               [&](const CrossedGaps& gaps) { return widest_other(gaps) + 1 >= gaps.at_cut; });
  }

  // The entries of a list may be worded alike, and then have their words under each other however long the list is. No
  // gap in them is as wide as the text is high, and several are about as wide as this one. A table has a wider gap, or
  // fewer; so have two columns of justified typewriter print.
  static bool parts_words_of_list(const RULE_LINE_LIST& cuts, const RULE_LINE& cut, const RegionRows& rows) {
    constexpr int min_other_spaces = 3;
    float size = 0;  // a cut between words without tall letters knows a smaller one
    for (const RULE_LINE& other : cuts) size = std::max(size, other.text_value);
    if (parts_long_entries(cut, rows, size)) return true;
    return holds_for_most_rows(cuts, cut, rows, [size](const CrossedGaps& gaps) {
      const auto is_narrow = [&](CellSpan gap) { return gap.length() < size; };
      const auto is_alike = [&](CellSpan gap) { return gap.length() + 1 >= gaps.at_cut; };
      return gaps.at_cut < size && std::ranges::all_of(gaps.others(), is_narrow) &&
             std::ranges::count_if(gaps.others(), is_alike) >= min_other_spaces;
    });
  }

  // The spaces between the words of a row, within the column that the cut runs through. None if the cut stands in a gap
  // wider than those.
  static std::vector<CellSpan> spaces_around(CellSpan band, const RowText& row, float widest) {
    std::vector<CellSpan> spaces;
    bool is_at_cut = false;
    for (const CellSpan gap : row.gaps) {
      if (gap.length() < 2) continue;
      if (gap.length() <= widest) {
        spaces.push_back(gap);
        is_at_cut |= overlap(band, gap);
      } else if (is_at_cut) {
        break;
      } else {
        spaces.clear();
      }
    }
    return is_at_cut ? spaces : std::vector<CellSpan>();
  }

  // If each entry of such a list fills several lines, its words stand under those of the entry above, but not under
  // those of its own other lines. Then the space may be wider than the others. The rows of a table are all alike.
  static bool parts_long_entries(const RULE_LINE& cut, const RegionRows& region, float size) {
    constexpr int min_entries = 4;
    constexpr int max_entry_lines = 5;
    constexpr std::size_t min_spaces = 4;
    constexpr double min_alike = 0.7;
    const CellSpan extent = cut_extent(cut);
    if (extent.length() < 2 * min_entries * size) return false;
    std::vector<std::vector<CellSpan>> rows;
    for (int row = extent.start; row < extent.end; ++row)
      rows.push_back(spaces_around(cut_band(cut), region[row], size + 1));
    const auto has_words = [](const auto& spaces) { return spaces.size() >= min_spaces; };
    if (3 * std::ranges::count_if(rows, has_words) < extent.length()) return false;

    const auto are_alike = [](const std::vector<CellSpan>& a, const std::vector<CellSpan>& b) {
      const auto is_in_b = [&](CellSpan space) {
        return std::ranges::any_of(b, [&](CellSpan other) {
          return std::abs(space.start - other.start) <= 1 && std::abs(space.end - other.end) <= 1;
        });
      };
      return std::ranges::count_if(a, is_in_b) >= min_alike * std::max(a.size(), b.size());
    };
    const auto repeats_after = [&](int distance) {
      int alike = 0;
      int all = 0;
      for (int row = 0; row + distance < std::ssize(rows); ++row) {
        if (!has_words(rows[row])) continue;
        ++all;
        alike += are_alike(rows[row], rows[row + distance]);
      }
      return all > 0 && alike >= min_alike * all;
    };
    const int line = static_cast<int>(size);  // a line is about as many cells high
    int distance = line / 2;
    while (distance <= max_entry_lines * line && !repeats_after(distance)) ++distance;
    return 2 * distance > 3 * line && distance <= max_entry_lines * line;
  }

  // Where text flows round a picture, the white beside the picture and a space in the line above or below it look like
  // one long gap. So does a space in the longest line of a few.
  void drop_word_gaps(RULE_LINE_LIST& cuts, const I2BOX& box) const {
    if (cuts.empty()) return;
    const RegionRows rows(work_, box);
    cuts.erase_if([&](const RULE_LINE& cut) {
      if (parts_words_of_list(cuts, cut, rows)) return true;
      const bool is_wide = cut.width >= cut.text_value;
      const int max_lines = is_wide ? max_lines_with_wide_space : max_lines_with_space;
      const double limit = max_lines * cells_per_line * cut.text_value;
      const double longest_river = max_lines_with_river * cells_per_line * cut.text_value;
      const int length = rows_between_text(cuts, cut_centre(cut), rows, longest_river);
      if (length == 0 || length > longest_river) return false;
      const bool is_space =
          is_wide ? length <= limit && is_river(cuts, cut, rows) : length <= limit || is_river(cuts, cut, rows);
      return is_space && !goes_on_beyond_region(cut, box, longest_river);
    });
  }

  // Text that crosses a cut stays, and so holds the two sides together.
  void paint_cuts(const RULE_LINE_LIST& cuts) {
    for (const RULE_LINE& cut : cuts) {
      const CellSpan extent = cut_extent(cut), band = cut_band(cut);
      work_.for_each(along(axis_of(cut), tagRECT{extent.start, band.start, extent.end, band.end}),
                     [](std::int8_t& cell) { cell = cell == blank_cell ? cut_cell : cell; });
    }
  }

  // Takes the cut cells out of the block's text area, and answers a map of the region alone.
  CellMap burn_cuts(const POLY_REGN& region, const I2BOX& box) {
    CellMap own_cells(box.size());
    for_each_region_cell(region, kinds_, [&](int x, int y) {
      if (work_.at(x, y) == cut_cell) kinds_.set(x, y, CellBit::text_area, false);
      own_cells.put(x - box.left, y - box.top, kinds_.at(x, y));
    });
    return own_cells;
  }

  CellMap& kinds_;
  CellGrid<std::int8_t> work_;
  CutField field_;
  bool single_column_;
  RULE_LINE_LIST& kept_cuts_;
};

}  // namespace

void decolumn_text_regions(POLY_BASE_LIST& regions, TTBK_INFO& maps, RULE_LINE_LIST& cuts,
                           const ColumnCutOptions& options) {
  ColumnCutter(maps, cuts, options).cut_regions(regions, false);
}

void decolumn_vertical_text_regions(POLY_BASE_LIST& regions, TTBK_INFO& maps, RULE_LINE_LIST& cuts,
                                    const ColumnCutOptions& options) {
  if (std::ranges::none_of(regions, holds_vertical_text)) return;
  for (POLY_BASE& region : regions) {
    if (holds_vertical_text(region)) region.rotate_left(maps.size() * cell_size, true);
  }
  TTBK_INFO turned;
  turned.kinds = rotate_cell_map_left(maps.kinds);
  turned.values = rotate_cell_map_left(maps.values);

  RULE_LINE_LIST turned_cuts;
  ColumnCutter(turned, turned_cuts, options).cut_regions(regions, true);

  for (RULE_LINE& cut : turned_cuts) cut.rotate_right(turned.size());
  cuts.splice_back(turned_cuts);
  for (POLY_BASE& region : regions) {
    if (holds_vertical_text(region)) region.rotate_right(turned.size() * cell_size, true);
  }
  maps.kinds = rotate_cell_map_right(turned.kinds);
}

}  // namespace zelk
