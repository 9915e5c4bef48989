/*
 * Tests the darkening of coloured words that nearly vanish in grey, on a white and on a dark page.
 * The frame, the highlighted band and the row of bars below the heading must stay as they were,
 * pixel for pixel.
 */
#include "host/page/preparation/coloured_letters.h"

#include <gtest/gtest.h>

#include "host/image/image_ops.h"
#include "host/page/preparation/dirt/stamps.h"
#include "tests/support/colour_page.h"

namespace zelk {
namespace {

CImage part_of(const CImage& page, const tagRECT& area) {
  CImage part;
  part.GetImageArea(page, &area);
  return part;
}

TEST(ColouredLetters, OnlyWordsAreDarkened) {
  const struct {
    RGB8 paper;
    RGB8 colour;  // in grey, it is nearly that of the paper
    RGB8 ink;
  } cases[] = {{test::white_paper, {255, 255, 0}, test::black_ink}, {{20, 20, 30}, {0, 0, 255}, test::white_paper}};
  for (const auto& [paper, colour, ink] : cases) {
    SCOPED_TRACE(&paper == &cases[0].paper ? "yellow on white" : "blue on a dark page");
    constexpr tagRECT heading{0, 0, 900, 120};
    constexpr tagRECT others{0, 120, 900, 400};
    constexpr tagRECT frame{10, 126, 890, 396};
    constexpr tagRECT highlighted{20, 140, 880, 230};
    test::ColourPage page({900, 400}, paper);
    page.write(heading.grown(-20, -20), u"Opening hours", {colour});
    // Filled with colour, then with paper from 4 pixels further in, which leaves an outline. The
    // highlighted band lies inside it and has to be drawn after both.
    page.fill(frame, colour);
    page.fill(frame.grown(-4, -4), paper);
    page.fill(highlighted, colour);
    page.write(highlighted.grown(-10, -10), u"until the end of June", {ink});
    for (int x = 20; x < 400; x += 40) page.fill({x, 280, x + 20, 360}, colour);

    CImage grey;
    grey.ConvertImageArea(page.image, 8);
    // Inverted, the dark page has light paper too, so one threshold for faint ink serves both
    // cases.
    if (paper != test::white_paper) grey.InvertRect();
    const CImage before = grey;
    darken_light_coloured_words(grey, colourfulness(page.image), LanguageSet{LANGUAGES::english});

    constexpr int faint = 170;
    const auto ink_in = [&](const CImage& image) {
      return ImageHistogram(ImageCutThreshold(part_of(image, heading), faint))[1];
    };
    EXPECT_EQ(ink_in(before), 0u);
    EXPECT_GT(ink_in(grey), 1000u);
    CImage change = part_of(grey, others);
    ASSERT_TRUE(XorImgs(change, part_of(before, others)));
    // XOR leaves 0 where the images agree, so all 900 * 280 = 252000 pixels must be 0.
    EXPECT_EQ(ImageHistogram(change)[0], static_cast<unsigned>(others.area()));
  }
}

}  // namespace
}  // namespace zelk
