/*
 * Bounds the cell width in stages that all work on the same two fields of the region's BK_REGN. A
 * first range comes from the typical height; confidently read letters replace it if there are
 * enough of them, or merely shift it if there are about half as many. Unless letters replaced it,
 * the range is last narrowed by the white gaps in the edge profiles, which are therefore rebuilt
 * before that.
 */
#include "engine/layout/words/pitch/char_widths.h"

#include "engine/layout/records/region_record.h"
#include "engine/layout/words/pitch/profile.h"
#include "engine/layout/words/pitch/tunables.h"
#include "engine/model/choice/choice.h"
#include "host/base/arithmetic.h"
#include "host/base/histogram.h"

namespace zelk {
namespace {

// In typical heights.
DOUBLE_THRESHOLD fpdetect_min_width{"fpdetect_min_width", 0.6, {0.1, 10}};
DOUBLE_THRESHOLD fpdetect_max_width{"fpdetect_max_width", 2.0, {0.1, 10}};

INT_THRESHOLD fpdetect_min_read_widths{"fpdetect_min_read_widths", 2};     // widths of read letters that are enough...
DOUBLE_THRESHOLD fpdetect_min_read_share{"fpdetect_min_read_share", 0.2};  // ...if they are this share of the clumps
DOUBLE_THRESHOLD fpdetect_cell_per_width{"fpdetect_cell_per_width", 1.67, {0.1, 10}};  // The widest cell of a letter.
INT_THRESHOLD fpdetect_min_gaps{"fpdetect_min_gaps", 8};                               // with fewer, chance decides

constexpr int widest_repeat = 10;  // In cells.
constexpr std::u16string_view odd_width_characters = u"IJLfijlrt!()?13'`\"[]{}<>/\\,-.:;~|+^¡=*#$&@%mMwW";

// An unread clump shows nothing, and neither does a character from the list above, whose box says
// little about its cell.
bool shows_letter_width(const CLUMP& clump) {
  const CLASS_CH* choice = clump.first_choice();
  return choice && choice->distance <= fpdetect_confident_distance &&
         !is_one_of(choice->get_ch(), odd_width_characters);
}

struct ClumpMeasures {
  HISTOGRAM letter_widths;
  HISTOGRAM repeat_spacings;
  int ordinary_clumps = 0;
};

ClumpMeasures measure_clumps(const POLY_REGN& region, int max_width) {
  ClumpMeasures measures{{0, 2 * max_width + 1}, {0, widest_repeat * max_width + 1}};
  for (const BK_LINE& line : bk_lines(region.textlines)) {
    for (const CLUMP& clump : line.clumps) {
      if (!clump.flag(CLUMP_FLAGS::row_repeat)) {
        // Unread clumps count too, as the caller weighs the read letters against this total.
        ++measures.ordinary_clumps;
        if (shows_letter_width(clump)) measures.letter_widths.add(clump.box.width());
      } else if (const CLUMP* next = clump.next(); next && next->flag(CLUMP_FLAGS::row_repeat)) {
        measures.repeat_spacings.add(next->box.left - clump.box.left);
      }
    }
  }
  return measures;
}

// Shifts the range to hold what a few letters suggest, without letting it grow.
void take_in_range(BK_REGN& record, double narrowest, double widest) {
  double& low = record.min_char_width;
  double& high = record.max_char_width;
  // The limit is the ratio of the two thresholds, 2.0 / 0.6 or about 3.3. With a range of 18 to 60
  // and a narrowest of 12, low becomes 12, 36 exceeds 24, and high drops to 40.
  const auto too_wide = [&] { return dblmuldbl(high, fpdetect_min_width) > dblmuldbl(low, fpdetect_max_width); };
  if (low > narrowest) {
    low = narrowest;
    if (too_wide()) high = low * fpdetect_max_width / fpdetect_min_width;
  }
  if (widest > high) {
    high = widest;
    if (too_wide()) low = high * fpdetect_min_width / fpdetect_max_width;
  }
}

// In fixed-pitch text the space between two words is about one cell wide.
void narrow_by_white_gaps(const POLY_REGN& region, BK_REGN& record) {
  double& low = record.min_char_width;
  double& high = record.max_char_width;
  const int shortest = static_cast<int>(dblmuldbl(1 - fpdetect_close_tolerance, low));
  const int longest = static_cast<int>(dblmuldbl(1 + fpdetect_tolerance, high) + 1.0);
  HISTOGRAM gaps(shortest, longest);
  for (const BK_LINE& line : bk_lines(region.textlines)) {
    const Profile edges = line.edge_profile;
    for (int gap = edges.find_negative(0); gap < edges.size();) {
      const int end = edges.find_non_negative(gap);
      gaps.add(end - gap);
      gap = edges.find_negative(end);
    }
  }
  if (gaps.empty()) return;

  const bool few = gaps.total_count() < fpdetect_min_gaps;
  const double upper_quartile = gaps.fractile(0.75f);
  // Few gaps change nothing unless their upper quartile clears the lower bound by a margin.
  if (few && low + dblmuldbl(fpdetect_tolerance, high) > upper_quartile) return;
  if (const float widest = dblmuldbl(1 + fpdetect_close_tolerance, upper_quartile); high > widest) {
    high = std::max(widest, dblmuldbl(1 + 2 * fpdetect_tolerance, low));
  }

  const double lower_quartile = gaps.fractile(0.25f);
  // Raising the lower bound takes more proof than lowering the upper one: enough gaps, and
  // quartiles that lie close together.
  if (few || upper_quartile - lower_quartile > dblmuldbl(fpdetect_tolerance, record.typical_height)) return;
  if (const float narrowest = dblmuldbl(1 - fpdetect_close_tolerance, lower_quartile); narrowest > low) {
    low = std::min(narrowest, dblmuldbl(1 - 2 * fpdetect_tolerance, high));
  }
}

}  // namespace

void estimate_char_width_range(POLY_REGN& region, int resolution) {
  BK_REGN& record = ensure_bk_regn(region);
  record.min_char_width = dblmuldbl(fpdetect_min_width, record.typical_height);
  record.max_char_width = dblmuldbl(fpdetect_max_width, record.typical_height);
  for (BK_LINE& line : bk_lines(region.textlines)) line.compute_clump_profiles(resolution);

  const ClumpMeasures measures = measure_clumps(region, static_cast<int>(record.max_char_width));
  record.repeat_pairs = measures.repeat_spacings.total_count();
  // Without pairs the spacing keeps its old value, so repeat_pairs tells whether it means
  // anything.
  if (record.repeat_pairs > 0) record.repeat_spacing = measures.repeat_spacings.median();

  const int letters = measures.letter_widths.total_count();
  const float enough = dblmuldbl(fpdetect_min_read_share, measures.ordinary_clumps);
  const float narrowest = dblmuldbl(1 - fpdetect_close_tolerance, measures.letter_widths.mean());
  const float widest = dblmuldbl(fpdetect_cell_per_width, measures.letter_widths.mean());
  // Of 40 ordinary clumps, 9 letters pass the share of 8 and settle the range alone; a mean of 20
  // puts its upper end at 33.4. With 5 to 8 letters the range is only shifted, and with none the
  // two means go unused.
  if (letters >= fpdetect_min_read_widths && letters > enough) {
    record.min_char_width = narrowest;
    record.max_char_width = widest;
    return;
  }
  if (2 * letters > enough) take_in_range(record, narrowest, widest);
  narrow_by_white_gaps(region, record);
}

}  // namespace zelk
