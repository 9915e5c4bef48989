// Real lines have clear gaps between them, regular spacing, and letters higher than wide. Each region votes on which
// way round it shows these better.
#include "engine/layout/blocking/auto_orientation.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <vector>

#include "engine/layout/records/region_record.h"
#include "engine/layout/textlines/junk_marking.h"
#include "engine/layout/textlines/making/line_making.h"
#include "engine/model/clump/candidate.h"
#include "engine/recognition/classify/plugin.h"
#include "host/base/arithmetic.h"
#include "host/base/histogram.h"
#include "host/image/pixels.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// Decides whether a page should be read as it stands, turned by a quarter, or upside down.
// auto_orient makes text lines twice, first from turned copies of the clumps and then from the
// originals, and keeps the measurements of both passes side by side in each BK_REGN. The gap,
// aspect and regularity scores compare them, vote_weight scales the sum, and vote_page_orientation
// adds up the regions. Once the text has been recognized, doubt_page_orientation looks for signs
// of an upside-down page by reading glyphs again and by checking how they sit on their lines.
BOOL_THRESHOLD orient_debug{"orient_debug", false};        // writes to the log
INT_THRESHOLD orient_few_clumps{"orient_few_clumps", 12};  // a smaller region votes only with more gaps in its lines
// With a smaller share of the fullest row's ink, a row is empty.
DOUBLE_THRESHOLD orient_empty_row_share{"orient_empty_row_share", 0.2};
// The share of the line spacing from which the gap between lines is clear.
DOUBLE_THRESHOLD orient_clear_gap{"orient_clear_gap", 0.24};
DOUBLE_THRESHOLD orient_max_elongation{"orient_max_elongation", 8.0};  // a longer clump is a rule
DOUBLE_THRESHOLD orient_max_raggedness{"orient_max_raggedness", 7.0};  // a more ragged one is dirt
DOUBLE_THRESHOLD orient_aspect_ratio{"orient_aspect_ratio", 1.25};  // by which gaps must be wider to tell a direction
// Lines that scatter more lie across the text.
DOUBLE_THRESHOLD orient_irregular_spread{"orient_irregular_spread", 6.0};
DOUBLE_THRESHOLD orient_spread_ratio{"orient_spread_ratio", 4.0};  // by which they must scatter more than the others

INT_THRESHOLD orient_subline_tolerance{"orient_subline_tolerance", 3};  // in pixels
// A page with more letters off their lines may be upside down.
DOUBLE_THRESHOLD orient_max_mismatches{"orient_max_mismatches", 0.1};
DOUBLE_THRESHOLD orient_significant_shift{"orient_significant_shift", 2.0};  // t value from which the readings decide

constexpr double unmeasured = -1;
constexpr int gaps_of_small_region = 5;

void make_turned_clump_copies(POLY_REGN& region, int page_height) {
  // The originals wait in clumps_bak while line making works on the copies.
  // restore_unturned_clumps brings them back, so the two calls belong together.
  region.clumps_bak.splice_back(region.clumps);
  for (const CLUMP& clump : region.clumps_bak) {
    CLUMP& copy = *region.clumps.emplace_back();
    copy.set_shape(clump.shape_metric());
    copy.set_flag(CLUMP_FLAGS::inverse, clump.flag(CLUMP_FLAGS::inverse));
    copy.box = clump.box;
    copy.box.rotate_right({0, page_height});
    copy.band_top = copy.box.top;
    copy.band_bottom = copy.box.bottom;
  }
}

