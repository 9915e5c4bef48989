// What becomes of columns, pictures, rules and empty pages.
#include <gmock/gmock.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <utility>

#include "host/language/is_one_of.h"
#include "host/language/utf8.h"
#include "host/page/preparation/image_file.h"
#include "tests/pages/read_page.h"

namespace zelk::test {
namespace {

// Three tests start from this design. Two of them change fields of the returned copy, so a new
// value here shifts the expected error limits of all three.
PageDesign two_columns() { return {.font = book_face, .points = 10, .width = 1900, .columns = 2, .justified = true}; }

// The process id in the name keeps test processes that run side by side from using one file. Calls
// within one process share the name, which works because each call removes its file before it
// returns. The check on saving is an EXPECT, since an ASSERT cannot stand in a function that
// returns a value.
CImage through_a_file(const CImage& picture) {
  const std::string path = testing::TempDir() + "zelk_page_" + std::to_string(getpid());
  EXPECT_TRUE(picture.Save(path));
  CImage loaded = ImageFile(path).read_page(0);
  std::remove(path.c_str());
  return loaded;
}

// The limit is a percentage, so 0.5 allows about one error in two hundred characters. A failure
// prints the whole text that was read and does not end the test.
void expect_read_within(double limit, const CPage& page, const RenderedPage& printed) {
  EXPECT_LE(error_percent(text_of(page), printed.text()), limit) << to_utf8(text_of(page));
}

TEST(Layout, TwoColumnsAreReadInOrderAndEachLetterLiesInItsZone) {
  const RenderedPage printed = render_page(sample_text, two_columns());
  const auto page = load(through_a_file(bilevel_scan(printed)));
  ASSERT_EQ(run_steps(*page), RECERR::ok);

  expect_read_within(0.5, *page, printed);
  // Each printed line must give exactly one letter that ends a line. Lines joined across the gap
  // between the columns would make the count too small, and split lines would make it too large.
  EXPECT_EQ(std::ranges::count_if(page->GetText(), &LETTER::ends_line), std::ssize(printed.lines));
  for (const LETTER& letter : page->GetText()) {
    // Spaces are exempt; for the other letters, the zone number stored in the letter must lead to
    // a zone that encloses its box.
    ASSERT_TRUE(letter.is_space() || page->OCRZone(letter.zone).RectInZone(letter.rect()))
        << letter.left << ", " << letter.top;
  }
}

TEST(Layout, GreySkewedAndSpeckledScansReadNearlyAsWell) {
  struct Scan {
    const char* name;
    // Either scan function fits here, so the loop below can change the kind of picture without a
    // branch.
    CImage (*take)(const RenderedPage&);
    float skew_degrees;
    int specks;
  };
  for (const Scan& scan :
       {Scan{"grey", grey_scan, 0, 0}, Scan{"skewed", bilevel_scan, 2, 0}, Scan{"speckled", bilevel_scan, 0, 300}}) {
    SCOPED_TRACE(scan.name);
    // The design is made anew in each round, so the skew or the specks of one scan do not reach
    // the next.
    PageDesign design = two_columns();
    // All three scans get this wear in addition to their own defect, which is why the limit below
    // is 2 percent and not the 0.5 of the undamaged page.
    design.degradation = ordinary_scan;
    design.skew_degrees = scan.skew_degrees;
    design.specks = scan.specks;
    const RenderedPage printed = render_page(sample_text, design);
    const auto page = load(scan.take(printed));
    ASSERT_EQ(run_steps(*page), RECERR::ok);
    expect_read_within(2, *page, printed);
  }
}

// The sheet's edge then slants across the corners of the outermost lines.
TEST(Layout, ACloseCropOfATiltedPageKeepsItsText) {
  // Across a width of 1600, a tilt of one degree moves a line's end by about 1600 × 0.0175 = 28,
  // which is far more than the margin of 4.
  const PageDesign article{
      .width = 1600, .margin = 4, .columns = 3, .paragraph_gap = 2, .title = u"Summary", .skew_degrees = 1};
  // One short word to a line leaves little from which to measure the tilt, here 1.5 degrees.
  const PageDesign short_list{.width = 1600, .margin = 4, .skew_degrees = 1.5f};
  for (const RenderedPage& printed :
       {render_page(sample_text, article),
        render_page(u"Bread\nButter\nApples\nCoffee\nSugar\nCheese\nHoney\nPaper", short_list)}) {
    const auto page = load(bilevel_scan(printed));
    ASSERT_EQ(run_steps(*page), RECERR::ok);
    expect_read_within(2, *page, printed);
  }
}

// Such as the caption of a button, or a page number, whose ones pass for an l at first.
TEST(Layout, AShortTextFarBelowTheRestIsNoDirt) {
  const CImage text = bilevel_scan(render_page(sample_text.substr(0, 1200), {.width = 2100}));
  for (const std::u16string apart : {u"Save", u"OK", u"12", u"11"}) {
    // The sheet is built afresh for each word, so the word before it is not still standing at the
    // same place.
    CImage sheet({2500, 2200}, {300, 300}, 1);
    sheet.paste(100, 100, text, text.bounds());
    const CImage word = bilevel_scan(render_line(apart));
    sheet.paste(500, 1900, word, word.bounds());

    const auto page = load(sheet);
    ASSERT_EQ(run_steps(*page), RECERR::ok);
    // The newline in front demands that the word has a line of its own instead of being joined to
    // the text above, and the one behind it that nothing follows. An "11" read as "ll" fails here.
    EXPECT_THAT(to_utf8(text_of(*page)), testing::EndsWith("\n" + to_utf8(apart) + "\n"));
  }
}

TEST(Layout, APictureGivesOneGraphicZoneAndNoText) {
  for (const Picture picture : {Picture::halftone, Picture::photograph}) {
    PageDesign design = two_columns();
    design.picture = picture;
    const RenderedPage printed = render_page(sample_text, design);
    const auto page = load(bilevel_scan(printed));
    ASSERT_EQ(run_steps(*page), RECERR::ok);

    expect_read_within(1, *page, printed);
    // This has to be an ASSERT: the next statement dereferences the result of the search, which
    // would be the end of the range if there were no graphic zone.
    ASSERT_EQ(std::ranges::count(page->ocr_zones(), ZONETYPE::graphic, &CZone::type), 1);
    // The bounds of the zone are converted first, so that they can be compared with the place
    // where the picture was drawn.
    const tagRECT zone =
        page->TransPre2Or(std::ranges::find(page->ocr_zones(), ZONETYPE::graphic, &CZone::type)->bounds());
    // The shared area is measured against the area of both together, so a zone that is too large
    // fails as well as one that is too small. With boxes 1000 wide and equally high, a sideways
    // shift of 100 gives 900 / 1100 = 0.82 and passes, while a shift of 120 gives 880 / 1120 =
    // 0.79 and fails.
    EXPECT_GT((zone & printed.picture).area(), 0.8 * (zone | printed.picture).area());
  }
}

TEST(Layout, TheRulesOfATableLeaveNoBarsOrDashesInItsText) {
  constexpr const char16_t* cells[3][3] = {
      {u"Harbour", u"Boats", u"Opened"}, {u"North Quay", u"twelve", u"1874"}, {u"Old Basin", u"seven", u"1902"}};
  constexpr int corner = 150, cell_width = 400, cell_height = 110, rule = 3, dash = 24, dash_pitch = 36;
  // Adding the thickness of a rule makes room for the last one: right is 150 + 1200 + 3 = 1353 and
  // bottom is 150 + 330 + 3 = 483.
  constexpr int right = corner + 3 * cell_width + rule, bottom = corner + 3 * cell_height + rule;
  CImage picture({right + corner, bottom + corner}, Resolution{}, 1);
  const auto draw = [&](const tagRECT& rect) { picture.FillRect(&rect, 1); };
  std::u16string printed;
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) {
      const CImage text = bilevel_scan(render_line(cells[row][column], {.margin = 20}));
      // The texts are pasted before any rule is drawn, so the background of a pasted text cannot
      // cover a rule.
      picture.paste(corner + column * cell_width + 10, corner + row * cell_height + 10, text, text.bounds());
      printed += cells[row][column];
    }
  }
  // This draws at 150, 550, 950 and 1350. The last is the right edge of the table, and it is
  // reached only because right includes the thickness of the rule.
  for (int x = corner; x < right; x += cell_width) draw({x, corner, x + rule, bottom});
  // The solid rules lie at 150, 260 and 480. The one missing between the second and third rows, at
  // 370, is the dashed one below.
  for (const int y : {corner, corner + cell_height, bottom - rule}) draw({corner, y, right, y + rule});
  const int dashed = corner + 2 * cell_height;
  // Dashes of 24 at a pitch of 36 leave gaps of 12. The condition keeps the last dash inside the
  // table: it starts at 1302 and ends at 1326.
  for (int x = corner; x + dash < right; x += dash_pitch) draw({x, dashed, x + dash, dashed + rule});

