/*
 * Joins the statistics of two regions that become one, and makes the record for a region that has
 * none. Each statistic follows its own rule: the height of the side with more clumps, a weighted
 * or plain mean, a sum, an extreme or the stronger verdict. Clumps and height words then move over
 * from the other record.
 */
#include "engine/layout/records/region_record.h"

#include <algorithm>

namespace zelk {
namespace {

using Stats = RegionStatistics;

// A plain mean, whatever the sizes of the regions. A statistic that is in neither table nor named
// in `append_regn` keeps the receiving region's value.
constexpr double Stats::*averaged_on_merge[] = {
    &Stats::reliable_fraction,
    &Stats::line_spacing,
    &Stats::turned_line_spacing,
    &Stats::gap_measure,
    &Stats::turned_gap_measure,
    &Stats::orient_spread,
    &Stats::turned_orient_spread,
    &Stats::aspect,
    &Stats::turned_aspect,
    &Stats::pitch,
    &Stats::fit_error,
    &Stats::periodicity,
    &Stats::short_step_ratio,
    &Stats::centre_spread,
};

constexpr int Stats::*summed_on_merge[] = {
    &Stats::non_junk,  &Stats::line_clump_count, &Stats::char_count, &Stats::repeat_pairs,
    &Stats::wide_gaps, &Stats::gap_cells,        &Stats::cell_edges, &Stats::on_pitch_share,
};

int merged_typical_height(const Stats& a, const Stats& b) {
  if (a.line_clump_count == b.line_clump_count) return (a.typical_height + b.typical_height) / 2;
  return a.line_clump_count > b.line_clump_count ? a.typical_height : b.typical_height;
}

// Weighted by clumps: 0.01 over 30 clumps and 0.03 over 10 give 0.015. The marker `no_skew` must
// stay out of the mean, which its -32767 would swamp.
double merged_skew(const Stats& a, const Stats& b) {
  const int clumps = a.line_clump_count + b.line_clump_count;
  if (clumps == 0 || b.skew == Stats::no_skew) return a.skew;
  if (a.skew == Stats::no_skew) return b.skew;
  return (a.skew * a.line_clump_count + b.skew * b.line_clump_count) / clumps;
}

}  // namespace

void BK_REGN::append_regn(BK_REGN& other) {
  // Height and skew come first, as both weigh by `line_clump_count`, which the loop over the sums
  // changes.
  typical_height = merged_typical_height(*this, other);
  skew = merged_skew(*this, other);
  for (const auto field : averaged_on_merge) this->*field = (this->*field + other.*field) / 2;
  for (const auto field : summed_on_merge) this->*field += other.*field;
  start_x = std::min(start_x, other.start_x);
  small_limit = std::min(small_limit, other.small_limit);
  min_char_width = std::min(min_char_width, other.min_char_width);
  max_char_width = std::max(max_char_width, other.max_char_width);
  pitch_class = merge_class_codes(pitch_class, other.pitch_class);
  pitch_decision = merge_class_codes(pitch_decision, other.pitch_decision);
  last_line = other.last_line;

  small_clumps.splice_back(other.small_clumps);
  big_clumps.splice_back(other.big_clumps);
  for (const BK_WORD& word : other.height_words) word.add_height_evidence(height_words);
  prune_height_words(height_words);
  // The joined region has other lines than before, so the baseline and x-height steps must visit
  // it again.
  set_flag(BKREG_SUBLINES_DONE, false);
}

BK_REGN& ensure_bk_regn(POLY_REGN& region) {
  if (!region.block_info) region.block_info = std::make_unique<BK_REGN>();
  return *bk_regn(region);
}

}  // namespace zelk
