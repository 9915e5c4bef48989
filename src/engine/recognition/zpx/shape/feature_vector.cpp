// Traces a character's contours and counts their directions zone by zone.

#include "engine/recognition/zpx/shape/feature_vector.h"

#include <algorithm>
#include <cstdlib>

#include "engine/recognition/zpx/shape/scaler.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

constexpr int min_side = 3;
constexpr int too_many_contours = 25;
constexpr int zones_per_side = 3;
constexpr int direction_count = 8;
constexpr int max_feature = 255;
constexpr int longest_contour = 5;  // in twice the height; a longer one gives the same feature

// Visited pixels still count as ink, since they differ from white, but they are no longer black
// and so cannot start another contour.
constexpr std::uint8_t white = 0;
constexpr std::uint8_t black = 1;
constexpr std::uint8_t visited = 2;

struct Point {
  int x = 0;
  int y = 0;

  Point operator+(Point other) const { return {x + other.x, y + other.y}; }
  Point operator-(Point other) const { return {x - other.x, y - other.y}; }
  bool operator==(const Point&) const = default;
};

// Each heading is a right turn from the one before.
constexpr Point headings[] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}};
constexpr int east = 0;
constexpr int west = 2;

// The tracer only follows pixels that share a side, so those that meet at a corner get a third.
ZPX_BITMAP with_diagonals_bridged(ZPX_BITMAP image) {
  for (std::uint8_t& pixel : image.pixels) pixel = pixel != white;
  const int last = image.width - 1;
  const auto bridge = [&](int x, int y) {
    const std::uint8_t* row = image.row(y);
    std::uint8_t* below = image.row(y + 1);
    // Goes on only for ink above paper. If a side neighbour is paper above ink, the two inks meet
    // at a corner, and the paper below is filled: ink at (1, 0) and (2, 1) adds (1, 1).
    if (row[x] <= below[x]) return;
    if ((x > 0 && row[x - 1] < below[x - 1]) || (x < last && row[x + 1] < below[x + 1])) below[x] = black;
  };
  for (int y = 0; y + 1 < image.height; ++y) {
    for (int x = 1; x < last; ++x) bridge(x, y);
  }
  for (int y = 0; y + 1 < image.height; ++y) {
    bridge(0, y);
    bridge(last, y);
  }
  return image;
}

// Square tracing: left on ink, right on paper.
void trace_contour(ZPX_BITMAP& image, Point start, std::vector<Point>& points) {
  const int capacity = std::max(image.width, 4) * std::max(image.height, 4);
  points.clear();
  Point at = start;
  int heading = east;
  for (int budget = 4 * capacity; budget > 0 && std::ssize(points) < capacity; --budget) {
    std::uint8_t& pixel = image.row(at.y)[at.x];
    if (pixel != white) {
      // Stepping onto paper and back to the same pixel adds no second point, but a pixel can recur
      // later, as on a stroke one pixel wide.
      if (points.empty() || points.back() != at) points.push_back(at);
      pixel = visited;
    }
    heading = (heading + (pixel != white ? 3 : 1)) % 4;
    while (!image.contains(at.x + headings[heading].x, at.y + headings[heading].y)) heading = (heading + 1) % 4;
    at = at + headings[heading];
    // Arriving westwards does not end the trace, as sides of the start pixel may still be
    // unexplored. A lone pixel away from the border is first re-entered heading west; the trace
    // goes on round it and ends when it comes in heading east, with one point.
    if (at == start && (points.size() == 1 ? heading == east : heading != west)) break;
  }
}

// Which third of an axis a contour is in. It changes one step at a time, and only in the direction of travel.
class Zone {
 public:
  // A size of 20 starts the thirds at 0, 6 and 13.
  Zone(int size, int position) : starts_{0, size / 3, 2 * size / 3} {
    index_ = (position >= starts_[1]) + (position >= starts_[2]);
  }

  int index() const { return index_; }
  void follow(int position, bool forwards, bool backwards) {
    // The test of index_ keeps the read inside starts_. Downwards the leading 0 does that, since
    // positions are not negative.
    if (forwards && index_ < 2 && position >= starts_[index_ + 1]) ++index_;
    if (backwards && position < starts_[index_]) --index_;
  }

 private:
  int starts_[3];
  int index_;
};