// The summed widths of the clumps in each row, with the skew taken out.
class RowProfile {
 public:
  // Rows are counted from the highest line top, so the vector spans just the lines' extent.
  RowProfile(const TEXT_LINE_LIST& lines, int page_height) : top_(page_height) {
    int bottom = 0;
    for (const BK_LINE& line : bk_lines(lines)) {
      top_ = std::min<int>(top_, std::floor(line.top_offset));
      bottom = std::max<int>(bottom, std::ceil(line.bottom_offset));
    }
    // Without lines, bottom stays 0 and the difference is not positive; the profile is then empty
    // and at() gives 0 for any row.
    widths_.resize(std::max(0, bottom - top_));
    for (const BK_LINE& line : bk_lines(lines)) {
      // With a slope of 0.01, a clump centred at x = 500 has sunk by 5 rows, so its row 105 is
      // counted in row 100, together with the rest of its line.
      for (const CLUMP& clump : line.clumps) add(clump.box, clump.box.centre_x() * line.slope);
    }
  }

  int empty_rows_between(const BK_LINE& upper, const BK_LINE& lower) const {
    // One range starts at the upper line's top, the other ends at the lower line's bottom. Taking
    // the weaker peak keeps a dense line from making a sparse neighbour look empty.
    const int fullest =
        std::min(peak(upper.top_offset, lower.top_offset), peak(upper.bottom_offset, lower.bottom_offset));
    const auto middle = [](const BK_LINE& line) { return static_cast<int>(line.top_offset + line.bottom_offset) / 2; };
    int count = 0;
    // With a fullest row of 300, rows below 60 count as empty. The walk goes from the middle of
    // one line to the middle of the next, so it crosses the gap once. If both peaks are 0, no row
    // counts.
    for (int y = middle(upper); y < middle(lower); ++y) count += at(y) < dblmuldbl(fullest, orient_empty_row_share);
    return count;
  }

 private:
  bool holds(int y) const { return y >= top_ && y - top_ < std::ssize(widths_); }
  int at(int y) const { return holds(y) ? widths_[y - top_] : 0; }

  void add(const I2BOX& box, double drop) {
    for (int y = box.top; y < box.bottom; ++y) {
      if (const int row = static_cast<int>(y - drop); holds(row)) widths_[row - top_] += box.width();
    }
  }

  int peak(double from, double to) const {
    int most = 0;
    for (int y = static_cast<int>(from); y < static_cast<int>(to); ++y) most = std::max(most, at(y));
    return most;
  }

  int top_;
  std::vector<int> widths_;
};

const BK_LINE* first_sharing_columns(const BK_LINE& line, TEXT_LINE* (*step)(TEXT_LINE*)) {
  // Lines that share no columns with this one, such as those of a column beside it, are passed
  // over. The result is null at the end of the list.
  TEXT_LINE* other = step(line.line);
  while (other && bk_line(*other)->h_overlap(line) <= 0) other = step(other);
  return other ? bk_line(*other) : nullptr;
}

void measure_line_gaps(POLY_REGN& region, int page_height) {
  BK_REGN& info = *bk_regn(region);
  const RowProfile profile(region.textlines, page_height);
  // Needs the line spacing, so the lines must have been made before.
  HISTOGRAM gaps(0, static_cast<int>(std::ceil(info.line_spacing)));
  for (const BK_LINE& line : bk_lines(region.textlines)) {
    if (const BK_LINE* below = first_sharing_columns(line, next_in_list<TEXT_LINE>)) {
      // A line adds at most one gap. The last line of a column falls back on the one above, and a
      // line without neighbours in its columns adds nothing.
      gaps.add(profile.empty_rows_between(line, *below));
    } else if (const BK_LINE* above = first_sharing_columns(line, previous_in_list<TEXT_LINE>)) {
      gaps.add(profile.empty_rows_between(*above, line));
    }
  }
  // A region with 13 clumps needs one gap; one with 12 needs five, as a few stray marks easily
  // form two or three lines. Too few gaps give -1, which the scores test for.
  const int gaps_needed = info.line_clump_count > orient_few_clumps ? 1 : gaps_of_small_region;
  info.gap_measure = gaps.total_count() >= gaps_needed ? gaps.median() : unmeasured;
}

