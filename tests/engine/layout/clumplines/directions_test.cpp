/*
 * Checks how clumps are given a horizontal or vertical direction and how the pieces of a broken
 * character are joined. Most tests draw boxes, wrap them in a SearchedBlock and run either the
 * complete search or, after setup(), the joining step alone. In these tests search() returns true
 * when it settles on vertical text. Spacing is what tells rows from columns here, since the
 * characters themselves are identical squares.
 */
#include <gtest/gtest.h>

#include <tuple>

#include "engine/layout/clumplines/directions/clump_directions.h"
#include "engine/layout/clumplines/directions/fragment_joining.h"
#include "tests/engine/layout/clumplines/searched_block.h"

namespace zelk::test {
namespace {

// A hollow square of 36 pixels.
void add_character(std::vector<I2BOX>& inked, int x, int y) {
  // Two horizontal bars and two vertical ones, 3 thick and 33 apart, meet at the corners and so
  // form one connected outline.
  repeat_box(inked, {x, y, x + 36, y + 3}, {0, 33}, 2);
  repeat_box(inked, {x, y, x + 3, y + 36}, {33, 0}, 2);
}

TEST(ClumpDirections, OnlyColumnsAreVertical) {
  // A speck of 2 by 2 far from the text, which must stay undecided.
  std::vector<I2BOX> inked{{950, 20, 952, 22}};
  for (int line = 0; line < 5; ++line) {
    for (int place = 0; place < 10; ++place) {
      // Neighbours along a line are 41 - 36 = 5 apart, and lines are 62 - 36 = 26 apart. The
      // second block swaps the two axes and starts at y 500, which the loop below uses to
      // recognise columns.
      add_character(inked, 50 + 41 * place, 50 + 62 * line);
      add_character(inked, 550 + 62 * line, 500 + 41 * place);
    }
  }
  SearchedBlock block(inked);
  EXPECT_TRUE(block.search(asian_parse));
  // Two blocks of 50 characters and the speck, with nothing joined.
  ASSERT_EQ(block.clumps.size(), 101);
  for (const CLUMP& clump : block.clumps) {
    EXPECT_EQ(clump.pair, nullptr);
    const bool in_column = clump.box.top >= 500;
    const CLUMP_DIR direction = in_column ? CLUMP_DIR::vertical : CLUMP_DIR::horizontal;
    EXPECT_EQ(clump.text_direction(), clump.box.width() == 2 ? CLUMP_DIR::undecided : direction);
    if (clump.box.width() == 36) {
      // For a column the band runs across the page, so its top holds an x coordinate.
      EXPECT_EQ(clump.band_top, in_column ? clump.box.left : clump.box.top);
    }
  }
  EXPECT_FALSE(SearchedBlock(inked).search(asian_parse | ParseFlag::no_text_direction));
}

TEST(ClumpDirections, ASmallCellHasOneDirection) {
  std::vector<I2BOX> inked;
  for (int place = 0; place < 8; ++place) {
    for (int line = 0; line < 3; ++line) add_character(inked, 20 + 41 * place, 20 + 62 * line);
    add_character(inked, 600, 300 + 41 * place);
  }
  for (const REGN_TYPE type : {REGN_TYPE::TEXT, REGN_TYPE::CELL}) {
    SearchedBlock block(pixels_from_boxes(700, 700, inked));
    block.tree.page().type = type;
    // As plain text the single column is found beside the rows. In a cell the 24 characters in
    // rows outweigh the 8 in the column.
    EXPECT_EQ(block.search(asian_parse), type != REGN_TYPE::CELL);
  }
}

TEST(ClumpDirections, ThreeLeadersSideBySideMakeColumns) {
  std::vector<I2BOX> inked;
  add_character(inked, 100, 100);
  // Three leaders make columns up to a pitch of 74. Two are not enough, however close they are.
  for (const auto& [count, pitch, vertical] : {std::tuple{3, 74, true}, {3, 75, false}, {2, 50, false}}) {
    SearchedBlock block(inked);
    // The first leader stands below the middle of the character, at 100 + 18. The loop places
    // exactly count leaders.
    for (int x = 118; x < 118 + count * pitch; x += pitch) {
      RULE_LINE* leader = block.lines().emplace_back(POLY_SHAPE::vertical_line, F4COORD{x, 150}, F4COORD{x, 600}, 4);
      leader->box = {x - 2, 150, x + 2, 600};
      leader->dash_kind = DashKind::dotted;
    }
    EXPECT_EQ(block.search(asian_parse), vertical) << count << " leaders, " << pitch << " apart";
  }
}

TEST(ClumpDirections, SpecksFollowTheirTable) {
  POLY_REGN table({0, 0, 100, 100}, REGN_TYPE::CTAB);
  const auto add_cell = [&](Flags<CLUMP_FLAGS> flags) {
    POLY_REGN* cell = table.add_child(std::make_unique<POLY_REGN>(table.box, REGN_TYPE::CELL));
    CLUMP* clump = cell->add_child(std::make_unique<POLY_REGN>(table.box, REGN_TYPE::TEXT))->clumps.emplace_back();
    clump->flags = flags;
    return clump;
  };
  const CLUMP* speck = add_cell(CLUMP_FLAGS::no_direction);
  add_cell(CLUMP_FLAGS::vertical_text);
  // The only neighbour with a direction is vertical, so the speck becomes vertical. After a
  // horizontal clump is added the vote is tied at one each, and the flag must be taken back.
  vote_table_cell_clump_flag(table);
  EXPECT_TRUE(speck->flag(CLUMP_FLAGS::vertical_text));
  add_cell({});
  vote_table_cell_clump_flag(table);
  EXPECT_FALSE(speck->flag(CLUMP_FLAGS::vertical_text));
}

TEST(FragmentJoining, PiecesOfOneCharacterBecomeOneClump) {
  // Strokes that touch already form one outline, so the corner in the first case is a single piece
  // before joining. Pieces one above the other join in Asian text but stay apart in Arabic text,
  // whereas pieces side by side join in both. The bars join each other but neither neighbour,
  // which leaves three of the four clumps.
  const struct {
    const char* name;
    std::vector<I2BOX> inked;
    int asian_clumps;
    int arabic_clumps;
  } cases[] = {
      {"dot in a corner", {{100, 100, 104, 136}, {100, 132, 136, 136}, {120, 110, 125, 115}}, 1, 1},
      {"crossing boxes", {{100, 100, 104, 136}, {100, 132, 130, 136}, {115, 90, 140, 120}}, 1, 1},
      {"radical beside its body", {{100, 104, 110, 134}, {112, 100, 136, 138}}, 1, 1},
      {"radical above its body", {{104, 100, 140, 110}, {100, 112, 144, 140}}, 1, 2},
      {"bars between two characters",
       {{50, 100, 86, 136}, {96, 102, 132, 106}, {96, 130, 132, 134}, {142, 100, 178, 136}},
       3,
       3},
      {"stacked strokes", {{104, 100, 132, 104}, {100, 108, 136, 112}}, 1, 2},
      {"two characters", {{100, 100, 136, 136}, {138, 99, 174, 137}}, 2, 2},
  };
  for (const auto& c : cases) {
    for (const bool asian : {true, false}) {
      SearchedBlock block(c.inked);
      join_fragments(block.setup(asian ? asian_parse : ParseFlag::arabic), block.clumps);
      EXPECT_EQ(block.clumps.size(), asian ? c.asian_clumps : c.arabic_clumps) << c.name << ", Asian " << asian;
    }
  }
}

TEST(FragmentJoining, JoinedDotIsReadAgain) {
  SearchedBlock block(std::vector<I2BOX>{{100, 104, 110, 134}, {112, 100, 136, 138}});
  block.read_all_as(u'.');
  join_fragments(block.setup(asian_parse), block.clumps);
  // The old reading '.' belonged to the pieces and must not be kept for the joined shape.
  EXPECT_EQ(block.clumps.front()->first_char(), u'X');
}

}  // namespace
}  // namespace zelk::test
