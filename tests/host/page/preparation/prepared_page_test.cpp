/*
 * Checks how prepare_page turns scans, photographs and screens into upright black-on-white pages
 * of a usual text size. A test draws or renders text, adds one disturbance and then compares what
 * comes out: the number of connected shapes, the ink in a known rectangle, the page size or the
 * transform back to the input. A few tests call a single step instead, such as DotTypeDetection,
 * melt_fine_patterns or Draft. New images start as zeros, which is white paper at one bit but
 * black at 8 or 24 bits, so many grey pages are first filled with 255. Where a rectangle of the
 * input is looked up in the result, the scale must stay at one, and several tests pin it with a
 * dpi of 300.
 */
#include "host/page/preparation/prepared_page.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "host/image/image_ops.h"
#include "host/image/morphology.h"
#include "host/image/resample.h"
#include "host/image/text_measures.h"
#include "host/page/other_engines.h"
#include "host/page/preparation/draft.h"
#include "host/page/preparation/fine_patterns.h"
#include "host/page/preparation/straighten.h"
#include "tests/support/mock_text.h"
#include "tests/support/rendered_text.h"

namespace zelk {
namespace {

using test::draw_mock_text;

constexpr ImageSize page_size{1200, 900};
constexpr tagRECT text_area{100, 150, 1100, 750};

// Takes the area by value because FillRect wants a pointer, so callers can pass a rectangle in
// braces.
void fill(CImage& image, tagRECT area, int value) { image.FillRect(&area, value); }

// Joins the boxes of all shapes, starting from an empty rectangle, so a page without ink gives
// that empty rectangle back.
tagRECT ink_extent(const CImage& bilevel) {
  tagRECT extent;
  for (const Component& shape : Components(bilevel)) extent |= shape.box;
  return extent;
}

// The number of shapes catches letters that were lost, broken or run together. The height must lie
// between 27 and 41 pixels, and a height that could not be measured counts as 0 and fails.
void expect_usual_text(const PreparedPage& page, int shapes) {
  const Components ink(page.bilevel);
  EXPECT_EQ(ink.size(), shapes);
  const std::vector<tagRECT> letters = letter_boxes(mark_boxes(ink));
  EXPECT_NEAR(body_text_height(mark_boxes(ink)).value_or(0), 34, 7);
  EXPECT_NEAR(text_slope(letters), 0, 0.002);
  EXPECT_EQ(upright_turn(mark_boxes(ink), 4), IMG_ROTATE::none);
}

TEST(Preparation, AGoodBilevelPageIsLeftAloneAndItsSlopeReported) {
  CImage input(page_size, {}, 1);
  draw_mock_text(input, text_area, {.slope = 0.004});
  PreparedPage page = prepare_page(input);
  // XorImgs leaves the difference in page.bilevel itself, so the page can't be const, and a count
  // of zero set pixels afterwards means that the two were equal.
  ASSERT_TRUE(XorImgs(page.bilevel, input));
  EXPECT_EQ(ImageHistogram(page.bilevel)[1], 0u);
  // The slope is reported and not removed: 0.004 moves a line by only 4 pixels over the 1000 of
  // the text area.
  EXPECT_NEAR(page.slope, 0.004, 0.001);
  EXPECT_TRUE(page.shaded.empty());
}

TEST(Preparation, ScalesTurnsAndStraightensAndKnowsTheWayBack) {
  const struct {
    int depth;
    int height;
    double slope;
    IMG_ROTATE turn;
  } cases[] = {{1, 30, 0.02, IMG_ROTATE::none}, {1, 30, -0.08, IMG_ROTATE::down},  {1, 18, 0, IMG_ROTATE::left},
               {1, 60, 0, IMG_ROTATE::none},    {8, 16, -0.03, IMG_ROTATE::right}, {24, 18, 0.01, IMG_ROTATE::none}};
  for (const auto& [depth, height, slope, turn] : cases) {
    SCOPED_TRACE(testing::Message() << depth << " bits, height " << height << ", slope " << slope);
    CImage bilevel(page_size, {72, 72}, 1);
    const int shapes = draw_mock_text(bilevel, text_area, {.height = height, .slope = slope});
    // Turned before the conversion, so bilevel stays as a one-bit twin of the input in the same
    // position, and ink can be looked up in it at any depth.
    bilevel.RotateImageArea(bilevel, nullptr, turn);
    CImage input;
    input.ConvertImageArea(bilevel, depth);

    const PreparedPage page = prepare_page(input);
    expect_usual_text(page, shapes);
    if (depth > 1) {
      EXPECT_EQ(page.shaded.size(), page.bilevel.size());
    }
    for (const Component& shape : Components(page.bilevel)) {
      // Takes each shape of the result back to the input and asks for more than a tenth of ink
      // there. A wrong turn, scale or shift in to_input would land many boxes on blank paper.
      const tagRECT source = page.to_input(shape.box);
      ASSERT_GT(ImageHistogram(bilevel, &source)[1], 0.1 * static_cast<double>(source.area()));
    }
  }
}

TEST(Preparation, ASteepPageIsLevelledWhicheverWayItLies) {
  CImage drawn({800, 600}, {}, 1);
  const int shapes = draw_mock_text(drawn, {50, 50, 750, 550});
  const CImage grey = ImgConvert1to8LUT(drawn, {255, 0});
  for (const auto& [slope, turn] : {std::pair(0.33, IMG_ROTATE::none), std::pair(-0.8, IMG_ROTATE::left)}) {
    SCOPED_TRACE(slope);
    const Straightening tilt(grey.size(), slope);
    // Bends the level page with the inverse of the straightening, so the input has just the slope
    // that prepare_page must undo. The slopes 0.33 and -0.8 are about 18 and 39 degrees.
    CImage input = warp(grey, tilt.size, tilt.to_straight.inverse());
    input.RotateImageArea(input, nullptr, turn);
    const PreparedPage page = prepare_page(input);
    EXPECT_EQ(Components(page.bilevel).size(), shapes);
    // The text was drawn 700 by 500, a ratio of 0.71. Lying on its side it would have 1.4, so this
    // tells a levelled page from one that ended a quarter turn off.
    EXPECT_LT(ink_extent(page.bilevel).height(), 0.75 * ink_extent(page.bilevel).width());
    EXPECT_EQ(upright_turn(mark_boxes(Components(page.bilevel)), 4), IMG_ROTATE::none);
  }
}

TEST(Preparation, AFewWordsOnASheetAreMeasuredAmongTheGrainOfItsDesk) {
  constexpr int grain = 6;
  constexpr double slope = 0.06;
  CImage photo({900, 700}, {}, 8);
  std::mt19937 random(1);
  for (int y = 0; y < photo.height(); y += grain) {
    for (int x = 0; x < photo.width(); x += grain)
      fill(photo, {x, y, x + grain, y + grain}, 60 + static_cast<int>(random() % 140));
  }
  fill(photo, {250, 100, 650, 600}, 235);
  draw_mock_text(photo, {290, 160, 610, 220}, {.height = 12, .slope = slope, .ink = 20});
  const PageTransform to_input = prepare_page(photo).to_input;
  EXPECT_NEAR(to_input.yx / to_input.xx, slope, 0.005);
  // xx is the number of input pixels for one prepared pixel, so letters 12 high at 0.35 come out
  // about 34 high, the height that expect_usual_text asks for.
  EXPECT_NEAR(to_input.xx, 0.35, 0.05);
}

TEST(Preparation, ALoneWordIsEnlargedWhereNoScannerTellsTheScale) {
  for (const ImageSize size : {ImageSize{40, 24}, ImageSize{400, 300}}) {
    for (const auto& [paper, ink] : {std::pair(255, 0), std::pair(30, 210)}) {
      SCOPED_TRACE(testing::Message() << size.width << " pixels wide, paper " << paper);
      // A resolution of zero stands for a picture that names no scale, so only the word itself can
      // tell how far to enlarge: from 10 pixels to about 30.
      CImage input(size, {0, 0}, 8);
      fill(input, input.bounds(), paper);
      const int shapes = draw_mock_text(input, {6, 6, 36, 22}, {.height = 10, .ink = ink});
      const PreparedPage page = prepare_page(input);
      EXPECT_EQ(Components(page.bilevel).size(), shapes);
      EXPECT_NEAR(ink_extent(page.bilevel).height(), 30, 3);
    }
  }
  // The same small word on a page that says 300 dpi must not be enlarged, since the resolution
  // already tells the scale.
  CImage scan(page_size, {300, 300}, 1);
  draw_mock_text(scan, {6, 6, 36, 22}, {.height = 10});
  EXPECT_EQ(prepare_page(scan).bilevel.size(), page_size);
}

TEST(Preparation, ANegativeIsTurnedOverThoughItHoldsAPictureButASheetOnADarkDeskIsNot) {
  CImage negative(page_size, {}, 8);
  const tagRECT text{100, 50, 1100, 400};
  const int shapes = draw_mock_text(negative, text, {.ink = 230});
  // The picture is a ramp from level 11 on the left to 122 on the right, and the count of shapes
  // is taken above it, within the text's rectangle only.
  for (int x = 100; x < 1100; ++x) fill(negative, {x, 450, x + 1, 900}, x / 9);
  const CImage turned_over = prepare_page(negative).bilevel;
  EXPECT_EQ(Components(turned_over, true, &text).size(), shapes);

  CImage desk(page_size, {}, 8);
  // The sheet covers 600 by 400 of 1200 by 900 pixels, under a quarter, so the page is mostly dark
  // and yet its dark words are the ink.
  fill(desk, {300, 250, 900, 650}, 230);
  const tagRECT on_sheet{350, 300, 850, 600};
  const int sheet_shapes = draw_mock_text(desk, on_sheet, {.ink = 0});
  EXPECT_EQ(Components(prepare_page(desk).bilevel, true, &on_sheet).size(), sheet_shapes);

  // A sheet whose only words are white ones on dark bars.
  fill(desk, {200, 150, 1000, 750}, 230);
  for (const int top : {200, 450}) {
    fill(desk, {240, top, 960, top + 200}, 30);
    draw_mock_text(desk, {280, top + 20, 920, top + 180}, {.ink = 230});
  }
  const PixelCounts counts = ImageHistogram(prepare_page(desk).bilevel);
  // Ink must stay below a sixth of the page. The two bars alone are 288000 of 1080000 pixels, or
  // 27 percent, and the desk is more than half, so neither may stay black.
  EXPECT_LT(counts[1], counts[0] / 5);
}

// A dot of three pixels, every five, for each set pixel.
CImage printed_in_dots(const CImage& pins) {
  CImage page({5 * pins.width(), 5 * pins.height()}, {}, 1);
  for (int y = 0; y < pins.height(); ++y) {
    for (int x = 0; x < pins.width(); ++x) fill(page, {5 * x, 5 * y, 5 * x + 3, 5 * y + 3}, pins.GetPixel(x, y));
  }
  return page;
}

FILLINGMETHOD filling_method_of(const CImage& image) {
  CPage page;
  page.Attach(IMAGEINDEX::original, std::make_shared<CImage>(image));
  // Starts from a value that no test expects, so a detection that leaves it untouched can't pass.
  FILLINGMETHOD method = FILLINGMETHOD::standard;
  EXPECT_EQ(DotTypeDetection(page, method), RECERR::ok);
  return method;
}

// The small letters of bold Cyrillic are as square, as dense and as alike as a printer's dots.
TEST(Preparation, MarksWithCountersAreNoPrintersDots) {
  constexpr int pitch = 16;
  CImage pins({120, 60}, {}, 1);
  draw_mock_text(pins, {5, 5, 115, 55}, {.height = 7});
  CImage page({pins.width() * pitch, pins.height() * pitch}, {}, 1);
  Components(pins).for_each_run([&](int, int y, const PixelRun& run) {
    for (int x = run.start; x < run.end; ++x) {
      fill(page, tagRECT{0, 0, 13, 13}.moved(x * pitch, y * pitch), 1);
      // Each mark is a ring 13 wide with walls of 3 round a hole of 7, and 3 clear pixels part it
      // from the next. Only the hole sets it apart from a printer's dot.
      fill(page, tagRECT{3, 3, 10, 10}.moved(x * pitch, y * pitch), 0);
    }
  });
  EXPECT_EQ(filling_method_of(page), FILLINGMETHOD::print);
}

TEST(Preparation, APrintersDotsAreJoinedButNotThoseOfAHalftone) {
  CImage pins({200, 100}, {}, 1);
  // Letters of 7 pins become 33 pixels high at 5 pixels a pin, already close to the usual height,
  // so the page is expected to keep its size.
  const int shapes = draw_mock_text(pins, {10, 10, 190, 90}, {.height = 7});
  const CImage printout = printed_in_dots(pins);
  EXPECT_EQ(filling_method_of(printout), FILLINGMETHOD::dot_matrix);
  const PreparedPage page = prepare_page(printout);
  EXPECT_TRUE(page.dot_matrix);
  EXPECT_EQ(page.bilevel.size(), printout.size());
  EXPECT_EQ(Components(page.bilevel).size(), shapes);

  CImage with_blot = printout;  // which is as large as a stamp
  fill(with_blot, {600, 10, 990, 40}, 1);
  fill(with_blot, {700, 10, 720, 480}, 1);
  EXPECT_TRUE(prepare_page(with_blot, {.dpi = 300}).dot_matrix);

  CImage touching = printout;
  // Dots lie 2 pixels apart, so growing them twice by a pixel on each side makes neighbours
  // overlap, and the pattern must still be recognised.
  for (int i = 0; i < 2; ++i) ImgDilatation4(touching);
  EXPECT_EQ(filling_method_of(touching), FILLINGMETHOD::dot_matrix);
  CImage typeset(page_size, {}, 1);
  draw_mock_text(typeset, text_area);
  EXPECT_EQ(filling_method_of(typeset), FILLINGMETHOD::print);

  std::mt19937 random(1);
  for (int y = 0; y < pins.height(); ++y) {
    // Overwrites the letters with a halftone: the chance of a dot is x in 200, from blank on the
    // left to almost solid on the right.
    for (int x = 0; x < pins.width(); ++x) pins.SetPixel(x, y, static_cast<int>(random() % 200) < x);
  }
  EXPECT_EQ(filling_method_of(printed_in_dots(pins)), FILLINGMETHOD::print);
}

// Where the dots of a stroke touch, its pieces pass for small print, and that is enlarged first.
TEST(Preparation, APrintersDotsAreJoinedThoughTheyPassForSmallPrint) {
  CImage pins({300, 200}, {}, 1);
  draw_mock_text(pins, {10, 10, 290, 190}, {.height = 7});
  const CImage printout = ImgConvert1to8LUT(printed_in_dots(pins), {255, 0});
  // The printout of 1500 by 1000 is stretched 1.2 times across and 1.5 times down, so dots 3 wide,
  // 5 apart, become soft ones about 3.6 by 4.5 at a pitch of 6 by 7.5.
  EXPECT_TRUE(prepare_page(scale_smoothly(printout, {1800, 1500})).dot_matrix);
}

TEST(Preparation, ThePointsOfLeadersAreNoPrintersDots) {
  CImage prices(page_size, {}, 1);
  draw_mock_text(prices, {100, 100, 300, 800}, {.height = 20});
  for (int foot = 120; foot <= 790; foot += 40) {
    // The points stand on the feet of the lines, 69 to a row in 17 rows. These 1173 equal squares
    // at an even pitch far outnumber the letters, but they keep to single rows.
    for (int x = 283; x < 900; x += 9) fill(prices, {x, foot - 5, x + 5, foot}, 1);
  }
  EXPECT_FALSE(prepare_page(prices).dot_matrix);
}

// A menu may have many more of them than letters. If they counted, it would be cleaned as small print, and lose them.
TEST(Preparation, ThePointsOfLeadersDoNotTellTheSizeOfTheText) {
  CImage menu({1800, 1200}, {}, 1);
  for (int top = 60; top < 1100; top += 80) {
    const CImage dish = *test::bilevel_pixels(test::render_line(u"Smoked trout")).get_cimage();
    menu.paste(60, top, dish, dish.bounds());
    for (int x = 70 + dish.width(); x < 1740; x += 10) {
      // The two rectangles overlap into a point 6 wide and 6 high with its corners cut, so that it
      // looks round. A text height taken from such points would be near 6 instead of 30.
      fill(menu, {x + 1, top + 60, x + 5, top + 66}, 1);
      fill(menu, {x, top + 61, x + 6, top + 65}, 1);
    }
  }
  const LanguageSet languages{LANGUAGES::english};
  EXPECT_NEAR(Draft(menu, CImage(), {}, languages).text_height().value_or(0), 30, 5);
}

TEST(Preparation, TheDotsOfUmlautsAreNoPrintersDots) {
  const test::RenderedPage line = test::render_line(u"Äiti ja isä lähtivät aamulla järvelle ja tulivat illalla kotiin.",
                                                    {.font = "LiberationSerif-Regular"});
  CImage page = *test::bilevel_pixels(line).get_cimage();
  EXPECT_FALSE(prepare_page(page).dot_matrix);
  // Upside down, the dots come below their letters, so the answer can't rest on which side they
  // are.
  page.RotateImageArea(page, nullptr, IMG_ROTATE::down);
  EXPECT_FALSE(prepare_page(page).dot_matrix);
}

TEST(Preparation, TheColonsOfATimetableAreNoPrintersDots) {
  std::u16string times;
  // Eight rows of six times give 96 equal round dots in pairs, against 192 figures.
  for (int row = 0; row < 8; ++row) times += u"06:42 07:32 08:47 09:57 10:36 12:26\n";
  const test::RenderedPage printed = test::render_page(times, {.font = "LiberationSerif-Bold", .points = 10});
  EXPECT_FALSE(prepare_page(*test::bilevel_pixels(printed).get_cimage()).dot_matrix);
}

TEST(Preparation, TheRoundBadgesOfASmallTableAreNoPrintersDots) {
  CImage table(page_size, {}, 1);
  draw_mock_text(table, {50, 50, 900, 850}, {.height = 9});
  for (int y = 60; y < 840; y += 30) {
    for (int x = 920; x < 1000; x += 20) {
      fill(table, {x, y, x + 17, y + 17}, 1);
      // Three slots of 2 by 11 leave a closed rim round the badge. The 104 badges are equal,
      // square and evenly spaced, but 17 high beside letters of 9.
      for (const int slot : {3, 8, 13}) fill(table, {x + slot, y + 3, x + slot + 2, y + 14}, 0);
    }
  }
  EXPECT_FALSE(prepare_page(table).dot_matrix);
}

TEST(Preparation, ASignInDotsIsNoReasonToThickenClearPrint) {
  const CImage print = *test::bilevel_pixels(test::render_page(test::sample_text, {})).get_cimage();
  CImage pins({print.width() / 5, 60}, {}, 1);
  draw_mock_text(pins, {20, 5, 220, 55}, {.height = 7});
  const CImage sign = printed_in_dots(pins);
  // The sign goes below the print on a page of 300 dpi. Joining its dots would thicken the print
  // as well, which is why the whole page must not be taken for dot matrix.
  CImage page({print.width(), print.height() + sign.height()}, {300, 300}, 1);
  page.paste(0, 0, print, print.bounds());
  page.paste(0, print.height(), sign, sign.bounds());
  EXPECT_FALSE(prepare_page(page).dot_matrix);
}

// Sharpened, its letters break along the pale threads or pass for a printer's dots.
TEST(Preparation, LettersWithTheWeaveOfATypewritersRibbonStayWhole) {
  constexpr int thread_pitch = 6;
  const test::RenderedPage typed = test::render_page(test::sample_text, {.font = test::typewriter, .points = 12});
  const auto letters = static_cast<double>(typed.glyphs.size());
  for (const int paleness : {150, 180}) {
    SCOPED_TRACE(paleness);
    CImage page = *test::grey_pixels(typed).get_cimage();
    for (int y = 0; y < page.height(); ++y) {
      for (int x = 0; x < page.width(); ++x) {
        std::uint8_t& level = page.row(y)[x];
        // Taking the larger level pales only what is darker than the thread, so paper stays white.
        // Two columns in every six are hit, which leaves 4 dark columns between threads.
        if (x % thread_pitch < 2) level = static_cast<std::uint8_t>(std::max<int>(level, paleness));
      }
    }
    const PreparedPage prepared = prepare_page(page);
    EXPECT_FALSE(prepared.dot_matrix);
    const Components ink(prepared.bilevel);
    // Letters are counted by their boxes and not as raw shapes, and 5 percent of leeway is
    // allowed: broken letters would raise the number and joined ones lower it.
    EXPECT_NEAR(static_cast<double>(letter_boxes(mark_boxes(ink)).size()), letters, 0.05 * letters);
  }
}

TEST(Preparation, ALargeCheckerboardBecomesTheGreyThatItStandsFor) {
  CImage page({2600, 2600}, {}, 1);
  // Bytes of 10101010 and 01010101 on alternate rows give squares of one pixel. The width of 2600
  // is a whole 325 bytes, so no row ends in a partly filled byte. Half of the pixels are set,
  // hence a grey of 128.
  for (int y = 0; y < page.height(); ++y) std::fill_n(page.row(y), page.width() / 8, y % 2 ? 0x55 : 0xAA);
  melt_fine_patterns(page);
  EXPECT_NEAR(page.GetPixel(500, 500), 128, 1);
}

TEST(Preparation, ASlideIsEnlargedForItsFootnoteWhichIsNotBlurred) {
  CImage bilevel(page_size, {}, 1);
  const int shapes = draw_mock_text(bilevel, {50, 50, 1150, 750}, {.height = 36}) +
                     draw_mock_text(bilevel, {50, 800, 700, 850}, {.height = 12});
  CImage input;
  input.ConvertImageArea(bilevel, 8);
  const PreparedPage page = prepare_page(input);
  // Letters of 36 need no enlarging, and they fill most of the page. Only the footnote of 12 can
  // push the width beyond 1800.
  EXPECT_GT(page.bilevel.width(), 1.5 * input.width());
  EXPECT_EQ(Components(page.bilevel).size(), shapes);
}

TEST(Preparation, SmallPrintIsNotEnlargedFurtherForItsDottedFrame) {
  const test::RenderedPage printed = test::render_page(test::sample_text, {.dpi = 85, .width = 900});
  CImage page = *test::grey_pixels(printed).get_cimage();
  // The size without the frame is taken first, because the dots are then drawn into the same
  // image. They are 2 by 3 pixels, and if they counted as text they would ask for a larger scale.
  const ImageSize plain = prepare_page(page).bilevel.size();
  for (int x = 4; x < page.width() - 8; x += 4) {
    for (const int y : {4, page.height() - 8}) fill(page, {x, y, x + 2, y + 3}, 0);
  }
  EXPECT_EQ(prepare_page(page).bilevel.size(), plain);
}

TEST(Preparation, TurnedLabelsDoNotTurnThePageThoughTheyOutnumberItsTitle) {
  CImage labels({500, 1000}, {}, 1);
  draw_mock_text(labels, {10, 10, 490, 600});
  labels.RotateImageArea(labels, nullptr, IMG_ROTATE::left);
  CImage input(page_size, {}, 1);
  draw_mock_text(input, {100, 50, 1100, 220});
  input.paste(100, 350, labels, labels.bounds());
  // The labels cover 1000 by 500 pixels and the title a much smaller strip. If the labels had
  // their way, the page would come out 900 by 1200.
  EXPECT_EQ(prepare_page(input).bilevel.size(), page_size);
}

TEST(Preparation, AGivenResolutionOverridesTheText) {
  CImage input(page_size, {}, 1);
  draw_mock_text(input, text_area);
  PreparationOptions options;
  options.dpi = 150;
  const PreparedPage page = prepare_page(input, options);
  EXPECT_EQ(page.bilevel.size(), (ImageSize{2400, 1800}));
  EXPECT_EQ(page.bilevel.resolution().x, 300);
  // At 150 dpi the page is doubled to reach 300, and the way back must be exact: a left edge at
  // 200 returns to 100 with no pixel of rounding.
  EXPECT_EQ(page.to_input(ink_extent(page.bilevel)), ink_extent(input));
}

TEST(Preparation, HairlinesOfABilevelPageStayWholeWhenItIsResampled) {
  CImage input(page_size, {}, 1);
  int shapes = draw_mock_text(input, {100, 100, 1100, 600}, {.height = 20, .slope = 0.05});
  for (int left = 100; left < 1000; left += 41, ++shapes) {
    // The pixels of a hairline touch only at their corners, so a single one lost in resampling
    // splits it and raises the number of shapes. The text's slope of 0.05 makes even the 300 dpi
    // case need straightening.
    for (int y = 0; y < 30; ++y) fill(input, {left + y, 800 + y, left + y + 1, 801 + y}, 1);
  }
  for (const int dpi : {150, 200, 300}) {
    EXPECT_EQ(Components(prepare_page(input, {.dpi = dpi}).bilevel).size(), shapes) << dpi << " dpi";
  }
}

TEST(Preparation, TextOnAnyGroundBecomesBlackOnWhite) {
  CImage input(page_size, {}, 8);
  for (int x = 0; x < page_size.width; ++x) fill(input, {x, 0, x + 1, page_size.height}, 240 - x / 30);
  fill(input, {50, 200, 1150, 330}, 85);
  fill(input, {50, 400, 1150, 530}, 30);
  for (int y = 600; y < 730; y += 4) {
    // The start of a row of dots shifts by y / 2 % 4, which is 0 for y = 600 and 2 for y = 604, so
    // the rows are staggered like a printed screen.
    for (int x = 50 + y / 2 % 4; x < 1150; x += 4) fill(input, {x, y, x + 2, y + 2}, 0);
  }
  int shapes = 0;
  // The five lines are dark on shaded paper, dark on a mid-grey panel, light on a dark panel,
  // black on the screen of dots, and grey on the paper's darkest stretch at the foot.
  for (const auto& [top, ink] : {std::pair{20, 20}, {215, 10}, {415, 235}, {615, 0}, {780, 140}}) {
    shapes += draw_mock_text(input, {100, top, 1100, top + 105}, {.ink = ink});
  }
  const Components ink(prepare_page(input).bilevel);
  const auto is_letter = [](const Component& shape) { return shape.box.height() >= 17 && shape.box.height() <= 36; };
  EXPECT_NEAR(ink.size(), shapes, 0.05 * shapes);
  // The total alone could be met by scraps that make up for lost letters, so 92 percent must also
  // have the height of a letter.
  EXPECT_GT(std::ranges::count_if(ink, is_letter), 0.92 * shapes);
}

TEST(Preparation, ABilevelPanelIsTurnedOverButAFigureIsNot) {
  CImage input(page_size, {}, 1);
  fill(input, {50, 50, 1150, 400}, 1);
  const int shapes = draw_mock_text(input, {100, 80, 1100, 380}, {.ink = 0});
  fill(input, {100, 500, 600, 800}, 1);
  fill(input, {200, 600, 230, 630}, 0);
  // As the heavy letters of "ssz" that touch, with their counters.
  fill(input, {700, 600, 780, 618}, 1);
  for (int left = 705; left < 765; left += 14) {
    // A wide bar, a narrow neck and another bar make a white sign like a serif I, so the five
    // counters in a row look like light letters on a dark ground.
    fill(input, {left, 604, left + 12, 607}, 0);
    fill(input, {left + 4, 607, left + 7, 611}, 0);
    fill(input, {left, 611, left + 12, 614}, 0);
  }
  const PreparedPage page = prepare_page(input);
  // The turned panel leaves only its letters. The two shapes beside them are the figure and the
  // block of joined letters, and turning either over would change the count and the pixels tested
  // below.
  EXPECT_EQ(Components(page.bilevel).size(), shapes + 2);
  EXPECT_EQ(page.bilevel.GetPixel(500, 700), 1);
  EXPECT_EQ(page.bilevel.GetPixel(702, 602), 1);
}

TEST(Preparation, APhotographIsNoisyAndMeltedButTextOnATintIsNot) {
  CImage input(page_size, {}, 8);
  input.FillRect(nullptr, 255);
  fill(input, {50, 20, 1150, 400}, 190);
  const int shapes = draw_mock_text(input, {100, 50, 1100, 380}, {.height = 20, .ink = 0});
  constexpr tagRECT photograph{200, 480, 900, 850};
  fill(input, photograph, 170);
  std::minstd_rand random;
  const auto below = [&](int limit) { return static_cast<int>(random() % limit); };
  for (int i = 0; i < 12000; ++i) {
    // Patches are 2 to 15 pixels a side and their places stop 15 short of the far edges, so none
    // spills out of the photograph onto the letters.
    const tagRECT patch{0, 0, 2 + below(14), 2 + below(1 + below(14))};
    const int shade = i % 8 ? 130 + below(100) : below(120);
    // Drawn on a line of its own because the order in which arguments of a call are evaluated is
    // unspecified. Two draws in the call to moved could give another picture with another
    // compiler.
    const int top = 480 + below(355);
    fill(input, patch.moved(200 + below(685), top), shade);
  }
  const PreparedPage page = prepare_page(input, {.dpi = 200});
  ASSERT_FALSE(page.noise_map.empty());
  int letters = 0;
  int scraps = 0;
  for (const Component& shape : Components(page.bilevel)) {
    const bool in_photograph = page.to_input(shape.box).overlaps(photograph);
    ++(in_photograph ? scraps : letters);
    if (in_photograph) continue;
    // One pixel of the noise map stands for a cell of 8 by 8 prepared pixels, and the cells under
    // letters must be 0.
    ASSERT_EQ(page.noise_map.GetPixel(shape.box.left / 8, shape.box.top / 8), 0);
  }
  EXPECT_EQ(letters, shapes);
  EXPECT_LT(scraps, 40);
  // From 200 dpi to 300 is a factor of 1.5, and 8 pixels make a cell, so column 480 of the input
  // would be cell 90. Fewer than a fifth of the photograph's cells may be unmarked.
  const tagRECT cells = PageTransform{.xx = 1.5 / 8, .yy = 1.5 / 8}(photograph);
  EXPECT_LT(ImageHistogram(page.noise_map, &cells)[0], cells.area() / 5);
}

TEST(Preparation, AOneWordLabelAndTheStemsOfAWhiteHeadlineAreKept) {
  CImage input(page_size, {}, 8);
  input.FillRect(nullptr, 255);
  draw_mock_text(input, {100, 500, 1100, 850}, {.ink = 0});
  fill(input, {100, 50, 1100, 250}, 40);
  for (int left = 150; left < 600; left += 90) {
    fill(input, {left, 100, left + 70, 200}, 255);
    // A dark notch from the top turns the white block into a U. The stem after these five has no
    // notch and is a plain bar, which could pass for a piece of the ground.
    fill(input, {left + 20, 100, left + 50, 180}, 40);
  }
  constexpr tagRECT stem{600, 100, 625, 200};
  fill(input, stem, 255);
  fill(input, {100, 350, 400, 400}, 40);
  constexpr tagRECT word{150, 362, 300, 368};
  fill(input, word, 255);
  // The strokes hang from the bar across the top, so the whole word is one connected shape on its
  // label.
  for (int left = word.left; left < word.right; left += 15) fill(input, {left, 362, left + 5, 388}, 255);

  const CImage page = prepare_page(input, {.dpi = 300}).bilevel;
  EXPECT_EQ(ImageHistogram(page, &stem)[1], stem.area());
  EXPECT_EQ(ImageHistogram(page, &word)[1], word.area());
  // This point lies on the label to the right of the word, where the dark ground must have become
  // paper.
  EXPECT_EQ(page.GetPixel(350, 375), 0);
}

TEST(Preparation, TheNumberInADiscOnAPanelIsInk) {
  for (const int bits : {1, 8}) {
    const int paper = bits == 1 ? 0 : 255;
    const int dark = bits == 1 ? 1 : 20;
    CImage input(page_size, {}, bits);
    input.FillRect(nullptr, paper);
    draw_mock_text(input, {100, 500, 1100, 850}, {.ink = dark});
    fill(input, {50, 50, 1150, 400}, dark);
    draw_mock_text(input, {300, 80, 1100, 380}, {.ink = paper});
    constexpr int radius = 45;
    for (int y = -radius; y < radius; ++y) {
      const int reach = static_cast<int>(std::sqrt(radius * radius - y * y));
      // Half the width of a row follows from the circle, so at y = 0 it is 45. At y = -45 it is 0
      // and the row is empty.
      fill(input, {170 - reach, 200 + y, 170 + reach, 201 + y}, paper);
    }
    for (const int top : {175, 197, 219}) fill(input, {155, top, 185, top + 6}, dark);  // a 5
    fill(input, {155, 175, 161, 200}, dark);
    fill(input, {179, 200, 185, 225}, dark);
    const CImage page = prepare_page(input, {.dpi = 300}).bilevel;
    // The panel must be turned over but not the number: its top bar stays ink, while the disc
    // between the bars and to the left of the number stays paper. Turning over the whole panel at
    // once would swap all three.
    EXPECT_EQ(page.GetPixel(170, 178), 1) << bits;
    EXPECT_EQ(page.GetPixel(170, 188), 0) << bits;
    EXPECT_EQ(page.GetPixel(140, 200), 0) << bits;
  }
}

// Its white letters have soft counters, which a mid-tone is as good as white beside.
TEST(Preparation, AShortWordOnAButtonOfAnyShadeIsInk) {
  for (const int ground : {40, 122, 200}) {
    CImage input(page_size, {}, 8);
    input.FillRect(nullptr, 255);
    draw_mock_text(input, {100, 500, 1100, 850}, {.ink = 0});
    fill(input, {100, 300, 400, 370}, ground);
    for (const int left : {200, 230}) {
      fill(input, {left, 318, left + 24, 348}, 255);
      // The counter is only 10 levels lighter than the button, and on the button of 200 that makes
      // 210, quite near the white of the letters.
      fill(input, {left + 8, 324, left + 16, 342}, ground + 10);
    }
    const CImage page = prepare_page(input, {.dpi = 300}).bilevel;
    // The three points are a white stem, which becomes ink, its counter, and the button's own
    // ground, which both become paper.
    EXPECT_EQ(page.GetPixel(204, 333), 1) << ground;
    EXPECT_EQ(page.GetPixel(212, 333), 0) << ground;
    EXPECT_EQ(page.GetPixel(150, 333), 0) << ground;
  }
}

TEST(Preparation, BroadGreyLettersAreInk) {
  CImage input({2000, 900}, {}, 8);
  input.FillRect(nullptr, 255);
  draw_mock_text(input, {100, 500, 1900, 850}, {.ink = 0});
  for (int left = 100; left < 1000; left += 200) {
    fill(input, {left, 100, left + 170, 350}, 140);
    fill(input, {left + 55, 100, left + 115, 290}, 255);
  }
  const tagRECT stem{100, 100, 155, 350};
  // The stem is 55 pixels wide, far broader than those of the text below. Every one of its pixels
  // must be ink, so an interior that was taken for ground would show here.
  EXPECT_EQ(ImageHistogram(prepare_page(input).bilevel, &stem)[1], stem.area());
}

TEST(Preparation, SpecksAreWipedOnlyFromAPageThatIsStrewnWithThem) {
  const struct {
    const char* name;
    int step;
    int side;
    bool wiped;
  } cases[] = {{"speckle", 40, 3, true},
               {"fine speckle", 40, 1, true},
               {"a few specks", 400, 3, false},
               {"leaders", 15, 3, false}};
  for (const auto& [name, step, side, wiped] : cases) {
    CImage input(page_size, {}, 1);
    const int letters = draw_mock_text(input, {100, 50, 1100, 400});
    fill(input, {20, 20, 23, 23}, 1);
    // The stop at the corner is 3 by 3. It goes with specks of its own size but must outlast
    // specks of one pixel, which adds 1 to the expected count.
    const int small_stops = side < 3;
    for (int y = 450; y < page_size.height; y += std::max(step, 40)) {
      // The numbers show that quantity doesn't decide: the leaders are 960 dots and stay, the
      // speckle is only 360 and goes. The leaders stand 15 apart in rows that are 40 apart.
      for (int x = 10; x < page_size.width; x += step) fill(input, {x, y, x + side, y + side}, 1);
    }
    EXPECT_EQ(Components(prepare_page(input).bilevel).size(), wiped ? letters + small_stops : Components(input).size())
        << name;
  }
}

TEST(Preparation, ADarkBorderGoesWithItsDebrisButPageNumberAndPictureStay) {
  CImage sheet(page_size, {}, 1);
  draw_mock_text(sheet, {160, 150, 1100, 500});
  fill(sheet, {600, 90, 615, 120}, 1);
  fill(sheet, {500, 600, 1200, 900}, 1);
  // The sheet keeps the expected result, and the border and debris go onto a copy of it. The page
  // number lies 40 pixels below the border, and the picture runs off the right and lower edges.
  CImage scan = sheet;
  fill(scan, {0, 0, 60, page_size.height}, 1);
  fill(scan, {0, 0, page_size.width, 50}, 1);
  for (int y = 60; y < 880; y += 17) {
    // The remainders vary the debris: it is shifted down by 0 to 4 pixels and is 4 to 10 high, so
    // that it does not form even lines.
    for (int x = 63; x < 105; x += 13) fill(scan, {x, y + x % 5, x + 7, y + x % 5 + 4 + y % 7}, 1);
  }
  PreparedPage page = prepare_page(scan);
  ASSERT_TRUE(XorImgs(page.bilevel, sheet));
  EXPECT_EQ(ImageHistogram(page.bilevel)[1], 0u);
}

TEST(Preparation, ADarkPhotographOutlastsTheBorderThatItRunsInto) {
  CImage scan(page_size, {}, 1);
  draw_mock_text(scan, {160, 100, 1100, 400});
  fill(scan, {0, 450, 700, 800}, 1);
  fill(scan, {0, 0, 60, page_size.height}, 1);
  fill(scan, {0, 0, page_size.width, 50}, 1);
  const CImage page = prepare_page(scan).bilevel;
  // Begins 10 pixels right of the border, as photograph and border are one connected shape and the
  // exact cut between them is left open.
  constexpr tagRECT photograph{70, 450, 700, 800};
  constexpr tagRECT beside_text{0, 0, 60, 400};
  EXPECT_EQ(ImageHistogram(page, &photograph)[0], 0u);
  EXPECT_EQ(ImageHistogram(page, &beside_text)[1], 0u);
}

// Beside a large light drawing its few words are not enough to turn it over, and what lies above them looks like a
// border.
TEST(Preparation, ADarkPanelAtThePagesEdgeKeepsItsLightText) {
  CImage line =
      *test::bilevel_pixels(test::render_line(u"OPEN THIS DOOR SLOWLY", {.font = test::sans_bold})).get_cimage();
  // Measured before the inversion, since afterwards the letters are the clear pixels and the
  // ground is the ink.
  const tagRECT letters = ink_extent(line);
  line.InvertRect();
  CImage input(page_size, {}, 1);
  fill(input, {0, 0, 800, 450}, 1);
  input.paste(100, 40, line, letters);
  for (int i = 0; i < 270; ++i) fill(input, {400 - i, 130 + i, 400 + i, 131 + i}, 0);  // a mountain
  draw_mock_text(input, {100, 500, 1100, 850});
  PreparedPage page = prepare_page(input);
  // The page must come back unchanged, which rules out both turning the panel over and wiping its
  // dark parts as a border.
  ASSERT_TRUE(XorImgs(page.bilevel, input));
  EXPECT_EQ(ImageHistogram(page.bilevel)[1], 0u);
}

// Its teeth would be read as letters, and its sides taken for the rules of a table.
TEST(Preparation, ATornEdgeGoesButARuleThatRunsOffThePageStays) {
  CImage sheet(page_size, {}, 1);
  draw_mock_text(sheet, {160, 150, 1100, 800});
  fill(sheet, {0, 100, page_size.width, 103}, 1);
  CImage scan = sheet;
  fill(scan, {page_size.width - 3, 300, page_size.width, page_size.height}, 1);
  for (int x = 0; x < page_size.width - 20; x += 20) {
    // A gap of 4 pixels at every 300 splits the torn edge into separate pieces, and those pieces
    // must go as well.
    const int gap = x % 300 == 0 ? 4 : 0;  // some teeth stand alone
    fill(scan, {x + gap, page_size.height - 5, x + 20, page_size.height}, 1);
    fill(scan, {x + 8, page_size.height - 12, x + 14, page_size.height}, 1);
  }
  PreparedPage page = prepare_page(scan);
  ASSERT_TRUE(XorImgs(page.bilevel, sheet));
  EXPECT_EQ(ImageHistogram(page.bilevel)[1], 0u);
}

TEST(Preparation, PunchHolesGoButBulletsStay) {
  for (const bool punched : {true, false}) {
    CImage input(page_size, {}, 1);
    const int letters = draw_mock_text(input, {110, 50, 1100, 800});
    // The discs are alike, 29 pixels across in the same column. Only their places differ: two that
    // are 400 apart are holes, three that are 100 apart are bullets.
    const std::vector<int> rows = punched ? std::vector{250, 650} : std::vector{150, 250, 350};
    for (const int row : rows) {
      for (int y = -14; y <= 14; ++y) {
        const int half = static_cast<int>(std::sqrt(14 * 14 - y * y));
        fill(input, {50 - half, row + y, 51 + half, row + y + 1}, 1);
      }
    }
    EXPECT_EQ(Components(prepare_page(input).bilevel).size(), punched ? letters : letters + 3);
  }
}

TEST(Preparation, AShortWordCloseToADarkBorderStays) {
  CImage scan(page_size, {}, 1);
  draw_mock_text(scan, {160, 300, 1100, 800});
  fill(scan, {0, 0, 60, page_size.height}, 1);
  // The first two letters are the word, 6 pixels from the border, and the other four carry on its
  // line after a gap of 54.
  for (const int left : {66, 84, 150, 168, 186, 204}) fill(scan, {left, 200, left + 12, 222}, 1);
  constexpr tagRECT word{66, 200, 96, 222};
  EXPECT_EQ(ImageHistogram(prepare_page(scan).bilevel, &word)[1], ImageHistogram(scan, &word)[1]);
}

TEST(Preparation, TheDotsOfSmallPrintOutlastTheWipingOfSpecks) {
  CImage input(page_size, {}, 1);
  int shapes = draw_mock_text(input, {100, 50, 1100, 350});
  for (int left = 100; left < 1000; left += 50, shapes += 2) {
    fill(input, {left, 400, left + 3, 403}, 1);
    // The dot of 3 by 3 has the same size as the specks below and differs only by the stem that
    // stands 3 pixels under it. Losing the dots would lower the count by 18.
    fill(input, {left, 406, left + 3, 420}, 1);
  }
  for (int y = 450; y < page_size.height; y += 40) {
    for (int x = 10; x < page_size.width; x += 40) fill(input, {x, y, x + 3, y + 3}, 1);
  }
  EXPECT_EQ(Components(prepare_page(input).bilevel).size(), shapes);
}

TEST(Preparation, FiguresWithinAHeavyOrnamentalFrameAreNoPicture) {
  CImage input(page_size, {}, 1);
  fill(input, {20, 20, 1180, 880}, 1);
  fill(input, {100, 100, 1100, 800}, 0);
  // Slits 2 wide in every 4 roughen the inner edge at the top, and they leave the frame in one
  // piece.
  for (int x = 100; x < 1100; x += 4) fill(input, {x, 80, x + 2, 100}, 0);
  for (int y = 200; y < 700; y += 50) {
    for (int x = 200; x < 1000; x += 150) fill(input, {x, y, x + 6, y + 30}, 1);
  }
  constexpr tagRECT table{150, 150, 1050, 750};
  EXPECT_EQ(ImageHistogram(prepare_page(input, {.dpi = 300}).bilevel, &table)[1], ImageHistogram(input, &table)[1]);
}

TEST(Preparation, BlankBlackAndTinyPagesKeepTheirShade) {
  for (const ImageSize size : {ImageSize{1, 1}, {3, 500}, {400, 300}}) {
    for (const int depth : {1, 8, 24}) {
      for (const bool black : {false, true}) {
        CImage input(size, {0, 0}, depth);
        // Setting all bits gives ink at one bit but white at 8 and 24, so it is needed for a black
        // one-bit page and for white deeper ones. The other cases are right as zeros.
        if (black == (depth == 1)) input.nsW32_SetRect();
        const PreparedPage page = prepare_page(input);
        EXPECT_EQ(page.bilevel.resolution().x, 300);
        // All pixels must have the one shade, and their number shows that the page kept its size.
        // The factor 1u makes the product unsigned, as the counts are.
        EXPECT_EQ(ImageHistogram(page.bilevel)[black], size.width * 1u * size.height) << depth << " bits";
      }
    }
  }
}

// Its letters hang together, and each line would pass for a large letter.
TEST(Preparation, AListOfSmallLinksIsEnlargedByTheSizeOfItsLetters) {
  CImage page({600, 500}, {}, 8);
  fill(page, page.bounds(), 255);
  for (int y = 20; y < 480; y += 18) {
    for (int word = 20; word < 200; word += 60) {
      for (int x = word; x < word + 50; x += 7) {
        fill(page, {x, y, x + 1, y + 9}, 0);
        fill(page, {x + 4, y + 3, x + 5, y + 9}, 0);
        fill(page, {x, y + 3, x + 5, y + 4}, 0);
      }
    }
    // The underline runs at the very row below the stems and joins a line of three words into one
    // shape, 10 high and over 170 wide.
    fill(page, {20, y + 9, 190, y + 10}, 0);
  }
  // At 0.3 the letters of 9 pixels become 30 high. The tolerance allows an enlargement between 2.5
  // and 5 times.
  EXPECT_NEAR(prepare_page(page).to_input.xx, 0.3, 0.1);
}

}  // namespace
}  // namespace zelk
