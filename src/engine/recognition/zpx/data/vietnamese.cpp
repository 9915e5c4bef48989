/*
 * Brings the Vietnamese letters into the Western script from one constant table, in two steps. The
 * accent rows are added while the script is read, and the character records later, before the
 * Vietnamese tables are derived from the script. Both steps take family and accent class from the
 * same table, so a letter's record and its place in a row agree.
 */
#include "engine/recognition/zpx/data/vietnamese.h"

namespace zelk {
namespace {

using namespace vietnamese_family;
using enum zpx_accent::Class;

// These serve as families of their own, for which no accent row is added below.
constexpr int u_dot_below = 27;
constexpr int a_dot_below = 29;

// A family is the code of the letter that carries the accent, so 142 is family 234 with an acute.
// Codes 21, 135 and 155 name themselves with class `none`: they are the plain members of their
// families.
constexpr VietnameseLetter letters[] = {
    {6, u'ừ', "u_horn_grave", 2, 0x21, u_horn, grave},
    {19, u'ả', "a_hook", 2, 0x21, 'a', hook},
    {20, u'ứ', "u_horn_acute", 2, 0x21, u_horn, acute},
    {21, u'ư', "u_horn", 1, 0x24, u_horn, none},
    {22, u'ộ', "o_circum_dotb", 3, 0x61, 'o', circumflex},
    {23, u'ặ', "a_breve_dotb", 3, 0x61, a_dot_below, breve},
    {24, u'ậ', "a_circum_dotb", 3, 0x61, a_dot_below, circumflex},
    {25, u'ớ', "o_horn_acute", 2, 0x21, o_horn, acute},
    {26, u'ệ', "e_circum_dotb", 3, 0x61, 'e', circumflex},
    {27, u'ụ', "u_dotb", 2, 0x64, u_dot_below, none},
    {28, u'ử', "u_horn_hook", 2, 0x21, u_horn, hook},
    {29, u'ạ', "a_dotb", 2, 0x24, a_dot_below, none},
    {30, u'ợ', "o_horn_dotb", 2, 0x64, 'o', none},
    {133, u'ủ', "u_hook", 2, 0x21, 'u', hook},
    {134, u'ữ', "u_horn_tilde", 2, 0x21, u_horn, tilde},
    {135, u'ơ', "o_horn", 1, 0x24, o_horn, none},
    {136, u'ờ', "o_horn_grave", 2, 0x21, o_horn, grave},
    {137, u'ỏ', "o_hook", 2, 0x21, 'o', hook},
    {139, u'ở', "o_horn_hook", 2, 0x21, o_horn, hook},
    {141, u'ề', "e_circum_grave", 3, 0x22, e_circumflex, grave},
    {142, u'ế', "e_circum_acute", 3, 0x22, e_circumflex, acute},
    {143, u'ể', "e_circum_hook", 3, 0x22, e_circumflex, hook},
    {127, u'ố', "o_circum_acute", 3, 0x22, o_circumflex, acute},
    {129, u'ồ', "o_circum_grave", 3, 0x22, o_circumflex, grave},
    {131, u'ổ', "o_circum_hook", 3, 0x22, o_circumflex, hook},
    {150, u'ấ', "a_circum_acute", 3, 0x22, a_circumflex, acute},
    {152, u'ầ', "a_circum_grave", 3, 0x22, a_circumflex, grave},
    {155, u'ă', "a_breve", 2, 0x21, a_breve, none},
    {157, u'ắ', "a_breve_acute", 3, 0x22, a_breve, acute},
    {158, u'ằ', "a_breve_grave", 3, 0x22, a_breve, grave},
    {160, u'ẳ', "a_breve_hook", 3, 0x22, a_breve, hook},
    {240, u'đ', "d_cross", 1, 0x21, 'd', none},
};

}  // namespace

std::span<const VietnameseLetter> vietnamese_letters() { return letters; }

void add_vietnamese_letters(ZPX_SHAPE_TABLES& script) {
  for (const VietnameseLetter& letter : letters) {
    if (script.records[letter.code]) continue;
    script.records[letter.code] = {.code = letter.code,
                                   .unicode = letter.unicode,
                                   .accent_family = letter.family,
                                   .accent_class = letter.accent_class,
                                   .name = letter.name,
                                   .caller_marks = letter.caller_marks,
                                   .classes = {ZpxClass::recognisable, ZpxClass::small_letter},
                                   .weight = letter.weight};
    // `defined` is not set here. While it is clear, `must_be_listed()` does not ask for the letter
    // in the alphabet, and `derived()` closes the set in its own copy.
    script.recognisable.set(letter.code);
  }
}

void add_vietnamese_accent_rows(std::vector<ZpxAccentRow>& rows) {
  for (const std::uint8_t key : {u_horn, o_horn, e_circumflex, o_circumflex, a_circumflex, a_breve}) {
    ZpxAccentRow& row = rows.emplace_back(ZpxAccentRow{key});
    for (const VietnameseLetter& letter : letters) {
      // The row with key 234 gets 142 for acute, 141 for grave and 143 for hook; slots without a
      // letter stay 0.
      if (letter.family == key && letter.accent_class != none) row[letter.accent_class] = letter.code;
    }
  }
  for (ZpxAccentRow& row : rows) {
    for (const VietnameseLetter& letter : letters) {
      // This reaches the script's own rows too, giving 'a' 19, 'o' 137 and 'u' 133. Only the hook
      // is filled in: 22 also claims the circumflex of 'o' and would displace a letter that the
      // script has there.
      if (letter.family == row[0] && letter.accent_class == hook) row[hook] = letter.code;
    }
  }
}

}  // namespace zelk
