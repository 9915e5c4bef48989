/*
 * Checks how answers for a character are stored, ordered and judged against the lines of text. The
 * helpers build answers with a chosen classifier, rank and distance, and listing() turns a whole
 * list into one short string, so that order and duplicate marks are compared together. The subline
 * tests place a bare box against fixed lines, then repeat the check with rendered letters and
 * their true heights. The slash tests go through the shared font_mgr, which has to be filled
 * before resolution and emptied after each test.
 */
#include <gtest/gtest.h>

#include <string>

#include "engine/model/choice/choice_order.h"
#include "engine/model/clump/subline_check.h"
#include "engine/model/font/font_manager.h"
#include "engine/recognition/classify/italic_slash.h"
#include "tests/support/clump_line.h"
#include "tests/support/rendered_text.h"

namespace zelk::test {
namespace {

using enum CLASSIFIER_NAME;

std::unique_ptr<CLASS_CH> answer(CLASSIFIER_NAME classifier, char16_t ch, int rank, int distance) {
  auto choice = std::make_unique<CLASS_CH>(classifier, distance, ch);
  choice->rank = static_cast<std::int16_t>(rank);
  return choice;
}

std::unique_ptr<CLASS_CH> combined(char16_t ch, int lp) { return std::make_unique<CLASS_CH>(ch, RCOMB, lp); }

// A star follows each duplicate.
std::string listing(const CLASS_CH_LIST& list) {
  std::string text;
  for (const CLASS_CH& choice : list)
    text += choice.debug_short() + (choice.flag(CLASS_CH_FLAGS::duplicate) ? "*" : "");
  return text;
}

TEST(Choice, ClampsScoreAndLengthAndDescribesItself) {
  // The distance of 200 is clamped to 127 and the string of 20 letters is cut to its first 15.
  CLASS_CH choice(CSEL, 200, u"abcdefghijklmnopqrst");
  EXPECT_EQ(choice.distance, 127);
  EXPECT_EQ(choice.get_str(), u"abcdefghijklmno");
  choice.set_string(u"ff");
  // The result is the length matched, and the choice's whole string has to be found: "ff" opens
  // "ffi" and gives 2, but does not fit into "f" and gives 0.
  EXPECT_EQ(choice.match_str(u"ffi"), 2);
  EXPECT_EQ(choice.match_str(u"f"), 0);

  choice = *answer(CSEL, u'A', 0, 5);
  choice.set_flag({CLASS_CH_FLAGS::duplicate, CLASS_CH_FLAGS::bad_sublines});
  EXPECT_EQ(choice.debug_str(), "A[41] D=5 R=0 C=CSEL -- Dup BadSL\n");
  // Making a PDF choice from another one keeps the bad_sublines flag but drops the duplicate flag,
  // which only has meaning within a list. The -1239 is printed as -1230.
  EXPECT_EQ(CLASS_CH(choice, PDF, -1239, 7).debug_str(), "A[41] CLP=-1230 SLP=0 t=7 C=PDF -- BadSL\n");
}

TEST(ChoiceOrder, KeepsTwoZonesAndMarksRepeatsInEach) {
  CLASS_CH_LIST list;
  insert_choice_into_poset(answer(PCC, u'c', 0, 10), list);
  insert_choice_into_poset(answer(CSEL, u'o', 1, 2), list);
  // This ties with PCC's c in rank and distance, yet goes ahead of it. The o stays behind both in
  // spite of its distance of 2, because rank 1 is compared before distance.
  const CLASS_CH* first_answer = insert_choice_into_poset(answer(CSEL, u'c', 0, 10), list);
  EXPECT_EQ(list.front(), first_answer);
  insert_choice_into_poset(combined(u'e', -500), list);
  insert_choice_into_poset(combined(u'c', -500), list);
  CLASS_CH* last = insert_choice_into_poset(combined(u'e', -900), list);
  // The first zone holds the RCOMB choices, e c e*, and the second the classifiers' answers, c c*
  // o. The first c of the second zone has no star although the first zone has a c too.
  EXPECT_EQ(listing(list), "ece*cc*o");

  // Writing clp directly leaves the list out of order. The preening moves this e from third place
  // to the front and hands the star to the e with -500.
  last->clp = -10;
  preen_poset_order(list);
  EXPECT_EQ(list.front(), last);
  EXPECT_EQ(listing(list), "ee*ccc*o");
  reset_duplicates(list);
  EXPECT_EQ(listing(list), "ee*ccc*o");
}

TEST(ChoiceOrder, UnrankedAnswersThatMisfitGoLast) {
  CLASS_CH_LIST list;
  auto misfit = answer(CSEL, u'O', 0, 5);
  misfit->set_flag(CLASS_CH_FLAGS::bad_sublines);
  insert_choice_into_poset2(std::move(misfit), list);
  insert_choice_into_poset2(answer(CSEL, u'e', 0, 50), list);
  insert_choice_into_poset2(answer(CSEL, u'o', 9, 40), list);
  // Here rank is ignored: o with rank 9 and distance 40 precedes e with rank 0 and distance 50.
  // The flagged O comes last even with the smallest distance, 5.
  EXPECT_EQ(listing(list), "oeO");
}

// Coordinates grow downwards, so small letters fill 20 to 40, capitals 10 to 40, and descenders
// reach 50.
constexpr Sublines ruled{.baseline = 40, .x_line = 20, .cap_line = 10, .descender_line = 50};

// The group is a plain pointer obtained from the clump, so it must not be used after the box is
// gone, and a copied PlacedBox would still point to the first one's group. A temporary will do
// within a single expression.
struct PlacedBox {
  CLUMP clump;
  CLUMPGRP* group;

