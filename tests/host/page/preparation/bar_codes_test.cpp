#include "host/page/preparation/bar_codes.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdint>
#include <string>

#include "host/image/image_ops.h"
#include "host/image/morphology.h"
#include "host/image/resample.h"

namespace zelk {
namespace {

constexpr int white = 255;

void draw_box(CImage& page, tagRECT box, int shade = 0) { page.FillRect(&box, shade); }

CImage blank_page(int width = 900) {
  CImage page({width, 700}, {}, 8);
  draw_box(page, page.bounds(), white);
  return page;
}

// Bars and gaps by turns. The longer bars at either end reach down between the figures.
void draw_code(CImage& page, int left, int top, int module, int height = 40) {
  int x = left;
  const std::string widths = "11132112312211141321121111123114112213211321124111";
  for (std::size_t i = 0; i < widths.size(); ++i) {
    const int width = (widths[i] - '0') * module;
    const bool is_guard = i < 3 || i + 4 > widths.size();
    if (i % 2 == 0) draw_box(page, {x, top, x + width, top + height * module + (is_guard ? 5 * module : 0)});
    x += width;
  }
}

// Stems with a foot, as high as those of figures.
void draw_figures(CImage& page, int left, int top, int module) {
  for (int i = 0; i < 9; ++i) {
    const int x = left + 8 * i * module;
    draw_box(page, {x, top, x + module, top + 8 * module});
    draw_box(page, {x, top + 7 * module, x + 5 * module, top + 8 * module});
  }
}

CImage turned(const CImage& page, double angle) {
  const double c = std::cos(angle);
  const double s = std::sin(angle);
  const double x = page.width() / 2.0;
  const double y = page.height() / 2.0;
  return warp(page, page.size(), {c, -s, x - c * x + s * y, s, c, y - s * x - c * y});
}

// As seen from the side: the further from the middle, the more upright strokes lean.
CImage fanned_out(const CImage& page, double lean_at_sides) {
  CImage result = page;
  const double middle = page.width() / 2.0;
  for (int y = 0; y < page.height(); ++y) {
    const double spread = 1 + lean_at_sides * (y - page.height() / 2.0) / middle;
    for (int x = 0; x < page.width(); ++x)
      result.SetPixel(x, y, page.GetPixel(static_cast<int>(std::lround(middle + (x - middle) / spread)), y));
  }
  return result;
}

std::uint32_t ink_of(const CImage& page) { return ImageHistogram(ImageCutThreshold(page, 128))[1]; }

// Some tips of blurred bars may be left. A black label has white bars.
TEST(BarCodes, GoAtAnyAngleAndTheFiguresBelowStay) {
  const struct {
    double angle;
    int blurs;
  } cases[] = {{0, 0}, {M_PI / 2, 0}, {0.12, 3}, {-0.6, 3}};
  for (const auto& [angle, blurs] : cases) {
    CImage figures = blank_page();
    draw_figures(figures, 280, 345, 4);
    CImage page = figures;
    draw_code(page, 260, 180, 4);
    for (CImage* image : {&page, &figures}) {
      *image = turned(*image, angle);
      for (int i = 0; i < blurs; ++i) *image = sharpened(*image, -1);
    }
    CImage label = page;
    label.InvertRect();
    EXPECT_TRUE(wipe_bar_codes(page)) << angle;
    EXPECT_TRUE(wipe_bar_codes(label)) << angle;
    label.InvertRect();
    const double ink = ink_of(figures);
    EXPECT_NEAR(ink_of(page), ink, 0.05 * ink) << angle;
    EXPECT_NEAR(ink_of(label), ink, 0.05 * ink) << angle;
  }
}

// Blur leaves the gaps between thin bars darker than the paper, and a low code is hardly higher than text.
TEST(BarCodes, BlurredAndLowBarsGo) {
  const struct {
    int module;
    int height;
    int blurs;
  } cases[] = {{2, 40, 2}, {3, 30, 4}, {2, 10, 0}};
  for (const auto& [module, height, blurs] : cases) {
    CImage page = blank_page();
    draw_code(page, 260, 180, module, height);
    for (int i = 0; i < blurs; ++i) page = sharpened(page, -1);
    EXPECT_TRUE(wipe_bar_codes(page)) << module << " " << height;
    EXPECT_EQ(ink_of(page), 0U) << module << " " << height;
  }
}

// The page is searched in a small copy, where these bars are hardly higher than wide.
TEST(BarCodes, LowBarsOnATiltedSheetGo) {
  for (const int height : {10, 12, 15, 18}) {
    CImage page = blank_page(1600);
    draw_code(page, 260, 180, 3, height);
    page = turned(page, 0.03);
    EXPECT_TRUE(wipe_bar_codes(page)) << height;
  }
}

TEST(BarCodes, GoBesideAPrice) {
  CImage price = blank_page();
  draw_figures(price, 355, 180, 3);
  CImage page = price;
  draw_code(page, 260, 180, 1, 30);
  EXPECT_TRUE(wipe_bar_codes(page));
  EXPECT_EQ(ink_of(page), ink_of(price));
}

TEST(BarCodes, GoCloseUnderARule) {
  for (int gap = 6; gap <= 46; gap += 4) {
    CImage table = blank_page();
    draw_box(table, {40, 180 - gap, 860, 182 - gap});
    CImage page = table;
    draw_code(page, 260, 180, 2, 15);
    EXPECT_TRUE(wipe_bar_codes(page)) << gap;
    EXPECT_EQ(ink_of(page), ink_of(table)) << gap;
  }
}

TEST(BarCodes, LettersCloseAboveLowBarsStay) {
  for (const double lean : {0.0, 0.15}) {
    CImage letters = blank_page();
    for (int left = 200; left < 500; left += 24) {
      draw_box(letters, {left, 296, left + 18, 316});
      draw_box(letters, {left + 3, 299, left + 15, 313}, white);
    }
    CImage page = letters;
    draw_code(page, 250, 326, 2, 18);
    page = fanned_out(page, lean);
    EXPECT_TRUE(wipe_bar_codes(page)) << lean;
    const double ink = ink_of(fanned_out(letters, lean));
    EXPECT_NEAR(ink_of(page), ink, 0.02 * ink) << lean;
  }
}

// A price in figures as high as the bars, and a dark badge, which may stand close.
TEST(BarCodes, WhatStandsBesideACodeStays) {
  CImage price = blank_page();
  for (const int x : {560, 600, 660}) draw_box(price, {x, 200, x + 12, 320});
  CImage badge = blank_page();
  draw_box(badge, {560, 200, 700, 320}, 80);
  draw_box(badge, {590, 230, 602, 290}, white);
  CImage close_badge = blank_page();
  draw_box(close_badge, {460, 200, 600, 320}, 80);
  for (CImage* beside : {&price, &badge, &close_badge}) {
    CImage page = *beside;
    draw_code(page, 200, 200, 3);
    EXPECT_TRUE(wipe_bar_codes(page));
    EXPECT_EQ(ink_of(page), ink_of(*beside));
  }
}

TEST(BarCodes, GoFromABilevelPage) {
  for (const bool is_label : {false, true}) {
    CImage page = blank_page();
    draw_code(page, 100, 100, 3);
    page = ImageCutThreshold(page, 128);
    if (is_label) page.InvertRect();
    EXPECT_TRUE(wipe_bar_codes(page));
    EXPECT_EQ(ImageHistogram(page)[is_label ? 0 : 1], 0U);
  }
}

// As a till prints a heading: each dot of its letters is three times as high as wide.
CImage tall_capitals() {
  const std::string rows[] = {"1110 1000 1 1001 10001 1 10001 1001 10001", "1000 1000 1 1001 11011 1 11001 1001 11011",
                              "1000 1000 1 1001 10101 1 11001 1001 10101", "1110 1000 1 1001 10101 1 10101 1001 10101",
                              "1000 1000 1 1001 10001 1 10011 1001 10001", "1000 1000 1 1001 10001 1 10011 1001 10001",
                              "1110 1110 1 0110 10001 1 10001 0110 10001"};
  CImage page = blank_page();
  int top = 200;
  for (const std::string& row : rows) {
    for (std::size_t i = 0; i < row.size(); ++i) {
      const int x = 60 + 8 * static_cast<int>(i);
      if (row[i] == '1') draw_box(page, {x, top, x + 8, top + 24});
    }
    top += 24;
  }
  return page;
}

// As in "III III III".
CImage numerals() {
  CImage page = blank_page();
  for (int i = 0, x = 60; i < 40; x += i % 3 == 2 ? 20 : 10, ++i) draw_box(page, {x, 200, x + 5, 250});
  return page;
}

// Slants among the stems, as in "INN III", and a rule on either side.
CImage stems_between_rules() {
  CImage page = blank_page();
  for (int i = 0, x = 60; i < 17; x += i % 5 == 4 ? 40 : 22, ++i) {
    const bool is_rule = i == 0 || i == 16;
    const bool is_slant = i % 5 == 2;
    const int width = is_rule ? 3 : i % 2 == 0 ? 12 : 8;
    draw_box(page, {x, is_rule ? 60 : is_slant ? 215 : 200, x + width, is_rule ? 640 : is_slant ? 265 : 290});
  }
  return page;
}

// Capitals full of stems, as in "ILLUMINATI", a dense table, one with tinted rows, one with rows of many heights, one
// with rules of two widths, a worn hatching, and the bars of a chart.
TEST(BarCodes, StemsRulesAndChartsAreNone) {
  CImage capitals = blank_page();
  for (int i = 0; i < 30; ++i) {
    const int x = 60 + 26 * i;
    draw_box(capitals, {x, 200, x + 8, 300});
    if (i % 3 == 0) draw_box(capitals, {x, 290, x + 22, 300});
    if (i % 4 == 1) draw_box(capitals, {x, 200, x + 34, 210});
  }
  CImage table = blank_page();
  for (int y = 60; y < 640; y += 24) {
    draw_box(table, {50, y, 850, y + 2});
    for (int x = 60; x < 820; x += 90) draw_figures(table, x, y + 8, 1);
  }
  CImage tinted = blank_page();
  for (int y = 60; y < 640; y += 26) {
    if (y % 52 == 8) draw_box(tinted, {50, y, 850, y + 26}, 229);
    draw_box(tinted, {50, y, 850, y + 2}, 160);
    for (int x = 60; x < 820; x += 270) draw_figures(tinted, x, y + 8, 2);
  }
  CImage rows = blank_page();
  for (int y = 60, i = 0; y < 640; y += 10 + 6 * (i * i % 5), ++i) draw_box(rows, {50, y, 850, y + 3});
  for (const int x : {50, 350, 847}) draw_box(rows, {x, 60, x + 3, 640});
  CImage ruled = blank_page();
  for (int y = 60, i = 0; y < 640; y += 12 + 6 * (i % 3), ++i) draw_box(ruled, {50, y, 850, y + (i % 2 == 0 ? 6 : 2)});
  CImage hatching = blank_page();
  for (int i = 0, x = 60; i < 40; ++i, x += 12) draw_box(hatching, {x - 2 - i % 2 * 2, 200, x + 2 + i % 2 * 2, 300});
  CImage chart = blank_page();
  for (int i = 0; i < 30; ++i) draw_box(chart, {60 + 24 * i, 150 + i * 37 % 200, 60 + 24 * i + (i % 3 ? 8 : 16), 600});
  CImage heading = tall_capitals();
  CImage years = numerals();
  CImage cells = stems_between_rules();
  CImage spaced = blank_page();  // as in "MINI HILL", where few of the gaps are crossed
  draw_code(spaced, 60, 200, 5, 20);
  draw_box(spaced, {200, 280, 215, 290});
  for (CImage* page :
       {&capitals, &heading, &years, &cells, &spaced, &table, &tinted, &rows, &ruled, &hatching, &chart}) {
    const std::uint32_t ink = ink_of(*page);
    EXPECT_FALSE(wipe_bar_codes(*page));
    EXPECT_EQ(ink_of(*page), ink);
  }
}

// As in "UHIUHI", with stems of two widths.
CImage narrow_capitals() {
  CImage page = blank_page();
  for (int i = 0, x = 40; x < 800; x += i % 3 == 2 ? 16 : 40, ++i) {
    draw_box(page, {x, 200, x + 10, 320});
    if (i % 3 == 2) continue;
    draw_box(page, {x + 30, 200, x + 34, 320});
    const int bar = i % 3 == 0 ? 308 : 270;
    draw_box(page, {x, bar, x + 34, bar + 12});
  }
  return page;
}

// Pale words at one end of white fields, white words between white rules, tall narrow capitals and a fence. But for the
// words, the fields would pass for a code.
TEST(BarCodes, WordsInWhiteFieldsWhiteLettersAndFencesStay) {
  constexpr int dark = 30;
  constexpr int pale = 170;
  CImage fields = blank_page();
  draw_box(fields, fields.bounds(), dark);
  CImage fence = fields;
  CImage ruled = fields;
  for (int y = 60; y < 640; y += 24) {
    draw_box(ruled, {50, y, 850, y + 2}, white);
    for (int x = 60; x < 160; x += 12) draw_box(ruled, {x, y + 8, x + 3, y + 18}, white);
  }
  for (int i = 0, y = 40; y < 620; ++i) {
    const int bottom = y + 10 + 12 * (i % 3);
    draw_box(fields, {50, y, 850, bottom}, white);
    draw_box(fields, {60, y + 2, 68, y + 8}, pale);
    y = bottom + (i % 2 == 0 ? 4 : 12);
  }
  for (int x = 100; x < 600; x += 12) draw_box(fence, {x, 200, x + 9, 400}, white);
  CImage letters = narrow_capitals();
  letters.InvertRect();
  for (CImage* page : {&fields, &ruled, &letters, &fence}) {
    const PixelCounts before = ImageHistogram(*page);
    EXPECT_FALSE(wipe_bar_codes(*page));
    EXPECT_EQ(ImageHistogram(*page), before);
  }
}

}  // namespace
}  // namespace zelk
