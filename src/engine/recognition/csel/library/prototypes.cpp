/*
 * Finds how near a segment is to a set of stored prototypes while measuring as few of them as it
 * can. Packed vectors are unpacked into clusters of up to twelve, and each cluster gets a bounding
 * box with a handicap that keeps the box's score at or below its members' scores. A search
 * compares the segment with sixteen boxes at a time, opens the clusters that could still change
 * the result, and ends at the first certain match. Vectors and thresholds must share one order,
 * since a threshold is looked up by cluster and lane.
 */
#include "engine/recognition/csel/library/prototypes.h"

#include <algorithm>
#include <bit>
#include <limits>
#include <utility>

#include "engine/recognition/csel/library/shape_comparers.h"

namespace zelk::csel {
namespace {

// The features in the low and the high half of each packed byte. The order is that of the data files.
constexpr std::pair<int, int> feature_pairs[] = {{5, 30},  {13, 20}, {27, 26}, {1, 3},   {12, 7},  {23, 8},  {36, 21},
                                                 {14, 6},  {37, 22}, {25, 9},  {4, 34},  {0, 28},  {10, 24}, {35, 38},
                                                 {15, 32}, {2, 29},  {17, 19}, {11, 39}, {16, 33}, {18, 31}};

// Bounds count in whole distances.
constexpr int rounded_bound(int bound) { return (bound + score_per_distance / 2) & ~(score_per_distance - 1); }

// Rounds down.
constexpr int whole_distances(int score) { return (score & ~(score_per_distance - 1)) / score_per_distance; }

}  // namespace

ShapeVector cs_proto_setup(const cs_feature_struct& features) {
  // Features go up to 127, levels up to 15.
  ShapeVector vector;
  // Rounds to the nearest multiple of 8, halves going down: 4 gives level 0, 5 gives level 1, and
  // 127 would give 16 but for the cap.
  for (int feature = 0; feature < feature_count; ++feature)
    vector.levels[feature] = static_cast<std::int16_t>(std::min(highest_level, (features.zoning[feature] + 3) / 8));
  vector.aspect_class = static_cast<std::int16_t>(features.aspect_class);
  return vector;
}

ShapeVector unpack(const PackedVector& packed) {
  ShapeVector vector;
  vector.aspect_class = packed[0] / 2;
  // Byte 0 was the aspect class; the pairs end at byte 20, so the spare byte is ignored.
  for (int byte = 1; const auto& [low, high] : feature_pairs) {
    vector.levels[low] = packed[byte] & highest_level;
    vector.levels[high] = packed[byte++] >> 4;
  }
  return vector;
}

// Levels must lie within 0 to 15, as a larger one would spill out of its half byte. The spare byte
// stays zero.
PackedVector pack(const ShapeVector& vector) {
  PackedVector packed{static_cast<std::uint8_t>(2 * vector.aspect_class)};
  for (int byte = 1; const auto& [low, high] : feature_pairs)
    packed[byte++] = static_cast<std::uint8_t>(vector.levels[low] | vector.levels[high] << 4);
  return packed;
}

// A radius of 100 rounds to 128, two whole distances, so a distance of 1 gives -64 and a distance
// of 2 gives 0.
int cs_proto_margin(int radius, const ShapeVector& prototype, const ShapeVector& segment) {
  return score_per_distance * cs_proto_distance(prototype, segment) + rounded_bound(-radius);
}

// There must be at least as many thresholds as vectors; any beyond that are not kept.
PrototypeSet::PrototypeSet(std::span<const PackedVector> vectors, std::span<const ThresholdTriple> thresholds)
    : thresholds_(thresholds.begin(), thresholds.begin() + std::ssize(vectors)) {
  static_assert(cluster_size <= ShapeBlock::lanes);
  clusters_.reserve(vectors.size() / cluster_size + 1);
  // 25 vectors make clusters of 12, 12 and 1. Only the last may be short, or the index into the
  // thresholds would be wrong.
  for (std::size_t first = 0; first < vectors.size(); first += cluster_size) {
    const std::size_t count = std::min(cluster_size, vectors.size() - first);
    add_cluster(vectors.subspan(first, count), thresholds.subspan(first, count));
  }
}

void PrototypeSet::add_cluster(std::span<const PackedVector> members, std::span<const ThresholdTriple> thresholds) {
  // Taken before the cluster is added, so that it is the new cluster's own lane among the boxes.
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
    const ThresholdTriple& limits = thresholds[member];
    // With the negative bound as its handicap, a member's distance comes out below zero exactly
    // when the member is near.
    cluster.set(member, vector, whole_distances(rounded_bound(limits.bound)));
    for (int feature = 0; feature < feature_count; ++feature)
      widen(lowest.levels[feature], highest.levels[feature], vector.levels[feature]);
    widen(lowest.aspect_class, highest.aspect_class, vector.aspect_class);

    // The score a member would have at distance zero; the lowest of these serves the whole box.
    lowest_offset = std::min(lowest_offset, rounded_bound(limits.bound) + limits.adjustment);
    worst_near_score_ = std::max<int>(worst_near_score_, limits.adjustment);
    close_limit_ = std::max<int>(close_limit_, limits.close_limit);
  }

