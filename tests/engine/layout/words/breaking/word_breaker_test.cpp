#include "engine/layout/words/breaking/word_breaker.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "engine/geometry/rects/bucket_grids.h"
#include "engine/layout/words/breaking/ground_truth_words.h"
#include "engine/layout/words/pitch/pitch_decision.h"
#include "engine/model/io/box_file.h"
#include "engine/model/word/word_group.h"
#include "tests/support/blocking_lines.h"
#include "tests/support/lined_block.h"

namespace zelk::test {
namespace {

// Letters 12 pixels wide and 3 apart; each space in the text adds 10, and a tab nearly two x-heights.
struct TypedRegion {
  explicit TypedRegion(std::initializer_list<std::string_view> lines) {
    regions.push_back(&region);
    for (int baseline = 50; const std::string_view text : lines) {
      BK_LINE& line = add_line(region, letter_boxes(0, baseline, 3));
      line.clumps.clear();
      line.height_words.front()->gap = 3;
      for (int x = 10; const char letter : text) {
        if (letter != ' ' && letter != '\t') {
          CLUMP& clump = *line.add_clump(box_clump({x, baseline - 20, x + 12, baseline}, letter));
          clump.sublines = Sublines::from_heights(baseline, 20, 28, 8);
          clump.set_flag(CLUMP_FLAGS::row_repeat, letter == '*');
        }
        x += letter == ' ' ? 10 : letter == '\t' ? 38 : 15;
      }
      baseline += 50;
    }
  }

  // Each space shows as its class.
  std::string words() const {
    std::string text;
    for (const CLUMP& clump : region.clumps) {
      text += static_cast<char>(clump.is_space() ? '0' + static_cast<int>(clump.space()) : clump.first_char());
    }
    return text;
  }

  POLY_REGN region;
  POLY_BASE_ILIST regions;
};

TEST(WordBreaker, FindsTheWordsOfPrintedText) {
  const std::u16string text = std::u16string(sample_text) + u"\nIt cost $1,000 or 3.5 times half of the sum (in 1911).";
  const PageDesign designs[] = {{.width = 1700},
                                {.font = serif_italic, .width = 1700},
                                {.font = sans, .points = 8, .width = 1200, .justified = true},
                                {.font = typewriter, .points = 12, .width = 1900}};
  for (const PageDesign& design : designs) {
    LinedBlock block(render_page(text, design));
    detect_fixed_pitch(PitchPass::main, block.regions, design.dpi);
    make_words(block.regions);
    int missed = 0;
    for (const training::TrueWord& word : block.truth.words) {
      const I2BOX box(word.box.left, word.box.top, word.box.right, word.box.bottom);
      missed += std::ranges::count(block.region.wordbrks, box, &WORDBRK::box) == 0;
    }
    // An italic "j" reaches under the word before it; recognition mends that later.
    EXPECT_LE(missed, design.font == serif_italic ? 10 : 2) << design.font;
  }
}

TEST(WordBreaker, JoinsSpacedLettersAndSetsOffLeadersAndHyphens) {
  for (const char* by_units : {"0", "1"}) {
    THRESHOLD::find("wordgap_collapse_by_units").at(0)->set_from_text(by_units);
    TypedRegion typed{"H E A D I N G",     "a b c",       "",         "ab***cd", "one-", "to be-", "gin",
                      "in  B O L D  type", "row A B A C", "A B C D E"};
    make_words(typed.regions);
    EXPECT_EQ(typed.words(), "HEADING3a3b3c3ab3***3cd3one-3to3be-1gin3in3BOLD3type3row3A3B3A3C3A3B3C3D3E3");
  }
  THRESHOLD::find("wordgap_collapse_by_units").at(0)->reset();
}

TEST(WordBreaker, PartsTheNamesOfANumberedList) {
  TypedRegion typed{"9\tAnne Watteau", "10\tCarole Vidal", "l1\tLuc Yvon"};
  make_words(typed.regions);
  EXPECT_EQ(typed.words(), "93Anne3Watteau3103Carole3Vidal3l13Luc3Yvon3");
}

TEST(WordBreaker, PartsWordsInANarrowFaceOnAFixedPitchLine) {
  TypedRegion typed{"NO COLOR"};
  TEXT_LINE& line = *typed.region.textlines.front();
  line.set_flag(TEXTLINE_FLAGS::fixed_pitch);
  line.pitch = 19;  // of the other words
  for (int x = 0; x < 8 * line.pitch; x += line.pitch) bk_line(line)->fp_chops.emplace_back(x, FPCHOP_BLANK);
  make_words(typed.regions);
  EXPECT_EQ(typed.words(), "NO3COLOR3");
}

TEST(WordBreaker, LinksCandidatesWordsAndLines) {
  TypedRegion typed{"ab cd", "ef"};
  make_words(typed.regions);
  const std::vector<WORDBRK*> words = typed.region.wordbrks.pointers();
  ASSERT_EQ(words.size(), 4u);
  EXPECT_EQ(words[3]->first_clump, nullptr);
  EXPECT_EQ(words[1]->words.front()->end_break, words[2]);
  const TEXT_LINE& line = *typed.region.textlines.front();
  EXPECT_EQ(line.first_word, words[0]);
  EXPECT_EQ(line.last_word, words[1]);
  EXPECT_EQ(words[2]->line, typed.region.textlines.back());
  EXPECT_TRUE(line.end_clump->flag(CLUMP_FLAGS::line_end));
  for (const CLUMP& clump : typed.region.clumps) EXPECT_EQ(clump.groups.front()->end, clump.next());
}

TEST(WordBreaker, CanTakeItsBreaksFromTrueBoxes) {
  TypedRegion typed{"ab cd", "ef"};
  boxstruct b{.left = 25, .right = 36, .top = 30, .bottom = 49, .code = 'b', .break_before = BoxBreak::space};
  BOX_ILIST boxes;
  boxes.push_back(&b);
  init_cheat_module(boxes);
  make_cheat_words(typed.regions);
  end_cheat_module();
  EXPECT_EQ(typed.words(), "a3bcd3ef2");
}

}  // namespace
}  // namespace zelk::test
