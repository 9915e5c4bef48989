/*
 * Groups boxes that stand for characters into lines, blocks and zones, first with one pass at a
 * time and then through make_clump_lines() and SegmentText(). add_line() builds a line from
 * character boxes, and lines_left_by() runs a merging pass over such lines and counts what is
 * left. Limits are tested from both sides, with geometry that differs by a single pixel where
 * possible. The later tests feed whole clump lists or pages and check that characters are neither
 * used twice nor lost.
 */
#include <gmock/gmock.h>

#include <random>
#include <set>

#include "engine/face/zelk.h"
#include "engine/layout/clumplines/blocks/block_passes.h"
#include "engine/layout/clumplines/blocks/clump_line_driver.h"
#include "engine/layout/clumplines/line_merge/line_passes.h"
#include "host/page/page.h"
#include "tests/support/blocking_lines.h"

namespace zelk {
namespace {

using ::testing::ElementsAre;

// Each box is a character.
CLUMPLINE& add_line(CLUMPLINE_SET& set, const std::vector<I2BOX>& boxes) {
  // The set creates the line and its characters, and the line refers to them by pointer. The mean
  // size is taken after the loop, when the characters are in place.
  CLUMPLINE& line = set.new_line();
  for (const I2BOX& box : boxes) {
    CLUMPCHAR& character = set.new_char();
    character.clumps.push_back(test::box_clump(box, u'*'))->band_quarter = box.height();
    character.box = box;
    line.box |= box;
    line.chars.push_back(&character);
  }
  set_clumpline_mean_size(line);
  set.lines.push_back(&line);
  return line;
}

// Each box becomes a line of one character.
int lines_left_by(int (*pass)(CLUMPLINE_SET&), const std::vector<I2BOX>& boxes) {
  CLUMPLINE_SET set;
  set.resolution = {300, 300};
  set.max_line_height = 100;
  for (const I2BOX& box : boxes) add_line(set, {box});
  // The cases list their boxes by role, not by position, so the lines are put in order before the
  // pass sees them.
  sort_by_bottom(set.lines);
  pass(set);
  return static_cast<int>(set.lines.size());
}

TEST(ClumpLines, EachPassMergesWithinItsLimitsOnly) {
  // Binds the limit. Having no captures, the lambda still converts to the plain function pointer
  // kept in the table.
  const auto small_lines = [](CLUMPLINE_SET& set) { return merge_small_lines(set, 8); };
  // The last box is placed either just within a limit or just beyond it. For "comma" the gap is
  // 129 - 99 = 30, the height of the line, against 31. For "level" a left edge of 98 overlaps a
  // line ending at 99 by one column, while 99 merely touches it. For "justified" the pieces end 4
  // or 5 short of the margin at 600. For "bridged gap" the line above must span the gap from 150
  // to 190.
  const struct {
    const char* name;
    int (*pass)(CLUMPLINE_SET&);
    std::vector<I2BOX> others;
    I2BOX within, beyond;
  } cases[] = {
      {"contained", merge_contained_lines, {{0, 0, 99, 30}}, {5, 0, 20, 20}, {5, -1, 20, 20}},
      {"touching", merge_touching_lines, {{0, 0, 99, 30}}, {110, 0, 200, 30}, {111, 0, 200, 30}},
      {"nested", merge_nested_lines, {{0, 10, 99, 40}}, {5, 4, 9, 8}, {5, 3, 9, 8}},
      {"level", merge_level_overlaps, {{0, 0, 99, 30}}, {98, 0, 200, 30}, {99, 0, 200, 30}},
      {"fragments",
       merge_short_line_fragments,
       {{0, 5, 50, 25}, {55, 15, 65, 25}, {55, 5, 65, 16}},
       {70, 0, 120, 25},
       {70, -1, 120, 25}},
      {"comma", merge_misc_chars, {{0, 0, 200, 30}, {0, 50, 99, 80}}, {129, 75, 135, 85}, {130, 75, 136, 85}},
      {"small", small_lines, {{0, 0, 99, 40}}, {131, 10, 136, 15}, {132, 10, 137, 15}},
      {"near", merge_near_lines_left, {{0, 0, 20, 30}}, {30, 3, 50, 30}, {30, 4, 50, 30}},
      {"baselines", merge_by_baselines, {{0, 0, 50, 15}}, {60, 0, 99, 15}, {61, 0, 99, 15}},
      {"accent", merge_accents, {{0, 20, 50, 50}, {70, 10, 120, 50}}, {10, 8, 25, 18}, {10, 8, 26, 18}},
      {"justified",
       merge_justified_lines,
       {{0, 0, 600, 32}, {0, 50, 200, 82}, {0, 100, 600, 132}},
       {260, 50, 596, 82},
       {260, 50, 595, 82}},
      {"bridged gap", merge_3lines, {{0, 50, 150, 80}, {190, 50, 400, 80}}, {0, 0, 400, 30}, {0, 0, 150, 30}},
  };
  for (const auto& [name, pass, others, within, beyond] : cases) {
    std::vector<I2BOX> boxes = others;
    boxes.push_back(within);
    // Exactly one merge is expected within the limit. A pass that joins more than that fails as
    // well.
    EXPECT_EQ(lines_left_by(pass, boxes), std::ssize(boxes) - 1) << name;
    boxes.back() = beyond;
    EXPECT_EQ(lines_left_by(pass, boxes), std::ssize(boxes)) << name;
  }
}

TEST(ClumpLines, ABrokenCharacterIsBridgedOnlyBetweenEvenlySpacedLines) {
  std::vector<I2BOX> boxes{{0, 0, 230, 30},    {0, 50, 100, 80},   {105, 50, 125, 62},
                           {105, 66, 125, 80}, {130, 50, 230, 80}, {0, 105, 230, 135}};
  EXPECT_EQ(lines_left_by(merge_gap_fragments, boxes), 3);
  boxes.back().move({0, 1});
  EXPECT_EQ(lines_left_by(merge_gap_fragments, boxes), 6);
}

TEST(ClumpLines, BulletsJoinTheirItemsOnlyAtOneIndent) {
  // The second item is shifted by the indent. From 20 on neither bullet is joined, not even the
  // first.
  for (const int indent : {19, 20}) {
    CLUMPLINE_SET set;
    for (const I2COORD corner : {I2COORD{0, 0}, I2COORD{indent, 50}}) {
      add_line(set, {I2BOX{0, 10, 10, 20}.moved(corner)});
      add_line(set, test::letter_boxes(corner.x + 90, corner.y + 25, 3));
    }
    EXPECT_EQ(merge_bullets(set), indent < 20 ? 2 : 0);
  }
}

TEST(ClumpBlocks, StrayCharactersAreCutFromStraightSides) {
  CLUMPLINE_SET set;
  for (int row = 0; row < 10; ++row) {
    const auto span = [&](int left, int right) { return I2BOX{left, 50 * row, right, 50 * row + 30}; };
    // The row starts with a stray at 70 to 85, then reaches slightly past the left side at 96. On
    // the right, 402 to 430 lies outside the straight side at 400.
    add_line(set, row == 4 ? std::vector{span(70, 85), span(96, 102), span(102, 106), span(380, 400), span(402, 430)}
                           : std::vector{span(100, 400)});
  }
  CLUMPBLOCK block{.box = {70, 0, 430, 480}, .lines = set.lines, .line_height = 30};
  set.blocks = {&block};
  // Copied before trimming, because the line's own list loses the characters that are cut off.
  const std::vector<CLUMPCHAR*> chars = block.lines[4]->chars;
  trim_protruding_line_ends(set);
  EXPECT_EQ(block.box, I2BOX(96, 0, 400, 480));
  EXPECT_THAT(block.lines[4]->chars, ElementsAre(chars[1], chars[2], chars[3]));
  // The two ends are treated differently: the left stray loses its clumps, while the right one
  // leaves the line but keeps them.
  EXPECT_TRUE(chars.front()->clumps.empty());
  EXPECT_FALSE(chars.back()->clumps.empty());
}

TEST(ClumpBlocks, WordsOfAHeadlineJoinAcrossLessThanTheirHeight) {
  // The last case has a gap well below the height and still stays apart, as its lines are under 60
  // high.
  const struct { int height, gap, blocks; } cases[] = {{60, 59, 1}, {60, 60, 2}, {59, 50, 2}};
  for (const auto& [height, gap, blocks] : cases) {
    CLUMPLINE_SET set;
    for (const int left : {0, 200 + gap}) add_line(set, {{left, 0, left + 200, height}});
    create_blocks(set);
    merge_clumpblocks(set);
    EXPECT_EQ(std::ssize(set.blocks), blocks) << height << " high, " << gap << " apart";
  }
}

CLUMP& add_text(CLUMP_LIST& clumps, const I2BOX& box, bool vertical = false) {
  CLUMP& clump = *clumps.push_back(test::box_clump(box, u'x'));
  clump.set_map_type(MAP_TYPE::text);
  clump.set_flag(CLUMP_FLAGS::vertical_text, vertical);
  clump.band_quarter = box.height() / 4;
  return clump;
}

TEST(ClumpLines, TheMapShowsRowsAndColumnsOrEverythingForAFewCharacters) {
  CLUMP_LIST clumps;
  ValueMap map({60, 60});
  const auto add_row_and_column = [&](int place) {
    add_text(clumps, {100 + 36 * place, 16, 132 + 36 * place, 48});
    add_text(clumps, {16, 100 + 36 * place, 48, 132 + 36 * place}, true);
  };
  const auto marks = [&] {
    make_clump_lines(clumps, {.resolution = {300, 300}, .map = &map, .raw_clumps = true, .box_levels = true});
    // Looks at one place in the row, one in the column and one in the empty area between them.
    return std::array{map.at(20, 4) != 0, map.at(4, 20) != 0, map.at(20, 20) != 0};
  };
  for (int place = 0; place < 4; ++place) add_row_and_column(place);
  // Eight characters are too few to trust their lines, so the empty area is marked too. Ten are
  // enough, and the second call must then clear the mark left in the same map by the first.
  EXPECT_THAT(marks(), ElementsAre(true, true, true));
  add_row_and_column(4);
  EXPECT_THAT(marks(), ElementsAre(true, true, false));
  EXPECT_EQ(clumps.size(), 10);
}

TEST(ClumpLines, RandomBoxesEndUpInOneLineAtMost) {
  std::mt19937 random(7);
  // The limit must be at least 1, since it is used as a divisor.
  const auto below = [&](int limit) { return static_cast<int>(random() % limit); };
  for (int round = 0; round < 60; ++round) {
    CLUMP_LIST clumps;
    for (int i = 0; i < 200; ++i) {
      // Tops lie on rows 45 apart in the first round and scatter by up to 59 in the last. About
      // one box in nine may be up to 90 high, enough to reach into other rows.
      const I2COORD corner(below(900), below(15) * 45 + below(1 + round));
      add_text(clumps, {corner, corner + I2COORD(1 + below(40), 1 + below(below(9) ? 32 : 90))}, below(8) == 0);
    }
    std::set<const CLUMPCHAR*> seen;
    const auto check = [&](std::span<CLUMPBLOCK* const> blocks) {
      for (const CLUMPBLOCK* block : blocks) {
        for (const CLUMPLINE* line : block->lines) {
          for (const CLUMPCHAR* character : line->chars) {
            // insert() reports false for a character already met, in this line or in another one.
            EXPECT_TRUE(seen.insert(character).second && !character->clumps.empty());
          }
        }
      }
    };
    make_clump_lines(clumps, {.resolution = {300, 300}, .raw_clumps = round % 2 == 0, .on_blocks = check});
    // Without a lower bound the test would also pass if no blocks were handed to the callback.
    EXPECT_GT(seen.size(), 100u);
  }
}

// Letters are `size` high and a pitch of 0.8 sizes apart.
void print(CPage& page, int left, int top, std::u16string_view text, int size = 30) {
  for (const char16_t code : text) {
    LETTER letter;
    letter.code = code;
    letter.size = static_cast<std::uint16_t>(size);
    letter.set_rect({left, top, left + size * 7 / 10, top + size});
    page.GetLetters().AddLetter(letter);
    // Whole-number steps: a letter of size 30 is 21 wide and the next one starts 24 further on.
    left += size * 8 / 10;
  }
}

TEST(SegmentText, MakesZonesOfColumnsAndKeepsEveryLetter) {
  CPage page;
  for (int row = 0; row < 4; ++row) {
    print(page, 100, 300 + 45 * row, row < 3 ? u"THE LEFT COLUMN RUNS" : u"AND ENDS");
    print(page, 800, 300 + 45 * row, u"SO DOES THE NEXT ONE");
  }
  print(page, 100, 100, u"A TITLE", 70);
  print(page, 100, 700, u"* FIRST");
  print(page, 100, 745, u"* OTHER");
  print(page, 300, 470, u".", 2);
  // A letter without height must still reach the text. It sits just below the end of "AND ENDS"
  // and is expected at the end of that line.
  page.GetLetters().back().height = 0;
  ASSERT_EQ(SegmentText(&page), RECERR::ok);

  std::vector<std::u16string> zones(page.OCRZoneCount());
  for (const LETTER& letter : page.GetText()) {
    // at() throws on a zone number out of range, before the unchecked access on the next line.
    zones.at(letter.zone) += letter.code;
    if (letter.ends_line()) zones[letter.zone] += letter.ends.has(LetterEnd::paragraph) ? u'#' : u'|';
  }
  // Spaces are printed but do not come back in the text. '|' marks the end of a line and '#' the
  // end of a paragraph.
  EXPECT_THAT(zones,
              ElementsAre(u"ATITLE#", u"THELEFTCOLUMNRUNS|THELEFTCOLUMNRUNS|THELEFTCOLUMNRUNS|ANDENDS.#",
                          u"SODOESTHENEXTONE|SODOESTHENEXTONE|SODOESTHENEXTONE|SODOESTHENEXTONE#", u"*FIRST|*OTHER#"));
  EXPECT_TRUE(page.GetLetters().back().ends.has_all({LetterEnd::zone, LetterEnd::page}));
}

}  // namespace
}  // namespace zelk
