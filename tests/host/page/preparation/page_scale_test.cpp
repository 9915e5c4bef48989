/*
 * Feeds hand-made measurements of a page to choose_scale() and paper_dpi_of(), without any image,
 * and checks the enlargement and the resolution that follow from them.
 */
#include "host/page/preparation/page_scale.h"

#include <gtest/gtest.h>

namespace zelk {
namespace {

TEST(PageScale, SmallMarksEnlargeAGreyPageButNotTheSplintersOfABilevelOne) {
  ScaleEvidence page;
  page.size = {1850, 2600};
  page.tagged_dpi = standard_dpi;
  page.text_height = usual_text_height;
  page.small_print_height = 10;
  EXPECT_GT(choose_scale(page).factor, 2);

  page.bilevel = true;
  EXPECT_EQ(choose_scale(page).factor, 1);
}

TEST(PageScale, AHugePriceDoesNotReduceTheLineBelowIt) {
  ScaleEvidence tag;
  tag.size = {1400, 1000};
  tag.text_height = 244;
  EXPECT_LT(choose_scale(tag).factor, 0.5);
  // With the tall text alone, the page would shrink to less than half; small print of 22 pixels
  // holds the factor at 1.
  tag.small_print_height = 22;
  EXPECT_EQ(choose_scale(tag).factor, 1);
}

TEST(PageScale, AGreyScanOfSmallTypeIsEnlargedButMeasuredByItsTag) {
  ScaleEvidence page;
  page.size = {2480, 3508};
  page.tagged_dpi = 300;
  page.text_height = 20;
  EXPECT_EQ(choose_scale(page).factor, 1.5);
  EXPECT_EQ(paper_dpi_of(page), 300);

  // A width of 2480 pixels would be 34 inches at 72 dpi and 4 at 600. Neither tag is believed, and
  // both pages get 200.
  for (const int wrong_tag : {72, 600}) {
    page.tagged_dpi = wrong_tag;
    EXPECT_EQ(paper_dpi_of(page), 200);
  }
}

}  // namespace
}  // namespace zelk
