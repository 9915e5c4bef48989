#include <gtest/gtest.h>

#include "host/language/utf8.h"
#include "host/page/forms/form_services.h"
#include "host/page/page.h"

namespace zelk {
namespace {

constexpr int pitch = 30;  // from letter to letter
constexpr int baseline = 60;
constexpr int size = 24;

constexpr tagRECT place_of(int index) {
  const int left = 40 + index * pitch;
  return {left, baseline - size, left + 20, baseline};
}

std::string text_of(const CPage& page) {
  std::u16string text;
  for (const LETTER& letter : page.GetText()) text += letter.ends_line() ? u'|' : letter.code;
  return to_utf8(text);
}

class CheckBoxes : public testing::Test {
 protected:
  CheckBoxes() { page_.Attach(IMAGEINDEX::bilevel, image_); }

  void write(std::u16string_view line) {
    for (int index = 0; index < std::ssize(line); ++index) {
      if (line[index] == u' ') continue;
      LETTER letter;
      letter.code = line[index];
      letter.set_rect(place_of(index));
      letter.size = size;
      letter.baseline = baseline;
      if (index > 0 && line[index - 1] == u' ') page_.GetLetters().AddSpace(letter.left, 1, /*underlined=*/false);
      page_.GetLetters().AddLetter(letter);
    }
    page_.GetLetters().AddLineEnd();
  }
  void fill(const tagRECT& rect) { image_->nsW32_SetRect(&rect); }
  void draw_frame(const tagRECT& frame) {
    fill(frame);
    const tagRECT inside = frame.grown(-3, -3);
    image_->ClearRect(&inside);
  }
  void draw_cross(const tagRECT& frame) {
    for (int step = 0; step < frame.width(); ++step) {
      fill({frame.left + step, frame.top + step, frame.left + step + 3, frame.top + step + 1});
      fill({frame.right - step - 3, frame.top + step, frame.right - step, frame.top + step + 1});
    }
  }
  std::string settled() {
    ImgFormPostProcessCheckboxInfo(page_);
    return text_of(page_);
  }

  std::shared_ptr<CImage> image_ = std::make_shared<CImage>(ImageSize{800, 100}, Resolution{}, 1);
  CPage page_;
};

constexpr tagRECT box_at(int index) { return place_of(index).grown(3, 1); }

TEST_F(CheckBoxes, ReplaceWhatWasReadThereOrStandWhereNothingWasRead) {
  write(u"O tea    milk OI s/");
  draw_frame(box_at(0));
  draw_frame(box_at(7));
  draw_cross(box_at(7));
  draw_frame((place_of(14) | place_of(15)).grown(0, 13));
  draw_frame((place_of(17) | place_of(18)).grown(0, 13));
  fill(place_of(17).grown(-4, -4));  // a tick
  EXPECT_EQ(settled(), "☐ tea ☒ milk ☐ ☑|");
}

TEST_F(CheckBoxes, KeepTheirPlaceFarFromTheText) {
  write(u"It               l]");
  draw_frame((place_of(17) | place_of(18)).grown(0, 13));
  EXPECT_EQ(settled(), "It ☐|");
}

TEST_F(CheckBoxes, AreNoCellsAndHoldNoWords) {
  write(u"A tea I I 12");
  draw_frame(box_at(0).grown(4, 4));
  fill(place_of(0).grown(-2, -2));  // a key with its letter
  draw_frame(box_at(6));            // a row of two cells
  draw_frame({box_at(6).right - 3, box_at(6).top, box_at(6).right + 23, box_at(6).bottom});
  draw_frame((place_of(10) | place_of(11)).grown(8, 20));  // the number of a step
  fill(place_of(10));
  fill(place_of(11));
  EXPECT_EQ(settled(), "A tea I I 12|");
}

TEST_F(CheckBoxes, MayThrowAShadow) {
  write(u"O tea");
  const tagRECT frame = box_at(0);
  fill({frame.left + 3, frame.top + 3, frame.right + 3, frame.bottom + 3});
  fill(frame);
  const tagRECT inside = frame.grown(-2, -2);
  image_->ClearRect(&inside);
  EXPECT_EQ(settled(), "☐ tea|");
}

TEST_F(CheckBoxes, AreNoHeavyLettersWhoseSerifsTouch) {
  write(u"П о");
  draw_frame(box_at(0));
  fill({box_at(0).left, box_at(0).top, box_at(0).left + 8, box_at(0).bottom});
  fill({box_at(0).right - 8, box_at(0).top, box_at(0).right, box_at(0).bottom});
  EXPECT_EQ(settled(), "П о|");
}

TEST_F(CheckBoxes, AreNoLettersWhoseSerifsHaveBrackets) {
  constexpr int bracket = 9;
  write(u"П о");
  const tagRECT frame = box_at(0);
  draw_frame(frame);
  for (const int left : {frame.left, frame.right - bracket}) {
    for (const int top : {frame.top, frame.bottom - bracket}) fill({left, top, left + bracket, top + bracket});
  }
  EXPECT_EQ(settled(), "П о|");
}

TEST_F(CheckBoxes, AreNoLettersOfWideType) {
  write(u"FISH");
  draw_frame(place_of(3).grown(1, 0));
  EXPECT_EQ(settled(), "FISH|");
}

TEST_F(CheckBoxes, AreNoInitialsWithFeet) {
  write(u"Да");
  draw_frame(box_at(0));
  EXPECT_EQ(settled(), "Да|");
}

}  // namespace
}  // namespace zelk
