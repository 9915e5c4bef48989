/*
 * Works out from a character's base letter and accent between which rows its glyph may begin and
 * end. ChrUSizeAttrib looks the base up in short lists, and ChrUFindValidSublines turns the
 * resulting flags into rows. Bounds are only ever widened, so one SublineBounds can gather several
 * characters, and its starting values count as admitted.
 */
#include "host/language/character_extents.h"

#include <algorithm>
#include <string_view>

#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"

namespace zelk {
namespace {

constexpr std::u16string_view ascending_small_letters = u"bdfhkltßđðþłħŧſƒﬀﬁﬂﬃﬄβδζθλξбфђћ";
constexpr std::u16string_view descending_letters = u"gjpqyJQþƒŋĳβγζημξρςφχψдруфцщђјџДЦЩЏ";
constexpr std::u16string_view dotted_letters = u"ijĳіј";

struct RowRange {
  int low;
  int high;
};

}  // namespace

std::optional<SizeAttrib> ChrUSizeAttrib(char16_t character) {
  if (!ChrUIsUpper(character) && !ChrUIsLower(character) && !ChrUIsDigit(character)) return std::nullopt;
  const auto [base, accent] = U2I(character);
  return SizeAttrib{.ascends = !ChrUIsLower(base) || is_one_of(base, ascending_small_letters),
                    .descends = accent == AccentMark::cedilla || is_one_of(base, descending_letters),
                    .accent_above = is_above_letter(accent) || is_one_of(base, dotted_letters)};
}

void ChrUFindValidSublines(char16_t character, int top_line, int x_line, int baseline, int descender_line,
                           int tolerance, SublineBounds& bounds) {
  RowRange top{top_line, descender_line};
  RowRange bottom{top_line, descender_line};
  if (const auto size = ChrUSizeAttrib(character)) {
    const int body_top = size->ascends ? top_line : x_line;
    top = {body_top, body_top};
    // With the top line at 10, the x line at 20 and the baseline at 40, é may begin between 0 and
    // 15, and É between -10 and 10.
    if (size->accent_above) top = {body_top - (baseline - x_line), std::min(body_top, (top_line + x_line) / 2)};
    // Many tails (Q, Д, Ц) stop well short of the descender line.
    bottom = {baseline, size->descends ? descender_line : baseline};
    // Small letters such as g must reach at least halfway down: with the baseline at 40 and the
    // descender line at 50 they end between 45 and 50, but Q between 40 and 50.
    if (size->descends && !size->ascends) bottom.low = (baseline + descender_line) / 2;
  }
  bounds.top_low = std::min(bounds.top_low, top.low - tolerance);
  bounds.top_high = std::max(bounds.top_high, top.high + tolerance);
  bounds.bottom_low = std::min(bounds.bottom_low, bottom.low - tolerance);
  bounds.bottom_high = std::max(bounds.bottom_high, bottom.high + tolerance);
}

}  // namespace zelk
