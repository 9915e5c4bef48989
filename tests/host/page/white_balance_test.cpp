#include "host/page/white_balance.h"

#include <gtest/gtest.h>

#include "host/page/page.h"

namespace zelk {
namespace {

constexpr Colour cream = rgb_colour(240, 220, 170);
constexpr Colour faded_ink = rgb_colour(48, 44, 34);

std::unique_ptr<CPage> page_on(Colour paper) {
  const ImageSize size{60, 40};
  const auto picture = std::make_shared<CImage>(size, Resolution{}, 24);
  picture->FillRect(nullptr, static_cast<int>(paper));
  const auto ink = std::make_shared<CImage>(size, Resolution{}, 1);
  const tagRECT letter{10, 10, 30, 30};
  picture->FillRect(&letter, static_cast<int>(faded_ink));
  ink->FillRect(&letter, 1);

  auto page = std::make_unique<CPage>();
  page->Attach(IMAGEINDEX::preprocessed, picture);
  page->Attach(IMAGEINDEX::bilevel, ink);
  page->SetPageColor(paper);
  page->GetLetters().AddLetter({});
  page->GetLetters().AddFGColour(page->GetText()[0], faded_ink);
  ImgPageAWBPostProcess(*page);
  return page;
}

TEST(WhiteBalance, MakesPaperWhiteAndLeavesNoTintInTheInk) {
  const std::unique_ptr<CPage> page = page_on(cream);
  EXPECT_EQ(page->GetPageColor(), white_colour);
  EXPECT_EQ(page->GetImage(IMAGEINDEX::preprocessed)->GetPixel(0, 0), static_cast<int>(white_colour));
  EXPECT_EQ(page->GetLetters().colours(page->GetText()[0]).text, grey_colour(51));
}

TEST(WhiteBalance, LeavesADarkPageAsItIs) {
  EXPECT_EQ(page_on(rgb_colour(20, 40, 90))->GetPageColor(), rgb_colour(20, 40, 90));
}

}  // namespace
}  // namespace zelk