// Each point starts one chord to the point two further on, and the last two chords wrap round to
// the beginning, so ten points give ten chords. It needs at least two points; the caller's speck
// limit ensures more than five.
void count_directions(const std::vector<Point>& points, const ZPX_BITMAP& image, ZPX_FEATURES& bins) {
  constexpr int directions[3][3] = {{3, 2, 1}, {4, -1, 0}, {5, 6, 7}};  // anticlockwise from east
  const auto side = [](int difference) { return 1 + (difference > 0) - (difference < 0); };
  Zone column(image.width, points[0].x);
  Zone row(image.height, points[0].y);
  const auto count = [&](Point chord) {
    // A chord of zero, where the trace turned back on itself, would pick the -1. Long chords can
    // arise at the end of a trace that was cut short by its budget.
    if (chord == Point{} || std::abs(chord.x) > 2 || std::abs(chord.y) > 2) return;
    const int zone = zones_per_side * row.index() + column.index();
    // y grows downwards, so the chord (1, -2) points north-east, direction 1. In the middle row
    // and right column, zone 5, it adds to bin 8 * 5 + 1 = 41.
    ++bins[direction_count * zone + directions[side(chord.y)][side(chord.x)]];
  };

  const std::size_t size = points.size();
  for (std::size_t k = 0; k + 2 < size; ++k) {
    const Point chord = points[k + 2] - points[k];
    count(chord);
    // The zones move after the chord is counted, so a chord that starts just past a boundary still
    // belongs to the zone before it.
    column.follow(points[k].x, chord.x > 0, chord.x < 0);
    row.follow(points[k].y, chord.y > 0, chord.y < 0);
  }
  const Point closing = points[0] - points[size - 2];
  count(closing);
  column.follow(points[size - 2].x, closing.x >= 2, closing.x <= 0);
  row.follow(points[size - 2].y, closing.y >= 2, closing.y <= 0);
  count(points[1] - points[size - 1]);
}

void normalise_directions(ZPX_FEATURES& features) {
  const std::span bins = std::span(features).first<zpx_direction_bin_count>();
  // The fullest bin becomes 255 and the others keep their proportion: with a maximum of 40, a
  // count of 10 gives 63. The 1 avoids a division by zero when no chord was counted.
  const float factor = max_feature / std::max<float>(std::ranges::max(bins), 1);
  for (std::uint8_t& bin : bins) bin = std::min(static_cast<int>(bin * factor), max_feature);
}

ZPX_BITMAP enlarged(const ZPX_BITMAP& bitmap) {
  // Rounding up brings the shorter side to 3 or 4: 1 by 9 becomes 3 by 27, and 2 by 9 becomes 4 by
  // 18.
  const int factor = ceil_div(min_side, std::min(bitmap.width, bitmap.height));
  ZPX_BITMAP large(factor * bitmap.width, factor * bitmap.height);
  zpx_scale_bitmap(bitmap, large);
  return large;
}

// Extremely flat or thin images are first set in white.
bool padded_direction_features(const ZPX_BITMAP& image, ZPX_FEATURES& features) {
  constexpr double thinnest_ratio = 0.0001;
  constexpr double flattest_ratio = 1000;
  constexpr double padded_ratio = 0.8;
  const float ratio = static_cast<float>(image.width) / static_cast<float>(image.height);
  if (ratio >= thinnest_ratio && ratio <= flattest_ratio) return zpx_contour_direction_features(image, features);
  ZPX_BITMAP padded = ratio > 1 ? ZPX_BITMAP(image.width, static_cast<int>(image.width / padded_ratio))
                                : ZPX_BITMAP(static_cast<int>(image.height * padded_ratio), image.height);
  zpx_bitmap_paste(image, padded, (padded.width - image.width) / 2, (padded.height - image.height) / 2);
  return zpx_contour_direction_features(padded, features);
}

}  // namespace

// The bins must come in as zeros, since the contours add to them. On false they may hold unscaled
// counts, so the caller has to discard them.
bool zpx_contour_direction_features(const ZPX_BITMAP& bitmap, ZPX_FEATURES& features) {
  const int speck_length = std::max((bitmap.width + bitmap.height) / 7, 5);
  ZPX_BITMAP image = with_diagonals_bridged(bitmap);
  std::vector<Point> points;
  points.reserve(8 * (image.width + image.height));
  int contours = 0;
  std::uint16_t total_length = 0;
  for (int y = 0; y < image.height; ++y) {
    const std::uint8_t* row = image.row(y);
    for (int x = 0; x < image.width; ++x) {
      // A contour starts at untraced ink with paper or the border on its left. That finds outer
      // contours and also holes, from the ink on their right.
      if (row[x] != black || (x > 0 && row[x - 1] != white)) continue;
      trace_contour(image, {x, y}, points);
      if (std::ssize(points) <= speck_length) continue;
      if (++contours == too_many_contours) return false;
      count_directions(points, image, features);
      total_length += points.size();
    }
  }
  if (contours == 0) return false;

  normalise_directions(features);
  // 80 points at a height of 20 make 80 / 40 = 2, which gives 2 * 51 = 102.
  const float relative_length = static_cast<float>(total_length) / static_cast<float>(2 * image.height);
  features[zpx_contour_length_feature] = relative_length >= longest_contour
                                             ? max_feature
                                             : round_to_int(relative_length * (max_feature / longest_contour));
  return true;
}

std::optional<ZPX_FEATURES> zpx_extract_features(const ZPX_BITMAP& bitmap) {
  if (bitmap.empty()) return std::nullopt;
  ZPX_FEATURES features{};
  const bool is_tiny = std::min(bitmap.width, bitmap.height) < min_side;
  const bool traced =
      is_tiny ? padded_direction_features(enlarged(bitmap), features) : padded_direction_features(bitmap, features);
  if (!traced) return std::nullopt;
  // The concavities are measured on the bitmap as given, without the enlargement or padding used
  // for tracing.
  zpx_concavity_features(bitmap, features);
  return features;
}

}  // namespace zelk
