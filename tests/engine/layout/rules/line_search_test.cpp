/*
 * Runs the whole line search on drawn or rendered sheets and checks the tree it leaves behind. A
 * test puts ink on a Sheet, calls search, and then asks for the rules, regions and letters found.
 * The search traces the image into a new tree, changes that tree in place and has its links
 * checked, so each test that searches also tests the soundness of the tree. The image itself is
 * kept and serves to show that no ink was lost. The last test merges rule lines directly, without
 * a sheet.
 */
#include "engine/layout/rules/removal/line_search.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <random>
#include <set>
#include <tuple>

#include "engine/layout/rules/removal/rule_line_joining.h"
#include "host/page/page.h"
#include "tests/support/outline_trees.h"
#include "tests/support/rendered_text.h"

namespace zelk::test {
namespace {

using enum POLY_SHAPE;
using Kinds = std::map<POLY_SHAPE, int>;

constexpr int stroke = 4;

// A sheet to draw on, and what the line search makes of it.
class Sheet {
 public:
  void ink(const I2BOX& box) { image.fill(to_rect(box), 1); }
  void frame(const I2BOX& box) { grid(box, 1, 1); }
  // The box gives the left and top edges of the outermost strokes, so the ink reaches four pixels
  // further to the right and down. A grid on {100, 100, 1000, 700} with three columns has uprights
  // at 100, 400, 700 and 1000 and ends at x = 1004.
  void grid(const I2BOX& box, int columns, int rows) {
    for (int row = 0; row <= rows; ++row) {
      const int y = box.top + row * box.height() / rows;
      ink({box.left, y, box.right + stroke, y + stroke});
    }
    for (int column = 0; column <= columns; ++column) {
      const int x = box.left + column * box.width() / columns;
      ink({x, box.top, x + stroke, box.bottom});
    }
  }
  // Stands for a letter with one hole, 20 by 30 pixels with walls of five.
  void ring(int x, int y) {
    ink({x, y, x + 20, y + 30});
    image.fill({x + 5, y + 5, x + 15, y + 25}, 0);
  }

  // Ink and the data of host_page must be in place before this call. It traces the image anew, so
  // pointers into an earlier tree become invalid.
  void search(LineModes modes = {}, RULE_LINE_LIST* given = nullptr) {
    tree_.emplace(image);
    tree_->pixels().get_cimage()->SetParentPage(&host_page);
    find_line_outlines(tree_->pixels(), page().children, nullptr, modes, given);
    check_tree_is_sound();
  }

  POLY_REGN& page() { return tree_->page(); }

  std::vector<POLY_REGN*> regions(REGN_TYPE type) {
    std::vector<POLY_REGN*> found;
    for_each_in_tree(page(), [&](POLY_BASE& node) {
      if (POLY_REGN* region = region_of_type(&node, type)) found.push_back(region);
    });
    return found;
  }

  // Regions found by the search keep lines of their own, so the whole tree is walked and not just
  // the page.
  std::vector<RULE_LINE*> rules() {
    std::vector<RULE_LINE*> found;
    for_each_in_tree(page(), [&](POLY_BASE& node) {
      if (node.is_region()) std::ranges::copy(node.as<POLY_REGN>()->lines.pointers(), std::back_inserter(found));
    });
    return found;
  }

  Kinds kinds() {
    Kinds count;
    for (const RULE_LINE* rule : rules()) ++count[rule->shape];
    return count;
  }

  // The black outlines in the subtree that are no lines and no specks.
  static std::vector<POLY_BASE*> letters(POLY_BASE& root) {
    std::vector<POLY_BASE*> found;
    for_each_in_tree(root, [&](POLY_BASE& node) {
      // Holes have negative area and fail the same test as specks. A line that was not recognised
      // is counted as a letter here, and several tests rely on that.
      if (node.is_step() && node.area > 40 && !node.flag(POLY_FLAGS::rule_piece)) found.push_back(&node);
    });
    return found;
  }

  // Compares the picture of the tree with the ink that was drawn, which shows pixels lost or added
  // by cutting.
  bool renders_as_drawn() { return art_of(render_tree(page(), image.x_size(), image.y_size())) == art_of(image); }

  CPage host_page;
  PIXELS image{1700, 900, 1};

