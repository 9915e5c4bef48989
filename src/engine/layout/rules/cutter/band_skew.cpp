// Estimates the slope of each band from the long segments in and near it.

#include "engine/layout/rules/cutter/band_skew.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "engine/layout/rules/cutter/cutter_tunables.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

constexpr int band_size = 32;
constexpr float half_weight_distance = 5;  // In bands.

// When a segment, and when all of them, count as lying exactly along an axis.
constexpr int max_flat_rise = 2;
constexpr double segment_long_run_share = 0.6;
constexpr double segment_run_share = 0.7;
constexpr double total_long_run_share = 0.7;
constexpr double total_run_share = 0.85;

// Tries the lower end's level and the two after it, so ends at 40 and 42 try 40, 41 and 42. A
// segment of length 100 needs more than 60 steps in long runs and more than 70 in runs on a single
// level; otherwise it yields nothing.
FlatSteps steps_on_main_level(const LINE_SEGMENT& segment, int direction) {
  const int length = std::abs(segment.extent(direction));
  const int rise = std::abs(across(direction, segment.end - segment.start));
  if (length < FlatSteps::min_long_run || rise > max_flat_rise) return {};
  const int lowest = std::min(across(direction, segment.start), across(direction, segment.end));
  for (int level = lowest; level <= lowest + max_flat_rise; ++level) {
    const FlatSteps flat = count_flat_steps(segment, direction, level);
    if (flat.in_long_runs > segment_long_run_share * length && flat.in_runs > segment_run_share * length) return flat;
  }
  return {};
}

// A segment that yields no flat steps still adds its length to the total, so many short or sloping
// pieces bring the shares down. Without segments the answer is false, since 0 > 0 fails.
bool lines_axis_aligned(const SegmentLists& segments) {
  FlatSteps flat;
  int total = 0;
  for (const int direction : all_directions) {
    for (const LINE_SEGMENT& segment : segments[direction]) {
      total += std::abs(segment.extent(direction));
      flat += steps_on_main_level(segment, direction);
    }
  }
  return flat.in_long_runs > total_long_run_share * total && flat.in_runs > total_run_share * total;
}

struct SlopeEvidence {
  F4COORD summed_vectors;
  int long_segments = 0;
};

SlopeEvidence accumulate_band_slopes(const LINE_SEGMENT_LIST& segments, std::span<BandSkew::Band> bands,
                                     int first_band) {
  SlopeEvidence evidence;
  for (const LINE_SEGMENT& segment : segments) {
    const F4COORD vector = segment.fit_vector();
    // Short segments are summed too, because measure_bands falls back on this sum when there are
    // no long ones.
    evidence.summed_vectors += vector;
    // The axis comes from the segment's own vector, which keeps the slope between -1 and 1. Both
    // components change sign with the heading, so opposite segments agree in slope.
    const int axis = std::abs(vector.y) > std::abs(vector.x) ? SOUTH : EAST;
    const float length = std::abs(along(axis, vector));
    if (length <= static_cast<float>(linechop_long_segment)) continue;

    ++evidence.long_segments;
    const float slope = across(axis, vector) / along(axis, vector);
    // Counts up along the bands: for a segment in band 7 and a first band of 3 it starts at -4 and
    // reaches 0 at the segment's own band. The sign is lost in the square below.
    int bands_away = first_band - static_cast<int>(across(axis, segment.fit_middle()) + 0.25f) / band_size;
    for (BandSkew::Band& band : bands) {
      const float distance = static_cast<float>(bands_away++) / half_weight_distance;
      // A segment of length 200 weighs 200 in its own band, 100 five bands away and 40 ten bands
      // away.
      const float weight = length / (distance * distance + 1);
      band.weighted_slope += weight * slope;
      band.weight += weight;
    }
  }
  return evidence;
}

void measure_bands(const SegmentLists& segments, int direction, std::span<BandSkew::Band> bands, int first_band) {
  const SlopeEvidence forwards = accumulate_band_slopes(segments[direction], bands, first_band);
  const SlopeEvidence backwards = accumulate_band_slopes(segments[reversed(direction)], bands, first_band);
  if (forwards.long_segments + backwards.long_segments > 0) return;
  // Without long segments all bands share one slope. The backward sum is subtracted so that the
  // two add up instead of cancelling: (40, 1) and (-60, -2) give (100, 3), a slope of 0.03.
  const F4COORD sum = forwards.summed_vectors - backwards.summed_vectors;
  const float run = along(direction, sum);
  std::ranges::fill(bands, BandSkew::Band{run != 0 ? across(direction, sum) / run : 0, 1});
}

}  // namespace

