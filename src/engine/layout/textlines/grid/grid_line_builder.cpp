/*
 * Turns the clumps of each region into text lines and answers the mean skew of the page. A builder
 * for each region files the clumps into a grid, and every stage is finished for all regions before
 * the next begins, because a region without a reliable skew takes the page's mean. The first sweep
 * starts lines and measures the skew as it goes; then lines are split and merged, two more sweeps
 * place leftovers, and the lines move to the region.
 */
#include "engine/layout/textlines/grid/grid_line_builder.h"

#include <cmath>
#include <deque>

#include "engine/layout/records/line_tunables.h"
#include "engine/layout/records/region_record.h"
#include "engine/layout/stage_break.h"
#include "engine/layout/textlines/grid/grid_rows.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

// Pixels of new line after which the skew is measured again.
INT_THRESHOLD bkbuild_skew_update_distance{"bkbuild_skew_update_distance", 128};
INT_THRESHOLD bkbuild_min_line_width{"bkbuild_min_line_width", 300};     // a narrower line says little about the skew
INT_THRESHOLD bkbuild_min_line_weight{"bkbuild_min_line_weight", 1000};  // in pixels times clumps

constexpr int clumps_for_skew = 5;

// Follows how far the clumps of the first sweep sink below the mean level of their lines, which is half of what the
// skew has made them sink since the lines began.
class SkewTracker {
 public:
  explicit SkewTracker(int typical_height) : typical_(typical_height) {}

  void add(const CLUMP& clump, const BK_LINE& line) {
    const int x = clump.box.left;
    ++clumps_;
    // Skew goes on sinking the lines across a gap without clumps, so the average is stretched to
    // match: with a start at 0 and 200 reached, a clump at 300 turns 4 into 6.
    if (start_ && x - reached_ > typical_ && span() > typical_) sinking_ = sinking_ * (x - *start_) / span();
    reached_ = std::max(reached_, x);
    if (line.clump_count == 1) {
      ++lines_;
      if (!start_) start_ = reached_;
    } else if (x + typical_ >= reached_) {
      // The larger this is, the less one clump moves the average. With a typical height of 20 and
      // 3 lines, a clump 5 wide moves it by 1/7 of the difference, one 40 wide by 1/3.
      const int inertia = std::max(1, typical_ / std::max(1, clump.box.width()) + lines_);
      sinking_ += (clump.band_bottom - line.bottom_offset - offset_ - sinking_) / inertia;
    }
  }

  // A new skew, when one is due.
  std::optional<double> update(bool at_end) {
    const bool due =
        std::min(reached_ - updated_at_, span()) > bkbuild_skew_update_distance && clumps_ >= clumps_for_skew;
    // At the end even a few clumps must do, but without any span there is nothing to divide by.
    if (span() <= 0 || !(due || at_end)) return std::nullopt;
    const double skew = 2 * sinking_ / span();
    // The mean level lies below the offset by the skew times the middle of the stretch: from 100
    // to 300 at a skew of 0.01, that is 2.
    offset_ = (reached_ + *start_) * skew / 2;
    updated_at_ = reached_;
    return skew;
  }

 private:
  int span() const { return reached_ - start_.value_or(reached_); }

  const int typical_;
  std::optional<int> start_;
  int reached_ = 0;
  int updated_at_ = 0;
  int clumps_ = 0;
  int lines_ = 0;
  double sinking_ = 0;
  double offset_ = 0;  // From a line's offset to its mean level.
};

// Twice the middle of the rows that its lines take up.
double level_of(const BK_ROW& row) {
  double top = max_coordinate;
  double bottom = -max_coordinate;
  for (const BK_LINE& line : bk_lines(row.lines)) {
    top = std::min(top, line.top_offset);
    bottom = std::max(bottom, line.bottom_offset);
  }
  return top + bottom;
}

void set_line_bands(BK_ROW& upper, BK_ROW& lower) {
  for (BK_LINE& above : bk_lines(upper.lines)) {
    for (BK_LINE& below : bk_lines(lower.lines)) {
      if (above.h_overlap(below) > 0) share_space(above, below);
    }
  }
}

class RegionBuilder {
 public:
  // The members must stay declared in this order: rows_ comes last, because filled_grid uses info_
  // and grid_, and GridRows takes its reach from the grid once that is filled.
  RegionBuilder(POLY_REGN& region, int resolution)
      : region_(region), info_(ensure_bk_regn(region)), grid_(region.box, resolution), rows_(filled_grid(), region) {}

