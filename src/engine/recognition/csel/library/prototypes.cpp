#include "engine/recognition/csel/library/prototypes.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "host/base/vectorised.h"

namespace zelk::csel {
namespace {

constexpr int highest_level = 15;
constexpr int level_bits = 4;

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

inline std::int16_t ShapeBlock::level(std::size_t lane, int word, int part) const {
  return static_cast<std::int16_t>(words_[word][lane] >> part * level_bits & highest_level);
}

void ShapeBlock::set(std::size_t lane, const ShapeVector& vector) {
  for (int word = 0; word < std::ssize(words_); ++word)
    for (int part = 0; part < levels_per_word; ++part)
      words_[word][lane] |= vector.levels[word * levels_per_word + part] << part * level_bits;
  aspect_classes_[lane] = vector.aspect_class;
}

ShapeVector ShapeBlock::at(std::size_t lane) const {
  ShapeVector vector{.aspect_class = aspect_classes_[lane]};
  for (int word = 0; word < std::ssize(words_); ++word)
    for (int part = 0; part < levels_per_word; ++part)
      vector.levels[word * levels_per_word + part] = level(lane, word, part);
  return vector;
}

template <class Nearest>
ShapeBlock::Distances ShapeBlock::distances(const ShapeVector& segment, const ShapeBlock& highest,
                                            Nearest nearest) const {
  Distances sums;
  for (int lane = 0; lane < lanes; ++lane) {
    const std::int16_t aspect = segment.aspect_class;
    const auto difference =
        static_cast<std::int16_t>(nearest(aspect, aspect_classes_[lane], highest.aspect_classes_[lane]) - aspect);
    std::int16_t sum = static_cast<std::uint16_t>(difference * difference) / 4;
#pragma GCC unroll 40
    for (int feature = 0; feature < feature_count; ++feature) {
      const int word = feature / levels_per_word;
      const int part = feature % levels_per_word;
      const std::int16_t own = segment.levels[feature];
      const auto step =
          static_cast<std::int16_t>(nearest(own, level(lane, word, part), highest.level(lane, word, part)) - own);
      sum += step * step;
    }
    sums[lane] = sum;
  }
  return sums;
}

ZELK_VECTORISED ShapeBlock::Distances ShapeBlock::distances_to(const ShapeVector& segment) const {
  return distances(segment, *this, [](std::int16_t, std::int16_t value, std::int16_t) { return value; });
}

ZELK_VECTORISED ShapeBlock::Distances ShapeBlock::box_distances_to(const ShapeVector& segment,
                                                                   const ShapeBlock& highest) const {
  return distances(segment, highest, [](std::int16_t value, std::int16_t low, std::int16_t high) {
    return std::min(std::max(value, low), high);
  });
}

PrototypeSet::PrototypeSet(std::span<const PackedVector> vectors, std::span<const ThresholdTriple> thresholds)
    : thresholds_(thresholds.begin(), thresholds.begin() + std::ssize(vectors)) {
  static_assert(cluster_size <= ShapeBlock::lanes);
  clusters_.reserve(vectors.size() / cluster_size + 1);
  for (std::size_t first = 0; first < vectors.size(); first += cluster_size) {
    const std::size_t count = std::min(cluster_size, vectors.size() - first);
    add_cluster(vectors.subspan(first, count), thresholds.subspan(first, count));
  }
}

void PrototypeSet::add_cluster(std::span<const PackedVector> members, std::span<const ThresholdTriple> thresholds) {
  const std::size_t box = clusters_.size() % ShapeBlock::lanes;
  ShapeBlock& cluster = clusters_.emplace_back();
  ShapeVector lowest = unpack(members.front());
  ShapeVector highest = lowest;
  int lowest_offset = std::numeric_limits<int>::max();
  const auto widen = [](std::int16_t& low, std::int16_t& high, std::int16_t value) {
    low = std::min(low, value);
    high = std::max(high, value);
  };
  for (std::size_t member = 0; member < members.size(); ++member) {
    const ShapeVector vector = unpack(members[member]);
    cluster.set(member, vector);
    for (int feature = 0; feature < feature_count; ++feature)
      widen(lowest.levels[feature], highest.levels[feature], vector.levels[feature]);
    widen(lowest.aspect_class, highest.aspect_class, vector.aspect_class);

    const ThresholdTriple& limits = thresholds[member];
    lowest_offset = std::min(lowest_offset, rounded_bound(limits.bound) + limits.adjustment);
    worst_near_score_ = std::max<int>(worst_near_score_, limits.adjustment);
    close_limit_ = std::max<int>(close_limit_, limits.close_limit);
  }

  if (box == 0) boxes_.emplace_back();
  boxes_.back().lowest.set(box, lowest);
  boxes_.back().highest.set(box, highest);
  boxes_.back().lowest_offsets[box] = lowest_offset;
}

inline bool PrototypeSet::test_cluster(std::size_t cluster, const ShapeVector& segment, PrototypeTest& test) const {
  const ShapeBlock::Distances distances = clusters_[cluster].distances_to(segment);
  const std::size_t first = cluster * cluster_size;
  const std::size_t count = std::min(cluster_size, thresholds_.size() - first);
  for (std::size_t member = 0; member < count; ++member) {
    const ThresholdTriple& thresholds = thresholds_[first + member];
    const int margin = score_per_distance * distances[member] + rounded_bound(thresholds.bound);
    if (margin >= 0) continue;
    const int score = margin + thresholds.adjustment;
    if (score < 0) {
      test.certain = {clusters_[cluster].at(member), -(thresholds.bound + thresholds.adjustment), score};
      return true;
    }
    test.score = std::min(test.score, score);
    test.is_close |= score < thresholds.close_limit;
  }
  return false;
}

PrototypeTest PrototypeSet::cs_proto_test(const ShapeVector& segment, int horizon) const {
  PrototypeTest test;
  ShapeBlock::Distances box_distances{};
  for (std::size_t cluster = 0; cluster < clusters_.size(); ++cluster) {
    const ClusterBoxes& boxes = boxes_[cluster / ShapeBlock::lanes];
    const std::size_t box = cluster % ShapeBlock::lanes;
    if (box == 0) box_distances = boxes.lowest.box_distances_to(segment, boxes.highest);

    const int least_score = score_per_distance * box_distances[box] + boxes.lowest_offsets[box];
    const int to_beat = test.is_close ? test.score : std::max(test.score, close_limit_);
    if (least_score > std::min({horizon, worst_near_score_, to_beat})) continue;
    if (test_cluster(cluster, segment, test)) break;
  }
  return test;
}

}  // namespace zelk::csel
