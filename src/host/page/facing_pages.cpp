// Headings that stand level on both pages come joined across the fold.
#include "host/page/facing_pages.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstdlib>
#include <span>
#include <utility>
#include <vector>

#include "host/language/character_classes.h"
#include "host/page/page.h"

namespace zelk {
namespace {

constexpr double min_shape = 1.2;          // width over height of two pages
constexpr double min_white = 0.04;         // at the fold, of the width
constexpr double farthest_fold = 0.08;     // from the middle, of the width
constexpr double folio_depth = 0.12;       // at the head and the foot, of the height
constexpr double widest_asymmetry = 0.06;  // of the width
constexpr double max_slack = 0.05;         // of the width, between a page number and where its page has it
// A pair of years heads the columns of many a wide table.
constexpr std::size_t max_folio_digits = 3;

using Sides = std::array<tagRECT, 2>;

struct Word {
  std::span<const LETTER> letters;
  tagRECT box;
  bool ends_line = false;
};

std::vector<Word> words_of(const CPage& page) {
  const std::span<const LETTER> letters = page.GetText();
  std::vector<Word> words;
  for (auto first = letters.begin(); first != letters.end();) {
    const auto end = std::ranges::find_if(first, letters.end(), &LETTER::is_space);
    if (first != end) {
      Word& word = words.emplace_back(std::span(first, end));
      for (const LETTER& letter : word.letters) word.box |= letter.rect();
    }
    if (end == letters.end()) break;
    if (end->ends_line() && !words.empty()) words.back().ends_line = true;
    first = end + 1;
  }
  return words;
}

// The widest strip near the middle that no word reaches into, from the head of the sheet to its foot. The shadow of the
// fold may leave a lone stroke there.
std::optional<tagRECT> white_at_fold(const std::vector<Word>& words, const tagRECT& sheet) {
  std::vector<tagRECT> boxes;
  for (const Word& word : words) {
    if (word.letters.size() > 1 || ChrUIsDigit(word.letters.front().code)) boxes.push_back(word.box);
  }
  std::ranges::sort(boxes, {}, &tagRECT::left);
  std::optional<tagRECT> widest;
  int right = boxes.empty() ? 0 : boxes.front().right;
  for (const tagRECT& box : boxes) {
    const tagRECT white{right, sheet.top, box.left, sheet.bottom};
    if (white.width() >= min_white * sheet.width() && (!widest || white.width() > widest->width()) &&
        std::abs(white.centre_x() - sheet.centre_x()) <= farthest_fold * sheet.width())
      widest = white;
    right = std::max<int>(right, box.right);
  }
  return widest;
}

struct LoneNumber {
  int value = 0;
  tagRECT box;
};

std::vector<LoneNumber> lone_numbers(const std::vector<Word>& words) {
  std::vector<LoneNumber> numbers;
  for (const Word& word : words) {
    if (word.letters.size() > max_folio_digits || !std::ranges::all_of(word.letters, ChrUIsDigit, &LETTER::code))
      continue;
    LoneNumber& number = numbers.emplace_back(0, word.box);
    for (const LETTER& letter : word.letters) number.value = 10 * number.value + (letter.code - u'0');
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
bool stand_as_folios(const LoneNumber& left, const LoneNumber& right, const std::vector<Word>& words,
                     const Sides& ink) {
  const tagRECT both = ink[0] | ink[1];
  const int depth = static_cast<int>(folio_depth * both.height());
  const bool at_foot = left.box.bottom > both.bottom - depth;
  if (!at_foot && left.box.top >= both.top + depth) return false;
  Sides lines;
  for (const Word& word : words) {
    if (are_level(left.box, word.box)) lines[word.box.left >= ink[1].left] |= word.box;
  }
  const int slack = static_cast<int>(max_slack * both.width());
  if (left.box.left <= std::min(lines[0].left, both.left + slack) &&
      right.box.right >= std::max(lines[1].right, both.right - slack))
    return true;
  return at_foot && lines == Sides{left.box, right.box} && std::abs(left.box.centre_x() - ink[0].centre_x()) <= slack &&
         std::abs(right.box.centre_x() - ink[1].centre_x()) <= slack;
}

// True if two page numbers follow each other.
bool have_facing_numbers(const std::vector<Word>& words, int fold, int width) {
  Sides ink;
  for (const Word& word : words) ink[word.box.centre_x() >= fold] |= word.box;
  const std::vector<LoneNumber> numbers = lone_numbers(words);
  return std::ranges::any_of(numbers, [&](const LoneNumber& left) {
    return std::ranges::any_of(numbers, [&](const LoneNumber& right) {
      return are_facing(left, right, width) && !is_in_series(left, numbers) && stand_as_folios(left, right, words, ink);
    });
  });
}

// What a line has on one side of the fold.
struct LinePart {
  tagRECT box;
  int size = 0;
  int widest_gap = 0;
  int letters = 0;
  bool goes_on = false;  // in mid-sentence, with a small letter

  // The cells of a table are short or stand apart.
  bool is_prose() const {
    constexpr int min_width = 15;  // in letter sizes, as the next
    constexpr int min_gutter = 2;
    return box.width() >= min_width * size && widest_gap < min_gutter * size;
  }
};

std::array<std::vector<LinePart>, 2> line_parts(const std::vector<Word>& words, int fold) {
  std::array<std::vector<LinePart>, 2> parts;
  std::array<bool, 2> is_new{true, true};
  for (const Word& word : words) {
    const int side = word.box.centre_x() >= fold;
    if (std::exchange(is_new[side], false)) parts[side].emplace_back().goes_on = ChrUIsLower(word.letters.front().code);
    LinePart& part = parts[side].back();
    if (part.letters > 0) part.widest_gap = std::max<int>(part.widest_gap, word.box.left - part.box.right);
    part.box |= word.box;
    part.size = std::max<int>(part.size, word.letters.front().size);
    part.letters += static_cast<int>(word.letters.size());
    if (word.ends_line) is_new.fill(true);
  }
  return parts;
}

// True if each side holds prose, or one of them a picture. Facing pages have two inner margins between them, and the
// two columns of one sheet less than an outer margin. A title that runs across the fold may have a gap there. A rule
// that does so parts the rows of a table, such as questions and their answers.
bool are_pages_of_book(const CPage& page, const std::vector<Word>& words, const tagRECT& white, int width) {
  constexpr double min_margins = 0.05;  // of the width
  constexpr double min_gap = 3.5;       // in letters, between two that stand level
  constexpr int min_lines = 5;
  constexpr double min_prose = 0.6;    // of the letters
  constexpr double min_run_on = 0.2;   // of the lines of prose; questions and their answers begin anew in each
  constexpr double min_picture = 0.3;  // of the page
  tagRECT ink;
  for (const Word& word : words) ink |= word.box;
  if (white.width() < min_margins * width || white.width() < std::min<int>(ink.left, width - ink.right)) return false;
  const auto crosses_fold = [&](const RLINE& rule) {
    return rule.horizontal() && rule.x1 < white.left && rule.x2 > white.right && rule.y1 > ink.top &&
           rule.y1 < ink.bottom;
  };
  if (std::ranges::any_of(page.lines(), crosses_fold)) return false;
  const int fold = white.centre_x();
  const std::array<std::vector<LinePart>, 2> sides = line_parts(words, fold);
  const auto is_prose = [](const std::vector<LinePart>& side) {
    int letters = 0;
    int in_prose = 0;
    int lines = 0;
    int run_on = 0;
    for (const LinePart& line : side) {
      letters += line.letters;
      if (!line.is_prose()) continue;
      in_prose += line.letters;
      ++lines;
      run_on += line.goes_on;
    }
    return lines >= min_lines && in_prose >= min_prose * letters && run_on >= min_run_on * lines;
  };
  const auto is_picture = [&](const tagRECT& side) {
    return std::ranges::any_of(page.ocr_zones(), [&](const CZone& zone) {
      return zone.type == ZONETYPE::graphic && side.contains(zone.bounds()) &&
             zone.bounds().area() >= min_picture * side.area();
    });
  };
  const bool is_left_prose = is_prose(sides[0]);
  const bool is_right_prose = is_prose(sides[1]);
  if ((!is_left_prose && !is_right_prose) || (!is_left_prose && !is_picture({0, white.top, fold, white.bottom})) ||
      (!is_right_prose && !is_picture({fold, white.top, width, white.bottom})))
    return false;
  return std::ranges::none_of(sides[0], [&](const LinePart& before) {
    return std::ranges::any_of(sides[1], [&](const LinePart& after) {
      return are_level(before.box, after.box) &&
             after.box.left - before.box.right < min_gap * std::min(before.size, after.size);
    });
  });
}

}  // namespace

std::optional<int> find_fold(const CPage& page) {
  const CImage* image = page.GetImage(IMAGEINDEX::bilevel);
  if (!image || image->bounds().width() < min_shape * image->bounds().height()) return {};
  const int width = image->bounds().width();
  const std::vector<Word> words = words_of(page);
  const std::optional<tagRECT> white = white_at_fold(words, image->bounds());
  if (!white) return {};
  const int fold = white->centre_x();
  const auto is_crossed = [&](const CZone& zone) {
    return zone.type == ZONETYPE::table && zone.bounds().left < fold && zone.bounds().right > fold;
  };
  if (page.UserZoneCount() > 0 || std::ranges::any_of(page.ocr_zones(), is_crossed)) return {};
  if (have_facing_numbers(words, fold, width) || are_pages_of_book(page, words, *white, width)) return fold;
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