 private:
  // A rule points to outlines that the tree owns, so one deleted from the tree must also leave the
  // rule. The addresses are gathered first, and a member is looked up among them before its flag
  // is read, as a stale pointer must not be followed.
  void check_tree_is_sound() {
    std::set<const POLY_BASE*> alive;
    for_each_in_tree(page(), [&](POLY_BASE& node) {
      alive.insert(&node);
      for (const POLY_BASE& child : node.children) EXPECT_EQ(child.parent, &node);
    });
    for (const RULE_LINE* rule : rules()) {
      for (const POLY_BASE& member : rule->members) {
        ASSERT_TRUE(alive.contains(&member));
        EXPECT_TRUE(member.flag(POLY_FLAGS::rule_piece));
      }
    }
  }

  // Empty until the first search, so page() and the queries built on it must not be called before.
  std::optional<OutlineTree> tree_;
};

TEST(LineSearch, LeavesPlainTextAlone) {
  for (const char* font : {serif, sans_bold}) {
    Sheet sheet;
    sheet.image = bilevel_pixels(render_line(u"I fill all Illinois mills - HALT", {.font = font}));
    sheet.search();
    EXPECT_EQ(sheet.kinds(), Kinds{});
    EXPECT_TRUE(sheet.renders_as_drawn());
  }
}

// As thin as a rule, but there is a letter on either side.
TEST(LineSearch, SparesTheEmDashOfALightFace) {
  for (const bool between_letters : {false, true}) {
    Sheet sheet;
    sheet.ring(200, 300);
    // The dash has an area of 120, more than a speck, so it is missing from the letters only if it
    // was taken for a line. The gaps to the rings are three pixels.
    sheet.ink({223, 318, 283, 320});
    if (between_letters) sheet.ring(286, 300);
    sheet.search();
    EXPECT_EQ(Sheet::letters(sheet.page()).size(), between_letters ? 3u : 1u);
  }
}

// The sides of a thin, bent frame are cut into several pieces. One that lies in a corner is deleted with it.
TEST(LineSearch, ARuleForgetsThePieceThatIsDeletedFromACorner) {
  Sheet sheet;
  for (const I2BOX& piece : std::initializer_list<I2BOX>{{39, 1, 40, 41},
                                                         {0, 0, 39, 1},
                                                         {0, 40, 32, 41},
                                                         {1, 26, 2, 38},
                                                         {0, 9, 1, 21},
                                                         {0, 29, 1, 41},
                                                         {0, 0, 1, 6},
                                                         {34, 37, 38, 38},
                                                         {36, 40, 40, 41},
                                                         {1, 6, 2, 9},
                                                         {1, 21, 2, 24},
                                                         {32, 39, 34, 40},
                                                         {0, 24, 1, 26},
                                                         {38, 35, 39, 37},
                                                         {33, 38, 34, 39},
                                                         {38, 39, 40, 40},
                                                         {0, 39, 2, 40},
                                                         {1, 6, 3, 7}}) {
    sheet.ink(piece.moved({50, 50}));
  }
  sheet.search();
  // The real check is in search, which looks for members that no longer exist. Without a rule it
  // would have nothing to look at.
  EXPECT_FALSE(sheet.rules().empty());
}

TEST(LineSearch, FreesLettersFromTheirUnderline) {
  for (const double slope : {0.0, 0.017}) {
    Sheet sheet;
    const auto row_at = [&](int x) { return 300 + static_cast<int>((x - 200) * slope); };
    for (int x = 200; x < 800; ++x) sheet.ink({x, row_at(x), x + 1, row_at(x) + stroke});
    for (int x = 240; x < 760; x += 100) {
      sheet.ring(x, row_at(x) - 38);
      // The stem overlaps the ring by two rows, crosses the underline and shows 12 rows below it.
      // From 38 rows above the line to 16 below its top makes the height of 54.
      sheet.ink({x, row_at(x) - 10, x + 5, row_at(x) + 16});
    }
    sheet.search();
    EXPECT_EQ(sheet.kinds(), (Kinds{{horizontal_line, 1}}));
    const std::vector<POLY_BASE*> letters = Sheet::letters(sheet.page());
    EXPECT_EQ(letters.size(), 6u);
    for (const POLY_BASE* letter : letters) {
      EXPECT_EQ(letter->box.height(), 54);
      EXPECT_EQ(letter->children.size(), 1);
    }
  }
}

TEST(LineSearch, LeavesUnderlinedPrintWithItsDescenders) {
  const RenderedPage print = render_line(u"gypsy jumping", {.font = sans, .tracking = 0.05f});
  Sheet plain;
  plain.image = bilevel_pixels(print);
  plain.search();
  // Top, bottom and number of holes.
  const auto shapes = [](Sheet& sheet) {
    std::multiset<std::tuple<int, int, int>> found;
    for (const POLY_BASE* letter : Sheet::letters(sheet.page())) {
      found.emplace(letter->box.top, letter->box.bottom, letter->children.size());
    }
    return found;
  };
  I2BOX word;
  int baseline = max_coordinate;
  for (const POLY_BASE* letter : Sheet::letters(plain.page())) {
    word |= letter->box;
    // Dots are too low to count. Among the taller shapes the smallest bottom is taken, since
    // descenders reach further down.
    if (letter->box.height() > 15) baseline = std::min<int>(baseline, letter->box.bottom);
  }

  Sheet underlined;
  underlined.image = bilevel_pixels(print);
  // Two rows of ink, three below the baseline, so the line runs through the descenders but clears
  // the other letters.
  underlined.ink({word.left - 5, baseline + 3, word.right + 5, baseline + 5});
  underlined.search(LineMode::ignore_regions);
  EXPECT_EQ(underlined.kinds(), (Kinds{{horizontal_line, 1}}));
  EXPECT_EQ(shapes(underlined), shapes(plain));
}

TEST(LineSearch, TakesStoutBarForUnderlineOnlyBelowPdfLetter) {
  // The letter is 30 high, so it ends at 290 or at 230. The bar begins at 300, which is 10 or 70
  // rows below it.
  for (const auto& [letter_top, lines] : {std::pair(260, 1), std::pair(200, 0)}) {
    Sheet sheet;
    LETTER letter;
    letter.left = 220;
    letter.top = static_cast<decltype(letter.top)>(letter_top);
    letter.width = letter.height = 30;
    sheet.host_page.pdf().letters = std::make_shared<CLetterCont>();
    sheet.host_page.pdf().letters->Attach({letter});
    sheet.ink({200, 300, 330, 312});
    sheet.search(LineMode::spare_short_dashes);
    EXPECT_EQ(sheet.kinds()[horizontal_line], lines);
    EXPECT_TRUE(sheet.renders_as_drawn());
  }
}

TEST(LineSearch, MakesTableOfGridAndGivesEachCellItsText) {
  Sheet sheet;
  sheet.grid({100, 100, 1000, 700}, 3, 3);
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) {
      sheet.ring(200 + 300 * column, 180 + 200 * row);
      sheet.ring(260 + 300 * column, 270 + 200 * row);  // stands on the rule
    }
  }
  sheet.search();
  EXPECT_EQ(sheet.kinds(), (Kinds{{horizontal_border, 4}, {vertical_border, 4}}));
  ASSERT_EQ(sheet.regions(REGN_TYPE::CTAB).size(), 1u);
  EXPECT_EQ(sheet.regions(REGN_TYPE::CELL).size(), 9u);
  for (POLY_REGN* cell : sheet.regions(REGN_TYPE::CELL)) {
    EXPECT_EQ(cell->parent, sheet.regions(REGN_TYPE::CTAB)[0]);
    EXPECT_EQ(Sheet::letters(*cell).size(), 2u);
  }
}

