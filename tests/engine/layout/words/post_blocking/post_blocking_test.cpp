/*
 * Checks the steps that mend clumps and spaces once lines have been found: joining the parts of
 * quotes, signs and letters, parting stops from letters, and sorting out spaces and leaders. A
 * test builds a line from boxes or from drawn cells, gives each clump a reading, runs one step and
 * compares the line's text or spacing with what is expected. Joins are judged by a classifier that
 * answers from a script, so that shape, position and scores can be tried one at a time. Where
 * clumps were joined or split, the links of the line are checked as well.
 */
#include <gtest/gtest.h>

#include <string>
#include <tuple>

#include "engine/layout/words/post_blocking/aligned_gaps.h"
#include "engine/layout/words/post_blocking/driver.h"
#include "engine/layout/words/post_blocking/space_voting.h"
#include "engine/layout/words/prechop/compound_signs.h"
#include "engine/layout/words/prechop/pre_chop.h"
#include "engine/layout/words/prechop/prechop_letters.h"
#include "engine/layout/words/prechop/quote_marks.h"
#include "engine/layout/words/prechop/touching_marks.h"
#include "engine/model/clump/stop_under_arm.h"
#include "engine/model/edit/clump_edit.h"
#include "engine/recognition/langpack/language_pack.h"
#include "engine/run/global_info.h"
#include "host/page/letter.h"
#include "tests/engine/recognition/classify/scripted_classifier.h"
#include "tests/support/blocking_lines.h"
#include "tests/support/clump_line.h"
#include "tests/support/paths.h"

