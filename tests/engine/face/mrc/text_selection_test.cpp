// Which outlines count as text for the selector.
#include "engine/face/mrc/text_selection.h"

#include <gtest/gtest.h>

#include "engine/colour/mrc/tree_walkers.h"
#include "tests/support/outline_trees.h"

namespace zelk::test {
namespace {

// The dot overlaps the top two rows of its letter, and the touching letters fill their common
// outline between them. The picture is 260 by 260, of which its one letter of 30 by 30 accounts
// for little more than a hundredth, so it is no text.
TEST(TextSelection, KeepsOnlyTheOutlinesThatLettersAccountFor) {
  const struct {
    const char* what;
    I2BOX ink;
    std::vector<tagRECT> letters;
    bool is_text;
    LeaderKind leader = LeaderKind::none;
  } cases[] = {
      {"a dot within a letter", {22, 20, 26, 24}, {{20, 22, 30, 50}}, true},
      {"letters that touch", {20, 20, 80, 50}, {{20, 20, 50, 50}, {50, 20, 80, 50}}, true},
      {"a speck far from all", {200, 200, 210, 210}, {{20, 20, 50, 50}}, false},
      {"a picture with a letter in it", {20, 20, 280, 280}, {{100, 100, 130, 130}}, false},
      {"a dot of a leader", {40, 44, 44, 48}, {{20, 40, 200, 50}}, true, LeaderKind::dotted},
  };
  for (const auto& [what, ink, letters, is_text, leader] : cases) {
    CPage page;
    for (const tagRECT& box : letters) {
      LETTER letter;
      // A leader is a single wide letter with the code of a space, and its dots are separate
      // outlines within its box.
      letter.code = leader == LeaderKind::none ? u'x' : u' ';
      letter.count = 1;
      letter.leader = leader;
      letter.set_rect(box);
      page.GetLetters().AddLetter(letter);
    }
    OutlineTree tree(pixels_from_boxes(300, 300, {ink}));
    // Goes over the same outlines before the matching, which then sets or withholds the text mark
    // checked below.
    mark_unflagged_steps(tree.list());
    match_outlines_to_page_letters(page, standard_dpi, tree.list());
    EXPECT_EQ(tree.outline().flag(text_mark), is_text) << what;
  }
}

}  // namespace
}  // namespace zelk::test