  const auto page = load(picture);
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  // Sorting the characters takes the order of the cells out of the comparison, and dropping blanks
  // takes out the way they are separated. What remains is which characters were read and how
  // often, so a single bar or dash too many fails.
  const auto sorted_ink = [](std::u16string text) {
    std::erase_if(text, [](char16_t code) { return code <= u' '; });
    std::ranges::sort(text);
    return to_utf8(text);
  };
  EXPECT_EQ(sorted_ink(text_of(*page)), sorted_ink(printed)) << to_utf8(text_of(*page));
}

// Each dash has the shape of a speck or of a piece of a rule, and no letter beside it.
TEST(Layout, ARowOfDashesInATableIsNotLost) {
  for (const std::u16string dash : {u"-", u"–", u"—", u"--"}) {
    // Three cells to a row, in three rows of the table, give the nine dashes that are counted
    // below.
    const std::u16string dashes = u" \t " + dash + u" \t " + dash + u" \t " + dash;
    const std::u16string table = u"Sales \t 6411 \t 2301 \t 1026\nRepairs" + dashes + u"\nFuel" + dashes +
                                 u"\nInterest \t 7962 \t 1950 \t 908\nWages" + dashes;
    const auto page = load(bilevel_scan(render_page(table, {.font = "LiberationSans-Regular", .points = 10})));
    ASSERT_EQ(run_steps(*page), RECERR::ok);
    const std::u16string text = text_of(*page);
    // Any of the three dash characters is accepted for any printed one, so only the number
    // matters: 9 for a single dash, and 18 for "--", whose size is 2.
    EXPECT_EQ(std::ranges::count_if(text, [](char16_t code) { return is_one_of(code, u"-–—"); }), 9 * dash.size())
        << to_utf8(text);
  }
}