namespace zelk::test {
namespace {

const Sublines lines = Sublines::from_heights(40, 20, 30, 8);
// The gaps are 2 and 10 pixels, so the first two stems could be parts of one letter while the
// third stands apart.
const std::vector<I2BOX> three_stems{{0, 20, 4, 40}, {6, 20, 10, 40}, {20, 20, 24, 40}};

// Characters are parted by spaces.
std::u16string text_of(ClumpLine& line) {
  std::u16string text;
  // Only ink is read, and each clump must have a first choice, also after a join.
  for (const CLUMP* clump : line.ink()) text += (text.empty() ? u"" : u" ") + clump->first_choice()->safe_get_str();
  return text;
}

// Joins and splits take clumps out of the list or add them, so the check walks it from the front.
bool is_linked(ClumpLine& line) { return assert_integrity(line.clumps().front(), nullptr); }

TEST(MarkFixes, JoinTheHalvesOfQuotationMarks) {
  struct Case {
    std::vector<I2BOX> ink;
    std::u16string read;
    std::u16string expected;
  };
  // In the second case the gaps are 6 and 2 pixels, so the last two ticks pair up and the first is
  // left over. In the third the heights are 4 and 8, too unlike for a pair. Angle quotes join even
  // if one half was read as a bracket, as in "(<", but two brackets do not.
  const Case cases[]{
      {{{0, 10, 3, 18}, {5, 10, 8, 18}}, u"''", u"\""},
      {{{0, 10, 3, 18}, {9, 10, 12, 18}, {14, 10, 17, 18}}, u"'''", u"' \""},
      {{{0, 10, 3, 14}, {5, 10, 8, 18}}, u"''", u"' '"},
      {{{0, 36, 3, 44}, {5, 36, 8, 44}}, u",,", u"„"},
      {{{0, 10, 14, 40}, {15, 36, 18, 44}, {20, 36, 23, 44}}, u"O,,", u"O , ,"},  // "CO₂,"
      {{{0, 22, 5, 38}, {7, 22, 12, 38}}, u"‹‹", u"«"},
      {{{0, 22, 5, 38}, {7, 22, 12, 38}, {14, 22, 19, 38}}, u"<<(", u"« ("},
      {{{0, 22, 5, 38}, {7, 22, 12, 38}, {14, 22, 19, 38}}, u"((<", u"( «"},
      {{{0, 10, 5, 46}, {7, 10, 12, 46}}, u"))", u") )"},
  };
  for (const auto& [ink, read, expected] : cases) {
    ClumpLine line = ClumpLine::of_boxes(ink, lines);
    line.read_as(read);
    fix_quotes(line.region());
    EXPECT_EQ(text_of(line), expected);
    EXPECT_TRUE(is_linked(line));
  }
}

// Raised figures that are hardly legible stand as high.
TEST(MarkFixes, JoinTicksAboveTheLineIfPccSeesThem) {
  for (const char16_t seen : {u'’', u'4'}) {
    ClumpLine line = ClumpLine::of_boxes({{0, 2, 3, 10}, {5, 2, 8, 10}}, lines);
    line.read_as(u"''");
    for (int i = 0; i < 2; ++i) {
      // The first choice is marked as doubtful for its height on the line, and a second one from
      // PCC is added behind it. If that is a quote too, the ticks become one clump; if it is a 4,
      // both stay.
      line.group(i).choices.front()->set_flag(CLASS_CH_FLAGS::bad_sublines);
      line.group(i).choices.push_back(std::make_unique<CLASS_CH>(CLASSIFIER_NAME::PCC, 3, seen));
    }
    fix_quotes(line.region());
    EXPECT_EQ(line.ink().size(), seen == u'’' ? 1u : 2u);
  }
}

TEST(MarkFixes, LeaveAStopToTheLetterOnlyIfThatNeedsIt) {
  // A lower distance is a better reading. In "F.E" the stop alone reads badly, at 21, and both
  // together well, at 3, so the letter needs it. In "f.£" letter and stop read perfectly apart and
  // the join is worse. In "y.y" all are perfect, but the stop changes nothing about the letter.
  const struct {
    std::u16string_view read;  // the letter, the stop, and both together
    int distances[3];
    bool is_needed;
  } cases[] = {{u"f.£", {0, 0, 5}, false},
               {u"I.L", {0, 0, 8}, false},
               {u"F.E", {0, 21, 3}, true},
               {u"t.t", {4, 10, 3}, true},
               {u"y.y", {0, 0, 0}, false}};
  for (const auto& [read, distances, is_needed] : cases) {
    ClumpLine line = ClumpLine::of_boxes(three_stems, lines);
    // The third stem is no real join of the other two; its group merely carries the reading of
    // both together.
    line.read_as(std::u16string(read));
    for (int i = 0; i < 3; ++i) line.group(i).choices.front()->distance = distances[i];
    EXPECT_EQ(needs_stop(line.group(0), line.group(1), line.group(2)), is_needed) << distances[2];
  }
}

TEST(PreChop, DerivesTheCharacterWidthFromWhatItDid) {
  // The first case is the plain mean, 300 / 20 = 15. The first count alone raises it by a third to
  // 20, the second alone lowers it by a third to 10, and equal counts cancel out. With nothing
  // measured, the x-height of 20 yields 12, or 8 when the second count is set.
  const std::pair<PrechopCounts, int> cases[]{{{0, 0, 20, 300}, 15}, {{5, 0, 20, 300}, 20}, {{0, 5, 20, 300}, 10},
                                              {{5, 5, 20, 300}, 15}, {{0, 5, 0, 0}, 8},     {{}, 12}};
  for (const auto& [counts, width] : cases) {
    POLY_REGN region;
    region.xheight = 20;
    finish_prechop_region(counts, region);
    EXPECT_EQ(region.unit_width, width);
  }
}

// A line of three stems read as "iil", with a classifier that takes whatever it is shown for a
// perfect "n" until a test changes the script. The script and the class manager are shared with
// other tests, so the script is set afresh here and the manager shut down at the end.
class Segmentation : public testing::Test {
 protected:
  Segmentation() {
    script = {.answers = {{CLASSIFIER_NAME::CSEL, {{u'n', 0}}}}, .asked = {}, .taught = {}};
    install_scripted<CLASSIFIER_NAME::CSEL>(class_mgr);
    line.read_as(u"iil");
    // Zero is a good score, so nothing asks to be joined until a test lowers some of these.
    for (int i = 0; i < 3; ++i) line.group(i).joined_lp = line.group(i).broken_lp = 0;
  }
  ~Segmentation() override {
    class_mgr.shutdown();
    // The test that cancels would otherwise stop those that run after it.
    GlobalInfo::cancel = false;
    GlobalInfo::g_pCallBack = nullptr;
  }

