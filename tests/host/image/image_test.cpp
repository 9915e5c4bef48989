#include "host/image/image.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

#include "host/base/x86_vectors.h"
#include "host/image/components.h"
#include "host/image/contour_tracer.h"
#include "host/image/image_ops.h"
#include "host/image/morphology.h"
#include "host/image/palette.h"
#include "host/image/pixels.h"
#include "host/image/resample.h"
#include "host/image/runs.h"

namespace zelk {
namespace {

using testing::ElementsAre;

CImage noise(ImageSize size, int depth, unsigned values, unsigned seed) {
  std::mt19937 random(seed);
  CImage image(size, {}, depth);
  for (int y = 0; y < size.height; ++y) {
    for (int x = 0; x < size.width; ++x) image.SetPixel(x, y, static_cast<int>(random() % values));
  }
  return image;
}

template <typename Expected>
void expect_pixels(const CImage& image, Expected expected) {
  for (int y = 0; y < image.height(); ++y) {
    for (int x = 0; x < image.width(); ++x) ASSERT_EQ(image.GetPixel(x, y), expected(x, y)) << x << ", " << y;
  }
}

void fill(CImage& image, tagRECT area, int value = 1) { image.FillRect(&area, value); }

// The pixels inside a closed chain of steps.
CImage enclosed(ImageSize size, int x, int y, std::span<const std::uint8_t> steps) {
  CImage inside(size, {}, 1);
  const tagPOINT start{x, y};
  for (const std::uint8_t step : steps) {
    x += (step == contour_right) - (step == contour_left);
    y -= step == contour_up;
    const tagRECT rest_of_row{x, y, size.width, y + 1};
    if (step == contour_up || step == contour_down) inside.InvertRect(&rest_of_row);
    y += step == contour_down;
  }
  EXPECT_EQ((tagPOINT{x, y}), start);
  return inside;
}

// Painting parents first gives the picture back only if the nesting is right.
void paint_tree(const Contour& contour, bool is_hole, CImage& picture) {
  EXPECT_EQ(contour.is_hole, is_hole);
  EXPECT_EQ(contour.steps.front(), is_hole ? contour_right : contour_up);
  const CImage inside = enclosed(picture.size(), contour.start_x, contour.box.bottom, contour.steps);
  EXPECT_EQ(static_cast<int>(ImageHistogram(inside)[1]), contour.area);
  tagRECT box;
  Components(inside).for_each_run([&](int, int y, const PixelRun& run) {
    box |= {run.start, y, run.end, y + 1};
    for (int x = run.start; x < run.end; ++x) EXPECT_EQ(picture.GetPixel(x, y), is_hole);
    fill_bits(picture.row(y), run.start, run.end, !is_hole);
  });
  EXPECT_EQ(box, contour.box);
  for (const Contour* inner = contour.first_inner; inner; inner = inner->next_sibling)
    paint_tree(*inner, !is_hole, picture);
}

TEST(Image, AttachedPixelsOfFourBytesAreConvertedAndOtherUnknownDepthsRefused) {
  std::uint8_t bytes[] = {1, 2, 3, 255, 4, 5, 6, 255};
  CImage image;
  ASSERT_TRUE(image.Attach({bytes, {1, 2}, 4, 32, {}}));
  EXPECT_EQ(image.bits_per_pixel(), 24);
  EXPECT_EQ(image.GetPixel(0, 1), 0x060504);
  EXPECT_FALSE(image.Attach({bytes, {2, 2}, 4, 16, {}}));
  EXPECT_TRUE(image.empty());
  EXPECT_FALSE(image.Attach({bytes, {5, 1}, 4, 8, {}}));
}

TEST(ContourTracer, RandomBitmapsComeBackInBothPolarities) {
  for (unsigned seed = 0; seed < 24; ++seed) {
    const CImage image = noise({83, 31}, 1, 2 + seed % 3, seed);
    const int black = seed % 2;
    const tagRECT area = seed < 12 ? image.bounds() : tagRECT{3, 2, 77, 40};
    CImage picture(image.size(), {}, 1);
    ImageSegmentContour(image, black, area, [&](Contour& contour) {
      EXPECT_EQ(contour.next_sibling, nullptr);
      paint_tree(contour, false, picture);
      return 0;
    });
    expect_pixels(picture, [&](int x, int y) { return area.contains_pixel(x, y) && image.GetPixel(x, y) == black; });
  }
}

TEST(ContourTracer, InkConnectsAtCornersAndLiesOnTheRight) {
  CImage image({8, 8}, {}, 1);
  for (const auto [x, y] : {tagPOINT{3, 2}, {2, 3}, {4, 3}, {3, 4}}) image.SetPixel(x, y, 1);
  int reports = 0;
  ImageSegmentContour(image, 1, image.bounds(), [&](Contour& diamond) {
    EXPECT_THAT(diamond.first_inner->steps, ElementsAre(1, 0, 3, 2));
    return ++reports, 0;
  });
  EXPECT_EQ(reports, 1);
  EXPECT_THAT(ImageContur(image, 2, 3, 100), ElementsAre(1, 3, 5, 7));
  EXPECT_EQ(Kontur1l(image, 3, 2), (tagRECT{2, 2, 5, 5}));
}

TEST(ColourTracer, PatchesNestAndComeBack) {
  for (unsigned seed = 0; seed < 12; ++seed) {
    CImage image = noise({24, 20}, 8, 2 + seed % 2, seed);
    fill(image, {4, 4, 14, 14}, 7);
    image.paste(6, 6, noise({6, 6}, 8, 2, seed), {0, 0, 6, 6});
    CImage picture(image.size(), {}, 8);
    std::vector<int> innermost(image.bounds().area(), -1);
    ImageSegmentColor(image, image.bounds(), [&](ColourSegment& segment) {
      EXPECT_THAT(ImageConturC(image, segment.colour, segment.start_x, segment.start_y, image.bounds()),
                  testing::ElementsAreArray(segment.steps));
      const Components inside(enclosed(image.size(), segment.start_x, segment.start_y, segment.steps));
      inside.for_each_run([&](int, int y, const PixelRun& run) {
        for (int x = run.start; x < run.end; ++x) {
          EXPECT_EQ(std::exchange(innermost[y * image.width() + x], segment.number), segment.parent);
          picture.SetPixel(x, y, segment.is_hole ? 255 : segment.colour);
        }
      });
      return true;
    });
    expect_pixels(picture, [&](int x, int y) { return image.GetPixel(x, y); });
  }
}

TEST(Image, PastesTurnsAndTransposesAtEveryDepth) {
  for (const int depth : {1, 8, 24}) {
    const CImage source = noise({45, 13}, depth, 1u << depth, 1);
    const CImage before = noise({40, 11}, depth, 1u << depth, 2);
    for (const int left : {-9, 0, 3, 8}) {
      CImage target = before;
      target.paste(left, -1, source, {5, 2, 50, 9});
      expect_pixels(target, [&](int x, int y) {
        return x >= left && x < left + 40 && y < 6 ? source.GetPixel(x - left + 5, y + 3) : before.GetPixel(x, y);
      });
    }
    CImage turned;
    ASSERT_TRUE(turned.RotateImageArea(source, nullptr, IMG_ROTATE::left));
    expect_pixels(turned, [&](int x, int y) { return source.GetPixel(source.width() - 1 - y, x); });
    if (depth == 1) expect_pixels(transposed(source), [&](int x, int y) { return source.GetPixel(y, x); });
  }
}

TEST(Pixels, InvertingAViewKeepsThePictureAndPastingKeepsValues) {
  CImage image({10, 2}, {}, 1);
  image.SetPixel(9, 1, 1);
  PIXELS view(&image);
  std::vector<std::uint8_t> bytes(20, 7);
  PIXELS unpadded;
  unpadded.assign(10, 2, 10, 8, bytes.data());
  unpadded.paste_in(0, 0, view);
  EXPECT_EQ(bytes[19], 255);
  EXPECT_EQ(std::ranges::count(bytes, 0), 19);

  view.invert();
  EXPECT_EQ(image.GetPixel(9, 1), 0);
  EXPECT_TRUE(view.is_black(9, 1));
  EXPECT_FALSE(view.is_black(8, 1));
  EXPECT_FALSE(PIXELS(3, 3, 1, 300, 300, true).is_black(2, 2));
}

TEST(Image, HistogramCountsExactlyTheAreaOfABilevelImage) {
  const CImage image = noise({150, 1}, 1, 2, 5);
  for (int left = 0; left < image.width(); ++left) {
    std::uint32_t ink = 0;
    for (int right = left; right <= image.width(); ++right) {
      const tagRECT area{left, 0, right, 1};
      const PixelCounts counts = ImageHistogram(image, &area);
      ASSERT_EQ(counts[1], ink) << left << " to " << right;
      ASSERT_EQ(counts[0], right - left - ink);
      if (right < image.width()) ink += image.GetPixel(right, 0);
    }
  }
}

TEST(Image, ReductionModesDifferOnPartlyInkedBlocks) {
  CImage image({12, 4}, {}, 1);
  fill(image, {3, 0, 11, 4});
  const ImageSize size{3, 1};
  for (const auto& [stretch, ink] : {std::pair{Stretch::any_ink, 3u}, {Stretch::smooth, 2u}, {Stretch::all_ink, 1u}}) {
    CImage small;
    ASSERT_TRUE(small.GetImageArea(image, nullptr, &size, stretch));
    EXPECT_EQ(ImageHistogram(small)[1], ink);
    EXPECT_EQ(small.resolution().x, 75);
  }
}

TEST(Image, AnAreaIsResizedAsACopyOfItWouldBe) {
  const ImageSize size{9, 5};
  for (const int depth : {1, 8, 24}) {
    const CImage image = noise({40, 20}, depth, 1U << depth, 5);
    for (const int left : {3, 8}) {
      const tagRECT area{left, 2, 38, 19};
      CImage copy;
      CImage small;
      ASSERT_TRUE(copy.GetImageArea(image, &area));
      ASSERT_TRUE(small.GetImageArea(image, &area, &size, Stretch::smooth));
      ASSERT_TRUE(copy.GetImageArea(copy, nullptr, &size, Stretch::smooth));
      expect_pixels(small, [&](int x, int y) { return copy.GetPixel(x, y); });
    }
  }
}

TEST(Image, ThresholdingIsTheSameWithAndWithoutVectorInstructions) {
  const CImage grey = noise({77, 9}, 8, 256, 1);
  for (const int threshold : {-1, 0, 1, 128, 255, 256, 300}) {
    for (const int vectors : {0, 1}) {
      const ScopedValue choice(use_vector_instructions, vectors);
      expect_pixels(ImageCutThreshold(grey, threshold), [&](int x, int y) { return grey.GetPixel(x, y) < threshold; });
    }
  }
}

TEST(Filters, DespecklingSparesDotsAndHairlines) {
  CImage clean({60, 30}, {}, 1);
  fill(clean, {2, 2, 5, 5});
  fill(clean, {10, 2, 25, 20});
  for (int i = 0; i < 15; ++i) clean.SetPixel(30 + i, 5 + i, 1);
  for (const bool inverted : {false, true}) {
    CImage image = clean;
    fill(image, {50, 3, 52, 5});
    fill(image, {15, 8, 17, 9}, 0);
    if (inverted) image.InvertRect();
    despeckle(image, 3);
    expect_pixels(image, [&](int x, int y) { return clean.GetPixel(x, y) ^ inverted; });
  }
}

TEST(Filters, BilevelShapesGrowShrinkAndOpenAcrossWordsAndUpToTheEdges) {
  const tagRECT solid{61, 20, 150, 90};
  CImage image({150, 90}, {}, 1);
  fill(image, solid);
  const auto filtered = [&](auto filter) {
    CImage result = image;
    filter(result);
    return result;
  };
  const auto covers = [](const tagRECT& box) { return [=](int x, int y) { return box.contains_pixel(x, y); }; };
  expect_pixels(filtered(ImgDilatation8), covers({60, 19, 150, 90}));
  expect_pixels(filtered(ImgErosion8), covers({62, 21, 149, 89}));
  expect_pixels(filtered(ImgErosion4), covers({62, 21, 149, 89}));
  expect_pixels(filtered(ImgDilatation4), [&](int x, int y) {
    return solid.contains_pixel(x, y) || (x == 60 && y >= 20) || (y == 19 && x >= 61);
  });
  fill(image, {0, 40, 61, 69});
  fill(image, {100, 0, 129, 20});
  fill(image, {5, 2, 35, 32});
  expect_pixels(filtered([](CImage& shapes) { open_by_square(shapes, 30); }), [&](int x, int y) {
    return solid.contains_pixel(x, y) || tagRECT{5, 2, 35, 32}.contains_pixel(x, y);
  });
}

TEST(Filters, LocalMaximumCoversExactlyItsSquare) {
  for (const tagPOINT spot : {tagPOINT{20, 14}, {1, 28}}) {
    CImage image({40, 30}, {}, 8);
    image.SetPixel(spot.x, spot.y, 9);
    const auto in_square = [&](int x, int y) {
      return std::abs(x - spot.x) <= 11 && std::abs(y - spot.y) <= 11 ? 9 : 0;
    };
    expect_pixels(local_maximum(image, 11), in_square);
    expect_pixels(local_maximum(std::move(image), 11), in_square);  // in place
  }
}

TEST(Palette, FewColoursStayExactAndManyStayClose) {
  for (const auto& [colours, tolerance] : {std::pair{200u, 0}, {1u << 16, 40}}) {
    const CImage picture = noise({64, 64}, 24, colours, 3);
    CImage back;
    back.ConvertImageArea(ImgTransformPalette(picture), 24);
    for (int i = 0; i < 3 * 64; ++i) ASSERT_NEAR(back.row(9)[i], picture.row(9)[i], tolerance);
  }
}

TEST(Resample, ScalesEachChannelLikeAGreyImage) {
  const auto channel_of = [](const CImage& image, int channel) {
    CImage grey(image.size(), image.resolution(), 8);
    for (int y = 0; y < image.height(); ++y) {
      for (int x = 0; x < image.width(); ++x) grey.row(y)[x] = image.row(y)[3 * x + channel];
    }
    return grey;
  };
  const CImage picture = noise({37, 20}, 24, 1u << 24, 3);
  for (const ImageSize size : {ImageSize{91, 33}, ImageSize{20, 11}}) {
    for (int channel = 0; channel < 3; ++channel) {
      CImage differences = channel_of(scale_smoothly(picture, size), channel);
      XorImgs(differences, scale_smoothly(channel_of(picture, channel), size));
      EXPECT_EQ(ImageHistogram(differences)[0], differences.bounds().area());
    }
  }
}

TEST(Resample, ScalesLongPagesWithoutSeams) {
  CImage slope({5, 200}, {}, 8);
  for (int y = 0; y < 200; ++y) std::fill_n(slope.row(y), 5, static_cast<std::uint8_t>(y));
  for (const int height : {130, 450}) {
    const CImage scaled = scale_smoothly(slope, {7, height});
    for (int y = 0; y < height; ++y) EXPECT_NEAR(scaled.row(y)[3], (y + 0.5) * 200 / height - 0.5, 1) << y;
  }
}

// At any slope and scale. What falls outside is white.
TEST(Resample, WarpsEachPixelFromTheFourAroundItsPlace) {
  const auto blend = [](double a, double b, double share) { return a + (b - a) * share; };
  for (const int depth : {8, 24}) {
    const int channels = depth / 8;
    const CImage source = noise({140, 80}, depth, 1U << depth, 7);
    for (const PageTransform& to_source :
         {PageTransform{1, 0.01, -3.3, -0.01, 1, 2.6}, PageTransform{0.8, -0.6, 20, 0.6, 0.8, -30},
          PageTransform{2.5, 0, -8, 0, 0.3, 1}, PageTransform{-1, 0, 139.5, 0.001, 1, 0.2}}) {
      const CImage warped = warp(source, {150, 90}, to_source);
      for (int i = 0; i < 150 * 90 * channels; ++i) {
        const int x = i / channels % 150;
        const int y = i / channels / 150;
        const PagePoint place = to_source(PagePoint{x + 0.5, y + 0.5});
        const int left = static_cast<int>(std::floor(place.x - 0.5));
        const int top = static_cast<int>(std::floor(place.y - 0.5));
        const double right_share = place.x - 0.5 - left;
        const double lower_share = place.y - 0.5 - top;
        constexpr double rounding = 0.001;  // may tell at the edge whether a place is inside
        if (std::min({right_share, 1 - right_share, lower_share, 1 - lower_share}) < rounding) continue;
        const auto in_row = [&](int row) {
          const std::uint8_t* level = source.row(row) + left * channels + i % channels;
          return blend(level[0], level[channels], right_share);
        };
        const bool is_inside = left >= 0 && top >= 0 && left + 1 < source.width() && top + 1 < source.height();
        const double expected = is_inside ? blend(in_row(top), in_row(top + 1), lower_share) : 255;
        ASSERT_NEAR(warped.row(y)[x * channels + i % channels], expected, 3) << x << ", " << y;
      }
    }
  }
}

TEST(Runs, AreFoundAmongLongStretchesOfOneColour) {
  constexpr int width = 1500;
  std::mt19937 random(3);
  for (int round = 0; round < 200; ++round) {
    CImage row({width, 1}, {}, 1);
    for (int x = 0, colour = 0; x < width; colour = 1 - colour) {
      const int end = std::min<int>(x + 1 + random() % (round % 2 == 0 ? 900 : 90), width);
      fill(row, {x, 0, end, 1}, colour);
      x = end;
    }
    const int from = static_cast<int>(random() % 300);
    const int to = width - static_cast<int>(random() % 300);
    for (const bool ink : {false, true}) {
      std::vector<PixelRun> expected;
      for (int x = from; x < to; ++x) {
        if (bit_at(row.row(0), x) != ink) continue;
        if (expected.empty() || expected.back().end != x) expected.push_back({x, x});
        ++expected.back().end;
      }
      std::vector<PixelRun> runs;
      append_runs(row.row(0), from, to, ink, runs);
      ASSERT_EQ(runs, expected);
    }
  }
}

}  // namespace
}  // namespace zelk
