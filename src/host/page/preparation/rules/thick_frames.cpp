// Once the long thick strokes are taken away, a letter that hung on one stands beside the rest of its word.
#include "host/page/preparation/rules/thick_frames.h"

#include <algorithm>

#include "host/image/image_ops.h"
#include "host/image/morphology.h"
#include "host/image/text_measures.h"
#include "host/page/preparation/page_scale.h"

namespace zelk {
namespace {

// In pixels.
constexpr int thinnest_bar = 9;
constexpr int shortest_bar = 4 * usual_text_height;
constexpr int lowest_freed_letter = usual_text_height / 2;
constexpr int tallest_freed_letter = 2 * usual_text_height;
constexpr int min_freed_side = 3;  // the ragged edge of a bar is thinner

constexpr int min_bar_slenderness = 20;  // large letters are stouter

// Empty if there are none.
CImage thick_bars_of(const CImage& page) {
  CImage thick = page;
  open_by_square(thick, thinnest_bar);
  const Components shapes(thick);
  const auto holds_no_bar = [](const Component& shape) {
    const int length = std::max(shape.box.width(), shape.box.height());
    return length < shortest_bar || length < min_bar_slenderness * shape.stroke_width();
  };
  if (std::ranges::all_of(shapes, holds_no_bar)) return {};
  shapes.paint(thick, false, holds_no_bar);
  return long_strokes(thick, shortest_bar);
}

// With their dots and accents.
CImage letters_of(const CImage& page) {
  const Components ink(page);
  CImage near_letters(page.size(), {}, 1);
  for (const tagRECT& box : letter_boxes(mark_boxes(ink))) {
    const tagRECT with_headroom{box.left, box.top - lowest_freed_letter, box.right, box.bottom};
    if (box.height() >= lowest_freed_letter && box.height() <= tallest_freed_letter)
      near_letters.FillRect(&with_headroom, 1);
  }
  CImage letters(page.size(), {}, 1);
  ink.paint(letters, true, [&](const Component& shape) {
    return std::min(shape.box.width(), shape.box.height()) >= min_freed_side &&
           near_letters.GetPixel(shape.box.centre_x(), shape.box.centre_y()) == 1;
  });
  return letters;
}

}  // namespace

void free_letters_from_thick_frames(EditedPage page) {
  CImage bars = thick_bars_of(page);
  if (bars.empty() || ImageHistogram(bars)[1] == 0) return;
  CImage rest = *page;
  XorImgs(rest, bars);
  CImage seams = letters_of(rest);
  ImgDilatation8(bars);
  AndImgs(seams, bars);
  XorImgs(page.change(), seams);
}

}  // namespace zelk
