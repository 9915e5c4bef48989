/*
 * Checks the page model from its parts up: sets of rectangles, zones with their tables, runs of
 * letters, and the page that holds them. For random rectangles a plain pixel mask gives the
 * expected answer; elsewhere small figures are worked out by hand. The helpers letter() and cell()
 * fill in just the fields that a test needs, with letters 8 wide and 20 high.
 */
#include "host/page/page.h"

#include <gmock/gmock.h>

#include <climits>
#include <random>

#include "host/page/shape.h"

namespace zelk {
namespace {

using ::testing::ElementsAre;

LETTER letter(char16_t code, int left, int zone = 0, int cell = 0) {
  LETTER made;
  made.set_rect({left, 10, left + 8, 30});
  made.code = code;
  made.zone = zone;
  made.cell = cell;
  return made;
}

CELL_INFO cell(const tagRECT& rect) {
  CELL_INFO made;
  made.rect = rect;
  return made;
}

TEST(Shape, AgreesWithAPixelMask) {
  constexpr int side = 24;
  std::mt19937 random(1);
  Vorn_Shape shape;
  bool mask[side][side] = {};
  for (int step = 0; step < 300; ++step) {
    const int x = random() % side, y = random() % side;
    // A side may come out zero, so empty rectangles are tried too; x + (side - x) = 24 keeps the
    // largest within the mask.
    const tagRECT rect{x, y, x + int(random() % (side - x + 1)), y + int(random() % (side - y + 1))};
    const bool add = random() % 2;
    add ? shape.Insert(rect) : shape.Remove(rect);
    for (int i = 0; i < side * side; ++i) {
      bool& pixel = mask[i / side][i % side];
      if (rect.contains_pixel(i % side, i / side)) pixel = add;
      const auto covers = [&](const tagRECT& own) { return own.contains_pixel(i % side, i / side); };
      // Exactly one, not at least one: the shape's own rectangles must not overlap either.
      ASSERT_EQ(std::ranges::count_if(shape.GetRectArray(), covers), pixel ? 1 : 0) << "step " << step;
    }
  }
}

TEST(Shape, SplitsIntoPartsThatShareNoEdge) {
  // The first two touch along y = 10 from x = 5 to 10; the third meets the second only at the
  // corner (20, 20), which does not join them.
  const tagRECT rects[] = {{0, 0, 10, 10}, {5, 10, 20, 20}, {20, 20, 30, 30}};
  const std::vector<Vorn_Shape> parts = Vorn_Shape(rects).ExtractShapes();
  ASSERT_EQ(parts.size(), 2u);
  EXPECT_THAT(parts[0].GetRectArray(), ElementsAre(rects[0], rects[1]));
  EXPECT_TRUE(parts[0].IsPizzaBox());
  EXPECT_FALSE(Vorn_Shape(rects).IsPizzaBox());
}

TEST(Zone, IsTheUnionOfItsRectangles) {
  CZone zone(ZONETYPE::text, {0, 0, 100, 100});
  ASSERT_TRUE(zone.SubRect({50, 0, 100, 50}));
  EXPECT_TRUE(zone.RectInZone({10, 10, 40, 90}));
  EXPECT_FALSE(zone.RectInZone({10, 10, 60, 90}));
  EXPECT_EQ(zone.PntInZone(60, 20), -1);
  // Taking everything away is refused and leaves the zone as it was, so the next cut still has a
  // lower half to keep.
  EXPECT_FALSE(zone.SubRect({0, 0, 100, 100}));
  ASSERT_TRUE(zone.SubRect({0, 0, 100, 50}));
  EXPECT_EQ(zone.bounds(), (tagRECT{0, 50, 100, 100}));
}

TEST(Table, SplittersSkipASpanningCellAndCellsStayPutWhenTheZoneGrows) {
  CZone zone(ZONETYPE::table, {100, 100, 300, 200});
  // Cells are measured from the zone's corner and given out of reading order. The indices below
  // count them sorted: wide top cell 0, bottom left 1, bottom right 2.
  zone.table = CTable({cell({100, 50, 200, 100}), cell({0, 0, 200, 50}), cell({0, 50, 100, 100})});
  EXPECT_THAT(zone.table->horizontal_splitters(), ElementsAre(Splitter{50, 0, 200}));
  EXPECT_THAT(zone.table->vertical_splitters(), ElementsAre(Splitter{100, 50, 100}));
  // The zone's left side moves from 100 to 90, so cells must shift by 10 to stay put on the page:
  // the border at 100 becomes 110, between 105 and 115.
  zone.AddRect({90, 100, 100, 200});
  EXPECT_EQ(zone.table->cell_at(105, 60), 1);
  EXPECT_EQ(zone.table->cell_at(115, 60), 2);
}

TEST(Letters, SpacesSpanTheGapAndALineEndsOnce) {
  CLetterCont letters;
  // A line end before the first letter adds nothing, nor does the second of two in a row: three
  // letters, a space and one line end of no width make five.
  letters.AddLineEnd();
  letters.AddLetter(letter(u'a', 0, 3));
  letters.AddSpace(20, 2, true);
  letters.AddLetter(letter(u'b', 20, 3));
  letters.AddLetter(letter(u'c', 30, 3));
  letters.AddLineEnd();
  letters.AddLineEnd();
  ASSERT_EQ(letters.size(), 5);
  const LETTER& space = letters.GetText()[1];
  EXPECT_EQ(space.rect(), (tagRECT{8, 10, 20, 30}));
  EXPECT_EQ(space.zone, 3);
  EXPECT_TRUE(space.style.has(LetterStyle::underlined));
  EXPECT_TRUE(letters.back().is_space() && letters.back().ends_line() && letters.back().width == 0);
  EXPECT_THAT(DecompCreateWordRects(letters), ElementsAre(tagRECT{0, 10, 8, 30}, tagRECT{20, 10, 38, 30}));
}

TEST(Letters, AlternativesOfSeveralLettersDoNotMix) {
  CLetterCont letters;
  LETTER a, b;
  letters.insertAltern(a, u"1");
  letters.insertAltern(b, u"rn");
  letters.insertAltern(a, u"I");
  EXPECT_THAT(letters.alternatives(a), ElementsAre(u"1", u"I"));
  EXPECT_THAT(letters.alternatives(b), ElementsAre(u"rn"));
}

TEST(Letters, AreSortedAndMarkedByZoneAndCell) {
  CPage page;
  page.InsertOCRZone(-1, CZone(ZONETYPE::table, {0, 0, 99, 99}));
  page.OCRZone(0).table.emplace();
  // The letters a and b tie in zone and cell and keep their order; d is in zone 1, which has no
  // table, and gets no cell mark.
  page.GetLetters().Attach({letter(u'd', 0, 1), letter(u'c', 0, 0, 1), letter(u'a', 0), letter(u'b', 0)});
  SortLettersByCells(page);
  SetMakeUpEOFFlags(page);
  std::u16string marked;
  for (const LETTER& each : page.GetText()) {
    marked += each.code;
    if (each.ends.has(LetterEnd::cell)) marked += u'|';
    if (each.ends.has(LetterEnd::zone)) marked += u'/';
    if (each.ends.has(LetterEnd::page)) marked += u'.';
  }
  EXPECT_EQ(marked, u"ab|c|/d/.");
}

TEST(Page, LeavesNoPointerToWhatIsGone) {
  const auto image = std::make_shared<CImage>(ImageSize{8, 8}, Resolution{}, 1);
  {
    CPage page;
    page.Attach(IMAGEINDEX::preprocessed, image);
    EXPECT_EQ(page.CreateImage(IMAGEINDEX::bilevel), image.get());
    // The image still serves as the bilevel one, so giving up one of its two places must not cut
    // its tie to the page.
    page.DropImage(IMAGEINDEX::preprocessed);
    EXPECT_EQ(image->GetParentPage(), &page);

    page.set_engine_data(std::make_unique<EngineData>());
    page.InsertOCRZone(-1, {});
    // The address is only compared with null, never followed; it has to vanish together with the
    // engine data.
    page.OCRZone(0).region = reinterpret_cast<POLY_BASE*>(page.engine_data());
    page.set_engine_data(nullptr);
    EXPECT_EQ(page.OCRZone(0).region, nullptr);
  }
  EXPECT_EQ(image->GetParentPage(), nullptr);
}

TEST(Page, DrawsInWhatLiesFarBeyondIt) {
  // INT_MAX - INT_MIN does not fit an int, so sides have to be drawn in until their differences
  // do, yet stay longer than an image can be.
  constexpr tagRECT endless{INT_MIN, INT_MIN, INT_MAX, INT_MAX};
  CPage page;
  CZone table(ZONETYPE::table, endless);
  table.table = CTable({cell(endless)});
  page.InsertUserZone(-1, table);
  RLINE line;
  line.x1 = INT_MIN;
  line.x2 = line.width = INT_MAX;
  page.InsertLine(-1, line);
  page.InsertFrame(-1, cell(endless));
  const CZone& zone = page.UserZone(0);
  for (const int size : {zone.bounds().width(), zone.rects()[0].height(), zone.table->cells()[0].rect.width(),
                         page.Line(0).x2 - page.Line(0).x1, page.Frame(0).rect.height()}) {
    EXPECT_GT(size, max_image_side);
  }
}

TEST(Page, MapsRectanglesToTheScanAndBack) {
  CPage page;
  // Points are row vectors: (10, 20) goes to (100 - 0.5 * 20, 0.5 * 10) = (90, 5) and (30, 60) to
  // (70, 15). The turn swaps left and right, so the corners must be put in order again.
  page.SetOriginalFrame({100, 50}, {0, 0.5, 0, -0.5, 0, 0, 100, 0, 1});
  EXPECT_EQ(page.TransPre2Or(tagRECT{10, 20, 30, 60}), (tagRECT{70, 5, 90, 15}));
  EXPECT_EQ(page.TransOr2Ocr({70, 5, 90, 15}), (tagRECT{10, 20, 30, 60}));
}

}  // namespace
}  // namespace zelk