// A turned copy has no outlines to be ragged.
bool has_letter_shape(const CLUMP& clump) {
  if (clump.flag({CLUMP_FLAGS::row_repeat, CLUMP_FLAGS::column_repeat})) return false;
  if (!clump.outlines.empty() && clump.evaluate_perimeter_metric() >= orient_max_raggedness) return false;
  const auto [shorter, longer] = std::minmax({clump.box.width(), clump.box.height()});
  // A clump of 10 by 79 passes and one of 10 by 80 does not. A side of zero length fails too.
  return dblmuldbl(shorter, orient_max_elongation) > longer;
}

void measure_clump_aspect(POLY_REGN& region) {
  int widths = 0;
  int heights = 0;
  for (const BK_LINE& line : bk_lines(region.textlines)) {
    for (const CLUMP& clump : line.clumps | std::views::filter(has_letter_shape)) {
      widths += clump.box.width();
      heights += clump.box.height();
    }
  }
  BK_REGN& info = *bk_regn(region);
  info.orient_spread = info.spacing_spread;
  // The sums are divided, not the single ratios averaged, so large letters weigh more. Without any
  // letter the ratio is a neutral 1.
  info.aspect = heights > 0 ? static_cast<float>(widths) / static_cast<float>(heights) : 1;
}

double make_and_measure_lines(const PIXELS& image, POLY_BASE_ILIST& regions, ParseFlags flags) {
  // Lines come first, since both measurements read what line making leaves in the region's record.
  const double skew = make_textlines(regions, image.x_resolution(), flags);
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    measure_line_gaps(region, image.y_size());
    measure_clump_aspect(region);
  }
  return skew;
}

void restore_unturned_clumps(POLY_REGN& region) {
  BK_REGN& info = *bk_regn(region);
  // The results of the turned pass must be saved before the second pass writes its own into the
  // same fields.
  info.turned_line_spacing = info.line_spacing;
  info.turned_gap_measure = info.gap_measure;
  info.turned_orient_spread = info.orient_spread;
  info.turned_aspect = info.aspect;

  info.small_clumps.clear();
  info.big_clumps.clear();
  info.height_words.clear();
  forget_end_lines(region);
  region.textlines.clear();
  // Turned copies are recognized by their lack of outlines; noise set aside from the originals
  // stays.
  region.noise_clumps.erase_if([](const CLUMP& clump) { return clump.outlines.empty(); });
  region.clumps = std::move(region.clumps_bak);
}

// In all these scores, a positive number speaks for the page as it stands.

double wider_gap_score(double gap, double spacing, double other_gap, double other_spacing) {
  constexpr double decisive = 3;
  // Expects the wider gap first. With spacings of 30 a gap is clear from 7.2 rows: 10 against 2 is
  // clear on one side only, which gives 3, and the ratio raises that to 10 / 2 - 1 = 4.
  const bool only_clear_gap =
      gap >= dblmuldbl(orient_clear_gap, spacing) && other_gap < dblmuldbl(orient_clear_gap, other_spacing);
  const double score = only_clear_gap ? decisive : 1;
  // A gap of one row or none is no divisor: the ratio would be infinite or rest on a single row.
  return other_gap > 1 ? std::max(score, gap / other_gap - 1) : score;
}

double gap_score(const BK_REGN& info) {
  const double gap = info.gap_measure;
  const double turned = info.turned_gap_measure;
  if (gap < 0 || turned < 0) return (turned >= 0) - (gap >= 0);
  // Equal gaps favour the page as it stands.
  return gap >= turned ? wider_gap_score(gap, info.line_spacing, turned, info.turned_line_spacing)
                       : -wider_gap_score(turned, info.turned_line_spacing, gap, info.line_spacing);
}

int aspect_score(const BK_REGN& info) {
  const auto is_wider = [](double a, double b) { return static_cast<float>(a) > dblmuldbl(b, orient_aspect_ratio); };
  // Letters are higher than wide when upright. A ratio of 0.8 as the page stands and 1.25 when
  // turned gives +1, because 1.25 exceeds 0.8 * 1.25 = 1.
  const int score = is_wider(info.turned_aspect, info.aspect) - is_wider(info.aspect, info.turned_aspect);
  // When just one direction has a gap measure, the gaps cannot be compared, so the aspect counts
  // double.
  return (info.gap_measure >= 0) != (info.turned_gap_measure >= 0) ? 2 * score : score;
}

