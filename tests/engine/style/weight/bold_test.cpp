/*
 * Checks how bold print is found, from single letters up to whole lines. Letters are judged by a
 * model of stored samples, by splits in histograms and by stroke thickness, and words then combine
 * those marks with the weight of their surroundings and the gaps between strokes. Most tests type
 * a short batch, set the measurements by hand, run one stage and read the outcome as a string. The
 * analysis is shared between stages, so words must be rebuilt or measured again after their
 * letters change.
 */
#include <gmock/gmock.h>

#include <tuple>

#include "engine/style/weight/gap_differences.h"
#include "engine/style/weight/histogram_splits.h"
#include "engine/style/weight/model_test.h"
#include "engine/style/weight/stroke_thickness.h"
#include "engine/style/weight/word_bold.h"
#include "tests/support/styled_batch.h"

namespace zelk::style {
namespace {

using test::StyledBatch;

constexpr BoldTable regular_serif{.serif = true};
constexpr BoldTable bold_serif{.serif = true, .bold = true};

// Gives one character a word, so a whole line can be compared at a glance.
std::string weights_of(const PageAnalysis& analysis) {
  std::string weights;
  for (const GalleyWord& word : analysis.words) weights += word.is_bold() ? 'B' : '.';
  return weights;
}

TEST(BoldModel, KeepsWhatPrecedesTheDamage) {
  const BoldSample sample{20, 21, 4, 300};
  DataWriter file;
  BoldModel::write_record(file, bold_serif, ravlin('n'), {&sample, 1});
  // This character has no place in the model. Its record must be passed over without ending the
  // read, so that the third one is still found.
  BoldModel::write_record(file, bold_serif, ravlin('?'), {&sample, 1});
  BoldModel::write_record(file, bold_serif, ravlin('n'), {&sample, 1});
  const auto read = [](std::vector<std::uint8_t> bytes, std::size_t size, std::size_t at = 0,
                       std::uint8_t value = 's') {
    // By default this puts back the tag that is there already. Each record is 13 bytes, 8 of them
    // ahead of its one sample, so byte 26 is the tag of the third record and byte 33 the last of
    // its count.
    bytes[at] = value;
    BoldModel model;
    const bool whole = model.read(std::span(bytes).first(size));
    return std::pair(whole, model.samples(bold_serif, *BoldModel::index_of(ravlin('n'))).size());
  };
  EXPECT_EQ(read(file.bytes(), 39), std::pair(true, std::size_t{2}));
  EXPECT_EQ(read(file.bytes(), 0), std::pair(true, std::size_t{0}));
  // One byte short, the third record is dropped and the read reports failure, but the sample from
  // the first record stays.
  EXPECT_EQ(read(file.bytes(), 38), std::pair(false, std::size_t{1}));
  EXPECT_EQ(read(file.bytes(), 39, 26, 'x'), std::pair(false, std::size_t{1}));   // no such tag
  EXPECT_EQ(read(file.bytes(), 39, 33, 0xFF), std::pair(false, std::size_t{1}));  // a negative count
}

TEST(BoldModel, JudgesALetterByTheNearerSample) {
  StyledBatch batch({u"nn"});
  GalleyLetter& letter = batch.entries[1];
  // Fills every size slot with the same sample in the letter's own dimensions, so only stem and
  // ink can decide.
  const auto size = [&](int stem, int ink) {
    return std::vector(bold_model_sizes, BoldSample{std::int8_t(letter.width), std::int8_t(letter.height),
                                                    std::int8_t(stem), std::int16_t(ink)});
  };
  DataWriter file;
  BoldModel::write_record(file, regular_serif, letter.code, size(4, 180));
  BoldModel::write_record(file, bold_serif, letter.code, size(7, 280));
  BoldPassState state(batch.analysis);
  state.model.emplace().read(file.bytes());

  // The samples are stem 4 with ink 180 for regular and 7 with 280 for bold. Stem 6 lies nearer to
  // 7, but ink 220 is 40 from 180 and 60 from 280, so the first letter stays regular. In the
  // second case the stem speaks against bold, and in the third both agree on it.
  for (const auto& [stem, ink, bold] : {std::tuple{6, 220, false}, {4, 260, false}, {6, 260, true}}) {
    letter.stroke_width = stem;
    letter.ink_count = ink;
    model_bold_test(state, 1);
    EXPECT_EQ(letter.is_bold(), bold) << stem << " " << ink;
  }
}

TEST(HistogramSplits, NeedTwoRealWeights) {
  // Bins run over ink shares in percent. In the second case the split is 54, the last empty bin
  // before the heavier letters at 55. A single letter at 70 or two at 35 are too few to stand for
  // a weight of their own. In the last case the split 43 lies just above the peak at 42.
  const struct {
    std::vector<std::pair<int, int>> bins;
    std::optional<int> split;
  } cases[] = {
      {{}, std::nullopt},
      {{{40, 9}, {41, 9}, {55, 3}}, 54},
      {{{40, 9}, {41, 9}, {70, 1}}, std::nullopt},                     // a blot
      {{{35, 2}, {50, 9}, {51, 9}}, std::nullopt},                     // two broken letters
      {{{42, 30}, {44, 2}, {46, 1}, {48, 1}, {50, 2}, {52, 20}}, 43},  // no gap, but two peaks
  };
  for (const auto& [bins, split] : cases) {
    PercentHistogram shares{};
    for (const auto& [bin, count] : bins) shares[bin] = count;
    EXPECT_EQ(find_density_split(shares, 5, ravlin('e')).split, split);
  }
  // Bin 5 holds 1, the low point between the peaks 40 and 12. Without a second rise, as in the
  // next line, there is no valley.
  EXPECT_EQ(find_histogram_valley(std::array{0, 0, 5, 40, 9, 1, 12, 0}), 5);
  EXPECT_EQ(find_histogram_valley(std::array{0, 0, 5, 40, 9, 1, 0, 0}), std::nullopt);
}

TEST(WordBold, SurroundingsCorrectTheLetters) {
  // B is marked and heavy, h only heavy, m only marked.
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"...BB.....", "...BB....."}, {"...BhB....", "...BBB...."}, {"....h.....", "....B....."},
      {"....m.....", ".........."}, {"BBBB.BBBB.", "BBBBBBBBBB"},
  };
  // A lone heavy word becomes bold even without a mark, but a mark without weight is dropped. A
  // plain word between two long bold runs is filled in.
  for (const auto& [printed, found] : cases) {
    StyledBatch batch({u"done done done done done done done done done done"});
    for (int i = 0; GalleyWord & word : batch.analysis.words) {
      const char kind = printed[i++];
      for (GalleyLetter& letter : word.letters) {
        letter.flags.set(EntryFlag::bold, kind == 'B' || kind == 'm');
        if (kind == 'B' || kind == 'h') letter.ink_share = 58, letter.stroke_width = 7;
      }
    }
    // The words were built before their letters were marked, so they have to be made again to take
    // in the flags.
    batch.rebuild_words();
    BoldPassState state(batch.analysis);
    decide_word_bold(state);
    EXPECT_EQ(weights_of(batch.analysis), found) << printed;
  }
}

