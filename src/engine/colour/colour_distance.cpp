#include "engine/colour/colour_distance.h"

#include <algorithm>
#include <cstdlib>

namespace zelk {
namespace {

constexpr int hueless_below = 60;  // no hue shows in a colour this dark
constexpr int pale_above = 200;

int max_channel(RGB8 colour) { return std::max({colour.red, colour.green, colour.blue}); }
int min_channel(RGB8 colour) { return std::min({colour.red, colour.green, colour.blue}); }

struct ChannelDifferences {
  ChannelDifferences(RGB8 a, RGB8 b)
      : red(std::abs(a.red - b.red)),
        green(std::abs(a.green - b.green)),
        blue(std::abs(a.blue - b.blue)),
        mean_red((a.red + b.red) / 2) {}

  int weighted() const {
    return (512 + mean_red) * red * red / 256 + 4 * green * green + (767 - mean_red) * blue * blue / 256;
  }

  void triple_the_largest() {
    if (red > green && red > blue) {
      red *= 3;
    } else if (green > red && green > blue) {
      green *= 3;
    } else if (blue > red && blue > green) {
      blue *= 3;
    }
  }

  int red;
  int green;
  int blue;
  int mean_red;
};

// Each on a scale of 252, on which the six primary and secondary hues lie 42 apart.
struct HueSaturationLightness {
  explicit HueSaturationLightness(RGB8 colour) {
    constexpr int scale = 252;
    constexpr int sextant = scale / 6;
    constexpr int white_sum = 510;  // of the largest and the smallest channel
    constexpr int mid_grey_sum = 256;
    const int most = max_channel(colour);
    const int sum = most + min_channel(colour);
    const int range = colour_spread(colour);
    lightness = (sum * scale + white_sum / 2) / white_sum;
    if (range == 0) return;

    const int widest_range = sum <= mid_grey_sum ? sum : white_sum - sum;
    saturation = (range * scale + widest_range / 2) / widest_range;
    const auto lack = [&](int channel) { return ((most - channel) * sextant + range / 2) / range; };
    if (most == colour.red) {
      hue = lack(colour.blue) - lack(colour.green);
    } else if (most == colour.green) {
      hue = 2 * sextant + lack(colour.red) - lack(colour.blue);
    } else {
      hue = 4 * sextant + lack(colour.green) - lack(colour.red);
    }
    hue &= 0xFF;
    if (hue > scale) hue -= scale;
  }

  int hue = 0;
  int saturation = 0;
  int lightness = 0;
};

// The pale greens and pinks of forms and tinted boxes have channels as close together as those of yellowed paper.
bool is_pastel(RGB8 colour) {
  const auto [hue, saturation, lightness] = HueSaturationLightness(colour);
  const bool mint = hue >= 91 && hue <= 129 && saturation >= 71 && saturation <= 109 && colour.red + 9 < colour.green &&
                    colour.red + 9 < colour.blue;
  // Pink hues lie at the top of the scale, as does the lightness of a pale colour.
  const int from_pink = std::abs(hue - lightness);
  const bool reddish = colour.red - 5 >= colour.green && colour.green <= 234 && from_pink <= 29;
  return mint || from_pink < 11 || (reddish && lightness - 2 * from_pink > saturation);
}

// How the hues of two colours stand to each other.
enum class HueRelation { unknown, different, same };

// A colour in which two channels agree is a shade of the third channel's primary, or of its complement.
struct PrimaryShade {
  PrimaryShade(int first, int second, int odd) {
    constexpr int agreement = 19;
    constexpr int clear_hue = 40;
    const int from_first = std::abs(odd - first);
    const int from_second = std::abs(odd - second);
    fits = std::abs(first - second) <= agreement && std::abs(from_first - from_second) <= agreement;
    clear = fits && std::max(from_first, from_second) > clear_hue;
  }