  if (box == 0) boxes_.emplace_back();
  boxes_.back().lowest.set(box, lowest);
  boxes_.back().highest.set(box, highest);
  // Must round down to stay a lower bound: -540 becomes -9, or -576, whereas -8 would claim -512,
  // more than the member's real score.
  boxes_.back().handicaps[box] = static_cast<std::int16_t>(whole_distances(lowest_offset));
}

// Until a close prototype is found, one that scores worse than the best can still set `is_close`,
// so the limit may not drop below the largest close limit. No near member scores above the worst
// near score. With a horizon of zero or more the result is never negative, so no cluster with a
// certain member is passed over.
inline int PrototypeSet::highest_useful_score(const PrototypeTest& test, int horizon) const {
  const int to_beat = test.is_close ? test.score : std::max(test.score, close_limit_);
  return std::min(std::min(horizon, worst_near_score_), to_beat);
}

template <class Comparer>
bool PrototypeSet::test_cluster(std::size_t cluster, const ShapeProbe& segment, PrototypeTest& test) const {
  const ShapeBlock& members = clusters_[cluster];
  const ShapeBlock::Comparison found = Comparer::compare(segment, members, 0);
  // Visits the set bits from the lowest up, clearing one each time.
  for (unsigned near = found.near_lanes; near != 0; near &= near - 1) {
    const int member = std::countr_zero(near);
    const ThresholdTriple& thresholds = thresholds_[cluster * cluster_size + member];
    // The distance already includes the bound. With bound -640 and adjustment 100, a distance of 8
    // comes as -2 and scores -28, which is certain; 9 comes as -1 and scores 36, which is merely
    // near.
    const int score = score_per_distance * found.distances[member] + thresholds.adjustment;
    if (score < 0) {
      test.certain = {members.at(member), -(thresholds.bound + thresholds.adjustment), score};
      return true;
    }
    test.score = std::min(test.score, score);
    test.is_close |= score < thresholds.close_limit;
  }
  return false;
}

template <class Comparer>
PrototypeTest PrototypeSet::test_with(const ShapeProbe& segment, int horizon) const {
  PrototypeTest test;
  for (std::size_t first = 0; const ShapeBoxes& boxes : boxes_) {
    // Turns an inclusive score into an exclusive distance: a useful score of 100 gives limit 2, so
    // distance 1 (64) passes and 2 (128) does not.
    const int limit = whole_distances(highest_useful_score(test, horizon)) + 1;
    const ShapeBlock::Comparison found = Comparer::compare(segment, boxes, limit);
    for (unsigned near = found.near_lanes; near != 0; near &= near - 1) {
      const int box = std::countr_zero(near);
      const int min_score = score_per_distance * found.distances[box];
      // Checked again, since clusters opened earlier in this same block may have lowered the
      // useful score.
      if (min_score <= highest_useful_score(test, horizon) && test_cluster<Comparer>(first + box, segment, test))
        return test;
    }
    first += ShapeBlock::lanes;
  }
  return test;
}

#if ZELK_X86_VECTORS
// The whole search is compiled for each set of instructions, since a call for each block costs as much as its work.
struct VectorTests {
  [[gnu::flatten]] ZELK_AVX2 static PrototypeTest with_avx2(const PrototypeSet& set, const ShapeProbe& segment,
                                                            int horizon) {
    return set.test_with<Avx2Comparer>(segment, horizon);
  }
  [[gnu::flatten]] ZELK_AVX512_VNNI static PrototypeTest with_avx512(const PrototypeSet& set, const ShapeProbe& segment,
                                                                     int horizon) {
    return set.test_with<Avx512Comparer>(segment, horizon);
  }
};
#endif

PrototypeTest PrototypeSet::cs_proto_test(const ShapeProbe& segment, int horizon) const {
#if ZELK_X86_VECTORS
  // Asked first, because processors with these instructions have AVX2 as well.
  if (has_avx512_vnni()) return VectorTests::with_avx512(*this, segment, horizon);
  if (has_avx2()) return VectorTests::with_avx2(*this, segment, horizon);
#endif
  return test_with<PortableComparer>(segment, horizon);
}

}  // namespace zelk::csel
