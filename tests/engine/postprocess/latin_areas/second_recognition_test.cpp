#include <gmock/gmock.h>

#include <map>
#include <memory>
#include <new>
#include <string>
#include <vector>

#include "engine/face/zelk.h"
#include "host/language/utf8.h"
#include "host/page/letter_merge.h"
#include "host/page/recognition.h"
#include "tests/support/rendered_text.h"

namespace zelk {
namespace {

std::string text_in(const CLetterCont& letters) {
  std::u16string text;
  for (const LETTER& letter : letters.GetText()) {
    if (!letter.is_space() || !letter.ends_line()) text += letter.code;
    if (letter.ends_line()) text += u'\n';
  }
  return to_utf8(text);
}

LETTER letter_at(char16_t code, const tagRECT& box, int zone = 0) {
  LETTER letter;
  letter.code = code;
  letter.set_rect(box);
  letter.baseline = static_cast<std::uint16_t>(box.bottom);
  letter.zone = static_cast<std::uint16_t>(zone);
  letter.error = 7;
  return letter;
}

// A line of Japanese with a Latin word and a number, and what an Asian and a Latin reader might make of it.
class MixedLine : public ::testing::Test {
 protected:
  MixedLine() {
    draw_japanese(u"山田工", u"WEI");
    print_latin(u"Field", u"厂ie1d");
    draw_japanese(u"中日", u"#B");
    print_latin(u"2048", u"加+4B");
    draw_japanese(u"口上田", u"OLE");
    asian.AddLineEnd();
    latin.AddLineEnd();

    page.Attach(IMAGEINDEX::bilevel, image);
    page.InsertOCRZone(-1, CZone(ZONETYPE::graphic, {50, 300, 400, 380}));
    CZone text(ZONETYPE::text, {50, 120, x + 50, 240});
    text.module = RECOGNITIONMODULE::asian;
    page.InsertOCRZone(-1, text);
    page.SetLatinLetters(latin);
  }

  // These characters are made of straight strokes, given here in quarters of the character.
  void draw_japanese(std::u16string_view text, std::u16string_view read_as_latin) {
    const tagRECT top{0, 0, 4, 0}, bottom{0, 4, 4, 4}, left{0, 0, 0, 4}, right{4, 0, 4, 4};
    const tagRECT bar{0, 2, 4, 2}, upright{2, 0, 2, 4};
    const std::map<char16_t, std::vector<tagRECT>> strokes{
        {u'山', {upright, bottom, {0, 1, 0, 4}, {4, 1, 4, 4}}},
        {u'田', {top, bottom, left, right, bar, upright}},
        {u'工', {top, bottom, upright}},
        {u'中', {upright, {0, 1, 4, 1}, {0, 3, 4, 3}, {0, 1, 0, 3}, {4, 1, 4, 3}}},
        {u'日', {top, bottom, left, right, bar}},
        {u'口', {top, bottom, left, right}},
        {u'上', {upright, bottom, {2, 2, 4, 2}}}};
    constexpr int quarter = 9, pen = 4, size = 4 * quarter + pen;
    const int y = baseline + pen - size;
    for (std::size_t i = 0; i < text.size(); ++i) {
      for (const tagRECT& at : strokes.at(text[i])) {
        const tagRECT stroke{at.left * quarter, at.top * quarter, at.right * quarter + pen, at.bottom * quarter + pen};
        const tagRECT placed = stroke.moved(x, y);
        image->nsW32_SetRect(&placed);
      }
      asian.AddLetter(letter_at(text[i], {x, y, x + size, y + size}, 1));
      latin.AddLetter(letter_at(read_as_latin[i], asian.back().rect(), 1));
      x += size + 6;
    }
  }

  // `read_as` has a character for each printed one; "+" joins that one to the character before.
  void print_latin(std::u16string_view text, std::u16string_view read_as) {
    const test::RenderedPage line = test::render_line(text, {.font = test::sans});
    const int dx = x + 4 - line.lines[0].box.left, dy = baseline - line.glyphs[0].box.bottom;
    const tagRECT box = line.lines[0].box;
    image->paste(box.left + dx, box.top + dy, *test::bilevel_pixels(line).get_cimage(), box);
    for (std::size_t i = 0; i < text.size(); ++i) {
      const tagRECT glyph = line.glyphs[i].box.moved(dx, dy);
      latin.AddLetter(letter_at(text[i], glyph, 1));
      if (read_as[i] == u'+') {
        asian.back().set_rect(asian.back().rect() | glyph);
      } else {
        asian.AddLetter(letter_at(read_as[i], glyph, 1));
      }
    }
    x += box.width() + 14;
  }

