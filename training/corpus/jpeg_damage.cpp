/*
 * Puts a grey image through the lossy step of JPEG without making a file. Each block of 8 by 8
 * pixels is turned into cosine waves, these are rounded to multiples of a step, and the rounded
 * waves are turned back into pixels.
 */
#include "training/corpus/jpeg_damage.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace zelk::training {
namespace {

constexpr int block_side = 8;
using Block = std::array<std::array<float, block_side>, block_side>;

// The scale factors make the basis orthonormal, so its transpose is its inverse and serves for the
// way back.
Block cosine_basis(bool transposed) {
  Block basis;
  for (int wave = 0; wave < block_side; ++wave) {
    for (int at = 0; at < block_side; ++at) {
      (transposed ? basis[at][wave] : basis[wave][at]) =
          std::sqrt((wave == 0 ? 1.f : 2.f) / block_side) * std::cos(std::numbers::pi * wave * (at + 0.5) / block_side);
    }
  }
  return basis;
}

Block product(const Block& a, const Block& b) {
  Block result{};
  for (int row = 0; row < block_side; ++row)
    for (int k = 0; k < block_side; ++k)
      for (int column = 0; column < block_side; ++column) result[row][column] += a[row][k] * b[k][column];
  return result;
}

// The finer a wave, the more coarsely it is stored; this slope is close to the standard's table.
void quantise(Block& waves, float coarseness) {
  for (int down = 0; down < block_side; ++down) {
    for (int across = 0; across < block_side; ++across) {
      const int fineness = down + across;
      // With a coarseness of 1 the steps run from 11 for the flat wave through 36 at a fineness of
      // 5 to the cap of 105.
      const float step = coarseness * std::min(11 + fineness * fineness, 105);
      waves[down][across] = step * std::round(waves[down][across] / step);
    }
  }
}

}  // namespace

void add_jpeg_damage(GreyImage& image, int quality) {
  constexpr float white = 255;
  // Quality 25 gives 2, 50 gives 1 and 75 gives 0.5. At 100 the steps would be 0 and quantise
  // would divide by zero.
  const float coarseness = quality < 50 ? 50.f / quality : 2 - quality / 50.f;
  const Block basis = cosine_basis(false);
  const Block inverse = cosine_basis(true);
  // Strips narrower than a block at the right and bottom edges stay as they are.
  for (int top = 0; top + block_side <= image.height; top += block_side) {
    for (int left = 0; left + block_side <= image.width; left += block_side) {
      // Counted from white, blank paper is all zeros and comes through unchanged.
      Block ink;
      for (int y = 0; y < block_side; ++y)
        for (int x = 0; x < block_side; ++x) ink[y][x] = white - image.at(left + x, top + y);
      Block waves = product(product(basis, ink), inverse);
      quantise(waves, coarseness);
      ink = product(product(inverse, waves), basis);
      // The added half makes the cast round instead of truncate, and the clamp catches ringing
      // beyond black or white.
      for (int y = 0; y < block_side; ++y)
        for (int x = 0; x < block_side; ++x)
          image.at(left + x, top + y) = static_cast<std::uint8_t>(std::clamp(white + 0.5f - ink[y][x], 0.f, white));
    }
  }
}

}  // namespace zelk::training
