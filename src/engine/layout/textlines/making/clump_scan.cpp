#include "engine/layout/textlines/making/clump_scan.h"

#include <algorithm>
#include <cmath>

#include "engine/geometry/region/region.h"
#include "engine/layout/records/region_record.h"

namespace zelk {
namespace {

// The skew is followed in proportion to the way that it was seen on.
BOOL_THRESHOLD makeline_proportional_drift{"makeline_proportional_drift", false};
// Measured from the start of the line, not from its last clump.
BOOL_THRESHOLD makeline_drift_from_start{"makeline_drift_from_start", false};
BOOL_THRESHOLD makeline_drift_by_width{"makeline_drift_by_width", true};  // wide clumps say more about the drift
BOOL_THRESHOLD makeline_scan_back{"makeline_scan_back", false};           // looks for a line to the left too
// A clump that covers several lines joins one early only if it is lower than so many of its band.
DOUBLE_THRESHOLD makeline_shared_clump_height{"makeline_shared_clump_height", 1.5};

// How far the rows at the column being scanned must be moved to lie as they would at the start x.
class Drift {
 public:
  Drift(const ClumpScan& scan, int line_count) : scan_(scan), x_(scan.start_x) { set_line_count(line_count); }

  double value() const {
    return scan_.skew ? (scan_.start_x - x_) * *scan_.skew / std::sqrt(*scan_.skew * *scan_.skew + 1) : drift_;
  }

  // The drift undoes the skew, so their signs differ.
  double skew() const { return travelled() > makeline_min_skew_span ? -drift_ / travelled() : 0; }

  void move_right_to(int x) {
    if (travelled() > long_way()) {
      if (makeline_proportional_drift && x > x_) {
        drift_ = drift_ * (x - scan_.start_x) / travelled();
      } else if (x > x_ + long_way()) {
        drift_ = drift_ * (x - (makeline_drift_from_start ? scan_.start_x : x_)) / travelled();
      }
    }
    x_ = x;
  }

  void move_left_to(const I2BOX& box) {
    if (x_ - long_way() > box.right && travelled() != 0) drift_ = drift_ * (box.left - scan_.start_x) / travelled();
    x_ = box.left;
  }

  // The more lines there are, the less one clump has to say.
  void set_line_count(int count) {
    line_count_ = count;
    weight_ = 1.0 / (count + 1);
  }

  void follow(const CLUMP& clump, const BK_LINE& line) {
    if (makeline_drift_by_width) weight_ = 1 / (scan_.reach.expansion / std::max(1, clump.box.width()) + line_count_);
    drift_ = drift_ * (1 - weight_) + (line.band_floor - clump.band_bottom) * weight_;
  }

 private:
  int travelled() const { return x_ - scan_.start_x; }
  int long_way() const { return 2 * scan_.reach.gap; }