  static constexpr int baseline = 200;
  const std::shared_ptr<CImage> image = std::make_shared<CImage>(ImageSize{1000, 400}, Resolution{300, 300}, 1);
  int x = 100;
  CLetterCont asian;
  CLetterCont latin;
  CPage page;
};

TEST_F(MixedLine, TheLatinTextTakesThePlaceOfItsLookAlikes) {
  ASSERT_EQ(text_in(asian), "山田工厂ie1d中日加4B口上田\n");
  asian.insertAltern(asian.GetText()[2], u"エ");
  ASSERT_EQ(GetLatinAreas(&page, &asian), RECERR::ok);
  EXPECT_EQ(text_in(asian), "山田工Field中日2048口上田\n");
  EXPECT_EQ(text_in(*page.GetLatinLetters()), "WEI#BOLE\n");
  for (const LETTER& letter : asian.GetText()) EXPECT_EQ(letter.zone, 1);
  EXPECT_EQ(asian.GetText()[2].error, 7);
  EXPECT_THAT(asian.alternatives(asian.GetText()[2]), ::testing::ElementsAre(u"エ"));
}

TEST_F(MixedLine, ItIsReadAgainWithoutTheLanguagesOfThePage) {
  const PageRecogniser engine = set_page_recogniser([](CPage& latin_page) {
    EXPECT_TRUE(latin_page.GetEnabledLanguages().empty());
    EXPECT_FALSE(latin_page.GetInversion());
    return RECERR::ok;
  });
  EXPECT_EQ(GetLatinAreas(&page, &asian), RECERR::ok);
  set_page_recogniser(engine);
}

TEST_F(MixedLine, NoLetterIsLostWhenTheSecondRecognitionFails) {
  const std::string asian_text = text_in(asian), latin_text = text_in(*page.GetLatinLetters());
  const std::pair<PageRecogniser, RECERR> outcomes[] = {
      {[](CPage&) { return RECERR::language_data_unusable; }, RECERR::language_data_unusable},
      {[](CPage&) -> RECERR { throw std::bad_alloc(); }, RECERR::out_of_memory},
      {[](CPage&) { return RECERR::ok; }, RECERR::ok},  // and finds no text
  };
  for (const auto& [recogniser, result] : outcomes) {
    const PageRecogniser engine = set_page_recogniser(recogniser);
    EXPECT_EQ(GetLatinAreas(&page, &asian), result);
    set_page_recogniser(engine);
    EXPECT_EQ(text_in(asian), asian_text);
    EXPECT_EQ(text_in(*page.GetLatinLetters()), latin_text);
  }

  page.SetLatinLetters(std::nullopt);
  EXPECT_EQ(GetLatinAreas(&page, &asian), RECERR::ok);
  EXPECT_EQ(text_in(asian), asian_text);
}

// Every character takes a square of a grid, where "_" leaves one empty.
CLetterCont on_grid(const std::vector<std::u16string_view>& rows) {
  CLetterCont letters;
  for (int top = 0; const std::u16string_view row : rows) {
    for (int left = 0; const char16_t code : row) {
      if (code != u'_') letters.AddLetter(letter_at(code, {left, top, left + 40, top + 40}));
      left += 40;
    }
    letters.AddLineEnd();
    top += 60;
  }
  return letters;
}

TEST(LetterMerge, KeepsTheLinesAndWhateverWasNotReadAgain) {
  const CLetterCont letters = on_grid({u"山?? ?", u"", u"?田!", u"??"});
  std::vector<bool> cut_out;
  for (const LETTER& letter : letters.GetText()) cut_out.push_back(letter.code < 0x80);
  const CLetterCont recognised = on_grid({u"_ab c", u"new line", u"d __ e", u"fg"});
  EXPECT_EQ(text_in(move_trv_letters_to_tsh(letters, cut_out, recognised)), "山ab c\nnew line\nd田!e\nfg\n");
}

}  // namespace
}  // namespace zelk