// Their two ticks stand too far from any letter to show that they are no "n", no "II" and no dirt.
TEST(Layout, DittoMarksInATableAreNotLost) {
  for (const auto& [font, mark] : std::initializer_list<std::pair<const char*, std::u16string>>{
           {serif, u"\""}, {sans, u"\""}, {sans, u"”"}, {"LiberationMono-Regular", u"″"}}) {
    // There are five marks: two in Baker's row and one each in those of Carter, Dixon and Ellis.
    const std::u16string table = u"Adams \t 52 \t tailor \t Dover\nBaker \t 47 \t " + mark + u" \t " + mark +
                                 u"\nCarter \t 38 \t mason \t " + mark + u"\nDixon \t 61 \t " + mark +
                                 u" \t Leeds\nEllis \t 29 \t clerk \t " + mark;
    const auto page = load(bilevel_scan(render_page(table, {.font = font, .points = 10})));
    ASSERT_EQ(run_steps(*page), RECERR::ok);
    const std::u16string text = text_of(*page);
    // The double prime printed in the last case is not in this list, so it has to be read as one
    // of the quotation marks. A mark read as two single ticks does not count either.
    EXPECT_EQ(std::ranges::count_if(text, [](char16_t code) { return is_one_of(code, u"\"”„"); }), 5)
        << font << ": " << to_utf8(text);
  }
}

// It is as small as a ditto mark and stands as high.
TEST(Layout, TheRaisedNumberOfAFootnoteIsNoDittoMark) {
  using Notes = std::vector<std::pair<int, std::u16string_view>>;
  for (const auto& [font, numbers] : std::initializer_list<std::pair<const char*, Notes>>{
           {sans, {{200, u"11"}}}, {serif, {{100, u"10"}, {200, u"11"}, {300, u"12"}}}}) {
    CImage picture({1500, 500}, Resolution{}, 1);
    // With no margin round the text, top places the line itself. A 6 point number pasted at the
    // same top as its 10 point line is therefore raised and does not stand on the baseline.
    const auto write = [&](std::u16string_view text, int left, int top, float points) {
      const CImage line = bilevel_scan(render_line(text, {.font = font, .points = points, .margin = 0}));
      picture.paste(left, top, line, line.bounds());
    };
    write(u"The council met in April of that year.", 180, 100, 10);
    write(u"Letter to his brother, in the town.", 180, 200, 10);
    write(u"The price was raised to nine pounds.", 180, 300, 10);
    for (const auto& [top, number] : numbers) write(number, 100, top, 6);
    const auto page = load(picture);
    ASSERT_EQ(run_steps(*page), RECERR::ok);
    // Only the "11" is checked, as its two strokes are what resembles a ditto mark. The 10 and 12
    // of the serif page give it numbered neighbours.
    EXPECT_THAT(to_utf8(text_of(*page)), testing::HasSubstr("11")) << font;
  }
}