  // Answers how much the region's lines say about the skew.
  double first_sweep() {
    SkewTracker tracker(grid_.typical_height);
    const auto place = [&](CLUMP& clump, int row) {
      if (const BK_LINE* line = rows_.assign_clump(clump, row, Sweep::first)) tracker.add(clump, *line);
    };
    // Going by columns lets all lines grow together from left to right, as the tracker expects.
    // Small and tiny clumps wait in their cells for the later sweeps, and so do tall ones that are
    // not believable.
    for (int column = 0; column < grid_.cols; ++column) {
      for (int row = 0; row < grid_.rows; ++row) {
        BK_CELL& cell = grid_.cell(column, row);
        for (CLUMP* clump : cell.normal.pointers()) place(*clump, row);
        for (CLUMP* clump : cell.tall.pointers()) {
          if (clump->believable_alnum()) place(*clump, row);
        }
      }
      if (const std::optional<double> skew = tracker.update(column == grid_.cols - 1)) rows_.refit_with_skew(*skew);
    }
    const double weight = skew_weight();
    // Without a line of enough weight the measured skew is not recorded, and adopt_page_skew fills
    // it in.
    info_.skew = weight > 0 ? rows_.skew : BK_REGN::no_skew;
    return weight;
  }

  double skew() const { return rows_.skew; }

  void adopt_page_skew(double skew) {
    if (info_.skew == BK_REGN::no_skew) rows_.refit_with_skew(info_.skew = skew);
  }

  void split_and_merge() {
    // The result counts the lines that both splits add; merges do not lower it.
    info_.split_merge_result = split_at_steps();
    info_.split_merge_result += split_doubled_lines();
    for (int row = 0; row < grid_.rows; ++row) {
      if (!rows_.rows[row]) continue;
      for (BK_LINE& line : bk_lines(rows_.rows[row]->lines)) {
        // Starts in the line's own row, for pieces beside it, and goes down until a row is too far
        // below. Empty slots do not end the search.
        for (int other = row; other < grid_.rows && merge_from_row(line, rows_.rows[other].get());) ++other;
      }
    }
    tidy_rows();
  }

  void later_sweeps() {
    // Merging may have erased the line that was current, so it is set afresh, to the last one as
    // the columns now run from right to left. There is a last one because tidy_rows has dropped
    // rows without lines.
    rows_.for_each_row([](BK_ROW& row) { row.current = bk_line(*row.lines.back()); });
    for (int column = grid_.cols - 1; column >= 0; --column) sweep_column(column, Sweep::cautious);
    rows_.for_each_row([](BK_ROW& row) { row.current = bk_line(*row.lines.front()); });
    // Of these two sweeps only this one may start lines, after the other has let leftovers join
    // those that exist.
    for (int column = 0; column < grid_.cols; ++column) sweep_column(column, Sweep::last);
  }

  void output() {
    rows_.for_each_row([&](BK_ROW& row) { region_.textlines.splice_back(row.lines); });
    for (BK_LINE& line : bk_lines(region_.textlines)) {
      // Filtering comes before the fit, which should not count removed clumps, and before the
      // erasing, as it may leave a line empty.
      line.filter_fake_clumps();
      line.fit_constrained_line(grid_.small_limit);
    }
    region_.textlines.erase_if([](const TEXT_LINE& line) { return bk_line(line) && bk_line(line)->clumps.empty(); });
    grid_.put_back(region_.noise_clumps);
    info_.estimate_line_spacing(region_);
  }

 private:
  BK_GRID& filled_grid() {
    info_.start_x = max_coordinate;
    for (const CLUMP& clump : region_.clumps) info_.start_x = std::min<int>(info_.start_x, clump.box.left);
    info_.typical_height = grid_.file_clumps(region_.clumps);
    info_.small_limit = grid_.small_limit;
    grid_.attach_small_clumps();
    return grid_;
  }

  double skew_weight() {
    double total = 0;
    rows_.for_each_row([&](const BK_ROW& row) {
      for (const BK_LINE& line : bk_lines(row.lines)) {
        const double weight = static_cast<double>(line.clump_width - bkbuild_min_line_width) * line.clump_count;
        if (weight >= bkbuild_min_line_weight) total += weight;
      }
    });
    return total;
  }

  int split_at_steps() {
    int added = 0;
    rows_.for_each_row([&](BK_ROW& row) {
      for (auto line = row.lines.begin(); line; ++line) {
        if (auto rest = bk_line(*line)->split_at_step(rows_.reach / 2, grid_.small_limit)) {
          line.append_after(std::move(rest));
          ++added;
        }
      }
    });
    return added;
  }

  // Null if all are taken. Those back towards `origin` are tried first.
  std::unique_ptr<BK_ROW>* free_slot_for(const BK_LINE& line, int origin) {
    const int wanted = grid_.row_of(round_to_int((line.top_at(line.left) + line.bottom_at(line.left)) / 2));
    const int onwards = wanted < origin ? -1 : 1;
    // From row 5 with 7 wanted, this tries 7 and 6, and the next loop goes from 7 to 8 and on to
    // the edge of the grid.
    for (int row = wanted; row != origin; row -= onwards) {
      if (!rows_.rows[row]) return &rows_.rows[row];
    }
    for (int row = wanted; row >= 0 && row < grid_.rows; row += onwards) {
      if (!rows_.rows[row]) return &rows_.rows[row];
    }
    return nullptr;
  }

