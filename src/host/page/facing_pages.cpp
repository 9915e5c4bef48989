// Headings that stand level on both pages were read across the fold.
#include "host/page/facing_pages.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstdlib>
#include <span>
#include <vector>

#include "host/language/character_classes.h"
#include "host/page/page.h"

namespace zelk {
namespace {

constexpr double min_shape = 1.2;          // width over height of two pages
constexpr double min_white = 0.04;         // at the fold, of the width
constexpr double folio_depth = 0.12;       // at the head and the foot, of the height
constexpr double widest_asymmetry = 0.06;  // of the width
constexpr double max_slack = 0.05;         // of the width, between a page number and where its page has it
// A pair of years heads the columns of many a wide table.
constexpr std::size_t max_folio_digits = 3;

using Sides = std::array<tagRECT, 2>;

struct LoneNumber {
  int value = 0;
  tagRECT box;
};

std::vector<LoneNumber> lone_numbers(const CPage& page) {
  const std::span<const LETTER> letters = page.GetText();
  std::vector<LoneNumber> numbers;
  for (auto first = letters.begin(); first != letters.end();) {
    const auto end = std::find_if(first, letters.end(), [](const LETTER& letter) { return letter.is_space(); });
    const std::span word(first, end);
    first = end == letters.end() ? end : end + 1;
    if (word.empty() || word.size() > max_folio_digits || !std::ranges::all_of(word, ChrUIsDigit, &LETTER::code))
      continue;
    LoneNumber& number = numbers.emplace_back();
    for (const LETTER& letter : word) {
      number.value = 10 * number.value + (letter.code - u'0');
      number.box |= letter.rect();
    }
  }
  return numbers;
}

bool are_level(const tagRECT& a, const tagRECT& b) { return 2 * a.v_overlap(b) > a.height(); }

bool are_facing(const LoneNumber& left, const LoneNumber& right, int width) {
  return left.value % 2 == 0 && right.value == left.value + 1 && left.box.right < right.box.left &&
         are_level(left.box, right.box) &&
         std::abs(left.box.centre_x() + right.box.centre_x() - width) <= widest_asymmetry * width;
}

// The hours of a timetable, the days of a calendar and the values along an axis come in pairs as well, but with more of
// them in the row. The rows of a list may be numbered.
bool is_in_series(const LoneNumber& left, std::span<const LoneNumber> numbers) {
  const auto is_level = [&](const LoneNumber& other) { return are_level(left.box, other.box); };
  return std::ranges::count_if(numbers, is_level) > 2 || std::ranges::any_of(numbers, [&](const LoneNumber& other) {
           return std::abs(other.value - left.value) == 1 && other.box.h_overlap(left.box) > 0;
         });
}

// Page numbers stand at the outer edges, perhaps beside a running head, or alone below the middle of each page.
bool stand_as_folios(const LoneNumber& left, const LoneNumber& right, const CPage& page, const Sides& ink) {
  const tagRECT both = ink[0] | ink[1];
  const int depth = static_cast<int>(folio_depth * both.height());
  const bool at_foot = left.box.bottom > both.bottom - depth;
  if (!at_foot && left.box.top >= both.top + depth) return false;
  Sides lines;
  for (const LETTER& letter : page.GetText()) {
    if (!letter.is_space() && are_level(left.box, letter.rect())) lines[letter.left >= ink[1].left] |= letter.rect();
  }
  const int slack = static_cast<int>(max_slack * both.width());
  if (left.box.left <= std::min(lines[0].left, both.left + slack) &&
      right.box.right >= std::max(lines[1].right, both.right - slack))
    return true;
  return at_foot && lines == Sides{left.box, right.box} && std::abs(left.box.centre_x() - ink[0].centre_x()) <= slack &&
         std::abs(right.box.centre_x() - ink[1].centre_x()) <= slack;
}

}  // namespace

std::optional<int> find_fold(const CPage& page) {
  const CImage* image = page.GetImage(IMAGEINDEX::bilevel);
  if (!image || image->bounds().width() < min_shape * image->bounds().height()) return {};
  const int width = image->bounds().width();
  Sides ink;
  for (const LETTER& letter : page.GetText()) {
    if (!letter.is_space()) ink[2 * letter.rect().centre_x() >= width] |= letter.rect();
  }
  if (ink[0].is_empty() || ink[1].is_empty() || ink[1].left - ink[0].right < min_white * width) return {};
  const int fold = (ink[0].right + ink[1].left) / 2;
  const auto is_crossed = [&](const CZone& zone) {
    return zone.type == ZONETYPE::table && zone.bounds().left < fold && zone.bounds().right > fold;
  };
  if (page.UserZoneCount() > 0 || std::ranges::any_of(page.ocr_zones(), is_crossed)) return {};
  const std::vector<LoneNumber> numbers = lone_numbers(page);
  for (const LoneNumber& left : numbers) {
    for (const LoneNumber& right : numbers) {
      if (are_facing(left, right, width) && !is_in_series(left, numbers) && stand_as_folios(left, right, page, ink))
        return fold;
    }
  }
  return {};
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
  std::vector<std::array<bool, 2>> has_text(zones.size());
  for (side = 0; side < sides.size(); ++side) {
    for (const LETTER& letter : sides[side].GetText()) {
      if (letter.zone < zones.size()) has_text[letter.zone][side] = true;
    }
  }
  page.FreeOCRZoneBuffer();
  std::vector<LETTER> parted;
  for (side = 0; side < sides.size(); ++side) {
    std::vector<std::uint16_t> places(zones.size());
    for (std::size_t index = 0; index < zones.size(); ++index) {
      CZone zone = zones[index];
      const bool is_home = (zone.bounds().centre_x() < fold ? 0 : 1) == side;
      if (!has_text[index][side] && (has_text[index][1 - side] || !is_home)) continue;
      std::vector<tagRECT> rects;
      for (const tagRECT& rect : zone.rects()) {
        const tagRECT half = side == 0 ? tagRECT{rect.left, rect.top, std::min(rect.right, fold), rect.bottom}
                                       : tagRECT{std::max(rect.left, fold), rect.top, rect.right, rect.bottom};
        if (half.left < half.right) rects.push_back(half);
      }
      if (has_text[index][side] && !rects.empty()) zone.SetRects(rects);
      places[index] = static_cast<std::uint16_t>(page.OCRZoneCount());
      page.InsertOCRZone(-1, std::move(zone));
    }
    for (LETTER letter : sides[side].GetText()) {
      if (letter.zone < places.size()) letter.zone = places[letter.zone];
      parted.push_back(letter);
    }
  }
  page.GetLetters().Attach(std::move(parted));
  SortLettersByCells(page);
}

}  // namespace zelk