// Figures and signs with no word beside them that could show how high the line is.
TEST(Layout, FiguresAndSignsAloneInTheirCellsAreRead) {
  const std::u16string table =
      u"Sales \t 0 \t † \t *–4.5\nRepairs \t 0 \t † \t 0.5\nFuel \t 0 \t 73 \t *–3.2\n"
      u"Interest \t 0 \t † \t *–4.4\nWages \t 0 \t 81 \t –0.1";
  const auto page = load(bilevel_scan(render_page(table, {.font = "LiberationSans-Regular", .points = 8})));
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  const std::u16string text = text_of(*page);
  const auto count = [&](char16_t code) { return std::ranges::count(text, code); };
  // The zeros are the five in the second column and those of 0.5 and –0.1.
  EXPECT_EQ(count(u'0'), 7) << to_utf8(text);
  EXPECT_EQ(count(u'†'), 3) << to_utf8(text);
  EXPECT_EQ(count(u'*'), 3) << to_utf8(text);
  // Three of these dashes follow an asterisk and the fourth, in –0.1, begins its cell, so a dash
  // must survive in both positions.
  EXPECT_EQ(count(u'–'), 4) << to_utf8(text);
}

// As the keys in a manual. A frame round a single letter is hardly longer than a stroke of type.
TEST(Layout, FramedWordsStayInTheirSentence) {
  constexpr int margin = 20, padding = 8, stroke = 3;
  CImage picture({1600, 400}, Resolution{}, 1);
  int x = 100;
  for (const auto& [word, framed] : std::initializer_list<std::pair<const char16_t*, bool>>{
           {u"Press", false}, {u"Shift", true}, {u"and", false}, {u"S", true}, {u"to save the letter.", false}}) {
    const CImage text = bilevel_scan(render_line(word, {.margin = margin}));
    picture.paste(x, 100, text, text.bounds());
    // The frame lies padding outside the text area: its left side is at x + 20 - 8 = x + 12. A
    // stroke of 3 then leaves 5 clear pixels between the frame and that area.
    const int left = x + margin - padding, right = x + text.width() - margin + padding;
    const int top = 100 + margin - padding, bottom = 100 + text.height() - margin + padding;
    if (framed) {
      for (const tagRECT& side :
           {tagRECT{left, top, right, top + stroke}, tagRECT{left, bottom - stroke, right, bottom},
            tagRECT{left, top, left + stroke, bottom}, tagRECT{right - stroke, top, right, bottom}}) {
        picture.FillRect(&side, 1);
      }
    }
    // The next word's picture begins where this frame ends, so it does not cover the frame, and
    // its own margin of 20 makes the gap between the words.
    x = right;
  }
  const auto page = load(picture);
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  // The whole text is compared, so a frame side read as a letter, a lost "S" or a line broken at a
  // frame fails.
  EXPECT_EQ(to_utf8(text_of(*page)), "Press Shift and S to save the letter.\n");
}

// As beside a quotation or a changed line. The I of the second line is no such bar.
TEST(Layout, AShortBarInTheMarginIsNoLetter) {
  CImage picture({1000, 400}, Resolution{}, 1);
  int y = 50;
  for (const std::u16string_view line : {u"A short remark by the editor", u"I saw no one on a warm sea"}) {
    const CImage text = bilevel_scan(render_line(line, {.margin = 10}));
    // The exchange hands over the old y and moves on by 100, which puts the lines at 50 and 150.
    picture.paste(100, std::exchange(y, y + 100), text, text.bounds());
  }
  // The bar is 8 wide and 55 high, about the size of a large letter. It stands beside the first
  // line only, 32 to the left of where the text area begins at 110.
  const tagRECT bar{70, 67, 78, 122};
  picture.FillRect(&bar, 1);
  const auto page = load(picture);
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  EXPECT_EQ(to_utf8(text_of(*page)), "A short remark by the editor\nI saw no one on a warm sea\n");
}

TEST(Layout, BlankAndBlackPagesOfAnySizeHaveNoLetters) {
  // A single pixel and a strip two pixels high leave hardly anything to measure, and must still
  // end in ok instead of an error.
  for (const ImageSize size : {ImageSize{1, 1}, ImageSize{3000, 2}, ImageSize{1200, 1600}}) {
    for (const int ink : {0, 1}) {
      CImage picture(size, Resolution{}, 1);
      picture.FillRect(nullptr, ink);
      const auto page = load(picture);
      // An EXPECT lets the remaining pairs of size and ink run after a failure; there are six in
      // all.
      EXPECT_EQ(run_steps(*page), RECERR::ok) << size.width << ' ' << ink;
      EXPECT_TRUE(page->GetText().empty()) << size.width << ' ' << ink;
    }
  }
}

}  // namespace
}  // namespace zelk::test