TEST(LineSearch, FindsMergedCells) {
  Sheet sheet;
  sheet.frame({100, 100, 1000, 700});
  // The upper row of the frame has no uprights and forms one cell as wide as three. With the two
  // rows of three below it, that makes seven.
  sheet.grid({100, 300, 1000, 700}, 3, 2);
  sheet.search();
  const std::vector<POLY_REGN*> cells = sheet.regions(REGN_TYPE::CELL);
  ASSERT_EQ(cells.size(), 7u);
  EXPECT_NEAR(cells[0]->box.width(), 900, 2);
}

TEST(LineSearch, MakesBoxOfLoneFrame) {
  Sheet sheet;
  sheet.frame({100, 100, 700, 500});
  sheet.ring(300, 300);
  sheet.ring(900, 300);
  sheet.search();
  EXPECT_EQ(sheet.kinds(), (Kinds{{horizontal_border, 2}, {vertical_border, 2}}));
  ASSERT_EQ(sheet.regions(REGN_TYPE::BOXR).size(), 1u);
  EXPECT_EQ(Sheet::letters(*sheet.regions(REGN_TYPE::BOXR)[0]).size(), 1u);
}

TEST(LineSearch, MakesBoxOfFrameWithSidesTooStoutForLines) {
  Sheet sheet;
  sheet.frame({100, 100, 1000, 200});
  // The sides are now 30 wide and 104 high. They give no vertical borders, but the frame must
  // still become a box.
  sheet.ink({100, 100, 130, 204});
  sheet.ink({974, 100, 1004, 204});
  sheet.ring(300, 130);
  sheet.search();
  EXPECT_EQ(sheet.kinds(), (Kinds{{horizontal_border, 2}}));
  EXPECT_EQ(sheet.regions(REGN_TYPE::BOXR).size(), 1u);
}

