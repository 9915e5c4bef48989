#include <gmock/gmock.h>

#include <array>

#include "engine/face/zelk.h"
#include "engine/postprocess/lines/vote_records.h"
#include "tests/support/typed_page.h"

namespace zelk {
namespace {

using ::testing::ElementsAre;
using ::testing::UnorderedElementsAre;
using Ends = std::array<int, 4>;

class LineVote : public ::testing::Test, public test::TypedPage {
 protected:
  std::vector<Ends> vote() {
    EXPECT_EQ(VoteLines(&page, &tree, &regions, nullptr), RECERR::ok);
    std::vector<Ends> ends;
    for (const RLINE& line : page.lines()) ends.push_back({line.x1, line.y1, line.x2, line.y2});
    return ends;
  }

  POLY_BASE_ILIST regions;
};

TEST_F(LineVote, AGridFoundTwiceYieldsEachLineOnce) {
  for (const int at : {100, 500}) {
    add_page_line({100, at}, {500, at});
    add_page_line({at, 100}, {at, 500});
    add_rule({100, at + 1}, {500, at + 1});
    add_rule({at + 1, 100}, {at + 1, 500});
  }
  EXPECT_THAT(vote(), ElementsAre(Ends{500, 100, 500, 500}, Ends{100, 100, 100, 500}, Ends{100, 500, 500, 500},
                                  Ends{100, 100, 500, 100}));
}

TEST_F(LineVote, PromotesOnlyLongRunsOfRules) {
  add_rule({100, 100}, {159, 100});
  add_rule({100, 200}, {160, 200});
  add_rule({100, 300}, {140, 300});
  add_rule({151, 300}, {190, 300});
  add_rule({100, 400}, {140, 400});
  add_rule({152, 400}, {190, 400});
  add_rule({100, 500}, {900, 500}).shape = POLY_SHAPE::underline;
  add_rule({100, 600}, {900, 600});
  add_rule({200, 603}, {230, 603});
  add_rule({1000, 100}, {1000, 145});
  add_rule({1100, 100}, {1100, 144});
  EXPECT_THAT(vote(), UnorderedElementsAre(Ends{100, 200, 160, 200}, Ends{100, 300, 190, 300}, Ends{100, 600, 900, 600},
                                           Ends{1000, 100, 1000, 145}));
}

TEST_F(LineVote, RulesLengthenALineUnlessAZoneEdgeLiesBetween) {
  page.SetOCRZoneRect(0, {295, 250, 900, 400});
  for (const int y : {100, 300}) {
    add_page_line({300, y}, {800, y});
    add_rule({260, y}, {292, y});
  }
  EXPECT_THAT(vote(), UnorderedElementsAre(Ends{260, 100, 800, 100}, Ends{300, 300, 800, 300}));
}

TEST_F(LineVote, AThickLineMovesOntoTheRuleInsideIt) {
  add_page_line({100, 300}, {800, 300}, 18);
  add_rule({150, 309}, {750, 309}, 3);
  EXPECT_THAT(vote(), ElementsAre(Ends{100, 309, 800, 309}));
  EXPECT_EQ(page.Line(0).width, 3);
}

TEST_F(LineVote, ABarWithWordsInsideBecomesItsEdges) {
  add_page_line({100, 300}, {800, 300}, 60);
  type(200, 315, u"Heading");
  add_rule({100, 900}, {110, 900});
  EXPECT_THAT(vote(), ElementsAre(Ends{100, 326, 800, 326}, Ends{100, 274, 800, 274}));
}

TEST_F(LineVote, AnOvershootIntoAWordIsCutAtTheCrossing) {
  add_page_line({300, 100}, {300, 900});
  add_page_line({200, 300}, {900, 300});
  add_page_line({200, 500}, {900, 500});
  add_page_line({600, 290}, {600, 540});
  type(200, 315, u"word");
  type(580, 545, u"low");
  EXPECT_THAT(vote(), UnorderedElementsAre(Ends{300, 100, 300, 900}, Ends{300, 300, 900, 300}, Ends{200, 500, 900, 500},
                                           Ends{600, 290, 600, 500}));
}

TEST_F(LineVote, TheProfileTestCutsAnEndWithoutInk) {
  add_page_line({100, 300}, {900, 300});
  add_page_line({300, 200}, {300, 900});
  add_page_line({500, 200}, {500, 900});
  for (const tagRECT ink : {tagRECT{100, 299, 900, 301}, tagRECT{299, 300, 301, 900}, tagRECT{499, 200, 501, 900}}) {
    page.GetImage(IMAGEINDEX::bilevel)->FillRect(&ink, 1);
  }
  THRESHOLD& use_profile = *THRESHOLD::find("postprocess_Lines_UseBWtoChop").at(0);
  use_profile.set_from_text("1");
  EXPECT_THAT(vote(),
              UnorderedElementsAre(Ends{100, 300, 900, 300}, Ends{300, 300, 300, 900}, Ends{500, 200, 500, 900}));
  use_profile.reset();
}

TEST_F(LineVote, WordsExplainALineOrPartItWhereTheRulesDo) {
  type(400, 315, u"word");
  const auto record = [](int left, int right, int y, VoteState state = VoteState::accepted) {
    return CVoteLine({.x1 = left, .y1 = y, .x2 = right, .y2 = y, .width = 2, .flags = {}}, LineDirection::horizontal,
                     state);
  };
  VoteGroups groups{{record(410, 470, 290)},
                    {record(390, 490, 314)},
                    {record(100, 900, 292), record(100, 380, 292, VoteState::candidate),
                     record(500, 900, 292, VoteState::candidate)}};
  check_lines_in_words(DirectedPage(page, LineDirection::horizontal), groups);
  EXPECT_TRUE(groups[0][0].page_line().flags.has(within_words));
  EXPECT_EQ(groups[1][0].kind(), LineKind::underline);
  EXPECT_EQ(groups[2].front().end.along, 380);
  EXPECT_TRUE(groups[2].back().accepted());
  EXPECT_EQ(groups[2].back().start.along, 500);
}

TEST_F(LineVote, OnlyABoxWithoutRulesGetsFrameEdges) {
  regions.push_back(root.add_child(std::make_unique<POLY_REGN>(I2BOX{100, 100, 400, 300}, REGN_TYPE::BOXR)));
  POLY_REGN* ruled = root.add_child(std::make_unique<POLY_REGN>(I2BOX{600, 100, 900, 300}, REGN_TYPE::BOXR));
  ruled->unit_width = 2;
  regions.push_back(ruled);
  EXPECT_THAT(vote(), UnorderedElementsAre(Ends{100, 100, 400, 100}, Ends{100, 300, 400, 300}, Ends{100, 100, 100, 300},
                                           Ends{400, 100, 400, 300}));
}

TEST_F(LineVote, ARenderedPageTakesItsRulesUnvoted) {
  page.Attach(IMAGEINDEX::palette, std::make_shared<CImage>(ImageSize{8, 8}, Resolution{}, 8));
  page.InsertOCRZone(-1, CZone(ZONETYPE::table, {100, 100, 500, 300}));
  add_rule({100, 100}, {130, 100}).shape = POLY_SHAPE::horizontal_border;
  add_rule({100, 300}, {130, 300}).shape = POLY_SHAPE::horizontal_border;
  EXPECT_THAT(vote(), UnorderedElementsAre(Ends{100, 300, 130, 300}, Ends{100, 100, 130, 100}));
  for (const RLINE& line : page.lines()) EXPECT_EQ(line.kind, line.y1 == 100 ? LineKind::plain : LineKind::border);
}

TEST_F(LineVote, LinesSurviveACallWithoutRegionsOrImage) {
  add_page_line({100, 100}, {500, 100});
  EXPECT_EQ(VoteLines(&page, nullptr, nullptr, nullptr), RECERR::ok);
  EXPECT_EQ(VoteLines(nullptr, &tree, &regions, nullptr), RECERR::invalid_page_handle);
  page.DropImage(IMAGEINDEX::bilevel);
  EXPECT_EQ(VoteLines(&page, &tree, &regions, nullptr), RECERR::no_image);
  EXPECT_EQ(page.LineCount(), 1);
}

}  // namespace
}  // namespace zelk
