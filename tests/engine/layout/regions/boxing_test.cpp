/*
 * Runs the boxing of regions on made-up pages and checks the outlines, types and lists it leaves.
 * BoxedPage adds pictures with ink and text with votes to a RegionPage, and boxize passes the
 * page's lists to the whole driver; some tests call a single stage instead. Tests that try several
 * layouts make a new BoxedPage for each one, because boxing changes the regions in place. The last
 * test checks on random pages that the lists and the tree still agree.
 */
#include <gtest/gtest.h>

#include <random>
#include <set>

#include "engine/layout/regions/boxing/closing_stages.h"
#include "engine/layout/regions/boxing/driver.h"
#include "engine/layout/regions/boxing/shaping/outline_consolidation.h"
#include "engine/layout/regions/boxing/shaping/rule_absorption.h"
#include "tests/support/outlines.h"
#include "tests/support/region_page.h"

namespace zelk::test {
namespace {

struct BoxedPage : RegionPage {
  // The region starts with the box of the first ink rectangle alone, while each rectangle, the
  // first included, becomes a child outline. The ink must therefore not be empty, and boxing has
  // to grow the region over the rest.
  POLY_REGN& add_picture(const std::vector<I2BOX>& ink, REGN_TYPE type = REGN_TYPE::PICT) {
    POLY_REGN& picture = add_other(ink.front(), type);
    for (const I2BOX& box : ink) picture.add_child(rectangle_outline(box));
    return picture;
  }

  POLY_REGN& add_voted_text(const std::vector<LineSpec>& lines, int vote) {
    POLY_REGN& region = add_text(lines);
    for (BK_LINE& line : bk_lines(region.textlines)) {
      for (CLUMP& clump : line.clumps) {
        clump.line_vote = vote;
        // The region owns the outline as its child, and the clump is handed the pointer that
        // add_child returns, so both refer to the same object.
        clump.add_outline(region.add_child(rectangle_outline(clump.box)));
      }
    }
    return region;
  }

