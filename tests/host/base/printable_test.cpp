#include "host/base/printable.h"

#include <gtest/gtest.h>

namespace zelk {
namespace {

TEST(Printable, KeepsTheLettersOfEveryLanguageAndEscapesWhatATerminalWouldObey) {
  using namespace std::string_view_literals;
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"Übersicht 2024 (final).png", "Übersicht 2024 (final).png"},
      {"смета.pdf 報告書.tif חשבון قائمة 👩‍🔧",
       "смета.pdf 報告書.tif חשבון قائمة 👩‍🔧"},
      {"نامه‌ها", "نامه‌ها"},  // with a joiner
      {"a\nb\tc\rd\0e"sv, "a\\nb\\x09c\\x0Dd\\x00e"},
      {"\x1B[31mred\x7F", "\\x1B[31mred\\x7F"},
      {"\u009B31m", "\\xC2\\x9B31m"},
      {"scan\u202Egnp.exe", "scan\\xE2\\x80\\xAEgnp.exe"},
      {"a\u2028b", "a\\xE2\\x80\\xA8b"},
      {"caf\xE9.png", "caf\\xE9.png"},
      {"\xC0\x8A \xED\xA0\x80 \xE2\x82", "\\xC0\\x8A \\xED\\xA0\\x80 \\xE2\\x82"},  // overlong, half a pair, cut short
      {"a\\nb", "a\\nb"},
  };
  for (const auto& [text, shown] : cases) EXPECT_EQ(printable(text), shown);
}

}  // namespace
}  // namespace zelk
