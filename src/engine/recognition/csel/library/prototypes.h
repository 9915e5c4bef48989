// Prototypes, and how near a segment is to them. Distances are sums of squared differences of 16-step levels; scores,
// radii and thresholds are in 64ths of that.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "engine/recognition/csel/library/shape_block.h"

namespace zelk::csel {

inline constexpr int score_per_distance = 64;
inline constexpr int no_score = 32767;

// In the files: twice the aspect class, twenty bytes of two levels each, and a spare byte.
using PackedVector = std::array<std::uint8_t, 22>;

ShapeVector cs_proto_setup(const cs_feature_struct& features);
ShapeVector unpack(const PackedVector& packed);
PackedVector pack(const ShapeVector& vector);

// The 16-bit differences and the 32-bit sum let compilers use their multiply-and-add vector instructions.
inline int level_distance(const ShapeVector& a, const ShapeVector& b) {
  int sum = 0;
#pragma GCC unroll 5
  for (int feature = 0; feature < feature_count; ++feature) {
    const auto difference = static_cast<std::int16_t>(a.levels[feature] - b.levels[feature]);
    sum += difference * difference;
  }
  return sum;
}

inline int cs_proto_distance(const ShapeVector& a, const ShapeVector& b) {
  const int aspect_difference = a.aspect_class - b.aspect_class;
  return aspect_difference * aspect_difference / 4 + level_distance(a, b);
}

// The distance less the radius, as a score: negative when the segment lies within the radius.
int cs_proto_margin(int radius, const ShapeVector& prototype, const ShapeVector& segment);

// As stored with each quick prototype.
struct ThresholdTriple {
  std::int16_t bound = 0;        // minus the radius within which the prototype is near
  std::int16_t adjustment = 0;   // from that radius in to the one within which it is certain
  std::int16_t close_limit = 0;  // a lower score is too good for two touching letters
};

// A prototype that settles the answer for everything within `radius` of it.
struct CertainMatch {
  ShapeVector prototype;
  int radius = 0;
  int distance = -1;
};

struct PrototypeTest {
  std::optional<CertainMatch> certain;
  int score = no_score;  // of the best near prototype
  bool is_close = false;
};

// The quick prototypes of one class or group.
class PrototypeSet {
 public:
  // Prototypes are passed over this many at a time, so similar ones should be stored next to each other.
  static constexpr std::size_t cluster_size = 12;

  PrototypeSet(std::span<const PackedVector> vectors, std::span<const ThresholdTriple> thresholds);

  // Stops at the first certain prototype. Scores beyond `horizon` are of no interest and may go unreported.
  PrototypeTest cs_proto_test(const ShapeProbe& segment, int horizon = no_score) const;

  int close_limit() const { return close_limit_; }

 private:
  void add_cluster(std::span<const PackedVector> members, std::span<const ThresholdTriple> thresholds);
  // No cluster whose members all score more than this can change the test.
  int highest_useful_score(const PrototypeTest& test, int horizon) const;
  template <class Comparer>
  PrototypeTest test_with(const ShapeProbe& segment, int horizon) const;
  // True when a member is certain.
  template <class Comparer>
  bool test_cluster(std::size_t cluster, const ShapeProbe& segment, PrototypeTest& test) const;

  friend struct VectorTests;

  std::vector<ShapeBlock> clusters_;
  std::vector<ShapeBoxes> boxes_;  // around as many clusters as there are lanes; no member scores less than its box
  std::vector<ThresholdTriple> thresholds_;
  int worst_near_score_ = 0;
  int close_limit_ = 0;
};

}  // namespace zelk::csel