TEST(WordBold, ARunInHeadingEndsAtItsHyphenAndALeaningFaceIsNoSlant) {
  StyledBatch batch({u"Chapter-the a b c d e"});
  batch.analysis.groups.emplace_back().serif_class = SerifClass::leaning_sans;
  // The heading is left in its own group, apart from the words that follow it.
  for (GalleyWord& word : std::span(batch.analysis.words).subspan(1)) word.group = 2;
  GalleyWord& heading = batch.analysis.words[0];
  // Marks "Chapter" and leaves the hyphen and "the" plain.
  for (GalleyLetter& letter : heading.letters.first(7)) letter.flags.set(EntryFlag::bold);
  set_final_letter_marks(batch.analysis);
  // Still 7, so bold has neither spread over the hyphen nor been lost from the marked part.
  EXPECT_EQ(std::ranges::count_if(heading.letters, &GalleyLetter::is_bold), 7);
  // The comparison is exact, so a slant in the verdict would fail it as well as a wrong face.
  EXPECT_EQ(heading.letters[0].verdict, LetterStyles(LetterStyle::sans_serif));
}

TEST(WordBold, ARunGrowsOverShortWordsOnly) {
  StyledBatch batch({u"bold of bold plain bold"});
  // All four letters of each "bold" count as marked.
  for (const int marked : {0, 2, 4}) batch.analysis.words[marked].bold_marked = 4;
  extend_bold_run(batch.analysis.words, Walk::forwards);
  // The run passes over the short "of" but stops at "plain", so the last word is not reached
  // although it is marked.
  EXPECT_EQ(weights_of(batch.analysis), "BBB..");
}

