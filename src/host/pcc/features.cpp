#include "host/pcc/features.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdlib>

#include "host/base/vectorised.h"

namespace zelk::pcc {

namespace {

constexpr int side = 32;      // of the square grid onto which every character is scaled
constexpr int ink_side = 30;  // the rest is margin, in which the outer edges show
constexpr int cell = 256;     // steps of position within one grid cell
constexpr int zones = 8;
constexpr int zone_side = side / zones;
constexpr int directions = 8;

// Ink from 0 to 128, inside a border of one blank cell.
using Grid = std::array<std::array<std::int16_t, side + 2>, side + 2>;

// Maps pixel corners to positions on the grid.
class Axis {
 public:
  // The shorter side is stretched part of the way: enough to show detail, yet a bar does not become a block.
  Axis(int length, int longer_length) {
    const double share = 0.25 + 0.75 * std::sqrt(static_cast<double>(length) / longer_length);
    const int extent = static_cast<int>(share * ink_side * cell);
    start_ = (side * cell - extent) / 2;
    step_ = (extent << 16) / length;
  }

  int operator()(int corner) const { return start_ + (corner * step_ >> 16); }

 private:
  int start_;
  int step_;
};

// Calls `visit(x, sign)` where a row turns to ink (1) and back to paper (-1).
template <class Visit>
void for_each_edge(const std::uint8_t* row, int width, Visit visit) {
  int sign = 1;
  for (int start = 0; start < width; start += 32) {
    const int count = std::min(width - start, 32);
    std::uint32_t bits = 0;
    for (int byte = 0; byte * 8 < count; ++byte) bits |= std::uint32_t{row[start / 8 + byte]} << (24 - 8 * byte);
    const std::uint32_t bits_before = bits >> 1 | (sign < 0 ? 0x80000000 : 0);
    for (std::uint32_t edges = (bits ^ bits_before) & ~std::uint32_t{0} << (32 - count); edges != 0; sign = -sign) {
      const int offset = std::countl_zero(edges);
      visit(start + offset, sign);
      edges ^= 0x80000000 >> offset;
    }
  }
  if (sign < 0) visit(width, sign);
}

// Each cell gets the exact share of it that is ink. Only the edges of runs are entered; sums along rows do the rest.
ZELK_VECTORISED Grid scale_to_grid(const GlyphBitmap& bitmap) {
  const int longer = std::max(bitmap.width, bitmap.height);
  const Axis across(bitmap.width, longer);
  const Axis down(bitmap.height, longer);
  int changes[side + 1][side] = {};  // by column
  for (int y = 0; y < bitmap.height; ++y) {
    const int top = down(y);
    const int bottom = down(y + 1);
    for_each_edge(bitmap.data + y * bitmap.bytes_per_line, bitmap.width, [&](int x, int sign) {
      const int column = across(x) / cell;
      const int inside = across(x) % cell;
      // Every row of the grid gets its share, mostly none: vector instructions do that sooner than a branch decides.
      for (int row = 0; row < side; ++row) {
        const int weight = sign * std::max(std::min(bottom, (row + 1) * cell) - std::max(top, row * cell), 0);
        changes[column][row] += weight * (cell - inside);
        changes[column + 1][row] += weight * inside;
      }
    });
  }
  for (int x = 1; x < side; ++x)
    for (int y = 0; y < side; ++y) changes[x][y] += changes[x - 1][y];
  Grid grid{};
  for (int y = 0; y < side; ++y)
    for (int x = 0; x < side; ++x) grid[y + 1][x + 1] = static_cast<std::int16_t>(changes[x][y] >> 9);
  return grid;
}

// A zone collects from a tent-shaped window twice its size, so that a small shift changes little.
constexpr int window_side = 2 * zone_side;
constexpr int window_margin = zone_side / 2;
constexpr std::int16_t window[window_side] = {1, 3, 5, 7, 7, 5, 3, 1};
constexpr int band_length = side + 2 * window_margin;

using EdgePlanes = std::int16_t[directions][band_length][side];

// Splits each cell's gradient between the two nearest of eight directions.
void split_gradients(const Grid& grid, EdgePlanes& planes) {
  for (auto& plane : planes)
    for (int i = 0; i < window_margin; ++i)
      for (int x = 0; x < side; ++x) plane[i][x] = plane[side + window_margin + i][x] = 0;
  using Value = std::int16_t;
  const auto positive = [](Value value) { return std::max<Value>(value, 0); };
  const auto diagonal = [&](Value a, Value b) { return static_cast<Value>(positive(std::min(a, b)) * 3 >> 1); };
  for (int y = 0; y < side; ++y) {
    const auto& above = grid[y];
    const auto& level = grid[y + 1];
    const auto& below = grid[y + 2];
    const int row = y + window_margin;
    for (int x = 0; x < side; ++x) {
      const Value east = above[x + 2] + 2 * level[x + 2] + below[x + 2] - above[x] - 2 * level[x] - below[x];
      const Value south = below[x] + 2 * below[x + 1] + below[x + 2] - above[x] - 2 * above[x + 1] - above[x + 2];
      const Value west = -east;
      const Value north = -south;
      planes[0][row][x] = positive(east - std::max(south, north));
      planes[1][row][x] = positive(west - std::max(south, north));
      planes[2][row][x] = positive(south - std::max(east, west));
      planes[3][row][x] = positive(north - std::max(east, west));
      planes[4][row][x] = diagonal(east, south);
      planes[5][row][x] = diagonal(east, north);
      planes[6][row][x] = diagonal(west, south);
      planes[7][row][x] = diagonal(west, north);
    }
  }
}

ZELK_VECTORISED void edge_features(const Grid& grid, std::uint8_t* __restrict features) {
  EdgePlanes planes;
  split_gradients(grid, planes);
  // All the sums down come before any across, so that both loops run over long rows.
  std::int16_t bands[directions * zones * band_length + zone_side] = {};
  std::int16_t* band = bands;
  for (const auto& plane : planes) {
    for (int zone_y = 0; zone_y < zones; ++zone_y, band += band_length) {
      for (int x = 0; x < side; ++x) {
        std::int16_t sum = 0;
        for (int i = 0; i < window_side; ++i) sum += window[i] * plane[zone_y * zone_side + i][x];
        band[x + window_margin] = sum;
      }
    }
  }
  constexpr int windows_per_band = band_length / zone_side;  // the last straddles two bands and is dropped
  std::uint8_t roots[directions * zones * windows_per_band];
  for (int zone = 0; zone < std::ssize(roots); ++zone) {
    int strength = 0;
    for (int i = 0; i < window_side; ++i) strength += window[i] * bands[zone * zone_side + i];
    // The root lets a faint hairline count beside a stem.
    roots[zone] =
        static_cast<std::uint8_t>(std::min(static_cast<int>(std::sqrt(static_cast<float>(strength))) >> 1, 255));
  }
  for (int row = 0; row < directions * zones; ++row)
    std::copy_n(roots + row * windows_per_band, zones, features + row * zones);
}

ZELK_VECTORISED void ink_features(const Grid& grid, std::uint8_t* __restrict features) {
  for (int y = 1; y <= side; y += 2)
    for (int x = 1; x <= side; x += 2)
      *features++ = static_cast<std::uint8_t>((grid[y][x] + grid[y][x + 1] + grid[y + 1][x] + grid[y + 1][x + 1]) / 4);
}

// Writes a measure as a row of ramps that fill up one after the other, which a network resolves better than one number.
struct Gauge {
  int ramps;
  double low;
  double high;