  int split_doubled_lines() {
    int added = 0;
    for (int row = 0; row < grid_.rows; ++row) {
      if (!rows_.rows[row]) continue;
      for (BK_LINE& line : bk_lines(rows_.rows[row]->lines)) {
        std::unique_ptr<TEXT_LINE> lower = line.split_where_doubled(grid_.small_limit, grid_.tall_limit);
        if (!lower) continue;
        if (std::unique_ptr<BK_ROW>* slot = free_slot_for(*bk_line(*lower), row)) {
          (*slot = std::make_unique<BK_ROW>())->lines.push_back(std::move(lower));
          ++added;
        } else {
          // Without a free slot the split is undone.
          absorb(line, *bk_line(*lower));
        }
      }
    }
    return added;
  }

  void absorb(BK_LINE& line, BK_LINE& other) const {
    line.merge(other, line.mean_height);
    line.fit_constrained_line(grid_.small_limit);
  }

  // False once the row, which may be null, lies too far below for the next to be worth a look.
  bool merge_from_row(BK_LINE& line, BK_ROW* row) const {
    if (!row) return true;
    bool near = false;
    for (TEXT_LINE* text_line : row->lines.pointers()) {
      BK_LINE& other = *bk_line(*text_line);
      const double top_step = other.top_offset - line.top_offset;
      const double bottom_step = other.bottom_offset - line.bottom_offset;
      // Steps are positive downwards, so a line above, or less than two heights below, keeps the
      // search going.
      near |= std::min(top_step, bottom_step) < 2 * line.mean_height;
      const bool level = std::max(std::abs(top_step), std::abs(bottom_step)) <
                         bkline_step_tolerance * std::min(line.mean_height, other.mean_height);
      if (&other == &line || !level || line.clumps.empty() || other.clumps.empty()) continue;
      // The next line in the list may join across any gap, others only within reach.
      if (text_line != next_in_list(line.line) && -line.h_overlap(other) >= rows_.reach) continue;
      absorb(line, other);
      row->lines.erase(text_line);
    }
    return near;
  }

  void tidy_rows() {
    std::unique_ptr<BK_ROW>* previous = nullptr;
    for (std::unique_ptr<BK_ROW>& row : rows_.rows) {
      if (row) row->lines.erase_if([](const TEXT_LINE& line) { return bk_line(line)->clumps.empty(); });
      if (row && row->lines.empty()) row.reset();
      if (!row) continue;
      // Slots filled by the splits can be out of order. In this single pass a row that stands too
      // early is carried down as far as needed, while one that stands too late rises by one
      // occupied slot.
      if (previous && level_of(**previous) > level_of(*row)) previous->swap(row);
      previous = &row;
    }
    BK_ROW* above = nullptr;
    rows_.for_each_row([&](BK_ROW& row) {
      // Bands are reset before the row above limits them; the other way round the limit would be
      // lost.
      for (BK_LINE& line : bk_lines(row.lines)) reset_band(line);
      if (above) set_line_bands(*above, row);
      above = &row;
    });
  }

  // Tiny clumps never start a line.
  void sweep_column(int column, Sweep sweep) {
    for (int row = 0; row < grid_.rows; ++row) {
      BK_CELL& cell = grid_.cell(column, row);
      // Normal and tall clumps go first, so that the smaller ones of the cell meet lines already
      // extended by them.
      for (CLUMP_LIST* clumps : {&cell.normal, &cell.tall, &cell.small, &cell.tiny}) {
        for (CLUMP* clump : clumps->pointers()) {
          rows_.assign_clump(*clump, row, clumps == &cell.tiny ? Sweep::cautious : sweep);
        }
      }
    }
  }

  POLY_REGN& region_;
  BK_REGN& info_;
  BK_GRID grid_;
  GridRows rows_;
};

}  // namespace

double build_text_lines(POLY_BASE_ILIST& regions, int resolution) {
  // A deque, because a builder must not move once made: its rows refer to its own grid, and
  // emplace_back leaves earlier elements in place.
  std::deque<RegionBuilder> builders;
  for (POLY_REGN& region : only<POLY_REGN>(regions)) builders.emplace_back(region, resolution);
  if (builders.empty()) return 0;

  stage_break(StageLevel::minor, "Filter Clumps", "Assign1");
  double weighted_skews = 0;
  double total_weight = 0;
  for (RegionBuilder& builder : builders) {
    const double weight = builder.first_sweep();
    weighted_skews += weight * builder.skew();
    total_weight += weight;
  }
  // Weights of 3000 and 1000 with skews of 0.01 and 0.03 give 60 / 4000 = 0.015. With no weight at
  // all the page counts as level.
  const double page_skew = total_weight > 0 ? weighted_skews / total_weight : 0;

  stage_break(StageLevel::minor, "Assign1", "Page Skew");
  for (RegionBuilder& builder : builders) builder.adopt_page_skew(page_skew);
  stage_break(StageLevel::minor, "Page Skew", "Split'n'merge");
  for (RegionBuilder& builder : builders) builder.split_and_merge();
  stage_break(StageLevel::minor, "Split", "Assign2");
  for (RegionBuilder& builder : builders) builder.later_sweeps();
  stage_break(StageLevel::minor, "Assign2", "Output");
  for (RegionBuilder& builder : builders) builder.output();
  return page_skew;
}

}  // namespace zelk