TEST(StrokeThickness, PartsTwoWeightsOfALargeFont) {
  StyledBatch batch({u"l"});
  batch.entries.assign(500, batch.entries[1]);
  // The entries have new storage after growing to 500, so the analysis must be given a new view of
  // them.
  batch.analysis.letters = batch.entries;
  batch.analysis.groups[1].letter_count = 500;
  for (int i = 0; GalleyLetter & stem : batch.entries) {
    // The stems stand on a grid of 50 columns and 10 rows. At 20 by 50 pixels a cell is larger
    // than the widest and tallest stem, so no two touch.
    stem.left = i % 50 * 20;
    stem.top = i / 50 * 50;
    stem.width = i % 5 == 0 ? 8 : 4;
    // Widths repeat every five stems and heights every three, so each weight occurs in all three
    // heights. The counter moves on here, after its other uses.
    stem.height = 28 + i++ % 3;
    const tagRECT box = stem.box();
    batch.image.FillRect(&box, 1);
  }
  // The result lists the groups that were split, here the only one with letters.
  EXPECT_THAT(statistical_stroke_test(batch.analysis), testing::ElementsAre(1));
  for (const GalleyLetter& stem : batch.entries) {
    // Thin stems of the greatest height may fall on either side of the limit, so they are left out
    // of the check.
    const bool lies_on_the_limit = stem.width == 4 && stem.height == 30;
    ASSERT_TRUE(lies_on_the_limit || stem.is_bold() == (stem.width == 8));
  }
}

TEST(GapDifferences, AWeightSpreadsAsFarAsTheGapsStayAlike) {
  StyledBatch batch({u"on on on on on on"});
  const Words words = batch.analysis.words;
  for (int i = 0; i < 6; ++i) {
    // The first three words share a gap ratio of 30 and the others have 80, a jump that the
    // spreading must not cross.
    for (GalleyLetter& letter : words[i].letters) letter.gap_ratio = i < 3 ? 30 : 80, letter.margin = 1;
  }
  measure_word_gap_differences(words, 300);
  // The spread starts from a word that carries both flags.
  words[0].flags.set({WordFlag::bold, WordFlag::bold_side});
  spread_bold(words, 10);
  EXPECT_EQ(weights_of(batch.analysis), "BBB...");

  words[0].flags.clear(WordFlag::bold);
  // At 55 this word is 25 away from the words on either side, beyond the 15 allowed.
  for (GalleyLetter& letter : words[1].letters) letter.gap_ratio = 55;
  even_out_lines(words, 300, 15);
  // Word 0 was cleared by hand and word 1 loses its weight here, while word 2 keeps its own.
  EXPECT_EQ(weights_of(batch.analysis), "..B...");
}

}  // namespace
}  // namespace zelk::style
