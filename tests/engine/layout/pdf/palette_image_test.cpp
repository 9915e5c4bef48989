// What is done to the picture of a palette page before it is traced.
#include <gtest/gtest.h>

#include <random>

#include "engine/face/images/palette_cleanup.h"
#include "engine/layout/pdf/mixed_colours.h"
#include "host/page/pdf_info.h"

namespace zelk::test {
namespace {

// One pixel of each index. The last colour fills the palette.
CImage swatches(const std::vector<RGB8>& colours) {
  CImage image({256, 1}, {}, 8);
  Palette palette;
  for (std::size_t index = 0; index < palette.size(); ++index) {
    palette[index] = colours[std::min(index, colours.size() - 1)];
    // Pixel x holds index x, so one pixel shows what a step did to each palette entry.
    image.row(0)[index] = static_cast<std::uint8_t>(index);
  }
  image.SetPalette(palette);
  return image;
}

// Goes through the palette because the steps may renumber the entries while the visible colour
// stays.
RGB8 colour_at(const CImage& image, int x) { return image.GetPalette()[image.row(0)[x]]; }

TEST(PaletteImage, AFullPaletteLosesItsTwoClosestColours) {
  std::vector<RGB8> colours;
  for (unsigned index = 0; index < 256; ++index)
    colours.push_back(RGB8::from_packed(index % 16 * 16 | index / 16 * 16 << 8));
  // The grid runs in steps of 16 in red and green. Entry 200 now lies 1 from entry 1, {16, 0, 0},
  // and entry 255 lies 2 from entry 2, {32, 0, 0}, so those two pairs must merge.
  colours[200] = {17, 0, 0};
  colours[255] = {32, 2, 0};
  CImage image = swatches(colours);
  reduce_full_palette(image);
  for (int x = 0; x < 256; ++x) {
    EXPECT_LT(image.row(0)[x], 254);
    EXPECT_EQ(colour_at(image, x), colours[x == 200 ? 1 : x == 255 ? 2 : x]) << x;
  }
}

TEST(PaletteImage, DuplicatesMergeAndNearlyBlackOrWhiteBecomesSo) {
  CImage image = swatches({{90, 90, 90}, {91, 91, 90}, {91, 91, 91}, {12, 14, 20}, {12, 14, 30}, {245, 250, 250}});
  merge_duplicate_entries(image);
  // The second colour is one off in two channels and joins the first. The third is one off in all
  // three and stays, though it is a single step from the second.
  const std::vector<RGB8> wanted{{90, 90, 90}, {90, 90, 90}, {91, 91, 91}, {0, 0, 0}, {12, 14, 30}, {255, 255, 255}};
  for (int x = 0; x < 256; ++x) EXPECT_EQ(colour_at(image, x), wanted[std::min(x, 5)]) << x;
}

TEST(PaletteImage, CompactingSendsAnUncountedValueToTheNearestColour) {
  CImage image = swatches({{0, 0, 0}, {100, 100, 100}, {180, 180, 180}, {200, 200, 200}});
  // Only values 1 and 3 are counted, and they become 0 and 1. Value 2, grey 180, is 20 from 200
  // but 80 from 100, so it goes to 1.
  compact_palette_by_histogram(image, PixelCounts{0, 5, 0, 5});
  EXPECT_EQ(std::vector(image.row(0), image.row(0) + 5), (std::vector<std::uint8_t>{0, 0, 1, 1, 1}));
  EXPECT_EQ(image.GetPalette()[255], (RGB8{200, 200, 200}));
}

TEST(PaletteImage, MixedColoursArePaintedOverOnlyInPlacedImagesAndInsideTheFrame) {
  CImage image({400, 200}, {}, 8);
  image.SetPalette(grey_ramp());
  std::minstd_rand random;
  for (int y = 3; y < 197; ++y) std::generate_n(image.row(y) + 3, 300, [&] { return 1 + random() % 20; });
  // The noise ends at x = 303, yet the frame reaches 392: only 8 columns of the plain right side
  // count as margin.
  EXPECT_EQ(find_uniform_frame(image), (tagRECT{3, 3, 392, 197}));

  CPage page;
  page.Attach(IMAGEINDEX::bilevel, std::make_shared<CImage>(image.size(), Resolution{}, 1));
  mark_mixed_colour_areas(page, image);
  EXPECT_EQ(ImageHistogram(image)[255], 0u);

  PdfContent content;
  content.bitmaps = {PDBITMAP::upright({100, 0, 400, 200})};
  ASSERT_EQ(attach_pdf_content(page, content), RECERR::ok);
  mark_mixed_colour_areas(page, image);
  EXPECT_EQ(image.GetPixel(200, 100), 255);
  // The first point has noise but lies left of the placed image, the second is in the image on
  // plain ground, and the third is above the frame.
  for (const tagPOINT spared : {tagPOINT{50, 100}, {350, 100}, {200, 1}})
    EXPECT_NE(image.GetPixel(spared.x, spared.y), 255);
}

}  // namespace
}  // namespace zelk::test
