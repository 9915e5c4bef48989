#include "engine/recognition/langpack/words/per_mille_sign.h"

#include <string>
#include <string_view>

#include "engine/recognition/langpack/words/preference.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

// Whether the text is `meant` but for a sign that was cut before its last ring.
bool is_cut(std::u16string_view text, std::u16string_view meant) {
  const std::size_t sign = meant.find(u'‰');
  return sign != meant.npos && text.size() == meant.size() + 1 && text.substr(0, sign) == meant.substr(0, sign) &&
         text[sign] == u'%' && is_one_of(text[sign + 1], u"oO0оΟο") && text.substr(sign + 2) == meant.substr(sign + 1);
}

}  // namespace

void settle_per_mille_sign(const WordPoset& slots) {
  for (WORD_CH* meant : slots) {
    for (WORD_CH* reading : slots) {
      if (meant && reading && is_cut(reading->string(), meant->string())) prefer_to_misreading(*meant, *reading);
    }
  }
}

}  // namespace zelk
