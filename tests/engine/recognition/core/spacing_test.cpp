#include <gtest/gtest.h>

#include <optional>
#include <string>
#include <vector>

#include "engine/model/choice/choice_order.h"
#include "engine/model/edit/clump_edit.h"
#include "engine/model/edit/space_edits.h"
#include "engine/model/font/font_manager.h"
#include "engine/model/font/space_var.h"
#include "engine/model/word/word_path.h"
#include "engine/recognition/core/spacing/compound_fix.h"
#include "engine/recognition/core/spacing/dictionary_fix.h"
#include "engine/recognition/core/spacing/plain_fix.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/language/word_machine.h"
#include "tests/support/clump_line.h"

namespace zelk::test {
namespace {

// Every character is 10 pixels wide. The font has kerns of 2, spaces of 14 and a digit pitch of 12.
class Spacing : public testing::Test {
 protected:
  void SetUp() override {
    langpack.clear_all();
    FONT_STAT_LIST fonts;
    FONT_STAT& font = *fonts.emplace_back();
    font.setup(1, 0);
    font.kern = {2, 100, 1};
    font.space = {14, 100, 2};
    font.digit_pitch = {12, 20, 0};
    font.separator_vote = 1;
    font_mgr.setup_font_list(fonts, CLASSIND());
  }
  void TearDown() override { font_mgr.shutdown(); }

  // `text` is the present reading, with its spaces and the joints of compounds; `gaps` lie between its characters.
  // `more_ink` is drawn as well, on one of them.
  void read(std::u16string_view text, const std::vector<int>& gaps, const std::vector<I2BOX>& more_ink = {}) {
    std::vector<I2BOX> boxes{{2, 10, 12, 30}};
    for (const int gap : gaps) boxes.push_back(boxes.back().moved({10 + gap, 0}));
    const int width = boxes.back().right + 2;
    boxes.insert(boxes.end(), more_ink.begin(), more_ink.end());
    line.emplace(pixels_from_boxes(width, 32, boxes), Sublines{30, 10, 2, 38});
    regions = line->regions();
    std::u16string letters(text);
    std::erase_if(letters, [](char16_t ch) { return is_one_of(ch, u" |"); });
    line->read_as(letters);
    line->break_words(1000);

    std::vector<std::vector<GRPNCH>> words(1);
    CLUMPGRP_LIST parked;
    int next = 0;
    for (const char16_t ch : text) {
      if (ch == u' ') {
        WORDGRP& word = line->word(static_cast<int>(words.size()) - 1);
        insert_new_space(CLUMP_SPACE::definite, word, line->group(next - 1), line->group(next), line->region(), parked);
        words.emplace_back();
      } else if (ch == u'|') {
        words.back().push_back({nullptr, &joint_});
      } else {
        CLUMPGRP& group = line->group(next++);
        words.back().push_back({&group, group.top_choice});
      }
    }
    for (int i = 0; i < std::ssize(words); ++i) {
      WORDGRP& word = line->word(i);
      word.font = word.first_break->font = 1;
      word.hypotheses.emplace_back()->setup(words[i]);
      line->region().para().push_back({&word, word.hypotheses.front()});
    }
  }

  // From the word breaks, which are checked on the way; "?" is a doubtful space.
  std::string spelling() {
    std::string text;
    for (WORDBRK& run : line->region().wordbrks) {
      if (!run.first_clump) break;
      EXPECT_TRUE(run.assert_integrity());
      EXPECT_EQ(run.words.front()->last_break, &run);
      EXPECT_EQ(run.words.front()->end_break, run.next());
      EXPECT_EQ(run.words.front()->box, run.box);
      EXPECT_EQ(run.end_clump->next(), run.next()->first_clump);
      for (const CLUMP& clump : run.clumps()) text += static_cast<char>(clump.first_char());
      const bool definite = run.end_clump->space() == CLUMP_SPACE::definite;
      EXPECT_EQ(run.end_clump->groups.front()->choices.size(), definite ? 1 : 2);
      if (&run != line->text_line().last_word) text += definite ? ' ' : '?';
    }
    return text;
  }

