/*
 * Checks a matcher that learns letter shapes from a document and reads later glyphs by comparing
 * bitmaps. The first tests work on small bitmaps: mismatch costs, alignment, equal scores on both
 * code paths, and stem measures. The Amm fixture renders text, teaches its glyphs through
 * amm_adapt_to_pixels and reads others through amm_classify_pixels. What is learnt collects in
 * amm_memory, which the tests share, so SetUp forgets and TearDown ends the document.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "engine/recognition/classify/amm/callbacks.h"
#include "engine/recognition/classify/amm/joined_i.h"
#include "engine/recognition/classify/amm/maintenance.h"
#include "engine/recognition/classify/amm/memory.h"
#include "engine/recognition/classify/amm/search.h"
#include "host/base/data_file.h"
#include "host/base/x86_vectors.h"
#include "host/services/settings.h"
#include "tests/engine/recognition/chop/printed_line.h"
#include "training/corpus/random.h"

namespace zelk::test {
namespace {

// The bitmaps are 10 rows high with the reference pixel in row 4, so tests choose just its column.
MM_DATA bitmap_of(int width, const std::vector<I2BOX>& ink, int cx) {
  return MM_DATA::create(pixels_from_boxes(width, 10, ink), cx, 4);
}

TEST(AmmBitmap, SolidMismatchesCostMoreThanScatteredOnes) {
  const MM_DATA blank = bitmap_of(32, {}, 15);
  // The cost grows faster than the area: one pixel costs 1, but a block of 3 by 3 costs 27. It
  // also depends on the position, as a block of 2 by 2 costs 8 at column 1 and 4 at column 7.
  const std::pair<I2BOX, int> cases[] = {{{1, 1, 2, 2}, 1},  {{1, 1, 2, 3}, 2},    {{1, 1, 3, 3}, 8},
                                         {{1, 1, 4, 4}, 27}, {{8, 1, 16, 3}, 271}, {{7, 1, 9, 3}, 4}};
  for (const auto& [box, cost] : cases) {
    const MM_DATA inked = bitmap_of(32, {box}, 15);
    MM_PATTERN pattern;
    pattern.black.add_black(0, inked);
    pattern.white.add_white(0, blank);
    EXPECT_EQ(blank.match_all(0, inked), cost);
    EXPECT_EQ(pattern.white.match_white(0, inked), cost);
    // The last argument is a budget, and the result is what remains of it. The exact cost leaves
    // 0, and one less turns the result negative.
    EXPECT_EQ(pattern.black.quick_match_black(0, blank, cost), 0);
    EXPECT_LT(pattern.black.quick_match_black(0, blank, cost - 1), 0);
  }
}

TEST(AmmBitmap, AlignsByReferencePixelAndShiftWhateverTheWidths) {
  const MM_DATA narrow = bitmap_of(20, {{3, 2, 12, 5}}, 8);
  // Seen from the reference pixels, both blocks cover columns -5 to 3, but this one lies two rows
  // lower. A shift of 2 brings them together and leaves just the stray pixel at column 69 as a
  // mismatch.
  const MM_DATA wide = bitmap_of(70, {{25, 4, 34, 7}, {69, 0, 70, 1}}, 30);
  EXPECT_EQ(narrow.match_all(2, wide), 1);
  EXPECT_EQ(wide.match_all(-2, narrow), 1);

  MM_PATTERN both;
  for (const auto& [shift, sample] : {std::pair(0, &narrow), {2, &wide}}) {
    both.black.add_black(shift, *sample);
    both.white.add_white(shift, *sample);
  }
  // The 9 by 3 block is black in both samples, which makes 27. The stray pixel is black in one
  // sample and white in the other, so the pattern demands neither and the wide sample fits at no
  // cost.
  EXPECT_EQ(both.black.count_all(), 27);
  EXPECT_EQ(both.black.match_black(2, wide) + both.white.match_white(2, wide), 0);
}

TEST(AmmBitmap, ScoresTheSameWithAndWithoutVectorInstructions) {
  training::Random random(1);
  const auto random_bitmap = [&] {
    const int width = 1 + random.below(70);
    const int height = 1 + random.below(30);
    std::vector<I2BOX> ink;
    for (int count = 0; count < 4; ++count) {
      const int left = random.below(width);
      const int top = random.below(height);
      // The right and bottom edges lie at least one past the left and top and stay within the
      // bitmap, so no box is empty.
      ink.emplace_back(left, top, left + 1 + random.below(width - left), top + 1 + random.below(height - top));
    }
    return MM_DATA::create(pixels_from_boxes(width, height, ink), width / 2, height / 2);
  };
  for (int trial = 0; trial < 300; ++trial) {
    const MM_DATA a = random_bitmap();
    const MM_DATA b = random_bitmap();
    // The shift runs from -10 to 10 and starts again after 21 trials. Both code paths get the same
    // shift and the same two bitmaps.
    const auto scores = [&, shift = trial % 21 - 10](bool vectors) {
      const ScopedValue choice(use_vector_instructions, vectors);
      return std::vector{a.match_all(shift, b), a.match_black(shift, b), a.match_white(shift, b)};
    };
    ASSERT_EQ(scores(true), scores(false)) << trial;
  }
}

TEST(AmmBitmap, MeasuresAStemAndItsSymmetry) {
  // The stem takes up columns 3 to 5, which is 1.5 to either side of its middle, and the last two
  // rows are a foot of the full 9 columns.
  const PIXELS stem = pixels_from_boxes(9, 16, {{3, 0, 6, 16}, {0, 14, 9, 16}});
  const StemOccupancy occupancy = MM_SAMP::create(stem, 0).il_occupancy();
  EXPECT_FLOAT_EQ(occupancy.left, 1.5);
  EXPECT_FLOAT_EQ(occupancy.right, 1.5);
  EXPECT_FLOAT_EQ(occupancy.middle, 3);
  EXPECT_EQ(occupancy.foot, 9);
  EXPECT_GT(MM_SAMP::create(stem, 0).vertical_symmetry(), 0.1);
  // A plain bar looks the same upside down and measures 0, while the foot above makes the two
  // halves differ.
  EXPECT_EQ(MM_SAMP::create(pixels_from_boxes(3, 15, {{0, 0, 3, 15}}), 0).vertical_symmetry(), 0);
}

class Amm : public testing::Test {
 protected:
  static constexpr std::u16string_view letters = u"abcdefghkmnoprstuvwxyz";

  void SetUp() override { amm_init({.forget = true}); }
  void TearDown() override { amm_end_recog(); }

  // The same text and seed give the same damage again. The clumps are paired with letters by
  // position, so the count has to agree first; one touching or broken letter would shift all the
  // names behind it.
  template <class Use>
  static void for_each_glyph(std::u16string_view text, std::uint64_t seed, Use use) {
    PrintedLine line(
        render_line(text, {.font = book_face, .tracking = 0.213f, .degradation = ordinary_scan, .seed = seed}));
    ASSERT_EQ(line.ink().size(), text.size());
    for (int i = 0; const char16_t letter : text) {
      PIXELS image;
      line.group(i).render(image);
      use(Glyph{image, line.group(i++)}, letter);
    }
  }

  // With label 0 a glyph is taught under its own name. Any other label teaches a wrong name on
  // purpose, as when an s is passed off as a z.
  static void teach(std::u16string_view text, std::uint64_t seed, char16_t label = 0) {
    const auto learn = [&](const Glyph& glyph, char16_t letter) {
      amm_adapt_to_pixels(glyph, CLASS_CH(label ? label : letter, CLASSIFIER_NAME::RCOMB, 0));
    };
    for_each_glyph(text, seed, learn);
  }

  static void teach_letters() {
    for (const int seed : {1, 2, 3}) teach(letters, seed);
  }

  static std::u16string read(std::u16string_view text) {
    std::u16string reading;
    // Seed 99 is not among the seeds used for teaching, so the glyphs carry damage that the
    // matcher has not seen. A glyph without an answer becomes a question mark.
    for_each_glyph(text, 99, [&](const Glyph& glyph, char16_t) {
      CLASS_CH_LIST answers;
      amm_classify_pixels(glyph, answers);
      reading += answers.empty() ? u'?' : answers.front()->get_ch();
    });
    return reading;
  }
};

TEST_F(Amm, ReadsWhatItWasTaughtUntilTheDocumentEnds) {
  teach_letters();
  EXPECT_EQ(read(u"eccentrszebraQ"), u"eccentrszebra?");
  // Starting again without forget keeps what was learnt; ending the recognition is what clears it.
  amm_init({.dpi = 300});
  EXPECT_EQ(read(u"e"), u"e");
  amm_end_recog();
  amm_init({});
  EXPECT_EQ(read(u"e"), u"?");
}

TEST_F(Amm, RatesTheChoicesOfOtherClassifiers) {
  teach_letters();
  for_each_glyph(u"e", 7, [](const Glyph& glyph, char16_t) {
    CLASS_CH& right = *glyph.group.choices.emplace_back(CLASSIFIER_NAME::CSEL, 3, u'e');
    CLASS_CH& wrong = *glyph.group.choices.emplace_back(CLASSIFIER_NAME::CSEL, 3, u'x');
    CLASS_CH_LIST answers;
    amm_classify_pixels(glyph, answers);
    EXPECT_LT(right.amm_rating, 6);
    // Ordinary classification rates the likely choice and leaves the x unrated. Naming the x
    // explicitly below forces a comparison, which comes out poor.
    EXPECT_EQ(wrong.amm_rating, mm_unrated);
    amm_classify_pixels_as(glyph, wrong, answers);
    EXPECT_NE(wrong.amm_rating, mm_unrated);
    EXPECT_GT(wrong.amm_rating, 15);
  });
}

TEST_F(Amm, DoubtfulSamplesWaitForTheEndOfThePass) {
  const auto samples_learnt = [] {
    int count = 0;
    for (const MM_PROTO* prototype : amm_memory.prototypes(Placement::baseline)) count += prototype->sample_count;
    return count;
  };
  // At so strict a threshold, scans of the same letter hardly join one another, so some of the
  // four samples have to wait.
  ASSERT_EQ(set_value("amm_join_threshold", "0.001"), SetResult::done);
  PrintedLine line(render_line(u"eeee", {.font = book_face, .tracking = 0.213f, .degradation = ordinary_scan}));
  for (const int i : {0, 1, 2, 3}) {
    PIXELS image;
    line.group(i).render(image);
    amm_adapt_to_pixels({image, line.group(i)}, CLASS_CH(u'e', CLASSIFIER_NAME::RCOMB, 0));
  }
  EXPECT_LT(samples_learnt(), 4);
  // The waiting samples are taken in here, and none of the four may be lost.
  amm_init_classifier();
  EXPECT_EQ(samples_learnt(), 4);
  // The setting outlives the test, so it is loosened again for those that follow.
  EXPECT_EQ(set_value("amm_join_threshold", "1"), SetResult::done);
}

TEST_F(Amm, KnowsAnIWhoseDotTouchesItsStem) {
  const auto newest_is_joined = [] {
    return mm_joinedi_proto(amm_memory.find_record(u"i", Placement::baseline)->prototypes.back()->serial);
  };
  // An l is one unbroken stem, so under the name i it passes for an i whose dot has run into it.
  // Real ones keep their gap and must not count as joined.
  teach(u"lll", 1, u'i');
  EXPECT_TRUE(newest_is_joined());
  amm_init({.forget = true});
  teach(u"iii", 1);
  EXPECT_FALSE(newest_is_joined());
}

TEST_F(Amm, RetiresAMislabelledPrototype) {
  teach_letters();
  // Prototypes with right names must all stay, so that the one retired below is due to the wrong
  // label alone.
  EXPECT_EQ(mm_filter_protos2(), 0);
  teach(u"s", 4, u'z');
  EXPECT_EQ(mm_filter_protos2(), 1);
  // The prototype stays in its record and is just switched off, and the reading below shows that
  // it no longer misleads.
  EXPECT_EQ(amm_memory.find_record(u"z", Placement::baseline)->prototypes.back()->state, ProtoState::inactive);
  EXPECT_EQ(read(u"sz"), u"sz");
}

TEST_F(Amm, TheTreeHoldsEveryPrototypeOnceAndFindsTheSameAnswers) {
  THRESHOLD& use_centroid = *THRESHOLD::find("amm_use_centroid").at(0);
  use_centroid.set_from_text("1");
  teach_letters();
  // Teaches the same shape under twelve names, A to L, which adds prototypes that look alike and
  // crowd the tree.
  for (char16_t label = u'A'; label < u'M'; ++label) teach(u"o", label, label);
  mm_build_tree();
  MM_TREE& root = *amm_memory.tree;
  EXPECT_GE(root.children.size(), 2);
  for (const MM_TREE& cluster : root.children) EXPECT_LE(std::ssize(cluster.prototypes), amm_cluster_size.value());
  // Three rounds of 22 letters and the twelve extra samples make 78.
  const int samples = 3 * std::ssize(letters) + 12;
  EXPECT_EQ(root.sample_count, samples);
  EXPECT_EQ(read(u"stew"), u"stew");
  use_centroid.reset();

  amm_memory.tree.reset();
  MM_TREE grown(nullptr);
  for (MM_PROTO* prototype : amm_memory.prototypes(Placement::baseline)) {
    // Builds a second tree by inserting prototypes one at a time, with a kept sample to guide
    // each, and it must count the same samples as the one built in a single go.
    grown.insert(*prototype->kept_samples.front(), *prototype, amm_bound());
  }
  EXPECT_EQ(grown.sample_count, samples);
  EXPECT_FALSE(grown.children.empty());
}

TEST_F(Amm, PrototypesSurviveAFileButNotADamagedOne) {
  teach_letters();
  MM_ACHAR& record = *amm_memory.find_record(u"g", Placement::baseline);
  const int count = record.prototypes.size();
  std::size_t size = sizeof(std::int32_t);
  // The file holds a count of 4 bytes and then, for each prototype, 240 bytes and two runs of
  // bit_count bits. A bitmap of 800 bits, for instance, adds 200 bytes to the 240.
  for (const MM_PROTO& prototype : record.prototypes) size += 240 + 2 * prototype.black.bit_count() / 8;
  DataWriter file;
  EXPECT_EQ(record.save(file), count);
  EXPECT_EQ(file.position(), size);

  DataReader cut_short(ByteSpan(file.bytes()).first(size - 1));
  EXPECT_EQ(record.load(cut_short), -1);
  // A failed load leaves nothing usable behind, not even what the record held before. The same
  // record can then be filled from the whole file.
  EXPECT_EQ(read(u"g"), u"?");
  DataReader whole(file.bytes());
  EXPECT_EQ(record.load(whole), count);
  EXPECT_EQ(read(u"g"), u"g");
}

}  // namespace
}  // namespace zelk::test
