#include "host/page/tables/columns/column_judge.h"

#include <gtest/gtest.h>

#include "host/page/tables/columns/column_pairs.h"
#include "host/page/tables/unruled/block_columns.h"
#include "tests/support/paths.h"

namespace zelk {
namespace {

TextPiece line(int left, int baseline, std::u16string text) {
  TextPiece piece;
  piece.box = {left, baseline - 20, left + 14 * static_cast<int>(text.size()), baseline};
  piece.text = std::move(text);
  piece.baseline = baseline;
  piece.size = 20;
  return piece;
}

TEST(ColumnPairs, WhiteRunsBetweenColumnsUpToALineThatCrossesIt) {
  std::vector<TextPiece> page{line(100, 60, u"A heading that runs over both of the columns")};
  for (int row = 0; row < 4; ++row) page.push_back(line(100, 100 + 40 * row, u"Wall clock"));
  for (int row = 0; row < 6; ++row) page.push_back(line(400, 110 + 40 * row, u"Tea towels"));  // out of step
  Pieces pieces;
  for (const TextPiece& piece : page) pieces.push_back(&piece);
  const std::vector<ColumnPair> pairs = find_column_pairs(pieces, {});
  ASSERT_EQ(pairs.size(), 1u);
  EXPECT_EQ(pairs[0].left.size(), 4u);
  EXPECT_EQ(pairs[0].right.size(), 6u);
  EXPECT_EQ(pairs[0].white, (tagRECT{240, 80, 400, 310}));
  EXPECT_EQ(pairs[0].inputs.size(), column_pair_inputs().size());
}

// "Useful phrases" would seem to belong to the English ones alone, and the next lists to be more of the first.
TEST(ColumnPairs, ColumnsHoldNoTitleNorTheEndOfAParagraphNorTheNextSection) {
  std::vector<TextPiece> page{line(100, 60, u"Useful phrases"),
                              line(100, 348, u"The hall is open until noon from May to"), line(100, 376, u"August.")};
  page[0].size = 30;
  for (const int top : {100, 420}) {
    for (int row = 0; row < 4; ++row) {
      page.push_back(line(100, top + 40 * row, u"Good day"));
      page.push_back(line(400, top + 40 * row, u"Buenos dias"));
    }
  }
  Pieces pieces;
  for (const TextPiece& piece : page) pieces.push_back(&piece);
  const std::vector<ColumnPair> pairs = find_column_pairs(pieces, {});
  ASSERT_EQ(pairs.size(), 2u);
  for (const ColumnPair& pair : pairs) EXPECT_EQ(pair.left.size(), 4u);
}

// The parts in a cast list end at one edge, beside the names, and so seem to fill their lines.
TEST(BlockColumn, LinesSetFlushRightAreNoRunningText) {
  for (const bool flush_right : {true, false}) {
    std::vector<TextPiece> page;
    for (const std::u16string text :
         {u"The first old man", u"His only wife", u"A boy and his dog", u"One stranger", u"Two men"}) {
      const int room = 14 * (17 - static_cast<int>(text.size()));
      page.push_back(line(flush_right ? room : 0, 40 * static_cast<int>(page.size() + 1), text));
      if (!flush_right) page.back().box.right += room;  // justified
    }
    BlockColumn column;
    for (const TextPiece& piece : page) column.pieces.push_back(&piece);
    EXPECT_EQ(column.is_running_text(), !flush_right);
  }
}

TEST(ColumnJudge, TakesNoDamagedFileAndNoOtherInputs) {
  const LoadedFile file = LoadedFile::open(test::source_folder() / "data" / ColumnJudge::file_name).value();
  const std::optional<ColumnJudge> judge = ColumnJudge::parse(file.bytes());
  ASSERT_TRUE(judge);
  EXPECT_TRUE(judge->odds_of_rows(std::vector<float>(column_pair_inputs().size())));
  EXPECT_FALSE(judge->odds_of_rows(std::vector<float>(1)));
  std::vector<std::uint8_t> damaged(file.bytes().begin(), file.bytes().end());
  damaged[damaged.size() / 2] ^= 1;
  EXPECT_FALSE(ColumnJudge::parse(damaged));
  EXPECT_FALSE(ColumnJudge::parse(file.bytes().first(100)));
}

}  // namespace
}  // namespace zelk
