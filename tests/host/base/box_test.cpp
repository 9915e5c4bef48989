/*
 * Checks box arithmetic, quarter turns of boxes and points, and sets of flags, each on small
 * numbers.
 */
#include "host/base/box.h"

#include <gtest/gtest.h>

#include "host/base/flags.h"

namespace zelk {
namespace {

TEST(Box, GapsAreNegativeOverlaps) {
  const I2BOX a(0, 0, 10, 10), beside(10, 2, 20, 5), apart(13, 14, 20, 20);
  EXPECT_EQ(a.h_overlap(apart), -3);
  // The gaps are 3 across and 4 down, so the distance is 5.
  EXPECT_EQ(a.distance(apart), 5);
  EXPECT_EQ(a.distance(beside), 0);
  EXPECT_FALSE(a.overlaps(beside));
  // The intersection is empty, and an empty box adds nothing to a union.
  EXPECT_EQ((a & apart) | beside, beside);
  EXPECT_EQ((a & apart).area(), 0);
}

TEST(Box, TurnsWithItsCornersAndBack) {
  const I2BOX original(10, 20, 30, 70);
  I2BOX box = original;
  I2COORD least = box.min_corner(), greatest = box.max_corner();
  const I2COORD frame(100, 200);
  box.rotate_left(frame);
  least.rotate_left(frame);
  greatest.rotate_left(frame);
  EXPECT_EQ(box, I2BOX(20, 70, 70, 90));
  EXPECT_EQ(box, I2BOX(least, greatest));
  // The turned frame is 200 by 100, so turning back needs it transposed.
  box.rotate_right(frame.transposed());
  EXPECT_EQ(box, original);
}

TEST(Flags, EnumeratorsAreBitNumbers) {
  enum class Mark { first = 0, middle = 3, last = 15 };
  Flags<Mark, std::uint16_t> marks{Mark::first, Mark::last};
  EXPECT_EQ(marks.bits(), 0x8001);
  marks.copy({Mark::first, Mark::middle}, Mark::middle);
  // Only the bits in the mask change: bit 0 goes, bit 3 comes and bit 15 stays.
  EXPECT_EQ(marks.bits(), 0x8008);
  EXPECT_FALSE(marks.has_all({Mark::first, Mark::last}));
}

}  // namespace
}  // namespace zelk
