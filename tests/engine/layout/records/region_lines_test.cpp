/*
 * Checks when the text read in a region counts as a label, depending on how many letters were read
 * with confidence and on which letters they are.
 */
#include "engine/layout/records/region_lines.h"

#include <gtest/gtest.h>

#include "tests/support/clump_line.h"

namespace zelk::test {
namespace {

TEST(RegionLines, ALabelNeedsSomeLettersThatAreSurelyRead) {
  const struct {
    std::u16string_view text;
    int sure_letters;
    bool is_label;
  } cases[] = {{u"Haven2", 6, true}, {u"Haven2", 3, true}, {u"Haven2", 1, false}, {u"ooOo0o", 6, false}};
  for (const auto& [text, sure_letters, is_label] : cases) {
    ClumpLine line(Art{"#  # #  # #  # #  # #  # #  #",  //
                       "#  # #  # #  # #  # #  # #  #",  //
                       "#### #### #### #### #### ####"},
                   4);
    line.read_as(text);
    // Raising the distance makes the remaining letters doubtful. Three sure letters of six
    // suffice, one does not, and round signs alone fail however sure they are.
    for (int i = sure_letters; i < 6; ++i) line.group(i).choices.front()->distance = 9;
    EXPECT_EQ(reads_as_label(line.region()), is_label) << sure_letters;
  }
}

}  // namespace
}  // namespace zelk::test
