/*
 * Redraws a font's outlines with small random changes, so that one face yields many. apply
 * emboldens, warps, widens and slants a glyph and finally maps its heights. random_variation makes
 * a fresh set of changes, and imitate_style then adds bold, slanted or narrow looks on top of it.
 */
#include "training/corpus/type_variation.h"

#include <cmath>
#include <numbers>

#include "training/corpus/rasteriser.h"

namespace zelk::training {

// Stretches each zone by itself and keeps the zones joined. With an x-height of 0.5, capitals of
// 0.7 and a factor of 0.9, a height of 0.5 becomes 0.45, 0.6 becomes 0.575 and 0.7 stays.
// Returning at cap height first also avoids a division by zero when both heights are equal.
float TypeVariation::height_of(float y, const FontMetrics& metrics) const {
  if (y < 0) return y * descender;
  if (y < metrics.x_height) return y * x_height;
  if (y >= metrics.cap_height) return y;
  const float x_line = metrics.x_height * x_height;
  return x_line + (y - metrics.x_height) * (metrics.cap_height - x_line) / (metrics.cap_height - metrics.x_height);
}

std::vector<Contour> TypeVariation::apply(const GlyphOutline& glyph, const FontMetrics& metrics, float pen) const {
  std::vector<Contour> contours = glyph.contours;
  for (Contour& contour : contours) {
    embolden(contour, weight);
    for (Point& point : contour) {
      // The wave depends on the place within the glyph, not on the pen, so a letter bends alike
      // wherever it stands in the line.
      const float x = point.x + warp.x * std::sin(warp_frequency.x * (point.x + 0.5f * point.y) + warp_phase.x);
      const float y = point.y + warp.y * std::sin(warp_frequency.y * (point.y + 0.5f * point.x) + warp_phase.y);
      point = {pen + x * width + slant * y, height_of(y, metrics)};
    }
  }
  return contours;
}

TypeVariation random_variation(Random& random, float strength) {
  constexpr float full_turn = 2 * std::numbers::pi_v<float>;
  TypeVariation result;
  // The exponential keeps the width positive and treats both directions alike: one deviation at
  // full strength gives 1.073 or 0.932.
  result.width = std::exp(random.normal(0.07f * strength));
  result.slant = random.normal(0.02f * strength);
  result.x_height = 1 + strength * random.uniform(-0.08f, 0.05f);
  result.descender = 1 + strength * random.uniform(-0.2f, 0.12f);
  // Braces evaluate their values from left to right, so the draws keep their order and a seed its
  // result. At strength 0 nothing is changed.
  result.weight = {strength * random.uniform(-0.006f, 0.007f), strength * random.uniform(-0.006f, 0.004f)};
  result.warp = {strength * random.uniform(0, 0.014f), strength * random.uniform(0, 0.012f)};
  result.warp_frequency = {random.uniform(4, 12), random.uniform(4, 12)};
  result.warp_phase = {random.uniform(0, full_turn), random.uniform(0, full_turn)};
  return result;
}

void imitate_style(TypeVariation& variation, const FontEntry& font, bool is_cyrillic, Random& random) {
  constexpr float stem = 0.08f;
  // Few bold faces have Cyrillic letters.
  if (font.is_body_face && random.chance(is_cyrillic ? 0.25f : 0.07f)) {
    // Applies to each side of a stem, which thus grows by twice as much.
    const float growth = random.uniform(0.01f, 0.025f);
    variation.weight.x += growth;
    variation.weight.y += growth;
  }
  if (font.is_body_face && random.chance(0.03f)) variation.slant += random.uniform(0.15f, 0.25f);
  const bool is_plain = font.genre == Genre::sans || font.genre == Genre::typewriter;
  if (random.chance(is_plain ? 0.15f : 0.03f)) {
    const float width = random.uniform(0.6f, 0.9f);
    variation.width *= width;
    // apply adds weight before it scales the width. At a width of 0.8 the full amount is 0.04 *
    // 0.25 = 0.01 a side, and (0.08 + 0.02) * 0.8 restores the stem of 0.08; the random factor
    // picks how much of that is given back.
    variation.weight.x += random.uniform() * stem / 2 * (1 / width - 1);  // most narrow faces keep their stems
  }
}

}  // namespace zelk::training
