/*
 * Checks the measures behind the classifier: zoning, aspect and slant features, the distance to
 * stored prototypes, the choice between answers, and small tests on shapes. Segments are drawn as
 * character art and enlarged, so that a shape can be tried at several sizes. The faster
 * calculations are compared with plain ones written out here, on random input from fixed seeds, so
 * that a failure can be repeated.
 */
#include <gtest/gtest.h>

#include "engine/recognition/csel/answer.h"
#include "engine/recognition/csel/features/slant_score.h"
#include "engine/recognition/csel/glyph_tests.h"
#include "engine/recognition/csel/library/prototypes.h"
#include "engine/recognition/csel/search/letter_alternates.h"
#include "host/base/x86_vectors.h"
#include "tests/support/outline_trees.h"
#include "training/corpus/random.h"
#include "training/csel/examples.h"

namespace zelk::csel {
namespace {

segment_struct segment_from(const test::Art& art, int scale = 1) {
  return pixels_to_segment(test::pixels_from_art(art, scale), {});
}

// Straight from the definition: each pixel is cut into 8 by 5 parts.
Zoning zoning_by_parts(const segment_struct& segment) {
  Zoning counts{};
  // With the pixels cut up like this, zone and band borders fall between parts and whole numbers
  // suffice. At a width of 5, a zone is 5 parts wide: the first pixel gives parts 0 to 4 to zone 0
  // and parts 5 to 7 to zone 1.
  for (int y = 0; y < band_count * segment.height; ++y)
    for (int x = 0; x < zone_count * segment.width; ++x)
      counts[feature_at(y / segment.height, x / segment.width)] += segment.is_ink(x / zone_count, y / band_count);
  return counts;
}

TEST(CselFeatures, ZonesShareBorderPixelsInProportion) {
  training::Random random(1);
  // The sizes include segments smaller than the grid, a width that 8 divides, and one just above
  // it.
  for (const auto& [width, height] : {std::pair{1, 1}, {5, 3}, {32, 17}, {33, 8}, {97, 41}}) {
    test::Art art(height, std::string(width, '.'));
    for (std::string& row : art)
      for (char& pixel : row) pixel = random.chance(0.5f) ? '#' : '.';
    const segment_struct segment = segment_from(art);
    EXPECT_EQ(cs_zoning_features(segment), zoning_by_parts(segment)) << width << " by " << height;
  }
}

TEST(CselFeatures, HaveTheSameLengthAtEverySize) {
  const NormalisationTables tables = training::normalisation_tables();
  // A full square has the same ink in each zone, and normalising must bring that to 40 whether the
  // side is 3 or 1200.
  for (const int side : {3, 20, 150, 1200}) {
    const auto [segment, features] = cs_segment_features(segment_from({"#"}, side), tables);
    for (const int feature : features.zoning) EXPECT_EQ(feature, 40) << side;
    EXPECT_EQ(features.aspect_class, 55);
    EXPECT_EQ(segment.slant_class, 5);
  }
  // A blank segment has no length to be scaled by, so its features must stay zero.
  EXPECT_EQ(cs_segment_features(blank_segment(9, 9), tables).features.zoning, Zoning{});
  EXPECT_EQ(cs_aspect_class(1, 100), 6);
  EXPECT_EQ(cs_aspect_class(100, 1), 127);
  // A stroke that leans to the right has to land well above the 5 of the upright square.
  EXPECT_GT(cs_segment_features(segment_from({"..#", ".#.", "#.."}, 8), tables).segment.slant_class, 10);
  EXPECT_EQ(cs_slant_score(0, ravlin('n')), -716);
}

TEST(CselPrototypes, SkippingClustersNeverChangesTheResult) {
  training::Random random(2);
  // Sets random levels, one per step. A step may hit the same level twice or repeat its value, so
  // the result differs in at most that many places.
  const auto near = [&](ShapeVector shape, int steps) {
    for (; steps > 0; --steps)
      shape.levels[random.below(feature_count)] = static_cast<std::int16_t>(random.between(3, 9));
    return shape;
  };
  ShapeVector walk = near({}, 400);
  std::vector<PackedVector> vectors;
  std::vector<ThresholdTriple> thresholds;
  for (int index = 0; index < 500; ++index) {
    // Each vector is one step from the one before, so neighbours are alike and form clusters that
    // can be skipped.
    vectors.push_back(pack(walk = near(walk, 1)));
    thresholds.push_back({static_cast<std::int16_t>(-64 * random.between(200, 230)), 64 * 200, 64 * 48});
  }
  const PrototypeSet set(vectors, thresholds);
  for (int trial = 0; trial < 300; ++trial) {
    // The probe lies 0 to 29 steps from a stored vector, which covers close hits as well as shapes
    // that match nothing.
    const ShapeVector shape = near(unpack(random.pick(vectors)), trial % 30);
    // The plain calculation: of the prototypes with a negative margin, the lowest sum of margin
    // and adjustment counts. If there is none, no_score stays and the set must return it too.
    int best = no_score;
    for (std::size_t index = 0; index < vectors.size(); ++index)
      if (const int margin = cs_proto_margin(-thresholds[index].bound, unpack(vectors[index]), shape); margin < 0)
        best = std::min(best, margin + thresholds[index].adjustment);
    // Repeats the comparison under three settings of the vector instructions, which must not
    // change the result.
    const ScopedValue choice(use_vector_instructions, trial % 3);
    const PrototypeTest test = set.cs_proto_test(ShapeProbe(shape));
    // A sum below zero is a certain match. It carries an answer instead of a score, so there is
    // nothing more to compare.
    ASSERT_EQ(test.certain.has_value(), best < 0);
    if (test.certain) continue;
    EXPECT_EQ(test.score, best);
    EXPECT_EQ(test.is_close, best < 64 * 48);
  }
}

TEST(CselAnswers, SmallTextTurnsAMarkIntoALetterOnlyWhereALetterFits) {
  const auto picked = [](int height, const SublineFit& fits = {}) {
    const cs_segment_struct segment{height, height, {height - 30, height - 20, height, height + 8}, {}, 0};
    // The mark has the better distance, 0 against 3, yet from a height of 17 the letter is put in
    // front. A fit test that accepts the mark alone keeps it first.
    cs_answer_struct answer = cs_answer_merge({{ravlin('.'), 0}}, {{ravlin('o'), 3}});
    cs_answer_pick_list(segment, answer, fits);
    return answer.first.front().code;
  };
  EXPECT_EQ(picked(16), '.');
  EXPECT_EQ(picked(17), 'o');
  EXPECT_EQ(picked(17, [](Ravlin code) { return code == '.'; }), '.');
}

TEST(CselGlyphTests, LookAtCornersAndFlags) {
  // The first shape has square corners on the left and round ones on the right; the second is
  // round on both sides and must fail.
  EXPECT_TRUE(cs_d_test(segment_from({"###..", "#..#.", "#...#", "#...#", "#...#", "#..#.", "###.."}, 3)));
  EXPECT_FALSE(cs_d_test(segment_from({".###.", "#...#", "#...#", "#...#", "#...#", "#...#", ".###."}, 3)));
  // The bare stroke passes, while a flag at its upper left makes the test fail.
  EXPECT_TRUE(cs_one_test(segment_from({"#", "#", "#", "#"}, 4)));
  EXPECT_FALSE(cs_one_test(segment_from({"##", ".#", ".#", ".#"}, 4)));
}

TEST(CselAlternates, OnlyASmallLStandsForOthersAndOnlyInGeneralText) {
  EXPECT_TRUE(cs_is_l_alt(ravlin('1'), ravlin('l'), Mode::general));
  EXPECT_FALSE(cs_is_l_alt(ravlin('l'), ravlin('1'), Mode::general));
  EXPECT_FALSE(cs_is_l_alt(ravlin('I'), ravlin('l'), Mode::numeric));
}

}  // namespace
}  // namespace zelk::csel
