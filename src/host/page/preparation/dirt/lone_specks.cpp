// The page's own i's show how large a real dot is. A mark over a broad letter that is far smaller is dirt, unless a
// second mark makes it half of a diaeresis.
#include "host/page/preparation/dirt/lone_specks.h"

#include <algorithm>
#include <map>
#include <optional>
#include <utility>
#include <vector>

#include "host/base/median.h"

namespace zelk {
namespace {

// In text heights.
constexpr double max_mark = 0.4;
constexpr double highest_float = 0.35;  // between a mark and its letter
constexpr double lowest_small_letter = 0.55;
constexpr double tallest_small_letter = 0.85;

// As shares of their height.
constexpr double broadest_stem = 0.6;
constexpr double broadest_letter = 1;

constexpr std::size_t min_specks = 10;
constexpr int min_dot_area = 12;   // coarser dots vary too much
constexpr double max_dirt = 0.45;  // of a dot's area

using MarksByLetter = std::map<int, std::vector<int>>;

std::optional<int> small_letter_below(const tagRECT& mark, const Components& ink, double text_height) {
  for (int y = mark.bottom; y <= mark.bottom + tallest_small_letter * text_height; ++y) {
    const int number = ink.at(mark.centre_x(), y);
    if (number < 0) continue;
    const tagRECT& letter = ink[number].box;
    const bool is_small =
        letter.height() >= lowest_small_letter * text_height && letter.height() <= tallest_small_letter * text_height;
    const int gap = letter.top - mark.bottom;
    return is_small && gap > 0 && gap <= highest_float * text_height ? std::optional(number) : std::nullopt;
  }
  return std::nullopt;
}

MarksByLetter marks_over_small_letters(const Components& ink, double text_height) {
  MarksByLetter marks;
  for (int number = 0; number < ink.size(); ++number) {
    const tagRECT& box = ink[number].box;
    if (std::max(box.width(), box.height()) > max_mark * text_height) continue;
    if (const auto letter = small_letter_below(box, ink, text_height)) marks[*letter].push_back(number);
  }
  return marks;
}

bool is_stem(const tagRECT& letter) { return letter.width() <= broadest_stem * letter.height(); }

// Anything broader may be an "ri" that has run together.
bool is_one_broad_letter(const tagRECT& letter) {
  return !is_stem(letter) && letter.width() <= broadest_letter * letter.height();
}

// The i of a typewriter face is as broad as other letters, and its dot is far smaller than those of a bold prose face.
// Between its serifs, only the stem stands under the dot.
bool is_stem_with_serifs(const tagRECT& dot, int letter, const Components& ink) {
  constexpr double broadest_stroke = 0.3;  // of the letter's height
  const tagRECT& box = ink[letter].box;
  const auto shows_stem_at = [&](double depth) {
    const int y = box.top + static_cast<int>(depth * box.height());
    int left = box.left;
    int right = box.right;
    while (left < right && ink.at(left, y) != letter) ++left;
    while (right > left && ink.at(right - 1, y) != letter) --right;
    return right - left <= broadest_stroke * box.height() && left <= dot.centre_x() && dot.centre_x() <= right;
  };
  return shows_stem_at(0.35) && shows_stem_at(0.5) && shows_stem_at(0.65);
}

std::optional<std::int64_t> usual_dot_area(const MarksByLetter& marks, const Components& ink) {
  std::vector<std::int64_t> areas;
  for (const auto& [letter, above] : marks) {
    if (is_stem(ink[letter].box) && above.size() == 1) areas.push_back(ink[above.front()].area);
  }
  if (areas.size() < min_specks) return std::nullopt;
  const std::int64_t median = median_of(std::move(areas));
  return median >= min_dot_area ? std::optional(median) : std::nullopt;
}

}  // namespace

void wipe_specks_over_letters(EditedPage page, const Components& ink, double text_height) {
  const MarksByLetter marks = marks_over_small_letters(ink, text_height);
  const std::optional<std::int64_t> dot_area = usual_dot_area(marks, ink);
  if (!dot_area) return;
  for (const auto& [letter, above] : marks) {
    const Component& mark = ink[above.front()];
    if (above.size() == 1 && is_one_broad_letter(ink[letter].box) && mark.area <= max_dirt * *dot_area &&
        !is_stem_with_serifs(mark.box, letter, ink)) {
      page.wipe(mark.box);
    }
  }
}

}  // namespace zelk
