#include "engine/postprocess/letters/bullets.h"

#include <gtest/gtest.h>

#include "engine/model/clump/candidate.h"
#include "tests/support/outlines.h"
#include "tests/support/typed_page.h"

namespace zelk {
namespace {

class Bullets : public ::testing::Test, public test::TypedPage {
 protected:
  // Three lines, each starting with a solid square that was read as `reading`.
  void add_list(std::u16string_view reading, std::u16string_view rest = u"  item") {
    for (const int baseline : {100, 200, 300}) {
      const I2BOX box(100, baseline - 22, 118, baseline - 4);
      const int first = page.GetLetters().size();
      type(reading.empty() ? 160 : 100, baseline, reading.empty() ? u"item" : std::u16string(reading).append(rest));
      for (LETTER& letter : page.GetText().subspan(first, reading.size())) letter.set_rect(to_rect(box));
      CLUMP* previous = root.clumps.back();
      CLUMP* clump = root.clumps.emplace_back(root.add_child(test::rectangle_outline(box)));
      clump->make_clumpgrp();
      if (previous) previous->single_group()->set_end(clump);
    }
  }

  int run() {
    POLY_BASE_ILIST regions;
    regions.push_back(&root);
    return signbullets(&regions, page);
  }

  std::u16string marked() const {
    std::u16string codes;
    for (const LETTER& letter : page.GetText()) {
      if (letter.marks.has(LetterMark::bullet)) codes += letter.code;
    }
    return codes;
  }
};

TEST_F(Bullets, ThatWereNotReadAreInserted) {
  add_list(u"");
  EXPECT_EQ(run(), 3);
  EXPECT_EQ(text(), "? item\n? item\n? item\n");
  EXPECT_EQ(marked(), u"\u25AA\u25AA\u25AA");
}

TEST_F(Bullets, ThatWereMisreadAreRecodedAndSoAreTheirLikes) {
  add_list(u"\u00B0");
  type(100, 400, u"\u00B0  more");
  page.GetText()[21].set_rect({100, 378, 118, 396});
  run();
  EXPECT_EQ(marked(), u"oooo");
  EXPECT_EQ(page.GetLetters().alternatives(page.GetText()[0]).front(), u"\u00B0");
}

TEST_F(Bullets, ReadAsCommaAndSlashAreCheckMarks) {
  add_list(u",/");
  run();
  EXPECT_EQ(text(), "? item\n? item\n? item\n");
  EXPECT_EQ(marked(), u"\u2713\u2713\u2713");
}

TEST_F(Bullets, AreNotMadeOfItemNumbers) {
  add_list(u"3");
  EXPECT_EQ(run(), 0);
  EXPECT_EQ(marked(), u"");
}

// A list of ingredients also has whole numbers, which would become fractions, too.
TEST_F(Bullets, AreNotMadeOfFractions) {
  add_list(u"½");
  EXPECT_EQ(run(), 0);
  EXPECT_EQ(marked(), u"");
}

TEST_F(Bullets, AreNotMadeOfTheInitialsOfAnIndex) {
  add_list(u"v", u"oices");
  EXPECT_EQ(run(), 0);
  EXPECT_EQ(text(), "voices\nvoices\nvoices\n");
}

TEST_F(Bullets, AreNotMadeOfWordsOfOneLetter) {
  add_list(u"v");
  EXPECT_EQ(run(), 0);
  for (LETTER& letter : page.GetText()) letter.error |= LETTER::suspect_word_bit;
  run();
  EXPECT_EQ(marked(), u"\u2713\u2713\u2713");
}

TEST_F(Bullets, AreNotMadeOfMarksBeyondARule) {
  add_list(u"");
  add_page_line({140, 50}, {140, 400});
  run();
  EXPECT_EQ(text(), "item\nitem\nitem\n");
}

TEST_F(Bullets, AreNotMadeOfTheThirdBarOfAnIcon) {
  type(100, 100, u"= Home");
  page.GetText()[0].set_rect({100, 78, 136, 94});
  for (const int baseline : {200, 300}) type(160, baseline, u"item");
  for (const int top : {100, 186, 286}) {
    CLUMP* previous = root.clumps.back();
    CLUMP* dash = root.clumps.emplace_back(root.add_child(test::rectangle_outline({100, top, 136, top + 6})));
    dash->make_clumpgrp();
    if (previous) previous->single_group()->set_end(dash);
  }
  EXPECT_EQ(run(), 2);
  EXPECT_EQ(text(), "= Home\n- item\n- item\n");
}

TEST_F(Bullets, AreKnownByTheirCodeWithoutRegions) {
  type(100, 100, u"\u2022 item \u2022");
  type(100, 200, u"o alone");
  type(100, 300, u"other");
  EXPECT_EQ(signbullets(nullptr, page), 1);
  EXPECT_EQ(marked(), u"\u2022");
  type(100, 400, u"o again");
  EXPECT_EQ(signbullets(nullptr, page), 2);
}

}  // namespace
}  // namespace zelk
