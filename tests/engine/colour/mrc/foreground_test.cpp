// From the shapes of a selector to layers of one colour each.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/colour/mrc/foreground/foreground_layer.h"
#include "engine/colour/mrc/foreground/stroke_depth.h"
#include "engine/colour/mrc/tree_walkers.h"
#include "host/image/image_ops.h"
#include "tests/support/colour_page.h"
#include "tests/support/outline_trees.h"

namespace zelk::test {
namespace {

using testing::ElementsAre;
using testing::UnorderedElementsAre;

// Outside the strokes a pixel is 128, the ring round a stroke is 0, and depth counts up from 1 at
// the stroke's edge. Seven pixels of width therefore peak at 4, which is also the thickness
// measured.
TEST(StrokeDepth, RisesFromTheRingToTheMiddleOfAStroke) {
  const CImage depth =
      build_stroke_depth_image(*pixels_from_boxes(13, 20, {{2, 2, 9, 18}, {12, 2, 13, 18}}).get_cimage());
  EXPECT_THAT(std::vector(depth.row(10), depth.row(10) + 13), ElementsAre(128, 0, 1, 2, 3, 4, 3, 2, 1, 0, 128, 0, 1));
  EXPECT_EQ(measure_stroke_depth(depth, {2, 2, 9, 18}).thickness, 4);
  // The middle of this square lies about 195 pixels deep, but depth stops at 127, so it can't be
  // mistaken for the 128 of the background.
  EXPECT_EQ(build_stroke_depth_image(*pixels_from_boxes(400, 400, {{5, 5, 395, 395}}).get_cimage()).GetPixel(200, 200),
            127);
}

class ObjectPage {
 public:
  // Paints the box and records it as a shape, so that the picture and the outline tree built in
  // layers() agree. Boxes must be added before layers() is called.
  void add(const I2BOX& box, RGB8 colour) {
    page_.fill(to_rect(box), colour);
    boxes_.push_back(box);
  }
  void add_word(int left, int top, RGB8 colour) {
    // Three bars, 7 wide and 20 apart, so a word at 20 spans 20 to 67.
    for (int x = left; x < left + 60; x += 20) add({x, top, x + 7, top + 30}, colour);
  }

  std::vector<std::pair<tagRECT, RGB8>> layers() {
    OutlineTree tree(pixels_from_boxes(400, 1000, boxes_));
    mark_unflagged_steps(tree.list());
    selector = *tree.pixels().get_cimage();
    std::vector<std::pair<tagRECT, RGB8>> found;
    for (const PageLayer& layer :
         create_fg_layer({page_.image, selector, tree.list(), object_foreground_method, 100, true}).colour_layers) {
      found.emplace_back(layer.rect, RGB8::from_packed(layer.colour));
    }
    return found;
  }

  // Filled by layers() and handed to create_fg_layer, so afterwards it shows which shapes were
  // kept.
  CImage selector;

 private:
  ColourPage page_{{400, 1000}};
  std::vector<I2BOX> boxes_;
};

// The red layer spans both red words of the first row and the row at 400, although the blue word
// lies inside its rectangle. The gap from 50 to 400 is bridged, while the one from 430 to 900
// starts a new layer.
TEST(ColourLayers, ARowIsCutWhereItsInkChangesAndDistantRowsGetLayersOfTheirOwn) {
  ObjectPage page;
  page.add_word(20, 20, red_ink);
  page.add_word(100, 20, blue_ink);
  page.add_word(180, 20, red_ink);
  page.add_word(20, 400, red_ink);
  page.add_word(20, 900, red_ink);
  EXPECT_THAT(page.layers(),
              ElementsAre(std::pair(tagRECT{20, 20, 227, 430}, red_ink), std::pair(tagRECT{20, 900, 67, 930}, red_ink),
                          std::pair(tagRECT{100, 20, 147, 50}, blue_ink)));
}

// The lighter blue dot sits 5 pixels above the second bar, so it stretches the layer's top from 20
// to 10 without adding a colour. The 3 by 3 black speck and the pale block disappear: 3 * 7 * 30 +
// 5 * 5 = 655 selector pixels remain.
TEST(ColourLayers, ADotTakesTheColourOfItsRowAndWhatIsNoInkLeavesTheSelector) {
  ObjectPage page;
  page.add_word(20, 20, blue_ink);
  page.add({41, 10, 46, 15}, {110, 120, 215});
  page.add({300, 300, 303, 303}, black_ink);
  page.add({100, 500, 250, 560}, {240, 240, 240});
  EXPECT_THAT(page.layers(), UnorderedElementsAre(std::pair(tagRECT{20, 10, 67, 50}, blue_ink)));
  EXPECT_EQ(ImageHistogram(page.selector)[1], 3 * 7 * 30 + 5 * 5);
}

}  // namespace
}  // namespace zelk::test
