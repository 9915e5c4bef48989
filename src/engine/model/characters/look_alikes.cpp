// Which characters share a shape, and the rings that link those that only position or an accent tells apart.

#include <algorithm>
#include <array>
#include <map>
#include <string_view>

#include "engine/model/characters/character_tables.h"
#include "host/language/code_pages.h"

namespace zelk {
namespace {

// The first character of each group represents it. These are the classes of the shape classifier.
constexpr std::u16string_view same_shapes[] = {u"oO0°", u"lI1", u"cC", u"jJ", u"mM", u"pP",    u"sS",     u"uU",
                                               u"vV",   u"wW",  u"xX", u"yY", u"zZ", u"-_–—−", u",'‘’‚′", u"\"“”„″",
                                               u"<‹",   u">›",  u"i¡", u"çÇ", u"şŞ", u"øØ",    u"`ˋ",     u"•●"};

// The order within a ring is the order in which `_xambig` steps through it: from 0 to O, to o, and
// back to 0.
constexpr std::u16string_view plain_rings[] = {u"0Oo", u"1Il", u"Cc", u"Jj", u"Pp", u"Ss", u"Uu", u"Vv", u"Ww",
                                               u"Xx",  u"Yy",  u"Zz", u"-_", u",'", u"çÇ", u"şŞ", u"øØ"};

// The result is unwrapped without a test, so the tables above may hold only characters that have a
// code in the engine's page.
Ravlin code_of(char16_t character) { return Ravlin{ChrConvUnicode2CP(character, CodePage::engine).value()}; }

// The forms of each base letter that carry a mark above. The plain i is one of them, for its dot.
std::map<Ravlin, std::vector<Ravlin>> accent_families() {
  // The plain i goes in before the scan, so it stands at the front of its family and becomes the
  // representative of its accented forms.
  std::map<Ravlin, std::vector<Ravlin>> families{{ravlin('i'), {ravlin('i')}}};
  for (std::uint16_t number = 0; number < ravlin_latin_count; ++number) {
    const auto [base, accent] = _xaccent(Ravlin{number});
    if (x_ishighaccent(accent, RavlinLanguage::english)) families[base].push_back(Ravlin{number});
  }
  return families;
}

class LookAlikes {
 public:
  // Later steps overwrite earlier ones. Each code with ink first represents itself and each Latin
  // code gets a ring of its own, so no Latin ring is empty; then come the shared shapes and the
  // rings. The accent families are last because they read the representatives of their base
  // letters.
  LookAlikes() {
    for (std::uint16_t number = 0; number < ravlin_count; ++number) {
      const Ravlin code{number};
      const bool has_ink = _Xtype(code).has_any(alphanumeric_types | CharType::punctuation);
      representatives_[number] = has_ink ? code : Ravlin::none;
      if (number < ravlin_latin_count) rings_[number] = {code};
    }
    for (const std::u16string_view group : same_shapes)
      for (const char16_t member : group) representatives_[number_of(code_of(member))] = code_of(group.front());
    for (const std::u16string_view characters : plain_rings) {
      std::vector<Ravlin> ring(characters.size());
      std::ranges::transform(characters, ring.begin(), code_of);
      link(ring);
    }
    add_accent_families();
  }

  Ravlin representative(Ravlin code) const {
    return number_of(code) < ravlin_count ? representatives_[number_of(code)] : Ravlin::none;
  }

  // The ring begins with the code itself. From `ravlin_latin_count` on there is none, and the span
  // is empty.
  std::span<const Ravlin> ring_from(Ravlin code) const {
    if (number_of(code) >= ravlin_latin_count) return {};
    return rings_[number_of(code)];
  }

 private:
  // Stores one rotation for each member, so that everyone's ring starts with itself: "0Oo" is kept
  // as 0Oo for 0, Oo0 for O and o0O for o. The parameter is a copy because the loop turns it.
  void link(std::vector<Ravlin> ring) {
    for (std::size_t turn = 0; turn < ring.size(); ++turn) {
      rings_[number_of(ring.front())] = ring;
      std::ranges::rotate(ring, ring.begin() + 1);
    }
  }

  // Where a capital has the shape of its small letter, so have their accented forms.
  void add_accent_families() {
    const auto families = accent_families();
    for (const auto& [base, family] : families) {
      link(family);
      const auto small_family = families.find(_xlower(base));
      // O is represented by o, its small letter, so accented O forms take the front of the o
      // family. A is not represented by a, so its forms take the front of their own family.
      const bool shares_shape = representative(base) == _xlower(base) && small_family != families.end();
      const Ravlin shape = shares_shape ? small_family->second.front() : family.front();
      for (const Ravlin member : family) representatives_[number_of(member)] = shape;
    }
  }

  std::array<Ravlin, ravlin_count> representatives_{};
  std::array<std::vector<Ravlin>, ravlin_latin_count> rings_;
};

// Built at the first call, so it is complete even for a caller that runs during static
// initialization. The constructor must not reach `_xchrep` or `x_ambiglist`, as entering this
// initialization again is undefined.
const LookAlikes& look_alikes() {
  static const LookAlikes tables;
  return tables;
}

}  // namespace

Ravlin _xchrep(Ravlin code) { return look_alikes().representative(code); }

std::span<const Ravlin> x_ambiglist(Ravlin code) { return look_alikes().ring_from(code); }

Ravlin _xambig(Ravlin code) {
  const std::span<const Ravlin> ring = x_ambiglist(code);
  return ring.size() > 1 ? ring[1] : code;
}

// Keeps the ring's order, so the code itself comes first if the language has it. The result is
// empty when no member belongs to the language and set.
std::vector<Ravlin> _xambiginlang(Ravlin code, RavlinLanguage language, CharacterSet set) {
  std::vector<Ravlin> members;
  for (const Ravlin member : x_ambiglist(code))
    if (_xcinlang(member, language, set)) members.push_back(member);
  return members;
}

}  // namespace zelk