  ClumpLine line = ClumpLine::of_boxes(three_stems, lines);
};

TEST_F(Segmentation, JoinsPiecesThatScoreBetterTogether) {
  // The first and the last piece both score badly alone. The first joins its neighbour, while the
  // last, 10 pixels away, stays and is the one counted as untouched.
  line.group(0).broken_lp = line.group(2).broken_lp = -100000;
  const PrechopCounts counts = prechop_by_scores(line.region());

  EXPECT_EQ(text_of(line), u"n l");
  EXPECT_EQ(counts.joins, 1);
  EXPECT_EQ(counts.untouched, 1);
  EXPECT_TRUE(is_linked(line));
}

// Whatever the pieces were read as. On a line of little but fractions, the heights are those of their small figures.
TEST_F(Segmentation, JoinsTheFiguresOrRingsAroundASlash) {
  install_scripted<CLASSIFIER_NAME::PCC>(class_mgr);
  // In the third case the raised 1 was taken for a quote, and the join still succeeds. In the last
  // the join reads perfectly, but as "n", which is no compound sign, so the three pieces stay.
  const std::tuple<std::u16string_view, char16_t, std::u16string_view> cases[] = {
      {u"0/0", u'%', u"%"}, {u"1/2", u'½', u"½"}, {u"'/4", u'¾', u"¾"}, {u"0/0", u'n', u"0 / 0"}};
  for (const Sublines& heights : {lines, Sublines::from_heights(40, 12, 4, 8)}) {
    for (const auto& [read, joined, expected] : cases) {
      ClumpLine sign = ClumpLine::of_boxes({{0, 10, 6, 26}, {8, 10, 14, 40}, {16, 24, 22, 40}}, heights);
      sign.read_as(read);
      script.answers[CLASSIFIER_NAME::CSEL] = script.answers[CLASSIFIER_NAME::PCC] = {{joined, 0}};
      join_compound_signs(sign.region());
      EXPECT_EQ(text_of(sign), expected);
    }
  }
}

TEST_F(Segmentation, LeavesAQuoteApartFromTheStopBelowIt) {
  ClumpLine end = ClumpLine::of_boxes({{0, 36, 4, 40}, {5, 8, 9, 18}}, lines);
  end.read_as(u".’");
  // The low scores and the scripted "n" both speak for a join, and the gap is 1 pixel. What speaks
  // against it is the height: the quote ends at 18 and the stop begins at 36.
  for (int i = 0; i < 2; ++i) end.group(i).joined_lp = end.group(i).broken_lp = -100000;
  prechop_by_scores(end.region());
  EXPECT_EQ(text_of(end), u". ’");
}

// Joined, the two look like a Cyrillic "Л".
TEST_F(Segmentation, LeavesAStopApartFromTheNextWord) {
  script.answers[CLASSIFIER_NAME::CSEL] = {{u'Л', 0}};
  // A stem at 14 leaves 14 - 4 = 10 pixels after the stop and is a new word; at 7 the gap is 3 and
  // the two join.
  for (const auto& [start, expected] : {std::pair(14, u". I"), {7, u"Л"}}) {
    ClumpLine sentences = ClumpLine::of_boxes({{0, 36, 4, 40}, {start, 10, start + 4, 40}}, lines);
    sentences.read_as(u".I");
    for (int i = 0; i < 2; ++i) sentences.group(i).joined_lp = sentences.group(i).broken_lp = -100000;
    prechop_by_scores(sentences.region());
    EXPECT_EQ(text_of(sentences), expected);
  }
}

TEST_F(Segmentation, JoinsAHookButNoBracketWithTheStopBeforeIt) {
  script.answers[CLASSIFIER_NAME::CSEL] = {{u'?', 0}};
  // A shape that ends at 48 reaches 8 pixels below the baseline, as a bracket does. One that ends
  // at 30 hangs clear above the stop, whose top is at 36, and makes a question mark with it.
  for (const auto& [bottom, expected] : {std::pair(48, u". )"), {30, u"?"}}) {
    ClumpLine end = ClumpLine::of_boxes({{0, 36, 4, 40}, {5, 10, 14, bottom}}, lines);
    end.read_as(u".)");
    for (int i = 0; i < 2; ++i) end.group(i).joined_lp = end.group(i).broken_lp = -100000;
    prechop_by_scores(end.region());
    EXPECT_EQ(text_of(end), expected);
  }
}

TEST_F(Segmentation, JoinsTheStemsOfAnHButNotThoseOfANumeral) {
  script.answers[CLASSIFIER_NAME::CSEL] = {{u'H', 0}};
  // The boxes are the same in both cases, so the letter before the stems decides: after "X" they
  // are figures.
  for (const auto& [text, expected] : {std::pair(u"EII", u"E H"), {u"XII", u"X I I"}}) {
    ClumpLine word = ClumpLine::of_boxes({{0, 10, 18, 40}, {22, 10, 26, 40}, {30, 10, 34, 40}}, lines);
    word.read_as(text);
    // The first letter keeps a good score, so that only the two stems seek a join.
    for (int i = 0; i < 3; ++i) word.group(i).joined_lp = word.group(i).broken_lp = i > 0 ? -100000 : 0;
    prechop_by_scores(word.region());
    EXPECT_EQ(text_of(word), expected);
  }
}

TEST_F(Segmentation, LeavesAPointApartFromTheOldFigureThatReachesUnderIt) {
  // Joined with the point, the figure still reads as the "3" it was without it, so the join gains
  // nothing. With the comma, the join has no reading at all.
  for (const auto& [mark, joined] : {std::pair(u'.', u'3'), {u',', reject_char}}) {
    ClumpLine number = ClumpLine::of_boxes({{0, 36, 4, 40}, {5, 20, 14, 48}}, lines);
    number.read_as(std::u16string{mark, u'3'});
    for (int i = 0; i < 2; ++i) number.group(i).joined_lp = number.group(i).broken_lp = -100000;
    script.answers[CLASSIFIER_NAME::CSEL] = {{joined, 0}};
    prechop_by_scores(number.region());
    EXPECT_EQ(text_of(number), (std::u16string{mark, u' ', u'3'}));
  }
}

// In one clump as in two.
TEST_F(Segmentation, KeepsStopsApartFromTheArmThatReachesOverThem) {
  // The arm ends in the fifth column and the stop fills the fifth and sixth, so the arm covers
  // just half of it.
  const Art r_and_stop{"........", "........", "........", "........", "#####...", "#####...", "##......", "##......",
                       "##......", "##......", "##......", "##..##..", "##..##..", "##..##..", "........", "........"};
  const Art y_and_comma{"..........", "..........", "..........", "..........", "##....##..", "##....##..",
                        ".##..##...", ".##..##...", "..####....", "..####....", "...##.....", "...##..##.",
                        "...##..##.", "..##...##.", "..##...##.", "##.....#.."};
  const Art f_and_stop{"....#####.", "....#####.", "....##....", "....##....", "..######..", "....##....",
                       "....##....", "....##....", "....##....", "....##....", "....##....", "...##..##.",
                       "...##..##.", "...##..##.", "..##......", "##........"};
  // The arm is one column longer than that of the "r" and covers the whole mark, which is the foot
  // of a second stem here.
  const Art broken_n{"........", "........", "........", "........", "######..", "######..", "##......", "##......",
                     "##......", "##......", "##......", "##..##..", "##..##..", "##..##..", "........", "........"};
  // The piece at the foot is four cells wide and two high, too flat for a stop.
  const Art broken_l{"##......", "##......", "##......", "##......", "##......", "##......", "##......", "##......",
                     "##......", "##......", "##......", "##......", "##.####.", "##.####.", "........", "........"};
  struct Case {
    const Art& art;
    char16_t mark;
    int characters;
  };
  const Case cases[]{
      {r_and_stop, u'.', 2}, {y_and_comma, u',', 2}, {f_and_stop, u'.', 2}, {broken_n, u'.', 1}, {broken_l, u'.', 1},
  };
  // A cell is 2 pixels, so the baseline of 28 runs below the 14th of the 16 rows, and an x-height
  // of 20 begins at the fifth.
  const Sublines tall = Sublines::from_heights(28, 20, 28, 4);
  for (const auto& [art, mark, characters] : cases) {
    // Whatever is shown reads as the mark, so the classifier never objects to a cut and the shapes
    // have to decide.
    script.answers[CLASSIFIER_NAME::CSEL] = {{mark, 0}};
    ClumpLine whole(art, 2, tall);
    CLUMP_IT it = whole.clumps().begin();
    // Art that fell into two clumps is first joined, it[2] being the end of the pair, so that
    // part_stops starts from one clump in each case.
    if (!it[1]->is_space()) make_join_permanent(it->test_join(it[2]), it);
    part_stops(whole.region());
    EXPECT_EQ(std::ssize(whole.ink()), characters);
    EXPECT_TRUE(is_linked(whole));

    ClumpLine parted(art, 2, tall);
    // Here the clumps start out apart and must not be joined wrongly. Art that came out as a
    // single clump has nothing to test.
    if (parted.ink().size() < 2) continue;
    parted.read_as(std::u16string(2, mark));
    for (int i = 0; i < 2; ++i) parted.group(i).joined_lp = parted.group(i).broken_lp = -100000;
    prechop_by_scores(parted.region());
    EXPECT_EQ(std::ssize(parted.ink()), characters);
  }
}

// The other figure is a 1 whose foot has broken off.
TEST_F(Segmentation, PartsAPointFromTheFigureThatReachesBackOverIt) {
  // The bar of the 7 reaches back over both columns of the point, which is two cells square. The
  // broken foot of the 1 is three cells wide and one high.
  const Art point_and_7{"####.#######", "####.#######", "####......##", "####......##", "####.....##.",
                        "####.....##.", "####.....##.", "####....##..", "####....##..", "####....##..",
                        "####....##..", "####....##..", "####.##.##..", "####.##.##..", "............"};
  const Art broken_1{"####.....##.", "####....###.", "####.######.", "####.....##.", "####.....##.",
                     "####.....##.", "####.....##.", "####.....##.", "####.....##.", "####.....##.",
                     "####.....##.", "####.....##.", "####.....##.", "####.###.##.", "............"};
  // One scripted answer could not tell the two parts of a clump apart, so this classifier goes by
  // height. The point is 2 x 2 = 4 pixels high and the 7 is 28. The foot of the broken 1, 2 pixels
  // high, reads as a point too, so its shape has to prevent the cut.
  class_mgr.slot(CLASSIFIER_NAME::CSEL)
      .setup("by height", nullptr, nullptr, 300, {},
             {.init = [](const ClassifierSetup&) { return CLASSIFIER_NAME::CSEL; },
              .adapt_to_pixels = {},
              .classify_pixels =
                  [](const Glyph& glyph, CLASS_CH_LIST& answers) {
                    answers.emplace_back(CLASSIFIER_NAME::CSEL, 0, glyph.group.box.height() > 10 ? u'7' : u'.');
                  }});
  for (const auto& [art, characters] : {std::pair(point_and_7, 3), {broken_1, 2}}) {
    ClumpLine number(art, 2, Sublines::from_heights(28, 20, 28, 4));
    CLUMP_IT it = number.clumps().begin();
    // Skips the block that stands for the figure before the point; what follows it has to be one
    // clump when the function starts.
    ++it;
    if (!it[1]->is_space()) make_join_permanent(it->test_join(it[2]), it);
    ASSERT_EQ(number.ink().size(), 2);
    number.read_as(u"27");
    part_decimal_points(number.region());
    EXPECT_EQ(std::ssize(number.ink()), characters);
    EXPECT_TRUE(is_linked(number));
  }
}

TEST_F(Segmentation, JoinsPiecesUnderOneLetterUnlessThatIsSuspect) {
  LETTER letters[2];
  letters[0].set_rect({0, 20, 10, 40});
  letters[0].code = u'n';
  // The first letter spans both stems, from 0 to 10, but a suspect word is no evidence for a join.
  letters[0].error = LETTER::suspect_word_bit;
  letters[1].set_rect({20, 20, 24, 40});
  letters[1].code = u'l';
  LETTER_GRID grid;
  grid.init(letters);
  prechop_with_letters(line.region(), grid);
  EXPECT_EQ(text_of(line), u"i i l");

  // The grid is not set up again, so it has to see this change in the array itself, which must
  // therefore outlive it.
  letters[0].error = 0;
  prechop_with_letters(line.region(), grid);
  EXPECT_EQ(text_of(line), u"n l");
  EXPECT_TRUE(line.group(0).flag(CLUMPGRP_FLAGS::matches_page_letter));
  EXPECT_TRUE(is_linked(line));
}

TEST_F(Segmentation, StopsAtTheNextClumpWhenCancelled) {
  // The first report, at 0 percent, lets the work go on; the next one above it cancels.
  GlobalInfo::g_pCallBack = [](const ProgressRecord* record, void*) { return record->percent > 0 ? 1 : 0; };
  POLY_BASE_ILIST regions = line.regions();
  BK_WORD_LIST height_words;
  post_blocking(regions, height_words, nullptr);

  // There are still three clumps: the first has been read anew as the scripted "n", and the others
  // were not reached.
  EXPECT_EQ(text_of(line), u"n i l");
}

TEST(Leaders, EachKeepTheirOwnMark) {
  ASSERT_TRUE(langpack.deserialize((source_folder() / "data/lpdata.bin").c_str()));
  std::vector<I2BOX> marks;
  for (const int x : {0, 10, 20, 30, 100, 110, 120}) marks.emplace_back(x, 36, x + 4, 40);
  ClumpLine line = ClumpLine::of_boxes(marks, lines);
  line.read_as(u"..,.-.-");
  for (CLUMP* mark : line.ink()) mark->set_flag(CLUMP_FLAGS::row_repeat);
  // The marks are 6 pixels apart, except for the 66 between 34 and 100, so this makes two words,
  // of four marks and of three.
  line.break_words(20);
  POLY_BASE_ILIST regions = line.regions();
  fix_repeat_words(regions);
  langpack.clear_all();

  // Each word takes the mark that most of its clumps were read as: three stops of four here, two
  // dashes of three in the next.
  EXPECT_EQ(line.word(0).hypotheses.front()->string(), u"....");
  EXPECT_EQ(line.word(1).hypotheses.front()->string(), u"---");
}

// Each space shows as its class.
std::string spacing_of(ClumpLine& line) {
  std::string text;
  // The class is added to '0' to give one digit, so this holds for values up to 9.
  for (const CLUMP& clump : line.clumps())
    text += static_cast<char>(clump.is_space() ? '0' + static_cast<int>(clump.space()) : clump.first_char());
  return text;
}

// The gaps are 2, 12 and 2 pixels.
const std::vector<I2BOX> two_pairs{{0, 20, 8, 40}, {10, 20, 18, 40}, {30, 20, 38, 40}, {40, 20, 48, 40}};

TEST(SpaceVote, ThinsTheSpacesThatTheLettersLackAndAddsTheirOwn) {
  ClumpLine line = ClumpLine::of_boxes(two_pairs, lines);
  line.read_as(u"aces");
  // The gap of 12 pixels after "c" exceeds 10 and gets a space; those of 2 pixels do not.
  line.break_words(10);
  std::vector<LETTER> letters;
  for (const CLUMP* clump : line.ink()) {
    letters.emplace_back().set_rect(to_rect(clump->box));
    letters.back().code = clump->first_char();
    // The page's letters have a space after "a" and none after "c", the opposite of what the gaps
    // say.
    if (letters.size() == 1) letters.emplace_back().code = u' ';
  }
  LETTER_GRID grid;
  // The vector must be complete by now, as adding to it later could move the letters that the grid
  // refers to.
  grid.init(letters);
  POLY_BASE_ILIST regions = line.regions();
  vote_spacing_with_letters(regions, grid, letters);

  // The space from the letters comes in as class 2, and the one they lack is thinned to class 1
  // but not removed.
  EXPECT_EQ(spacing_of(line), "a2c1es3");
  EXPECT_TRUE(is_linked(line));
}

TEST(Superscripts, BecomeWordsOfTheirOwnWithoutAVisibleSpace) {
  ClumpLine line = ClumpLine::of_boxes(two_pairs, lines);
  line.read_as(u"anbe");
  line.clump(1).set_flag(CLUMP_FLAGS::superscript);
  // No gap reaches 100 pixels, so the line starts as one word, and the breaks found below come
  // from the raised "n" alone.
  line.break_words(100);
  POLY_BASE_ILIST regions = line.regions();
  split_words_at_dashes(regions);

  EXPECT_EQ(spacing_of(line), "a3n3be3");
  // The new space parts the words but carries a character that prints nothing, so the exponent
  // still follows its base directly.
  EXPECT_EQ(line.clump(1).next()->first_char(), no_space_char);
  EXPECT_TRUE(is_linked(line));
}

TEST(ReturnedClumps, LeaveNoTraceOfALineThatGotNone) {
  POLY_REGN region;
  BK_REGN& record = ensure_bk_regn(region);
  record.first_line = record.last_line = bk_line(*region.textlines.push_back(make_text_line(&region)));
  // The line holds no clumps and is deleted, so the record's pointers to it must be cleared or
  // they would dangle.
  return_clumps_to_lines(region);

  EXPECT_TRUE(region.textlines.empty());
  EXPECT_EQ(record.first_line, nullptr);
}

// Appends a line of two words, with the gap between them at the given columns.
CLUMP& add_line_with_gap(POLY_REGN& region, int top, int gap_left, int gap_right) {
  TEXT_LINE& line = *region.textlines.push_back(make_text_line(&region));
  bk_line(line)->mean_height = 20;
  line.box = {0, top, 400, top + 20};
  line.first_clump = region.clumps.push_back(box_clump({0, top, gap_left, top + 20}));
  // The gap is made from the clumps on both sides of it, so the second word must exist before the
  // gap, yet it enters the region's list after it.
  std::unique_ptr<CLUMP> second = box_clump({gap_right, top, 400, top + 20});
  CLUMP& gap = *region.clumps.push_back(line.first_clump->space_clump(second.get(), CLUMP_SPACE::definite));
  // A space with nothing after it closes the line and marks its end in the list that all lines of
  // the region share.
  line.end_clump =
      region.clumps.push_back(region.clumps.push_back(std::move(second))->space_clump(nullptr, CLUMP_SPACE::definite));
  return gap;
}

// The narrow gaps are 125 - 100 = 25 pixels wide and the wide ones 60. A narrow gap with a match
// on one side is not enough, but the middle one has matches above and below. A wide gap needs just
// one match, though without any it is not marked either.
TEST(AlignedGaps, NeedMoreEvidenceTheNarrowerTheyAre) {
  POLY_REGN region;
  const CLUMP& narrow_top = add_line_with_gap(region, 0, 100, 125);
  const CLUMP& narrow_between = add_line_with_gap(region, 40, 100, 125);
  add_line_with_gap(region, 80, 100, 125);
  const CLUMP& wide_alone = add_line_with_gap(region, 120, 300, 360);
  const CLUMP& wide_pair = add_line_with_gap(region, 160, 200, 260);
  add_line_with_gap(region, 200, 200, 260);
  POLY_BASE_ILIST regions;
  regions.push_back(&region);
  mark_aligned_gap_spaces(regions);

  EXPECT_FALSE(narrow_top.flag(CLUMP_FLAGS::wide_space));
  EXPECT_TRUE(narrow_between.flag(CLUMP_FLAGS::wide_space));
  EXPECT_FALSE(wide_alone.flag(CLUMP_FLAGS::wide_space));
  EXPECT_TRUE(wide_pair.flag(CLUMP_FLAGS::wide_space));
}

}  // namespace
}  // namespace zelk::test