int regularity_score(const BK_REGN& info) {
  const auto is_worse = [](double a, double b) {
    return a > orient_irregular_spread && a > dblmuldbl(orient_spread_ratio, b);
  };
  // A spread of 10 when turned against 2 as the page stands passes both tests, 10 > 6 and 10 > 8,
  // and gives +2. Two moderate spreads give 0, however much they differ.
  return 2 * (is_worse(info.turned_orient_spread, info.orient_spread) -
              is_worse(info.orient_spread, info.turned_orient_spread));
}

// A region in which nothing could be read counts only if its geometry is beyond doubt.
int vote_weight(const BK_REGN& info, int score) {
  constexpr int full_weight = 20;
  constexpr int geometry_weight = 5;
  constexpr int clear_score = 4;
  // Half of the region reliable gives weight 10. A fraction below 0.05 is cut to 0 and leaves the
  // decision to the geometry.
  if (const int weight = static_cast<int>(info.reliable_fraction * full_weight)) return weight;
  // Beyond doubt means gaps measured both ways, regular spacing both ways, a score of at least 4
  // either way and more than 48 clumps.
  const bool beyond_doubt = std::min(info.gap_measure, info.turned_gap_measure) >= 0 &&
                            std::max(info.orient_spread, info.turned_orient_spread) <= orient_irregular_spread &&
                            std::abs(score) >= clear_score && info.line_clump_count > 4 * orient_few_clumps;
  return beyond_doubt ? geometry_weight : 0;
}

bool vote_page_orientation(POLY_BASE_ILIST& regions) {
  int large_region_votes = 0;
  std::int64_t clump_votes = 0;
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    const BK_REGN& info = *bk_regn(region);
    // The cast cuts towards zero, so a sum of 2.9 or -2.9 votes as 2 or -2.
    const int score = static_cast<int>(gap_score(info) + aspect_score(info) + regularity_score(info));
    region.orient_vote = info.non_junk ? vote_weight(info, score) * score : 0;
    if (info.line_clump_count > orient_few_clumps) large_region_votes += region.orient_vote;
    // Widened before multiplying, so that large regions cannot overflow an int.
    clump_votes += std::int64_t{region.orient_vote} * info.line_clump_count;
    if (orient_debug) {
      log_message(LogLevel::trace, "the region at %d,%d votes %d", region.box.left, region.box.top, region.orient_vote);
    }
  }
  // Regions with more than 12 clumps decide by themselves, regardless of size. If they cancel out
  // or there are none, the votes of the whole page count, weighted by clumps. A final zero leaves
  // the page as it stands.
  return large_region_votes != 0 ? large_region_votes < 0 : clump_votes < 0;
}

bool is_reliable_glyph(const CLUMP& clump) { return !clump.is_space() && has_reliable_choice(clump); }

void add_subline_misses(const BASEBOX& basebox, STAT_1D& misses) {
  const CLUMP& clump = *basebox.clump;
  // An edge 3 pixels off its line still fits, one 4 pixels off is a miss. Misses enter as 1 and
  // fits as 0, which makes the mean the fraction of misses. Edges whose class is not sure add no
  // sample.
  const auto judge = [&](int edge, int subline) { misses.add(std::abs(edge - subline) > orient_subline_tolerance); };
  if (basebox.upper_class_sure == UpperClass::x_line) judge(clump.box.top, clump.sublines.x_line);
  if (basebox.upper_class_sure == UpperClass::ascender) judge(clump.box.top, clump.sublines.cap_line);
  if (basebox.lower_class_sure == LowerClass::baseline) judge(clump.box.bottom, clump.sublines.baseline);
  if (basebox.lower_class_sure == LowerClass::descender) judge(clump.box.bottom, clump.sublines.descender_line);
}