  std::optional<ClumpLine> line;
  POLY_BASE_ILIST regions;

 private:
  CLASS_CH joint_{CLASSIFIER_NAME::SYSTEM, 0, u'|'};
};

struct Case {
  std::u16string_view reading;
  std::vector<int> gaps;
  const char* mended;
};

TEST_F(Spacing, GapsAreJudgedAgainstTheFont) {
  const Case cases[] = {
      {u"ab cd", {2, 14, 2}, "ab cd"},
      {u"ab cd ef", {2, 2, 2, 3, 2}, "abcdef"},
      {u"ab cd", {2, 6, 2}, "ab?cd"},
      {u"abcd", {2, 14, 2}, "ab?cd"},
      {u"ab cdef", {2, 2, 2, 14, 2}, "abcd?ef"},
      {u"ab. Vd", {2, 2, 6, 2}, "ab. Vd"},
      {u"ab. Vd", {2, 2, 5, 2}, "ab.Vd"},
      {u"ab. Ed", {2, 2, 6, 2}, "ab.?Ed"},
      {u"ab7d", {2, 14, 2}, "ab 7d"},
      {u"R R2Y", {7, 2, 2}, "RR2Y"},
      {u"I NV/23", {7, 2, 2, 2, 2}, "INV/23"},
      {u"I NV/-23", {7, 2, 2, 2, 2, 2}, "INV/-23"},  // as the two clumps of the V in "INV-23" are first read
      {u"DIN A4", {2, 2, 7, 2}, "DIN A4"},
      {u"2345", {2, 4, 2}, "2345"},
      {u"2345", {2, 6, 2}, "23 45"},
      {u"3 . 54", {2, 2, 2}, "3.54"},
      {u"2 78", {5, 2}, "278"},
      {u"ab 1 23456", {2, 14, 4, 2, 2, 2, 2}, "ab 123456"},
      {u"s h e r a n", {12, 12, 26, 12, 12}, "she ran"},
      {u"A B C D E F", {12, 12, 12, 12, 12}, "A B C D E F"},
      {u"J F M A M J", {45, 45, 45, 45, 45}, "J F M A M J"},
      {u"in B O L D type", {2, 26, 12, 12, 12, 26, 2, 2, 2}, "in BOLD type"},
      {u"row A B A C", {2, 2, 12, 12, 12, 12}, "row A B A C"},
      {u"N O T E S I.", {12, 12, 12, 12, 14, 2}, "NOTES I."},
  };
  for (const auto& [reading, gaps, mended] : cases) {
    read(reading, gaps);
    fix_spacing(PFSM_FACTORY(), regions);
    EXPECT_EQ(spelling(), mended);
  }
}

TEST_F(Spacing, NarrowSpacesStayWhereNoDictionaryTells) {
  font_mgr.nfont_from_index(1)->space = {14, 100, 3};
  for (const auto& [reading, mended] :
       {std::pair(u"ab cd", "ab?cd"), {u"ab 7d", "ab 7d"}, {u"ab $d", "ab $d"}, {u"ab &d", "ab &d"}}) {
    read(reading, {2, 6, 2});
    fix_spacing(PFSM_FACTORY(), regions);
    EXPECT_EQ(spelling(), mended);
  }
}

// The dictionaries find "Zulia,Vargas" as good as "Zulia, Vargas".
TEST_F(Spacing, ANarrowSpaceBehindACommaPartsTheWordsOfAList) {
  FONT_STAT& font = *font_mgr.nfont_from_index(1);
  font.kern = {2, 100, 4};
  font.space = {14, 5000, 4};
  const Case cases[] = {
      {u"ab, cd", {2, 2, 10, 2}, "ab, cd"}, {u"ab, cd", {2, 2, 8, 2}, "ab,?cd"}, {u"ab cd", {2, 10, 2}, "ab?cd"}};
  for (const auto& [reading, gaps, mended] : cases) {
    read(reading, gaps);
    fix_spacing(PFSM_FACTORY(), regions);
    EXPECT_EQ(spelling(), mended);
  }
}

// Also where the pitch is not to be trusted, since the figures are wider.
TEST_F(Spacing, ANarrowSpacePartsNumbers) {
  FONT_STAT& font = *font_mgr.nfont_from_index(1);
  font.space = {5, 100, 1};
  for (const float pitch : {12.f, 9.f}) {
    font.digit_pitch = {pitch, 20, 0};
    for (const auto& [gap, mended] : {std::pair(5, "23 45"), {2, "2345"}}) {
      read(u"2345", {2, gap, 2});
      fix_spacing(PFSM_FACTORY(), regions);
      EXPECT_EQ(spelling(), mended) << pitch;
    }
  }
}

TEST_F(Spacing, FiguresInTheirUsualPitchAreNotSpacedOut) {
  font_mgr.nfont_from_index(1)->spaced_digit_pitch = {24, 10, 1};
  for (const int gap : {2, 8}) {
    read(u"23 45", {gap, 12, gap});
    line->text_line().space_vars.emplace_back(1, 20.0f, 2.0f, 10, 8.0f, 1.0f, 10);
    fix_spacing(PFSM_FACTORY(), regions);
    EXPECT_EQ(spelling(), gap == 2 ? "23 45" : "2345");
  }
}

// In faces with narrow spaces it is nearly as wide as one, so the dictionaries decide, unless the next figure stands
// further off than in a number.
TEST_F(Spacing, TheRoomBehindAOneIsNoSureSpace) {
  FONT_STAT& font = *font_mgr.nfont_from_index(1);
  font.kern = {2, 100, 1};
  font.space = {7.5f, 100, 1};
  font.digits_vary = true;
  const struct {
    std::u16string_view reading;
    float pitch;
    const char* mended;
  } cases[] = {{u"2345", 16, "23 45"}, {u"2145", 16, "21?45"}, {u"2145", 14, "21 45"}};
  for (const auto& [reading, pitch, mended] : cases) {
    font.digit_pitch = {pitch, 20, 0};
    read(reading, {2, 6, 2});
    fix_spacing(PFSM_FACTORY(), regions);
    EXPECT_EQ(spelling(), mended) << pitch;
  }
}

// Read as a 1, the l of "9 l 55" fills less than the cell of a figure. In "9155" there may be as much room behind
// the 1.
TEST_F(Spacing, AUnitMayLookLikeAOne) {
  const struct {
    FontMeasure space;
    std::u16string_view reading;
    std::vector<int> gaps;
    const char* mended;
  } cases[] = {{{3, 5000, 1}, u"9155", {3, 3, 2}, "9 1 55"},
               {{3, 5000, 1}, u"9155", {2, 3, 2}, "9155"},
               {{3, 5000, 1}, u"9255", {3, 3, 2}, "9255"},
               {{5, 100, 1}, u"9155", {5, 4, 2}, "9 1 55"},  // few spaces are known
               {{5, 100, 1}, u"9155", {2, 4, 2}, "9155"}};
  for (const auto& [space, reading, gaps, mended] : cases) {
    font_mgr.nfont_from_index(1)->space = space;
    read(reading, gaps);
    fix_spacing(PFSM_FACTORY(), regions);
    EXPECT_EQ(spelling(), mended);
  }
}

// As the l of "3 l of milk", but not the b of "802.11b for all": the 1 leaves as much room in its cell.
TEST_F(Spacing, ALetterMayBeAUnit) {
  const Case cases[] = {{u"23l of", {2, 8, 8, 2}, "23 l of"}, {u"21b of", {2, 8, 8, 2}, "21b of"}};
  font_mgr.nfont_from_index(1)->digit_pitch = {24, 20, 0};
  for (const auto& [reading, gaps, mended] : cases) {
    read(reading, gaps);
    fix_spacing(PFSM_FACTORY(), regions);
    EXPECT_EQ(spelling(), mended);
  }
}

// The room that a 1 leaves in its cell may be as wide as a space: "10 units" would be read as "1 0 units". Without a
// pitch, the distance of the two figures tells, unless the page shows how wide its spaces are.
TEST_F(Spacing, AOneWithRoomInItsCellIsNoNumberOfItsOwn) {
  FONT_STAT& font = *font_mgr.nfont_from_index(1);
  font.digit_pitch = {};
  const struct {
    FontMeasure space;
    std::u16string_view reading;
    int gap;
    const char* mended;
  } cases[] = {{{4, 100, 1}, u"1 4", 4, "14"},     {{4, 5000, 1}, u"1 4", 4, "1 4"},   {{4, 100, 1}, u"1 O", 4, "1O"},
               {{14, 5000, 1}, u"1 4", 4, "14"},   {{14, 100, 1}, u"1 4", 14, "1 4"},  {{14, 100, 1}, u"1 1", 7, "11"},
               {{14, 100, 1}, u"1 °", 6, "1\xB0"}, {{14, 100, 1}, u"1 °", 8, "1?\xB0"}};
  for (const auto& [space, reading, gap, mended] : cases) {
    font.space = space;
    read(reading, {gap});
    fix_spacing(PFSM_FACTORY(), regions);
    EXPECT_EQ(spelling(), mended) << space.count;
  }
}

TEST_F(Spacing, AFontThatKnowsItsSpacesIsTrusted) {
  FONT_STAT& font = *font_mgr.nfont_from_index(1);
  font.digit_pitch = {20, 20, 0};
  const struct {
    int known_spaces;
    int separator_vote;
    const char* names;
    const char* date;
    const char* close_words;  // as the overhanging letters of "if you" stand
  } cases[] = {
      {100, -1, "ab?cd", "4,1", "ab?cd"}, {5000, -1, "ab cd", "4, 1", "ab cd"}, {5000, 1, "ab cd", "4, 1", "ab cd"}};
  for (const auto& [known_spaces, separator_vote, names, date, close_words] : cases) {
    font.separator_vote = separator_vote;
    font.space = {14, known_spaces, 2};
    read(u"abcd", {2, 14, 2});
    fix_spacing(PFSM_FACTORY(), regions);
    EXPECT_EQ(spelling(), names);
    font.space = {6, known_spaces, 1};
    read(u"4, 1", {4, 9});
    fix_spacing(PFSM_FACTORY(), regions);
    EXPECT_EQ(spelling(), date);
    read(u"4, 1", {1, 9});  // here the room before the comma tells
    fix_spacing(PFSM_FACTORY(), regions);
    EXPECT_EQ(spelling(), "4, 1");
    read(u"ab cd", {2, 5, 2});
    fix_spacing(PFSM_FACTORY(), regions);
    EXPECT_EQ(spelling(), close_words);
  }
}

// Set in another face, their letters stand further apart than those of the text.
TEST_F(Spacing, WordsInAnotherFaceStayWhole) {
  const Case cases[] = {
      {u"ad duse r", {6, 7, 7, 7, 6, 7}, "adduser"},
      {u"LON DO N", {5, 5, 6, 6, 5}, "LONDON"},
      {u"CHECK4 4", {6, 6, 6, 6, 6, 7}, "CHECK44"},
      {u"1 2 3 4 5 6 7 8", {14, 14, 14, 14, 14, 14, 14}, "1 2 3 4 5 6 7 8"},
      {u"ROOM 4 4", {2, 2, 2, 14, 14}, "ROOM 4 4"},
      {u"MPVH 82 07", {6, 6, 6, 11, 2, 7, 2}, "MPVH 82 07"},
      {u"YES AS OF", {1, 1, 7, 1, 7, 1}, "YES AS OF"},
      {u"www. ab. at", {2, 2, 2, 9, 2, 2, 9, 2}, "www.ab.at"},
      {u"a@b.at. In", {2, 2, 2, 2, 2, 2, 10, 2}, "a@b.at. In"},
  };
  font_mgr.nfont_from_index(1)->space = {14, 5000, 2};
  for (const Case& test : cases) {
    read(test.reading, test.gaps);
    fix_spacing(PFSM_FACTORY(), regions);
    EXPECT_EQ(spelling(), test.mended);
  }
}

TEST_F(Spacing, KerningMakesNoSpacesAndTakesNone) {
  font_mgr.nfont_from_index(1)->space = {14, 5000, 2};
  const Case cases[] = {
      {u"ab. \"If", {2, 2, 5, 2, 2}, "ab. \"If"},
      {u"P.J.", {2, 14, 2}, "P. J."},
      {u"(b)te", {2, 2, 14, 2}, "(b) te"},
      {u"XX. , Al", {2, 2, 9, 18, 2}, "XX., Al"},
      {u"~/.ab", {13, 2, 2, 2}, "~/.ab"},
      {u"3.11", {2, 12, 2}, "3. 11"},
      {u"b) (c", {2, 10, 2}, "b)(c"},
      {u"b) (c", {2, 18, 2}, "b) (c"},
  };
  for (const auto& [reading, gaps, mended] : cases) {
    read(reading, gaps);
    fix_spacing(PFSM_FACTORY(), regions);
    EXPECT_EQ(spelling(), mended);
  }
  font_mgr.nfont_from_index(1)->space = {3, 5000, 1};
  read(u"SPAN", {1, 3, 1});
  fix_spacing(PFSM_FACTORY(), regions);
  EXPECT_EQ(spelling(), "SPAN");
}

// As in "x² + b". A raised figure leaves little room beside it.
TEST_F(Spacing, ANarrowSpaceFollowsAPower) {
  FONT_STAT& font = *font_mgr.nfont_from_index(1);
  font.kern = {2, 100, 4};
  font.space = {14, 5000, 4};
  for (const auto& [bottom, mended] : {std::pair(30, "x2?+b"), {20, "x2 +b"}}) {
    read(u"x2 +b", {2, 10, 2});
    line->group(1).box.bottom = bottom;
    fix_spacing(PFSM_FACTORY(), regions);
    EXPECT_EQ(spelling(), mended);
  }
}

TEST_F(Spacing, TheHookOfAnFHangsOverTheSpaceBeforeAFigure) {
  read(u"of 23", {2, 12, 2}, {{20, 2, 24, 12}, {20, 2, 30, 6}});
  fix_spacing(PFSM_FACTORY(), regions);
  EXPECT_EQ(spelling(), "of 23");
}

TEST_F(Spacing, TheHookOfAnFHangsOverTheWholeSpace) {
  font_mgr.nfont_from_index(1)->space = {14, 5000, 2};
  constexpr I2BOX hook(20, 2, 34, 8);
  const I2BOX stem(20, 2, 24, 12);
  const Case cases[] = {{u"ofus", {2, 12, 2}, "of us"}, {u"ofus", {2, 3, 2}, "ofus"}};
  for (const auto& [reading, gaps, mended] : cases) {
    read(reading, gaps, {stem, hook});
    fix_spacing(PFSM_FACTORY(), regions);
    EXPECT_EQ(spelling(), mended);
  }
  // The bar of a T takes the room.
  read(u"ofTo", {2, 12, 2}, {stem, {20, 2, 27, 8}, {28, 2, 46, 5}, {40, 2, 43, 12}});
  fix_spacing(PFSM_FACTORY(), regions);
  EXPECT_EQ(spelling(), "ofTo");
}

// It stands alone in the cell of a 1 or a 4.
TEST_F(Spacing, TheRoomBesideABareStemIsNoSpace) {
  const Case cases[] = {{u"32 l", {16, 15}, "32l"}, {u"32 l", {16, 24}, "32 l"}, {u"( l23", {16, 16, 16}, "(l23"}};
  font_mgr.nfont_from_index(1)->digit_pitch = {26, 20, 0};
  for (const auto& [reading, gaps, mended] : cases) {
    read(reading, gaps);
    CLUMPGRP& stem = line->group(static_cast<int>(reading.find(u'l')) - 1);
    insert_choice_into_poset(std::make_unique<CLASS_CH>(CLASSIFIER_NAME::PCC, 1, u"1"), stem.choices);
    fix_spacing(PFSM_FACTORY(), regions);
    EXPECT_EQ(spelling(), mended);
  }
  font_mgr.nfont_from_index(1)->space = {14, 5000, 2};
  read(u"32 l", {12, 15});  // litres, as the usual space tells
  fix_spacing(PFSM_FACTORY(), regions);
  EXPECT_EQ(spelling(), "32 l");
}

// In a face whose 1 is narrower than other figures.
TEST_F(Spacing, AOneCloseToItsNeighbourIsNoBareStem) {
  FONT_STAT& font = *font_mgr.nfont_from_index(1);
  font.space = {27, 5000, 2};
  font.digit_pitch = {26, 20, 0};
  font.spaced_digit_pitch = {32, 20, 2};
  for (const auto& [gaps, mended] : {std::pair(std::vector{4, 20, 4}, "41 17"), {{16, 20, 16}, "4117"}}) {
    read(u"41 17", gaps);
    for (const int one : {1, 2}) {
      CLUMPGRP& group = line->group(one);
      insert_choice_into_poset(std::make_unique<CLASS_CH>(CLASSIFIER_NAME::PCC, 1, u"1"), group.choices);
    }
    fix_spacing(PFSM_FACTORY(), regions);
    EXPECT_EQ(spelling(), mended);
  }
}

TEST_F(Spacing, FixedPitchLinesAreLeftAlone) {
  read(u"ab cdef", {2, 2, 2, 14, 2});
  line->text_line().set_flag(TEXTLINE_FLAGS::fixed_pitch);
  fix_spacing(PFSM_FACTORY(), regions);
  EXPECT_EQ(spelling(), "ab cdef");
}

TEST_F(Spacing, PlainFixAttachesMarksToTheNearerWord) {
  const Case cases[] = {
      {u"ab , cd", {2, 3, 14, 2}, "ab, cd"},
      {u"ab-cd", {2, 13, 14, 2}, "ab - cd"},
      {u"ab . (cd", {2, 2, 14, 2, 2}, "ab. (cd"},
  };
  for (const auto& [reading, gaps, mended] : cases) {
    read(reading, gaps);
    fix_spacing_plain(regions);
    EXPECT_EQ(spelling(), mended);
  }
}

TEST_F(Spacing, OnlyWideJointsSplitACompound) {
  read(u"ab|cd|ef", {2, 2, 2, 9, 2});
  EXPECT_TRUE(fix_compounds(regions));
  EXPECT_EQ(spelling(), "abcd ef");
  read(u"abc|d", {2, 9, 2});
  EXPECT_FALSE(fix_compounds(regions));
}

TEST_F(Spacing, ACandidateAcrossANewSpaceIsParked) {
  read(u"abcd", {2, 2, 2});
  line->clump(0).join(&line->clump(2));
  const CLUMPGRP* across = line->clump(1).join(&line->clump(3));
  CLUMPGRP_LIST parked;
  insert_new_space(CLUMP_SPACE::possible, line->word(0), line->group(1), line->group(2), line->region(), parked);
  EXPECT_EQ(parked.pointers(), std::vector{const_cast<CLUMPGRP*>(across)});
  delete_parked_groups(parked);
  EXPECT_EQ(spelling(), "ab?cd");
  EXPECT_TRUE(line->word(0).flag(WORDGRP_FLAGS::changed) && line->word(1).flag(WORDGRP_FLAGS::changed));
}

}  // namespace
}  // namespace zelk::test