TEST(LineSearch, TakesTeethOfCombForLines) {
  for (const LineModes modes : {LineModes{}, LineModes{LineMode::palette}}) {
    Sheet sheet;
    sheet.grid({100, 100, 700, 150}, 10, 1);
    for (int box = 0; box < 10; ++box) sheet.ring(122 + 60 * box, 112);
    sheet.search(modes);
    EXPECT_EQ(sheet.kinds()[vertical_border], 11);
    EXPECT_EQ(Sheet::letters(sheet.page()).size(), 10u);
  }
}

// Letters that touch the line are no teeth.
TEST(LineSearch, TakesTeethOnASingleLineForLines) {
  for (const bool comb : {true, false}) {
    Sheet sheet;
    sheet.ink({100, 150, 704, 154});
    for (int x = 100; x <= 700; x += 60) {
      // The long teeth stand at 100, 220, 340 and so on, with shorter ones of 22 rows between
      // them. Even the short ones have an area of 88, so each of the 11 counts as a letter when
      // the teeth are refused.
      const int height = comb || x % 120 == 100 ? 30 : 22;
      sheet.ink({x, 150 - height, x + stroke, 150});
    }
    sheet.search();
    EXPECT_EQ(Sheet::letters(sheet.page()).size(), comb ? 0u : 11u);
  }
}

TEST(LineSearch, SplitsFilledHeaderFromTable) {
  Sheet sheet;
  sheet.grid({100, 100, 1600, 700}, 3, 1);
  sheet.ink({100, 100, 1604, 200});
  sheet.search();
  // The shape of the uprights is left open, so three kinds are added up. A kind that was not found
  // counts as zero.
  EXPECT_EQ(sheet.kinds()[vertical_border] + sheet.kinds()[vertical_line] + sheet.kinds()[vertical_rule], 4);
  const std::vector<POLY_BASE*> rest = Sheet::letters(sheet.page());
  ASSERT_EQ(rest.size(), 1u);
  EXPECT_EQ(rest[0]->box, I2BOX(100, 100, 1604, 200));
}

TEST(LineSearch, SplitsFlatFrameAroundFilledBand) {
  Sheet sheet;
  sheet.frame({100, 100, 1600, 240});
  sheet.ink({100, 150, 1604, 190});
  sheet.ink({800, 100, 804, 150});  // the lower edge of a band must be the less broken one
  sheet.search();
  const std::vector<POLY_BASE*> rest = Sheet::letters(sheet.page());
  // Other outlines may remain as well. The band must be among them exactly once, without any part
  // of the frame.
  EXPECT_EQ(std::ranges::count(rest, I2BOX(100, 150, 1604, 190), &POLY_BASE::box), 1);
}

TEST(LineSearch, KnowsStreakByTheCharactersItCrosses) {
  for (const auto& [crossed, kind] : {std::pair(3, vertical_line), std::pair(4, vertical_through_text)}) {
    Sheet sheet;
    sheet.ink({400, 100, 403, 800});
    // Each bar sticks out 12 pixels on either side of the streak. Three of them still leave a
    // plain line, and the fourth turns it into one through text.
    for (int i = 0; i < crossed; ++i) sheet.ink({388, 200 + 100 * i, 415, 208 + 100 * i});
    sheet.search();
    EXPECT_EQ(sheet.kinds(), (Kinds{{kind, 1}}));
  }
}

TEST(LineSearch, JoinsBrokenRuleOnlyOverFilledGaps) {
  Sheet sheet;
  for (const int y : {200, 400}) {
    sheet.ink({100, y, 500, y + 3});
    sheet.ink({520, y, 900, y + 3});
  }
  // Fills the gap in the upper rule except for three pixels on either side, so its three parts
  // become one rule. The lower rule keeps its gap of 20 and stays two rules with one member each.
  sheet.ink({503, 200, 517, 203});
  sheet.ink({100, 10, 900, 13});  // in the margin
  sheet.search();
  std::multiset<int> member_counts;
  for (const RULE_LINE* rule : sheet.rules()) member_counts.insert(rule->members.size());
  EXPECT_EQ(member_counts, (std::multiset{1, 1, 3}));
}

