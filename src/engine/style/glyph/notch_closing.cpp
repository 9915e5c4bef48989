// Finds the narrow, steep-walled notches of an edge and draws a line across each.

#include "engine/style/glyph/notch_closing.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

namespace zelk::style {
namespace {

constexpr int steep_wall = 60;           // in degrees
constexpr int max_bridge_length = 3328;  // in 512ths of a pixel: six and a half

// A line between two points of a profile.
struct Bridge {
  int row = 0;
  int value = 0;
  int run = 0;
  int rise = 0;

  int length() const { return secant_of(angle_of(run, rise)) * run; }
};

// A notch is at least two pixels deep, and has no more than two vertices between its lips.
std::optional<VertexRange> steep_mouth(const Polyline& depth, int peak) {
  const int level = depth.height[peak] - 2;
  const auto from = sb_last_le(depth.height, 0, peak, level), to = sb_first_le(depth.height, peak, depth.last, level);
  if (!from || !to || *to - *from >= 4) return std::nullopt;
  if (depth.direction[*from] < steep_wall || depth.direction[*to - 1] > -steep_wall) return std::nullopt;
  return VertexRange{*from, *to};
}

// Across the rows that lie deep in the notch, or failing that from lip to lip.
std::optional<Bridge> bridge_over(const EdgeProfile& edge, int peak, int max_length) {
  const auto mouth = steep_mouth(edge.depth, peak);
  if (!mouth) return std::nullopt;
  const Polyline& depth = edge.depth;
  const int upper_lip = depth.position[mouth->from], lower_lip = depth.position[mouth->to];
  if ((lower_lip - upper_lip) * 512 > 3 * max_length / 2) return std::nullopt;

  const int deep =
      edge.envelope.height[peak] + 1 +
      std::max<int>({percent_part(depth.height[peak], 67), depth.height[mouth->from], depth.height[mouth->to]});
  if (const auto first = sb_first_ge(edge.values, upper_lip + 1, lower_lip - 1, deep)) {
    const int above = *first - 1, below = *sb_last_ge(edge.values, *first, lower_lip - 1, deep) + 1;
    const Bridge narrow{above, edge.values[above], below - above, edge.values[below] - edge.values[above]};
    if (narrow.length() <= max_length) return narrow;
  }
  const Bridge wide{upper_lip, edge.values[upper_lip], lower_lip - upper_lip,
                    edge.values[lower_lip] - edge.values[upper_lip]};
  return wide.length() <= max_length ? std::optional(wide) : std::nullopt;
}

// Between its ends, in steps of sixteenths of a pixel.
void draw_bridge(GlyphBitmap& glyph, GlyphSide side, const Bridge& bridge) {
  const auto draw = [&](int row, int value) {
    const int column = side == GlyphSide::left ? value : glyph.width - 1 - value;
    if (glyph.contains(row, column)) bits_set(glyph.row(row), column, 1);
  };
  if (std::abs(angle_of(bridge.run, bridge.rise)) >= 45) {
    const int start_row = bridge.rise > 0 ? bridge.row : bridge.row + bridge.run;
    const int start_value = bridge.value + std::min(bridge.rise, 0);
    for (int step = 1; step < std::abs(bridge.rise); ++step)
      draw(std::max(16 * start_row + step * (16 * bridge.run / bridge.rise), 0) / 16, start_value + step);
  } else {
    for (int step = 1; step < bridge.run; ++step)
      draw(bridge.row + step, std::max(16 * bridge.value + step * (16 * bridge.rise / bridge.run), 0) / 16);
  }
}

}  // namespace

bool profile_close_notch(MeasuredGlyph& glyph, GlyphSide side, NotchReach reach) {
  const EdgeProfile& edge = side == GlyphSide::left ? glyph.left : glyph.right;
  // About 15 percent of the longer side, in 512ths of a pixel.
  const int for_size = (9728 * std::max(edge.length, edge.span) - 9664) / 128;
  const int max_length = std::clamp(for_size, static_cast<int>(reach), max_bridge_length);
  bool drew = false;
  for (const int peak : poly_peaks(edge.depth)) {
    const auto bridge = bridge_over(edge, peak, max_length);
    if (!bridge) continue;
    draw_bridge(glyph.bitmap, side, *bridge);
    glyph.bitmap.flags.set(side == GlyphSide::left ? GlyphFlag::left_notch_closed : GlyphFlag::right_notch_closed);
    drew = true;
  }
  return drew;
}

}  // namespace zelk::style
