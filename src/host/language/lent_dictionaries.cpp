#include "host/language/lent_dictionaries.h"

#include <algorithm>
#include <array>

namespace zelk {
namespace {

struct LentDictionary {
  ZPX_FSM_STATE root;
  ZpxCharCallback advance = nullptr;
  ZpxEndCallback at_end = nullptr;
};

std::array<LentDictionary, language_count> lent;

}  // namespace

void setup_zpx_pfsm(ZPX_FSM_STATE root, LANGUAGES language, ZpxCharCallback advance, ZpxEndCallback at_end) {
  lent.at(number_of(language)) = {root, advance, at_end};
}

void forget_zpx_pfsms() { lent = {}; }

bool is_lent_word(LANGUAGES language, std::u16string_view word) {
  LentDictionary walk = lent.at(number_of(language));
  return walk.advance && std::ranges::all_of(word, [&](char16_t ch) { return walk.advance(ch, walk.root); }) &&
         walk.at_end(walk.root);
}

}  // namespace zelk