TEST(LineSearch, ObeysModes) {
  RULE_LINE_LIST given;
  // Runs along the middle of the second bar. It is passed in each case, but it narrows the result
  // only with on_given_lines.
  given.emplace_back(horizontal_line, F4COORD(100, 402), F4COORD(900, 402), 4.0f);
  const std::pair<LineModes, Kinds> cases[] = {
      {{}, {{horizontal_line, 2}, {vertical_line, 1}}},   {LineMode::horizontal_only, {{horizontal_line, 2}}},
      {LineMode::vertical_only, {{vertical_line, 1}}},    {LineMode::holes_only, {}},
      {LineMode::on_given_lines, {{horizontal_line, 1}}},
  };
  for (const auto& [modes, kinds] : cases) {
    Sheet sheet;
    for (const I2BOX bar : {I2BOX(100, 200, 900, 204), I2BOX(100, 400, 900, 404), I2BOX(1000, 100, 1004, 700)}) {
      sheet.ink(bar);
    }
    sheet.search(modes, &given);
    EXPECT_EQ(sheet.kinds(), kinds) << modes.bits();
    EXPECT_TRUE(sheet.renders_as_drawn());
  }
}

TEST(LineSearch, UndoesCutThatIsNotBelievable) {
  THRESHOLD& growth = *THRESHOLD::find("touchline_removal_max_growth").at(0);
  Sheet sheet;
  sheet.grid({100, 100, 1000, 700}, 3, 3);
  sheet.ring(200, 180);
  // The value is set by name outside the sheet, so it is reset right after the search and before
  // anything is checked. The same grid gives eight borders in the table test, while here the cut
  // is taken back completely.
  growth.set_from_text("0.1");
  sheet.search();
  growth.reset();
  EXPECT_EQ(sheet.kinds(), Kinds{});
  EXPECT_TRUE(sheet.renders_as_drawn());
}

TEST(LineSearch, KeepsTreeSoundOnTangles) {
  const LineModes modes[] = {{}, LineMode::forced, LineMode::palette};
  for (unsigned seed = 0; seed < 24; ++seed) {
    std::mt19937 random(seed);
    const auto below = [&](unsigned limit) { return static_cast<int>(random() % limit); };
    Sheet sheet;
    sheet.grid({100, 100, 900, 600}, 1 + below(4), 1 + below(4));
    for (int i = 0; i < 400; ++i) {
      const I2COORD corner(below(1000), below(700));
      // Every 16th box is long and thin, and every 32nd of them all is turned upright. Where i % 5
      // is 1 the box is painted white, which cuts through lines already drawn.
      const I2COORD size = i % 16 == 0 ? I2COORD(below(600), 1 + below(6)) : I2COORD(1 + below(25), 1 + below(25));
      sheet.image.fill(to_rect({corner, corner + (i % 32 == 0 ? size.transposed() : size)}), i % 5 != 1);
    }
    sheet.search(modes[seed % 3]);
    // Soundness is checked inside search. This makes sure that there were rules whose members
    // could be checked.
    EXPECT_FALSE(sheet.rules().empty());
  }
}

TEST(RuleLineMerging, ClosesGapsUnderFourPixels) {
  for (const auto& [gap, count] : {std::pair(3.9f, 1), std::pair(4.0f, 2)}) {
    RULE_LINE_LIST rules;
    // The lines differ in shape and width and lie 0.9 apart sideways, none of which may prevent
    // the merge. Only the gap along the line decides, 3.9 against 4.0.
    rules.emplace_back(vertical_line, F4COORD(50.9, 100 + gap), F4COORD(50.9, 200 + gap), 2.0f);
    rules.emplace_back(vertical_border, F4COORD(50, 0), F4COORD(50, 100), 4.0f);
    merge_collinear_rule_lines(rules);
    EXPECT_EQ(rules.size(), count);
    // The upper line is added second. After a merge the one remaining rule must start at its top,
    // y = 0, while without a merge the first rule still starts at 104.
    EXPECT_EQ(rules.front()->start.y == 0, count == 1);
  }
}

}  // namespace
}  // namespace zelk::test
