// Headings that stand level on both pages were read across the fold.
#include "host/page/facing_pages.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <iterator>
#include <vector>

#include "host/language/character_classes.h"
#include "host/page/page.h"

namespace zelk {
namespace {

constexpr double min_shape = 1.2;          // width over height of two pages
constexpr double min_white = 0.04;         // at the fold, of the width
constexpr double folio_depth = 0.12;       // at the head and the foot, of the height
constexpr double widest_asymmetry = 0.06;  // of the width
constexpr std::size_t max_folio_digits = 4;

struct PageNumber {
  int value = 0;
  tagRECT box;
};

// The numbers that stand by themselves in the outermost lines.
std::vector<PageNumber> page_numbers(const CPage& page, const tagRECT& ink) {
  const std::span<const LETTER> letters = page.GetText();
  std::vector<PageNumber> numbers;
  for (auto first = letters.begin(); first != letters.end();) {
    const auto end = std::find_if(first, letters.end(), [](const LETTER& letter) { return letter.is_space(); });
    const std::span word(first, end);
    first = end == letters.end() ? end : end + 1;
    if (word.empty() || word.size() > max_folio_digits || !std::ranges::all_of(word, ChrUIsDigit, &LETTER::code))
      continue;
    PageNumber number;
    for (const LETTER& letter : word) {
      number.value = 10 * number.value + (letter.code - u'0');
      number.box |= letter.rect();
    }
    const int depth = static_cast<int>(folio_depth * ink.height());
    if (number.box.top < ink.top + depth || number.box.bottom > ink.bottom - depth) numbers.push_back(number);
  }
  return numbers;
}

bool are_facing(const PageNumber& left, const PageNumber& right, int width) {
  return left.value % 2 == 0 && right.value == left.value + 1 && left.box.right < right.box.left &&
         2 * left.box.v_overlap(right.box) > left.box.height() &&
         std::abs(left.box.centre_x() + right.box.centre_x() - width) <= widest_asymmetry * width;
}

}  // namespace

std::optional<int> find_fold(const CPage& page) {
  const CImage* image = page.GetImage(IMAGEINDEX::bilevel);
  if (!image || image->bounds().width() < min_shape * image->bounds().height()) return {};
  const int width = image->bounds().width();
  tagRECT left;
  tagRECT right;
  for (const LETTER& letter : page.GetText()) {
    if (!letter.is_space()) (2 * letter.rect().centre_x() < width ? left : right) |= letter.rect();
  }
  if (left.is_empty() || right.is_empty() || right.left - left.right < min_white * width) return {};
  const std::vector<PageNumber> numbers = page_numbers(page, left | right);
  const auto has_facing = [&](const PageNumber& number) {
    return std::ranges::any_of(numbers, [&](const PageNumber& other) { return are_facing(number, other, width); });
  };
  const int fold = (left.right + right.left) / 2;
  const auto is_crossed = [&](const CZone& zone) {
    return zone.type == ZONETYPE::table && zone.bounds().left < fold && zone.bounds().right > fold;
  };
  if (page.UserZoneCount() > 0 || std::ranges::any_of(page.ocr_zones(), is_crossed)) return {};
  return std::ranges::any_of(numbers, has_facing) ? std::optional(fold) : std::nullopt;
}

void part_facing_pages(CPage& page, int fold) {
  std::array<CLetterCont, 2> sides;
  std::size_t side = 0;
  const std::span<const LETTER> letters = page.GetText();
  for (std::size_t i = 0; i < letters.size(); ++i) {
    const LETTER& letter = letters[i];
    const bool is_gap = letter.is_space() && !letter.ends_line();
    if (!letter.is_space() || is_gap) {
      // The gap at the fold goes with the word after it, and vanishes there.
      const std::size_t place = letter.is_space() && i + 1 < letters.size() ? i + 1 : i;
      const std::size_t next = letters[place].rect().centre_x() < fold ? 0 : 1;
      const bool is_at_fold = is_gap && next != side;
      side = next;
      if (is_at_fold) continue;
    }
    sides[side].AddLetter(letter);
    if (!letter.ends_line()) continue;
    for (CLetterCont& text : sides) text.AddLineEnd();
  }

  const std::vector<CZone> zones(page.ocr_zones().begin(), page.ocr_zones().end());
  page.FreeOCRZoneBuffer();
  std::vector<LETTER> parted;
  for (side = 0; side < sides.size(); ++side) {
    for (std::size_t index = 0; index < zones.size(); ++index) {
      CZone zone = zones[index];
      const auto is_in_zone = [&](const LETTER& letter) { return letter.zone == index; };
      const std::size_t home = zone.bounds().centre_x() < fold ? 0 : 1;
      std::vector<LETTER> text;
      std::ranges::copy_if(sides[side].GetText(), std::back_inserter(text), is_in_zone);
      if (text.empty() && (home != side || std::ranges::any_of(letters, is_in_zone))) continue;
      std::vector<tagRECT> rects;
      for (const tagRECT& rect : zone.rects()) {
        const tagRECT half = side == 0 ? tagRECT{rect.left, rect.top, std::min(rect.right, fold), rect.bottom}
                                       : tagRECT{std::max(rect.left, fold), rect.top, rect.right, rect.bottom};
        if (half.left < half.right) rects.push_back(half);
      }
      if (!text.empty() && !rects.empty()) zone.SetRects(rects);
      for (LETTER& letter : text) letter.zone = static_cast<std::uint16_t>(page.OCRZoneCount());
      parted.insert(parted.end(), text.begin(), text.end());
      page.InsertOCRZone(-1, std::move(zone));
    }
  }
  page.GetLetters().Attach(std::move(parted));
}

}  // namespace zelk
