/*
 * Groups palette colours by where they drift to in L*u*v* space. A pass converts the entries in
 * use, derives a window radius from their weighted spread, and lets a copy of each climb towards
 * the mean of the entries around it. The entries themselves stay fixed during the climbs. Copies
 * that end within a radius of each other give their entries a common label, and the cluster then
 * averages the original RGB colours, not the places reached.
 */
#include "engine/colour/palette/mean_shift.h"

#include <algorithm>
#include <cmath>
#include <random>
#include <span>

namespace zelk {
namespace {

// A point of the CIE 1976 L*u*v* space, in which equal distances look about equally different.
struct Luv {
  float l = 0;
  float u = 0;
  float v = 0;

  Luv operator+(Luv other) const { return {l + other.l, u + other.u, v + other.v}; }
  Luv operator-(Luv other) const { return {l - other.l, u - other.u, v - other.v}; }
  Luv operator*(float factor) const { return {l * factor, u * factor, v * factor}; }
  float squared_length() const { return l * l + u * u + v * v; }
  Luv rounded() const { return {std::round(l), std::round(u), std::round(v)}; }
};

// A palette entry that has pixels.
struct LuvEntry {
  int index;
  float pixels;
  Luv position;
};

Luv rgb_to_luv(RGB8 colour) {
  // Black has a zero sum of x, y and z, and would divide zero by zero below.
  if (colour == RGB8{}) return {};
  const float red = colour.red, green = colour.green, blue = colour.blue;
  const float x = 0.412453f * red + 0.35758f * green + 0.180423f * blue;
  const float y = 0.212671f * red + 0.71516f * green + 0.072169f * blue;
  const float z = 0.019334f * red + 0.119193f * green + 0.950227f * blue;

  const float luminance = y / 255;
  // The cube root serves all but the darkest colours, where the straight line takes over. White
  // has a luminance of 1 and gets 116 - 16 = 100.
  const float lightness = luminance > 0.008856f ? static_cast<float>(116 * std::pow(double{luminance}, 0.3333333) - 16)
                                                : 903.3f * luminance;
  constexpr float white_u = 0.1978f;
  constexpr float white_v = 0.4683f;
  const float sum = x + 15 * y + 3 * z;
  const auto chroma = [&](float offset) { return std::clamp(13 * lightness * offset, -127.0f, 127.0f); };
  return Luv{lightness, chroma(4 * x / sum - white_u), chroma(9 * y / sum - white_v)}.rounded();
}

float standard_deviation(std::span<const LuvEntry> entries) {
  double pixels = 0, l = 0, u = 0, v = 0, squares = 0;
  for (const auto& [index, count, at] : entries) {
    pixels += count;
    l += double{count} * at.l;
    u += double{count} * at.u;
    v += double{count} * at.v;
    squares += double{count} * at.squared_length();
  }
  if (pixels == 0) return 0;
  // The mean of the squares less the square of the mean. One pixel each at lightness 0 and 10
  // gives 50 - 25 = 25, a deviation of 5. Rounding can push the variance of a single colour just
  // below zero, hence the floor before the root.
  const double variance = squares / pixels - (l * l + u * u + v * v) / (pixels * pixels);
  return static_cast<float>(std::sqrt(std::max(variance, 0.0)));
}

// The centre itself when the window is empty.
Luv window_mean(std::span<const LuvEntry> entries, Luv centre, float radius) {
  Luv sum;
  float pixels = 0;
  for (const LuvEntry& entry : entries) {
    // Inside the window only the pixel count weighs, not the distance; a point exactly on the
    // radius is outside.
    if ((entry.position - centre).squared_length() >= radius * radius) continue;
    sum = sum + entry.position * entry.pixels;
    pixels += entry.pixels;
  }
  return pixels > 0 ? sum * (1 / pixels) : centre;
}

// A climb can come to rest on a plateau or a saddle, so it is shaken once and must come to rest again.
Luv climb_to_mode(std::span<const LuvEntry> entries, Luv mode, float radius, std::minstd_rand& random) {
  constexpr int max_steps = 20;
  // This is compared with a squared length, so a step shorter than about 0.32 counts as rest.
  constexpr float at_rest_below = 0.1f;
  constexpr float per_random_unit = 0x1p-31f;
  constexpr float shake_in_radii = 1.7321f / 2;  // from end to end, along each axis
  // The random number is scaled to between -0.5 and 0.5, so an axis moves by at most 0.433 of the
  // radius, and the point by at most three quarters of it.
  const auto jitter = [&] { return (static_cast<float>(random()) * per_random_unit - 0.5f) * shake_in_radii * radius; };
  bool shaken = false;
  for (int step = 0; step < max_steps; ++step) {
    const Luv mean = window_mean(entries, mode, radius);
    if ((mean - mode).squared_length() >= at_rest_below) {
      mode = mean;
      continue;
    }
    if (shaken) break;
    mode = mean + Luv{jitter(), jitter(), jitter()};
    shaken = true;
    // The loop's increment makes this 1, which leaves 19 steps to settle after the shake. A climb
    // that never rests in its first 20 steps ends unshaken.
    step = 0;
  }
  return mode;
}

std::vector<LuvEntry> mean_shift_modes(const std::vector<LuvEntry>& entries, float radius) {
  std::vector<LuvEntry> modes = entries;
  // One colour alone has no spread. With a radius of 0 nothing moves, and the merge finds no
  // distance below 0 either.
  if (radius <= 0) return modes;
  constexpr int fixed_seed = 1105052799;
  // The generator is made anew for each call and shared by its climbs, so the order of the entries
  // is part of the result.
  std::minstd_rand random(fixed_seed);
  for (LuvEntry& mode : modes) mode.position = climb_to_mode(entries, mode.position, radius, random).rounded();
  return modes;
}

int merge_luv_modes(COLOR_CLUSTER& cluster, std::span<const LuvEntry> modes, float radius, int merge_limit) {
  IndexTable labels = identity_table();
  int merges = 0;
  for (auto first = modes.begin(); first != modes.end(); ++first) {
    for (auto second = first + 1; second != modes.end() && merges < merge_limit; ++second) {
      if ((first->position - second->position).squared_length() >= radius * radius) continue;
      ++merges;
      const std::uint8_t kept = labels[first->index];
      const std::uint8_t dropped = labels[second->index];
      // The whole group of the second entry changes label, not just that entry. If 1 and 5 share
      // label 1 and 2 then meets 5, both 1 and 5 take label 2, and all three become one.
      std::ranges::replace(labels, dropped, kept);
    }
  }
  return cluster.merge_labelled(labels, MeanRounding::down);
}

}  // namespace

int mean_shift_pass(COLOR_CLUSTER& cluster, int merge_limit, float window_factor) {
  std::vector<LuvEntry> entries;
  for (const int index : cluster.used_entries()) {
    entries.push_back({index, static_cast<float>(cluster.histogram[index]), rgb_to_luv(cluster.palette[index])});
  }
  // The spread is measured afresh on every call, so the window follows the palette that earlier
  // merges left.
  const float radius = standard_deviation(entries) * window_factor;
  return merge_luv_modes(cluster, mean_shift_modes(entries, radius), radius, merge_limit);
}

}  // namespace zelk
