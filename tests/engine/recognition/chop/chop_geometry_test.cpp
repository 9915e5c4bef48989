/*
 * Checks the measurements by which a cut through an outline is judged: turning angles, seam
 * distances, flank tangents, distance factors, overlap and the score from a trained tree. The
 * fixture traces one notched shape and partners the floor of its upper notch with the roof of its
 * lower one, so the Neck tests read or alter the same two ends. The expected numbers follow from
 * that small picture and an x-height of 20.
 */
#include "engine/recognition/chop/vector/chop_geometry.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "engine/recognition/langpack/chop_valuer.h"
#include "host/base/bit_serial.h"
#include "tests/support/outlines.h"

namespace zelk::test {
namespace {

constexpr I2COORD upright{0, -1};
constexpr int x_height = 20;

// Two blocks that touch in a neck, with a cut through it.
class Neck : public testing::Test {
 protected:
  Neck() {
    upper.set_partner(&lower, 0);
    upper.set_tangents(x_height);
    lower.set_tangents(x_height);
  }

  // The position has to be a point of the traced outline. Otherwise the search ends past the last
  // point and the step stored with the chop point is no valid index.
  CHOP_DETAIL& point_at(I2COORD position, int dir) {
    const std::vector<I2COORD> points = outline->points();
    const int step = static_cast<int>(std::ranges::find(points, position) - points.begin());
    return *CHOP_DETAIL::save_minormax(position, dir, false, *outline, step, outline->chop_pts());
  }

  std::unique_ptr<POLY_STEP> outline =
      trace_shape({"####..####", "####..####", "####..####", "##########", "##########", "####..####", "####..####"});
  // Members are initialised in the order of declaration, so the outline has to stand above these
  // two, which search it.
  CHOP_DETAIL& upper = point_at({5, 3}, 1);
  CHOP_DETAIL& lower = point_at({5, 5}, -1);
};

TEST(ChopGeometry, AnglesAndSeamDistances) {
  EXPECT_EQ(angle_delta({1, 0}, {0, 1}), 1);
  EXPECT_EQ(angle_delta({1, 0}, {0, -1}), -1);
  EXPECT_EQ(angle_delta({1, 0}, {-1, 0}), 2);
  // Angles count in quarter turns, with a sign for the sense of rotation. A vector without length
  // has no direction and gives 0.
  EXPECT_EQ(angle_delta({1, 0}, {0, 0}), 0);

  EXPECT_EQ(chop_seam_distance({0, 4}, 1, x_height, upright), 16);
  EXPECT_EQ(chop_seam_distance({4, -4}, -1, x_height, upright), 67);  // 3.2 x 16 across, 16 along
  EXPECT_EQ(chop_seam_distance({5, 4}, 1, x_height, upright), invalid_seam);
  EXPECT_EQ(chop_seam_distance({0, 4}, -1, x_height, upright), invalid_seam);
}

TEST_F(Neck, TangentsFollowTheFlanksOfANotch) {
  EXPECT_EQ(upper.back_tangent, I2COORD(-3, 3));
  EXPECT_EQ(upper.forward_tangent, I2COORD(-3, -3));
  EXPECT_EQ(lower.back_tangent, I2COORD(4, -2));
  EXPECT_EQ(lower.forward_tangent, I2COORD(4, 2));
}

TEST_F(Neck, BothEndsAgreeAboutTheCut) {
  // The cut is 2 long, so the first term is 0.8. The product is 0.8 x 0.6 x 0.872 x 0.75 =
  // 0.31392, and 64 divided by that is cut down to 203.
  const double factor = (1 - 2.0 * 2 / x_height) * (1 - 0.4 * 1) * (1 - 0.2 * 0.64) * 0.75;
  EXPECT_NEAR(upper.distance_factor(x_height, nullptr), factor, 1e-5);
  EXPECT_NEAR(lower.distance_factor(x_height, nullptr), factor, 1e-5);
  EXPECT_EQ(upper.simple_value(x_height, upright), static_cast<int>(64 / factor));

  const int notches = ((4 * 5 + 3) * 3 + 2) * 3 + 2;
  EXPECT_EQ(upper.kcon, 32 * (16 * 4 + 80 * notches));
  upper.back_tangent = {-3, -3};  // now the cut leaves one sharp corner
  EXPECT_EQ(upper.compute_kcon(x_height, nullptr) % 16, 4);
  EXPECT_EQ(lower.compute_kcon(x_height, nullptr), upper.kcon);
}

TEST_F(Neck, InkThatOverhangsTheCutCounts) {
  upper.box = {0, 0, 8, 7};  // the left block's outline reaches 3 past the cut
  lower.box = {4, 0, 10, 7};
  EXPECT_EQ(upper.compute_overlap(&lower), 3);
  EXPECT_EQ(lower.compute_overlap(&upper), 1);
  CHOP_DETAIL* const seam[] = {&upper, &lower};
  EXPECT_EQ(CHOP_DETAIL::array_overlap(seam), 4);

  const auto other_outline = rectangle_outline({0, 0, 2, 2});
  // Once the ends lie on different outlines, the same boxes no longer count as overlap.
  lower.outline = other_outline.get();
  EXPECT_EQ(CHOP_DETAIL::array_overlap(seam), 0);
}

TEST_F(Neck, AStoredValuerScoresTheCut) {
  VCHOP_VALUE trained;
  trained.classes().setup(256);
  trained.classes().ch_to_index(u'm');
  trained.set_chop_tree().create(1, 2, std::array{2}, 0.01);
  trained.set_chop_tree().setup(0, std::array{TreeWord{0}, lp_leaf(-7), lp_leaf(-5000)});
  BIT_SERIAL stored;
  trained.serialize(stored);

  BIT_SERIAL truncated(std::span(stored.bytes()).first(stored.bytes().size() - 2));
  EXPECT_FALSE(chop_valuer.deserialize(truncated) || chop_valuer.is_trained());
  BIT_SERIAL whole(stored.bytes());
  ASSERT_TRUE(chop_valuer.deserialize(whole));
  upper.tree_value(CLASS_CH(CLASSIFIER_NAME::CSEL, 0, u'w'), x_height, upright);
  EXPECT_EQ(upper.lp, -5000);
  // The valuer is shared beyond this test, so the tree must not stay loaded for the tests that
  // follow.
  chop_valuer.clear();
}

}  // namespace
}  // namespace zelk::test
