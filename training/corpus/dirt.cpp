/*
 * Makes outlines of random specks in place of a letter, measured in ems. `random_dirt` decides how
 * many pieces there are and whether solid shards may be among them, then gathers one closed
 * contour for each. Smears follow a wandering path, and shards are stretched and tilted polygons.
 * The result depends only on the draws from `random` and their order.
 */
#include "training/corpus/dirt.h"

#include <cmath>
#include <numbers>

namespace zelk::training {

namespace {

constexpr float full_turn = 2 * std::numbers::pi_v<float>;

// A crooked stroke of changing thickness, in ems.
Contour random_smear(Random& random) {
  Point at{random.uniform(0, 0.5f), random.uniform(-0.2f, 0.8f)};
  float heading = random.uniform(0, full_turn);
  const float thickness = random.log_uniform(0.012f, 0.09f);
  const float step = random.log_uniform(0.03f, 0.12f);
  Contour right_side;
  Contour left_side;
  for (int count = random.between(3, 9); count > 0; --count) {
    const float half = thickness * random.uniform(0.3f, 1.7f);
    const Point ahead{std::cos(heading), std::sin(heading)};
    // The offset is the heading turned by a right angle, so the stroke is widened across its
    // direction.
    right_side.push_back({at.x + half * ahead.y, at.y - half * ahead.x});
    left_side.push_back({at.x - half * ahead.y, at.y + half * ahead.x});
    at = {at.x + step * ahead.x, at.y + step * ahead.y};
    heading += random.normal(0.7f);
  }
  // The left side is added backwards, so the contour runs up one side and returns along the other.
  // In forward order it would cross itself.
  right_side.insert(right_side.end(), left_side.rbegin(), left_side.rend());
  return right_side;
}

// A solid patch with a few corners, often long and slanting.
Contour random_shard(Random& random) {
  const Point centre{random.uniform(0.1f, 0.6f), random.uniform(0, 0.65f)};
  const Point reach{random.uniform(0.15f, 0.45f), random.uniform(0.05f, 0.25f)};
  const float tilt = random.uniform(0, full_turn);
  const int corners = random.between(3, 7);
  Contour shard;
  for (int corner = 0; corner < corners; ++corner) {
    // Each corner stays within the first 0.6 of its own sector, so corners follow each other
    // around the centre. With four corners, a sector is 90 degrees and the shift at most 54.
    const float angle = full_turn * (corner + random.uniform(0, 0.6f)) / corners;
    const float radius = random.uniform(0.5f, 1.2f);
    const Point at{radius * reach.x * std::cos(angle), radius * reach.y * std::sin(angle)};
    // The tilt is applied after stretching, so the long axis can point anywhere.
    shard.push_back({centre.x + at.x * std::cos(tilt) - at.y * std::sin(tilt),
                     centre.y + at.x * std::sin(tilt) + at.y * std::cos(tilt)});
  }
  return shard;
}

}  // namespace

GlyphOutline random_dirt(Random& random) {
  // Half of the outlines are smears only. In the others three pieces in four are shards, and the
  // limit on pieces is lower.
  const float shard_share = random.chance(0.5f) ? 0.75f : 0;
  GlyphOutline dirt{.contours = {}, .advance = 0.75f};
  for (int count = random.between(1, shard_share > 0 ? 4 : 6); count > 0; --count)
    dirt.contours.push_back(random.chance(shard_share) ? random_shard(random) : random_smear(random));
  return dirt;
}

}  // namespace zelk::training
