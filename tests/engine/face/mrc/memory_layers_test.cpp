// Pages from layers in memory.

#include <gtest/gtest.h>

#include <climits>
#include <cstring>

#include "engine/face/zelk.h"
#include "host/image/image_ops.h"

namespace zelk {
namespace {

constexpr Colour dark_red = rgb_colour(90, 0, 0);

// Paper with a dark red square in the middle of it, as a PNM file.
std::string stamp_file() {
  // Each pixel of the square is 2 by 2 in rows and columns 4 and 5 of the 8 by 8 image. The length
  // is given for the red pixel because its zero bytes would otherwise end the string. Paper is
  // 0xEB, or 235.
  std::string file = "P6 8 8 255\n";
  for (int i = 0; i < 64; ++i) file += i / 8 / 2 == 2 && i % 8 / 2 == 2 ? std::string("\x5A\0\0", 3) : "\xEB\xEB\xEB";
  return file;
}
// 64 rows of 8 bytes; in a P4 file a set bit is black.
const std::string black_page = "P4 64 64\n" + std::string(8 * 64, '\xFF');

class MemoryLayers {
 public:
  // Half a pixel to the unit.
  explicit MemoryLayers(const std::vector<std::pair<std::string, tagRECT>>& files) {
    *list = {static_cast<MrcMemLayer*>(operator new(files.size() * sizeof(MrcMemLayer))), 0, 1, 1, 2, 2, 24};
    for (const auto& [file, rect] : files) {
      // Each file is copied to a block of its own, since the strings passed in do not outlive the
      // constructor's caller while the list does.
      void* data = std::memcpy(operator new(file.size()), file.data(), file.size());
      list->layers[list->count++] = {data, static_cast<int>(file.size()), rect.left, rect.top, rect.right, rect.bottom};
    }
  }
  // Gives up the list together with the array and the file data allocated for it.
  ~MemoryLayers() { DeleteMrcMemLayers(list); }

  RECERR load() {
    CPage* made = nullptr;
    const RECERR result = LoadMrcMemLayers(list, &made);
    // Takes ownership of the new page. After a failure made is still null, so a page from an
    // earlier load goes too.
    page.reset(made);
    return result;
  }

  MrcMemLayerList* list = new MrcMemLayerList;
  std::unique_ptr<CPage> page;
};

TEST(MrcMemoryLayers, ArePastedIntoThePictureAndThresholdedIntoTheBilevelImage) {
  MemoryLayers layers({{black_page, {}},
                       {stamp_file(), {16, 16, 80, 80}},
                       {stamp_file(), {120, 120, INT_MAX, INT_MAX}},
                       {stamp_file(), {50, 50, 40, 40}}});
  ASSERT_EQ(layers.load(), RECERR::ok);
  const CImage& picture = *layers.page->GetImage(IMAGEINDEX::preprocessed);
  // At half a pixel to the unit, the second layer covers pixels 8 to 39, so (7, 7) is still the
  // black page. The stamp is enlarged four times, which puts its red square at 24 to 31.
  EXPECT_EQ(picture.GetPixel(7, 7), black_colour);
  EXPECT_EQ(picture.GetPixel(8, 8), grey_colour(235));
  EXPECT_EQ(picture.GetPixel(26, 26), dark_red);
  EXPECT_EQ(picture.GetPixel(63, 63), grey_colour(235));
  // The large stamp gives 1024 less 64 for its red square, which thresholds to black. The third
  // starts at pixel 60 and shows just 4 by 4 of paper before the page ends. The fourth has its
  // edges reversed and adds nothing: 976 in all.
  const int paper = 32 * 32 - 8 * 8 + 4 * 4;
  EXPECT_EQ(ImageHistogram(*layers.page->GetImage(IMAGEINDEX::bilevel))[0], paper);
}

TEST(MrcMemoryLayers, OneAloneIsThePage) {
  MemoryLayers layers({{black_page, {}}});
  ASSERT_EQ(layers.load(), RECERR::ok);
  EXPECT_EQ(layers.page->GetImage(IMAGEINDEX::preprocessed)->bits_per_pixel(), 24);
  EXPECT_EQ(ImageHistogram(*layers.page->GetImage(IMAGEINDEX::bilevel))[0], 0);

  // A scale of zero is accepted for a single layer, which then becomes the page at its own depth
  // of 1 bit, without a separate bilevel image.
  layers.list->start_numerator = layers.list->end_numerator = 0;
  ASSERT_EQ(layers.load(), RECERR::ok);
  EXPECT_EQ(layers.page->GetImage(IMAGEINDEX::preprocessed)->bits_per_pixel(), 1);
  EXPECT_EQ(layers.page->GetImage(IMAGEINDEX::bilevel), nullptr);
}

// The faults pile up, and each new one is reported ahead of those already there. So the scale is
// checked first, then the depth, and the files last.
TEST(MrcMemoryLayers, AnUnsoundListGivesNoPage) {
  MemoryLayers layers({{black_page, {}}, {"no image", {0, 0, 9, 9}}});
  EXPECT_EQ(layers.load(), RECERR::no_image);
  layers.list->bits_per_pixel = 5;
  EXPECT_EQ(layers.load(), RECERR::wrong_image_depth);
  layers.list->end_denominator = 0;
  EXPECT_EQ(layers.load(), RECERR::bad_parameter);
  EXPECT_EQ(layers.page, nullptr);
}

TEST(MrcMemoryLayers, AreNotMadeButLeaveAStateToDelete) {
  CPage page;
  MrcMemLayerList* list = nullptr;
  EXPECT_EQ(GetMrcMemLayers(&page, &list), RECERR::no_engine_data);
  ASSERT_NE(page.mrc_state(), nullptr);
  // The failed call still left a state on the page. Releasing it hands the ownership to
  // DeleteMrcInfo, so that the page does not free it a second time.
  EXPECT_EQ(DeleteMrcInfo(page.take_mrc_state().release()), RECERR::ok);
  EXPECT_EQ(DeleteMrcMemLayers(list), RECERR::ok);
}

}  // namespace
}  // namespace zelk