  const ClumpScan& scan_;
  int x_;
  int line_count_ = 0;
  double weight_ = 1;
  double drift_ = 0;
};

bool may_join(const CLUMP& clump, const FoundLine& found, ScanMode mode) {
  switch (found.match) {
    case LineMatch::none:
      return false;
    case LineMatch::weak:
      return mode == ScanMode::last_resort;
    case LineMatch::one:
      return true;
    case LineMatch::several:
      break;
  }
  if (mode != ScanMode::join_only) return mode == ScanMode::last_resort;
  return band_of(*bk_line(*found.line)).height() * makeline_shared_clump_height > clump.box.height();
}

bool may_start_line(LineMatch match, ScanMode mode) {
  if (match == LineMatch::none) return mode != ScanMode::join_only;
  return match != LineMatch::weak && mode == ScanMode::last_resort;
}

void grow_band(BK_LINE& line, RowRange rows, double expansion) {
  double limit = std::max(expansion, line.mean_height);
  for (const TEXT_LINE* neighbour : {next_in_list(line.line), previous_in_list(line.line)}) {
    if (neighbour) limit = std::max(limit, band_of(*bk_line(*neighbour)).height());
  }
  line.band_top = std::min(line.band_top, std::max(rows.top, line.band_bottom - limit));
  line.band_bottom = std::max(line.band_bottom, std::min(rows.bottom, line.band_top + limit));
}

// Under the rows of the letter, and no further away than one of two underscores before it.
bool hangs_beside(const I2BOX& bar, const I2BOX& letter, int text_height) {
  const int gap = -bar.h_overlap(letter);
  return 2 * gap < 3 * text_height && 4 * gap > -text_height && 2 * letter.height() > text_height &&
         letter.centre_y() < bar.top && 2 * (bar.top - letter.bottom) < text_height;
}

// In the first pass, a line is not yet stretched down to its underscores. With a line of their own they would get lost,
// and "user_id" be read as "user id".
bool is_underscore(const CLUMP& clump, const POLY_REGN& region) {
  const I2BOX& box = clump.box;
  const int height = typical_height_of(region);
  if (4 * box.height() > height || 2 * box.width() < height || box.width() < 3 * box.height() ||
      box.width() > 3 * height)
    return false;

  // The letters on its left already have their line.
  for (const CLUMP* next = clump.next(); next && next->box.left < box.right + 2 * height; next = next->next()) {
    if (hangs_beside(box, next->box, height)) return true;
  }
  return std::ranges::any_of(bk_lines(region.textlines), [&](const BK_LINE& line) {
    return !line.clumps.empty() && hangs_beside(box, line.clumps.back()->box, height);
  });
}

BK_LINE& start_line(RowRange rows, TEXT_LINE* before, POLY_REGN& region) {
  BK_LINE& line = *bk_line(*region.textlines.at(before).insert(make_text_line(&region)));
  line.band_top = rows.top;
  line.band_bottom = line.band_floor = rows.bottom;
  line.slope = line.top_offset = line.bottom_offset = unfitted;
  return line;
}

}  // namespace

BK_LINE* assign_clump_to_line(CLUMP& clump, const ClumpScan& scan, double drift, POLY_REGN& region) {
  const I2BOX& box = clump.box;
  const RowRange box_rows{box.top + drift, box.bottom + drift};
  RowRange rows = box_rows;
  if (scan.mode != ScanMode::join_only && clump.band_top != clump.band_bottom) {
    rows = {std::min(rows.top, clump.band_top + drift), std::max(rows.bottom, clump.band_bottom + drift)};
  }

  FoundLine found = find_line_for_clump(box, rows, scan.reach, region.textlines);
  if (found.match == LineMatch::several && (box.top > clump.band_top || box.bottom < clump.band_bottom)) {
    rows = box_rows;
    found = find_line_for_clump(box, rows, scan.reach, region.textlines);
  }

  BK_LINE* line = nullptr;
  if (may_join(clump, found, scan.mode) && !join_is_blocked(clump, *bk_line(*found.line))) {
    line = bk_line(*found.line);
    grow_band(*line, rows, scan.reach.expansion);
  } else if (may_start_line(found.match, scan.mode) &&
             !(scan.mode == ScanMode::clear_cases && is_underscore(clump, region))) {
    line = &start_line(rows, found.line, region);
  }
  if (line) line->add_clump(take_from_list(&clump));
  return line;
}

ScanResult assign_clumps_to_lines(CLUMP_LIST& clumps, const ClumpScan& scan, POLY_REGN& region) {
  ScanResult result;
  Drift drift(scan, region.textlines.size());
  const auto place = [&](CLUMP& clump) {
    const BK_LINE* line = assign_clump_to_line(clump, scan, drift.value(), region);
    if (!line) return;
    if (line->clump_count < 2) {
      drift.set_line_count(region.textlines.size());
      ++result.new_lines;
    } else {
      drift.follow(clump, *line);
    }
  };

  for (CLUMP* clump : clumps.pointers()) {
    drift.move_right_to(clump->box.left);
    place(*clump);
  }
  result.skew = drift.skew();

  if (scan.mode == ScanMode::join_only && makeline_scan_back) {
    const std::vector<CLUMP*> left_over = clumps.pointers();
    for (CLUMP* clump : std::views::reverse(left_over)) {
      drift.move_left_to(clump->box);
      place(*clump);
    }
  }
  return result;
}

}  // namespace zelk