  bool fits;
  bool clear;
};

std::array<PrimaryShade, 3> primary_shades(RGB8 colour) {
  const auto [red, green, blue] = colour;
  return {PrimaryShade(red, blue, green), PrimaryShade(red, green, blue), PrimaryShade(green, blue, red)};
}

HueRelation relate_primaries(RGB8 a, RGB8 b, HueRelation relation) {
  const std::array<PrimaryShade, 3> of_a = primary_shades(a);
  const std::array<PrimaryShade, 3> of_b = primary_shades(b);
  for (std::size_t primary = 0; primary < of_a.size(); ++primary) {
    if (of_a[primary].clear) relation = of_b[primary].clear ? HueRelation::same : HueRelation::different;
  }
  const bool b_is_primary = std::ranges::any_of(of_b, &PrimaryShade::clear);
  return relation == HueRelation::unknown && b_is_primary ? HueRelation::different : relation;
}

}  // namespace

int colour_spread(RGB8 colour) { return max_channel(colour) - min_channel(colour); }

int max_channel_difference(RGB8 a, RGB8 b) {
  const ChannelDifferences by(a, b);
  return std::max({by.red, by.green, by.blue});
}

int squared_euclidean_distance(RGB8 a, RGB8 b) {
  const ChannelDifferences by(a, b);
  return by.red * by.red + by.green * by.green + by.blue * by.blue;
}

int rgb_distance(RGB8 a, RGB8 b) { return ChannelDifferences(a, b).weighted(); }

int color_distance(RGB8 a, RGB8 b) {
  constexpr int grey_tolerance = 35;
  ChannelDifferences differences(a, b);
  if (is_gray_rgb(a, grey_tolerance) != is_gray_rgb(b, grey_tolerance)) differences.blue *= 3;
  return differences.weighted();
}

bool is_gray_rgb(RGB8 colour, int tolerance) {
  if (max_channel(colour) < hueless_below) return true;
  if (min_channel(colour) > pale_above && is_pastel(colour)) return false;
  if (colour_spread(colour) < tolerance) return true;

  // The outer channels may lie further apart when the middle one is close to both.
  const auto lies_between = [&](int middle, int partner, int other) {
    const int close = tolerance - 5;
    return std::abs(middle - partner) < close && std::abs(middle - other) < close;
  };
  const auto [red, green, blue] = colour;
  return (lies_between(red, green, blue) && std::abs((red + green) / 2 - blue) < tolerance) ||
         (lies_between(blue, red, green) && std::abs((blue + red) / 2 - green) < tolerance) ||
         (lies_between(green, red, blue) && std::abs((blue + green) / 2 - red) < tolerance);
}

int hue_weighted_color_distance(RGB8 a, RGB8 b) {
  constexpr int grey_tolerance = 25;
  constexpr int same_grey_within = 30;
  constexpr int flat_below = 20;
  constexpr int clear_difference = 25;

  const int level_a = std::max(max_channel(a), hueless_below);
  const int level_b = std::max(max_channel(b), hueless_below);
  const int lighter = std::max(level_a, level_b);
  const bool dark_greys = lighter <= pale_above && is_gray_rgb(a, grey_tolerance) && is_gray_rgb(b, grey_tolerance);
  if (lighter == hueless_below || (dark_greys && std::abs(level_a - level_b) <= same_grey_within)) return 0;

  const HueRelation relation = relate_primaries(a, b, dark_greys ? HueRelation::same : HueRelation::unknown);
  ChannelDifferences by(a, b);
  if (relation == HueRelation::same) return by.weighted() / 3;

  const bool both_coloured = colour_spread(a) >= flat_below && colour_spread(b) >= flat_below;
  const int clear_channels =
      (by.red >= clear_difference) + (by.green >= clear_difference) + (by.blue >= clear_difference);
  if (!both_coloured || (relation == HueRelation::unknown && clear_channels < 2)) by.triple_the_largest();
  return by.weighted();
}

}  // namespace zelk