  void boxize(const BlockingOptions& options = {}) {
    PIXELS image(page.width, page.height, 1, page.dpi, page.dpi);
    DLIST<BK_WORD> words;
    float skew = 0;
    boxize_regions({image, nullptr, tree, text, other, words, columns, nullptr, skew}, options);
  }
};

struct Boxing : testing::Test, BoxedPage {};

constexpr int sure = 100;

TEST_F(Boxing, TextStepsAroundAPicture) {
  const POLY_REGN& picture = add_picture({{200, 270, 800, 720}});
  // Ten lines stand to the right of the picture, at baselines 300 to 750, and five lines of double
  // length run below it from 800. Together they form an L, hence the six corners expected.
  std::vector<LineSpec> lines = paragraph({840, 300, 40}, 10);
  std::ranges::copy(paragraph({200, 800, 80}, 5), std::back_inserter(lines));
  const POLY_REGN& body = add_voted_text(lines, sure);
  boxize();
  EXPECT_EQ(body.count, 6);
  EXPECT_EQ(body.intersect(picture), 0);
  for (const TEXT_LINE& line : body.textlines) EXPECT_TRUE(body.contains(line.box));
  EXPECT_EQ(picture.box, I2BOX(200, 270, 800, 720));
}

TEST_F(Boxing, AGraphicSwallowsStrayMarksButNotItsCaption) {
  const POLY_REGN& chart =
      add_picture({{200, 200, 220, 1000}, {1180, 200, 1200, 1000}, {200, 1000, 1200, 1020}}, REGN_TYPE::GRPH);
  // The marks stand in the open middle of the U that the ink draws, touching none of it. Their low
  // vote of 5 is what separates them from the caption, which is voted sure and lies below the
  // base.
  const POLY_REGN& marks = add_voted_text({{600, 600, 3}}, 5);
  const POLY_REGN& caption = add_voted_text({{300, 1080, 30}}, sure);
  boxize();
  EXPECT_EQ(marks.type, REGN_TYPE::CGRR);
  EXPECT_EQ(marks.parent, &chart);
  ASSERT_EQ(text.size(), 1);
  EXPECT_EQ(text.front(), &caption);
}

TEST_F(Boxing, AGraphicIsNotchedAroundRealText) {
  // The crossbar is at the top with 200 and at the bottom with 900, so the opening faces down and
  // then up. The text is placed to run into that opening, and either way the outline is a U with
  // eight corners.
  for (const int bar_top : {200, 900}) {
    BoxedPage boxed;
    const POLY_REGN& arch =
        boxed.add_picture({{200, 200, 500, 1200}, {1300, 200, 1600, 1200}, {500, bar_top, 1300, bar_top + 300}});
    const POLY_REGN& body = boxed.add_voted_text(paragraph({580, bar_top == 200 ? 660 : 220}, 12), sure);
    boxed.boxize();
    ASSERT_EQ(boxed.other.size(), 1);
    EXPECT_EQ(arch.count, 8);
    EXPECT_EQ(arch.intersect(body), 0);
    for (const POLY_BASE& ink : arch.children) EXPECT_TRUE(arch.contains(ink.box));
  }
}

TEST_F(Boxing, TextIsCutBackFromATable) {
  add_other({600, 200, 1500, 900}, REGN_TYPE::TABL);
  const POLY_REGN& body = add_voted_text(paragraph({200, 300}, 4), sure);
  boxize();
  EXPECT_EQ(body.textlines.size(), 4);
  // The lines would reach 836, but the table begins at 600 and keeps its place, so the text has to
  // end just short of it.
  EXPECT_NEAR(body.box.right, 595, 5);
}

TEST_F(Boxing, TextCloseAboveATableKeepsTheLettersThatReachIntoIt) {
  add_other({200, 305, 1500, 900}, REGN_TYPE::TABL);
  const POLY_REGN& label = add_voted_text({{100, 300, 40}}, sure);
  BK_LINE& line = *bk_line(*label.textlines.front());
  // Letter 20 starts at 100 + 20 * 16 = 420, over the table, and now dips 3 pixels below its top
  // at 305. The first letter goes far deeper but stands left of the table's edge at 200. Neither
  // may be dropped from the line.
  line.clumps.begin()[20]->box.bottom = 308;  // a "p"
  line.clumps.front()->box.bottom = 340;      // an initial beside the table
  boxize();
  EXPECT_EQ(line.clumps.size(), 40);
  EXPECT_GT(label.box.right, 700);
}

TEST_F(Boxing, AGridWithoutTextIsAPictureOnlyOnAPdfPage) {
  for (const bool textual_pdf : {false, true}) {
    BoxedPage boxed;
    const POLY_REGN& empty = boxed.add_picture({{200, 1000, 1200, 1500}}, REGN_TYPE::TABL);
    const POLY_REGN& filled = boxed.add_picture({{100, 200, 1500, 700}}, REGN_TYPE::TABL);
    boxed.add_voted_text(paragraph({200, 300}, 4), sure);
    boxed.boxize({.parse_flags{}, .textual_pdf = textual_pdf});
    EXPECT_EQ(empty.type, textual_pdf ? REGN_TYPE::PICT : REGN_TYPE::TABL);
    EXPECT_EQ(filled.type, REGN_TYPE::TABL);
  }
}

TEST_F(Boxing, AColourContainerOfGraphicsBecomesOnePicture) {
  POLY_REGN& container = *root().add_child(std::make_unique<POLY_REGN>(I2BOX(100, 100, 1500, 900)));
  container.set_region_flag(REGN_FLAGS::color_container);
  // Each picture is moved from the page into the container, which then owns it. The container
  // itself was put in the tree alone, so boxing has to enter it in the list of other regions.
  for (const int left : {200, 900}) container.add_child(take_from_list(&add_picture({{left, 200, left + 400, 800}})));
  boxize();
  ASSERT_EQ(other.size(), 1);
  EXPECT_EQ(other.front(), &container);
  EXPECT_EQ(container.type, REGN_TYPE::PICT);
}

TEST_F(Boxing, CrossingFramesAreCutBackOrFolded) {
  add_other({100, 100, 600, 600}, REGN_TYPE::BOXR);
  // This frame overlaps the first by 3 columns and is cut back from 597 to 600. The next one
  // overlaps the first by 4 rows, and of the three frames two remain.
  const POLY_REGN& beside = add_other({597, 100, 800, 600}, REGN_TYPE::BOXR);
  add_other({200, 596, 400, 700}, REGN_TYPE::BOXR);
  fit_box_regions(other);
  EXPECT_EQ(other.size(), 2);
  EXPECT_EQ(beside.box.left, 600);
}

TEST_F(Boxing, MergingKeepsBothArmsOfAUShape) {
  POLY_REGN& cup = add_other({100, 100, 200, 600}, REGN_TYPE::GRPH);
  add_boxes_to_outline(cup, {{100, 500, 600, 600}, {500, 100, 600, 600}});
  // The picture covers the base of the cup from 550 to 600 and hangs out below it down to 700. The
  // merged area thus grows by 100 * 100 only; taking the bounding box would also fill the space
  // between the arms.
  add_other({300, 550, 400, 700}, REGN_TYPE::PICT);
  const int area = cup.area;
  merge_intersecting_graphics(other);
  EXPECT_EQ(other.size(), 1);
  EXPECT_EQ(cup.area, area + 100 * 100);
}

TEST_F(Boxing, ConsolidationFillsOnlyTheEmptyNotches) {
  POLY_REGN& shape = add_other({300, 100, 900, 1000}, REGN_TYPE::GRPH);
  // Within the square from 100 to 1000 this leaves two notches on the left, at 300 to 400 and 800
  // to 1000, and one at the upper right. The text stands in the lower left one, so that 200 by 200
  // corner must stay open.
  add_boxes_to_outline(shape, {{100, 100, 300, 300}, {100, 400, 300, 800}, {900, 200, 1000, 1000}});
  add_text({{120, 900, 5}});
  consolidate_region_outline(shape, page);
  EXPECT_EQ(shape.count, 6);
  EXPECT_EQ(shape.area, 900 * 900 - 200 * 200);
}

TEST_F(Boxing, AGraphicAbsorbsTheRulesAlongIt) {
  const POLY_REGN& picture = add_other({200, 200, 800, 800}, REGN_TYPE::PICT);
  add_rule({200, 182, 800, 185}, POLY_SHAPE::horizontal_rule);
  // This rule is 25 pixels from the picture and stays on the page, while the one above, 15 away,
  // is absorbed and raises the picture's top to 182.
  const RULE_LINE& far = add_rule({825, 200, 828, 800}, POLY_SHAPE::vertical_rule);
  absorb_graphic_rule_lines(page);
  EXPECT_EQ(picture.box, I2BOX(200, 182, 800, 800));
  ASSERT_EQ(root().lines.size(), 1);
  EXPECT_EQ(root().lines.front(), &far);
}

TEST(BoxingOfRandomLayouts, EndsWithEveryListedRegionOnceInTheTree) {
  const BlockingOptions modes[] = {{},
                                   {.parse_flags{}, .colour_parse = true},
                                   {.parse_flags = ParseFlag::japanese, .vertical = true},
                                   {.parse_flags = ParseFlag::mrc_extension, .textual_pdf = true}};
  const REGN_TYPE types[] = {REGN_TYPE::GRPH, REGN_TYPE::PICT, REGN_TYPE::GRPH, REGN_TYPE::BOXR, REGN_TYPE::TABL};
  for (unsigned seed = 0; seed < 200; ++seed) {
    SCOPED_TRACE(seed);
    // Seeding anew for each page lets a failure be repeated from the traced seed alone, without
    // running the pages before it.
    std::mt19937 random(seed);
    const auto below = [&](int limit) { return static_cast<int>(random() % limit); };
    BoxedPage boxed;
    for (int count = below(9); count > 0; --count) {
      const I2COORD origin{below(1000), below(1500)};
      std::vector<I2BOX> ink(1 + below(6));
      for (I2BOX& box : ink)
        box = I2BOX{0, 0, 5 + below(400), 5 + below(400)}.moved(origin + I2COORD{below(600), below(600)});
      boxed.add_picture(ink, types[below(5)]);
      std::vector<LineSpec> lines = paragraph({below(1200), 100 + below(1800), 1 + below(20)}, 1 + below(8));
      for (LineSpec& line : lines) line.left += below(3) * below(200);
      boxed.add_voted_text(lines, below(3) * below(20));
    }
    boxed.boxize(modes[seed % std::size(modes)]);

    std::set<const POLY_BASE*> nodes;
    for (const POLY_BASE& top : boxed.tree) for_each_in_tree(top, [&](const POLY_BASE& node) { nodes.insert(&node); });
    for (const POLY_BASE_ILIST* list : {&boxed.text, &boxed.other}) {
      for (const POLY_BASE& region : *list) {
        // Erasing yields 1 only for a node that is in the tree and was not met before, so this
        // catches a listed region that has left the tree as well as one listed twice, in the same
        // list or across both.
        ASSERT_EQ(nodes.erase(&region), 1u);
        EXPECT_TRUE(!region.parent || region.parent->children.contains(&region));
      }
    }
  }
}

}  // namespace
}  // namespace zelk::test
