/*
 * Checks lookups in grids that sort boxes, clumps and letters into cells and return those
 * overlapping a query. A grid is filled once by init and hands back pointers to the caller's
 * records, so these must outlive it and stay in place.
 */
#include "engine/geometry/rects/bucket_grids.h"

#include <gmock/gmock.h>

#include "engine/model/clump/clump.h"
#include "engine/model/io/box_file.h"
#include "host/page/letter.h"

namespace zelk {
namespace {

using testing::ElementsAre;

TEST(BucketGrids, CharacterBoxesAreInclusiveAndComeOncePerCell) {
  boxstruct wide{.left = 50, .right = 79, .top = 0, .bottom = 10, .code = 'm'};
  // It covers the queries below but has no code, so it is never found.
  boxstruct uncoded{.left = 0, .right = 200, .top = 0, .bottom = 10};
  BOX_ILIST boxes;
  boxes.push_back(&wide);
  boxes.push_back(&uncoded);
  PXY_GRID grid;
  EXPECT_EQ(grid.overlapping_boxes({0, 0, 100, 100}).first, nullptr);
  grid.init(boxes);

  // Right edges are inclusive here: 79 still hits, 80 does not.
  EXPECT_EQ(grid.overlapping_boxes({79, 0, 90, 5}).first, &wide);
  EXPECT_EQ(grid.overlapping_boxes({80, 0, 90, 5}).first, nullptr);
  auto found = grid.overlapping_boxes({40, 0, 90, 5});
  EXPECT_THAT(found.records, ElementsAre(&wide, &wide));
  EXPECT_EQ(found.second, nullptr);
  PXY_GRID::uniq(found.records);
  EXPECT_THAT(found.records, ElementsAre(&wide));
}

TEST(BucketGrids, ClumpsOfOtherLinesAndGrazingNeighboursAreDropped) {
  CLUMP_LIST clumps;
  // Against the query, the first reaches just 2 rows into it and the third just 1 column, while
  // the second fills its width.
  for (const I2BOX box : {I2BOX(8, 0, 32, 22), I2BOX(10, 24, 30, 50), I2BOX(29, 24, 50, 50)}) {
    clumps.emplace_back()->box = box;
  }
  CLUMP_GRID grid;
  grid.init(clumps);
  const I2BOX query(10, 20, 30, 50);
  EXPECT_EQ(grid.overlapping_boxes(query).size(), 3u);
  EXPECT_THAT(grid.overlapping_boxes(query, nullptr, nullptr).records, ElementsAre(clumps.begin()[1]));
}

TEST(BucketGrids, LettersAreLeftToNeighboursOnlyBetweenTwo) {
  std::vector<LETTER> letters(3);
  for (int i = 0; i < 3; ++i) {
    letters[i].left = static_cast<std::uint16_t>(20 * i);
    letters[i].width = letters[i].height = 20;
    letters[i].code = u"ab "[i];
  }
  LETTER_GRID grid;
  grid.init(letters);
  const I2BOX left(0, 0, 19, 20);
  const I2BOX query(15, 0, 45, 20);
  const I2BOX right(45, 0, 60, 20);
  // The blank third letter is left out although the query reaches it. The first letter overlaps
  // the left neighbour, but is given up only once a right neighbour is passed too.
  EXPECT_THAT(grid.overlapping_boxes(query, &left, nullptr).records, ElementsAre(&letters[0], &letters[1]));
  EXPECT_THAT(grid.overlapping_boxes(query, &left, &right).records, ElementsAre(&letters[1]));
}

}  // namespace
}  // namespace zelk