double confidence_of(const CLASS_CH* choice) {
  constexpr double worst_distance = 124;
  // Distance 0 gives 1, 62 gives 0.5 and 124 gives 0. A missing or rejected choice counts as no
  // confidence.
  return choice && !choice->is_reject() ? 1 - choice->distance / worst_distance : 0;
}

double upside_down_confidence(CLASSAPI& classifier, CLUMP& clump, const POLY_REGN& region) {
  // The clump is classified within a temporary group, and the result is read from there rather
  // than from the clump's first choice.
  CLUMPGRP trial(&clump, nullptr, clump.box, 1, clump.perimeter());
  classifier.classify_group(trial, 0, &region, {.upside_down = true});
  return confidence_of(trial.choices.front());
}

}  // namespace

bool auto_orient(const PIXELS& image, POLY_BASE_ILIST& text_regions, float& skew, ParseFlags flags) {
  set_non_junk(text_regions, false);
  for (POLY_REGN& region : only<POLY_REGN>(text_regions)) make_turned_clump_copies(region, image.y_size());
  // The turned pass must come first: the regions then leave with their original clumps and the
  // lines of the page as it stands, even when the result is true.
  const double turned_skew = make_and_measure_lines(image, text_regions, flags);
  for (POLY_REGN& region : only<POLY_REGN>(text_regions)) restore_unturned_clumps(region);
  const double plain_skew = make_and_measure_lines(image, text_regions, flags);

  const bool landscape = vote_page_orientation(text_regions);
  skew = static_cast<float>(landscape ? turned_skew : plain_skew);
  return landscape;
}

float subline_mismatch_fraction(const POLY_BASE_ILIST& text_regions) {
  STAT_1D misses;
  for (const POLY_REGN& region : only<POLY_REGN>(text_regions)) {
    for (const BK_LINE& line : bk_lines(region.textlines)) {
      for (const BASEBOX& basebox : line.baseboxes) {
        if (is_reliable_glyph(*basebox.clump)) add_subline_misses(basebox, misses);
      }
    }
  }
  return static_cast<float>(misses.mean());
}

float reclassification_confidence_shift(CLASSAPI& classifier, POLY_BASE_ILIST& text_regions) {
  constexpr int min_samples = 20;
  constexpr double min_deviation = 0.001;
  STAT_1D losses;
  for (POLY_REGN& region : only<POLY_REGN>(text_regions)) {
    for (CLUMP& clump : region.clumps | std::views::filter(is_reliable_glyph)) {
      // Positive when the glyph reads better as it stands.
      losses.add(confidence_of(clump.first_choice()) - upside_down_confidence(classifier, clump, region));
    }
  }
  const double count = losses.count();
  // Zero is below the significance limit, so with fewer than 20 glyphs the caller goes by the
  // sublines.
  if (count < min_samples) return 0;
  // The factor turns the variance of the samples into an estimate for the population; at least 20
  // samples keep its divisor well above zero.
  const double deviation = std::sqrt(losses.variance() * count / (count - 1));
  // A mean loss of 0.1 over 25 glyphs with a deviation of 0.2 gives 0.1 * 5 / 0.2 = 2.5. Nearly
  // equal losses would divide by almost nothing, so they give 0.
  return deviation > min_deviation ? static_cast<float>(losses.mean() * std::sqrt(count) / deviation) : 0;
}

bool doubt_page_orientation(CLASSAPI& classifier, POLY_BASE_ILIST& text_regions) {
  const float shift = reclassification_confidence_shift(classifier, text_regions);
  // A shift of 2.5 settles that the page is upright and -2.5 that it is not. Between -2 and 2 the
  // readings tell too little, and more than a tenth of the edges off their lines raises the doubt.
  if (std::abs(shift) >= orient_significant_shift) return shift < 0;
  return subline_mismatch_fraction(text_regions) > orient_max_mismatches;
}

}  // namespace zelk
