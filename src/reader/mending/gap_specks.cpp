#include "reader/mending/gap_specks.h"

#include <algorithm>
#include <cstddef>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "host/base/median.h"
#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"

namespace zelk::reader {
namespace {

bool may_be_speck(char16_t code) { return is_one_of(code, u".,:;'‘’`·-_"); }

// In squares of the letters' size: the "www.site.org" of a small note has smaller stops than the text above it.
double area_of(const LETTER& mark) {
  const double size = std::max<double>(mark.size, 1);
  return mark.width * mark.height / (size * size);
}

std::optional<double> usual_stop_area(std::span<const LETTER> letters) {
  constexpr std::size_t fewest = 8;
  std::vector<double> areas;
  for (std::size_t i = 1; i + 1 < letters.size(); ++i) {
    if (letters[i].code == u'.' && letters[i].leader == LeaderKind::none && ChrUIsAlpha(letters[i - 1].code) &&
        letters[i + 1].is_space())
      areas.push_back(area_of(letters[i]));
  }
  if (areas.size() < fewest) return std::nullopt;
  return median_of(std::move(areas));
}

}  // namespace

void part_words_at_specks(CLetterCont& container) {
  // Of the area of a full stop. True signs begin at 0.65, and a hyphen is wide besides.
  constexpr double max_area = 0.35;
  constexpr double min_gap = 0.65;  // in cap heights; proportional type has less round its signs
  const std::span<LETTER> letters = container.GetText();
  const std::optional<double> stop_area = usual_stop_area(letters);
  if (!stop_area) return;
  for (std::size_t i = 1; i + 1 < letters.size(); ++i) {
    LETTER& before = letters[i - 1];
    LETTER& mark = letters[i];
    const LETTER& after = letters[i + 1];
    if (!may_be_speck(mark.code) || !ChrUIsAlpha(before.code) || !ChrUIsAlpha(after.code) || before.ends_line() ||
        mark.ends_line())
      continue;
    if (after.left - before.right() < min_gap * mark.size || area_of(mark) > max_area * *stop_area) continue;
    before.ends.set(LetterEnd::word);
    mark.code = u' ';
    mark.alternative_count = 0;
  }
}

}  // namespace zelk::reader
