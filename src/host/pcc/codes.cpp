#include "host/pcc/codes.h"

namespace zelk::pcc {

namespace {

struct Ligature {
  char16_t code;
  std::u16string_view letters;
};

constexpr Ligature ligatures[] = {{u'ﬀ', u"ff"}, {u'ﬁ', u"fi"}, {u'ﬂ', u"fl"}, {u'ﬃ', u"ffi"}, {u'ﬄ', u"ffl"}};

}  // namespace

char16_t code_of(std::u16string_view text) {
  if (text.size() == 1) return text[0];
  for (const Ligature& ligature : ligatures) {
    if (ligature.letters == text) return ligature.code;
  }
  return no_code;
}

std::u16string text_of(char16_t code) {
  if (is_reject(code)) return {};
  for (const Ligature& ligature : ligatures) {
    if (ligature.code == code) return std::u16string(ligature.letters);
  }
  return {code};
}

}  // namespace zelk::pcc