  PlacedBox(int top, int bottom) {
    clump.box = {0, top, 10, bottom};
    clump.sublines = ruled;
    group = clump.make_clumpgrp();
  }
};

TEST(SublineCheck, JudgesTopAndBottom) {
  const struct {
    char16_t ch;
    int top, bottom;
    bool lenient, misfit;
    // The expected bits add up. For g, 64 joins 1 | 2 when the bottom stops at 41 instead of
    // nearing 50. For a, a bottom of 41 passes but 43 adds 32. A c that reaches the cap line fails
    // with 8, unless leniency lets it pass as a tall letter with 4. A reject fails even then, with
    // no detail.
    int detail;
  } cases[] = {
      {u'g', 21, 49, false, false, 1 | 2}, {u'g', 21, 41, false, true, 1 | 2 | 64}, {u'a', 19, 41, false, false, 2},
      {u'a', 20, 43, false, true, 2 | 32}, {u'c', 10, 40, false, true, 2 | 8},      {u'c', 10, 40, true, false, 4},
      {u'H', 20, 40, false, true, 4 | 16}, {reject_char, 20, 40, true, true, 0},
  };
  for (const auto& c : cases) {
    const PlacedBox placed(c.top, c.bottom);
    Flags<SublineDetail> detail;
    EXPECT_EQ(CLASS_CH(CSEL, 0, c.ch).check_sublines(*placed.group, c.lenient, ruled, &detail), c.misfit) << int{c.ch};
    EXPECT_EQ(detail.bits(), c.detail) << int{c.ch};
  }
  // True means a misfit here as well: an x belongs in 20 to 40 and fails when its top is at 10.
  EXPECT_FALSE(verify_sublines(ravlin('x'), *PlacedBox(20, 40).group));
  EXPECT_TRUE(verify_sublines(ravlin('x'), *PlacedBox(10, 40).group));
}

TEST(SublineCheck, SwapsCaseOnlyWhereThatFits) {
  const PlacedBox small(20, 40);
  CLASS_CH c(CSEL, 0, u'C');
  EXPECT_TRUE(c.set_subline_flag(*small.group));
  EXPECT_TRUE(c.fiddle_subline_case(*small.group, ruled));
  EXPECT_TRUE(c.is(u'c') && !c.flag(CLASS_CH_FLAGS::bad_sublines));
  CLASS_CH a(CSEL, 0, u'A');
  // The box would suit a small a, but A is not swapped as C is, since its two cases differ in
  // shape.
  EXPECT_FALSE(a.fiddle_subline_case(*small.group, ruled));
}

TEST(SublineCheck, DerivesTheLinesThatALetterShows) {
  const auto shown = [](char16_t ch, int top, int bottom) {
    return CLASS_CH(CSEL, 0, ch).acceptable_sublines(40, *PlacedBox(top, bottom).group);
  };
  // The fields are baseline, x_line, cap_line and descender_line. A line that the letter does not
  // show is set to the baseline: H shows only its top, 11, and its bottom at 41 is near enough to
  // keep the baseline at 40.
  EXPECT_EQ(shown(u'H', 11, 41), (Sublines{40, 40, 11, 40}));
  EXPECT_EQ(shown(u'g', 19, 52), (Sublines{40, 19, 40, 52}));
  EXPECT_EQ(shown(u'c', 19, 40), (Sublines{40, 19, 19, 40})) << "it could be either case";
  EXPECT_EQ(shown(u'a', 10, 25), (Sublines{25, 10, 25, 25})) << "off the baseline";
  EXPECT_EQ(shown(u'2', 19, 40), std::nullopt) << "it could be an old-style figure";
  EXPECT_EQ(shown(u'.', 36, 40), std::nullopt);
}

TEST(SublineCheck, PrintedLettersFitTheirLine) {
  constexpr std::u16string_view text = u"Thequickbrownfxjmpsvlazydg,HM47.éü";
  const RenderedPage page = render_line(text, {.font = book_face, .tracking = 0.2f});
  const auto& truth = page.lines.front();
  // The heights are distances from the baseline, not positions. These lines are passed to the
  // check explicitly, because PlacedBox gives its clump the ruled ones.
  const Sublines lines = Sublines::from_heights(std::lround(truth.origin.y), std::lround(truth.x_height),
                                                std::lround(truth.cap_height), std::lround(truth.descender));
  ASSERT_EQ(page.glyphs.size(), text.size());
  for (const auto& glyph : page.glyphs) {
    const PlacedBox placed(glyph.box.top, glyph.box.bottom);
    const CLASS_CH choice(CSEL, 0, glyph.text);
    EXPECT_FALSE(choice.check_sublines(*placed.group, false, lines)) << choice.debug_short();
  }
}

class ItalicSlash : public testing::Test {
 protected:
  // The manager outlives the fixture, so fonts left in it would reach later tests.
  ~ItalicSlash() override { font_mgr.shutdown(); }