  void write(double value, std::uint8_t*& features) const {
    const double filled = (value - low) / (high - low) * ramps;
    for (int ramp = 0; ramp < ramps; ++ramp)
      *features++ = static_cast<std::uint8_t>(255 * std::clamp(filled - ramp, 0., 1.));
  }
};

constexpr Gauge aspect_gauge{12, 0, 1};
constexpr Gauge root_of_pixel_height_gauge{6, 1, 8};
constexpr Gauge line_known_gauge{1, 0, 1};
constexpr Gauge top_gauge{14, -0.4, 2.1};  // in x-heights, as are the next three
constexpr Gauge bottom_gauge{12, -0.7, 1.4};
constexpr Gauge height_gauge{6, 0, 2.4};
constexpr Gauge width_gauge{7, 0, 2.8};
constexpr Gauge top_in_cap_heights_gauge{6, 0.55, 1.3};

}  // namespace

PixelFeatures extract_pixel_features(const GlyphBitmap& bitmap) {
  const Grid grid = scale_to_grid(bitmap);
  PixelFeatures features;
  edge_features(grid, features.data());
  ink_features(grid, features.data() + edge_feature_count);
  return features;
}

GeometryFeatures extract_geometry_features(const GlyphBitmap& bitmap, const LinePosition& line) {
  const double width = bitmap.width;
  const double height = bitmap.height;
  GeometryFeatures features{};
  std::uint8_t* next = features.data();
  aspect_gauge.write(width / (width + height), next);
  root_of_pixel_height_gauge.write(std::sqrt(height), next);
  if (line.x_height <= 0) return features;
  const double top = line.baseline;
  line_known_gauge.write(1, next);
  top_gauge.write(top / line.x_height, next);
  bottom_gauge.write((top - height) / line.x_height, next);
  height_gauge.write(height / line.x_height, next);
  width_gauge.write(width / line.x_height, next);
  top_in_cap_heights_gauge.write(top / std::max(line.cap_height, line.x_height), next);
  return features;
}

Features extract_features(const GlyphBitmap& bitmap, const LinePosition& line) {
  Features features;
  const auto rest = std::ranges::copy(extract_pixel_features(bitmap), features.begin()).out;
  std::ranges::copy(extract_geometry_features(bitmap, line), rest);
  return features;
}

}  // namespace zelk::pcc