FlatSteps count_flat_steps(const LINE_SEGMENT& segment, int direction, int level) {
  FlatSteps flat;
  int run = 0;
  const auto close_run = [&] {
    // A run of 10 steps counts in the first sum only, one of 40 in both, and one of 5 in neither.
    flat += {run >= FlatSteps::min_run ? run : 0, run >= FlatSteps::min_long_run ? run : 0};
    run = 0;
  };
  ChainPlace place = segment.head();
  for (int left = segment.step_count(); left > 0; --left) {
    const ChainPlace next = place.next(*segment.outline);
    if (across(direction, place.point) == level && progress(direction, next.point - place.point) > 0) {
      ++run;
    } else {
      close_run();
    }
    place = next;
  }
  // The last run may reach the end of the segment, where no other step closes it.
  close_run();
  return flat;
}

void BandSkew::resize(int page_width, int page_height) {
  // The extra band takes coordinates on the far edge: a height of 64 gives bands 0 to 2, and 64 /
  // 32 is 2. It also keeps the tables from being empty, which the clamping elsewhere relies on.
  tables_[EAST].resize(ceil_div(page_height, band_size) + 1);
  tables_[NORTH].resize(ceil_div(page_width, band_size) + 1);
}

void BandSkew::fill_band_tables(SegmentLists& segments, const I2BOX& box) {
  const bool unskewed = lines_axis_aligned(segments);
  for (const int direction : {EAST, NORTH}) {
    const std::span<Band> table = tables_[direction];
    const auto band_of = [&](I2COORD corner) {
      return std::clamp(across(direction, corner) / band_size, 0, static_cast<int>(table.size()) - 1);
    };
    const int first = band_of(box.min_corner());
    const std::span<Band> covered = table.subspan(first, band_of(box.max_corner()) - first + 1);
    // Bands outside the box keep their earlier values. For axis-aligned lines the cleared bands
    // stay at weight 0, which slope_at reads as no slope.
    std::ranges::fill(covered, Band{});
    if (!unskewed) measure_bands(segments, direction, covered, first);
  }
  // Turning changes the fits that the slopes are measured from, so it waits until both tables are
  // filled.
  for (const int direction : all_directions) align_segments_to_bands(direction, segments[direction]);
}

float BandSkew::slope_at(int direction, F4COORD point) const {
  const std::vector<Band>& table = tables_[is_vertical(direction)];
  const int index = static_cast<int>(across(direction, point)) / band_size;
  const Band& band = table[std::clamp(index, 0, static_cast<int>(table.size()) - 1)];
  return band.weight > 0 ? band.weighted_slope / band.weight : 0;
}

float BandSkew::offset_of(int direction, F4COORD point) const {
  // Slides the point along the local slope to position 0: for (200, 50) and a slope of 0.02 the
  // offset is 46. Pieces of one skewed line thus get nearly the same offset.
  return across(direction, point) - slope_at(direction, point) * along(direction, point);
}

void BandSkew::align_segments_to_bands(int direction, LINE_SEGMENT_LIST& segments) const {
  for (LINE_SEGMENT& segment : segments) {
    const F4COORD middle = segment.fit_middle();
    const F4COORD vector = segment.fit_vector();
    // Half of the missing rise goes to either end, so the middle stays in place. A run of 100 with
    // rise 1 in a band of slope 0.03 lacks 2: the start moves by -1 and the end by +1.
    const float missing_rise = slope_at(direction, middle) * along(direction, vector) - across(direction, vector);
    const auto turn = point_at<F4COORD>(direction, 0, missing_rise / 2);
    segment.fit_start -= turn;
    segment.fit_end += turn;
    segment.offset = offset_of(direction, middle);
  }
}

void BandSkew::update_line_offsets(int direction, CROSSING_LINE_LIST& lines) const {
  for (CROSSING_LINE& line : lines) line.offset = offset_of(direction, line.fit_middle());
}

}  // namespace zelk
