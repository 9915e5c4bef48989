#include "engine/recognition/csel/library/prototypes.h"

#include <algorithm>
#include <limits>
#include <utility>

namespace zelk::csel {
namespace {

constexpr int highest_level = 15;

// The features in the low and the high half of each packed byte.
constexpr std::pair<int, int> feature_pairs[] = {{5, 30},  {13, 20}, {27, 26}, {1, 3},   {12, 7},  {23, 8},  {36, 21},
                                                 {14, 6},  {37, 22}, {25, 9},  {4, 34},  {0, 28},  {10, 24}, {35, 38},
                                                 {15, 32}, {2, 29},  {17, 19}, {11, 39}, {16, 33}, {18, 31}};

// Bounds count in whole distances.
constexpr int rounded_bound(int bound) { return (bound + score_per_distance / 2) & ~(score_per_distance - 1); }

}  // namespace

ShapeVector cs_proto_setup(const cs_feature_struct& features) {
  ShapeVector vector;
  for (int feature = 0; feature < feature_count; ++feature)
    vector.levels[feature] = static_cast<std::int16_t>(std::min(highest_level, (features.zoning[feature] + 3) / 8));
  vector.aspect_class = static_cast<std::int16_t>(features.aspect_class);
  return vector;
}

ShapeVector unpack(const PackedVector& packed) {
  ShapeVector vector;
  vector.aspect_class = packed[0] / 2;
  for (int byte = 1; const auto& [low, high] : feature_pairs) {
    vector.levels[low] = packed[byte] & highest_level;
    vector.levels[high] = packed[byte++] >> 4;
  }
  return vector;
}

PackedVector pack(const ShapeVector& vector) {
  PackedVector packed{static_cast<std::uint8_t>(2 * vector.aspect_class)};
  for (int byte = 1; const auto& [low, high] : feature_pairs)
    packed[byte++] = static_cast<std::uint8_t>(vector.levels[low] | vector.levels[high] << 4);
  return packed;
}

int cs_proto_margin(int radius, const ShapeVector& prototype, const ShapeVector& segment) {
  return score_per_distance * cs_proto_distance(prototype, segment) + rounded_bound(-radius);
}

PrototypeSet::PrototypeSet(std::span<const PackedVector> vectors, std::span<const ThresholdTriple> thresholds) {
  prototypes_.reserve(vectors.size());
  for (std::size_t index = 0; index < vectors.size(); ++index) {
    prototypes_.push_back({unpack(vectors[index]), thresholds[index]});
    worst_near_score_ = std::max<int>(worst_near_score_, thresholds[index].adjustment);
    close_limit_ = std::max<int>(close_limit_, thresholds[index].close_limit);
  }
  while (clusters_.size() * cluster_size < prototypes_.size())
    clusters_.push_back(enclose(members_of(clusters_.size())));
}

std::span<const PrototypeSet::Prototype> PrototypeSet::members_of(std::size_t cluster) const {
  const std::size_t first = cluster * cluster_size;
  return std::span(prototypes_).subspan(first, std::min(cluster_size, prototypes_.size() - first));
}

PrototypeSet::Cluster PrototypeSet::enclose(std::span<const Prototype> members) {
  Cluster cluster{members.front().vector, members.front().vector, std::numeric_limits<int>::max()};
  const auto widen = [](std::int16_t& lowest, std::int16_t& highest, std::int16_t value) {
    lowest = std::min(lowest, value);
    highest = std::max(highest, value);
  };
  for (const auto& [vector, thresholds] : members) {
    for (int feature = 0; feature < feature_count; ++feature)
      widen(cluster.lowest.levels[feature], cluster.highest.levels[feature], vector.levels[feature]);
    widen(cluster.lowest.aspect_class, cluster.highest.aspect_class, vector.aspect_class);
    cluster.lowest_offset = std::min(cluster.lowest_offset, rounded_bound(thresholds.bound) + thresholds.adjustment);
  }
  return cluster;
}

inline int PrototypeSet::Cluster::least_score(const ShapeVector& segment) const {
  const auto within = [](std::int16_t value, std::int16_t low, std::int16_t high) {
    return std::min(std::max(value, low), high);
  };
  ShapeVector nearest;
#pragma GCC unroll 5
  for (int feature = 0; feature < feature_count; ++feature)
    nearest.levels[feature] = within(segment.levels[feature], lowest.levels[feature], highest.levels[feature]);
  nearest.aspect_class = within(segment.aspect_class, lowest.aspect_class, highest.aspect_class);
  return score_per_distance * cs_proto_distance(nearest, segment) + lowest_offset;
}

PrototypeTest PrototypeSet::cs_proto_test(const ShapeVector& segment, int horizon) const {
  PrototypeTest test;
  for (std::size_t index = 0; index < clusters_.size(); ++index) {
    const int to_beat = test.is_close ? test.score : std::max(test.score, close_limit_);
    if (clusters_[index].least_score(segment) > std::min({horizon, worst_near_score_, to_beat})) continue;

    for (const auto& [vector, thresholds] : members_of(index)) {
      const int margin = score_per_distance * cs_proto_distance(vector, segment) + rounded_bound(thresholds.bound);
      if (margin >= 0) continue;
      const int score = margin + thresholds.adjustment;
      if (score < 0) {
        test.certain = {&vector, -(thresholds.bound + thresholds.adjustment), score};
        return test;
      }
      test.score = std::min(test.score, score);
      test.is_close |= score < thresholds.close_limit;
    }
  }
  return test;
}

}  // namespace zelk::csel
