#include "reader/mending/powers.h"

#include <span>
#include <string_view>

#include "host/language/character_classes.h"

namespace zelk::reader {
namespace {

// A small figure that hangs from the cap line.
bool is_raised(const LETTER& mark, const LETTER& base) {
  // In cap heights of the letter before. Raised figures are 0.55 to 0.7 high and end 0.3 or more above the baseline.
  constexpr double max_height = 0.8;
  // Of the figure before. A crooked "38" has two of one height, and a 2 that has lost its foot is 0.8 as high.
  constexpr double max_height_to_base = 0.75;
  constexpr double min_rise = 0.25;
  return ChrUIsDigit(mark.code) && mark.height <= max_height * base.size &&
         mark.height <= max_height_to_base * base.height && base.baseline - mark.bottom() >= min_rise * base.size;
}

char16_t raised(char16_t code) {
  constexpr std::u16string_view figures = u"⁰¹²³⁴⁵⁶⁷⁸⁹";
  return figures[code - u'0'];
}

// As the 0 of "1.5 × 10³". Small figures behind other numbers are mostly marks of footnotes or cents, and the 1 of a
// footnote "14" may stand a little lower than its 4.
bool ends_ten(std::span<const LETTER> letters, std::size_t last) {
  constexpr double max_rise = 0.15;  // in cap heights
  const LETTER& zero = letters[last];
  return zero.code == u'0' && zero.size > 0 && !zero.ends_line() &&
         zero.baseline - zero.bottom() <= max_rise * zero.size && last > 0 && letters[last - 1].code == u'1' &&
         (last == 1 || !ChrUIsDigit(letters[last - 2].code));
}

}  // namespace

void raise_powers(CLetterCont& container) {
  constexpr std::size_t longest_power = 2;
  const std::span<LETTER> letters = container.GetText();
  for (std::size_t base = 0; base + 1 < letters.size(); ++base) {
    if (!ends_ten(letters, base)) continue;
    std::size_t end = base + 1;
    while (end < letters.size() && is_raised(letters[end], letters[base])) ++end;
    const std::size_t count = end - base - 1;
    const bool is_part = end < letters.size() && (ChrUIsDigit(letters[end].code) || letters[end].code == u'/');
    // That of "10°", read as "100", is a ring.
    if (count == 0 || count > longest_power || is_part || letters[base + 1].code == u'0') continue;
    for (LETTER& mark : letters.subspan(base + 1, count)) container.read_as(raised(mark.code), mark);
  }
}

}  // namespace zelk::reader
