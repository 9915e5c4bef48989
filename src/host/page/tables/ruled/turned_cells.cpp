// A cell that is taken for sideways is not read, so three signs must agree: its letters follow each other downwards,
// more closely than lines do, and they lie on their sides.
#include "host/page/tables/ruled/turned_cells.h"

#include <algorithm>

#include "host/image/components.h"

namespace zelk {
namespace {

constexpr double min_letter_extent = 0.035;  // in inches; dots and commas say nothing
constexpr int min_turned_letters = 4;
constexpr int max_turned_letters = 200;
constexpr double widest_letter_gap = 0.35;  // of a letter's extent across its line
constexpr double min_stacked_share = 0.6;
constexpr double min_lying_share = 0.65;

}  // namespace

ZONETYPE text_direction_of(std::span<const tagRECT> letters) {
  const int count = static_cast<int>(letters.size());
  if (count < min_turned_letters || count > max_turned_letters) return ZONETYPE::text;

  int lying = 0, stacked = 0, abreast = 0;
  int left_ragged_over_right = 0;
  for (const tagRECT& letter : letters) {
    lying += letter.width() > letter.height();
    const auto below = std::ranges::find_if(letters, [&](const tagRECT& other) {
      return other.top > letter.top && 2 * other.h_overlap(letter) > std::min(letter.width(), other.width()) &&
             -other.v_overlap(letter) <= widest_letter_gap * letter.width();
    });
    abreast += std::ranges::any_of(letters, [&](const tagRECT& other) {
      return other.left > letter.left && 2 * other.v_overlap(letter) > letter.height() &&
             -other.h_overlap(letter) <= widest_letter_gap * letter.height();
    });
    if (below == letters.end()) continue;
    ++stacked;
    left_ragged_over_right += std::abs(below->left - letter.left) - std::abs(below->right - letter.right);
  }
  if (stacked < min_stacked_share * count || 2 * abreast > stacked || lying < min_lying_share * count) {
    return ZONETYPE::text;
  }
  // Ascenders outnumber descenders, so the tops of the letters are on the ragged side.
  return left_ragged_over_right >= 0 ? ZONETYPE::left_text : ZONETYPE::right_text;
}

ZONETYPE text_direction_in(const CImage& image, const tagRECT& area) {
  if (area.is_empty()) return ZONETYPE::text;
  std::vector<tagRECT> letters;
  for (const Component& component : Components(image, true, &area)) {
    const tagRECT& box = component.box;
    if (std::max(box.width(), box.height()) >= min_letter_extent * image.resolution().y) letters.push_back(box);
  }
  return text_direction_of(letters);
}

}  // namespace zelk
