#include "engine/colour/zones/letter_fit.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <optional>

#include "engine/colour/parse/colour_tree.h"
#include "host/image/image_ops.h"

namespace zelk {
namespace {

// A side of a box, with the view of the page in which it is the left one.
struct SideView {
  bool transposed;
  bool mirrored;
  int tolerance;  // how far it may move

  tagRECT of(tagRECT rect) const { return flipped(transposed ? rect.transposed() : rect); }
  tagRECT back(tagRECT rect) const { return transposed ? flipped(rect).transposed() : flipped(rect); }
  tagRECT flipped(const tagRECT& rect) const {
    return mirrored ? tagRECT{-rect.right, rect.top, -rect.left, rect.bottom} : rect;
  }
};

// Left, right, top, bottom.
constexpr std::array<SideView, 4> side_views{
    {{false, false, 10}, {false, true, 10}, {true, false, 15}, {true, true, 15}}};

bool is_cut_at(const tagRECT& letter, int x) { return letter.left < x && x < letter.right; }

// A place for the left side of `fitted`, which began as `box`; all as the view shows them.
std::optional<int> place_left_side(const tagRECT& box, const tagRECT& fitted, const SideView& view,
                                   std::span<const LETTER> letters) {
  int before = box.left, after = box.left;
  std::int64_t outside = 0, inside = 0;
  for (const LETTER& record : letters) {
    const tagRECT letter = view.of(record.rect());
    if (letter.v_overlap(box) < 0 || !is_cut_at(letter, box.left)) continue;
    before = std::min(before, letter.left);
    after = std::max(after, letter.right);
    outside += std::int64_t{box.left - letter.left} * letter.height();
    inside += std::int64_t{letter.right - box.left} * letter.height();
  }
  if (outside + inside == 0) return box.left;

  const int excluding = after + 1, including = before - 1;
  for (const int x : outside > inside ? std::array{excluding, including} : std::array{including, excluding}) {
    const auto is_cut = [&](const LETTER& record) {
      const tagRECT letter = view.of(record.rect());
      return fitted.top <= letter.top && letter.bottom <= fitted.bottom && is_cut_at(letter, x);
    };
    if (std::abs(x - box.left) <= view.tolerance && x < fitted.right && std::ranges::none_of(letters, is_cut)) return x;
  }
  return std::nullopt;
}

// Likewise as the view shows it. The blur of a reduced page makes a box too large rather than too small.
int left_side_off_ink(const tagRECT& box, const SideView& view, const CImage& ink) {
  const auto has_ink = [&](int x) {
    const tagRECT column = view.back({x, box.top, x + 1, box.bottom});
    return ImageHistogram(ink, &column)[1] > 0;
  };
  for (int shift = 0; shift <= std::min(view.tolerance, box.width() / 4); ++shift) {
    for (const int x : {box.left + shift, box.left - shift}) {
      if (!has_ink(x - 1) || !has_ink(x)) return x;
    }
  }
  return box.left;
}

// Likewise. True when some row has ink within `reach` on both hands of the side.
bool left_side_parts_ink(const tagRECT& box, const SideView& view, int reach, const CImage& ink) {
  const auto has_ink = [&](int from, int y) {
    const tagRECT stretch = view.back({from, y, from + reach, y + 1});
    return ImageHistogram(ink, &stretch)[1] > 0;
  };
  for (int y = box.top; y < box.bottom; ++y) {
    if (has_ink(box.left - reach, y) && has_ink(box.left, y)) return true;
  }
  return false;
}

}  // namespace

bool runs_through_text(const I2BOX& box, const CImage& ink) {
  constexpr int word_gaps_per_inch = 20;
  return std::ranges::any_of(side_views, [&](const SideView& view) {
    const int reach = view.transposed ? 1 : ink.resolution().x / word_gaps_per_inch;
    return left_side_parts_ink(view.of(to_rect(box)), view, reach, ink);
  });
}

I2BOX move_sides_off_ink(const I2BOX& box, const CImage& ink) {
  tagRECT fitted = to_rect(box);
  for (const SideView& view : side_views) {
    tagRECT seen = view.of(fitted);
    seen.left = left_side_off_ink(seen, view, ink);
    fitted = view.back(seen);
  }
  return to_box(fitted);
}

bool fit_region_box_to_letters(POLY_VECT& outline, const CLetterCont& letters) {
  if (!is_colour_box(outline)) return true;
  const tagRECT box = to_rect(outline.box);
  tagRECT fitted = box;
  for (const SideView& view : side_views) {
    tagRECT seen = view.of(fitted);
    const std::optional<int> left = place_left_side(view.of(box), seen, view, letters.GetText());
    if (!left) return false;
    seen.left = *left;
    fitted = view.back(seen);
  }
  if (fitted != box) outline.setup(to_box(fitted));
  return true;
}

}  // namespace zelk
