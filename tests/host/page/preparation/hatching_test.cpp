#include "host/page/preparation/hatching.h"

#include <gtest/gtest.h>

#include <array>
#include <functional>
#include <random>

#include "host/image/image_ops.h"
#include "host/page/preparation/pale_hatching.h"

namespace zelk {
namespace {

constexpr int text_height = 20;
constexpr tagRECT ground{40, 40, 360, 160};
constexpr tagRECT letter{200, 90, 214, 110};

void draw(CImage& page, tagRECT box, int shade) { page.FillRect(&box, shade); }

// A frame with the ground in it, and a letter on a white patch.
CImage plan(const std::function<bool(int x, int y)>& has_ink, int shade) {
  CImage page({400, 200}, {}, 8);
  draw(page, page.bounds(), 255);
  draw(page, ground.grown(4, 4), 0);
  for (int y = ground.top; y < ground.bottom; ++y) {
    for (int x = ground.left; x < ground.right; ++x) page.SetPixel(x, y, has_ink(x, y) ? shade : 255);
  }
  return page;
}

void draw_letter(CImage& page) {
  draw(page, letter, 0);
  draw(page, letter.grown(-4, -4), 255);
}

int darkness(const CImage& page, const tagRECT& area) {
  const PixelCounts counts = ImageHistogram(page, &area);
  int dark = 0;
  for (int level = 0; level < 200; ++level) dark += static_cast<int>(counts[level]);
  return dark;
}

TEST(Hatching, GoesButItsFrameAndTheLettersOnItStay) {
  const std::array<std::function<bool(int, int)>, 5> patterns{
      [](int x, int) { return (x + 6) % 9 < 2; },
      [](int, int y) { return (y + 6) % 9 < 2; },
      [](int x, int y) { return (x + y) % 12 < 2; },
      [](int x, int y) { return (x + y) % 12 < 2 || (x - y + 400) % 12 < 2; },
      [](int x, int y) { return x % 8 < 3 && y % 8 < 3; },
  };
  for (std::size_t i = 0; i < patterns.size(); ++i) {
    for (const int shade : {0, 150}) {
      CImage page = plan(patterns[i], shade);
      if (shade == 0) draw(page, letter.grown(6, 6), 255);
      draw_letter(page);
      const int ink_of_letter = darkness(page, letter);
      wipe_hatching(page, text_height);
      EXPECT_EQ(darkness(page, letter), ink_of_letter) << i << " " << shade;
      EXPECT_LT(darkness(page, ground.grown(-4, -4)), ink_of_letter + 150) << i << " " << shade;
      EXPECT_GT(darkness(page, {36, 36, 364, 40}), 1200) << i << " " << shade;
    }
  }
}

// Its dots melt into a grey. Wiped one by one, they would take pieces of the letters with them.
TEST(Hatching, IsNoFineTint) {
  CImage page = plan([](int x, int y) { return x % 4 < 2 && y % 4 < 2; }, 130);
  draw_letter(page);
  CImage before;
  wipe_pale_hatching(EditedPage(page, before), {.darkest = 100, .palest = 200}, 255, text_height);
  EXPECT_TRUE(before.empty());
}

// As fine as a tint, and nearly as dark as the letters.
TEST(Hatching, FineStrokesGoFromUnderLetters) {
  for (const int slope : {-1, 0, 1}) {
    CImage page = plan([&](int x, int y) { return (x + slope * y + 400) % 4 < 1; }, 80);
    draw_letter(page);
    wipe_hatching(page, text_height);
    EXPECT_GE(darkness(page, letter), letter.area() - letter.grown(-4, -4).area()) << slope;
    EXPECT_LT(darkness(page, ground.grown(-4, -4)), 1.3 * letter.area()) << slope;
  }
}

// The rules of the table are in step with the few strokes of its row, and as dark as the first figure.
TEST(Hatching, FiguresStayWhereTheStrokesOfARowGo) {
  constexpr tagRECT figure{200, 89, 203, 105};  // a one
  constexpr tagRECT grey_figure{300, 89, 303, 105};
  for (const int strokes : {4, 5}) {
    CImage page({400, 200}, {}, 8);
    draw(page, page.bounds(), 255);
    const int top = 77;
    const int bottom = top + 10 * (strokes + 1);
    for (int y = top + 10; y < bottom; y += 10) draw(page, {20, y, 380, y + 1}, 150);
    for (const int y : {top, bottom}) draw(page, {20, y, 380, y + 2}, 0);
    draw(page, figure, 0);
    draw(page, grey_figure, 90);
    wipe_hatching(page, text_height);
    EXPECT_EQ(darkness(page, {20, top + 2, 380, bottom}), figure.area() + grey_figure.area()) << strokes;
  }
}

// As an image in JPEG format shows them, which is made up of tiles.
TEST(Hatching, StrokesThatAreDarkerInPlacesLeaveNoCrumbs) {
  CImage page = plan([](int x, int y) { return (x + y) % 12 < 1; }, 130);
  for (int y = ground.top; y < ground.bottom; y += 8) {
    for (int x = ground.left; x < ground.right; ++x) {
      if ((x + y) % 36 < 1) page.SetPixel(x, y, 90);
    }
  }
  draw_letter(page);
  const int ink_of_letter = darkness(page, letter);
  wipe_hatching(page, text_height);
  EXPECT_LT(darkness(page, ground.grown(-4, -4)), ink_of_letter + 20);
}

// Down its columns stand too few dots to tell whether they are even.
TEST(Hatching, TheDotsOfALowHeaderGo) {
  constexpr tagRECT header{40, 40, 360, 80};
  CImage page({400, 200}, {}, 8);
  draw(page, page.bounds(), 255);
  for (int y = header.top; y < header.bottom; y += 8) {
    for (int x = header.left; x < header.right; x += 8) draw(page, {x, y, x + 3, y + 3}, 120);
  }
  wipe_hatching(page, text_height);
  EXPECT_EQ(darkness(page, header), 0);
}

TEST(Hatching, IsNeitherRuledPaperNorAColumnOfFigures) {
  CImage page({600, 600}, {}, 8);
  draw(page, page.bounds(), 255);
  for (int y = 30; y < 570; y += 30) {
    draw(page, {20, y, 300, y + 2}, 120);
    for (int x = 400; x < 480; x += 16) {
      draw(page, {x, y, x + 12, y + 20}, 0);
      draw(page, {x + 3, y + 3, x + 9, y + 17}, 255);
    }
  }
  CImage before;
  wipe_hatching(EditedPage(page, before), text_height);
  EXPECT_TRUE(before.empty());
}

TEST(Hatching, IsNoLineOfStems) {
  CImage page({600, 600}, {}, 8);
  draw(page, page.bounds(), 255);
  for (int y = 30; y < 570; y += 50) {
    for (int x = 30; x < 570; x += 10) draw(page, {x, y, x + 3, y + 20}, 0);
  }
  CImage before;
  wipe_hatching(EditedPage(page, before), text_height);
  EXPECT_TRUE(before.empty());
}

// There, worn type falls into dots, and some of them stand in step by chance.
TEST(Hatching, IsNotSoughtOnGrainyPaper) {
  for (const int shade : {0, 150}) {
    CImage page = plan([](int x, int y) { return x % 8 < 3 && y % 8 < 3; }, shade);
    draw_letter(page);
    std::mt19937 random(1);
    for (int y = 0; y < page.height(); ++y) {
      for (int x = 0; x < page.width(); ++x) page.row(y)[x] ^= random() % 32;
    }
    CImage before;
    wipe_hatching(EditedPage(page, before), text_height);
    EXPECT_TRUE(before.empty()) << shade;
  }
}

// Closely set, and smaller than was thought.
TEST(Hatching, IsNoTableOfZeros) {
  CImage page({600, 600}, {}, 8);
  draw(page, page.bounds(), 255);
  for (int y = 30; y < 570; y += 25) {
    for (int x = 30; x < 570; x += 13) {
      draw(page, {x, y, x + 11, y + 16}, 0);
      draw(page, {x + 2, y + 2, x + 9, y + 14}, 255);
    }
  }
  CImage before;
  wipe_hatching(EditedPage(page, before), text_height);
  EXPECT_TRUE(before.empty());
}

TEST(Hatching, IsNoPalePrint) {
  CImage page({600, 600}, {}, 8);
  draw(page, page.bounds(), 255);
  for (int y = 30; y < 570; y += 24) {
    for (int x = 30; x < 400; x += 8) {
      for (int row = 0; row < 18; ++row)
        draw(page, {x + (18 - row) / 3, y + row, x + (18 - row) / 3 + 2, y + row + 1}, 150);
    }
    draw(page, {450, y, 452, y + 18}, 0);
  }
  CImage before;
  wipe_hatching(EditedPage(page, before), text_height);
  EXPECT_TRUE(before.empty());
}

// Each letter stands above its like, and with the line below it crosses the columns of pixels at even steps.
TEST(Hatching, IsNoListOfLikeLinksUnderlined) {
  CImage page({600, 600}, {}, 8);
  draw(page, page.bounds(), 255);
  for (int y = 30; y < 570; y += 26) {
    draw(page, {30, y + 13, 215, y + 15}, 0);
    for (const int x : {30, 47, 59, 80, 92, 112, 125, 146, 160, 173, 190, 203}) {
      draw(page, {x, y, x + 12, y + 3}, 0);
      draw(page, {x, y, x + 2, y + 13}, 0);
    }
  }
  CImage before;
  wipe_hatching(EditedPage(page, before), text_height);
  EXPECT_TRUE(before.empty());
}

}  // namespace
}  // namespace zelk
