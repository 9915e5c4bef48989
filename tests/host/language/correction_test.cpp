#include "host/language/correction.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "host/services/settings.h"

namespace zelk {
namespace {

struct Line {
  std::u16string text;
};

// Each is as high as its letters are many.
std::vector<PrintedWord> words_of(const Line& line) {
  std::vector<PrintedWord> words(1);
  for (const char16_t letter : line.text) {
    if (letter == u' ') {
      words.emplace_back();
    } else {
      words.back().text += letter;
      words.back().box |= I2BOX(0, 0, 1, static_cast<int>(words.back().text.size()));
    }
  }
  return words;
}

const Correction<Line> correction{"test_correction", [](Line& line) {
                                    std::ranges::replace(line.text, u'l', u'1');
                                    std::erase(line.text, u'_');
                                    if (const auto at = line.text.find(u"9 50"); at != line.text.npos)
                                      line.text[at + 1] = u'.';
                                  }};

std::string log_of(Line& line) {
  testing::internal::CaptureStderr();
  correction.run(line);
  return testing::internal::GetCapturedStderr();
}

TEST(Correction, LogsTheWordsThatItChanges) {
  ASSERT_EQ(set_value("Kernel.LogLevel", "4"), SetResult::done);
  Line line{u"the l6 the _ the 9 50 end_"};
  EXPECT_EQ(log_of(line),
            "test_correction: \"l6\" -> \"16\" at 0,0,1,2\n"
            "test_correction: \"_\" -> \"\" at 0,0,1,1\n"
            "test_correction: \"9 50 end_\" -> \"9.50 end\" at 0,0,1,4\n");
  EXPECT_EQ(log_of(line), "");
  ASSERT_EQ(set_value("Kernel.LogLevel", "0"), SetResult::done);
  line = {u"l6"};
  EXPECT_EQ(log_of(line), "");
  EXPECT_EQ(line.text, u"16");
}

TEST(Correction, IsSwitchedOffByItsName) {
  Line line{u"l6"};
  ASSERT_EQ(set_value("test_correction", "0"), SetResult::done);
  correction.run(line);
  EXPECT_EQ(line.text, u"l6");
  ASSERT_EQ(set_value("test_correction", "1"), SetResult::done);
  correction.run(line);
  EXPECT_EQ(line.text, u"16");
}

}  // namespace
}  // namespace zelk
