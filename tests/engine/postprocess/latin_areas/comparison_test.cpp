#include "engine/postprocess/latin_areas/comparison.h"

#include <gmock/gmock.h>

#include <string>
#include <vector>

namespace zelk::latin_areas {
namespace {

constexpr int line_baseline = 140;

// Characters that share a stretch of the line equally, and stand on its baseline unless raised.
struct Piece {
  std::u16string_view text;
  int left = 0;
  int width = 0;
  int height = 40;
  int raised = 0;
};

std::vector<LETTER> line_of(const std::vector<Piece>& pieces) {
  std::vector<LETTER> line;
  for (const Piece& piece : pieces) {
    const int each = piece.width / static_cast<int>(piece.text.size()), bottom = line_baseline - piece.raised;
    for (int left = piece.left; const char16_t code : piece.text) {
      LETTER& letter = line.emplace_back();
      letter.code = code;
      letter.baseline = line_baseline;
      letter.set_rect({left, bottom - piece.height, left + each, bottom});
      left += each;
    }
  }
  line.back().ends.set(LetterEnd::line);
  return line;
}

std::u16string marked(const std::vector<LETTER>& letters, const std::vector<bool>& marks) {
  std::u16string text;
  for (std::size_t i = 0; i < letters.size(); ++i)
    if (marks[i]) text += letters[i].code;
  return text;
}

struct Case {
  const char* name;
  std::vector<Piece> asian;
  std::vector<Piece> latin;
  std::u16string_view replaced;
  std::u16string_view read_again;
  tagRECT ink{};
};

TEST(LatinAreaComparison, TellsLatinTextFromLookAlikes) {
  const Piece word{u"ab", 400, 40, 24};
  const Case cases[] = {
      {"letters that both read alike, with their space", {{u"a b", 100, 60}}, {{u"a b", 100, 60}}, u"a b", u"a b"},
      {"ink that the Asian reader passed over", {{u"日", 100, 40}}, {{u"B", 100, 40}, {u"x", 200, 20}}, u"", u"x"},
      {"a square among ideographs", {{u"本日", 100, 80}, word}, {{u"B", 140, 40}, word}, u"ab", u"ab"},
      {"a narrow one", {{u"本", 100, 40}, {u"日", 140, 26}, word}, {{u"B", 140, 26}, word}, u"日ab", u"Bab"},
      {"a full stop", {{u"本", 100, 40}, {u"。", 140, 12, 12}, word}, {{u"o", 140, 12, 12}, word}, u"ab", u"ab"},
      {"a ring of x-height",
       {{u"本", 100, 40}, {u"。", 140, 22, 24}, word},
       {{u"o", 140, 22, 24}, word},
       u"。ab",
       u"oab"},
      {"a box in a box", {{u"ab回ab", 100, 200}}, {{u"[I]", 180, 39}}, u"", u""},
      {"inside a Latin word", {{u"ab", 100, 40}, {u"血", 140, 40}, {u"ab", 180, 40}}, {{u"un", 140, 40}}, u"血", u"un"},
      {"the radicals of an ideograph", {{u"本本外本本", 60, 200}, word}, {{u"9l", 142, 36, 36}}, u"", u""},
      {"a long number", {{u"本", 60, 40}, {u"加皿", 100, 100}}, {{u"1,234", 100, 100}}, u"加皿", u"1,234"},
      {"a date", {{u"19", 100, 40}, {u"年", 140, 40}}, {{u"1940", 100, 80}}, u"19", u"19"},
      {"two zeros",
       {{u"5", 100, 20}, {u"，", 130, 8, 10}, {u"加", 140, 40}},
       {{u"x", 100, 20}, {u",", 130, 8, 10}, {u"00", 140, 40}},
       u"5，加",
       u"x,00"},
      {"digits that touch", {{u"皿加", 100, 90, 30}}, {{u"200", 100, 90, 30}}, u"皿加", u"200", {100, 110, 190, 140}},
      {"the upright of an ideograph",
       {{u"中", 100, 44}, {u"本", 150, 60}},
       {{u"1", 118, 8}, {u"234", 150, 50}},
       u"",
       u"",
       {100, 100, 144, 140}},
  };
  for (const Case& test : cases) {
    CImage image({600, 300}, {300, 300}, 1);
    image.nsW32_SetRect(&test.ink);
    const std::vector<LETTER> asian = line_of(test.asian), latin = line_of(test.latin);
    const LatinAreas areas = compare_latin_asian_letters(image, latin, asian);
    EXPECT_EQ(marked(asian, areas.asian), test.replaced) << test.name;
    EXPECT_EQ(marked(latin, areas.latin), test.read_again) << test.name;
  }
}

TEST(LatinAreaComparison, TwoLinesOfSmallPrintAreNoIdeograph) {
  std::vector<LETTER> latin = line_of({{u"as", 100, 40, 18, 22}});
  for (LETTER& letter : latin) letter.baseline = line_baseline - 22;
  for (const LETTER& letter : line_of({{u"no", 100, 40, 18}})) latin.push_back(letter);
  const LatinAreas areas =
      compare_latin_asian_letters(CImage({600, 300}, {300, 300}, 1), latin, line_of({{u"昌", 100, 40}}));
  EXPECT_THAT(areas.asian, ::testing::ElementsAre(true));
}

}  // namespace
}  // namespace zelk::latin_areas
