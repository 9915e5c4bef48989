// Most letters are placed by the host's size attributes; a table places the signs and the exceptions.

#include "engine/model/characters/subline_classes.h"

#include <array>
#include <string_view>

#include "host/language/character_extents.h"
#include "host/language/code_pages.h"
#include "host/language/engine_code_page.h"

namespace zelk {
namespace {

using enum SublineBit;

constexpr SublineClass small_top{top_on_x_line};
constexpr SublineClass tall_top{top_on_top_line};
// The top may lie anywhere from the top line down to midway to the x-line, for shapes whose height
// varies between faces.
constexpr SublineClass nearly_tall_top{top_on_top_line, top_mid_ascender};
constexpr SublineClass any_upper_top{top_on_top_line, top_on_x_line};
constexpr SublineClass operator_top{top_mid_ascender, top_on_x_line, top_mid_x_band};
constexpr SublineClass low_top{top_mid_x_band, top_on_baseline};

constexpr SublineClass standing{bottom_on_baseline};
constexpr SublineClass descending{bottom_on_descender};
constexpr SublineClass may_descend{bottom_on_baseline, bottom_on_descender};
constexpr SublineClass hooked{bottom_mid_descender, bottom_on_descender};
constexpr SublineClass floating{bottom_on_x_line, bottom_on_baseline};
// For marks that hang high: the bottom lies at the x-line or down to midway to the baseline.
constexpr SublineClass raised{bottom_on_x_line, bottom_mid_x_band};
constexpr SublineClass about_baseline{bottom_mid_x_band, bottom_on_baseline, bottom_mid_descender};

struct Placement {
  std::u16string_view characters;
  SublineClass sublines;
};

// The signs, and the letters that their size attribute does not describe well enough.
constexpr Placement placements[] = {
    {u"t", any_upper_top | standing},
    // Old-style figures are x-high. Taken for tall, they would pull the x-line down and turn "over" into "OVer".
    {u"012", any_upper_top | standing},
    {u"fJQßſﬀﬁﬂﬃﬄ", tall_top | may_descend},  // italic f descends
    {u"#[]\\{}", tall_top | descending},
    {u"()", tall_top | hooked},
    {u"|¦", any_upper_top | may_descend},
    {u"/$§¶†‡√⅛¼⅜½⅝¾⅞⅓⅔", nearly_tall_top | may_descend},
    {u"!?%‰℅№£¥€₺₽₴₹", nearly_tall_top | SublineClass{bottom_on_baseline, bottom_mid_descender}},
    {u"&", any_upper_top | standing},
    {u"@¢¡¿↑↓", any_upper_top | may_descend},
    {u"©®", any_upper_top | SublineClass{bottom_on_x_line, bottom_on_baseline, bottom_on_descender}},
    {u"'\"^‘’“”′″°ªº¹²³™", nearly_tall_top | raised},
    {u"`´ˋ¨˚ˇ¯˘", nearly_tall_top | raised | SublineClass{bottom_on_top_line}},
    {u"*", any_upper_top | floating},
    {u"-–—−", SublineClass{top_on_x_line, top_on_baseline} | floating},
    {u"=~¬≈·•▪", operator_top | floating},
    {u"_¸˛", SublineClass{top_on_baseline, top_on_descender} | may_descend},
    {u".…", low_top | standing},
    {u",‚„", low_top | may_descend},
    {u":", SublineClass{top_on_x_line, top_mid_x_band} | standing},
    {u";", SublineClass{top_on_x_line, top_mid_x_band} | may_descend},
    {u"<>", any_upper_top | about_baseline},
    {u"«»‹›×∞←→⇒", operator_top | about_baseline},
    {u"+±÷≤≥≠¤■□●○♦♠♥♣★☆◊►✓❑❖➢∎", any_upper_top | SublineClass{top_mid_x_band} | about_baseline},
    {u"µ", small_top | descending},
    {u"çşșąęįų", small_top | hooked},
    {u"ÇŞȘĄĘĮŲ", tall_top | hooked},
};

// An accent above outweighs an ascender, since the accent is then the highest ink and its height
// is less certain. A size with neither that descends gets `top_on_x_line` and
// `bottom_on_descender`, bits 6 and 0, or 0x41.
constexpr SublineClass sublines_of(SizeAttrib size) {
  const SublineClass top = size.accent_above ? nearly_tall_top : size.ascends ? tall_top : small_top;
  return top | (size.descends ? descending : standing);
}

using SublineTable = std::array<SublineClass, ravlin_latin_count>;

// Every character in `placements` needs a code in the engine's page, as the result is unwrapped
// untested, and one below `ravlin_latin_count`, as it indexes the table unchecked.
int engine_code_of(char16_t character) { return ChrConvUnicode2CP(character, CodePage::engine).value(); }

// The size attributes come first and `placements` overrides them. A code that neither describes
// keeps an empty class.
SublineTable usual_sublines() {
  SublineTable table{};
  for (int code = 0; code < ravlin_latin_count; ++code)
    if (const auto size = ChrUSizeAttrib(engine_code_page[code])) table[code] = sublines_of(*size);
  for (const auto& [characters, sublines] : placements)
    for (const char16_t character : characters) table[engine_code_of(character)] = sublines;
  // Copied after the placements, so that the ligature gets the final class of f, with the
  // descender that italics need. Copied earlier, it would get the one from the size attributes.
  table[number_of(Ravlin::ft)] = table['f'];
  for (const Ravlin ligature : {Ravlin::il, Ravlin::li, Ravlin::ll}) table[number_of(ligature)] = table['l'];
  return table;
}

}  // namespace

// The table is filled at the first call and then only read.
SublineClass _xsubl(Ravlin code) {
  static const SublineTable table = usual_sublines();
  return number_of(code) < ravlin_latin_count ? table[number_of(code)] : SublineClass{};
}

SublineClass _xsublambiginlang(Ravlin code, RavlinLanguage language, CharacterSet set) {
  // Without this test, a code outside the numeric set would borrow the lines of a look-alike
  // inside it, as o would from 0.
  if (set == CharacterSet::numeric && !_xcinlang(code, language, set)) return {};
  SublineClass lines;
  for (const Ravlin member : _xambiginlang(code, language, set)) lines |= _xsubl(member);
  // The midway bits go after the union, which leaves just the four lines themselves. The double
  // quote, placed at `nearly_tall_top` and `raised`, keeps `top_on_top_line` and
  // `bottom_on_x_line`, or 0x84. If no look-alike is in the language, the result is empty.
  return lines.without({bottom_mid_x_band, bottom_mid_descender, top_mid_x_band, top_mid_ascender});
}

}  // namespace zelk
