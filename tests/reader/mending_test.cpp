#include <gtest/gtest.h>

#include <algorithm>
#include <string_view>

#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"
#include "host/language/utf8.h"
#include "reader/mending/decimal_points.h"
#include "reader/mending/drop_capitals.h"
#include "reader/mending/faded_commas.h"
#include "reader/mending/footnote_figures.h"
#include "reader/mending/gap_specks.h"
#include "reader/mending/look_alikes/look_alikes.h"
#include "reader/mending/powers.h"
#include "reader/mending/small_capitals.h"
#include "reader/mending/spaces.h"
#include "reader/mending/specked_letters.h"
#include "reader/mending/stray_stops.h"
#include "reader/page_results.h"

namespace zelk::reader {
namespace {

using namespace std::string_view_literals;

// As both the text and the letters give it.
std::string printed(const CPage& page) {
  const Page result = results_of(page, standard_dpi);
  std::string spelt;
  for (const Letter& letter : result.letters) spelt += letter.text;
  if (!spelt.ends_with('\n')) spelt += '\n';
  EXPECT_EQ(spelt, result.text);
  return result.text;
}

LETTER letter_at(char16_t code, const tagRECT& box) {
  LETTER letter;
  letter.set_rect(box);
  letter.baseline = box.bottom;
  letter.size = 30;
  letter.code = code;
  letter.error = LETTER::suspect_word_bit;
  return letter;
}

// Here each I and O is as high as a capital, and surely read.
TEST(Mending, LookAlikesOfLongWordsGoByTheDictionary) {
  for (const auto& [set, expected] : {std::pair(u"accOrding to the Ioans that"sv, "according to the loans that\n"sv),
                                      {u"when GObject is read"sv, "when GObject is read\n"sv},
                                      {u"see Part 3, OptO3 and BayOO"sv, "see Part 3, Opt03 and Bay00\n"sv},
                                      {u"fry l onion"sv, "fry 1 onion\n"sv},
                                      {u"add 2 l water"sv, "add 2 l water\n"sv}}) {
    CPage page;
    CLetterCont& letters = page.GetLetters();
    for (int left = 0; const char16_t code : set) {
      const bool is_high = ChrUIsUpper(code) || std::u16string_view(u"bdhklt").find(code) != std::u16string_view::npos;
      LETTER letter = letter_at(code, {left, is_high ? 0 : 10, left + (is_high ? 22 : 16), 30});
      letter.size = 40;
      letter.clear_reading = code;
      letters.AddLetter(letter);
      left += 26;
    }
    letters.AddLineEnd();
    judge_look_alikes(letters, {*language_from_code("eng")}, nullptr, nullptr);
    EXPECT_EQ(printed(page), expected);
  }
}

TEST(Mending, ClosesUpTheSpacesInsideQuotes) {
  // An underscore stands for a thin space.
  const std::pair<std::u16string_view, std::string_view> cases[] = {
      {u"the “_dark ages_”, he", "the “dark ages”, he\n"},
      {u"thus:—“_As\n‘_so_’\n", "thus:—“As\n‘so’\n"},
      {u"a \"_b_\" c", "a \"b\" c\n"},
      {u"a_\"_b", "a \" b\n"},
      {u"Smith “ Jones", "Smith “ Jones\n"},
      {u"„Ja“_und_’tis dogs’_day", "„Ja“ und ’tis dogs’ day\n"},
      {u"end “\n” next", "end “\n” next\n"},
      {u"or_’?’ or_’.a’ or_”.”", "or ’?’ or ’.a’ or ”.”\n"},
      {u"the “_heathen_’’ of", "the “heathen’’ of\n"},
      {u"in ”_b” and", "in ” b” and\n"},
  };
  for (const auto& [set, expected] : cases) {
    CPage page;
    CLetterCont& letters = page.GetLetters();
    int left = 0;
    for (const char16_t code : set) {
      LETTER letter;
      letter.set_rect({left, 0, left + (code == u' ' ? 20 : 10), 20});
      letter.size = 20;
      letter.code = code == u'_' ? u' ' : code;
      left = letter.right();
      code == u'\n' ? letters.AddLineEnd() : letters.AddLetter(letter);
    }
    close_up_spaces(letters);
    EXPECT_EQ(printed(page), expected);
  }
}

TEST(Mending, OneWordOfEvenPitchAmidProseIsChance) {
  for (const int words : {1, 2}) {
    CPage page;
    CLetterCont& letters = page.GetLetters();
    for (int i = 0; i < 1000; ++i) letters.AddLetter(letter_at(u'e', {20 * i, 0, 20 * i + 14, 30}));
    std::string expected(1000, 'e');
    for (int word = 0; word < words; ++word) {
      letters.AddLineEnd();
      int cell = 0;
      for (const char16_t code : u"sum (x)"sv) {
        const int left = 24 * cell;
        if (code != u' ') ++cell;
        letters.AddLetter(letter_at(code, {left + 4, 0, left + (code == u' ' ? 5 : 20), 30}));
      }
      expected += words == 1 ? "\nsum (x)" : "\nsum(x)";
    }
    close_up_spaces(letters);
    EXPECT_EQ(printed(page), expected + "\n");
  }
}

TEST(Mending, ClosesUpSplitWordsAndAddresses) {
  // An underscore stands for a thin space.
  const std::pair<std::u16string_view, std::string_view> cases[] = {
      {u"comma_nd", "command\n"},
      {u"g_lob_al", "global\n"},
      {u"12_3.50", "12 3.50\n"},
      {u"of_the", "of the\n"},
      {u"in to", "in to\n"},
      {u"Set_Up", "Set Up\n"},
      {u"Pear_1", "Pear 1\n"},
      {u"Log_In", "Log In\n"},
      {u"go in_to", "go in to\n"},
      {u"The i_nterest that they paid on it in June", "The interest that they paid on it in June\n"},
      {u"They say that you're_trying to come in_to town", "They say that you're trying to come in to town\n"},
      {u"If they give_n steps to each of them", "If they give n steps to each of them\n"},
      {u"I_ron in the water that Ann and I drink", "Iron in the water that Ann and I drink\n"},
      {u"or jo@oak._uk if", "or jo@oak.uk if\n"},
      {u"KE-9783_/_47 and 1 / 2", "KE-9783/47 and 1 / 2\n"},
      {u"use Foo::_Bar or this:_it", "use Foo::Bar or this: it\n"},
  };
  for (const auto& [set, expected] : cases) {
    CPage page;
    CLetterCont& letters = page.GetLetters();
    for (int left = 0; const char16_t code : set) {
      const int width = code == u'_' ? 7 : 16;
      letters.AddLetter(letter_at(code == u'_' ? u' ' : code, {left, 0, left + width, 30}));
      left += width;
    }
    letters.AddLineEnd();
    close_up_spaces(letters, {*language_from_code("eng")});
    EXPECT_EQ(printed(page), expected);
  }
}

TEST(Mending, ClosesUpSplitWordsInLettersOfDoubleWidth) {
  for (const auto& [set, expected] : {std::pair(u"Tota_l due"sv, "Total due\n"sv),
                                      {u"custom_er"sv, "custom er\n"sv}}) {  // an m is as wide in any type
    CPage page;
    CLetterCont& letters = page.GetLetters();
    for (int left = 0; const char16_t code : set) {
      const int width = code == u'_' ? 12 : 30;  // double, but for the strokes
      letters.AddLetter(letter_at(code == u'_' ? u' ' : code, {left, 0, left + width, 30}));
      left += width;
    }
    letters.AddLineEnd();
    close_up_spaces(letters, {*language_from_code("eng")});
    EXPECT_EQ(printed(page), expected);
  }
}

TEST(Mending, ASpeckMakesNoCapital) {
  for (const auto& [top_part, expected] : {std::pair(tagRECT{25, 2, 28, 5}, u'v'), {tagRECT{22, 0, 40, 10}, u'V'}}) {
    CImage image({60, 30}, {300, 300}, 1);
    const tagRECT all = image.bounds();
    const tagRECT body{22, 10, 40, 30};
    image.FillRect(&all, 0);
    image.FillRect(&body, 1);
    image.FillRect(&top_part, 1);
    CLetterCont letters;
    letters.Attach({letter_at(u'r', {0, 10, 20, 30}), letter_at(u'V', body | top_part)});
    lower_specked_letters(letters, image);
    EXPECT_EQ(letters.GetText()[1].code, expected);

    CLetterCont for_letters;
    for_letters.Attach(
        {letter_at(u'f', {0, 0, 20, 30}), letter_at(u'V', body | top_part), letter_at(u'r', {42, 10, 60, 30})});
    lower_specked_letters(for_letters, image);
    EXPECT_EQ(for_letters.GetText()[1].code, expected);
  }
}

TEST(Mending, PartsTypewrittenWordsAtASpeckButNotAtAStop) {
  // The last is as small as a speck, but so are the letters around it.
  for (const auto& [size, gap, letter_size, expected] :
       {std::tuple(3, 32, 30, u' '), {10, 32, 30, u'.'}, {3, 8, 30, u'.'}, {5, 32, 15, u'.'}}) {
    std::vector<LETTER> row;
    for (int i = 0, left = 0; i < 8; ++i, left += 80) {
      row.push_back(letter_at(u'a', {left, 10, left + 18, 30}));
      row.push_back(letter_at(u'.', {left + 22, 20, left + 32, 30}));
      row.push_back(letter_at(u' ', {left + 32, 0, left + 80, 30}));
    }
    row.push_back(letter_at(u'd', {700, 0, 718, 30}));
    row.push_back(letter_at(u'.', {720, 30 - size, 720 + size, 30}));
    row.push_back(letter_at(u'w', {718 + gap, 10, 740 + gap, 30}));
    row.push_back(letter_at(u'i', {745 + gap, 0, 755 + gap, 30}));
    row[25].size = letter_size;
    CLetterCont letters;
    letters.Attach(std::move(row));
    part_words_at_specks(letters);
    EXPECT_EQ(letters.GetText()[25].code, expected);
  }
}

TEST(Mending, ACapitalAtTheStartOfAWordStandsAboveTheSmallLettersOfItsLine) {
  for (const bool is_capital : {false, true}) {
    CImage image({120, 30}, {}, 1);
    const tagRECT body{42, is_capital ? 0 : 10, 60, 30};
    const tagRECT speck{48, 2, 51, 5};
    image.FillRect(&body, 1);
    image.FillRect(&speck, 1);
    CLetterCont letters;
    letters.Attach({letter_at(u'a', {0, 10, 18, 30}), letter_at(u'n', {20, 10, 38, 30}),
                    letter_at(u'O', {42, is_capital ? 0 : 2, 60, 30}), letter_at(u'f', {62, 0, 80, 30}),
                    letter_at(u'a', {84, 10, 102, 30})});
    lower_specked_letters(letters, image);
    EXPECT_EQ(letters.GetText()[2].code, is_capital ? u'O' : u'o');
  }
}

TEST(Mending, ACapitalWithinAWordIsAsHighAsTheFirst) {
  const CImage blank({100, 30}, {}, 1);
  for (const auto& [top, expected] : {std::pair(5, u's'), {0, u'S'}}) {
    CLetterCont letters;
    letters.Attach({letter_at(u'V', {0, 0, 20, 30}), letter_at(u'i', {22, 0, 30, 30}),
                    letter_at(u'S', {32, top, 50, 30}), letter_at(u'i', {52, 0, 60, 30})});
    lower_specked_letters(letters, blank);
    EXPECT_EQ(letters.GetText()[2].code, expected);
  }
}

TEST(Mending, ASmallCapitalThatHasNoShapeOfASmallLetterIsOneToo) {
  const CImage blank({100, 30}, {}, 1);
  for (const auto& [top, expected] : {std::pair(8, u'l'), {0, u'L'}}) {
    CLetterCont letters;
    letters.Attach({letter_at(u'P', {0, 0, 20, 30}), letter_at(u'L', {22, top, 40, 30}),
                    letter_at(u'u', {42, 8, 60, 30}), letter_at(u's', {62, 8, 80, 30})});
    lower_specked_letters(letters, blank);
    EXPECT_EQ(letters.GetText()[1].code, expected);
  }
}

// The figures of a footnote and of crooked type may stand uneven, too.
TEST(Mending, RaisesOnlySmallFiguresBehindATenOrALongNumber) {
  const struct {
    std::u16string_view number, mark;
    int width, height;
    std::string_view expected;
  } cases[] = {
      {u"10", u"3", 9, 14, "10³\n"},       {u"10", u"3", 14, 22, "103\n"},      {u"40", u"3", 9, 14, "403\n"},
      {u"8935", u"3", 9, 14, "8935³\n"},   {u"8935", u"7", 14, 14, "89357\n"},  // a 7 without its foot
      {u"1654,", u"3", 9, 14, "1654,³\n"}, {u"129.", u"95", 9, 14, "129.95\n"}, {u"2008.", u"18", 9, 14, "2008.¹⁸\n"}};
  for (const auto& [number, mark, width, height, expected] : cases) {
    CPage page;
    CLetterCont& letters = page.GetLetters();
    int left = 0;
    for (const char16_t figure : number) letters.AddLetter(letter_at(figure, {left += 20, 78, left + 14, 100}));
    for (const char16_t figure : mark)
      letters.AddLetter(letter_at(figure, {left += 18, 90 - height, left + width, 90}));
    letters.AddLineEnd();
    raise_powers(letters);
    EXPECT_EQ(printed(page), expected);
  }
}

// The 4 and the 7 hang below the line on which the 1 and the 2 stand.
TEST(Mending, RaisesNoOldStyleFigure) {
  for (const std::u16string_view number : {u"41172", u"74742"}) {
    CPage page;
    CLetterCont& letters = page.GetLetters();
    for (int left = 0; const char16_t figure : number)
      letters.AddLetter(letter_at(figure, {left += 20, 79, left + 14, is_one_of(figure, u"47") ? 109 : 100}));
    letters.AddLineEnd();
    raise_powers(letters);
    EXPECT_EQ(printed(page), to_utf8(number) + "\n");
  }
}

TEST(Mending, ReadsTheFigureOfAFootnote) {
  for (const auto& [height, expected] : {std::pair(18, "t.1\n"), {12, "t.'\n"}, {22, "t.'\n"}}) {
    CPage page;
    CLetterCont& letters = page.GetLetters();
    letters.AddLetter(letter_at(u't', {0, 5, 12, 30}));
    letters.AddLetter(letter_at(u'.', {14, 25, 20, 30}));
    LETTER mark = letter_at(u'\'', {22, 0, 32, height});
    letters.insertAltern(mark, u"1");
    letters.AddLetter(mark);
    letters.AddLineEnd();
    read_footnote_figures(letters);
    EXPECT_EQ(printed(page), expected);
  }
}

TEST(Mending, ClosesUpTypewriterWords) {
  // Every character has a cell of one width, except for an underscore: that is a space between two adjoining cells.
  const std::pair<std::u16string_view, std::string_view> cases[] = {
      {u"load f_oo_._so now", "load foo.so now\n"},
      {u"the foo._dll", "the foo.dll\n"},
      {u"controlf_ields", "controlfields\n"},
      {u"foo_.\nso", "foo .\nso\n"},
      {u"R,_and", "R, and\n"},
      {u"old;_the", "old; the\n"},
      {u"41C,_43 C", "41C, 43 C\n"},
      {u"tel_:_(03) https_:_//www", "tel : (03) https://www\n"},
      {u"in_1986. So", "in 1986. So\n"},
      {u"of_the", "of the\n"},
      {u"1_2_3_._4_5", "1 2 3 . 4 5\n"},
      {u"python_-_the", "python - the\n"},
      {u"or_\"U\"_to", "or \"U\" to\n"},
      {u"of ”$PATH”_is in_”$HOME”", "of ”$PATH” is in ”$HOME”\n"},
      {u"f_or in a,_b", "f or in a, b\n"},
      {u"or V6_(DFU) now", "or V6 (DFU) now\n"},
      // Once the page has shown its pitch, a few letters tell.
      {u"/usr/lib/file.txt f_or abc,_def a,_b", "/usr/lib/file.txt for abc,def a, b\n"},
      {u"/usr/lib/file.txt f_о_r", "/usr/lib/file.txt for\n"},  // the second letter was read as Cyrillic
  };
  constexpr int pitch = 26;
  for (const auto& [set, expected] : cases) {
    CPage page;
    CLetterCont& letters = page.GetLetters();
    for (int centre = 100; const char16_t code : set) {
      const int reach = code == u'.' ? 3 : 10;
      code == u'\n' ? letters.AddLineEnd()
                    : letters.AddLetter(letter_at(code == u'_' ? u' ' : code, {centre - reach, 0, centre + reach, 30}));
      if (code != u'_') centre += pitch;
    }
    close_up_spaces(letters, {*language_from_code("rus")});
    EXPECT_EQ(printed(page), expected);
  }
}

TEST(Mending, ClosesUpASlashThatKeepsItsDistance) {
  for (const auto& [before, after, expected] : {std::tuple(8, 8, "48/20\n"), {8, 12, "48 / 20\n"}, {0, 8, "48/20\n"}}) {
    CPage page;
    int left = 0;
    for (const char16_t code : u"48_/-20"sv) {
      const int width = code == u'_' ? before : code == u'-' ? after : 16;
      if (width > 0) page.GetLetters().AddLetter(letter_at(width < 16 ? u' ' : code, {left, 0, left + width, 30}));
      left += width;
    }
    page.GetLetters().AddLineEnd();
    close_up_spaces(page.GetLetters());
    EXPECT_EQ(printed(page), expected);
  }
}

TEST(Mending, ALoneTypewriterWordStaysWholeBesideItsNarrowLetters) {
  // An underscore stands for a space between two adjoining cells.
  for (const auto& [set, expected] : {std::pair(u"in_j_ury"sv, "injury\n"sv), {u"every day"sv, "every day\n"sv}}) {
    CPage page;
    CLetterCont& letters = page.GetLetters();
    for (int centre = 100; const char16_t code : set) {
      const int reach = code == u'i' || code == u'j' ? 7 : 10;
      letters.AddLetter(letter_at(code == u'_' ? u' ' : code, {centre - reach, 0, centre + reach, 30}));
      if (code != u'_') centre += 26;
    }
    letters.AddLineEnd();
    close_up_spaces(letters, {*language_from_code("eng")});
    EXPECT_EQ(printed(page), expected);
  }
}

TEST(Mending, KeepsAmountsWhole) {
  // An underscore stands for a thin space, and a tilde for a point with room after it.
  const struct {
    std::u16string_view set;
    std::string_view expected;
    int width = 16;  // of the figures
  } cases[] = {
      {u"net total 1 item 9._50", "net total 1 item 9.50\n"},
      {u"a sum of 100_._60 due", "a sum of 100.60 due\n"},
      {u"in the year 1920. 35 men", "in the year 1920. 35 men\n"},
      {u"in part 2._30.3 of it", "in part 2. 30.3 of it\n"},
      {u"a_b_c 5_.00", "a b c 5.00\n", 30},  // the spaces of the other words are as narrow
      {u"a_b_c 5._00", "a b c 5.00\n", 30},
      {u"a_b_c 1._250_.00", "a b c 1.250.00\n", 30},
      {u"a_b_c 1._250 5", "a b c 1.250 5\n", 30},
      {u"a_b_c 54._00:26", "a b c 54. 00:26\n", 30},
      {u"a_b_c 3_.22", "a b c 3 .22\n"},
      {u"a_b_c 3._250 men", "a b c 3. 250 men\n"},
      {u"won_by 3._24 left early and they all went home", "won by 3. 24 left early and they all went home\n"},
      {u"in 3~24 and 7._16", "in 3.24 and 7.16\n"},  // a wide point, as in even pitch
      {u"3~50 2~80 3~24 in_a 5._16 Men", "3.50 2.80 3.24 in a 5. 16 Men\n"},
      {u"3~50 2~80 3~24 won_by 5._16 left", "3.50 2.80 3.24 won by 5. 16 left\n"},
      {u"3~50 2~80 3~24 SGD_5._16", "3.50 2.80 3.24 SGD 5.16\n"},
      {u"3~50 1,_250~00", "3.50 1,250.00\n"},
      {u"3~50 in 1978,_250~00", "3.50 in 1978, 250.00\n"},
      {u"1._O2 2._O3 3._O2 4._O3", "1. O2 2. O3 3. O2 4. O3\n"},
  };
  for (const auto& [set, expected, width] : cases) {
    CPage page;
    int left = 100;
    for (const char16_t code : set) {
      if (code == u' ' || code == u'_') {
        const int right = left + (code == u' ' ? 24 : 6);
        page.GetLetters().AddLetter(letter_at(u' ', {left, 70, right, 100}));
        left = right;
        continue;
      }
      const bool is_low = code == u'.' || code == u'~' || code == u',';
      if (is_low) --left;  // close to the figure
      LETTER letter = letter_at(code == u'~' ? u'.' : code, {left, is_low ? 92 : 70, left + (is_low ? 6 : width), 100});
      letter.baseline = 100;
      page.GetLetters().AddLetter(letter);
      left = letter.right() + (code == u'~' || width > 16 ? 10 : 4);
    }
    mend_decimal_points(page.GetLetters());
    EXPECT_EQ(printed(page), expected);
  }
}

// All lines end at the same place. The second string holds what the classifiers offer for each letter of the last.
TEST(Mending, ReadsTheBrokenFiguresOfASumByItsColumn) {
  const struct {
    std::vector<std::u16string_view> lines;
    std::u16string_view offered;
    std::string_view expected;
    bool is_worn = false;
  } cases[] = {
      {{u"7.00", u"0.40", u"7.UO"}, u"00", "7.00", true},
      {{u"7.00", u"0.40", u"7.UO"}, u"O0", "7.00", true},
      {{u"7.00", u"0.40", u"7.C0"}, u"O", "7.C0", true},  // as well a broken 6
      {{u"7.00", u"0.40", u"7.UG"}, u"0?", "7.UG", true},
      {{u"7.00", u"0.40", u"S7.00"}, u"5", "S7.00", true},
      {{u"7.00", u"0.40", u"1.7.U0"}, u"0", "1.7.U0", true},
      {{u"7.00", u"0.40", u"7.50B"}, u"8", "7.50B", true},
      {{u"7.00", u"0.40", u"U.OD"}, u"O9O", "0.00", true},
      {{u"7.00", u"0.40", u"7.OO"}, u"00", "7.00", true},
      {{u"7.00", u"0.0O", u"7.U0"}, u"0", "7.00", true},
      {{u"7.00", u"0.40", u"12:90"}, u"", "12:90", true},
      {{u"7.00", u"7.1A"}, u"4", "7.1A", true},
      {{u"7.10", u"7.11", u"7.1A"}, u"4", "7.1A"},
      {{u"7.10", u"0.40", u"3.15", u"12.80", u"9.99", u"2e.e0"}, u"88", "28.80"},
  };
  for (const auto& [lines, offered, expected, is_worn] : cases) {
    CPage page;
    CLetterCont& letters = page.GetLetters();
    for (int top = 0; const std::u16string_view line : lines) {
      int left = 300 - 20 * static_cast<int>(line.size());
      for (std::size_t others = 0; const char16_t code : line) {
        const int width = code != u'.' ? 16 : is_worn && top == 0 ? 3 : 6;
        LETTER letter = letter_at(code, {left, top, left + width, top + 30});
        if (top + 50 == 50 * std::ssize(lines) && ChrUIsAlpha(code))
          letters.insertAltern(letter, offered.substr(others++, 1));
        letters.AddLetter(letter);
        left += 20;
      }
      letters.AddLineEnd();
      top += 50;
    }
    mend_decimal_points(letters);
    EXPECT_TRUE(printed(page).ends_with("\n" + std::string(expected) + "\n")) << expected << " in\n" << printed(page);
  }
}

TEST(Mending, FindsAPointThatWasTooPaleOnlyWhereThereIsOne) {
  constexpr std::uint8_t ink = 40;
  constexpr std::uint8_t pale = 170;
  const std::pair<tagRECT, std::string_view> cases[] = {
      {{140, 95, 145, 100}, "9.50\n"},
      {{140, 70, 145, 100}, "9 50\n"},  // a scratch
      {{}, "9 50\n"},
  };
  for (const auto& [mark, expected] : cases) {
    CPage page;
    CImage grey({300, 200}, {}, 8);
    const auto fill = [&](const tagRECT& box, std::uint8_t level) {
      for (int y = box.top; y < box.bottom; ++y) std::fill_n(grey.row(y) + box.left, box.width(), level);
    };
    fill({0, 0, 300, 200}, 250);
    fill(mark, pale);
    for (int left = 110; const char16_t code : u"9 50"sv) {
      const tagRECT box{left, 70, left + (code == u' ' ? 26 : 18), 100};
      if (code != u' ') fill(box, ink);
      page.GetLetters().AddLetter(letter_at(code, box));
      left = box.right + (code == u'5' ? 4 : 0);
    }
    find_lost_points(page.GetLetters(), &grey);
    EXPECT_EQ(printed(page), expected);
  }
}

// Each line ends at the given place. A comma stands for a point of half the width, an underscore for a wide gap.
TEST(Mending, RestoresThePointsThatAColumnOfAmountsHasLostInWornPrint) {
  using Lines = std::vector<std::pair<std::u16string_view, int>>;
  const std::pair<Lines, std::string_view> pages[] = {
      {{{u"1,95", 300}, {u"7.00", 300}, {u"9 50", 300}, {u"9 50", 340}, {u"9_50", 300}},
       "1.95\n7.00\n9.50\n9 50\n9 50\n"},
      {{{u"1,95", 300}, {u"7.00", 300}, {u"01 44 50", 300}, {u"5-18 20:38", 300}},
       "1.95\n7.00\n01 44 50\n5-18 20:38\n"},
      {{{u"1,95", 300}, {u"7.00", 300}, {u"2 50", 300}, {u"3 75", 300}}, "1.95\n7.00\n2 50\n3 75\n"},
      {{{u"1.95", 300}, {u"7.00", 300}, {u"8.00", 300}, {u"9 50", 300}, {u"0 50", 300}},
       "1.95\n7.00\n8.00\n9 50\n0.50\n"},
      {{{u"1,95", 300},
        {u"7.00", 300},
        {u"8.00", 300},
        {u"9.00", 300},
        {u"6.00", 300},
        {u"9 50", 200},
        {u"A 9 50", 200}},
       "1.95\n7.00\n8.00\n9.00\n6.00\n9.50\nA 9 50\n"},
  };
  for (const auto& [lines, expected] : pages) {
    CPage page;
    for (int top = 0; const auto& [text, right] : lines) {
      const auto is_figure = [](char16_t code) { return code >= u'0' && code <= u'9'; };
      const auto advance = [&](char16_t code) { return is_figure(code) ? 22 : code == u'_' ? 32 : 18; };
      int left = right + 2;
      for (const char16_t code : text) left -= advance(code);
      for (const char16_t code : text) {
        const int width = is_figure(code) ? 20 : code == u'.' ? 6 : code == u',' ? 3 : 18;
        const char16_t read = code == u'_' ? u' ' : code == u',' ? u'.' : code;
        page.GetLetters().AddLetter(letter_at(read, {left, top, left + width, top + 30}));
        left += advance(code);
      }
      page.GetLetters().AddLineEnd();
      top += 50;
    }
    find_lost_points(page.GetLetters(), nullptr);
    EXPECT_EQ(printed(page), expected);
  }
}

TEST(Mending, JoinsADropCapitalToItsWord) {
  struct Case {
    std::u16string_view read;
    int capital_bottom;
    std::string_view printed;
  };
  for (const Case& c :
       {Case{u"W hen\nx\n", 130, "When\nx\n"}, Case{u"s\noon\nx\n", 130, "Soon\nx\n"}, Case{u"A few\n", 130, "A few\n"},
        Case{u"l t\n", 130, "It\n"}, Case{u"B side\n", 36, "B side\n"}}) {
    CPage page;
    CLetterCont& letters = page.GetLetters();
    letters.AddLetter(letter_at(c.read[0], {0, 0, 90, c.capital_bottom}));
    c.read[1] == u' ' ? letters.AddSpace(100, 1, false) : letters.AddLineEnd();
    for (tagRECT box{100, 0, 120, 30}; const char16_t code : c.read.substr(2)) {
      LETTER letter = letter_at(code, box);
      letter.error = 0;
      letter.zone = c.read[1] == u' ' ? 0 : 1;
      code == u'\n' ? letters.AddLineEnd() : letters.AddLetter(letter);
      box = code == u'\n' ? box.moved(100 - box.left, 50) : box.moved(22, 0);
    }
    join_drop_capitals(letters);
    EXPECT_EQ(printed(page), c.printed);
  }
}

TEST(Mending, TakesADropCapitalOutOfALineFurtherDown) {
  CPage page;
  CLetterCont& letters = page.GetLetters();
  const auto add_line = [&](std::u16string_view text, tagRECT box) {
    for (; !text.empty(); text.remove_prefix(1), box = box.moved(22, 0)) letters.AddLetter(letter_at(text[0], box));
  };
  add_line(u"hen", {100, 0, 120, 30});
  letters.AddLineEnd();
  letters.AddLetter(letter_at(u'W', {0, 20, 90, 130}));  // in a black box, which begins above it
  add_line(u"we", {100, 50, 120, 80});
  letters.AddLineEnd();
  join_drop_capitals(letters);
  EXPECT_EQ(printed(page), "When\nwe\n");
}

TEST(Mending, DropsAPointThatIsTheFootOfAFigure) {
  // Where the point begins behind a figure 12 pixels wide, and where the next figure does. In old-style italics a point
  // just fits between the two.
  const std::tuple<std::u16string_view, int, int, std::string_view> cases[] = {{u"2.6.79", 11, 13, "26.79\n"},
                                                                               {u"2.6.79", 12, 13, "2.6.79\n"},
                                                                               {u"2.6.79", 11, 18, "2.6.79\n"},
                                                                               {u"2.168.79", 11, 13, "2.168.79\n"},
                                                                               {u"7.6.79", 11, 13, "7.6.79\n"}};
  for (const auto& [read, start, distance, expected] : cases) {
    CPage page;
    for (int left = 0; const char16_t code : read) {
      const bool is_foot = left == 12;
      const tagRECT box = is_foot        ? tagRECT{start, 17, distance, 20}
                          : code == u'.' ? tagRECT{left + 2, 17, left + 5, 20}
                                         : tagRECT{left, 0, left + 12, 20};
      page.GetLetters().AddLetter(letter_at(code, box));
      left = is_foot ? distance : left + (code == u'.' ? 7 : 12);
    }
    page.GetLetters().AddLineEnd();
    drop_stray_stops(page.GetLetters());
    EXPECT_EQ(printed(page), expected);
  }

  CPage italic;
  for (const auto& [code, box] : {std::pair(u'2', tagRECT{0, 0, 12, 20}),
                                  {u'.', {11, 17, 13, 20}},
                                  {u'6', {13, 0, 25, 20}},
                                  {u'9', {25, 0, 37, 20}}}) {
    LETTER letter = letter_at(code, box);
    letter.style.set(LetterStyle::italic);
    italic.GetLetters().AddLetter(letter);
  }
  italic.GetLetters().AddLineEnd();
  drop_stray_stops(italic.GetLetters());
  EXPECT_EQ(printed(italic), "2.69\n");
}

// A comma stands for a small speck, a semicolon for one below the line, and an underscore for a wide gap.
TEST(Mending, DropsSpecksThatPassForFullStops) {
  const std::pair<std::u16string_view, std::string_view> cases[] = {
      {u"we have, closed", "we have closed\n"},
      {u"we have; closed", "we have closed\n"},
      {u"two in. by four", "two in. by four\n"},
      {u"It ended, They left", "It ended. They left\n"},
      {u"jo@oak, uk", "jo@oak. uk\n"},
      {u"in 1911._. .", "in 1911.\n"},
      {u"log off.., then", "log off... then\n"},
      {u"and so on . . .", "and so on . . .\n"},
      {u"Rice_. . . . . .", "Rice . . . . . .\n"},
  };
  constexpr std::u16string_view sound_stops = u"a. b. c. d. e. f. g. h. i. j.\n";
  for (const auto& [read, expected] : cases) {
    CPage page;
    CLetterCont& letters = page.GetLetters();
    const std::u16string text = std::u16string(sound_stops).append(read);
    int left = 0;
    for (const char16_t code : text) {
      const bool is_speck = code == u',' || code == u';';
      const bool is_stop = is_speck || code == u'.';
      const int width = code == u',' ? 2 : is_stop ? 6 : code == u'_' ? 90 : 16;
      const int bottom = code == u';' ? 40 : 30;
      LETTER letter = letter_at(is_stop        ? u'.'
                                : code == u'_' ? u' '
                                               : code,
                                {left, bottom - (is_stop ? width : 20), left + width, bottom});
      letter.baseline = 30;
      left += width;
      code == u'\n' ? letters.AddLineEnd() : letters.AddLetter(letter);
    }
    letters.AddLineEnd();
    drop_stray_stops(letters);
    EXPECT_EQ(printed(page), "a. b. c. d. e. f. g. h. i. j.\n" + std::string(expected));
  }
}

// A semicolon stands for a comma's head, which is a little lower on the right, and a "!" for a stop that leans to the
// left by chance.
TEST(Mending, RestoresCommasWithoutTheirTails) {
  constexpr std::u16string_view prose =
      u"The rain came; they left; but Ann; who had time; stayed max. 5 days. It was dry. “So;” he said. He left. She "
      u"slept. In May; Tom came. He ate.\n";
  const std::pair<std::u16string_view, std::string_view> cases[] = {
      {prose,
       "The rain came, they left, but Ann, who had time, stayed max. 5 days. It was dry. “So,” he said. He left. She "
       "slept. In May, Tom came. He ate.\n"},
      {u"One lamp incl. tax. Two lamps incl. postage. All lamps incl. bulbs. Thank you. Call us. Come soon.\n",
       "One lamp incl. tax. Two lamps incl. postage. All lamps incl. bulbs. Thank you. Call us. Come soon.\n"},
      {u"It took approx. five men. They built max. four walls incl. doors. He left! She slept! It rained! Tom came!\n",
       "It took approx. five men. They built max. four walls incl. doors. He left. She slept. It rained. Tom came.\n"},
      {u"Ann; Tom and Jo came. They left. It rained.\n", "Ann. Tom and Jo came. They left. It rained.\n"},
  };
  for (const auto& [read, expected] : cases) {
    CPage page;
    CImage bilevel({6000, 40}, {}, 1);
    int left = 0;
    for (const char16_t code : read) {
      const bool is_head = code == u';';
      const bool leans_left = code == u'!';
      const bool is_stop = is_head || leans_left || code == u'.';
      LETTER letter = letter_at(is_stop ? u'.' : code, {left, is_stop ? 24 : 0, left + (is_stop ? 5 : 20),
                                                        is_head   ? 30
                                                        : is_stop ? 29
                                                                  : 30});
      if (is_stop) {
        const tagRECT ink = letter.rect();
        bilevel.FillRect(&ink, 1);
        for (int y = 27; is_head && y < 30; ++y) bilevel.SetPixel(left, y, 0);
        if (is_head) bilevel.SetPixel(left + 1, 29, 0);
        if (leans_left) bilevel.SetPixel(left, 24, 0), bilevel.SetPixel(left + 4, 28, 0);
      }
      left += 25;
      code == u'\n' ? page.GetLetters().AddLineEnd() : page.GetLetters().AddLetter(letter);
    }
    restore_faded_commas(page.GetLetters(), bilevel);
    EXPECT_EQ(printed(page), expected);
  }
}

TEST(Mending, PrintsSmallCapitalsInLowerCaseBesideAFullOne) {
  // Small letters stand for small capitals, and what stands between asterisks is not marked.
  const std::pair<std::u16string_view, std::string_view> cases[] = {
      {u"The Port of London, *AND* more", "The Port of London, AND MORE\n"},
      {u"l. day perry", "L. DAY PERRY\n"},
      {u"In vaT", "In VAT\n"},              // the "T" of some faces is higher
      {u"j. d. E*rgle*", "J. D. ERGLE\n"},  // initials that are lower than the name
      {u"\u00c9cole\nof 1 art", "\u00c9cole\nOF 1 ART\n"},
      {u"The train to Derby is late, and all of them\nwait", "The train to Derby is late, and all of them\nwait\n"},
  };
  for (const auto& [set, expected] : cases) {
    CPage page;
    CLetterCont& letters = page.GetLetters();
    for (bool marked = true; const char16_t code : set) {
      LETTER letter = letter_at(ChrUConv2Upper(code), {0, 0, 20, 30});
      letter.style.set(LetterStyle::small_capital, marked);
      letter.marks.set(LetterMark::clump_mark, marked && (ChrUIsUpper(code) || ChrUIsDigit(code)));
      if (code == u'*') {
        marked = !marked;
      } else {
        code == u'\n' ? letters.AddLineEnd() : letters.AddLetter(letter);
      }
    }
    put_in_lower_case(page.GetText(), capitals_for_small_letters(page.GetText()));
    EXPECT_EQ(printed(page), expected);
  }
}

}  // namespace
}  // namespace zelk::reader
