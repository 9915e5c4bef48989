#include "host/page/reading_order.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <numeric>
#include <tuple>

namespace zelk::test {
namespace {

constexpr tagRECT page{0, 0, 1000, 1000};

constexpr int line_height = 25;

PageBlock block_of_lines(const tagRECT& box) { return {box, std::max<int>(1, box.height() / line_height)}; }

std::vector<tagRECT> in_order(const std::vector<PageBlock>& blocks) {
  std::vector<tagRECT> boxes;
  for (const std::size_t index : reading_order(blocks, page)) boxes.push_back(blocks.at(index).box);
  return boxes;
}

TEST(ReadingOrder, NoBlockComesBeforeOneThatStandsOverIt) {
  // A centred title, two columns, a wide paragraph and a short line at the left margin. By their left sides alone, the
  // last would precede the title and the right column.
  const std::vector<tagRECT> boxes{
      {200, 0, 700, 50}, {0, 100, 420, 400}, {500, 100, 900, 400}, {10, 450, 900, 600}, {5, 650, 100, 700}};
  std::vector<int> handed_over(boxes.size());
  std::iota(handed_over.begin(), handed_over.end(), 0);
  do {
    std::vector<PageBlock> blocks;
    for (const int i : handed_over) blocks.push_back(block_of_lines(boxes[i]));
    ASSERT_EQ(in_order(blocks), boxes) << testing::PrintToString(handed_over);
  } while (std::ranges::next_permutation(handed_over).found);
}

TEST(ReadingOrder, TitlesAndArticlesAreReadFromTheTopDown) {
  const std::pair<const char*, std::vector<tagRECT>> layouts[] = {
      {"over the gutter", {{430, 0, 490, 50}, {0, 100, 420, 400}, {500, 100, 900, 400}}},
      {"over the middle column", {{350, 0, 550, 50}, {0, 100, 280, 400}, {310, 100, 590, 400}, {620, 100, 900, 400}}},
      {"a date as wide as the middle column",
       {{315, 0, 585, 20}, {0, 60, 280, 400}, {310, 50, 590, 400}, {620, 60, 900, 400}}},
      {"a heading to each column", {{0, 0, 100, 50}, {0, 100, 420, 400}, {500, 0, 600, 50}, {500, 100, 900, 400}}},
      {"two articles",
       {{0, 0, 420, 300}, {480, 0, 900, 320}, {0, 340, 250, 380}, {0, 400, 470, 700}, {540, 400, 900, 700}}},
      {"a heading over the middle of four columns",
       {{0, 0, 200, 200},
        {220, 0, 420, 200},
        {440, 0, 640, 200},
        {660, 0, 860, 200},
        {400, 220, 460, 250},
        {0, 270, 200, 400},
        {220, 270, 420, 400},
        {440, 270, 640, 400},
        {660, 270, 860, 400}}},
      {"a letterhead with an address", {{0, 0, 200, 30}, {700, 0, 880, 30}, {0, 100, 420, 400}, {500, 100, 900, 400}}},
      {"a title over the issue and its date",
       {{300, 0, 600, 40}, {0, 60, 100, 80}, {780, 60, 900, 80}, {0, 100, 420, 400}, {500, 100, 900, 400}}},
      {"an address flush with the prices far below it",
       {{0, 0, 180, 20}, {600, 0, 760, 20}, {0, 50, 250, 70}, {0, 160, 300, 400}, {600, 160, 900, 400}}},
      {"a running foot", {{0, 0, 420, 400}, {500, 0, 900, 700}, {0, 950, 200, 980}}},
      {"a page number far above the end of the paper", {{0, 0, 420, 400}, {500, 0, 900, 400}, {0, 500, 50, 520}}},
      {"the closing of a letter over its enclosures",
       {{0, 0, 900, 60}, {500, 100, 700, 120}, {500, 200, 710, 220}, {0, 260, 180, 280}}},
      {"the totals of a bill over its terms",
       {{0, 0, 500, 20}, {560, 60, 660, 160}, {800, 60, 880, 160}, {0, 200, 400, 220}}},
      {"the name of a firm far above its references",
       {{560, 0, 860, 20}, {0, 210, 180, 270}, {560, 200, 870, 280}, {0, 400, 900, 600}}},
      {"an address and references over the items of a bill",
       {{0, 0, 200, 60}, {600, 0, 850, 60}, {0, 100, 150, 120}, {0, 140, 400, 300}, {820, 140, 900, 300}}},
      {"an address at the right of a name, over nothing",
       {{0, 0, 300, 40}, {700, 0, 880, 60}, {0, 150, 120, 500}, {200, 150, 600, 500}}},
      {"headings beside their paragraphs",
       {{0, 0, 100, 20},
        {200, 0, 900, 100},
        {0, 130, 80, 150},
        {200, 130, 900, 250},
        {0, 280, 90, 300},
        {200, 280, 900, 400}}},
      {"references over the subject of a letter",
       {{0, 0, 500, 40}, {650, 0, 800, 42}, {0, 100, 250, 120}, {0, 140, 120, 160}, {0, 180, 800, 220}}},
      {"a column beside a parted table",
       {{0, 0, 200, 300}, {260, 0, 560, 300}, {0, 340, 560, 600}, {640, 0, 900, 320}, {640, 335, 900, 700}}},
  };
  for (const auto& [name, boxes] : layouts) {
    std::vector<PageBlock> blocks;
    for (auto box = boxes.rbegin(); box != boxes.rend(); ++box) blocks.push_back(block_of_lines(*box));
    EXPECT_EQ(in_order(blocks), boxes) << name;
  }
}

TEST(ReadingOrder, LinesTellTextThatGoesOnFromAddresses) {
  const std::tuple<const char*, std::vector<tagRECT>, std::vector<int>> layouts[] = {
      {"text of the first column beside its heading",
       {{0, 50, 100, 70}, {0, 100, 420, 400}, {500, 0, 880, 60}, {500, 300, 700, 400}},
       {1, 12, 3, 4}},
      {"the same over an indented list, under a title",
       {{0, 0, 300, 30}, {0, 100, 100, 120}, {0, 140, 420, 700}, {500, 80, 880, 130}, {560, 160, 880, 680}},
       {1, 1, 20, 2, 20}},
      {"the caption of a picture under the first column",
       {{0, 0, 420, 400}, {0, 600, 200, 620}, {500, 0, 900, 500}},
       {16, 1, 20}},
      {"two addresses over the references and their values",
       {{0, 0, 150, 80}, {500, 0, 650, 80}, {0, 100, 180, 130}, {0, 180, 300, 210}, {500, 180, 600, 210}},
       {4, 4, 1, 2, 2}},
      {"a side column beside headings that are narrower than their paragraphs",
       {{300, 0, 600, 40}, {0, 100, 600, 400}, {0, 440, 100, 460}, {0, 480, 600, 900}, {700, 100, 900, 300}},
       {1, 12, 1, 16, 10}},
      {"a column that begins higher", {{0, 200, 420, 400}, {500, 0, 900, 150}, {500, 200, 900, 400}}, {8, 6, 8}},
      {"names and a date that reaches further down beside the items of minutes",
       {{0, 0, 600, 60}, {700, 31, 800, 71}, {0, 90, 600, 150}, {700, 110, 750, 130}, {0, 180, 200, 200}},
       {3, 1, 3, 1, 1}},
      {"a sheet of labels",
       {{0, 0, 200, 100}, {0, 150, 210, 250}, {300, 0, 500, 100}, {300, 150, 500, 250}},
       {4, 4, 4, 4}},
      {"a footnote that reaches under a caption beside a speck",
       {{0, 0, 420, 400}, {500, 0, 800, 300}, {500, 320, 800, 340}, {850, 100, 900, 300}, {0, 440, 560, 460}},
       {16, 12, 1, 1, 1}},
      {"a short last paragraph over a footnote",
       {{0, 0, 420, 300}, {0, 340, 420, 380}, {500, 200, 700, 320}, {0, 420, 600, 440}},
       {12, 2, 2, 1}},
      {"a list of dates beside two articles under headlines over their columns",
       {{0, 0, 150, 250},
        {0, 420, 150, 700},
        {200, 0, 500, 30},
        {200, 50, 540, 300},
        {560, 50, 900, 300},
        {200, 340, 700, 370},
        {200, 390, 540, 700},
        {560, 390, 900, 700}},
       {10, 11, 1, 10, 10, 1, 12, 12}},
      {"answers in two columns under each question",
       {{0, 0, 500, 60}, {510, 21, 600, 39}, {510, 41, 600, 59}, {0, 100, 500, 160}, {510, 121, 600, 139}},
       {3, 1, 1, 3, 1}},
      {"a line in two pieces between the paragraphs of the other column",
       {{0, 0, 420, 300},
        {0, 360, 420, 700},
        {500, 0, 900, 300},
        {500, 320, 700, 340},
        {760, 320, 900, 340},
        {500, 360, 900, 700}},
       {12, 12, 12, 1, 1, 12}},
  };
  for (const auto& [name, boxes, line_counts] : layouts) {
    std::vector<PageBlock> blocks;
    for (std::size_t i = 0; i < boxes.size(); ++i) blocks.push_back({boxes[i], line_counts[i]});
    EXPECT_EQ(in_order(blocks), boxes) << name;
  }
}

// The items of a bill reach across its page, so the references at the right are read before the heading over them, and
// the name of the firm over the references before both columns.
TEST(ReadingOrder, ATableEndsTheColumnsAboveIt) {
  const std::vector<PageBlock> blocks{{{500, 0, 900, 30}, 1},
                                      {{0, 100, 150, 160}, 3},
                                      {{500, 40, 900, 160}, 3, BlockKind::table},
                                      {{0, 300, 300, 320}, 1},
                                      {{10, 340, 900, 600}, 12, BlockKind::table}};
  EXPECT_THAT(reading_order(blocks, page), testing::ElementsAre(0, 1, 2, 3, 4));
}

// The descriptions in a catalogue stand under their pictures. What stands below a row of boxes belongs to none of them.
TEST(ReadingOrder, PicturesAndBoxesThatStandLevelAreReadInRows) {
  using enum BlockKind;
  const std::vector<PageBlock> catalogue{{{0, 0, 400, 200}, 0, picture},     {{0, 210, 300, 260}, 2},
                                         {{450, 0, 850, 200}, 0, picture},   {{450, 210, 700, 260}, 2},
                                         {{0, 300, 400, 500}, 0, picture},   {{0, 510, 300, 560}, 2},
                                         {{450, 300, 850, 500}, 0, picture}, {{450, 510, 700, 560}, 2}};
  EXPECT_THAT(reading_order(catalogue, page), testing::ElementsAre(0, 1, 2, 3, 4, 5, 6, 7));
  const std::vector<PageBlock> sheet{{{0, 0, 400, 200}, 0, frame},
                                     {{450, 0, 850, 200}, 0, frame},
                                     {{0, 220, 400, 420}, 0, frame},
                                     {{450, 220, 850, 420}, 0, frame},
                                     {{0, 450, 300, 600}, 6, table}};
  EXPECT_THAT(reading_order(sheet, page), testing::ElementsAre(0, 1, 2, 3, 4));
}

// Each line of the first headline was found on its own.
TEST(ReadingOrder, AHeadlineInPiecesStaysOverItsColumns) {
  const std::vector<PageBlock> blocks{{.box = {0, 0, 380, 35}, .line_count = 1, .letter_size = 30},
                                      {.box = {0, 85, 300, 120}, .line_count = 1, .letter_size = 30},
                                      {.box = {0, 150, 420, 400}, .line_count = 10, .letter_size = 12},
                                      {.box = {480, 0, 850, 75}, .line_count = 2, .letter_size = 30},
                                      {.box = {480, 100, 900, 400}, .line_count = 12, .letter_size = 12}};
  EXPECT_THAT(reading_order(blocks, page), testing::ElementsAre(0, 1, 2, 3, 4));
}

// The headings of a menu. White runs across the page over "Starters", which stands a little higher than "Drinks".
TEST(ReadingOrder, AHeadingHeadsNoColumnThatHasItsOwn) {
  std::vector<PageBlock> menu{{{0, 0, 300, 200}, 10},   {{50, 250, 200, 280}, 1},  {{0, 300, 300, 500}, 10},
                              {{500, 0, 800, 220}, 11}, {{550, 285, 700, 315}, 1}, {{500, 335, 800, 555}, 11}};
  for (PageBlock& block : menu) block.letter_size = block.line_count == 1 ? 30 : 14;
  EXPECT_THAT(reading_order(menu, page), testing::ElementsAre(0, 1, 2, 3, 4, 5));
}

RLINE line(int x1, int y1, int x2, int y2) {
  return {.x1 = x1,
          .y1 = y1,
          .x2 = x2,
          .y2 = y2,
          .width = 2,
          .flags = y1 == y2 ? LineFlag::horizontal : LineFlag::vertical};
}

// Two sections of a newspaper whose gutters run on. The text is 25 pixels high.
TEST(ReadingOrder, LinesAndHeadlinesPartTheArticlesOfANewspaper) {
  const tagRECT upper_left{0, 0, 420, 300};
  const tagRECT upper_right{480, 0, 900, 280};
  const tagRECT lower_left{0, 360, 420, 700};
  const tagRECT lower_right{480, 360, 900, 700};
  const std::vector<tagRECT> by_section{upper_left, upper_right, lower_left, lower_right};
  const std::vector<tagRECT> by_column{upper_left, lower_left, upper_right, lower_right};
  struct Page {
    const char* name;
    std::vector<PageBlock> between;
    std::vector<RLINE> rules;
    std::vector<tagRECT> order;
  };
  const PageBlock left{{0, 325, 200, 355}, 1};
  const PageBlock right{{480, 325, 700, 355}, 1};
  const PageBlock joined{{0, 325, 420, 700}, 14, BlockKind::text, true};
  const Page pages[] = {
      {"nothing parts them", {}, {}, by_column},
      {"a line across", {}, {line(0, 330, 900, 330)}, by_section},
      {"a line under one column", {}, {line(0, 330, 420, 330)}, by_column},
      {"a headline to each",
       {left, right},
       {},
       {upper_left, upper_right, left.box, lower_left, right.box, lower_right}},
      {"the same on both sides of an upright line",
       {left, right},
       {line(450, 0, 450, 700)},
       {upper_left, left.box, lower_left, upper_right, right.box, lower_right}},
      {"a headline over the first of its columns",
       {left},
       {},
       {upper_left, upper_right, left.box, lower_left, lower_right}},
      {"a headline joined to its text", {joined}, {}, {upper_left, upper_right, joined.box, lower_right}},
      {"a footnote under its line",
       {{{0, 740, 300, 760}, 1}},
       {line(0, 720, 200, 720)},
       {upper_left, lower_left, upper_right, lower_right, {0, 740, 300, 760}}},
      {"a line of text in the second column",
       {{{480, 305, 700, 325}, 1}},
       {},
       {upper_left, lower_left, upper_right, {480, 305, 700, 325}, lower_right}},
  };
  for (const auto& [name, between, rules, order] : pages) {
    std::vector<PageBlock> blocks = between;
    for (const tagRECT& box : by_section) {
      if (box != lower_left || std::ranges::none_of(between, &PageBlock::begins_with_headline))
        blocks.push_back(block_of_lines(box));
    }
    std::vector<tagRECT> read;
    for (const std::size_t index : reading_order(blocks, page, rules)) read.push_back(blocks[index].box);
    EXPECT_EQ(read, order) << name;
  }
}

// Two articles of two columns under their headlines, parted by a line. Each speck alone would pass for a column, a
// heading or a bridge between the columns. The last one has widened a column to the left.
TEST(ReadingOrder, SpecksChangeNothing) {
  const std::vector<PageBlock> text{{.box = {100, 0, 500, 30}, .line_count = 1, .letter_size = 28},
                                    {.box = {100, 50, 480, 300}, .line_count = 10, .letter_size = 16},
                                    {.box = {540, 50, 920, 280}, .line_count = 9, .letter_size = 16},
                                    {.box = {100, 360, 500, 390}, .line_count = 1, .letter_size = 28},
                                    {.box = {100, 410, 480, 700}, .line_count = 12, .letter_size = 16},
                                    {.box = {540, 410, 920, 700}, .line_count = 12, .letter_size = 16}};
  const std::vector<RLINE> rules{line(100, 330, 920, 330)};
  const I2COORD places[] = {{20, 40}, {20, 320}, {505, 150}, {505, 303}, {700, 290}, {700, 340}, {950, 50}, {950, 395}};
  for (const I2COORD place : places) {
    std::vector<PageBlock> blocks = text;
    blocks.push_back({.box = {place.x, place.y, place.x + 6, place.y + 12}, .line_count = 1, .letter_size = 16});
    std::vector<std::size_t> order = reading_order(blocks, page, rules);
    std::erase(order, text.size());
    EXPECT_THAT(order, testing::ElementsAre(0, 1, 2, 3, 4, 5)) << place.x << ", " << place.y;
  }
  std::vector<PageBlock> widened = text;
  widened[4].box.left = 0;
  EXPECT_THAT(reading_order(widened, page, rules), testing::ElementsAre(0, 1, 2, 3, 4, 5));
}

}  // namespace
}  // namespace zelk::test
