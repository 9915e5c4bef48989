/*
 * Draws codes of square cells, wipes them, and compares the dark pixels left with those of the
 * same sheet without the code. Captions close by must survive on tilted, inverted and framed
 * sheets, while dense patterns that are no codes must be turned down. The random generators have
 * fixed seeds, so runs repeat the same patterns.
 */
#include "host/page/preparation/cell_codes.h"

#include <gtest/gtest.h>

#include <functional>
#include <random>
#include <string>

#include "host/image/image_ops.h"
#include "host/image/resample.h"

namespace zelk {
namespace {

constexpr int cell = 6;

using IsDark = std::function<bool(int column, int row)>;

void draw_cells(CImage& page, int left, int top, int columns, int rows, const IsDark& is_dark) {
  for (int row = 0; row < rows; ++row) {
    for (int column = 0; column < columns; ++column) {
      const int x = left + column * cell;
      const int y = top + row * cell;
      const tagRECT box{x, y, x + cell, y + cell};
      if (is_dark(column, row)) page.FillRect(&box, 0);
    }
  }
}

CImage blank_sheet() {
  CImage page({900, 700}, {}, 8);
  page.FillRect(nullptr, 255);
  return page;
}

// Letters with a stem and a bowl.
void draw_caption(CImage& page, int left, int top) {
  for (int x = left; x < left + 300; x += 20) {
    for (const tagRECT& stroke : {tagRECT{x, top, x + 4, top + 24}, tagRECT{x, top, x + 14, top + 3},
                                  tagRECT{x + 11, top, x + 14, top + 12}, tagRECT{x, top + 10, x + 14, top + 13}})
      page.FillRect(&stroke, 0);
  }
}

std::uint32_t dark_pixels(const CImage& page) { return ImageHistogram(ImageCutThreshold(page, 128))[1]; }

IsDark random_cells() {
  // The generator advances with each call, so the pattern depends on draw_cells asking once per
  // cell, row by row.
  return [random = std::mt19937(7)](int, int) mutable { return random() % 2 == 0; };
}

// Rows of random bars, three cells high, between those that run through all rows.
IsDark stacked_cells(int columns) {
  const std::string first = "11111111010101000";
  const std::string last = "111111101000101001";
  return [=](int column, int row) {
    // With 103 columns the closing pattern of 18 starts at column 85, where from_last is 0; column
    // 84 gives -1 and stays light, to part it from the random bars.
    const int from_last = column - columns + static_cast<int>(last.size());
    if (column < std::ssize(first)) return first[column] == '1';
    if (from_last >= 0) return last[from_last] == '1';
    if (from_last == -1) return false;
    // Seeding from the position gives the three rows of a band the same bars: rows 3 to 5 at
    // column 20 all use 1 * 103 + 20 = 123.
    return std::mt19937(row / 3 * columns + column)() % 2 == 0;
  };
}

// A black label has white cells.
TEST(CellCodes, GoAndTheTextCloseToThemStays) {
  const struct {
    int columns;
    int rows;
    IsDark is_dark;
    double slope;
    int gap;  // between the code and its caption
  } cases[] = {{25, 25, random_cells(), 0, 8},
               {25, 25, random_cells(), 0.06, 16},
               {103, 12, stacked_cells(103), 0, 8},
               {103, 27, stacked_cells(103), -0.04, 8}};
  for (const auto& [columns, rows, is_dark, slope, gap] : cases) {
    CImage caption = blank_sheet();
    draw_caption(caption, 200, 150 + rows * cell + gap);
    CImage page = caption;
    draw_cells(page, 200, 150, columns, rows, is_dark);
    // Both sheets are warped alike, so their captions still match. A slope of 0.06 moves the ends
    // of the 300 wide caption 18 pixels apart in height.
    for (CImage* image : {&caption, &page}) *image = warp(*image, image->size(), {1, -slope, 0, slope, 1, 0});
    CImage label = page;
    label.InvertRect();
    EXPECT_TRUE(wipe_cell_codes(page)) << columns << " " << slope;
    EXPECT_TRUE(wipe_cell_codes(label)) << columns << " " << slope;
    label.InvertRect();
    // A cell has 6 * 6 = 36 pixels, so a tolerance of 30 does not allow for even one whole cell
    // left over.
    EXPECT_NEAR(dark_pixels(page), dark_pixels(caption), 30) << columns << " " << slope;
    EXPECT_NEAR(dark_pixels(label), dark_pixels(caption), 30) << columns << " " << slope;
  }
}

TEST(CellCodes, GoFromALightFieldOnADarkLabelAndTheCaptionStays) {
  constexpr int dark = 30;
  CImage label = blank_sheet();
  label.FillRect(nullptr, dark);
  // Leaves 12 pixels of white, two cells, to the left, above and to the right of the code, which
  // runs from 200 to 500 across and from 150 to 450 down.
  const tagRECT field{188, 138, 512, 502};
  label.FillRect(&field, 255);
  draw_caption(label, 200, 466);
  CImage page = label;
  draw_cells(page, 200, 150, 50, 50, random_cells());
  EXPECT_TRUE(wipe_cell_codes(page));
  EXPECT_NEAR(dark_pixels(page), dark_pixels(label), 30);
}

TEST(CellCodes, GoWhereThePictureCutsThemOff) {
  // The code is 103 * 6 = 618 wide: from -300 its first 50 columns fall off the sheet, from 500
  // all that lies beyond x = 900, so one of the end patterns is missing each time.
  for (const int left : {-300, 500}) {
    CImage page = blank_sheet();
    draw_cells(page, left, 150, 103, 12, stacked_cells(103));
    EXPECT_TRUE(wipe_cell_codes(page)) << left;
    EXPECT_EQ(dark_pixels(page), 0U) << left;
  }
}

TEST(CellCodes, LeaveOtherDensePatterns) {
  // The first two patterns share this generator by reference, so the second goes on where the
  // first left off.
  const IsDark noise = random_cells();
  const struct {
    const char* what;
    IsDark is_dark;
  } cases[] = {
      {"letters made of cells, with gaps between the lines", [&](int x, int y) { return y % 8 != 7 && noise(x, y); }},
      {"the same in white on black", [&](int x, int y) { return y % 8 == 7 || noise(x, y); }},
      {"the same as high as a till prints it",
       [&](int x, int y) { return y % 24 < 21 && x % 6 != 5 && std::mt19937(y / 3 * 40 + x)() % 2 == 0; }},
      {"a halftone", [](int x, int y) { return (x + y) % 2 == 0; }},
  };
  for (const auto& [what, is_dark] : cases) {
    CImage page = blank_sheet();
    draw_cells(page, 200, 150, 40, 40, is_dark);
    EXPECT_FALSE(wipe_cell_codes(page)) << what;
  }
}

}  // namespace
}  // namespace zelk