  // CSEL's answers for a stroke that rises 4 pixels for each to the right, after resolution in a font of that kind.
  std::string resolved(std::u16string_view answers, int italic_count, int baseline = 42) {
    FONT_STAT_LIST fonts;
    fonts.emplace_back()->italic_count = italic_count;
    fonts.front()->italic_slope.add(4);
    font_mgr.setup_font_list(fonts, {});

    std::vector<I2BOX> stairs;
    // Ten steps, each 3 wide and 4 high, move one pixel left and four down at a time. Together
    // they span 2 to 42, from the cap line to the default baseline.
    for (int i = 0; i < 10; ++i) stairs.emplace_back(12 - i, 2 + 4 * i, 15 - i, 6 + 4 * i);
    ClumpLine line = ClumpLine::of_boxes(stairs, Sublines::from_heights(baseline, 28, 40, 10));
    CLUMPGRP& group = line.group(0);
    int distance = 0;
    // Growing distances keep the answers in the order in which they were given.
    for (const char16_t ch : answers) group.choices.push_back(answer(CSEL, ch, 0, ++distance));
    group.top_choice = group.choices.front();
    resolve_italic_slash(1, line.clump(0), group, group.choices, false);
    EXPECT_EQ(group.top_choice, group.choices.front());
    return listing(group.choices);
  }
};

TEST_F(ItalicSlash, FollowsTheSlantOfTheFont) {
  EXPECT_EQ(resolved(u"lI7/", -5), "/7");
  EXPECT_EQ(resolved(u"/7", 5), "lI17");
  EXPECT_EQ(resolved(u"/l", 5), "l");
  EXPECT_EQ(resolved(u"l/", 0), "l/");
  EXPECT_EQ(resolved(u"/7", 5, 38), "/7") << "no letter hangs below the line";
}

}  // namespace
}  // namespace zelk::test
