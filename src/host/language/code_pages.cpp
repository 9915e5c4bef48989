/*
 * Converts characters between Unicode and the codes of a page, both ways. ASCII is answered at
 * once without a table. For the rest, `table_of` builds a page's PageTable when it is first asked
 * for and keeps it until the program ends. The characters come from a literal for the western
 * page, from the engine's own array for the engine page, and from iconv for the others.
 */
#include "host/language/code_pages.h"

#include <iconv.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <new>
#include <numeric>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

#include "host/language/engine_code_page.h"

namespace zelk {
namespace {

constexpr int ascii_count = 128;

// The characters of one page by code, and its codes by character. All pages agree on ASCII.
class PageTable {
 public:
  explicit PageTable(std::span<const char16_t> characters) : characters_(characters.begin(), characters.end()) {
    // ASCII is left out because the callers settle it first. The counter has 16 bits, so a page
    // must have fewer than 65536 characters.
    for (std::uint16_t code = ascii_count; code < characters.size(); ++code) {
      if (characters[code] != 0) codes_.emplace_back(characters[code], code);
    }
    // Pairs sort by character and then by code, so a character that stands at two codes is found
    // at the lower one.
    std::ranges::sort(codes_);
  }

  std::optional<char16_t> character(int code) const {
    if (code < 0 || code >= std::ssize(characters_) || characters_[code] == 0) return std::nullopt;
    return characters_[code];
  }

  std::optional<std::uint16_t> code(char16_t character) const {
    const auto entry = std::ranges::lower_bound(codes_, character, {}, &Entry::first);
    if (entry == codes_.end() || entry->first != character) return std::nullopt;
    return entry->second;
  }

 private:
  using Entry = std::pair<char16_t, std::uint16_t>;
  std::vector<char16_t> characters_;
  std::vector<Entry> codes_;
};

char16_t decode_byte(iconv_t converter, char byte) {
  std::array<char, 2> decoded{};
  char* input = &byte;
  char* output = decoded.data();
  std::size_t input_left = 1;
  std::size_t output_left = decoded.size();
  iconv(converter, &input, &input_left, &output, &output_left);
  // The space left tells success: a converted byte fills both places, as 0x20 and 0xAC for €,
  // giving 0x20AC. Otherwise 0 is returned, which PageTable takes for a gap.
  if (output_left != 0) return 0;
  return static_cast<unsigned char>(decoded[0]) << 8 | static_cast<unsigned char>(decoded[1]);
}

// A page that the system does not know is left with ASCII alone.
PageTable system_page(const char* name) {
  std::array<char16_t, 256> characters{};
  const iconv_t converter = iconv_open("UTF-16BE", name);
  const bool is_known = converter != reinterpret_cast<iconv_t>(-1);
  // Throwing leaves the static table in `loaded_once` unbuilt, so the next call tries again. A
  // page found unknown is kept that way.
  if (!is_known && errno == ENOMEM) throw std::bad_alloc();
  if (is_known) {
    for (int code = ascii_count; code < std::ssize(characters); ++code) {
      characters[code] = decode_byte(converter, static_cast<char>(code));
    }
    iconv_close(converter);
  }
  return PageTable(characters);
}

// Windows 1252 is part of every page, and the system takes a millisecond to load its converters.
PageTable western_page() {
  using namespace std::string_view_literals;
  // The sv suffix keeps the length of the literal; without it the text would end at the first \0,
  // the gap at code 0x81. The 32 characters replace codes 0x80 to 0x9F, while the others stand for
  // themselves as in Latin 1.
  constexpr auto between_ascii_and_latin_1 = u"€\0‚ƒ„…†‡ˆ‰Š‹Œ\0Ž\0\0‘’“”•–—˜™š›œ\0žŸ"sv;
  std::array<char16_t, 256> characters;
  std::iota(characters.begin(), characters.end(), u'\0');
  std::ranges::copy(between_ascii_and_latin_1, characters.begin() + ascii_count);
  return PageTable(characters);
}

// The page is a template parameter so that each has a static table of its own. In a plain function
// all pages would share the one loaded first, whatever the name.
template <CodePage>
const PageTable& loaded_once(const char* name) {
  static const PageTable table = system_page(name);
  return table;
}

const PageTable& table_of(CodePage page) {
  using enum CodePage;
  switch (page) {
    case western: {
      static const PageTable table = western_page();
      return table;
    }
    case greek:
      return loaded_once<greek>("CP1253");
    case central_european:
      return loaded_once<central_european>("CP1250");
    case turkish:
      return loaded_once<turkish>("CP1254");
    case baltic:
      return loaded_once<baltic>("CP1257");
    case cyrillic:
      return loaded_once<cyrillic>("CP1251");
    case engine:
      break;
  }
  static const PageTable table(engine_code_page);
  return table;
}

}  // namespace

std::optional<char16_t> ChrConvCP2Unicode(CodePage page, int code) {
  if (code >= 0 && code < ascii_count) return static_cast<char16_t>(code);
  return table_of(page).character(code);
}

std::optional<std::uint16_t> ChrConvUnicode2CP(char16_t character, CodePage page) {
  if (character < ascii_count) return character;
  return table_of(page).code(character);
}

}  // namespace zelk
