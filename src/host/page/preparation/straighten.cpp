/*
 * Turns a page so that its sloping lines lie level. A rotation and the size of its frame are
 * worked out once, then either every pixel is resampled through it, or each shape of ink is drawn
 * anew, run by run, on a blank page.
 */
#include "host/page/preparation/straighten.h"

#include <algorithm>
#include <cmath>

namespace zelk {
namespace {

tagPOINT shift_at(const PageTransform& transform, double x, double y) {
  const PagePoint moved = transform(PagePoint{x, y});
  return {static_cast<int>(std::lround(moved.x - x)), static_cast<int>(std::lround(moved.y - y))};
}

void draw_run(CImage& image, int y, PixelRun run, tagPOINT shift) {
  const tagRECT span = tagRECT{run.start, y, run.end, y + 1}.moved(shift.x, shift.y);
  image.nsW32_SetRect(&span);
}

// Two shears, which unlike a true turn leave no pinholes: rows slide sideways, then columns slide up or down.
void draw_sheared(CImage& image, int y, PixelRun run, const PageTransform& transform, PagePoint centre) {
  // Taken at the centre's x, so that the whole row slides alike.
  const int dx = shift_at(transform, centre.x, y).x;
  const int centre_dx = shift_at(transform, centre.x, centre.y).x;
  // Depends only on the column where a pixel lands after the first shear, so pixels of one column
  // keep their distances.
  const auto dy_at = [&](int x) { return shift_at(transform, x + dx - centre_dx, centre.y).y; };
  while (run.start < run.end) {
    const int dy = dy_at(run.start);
    // The shift only rises or only falls along a run, so equal ends mean one piece. At a slope of
    // 0.03 it changes about every 33 pixels.
    int end = dy_at(run.end - 1) == dy ? run.end : run.start + 1;
    while (end < run.end && dy_at(end) == dy) ++end;
    draw_run(image, y, {run.start, end}, {dx, dy});
    run.start = end;
  }
}

}  // namespace

Straightening::Straightening(ImageSize skewed_size, double slope) {
  // A slope of 0.75 gives 0.8 and 0.6, which take the point (4, 3) to (5, 0).
  const double cosine = 1 / std::hypot(1, slope);
  const double sine = slope * cosine;
  to_straight = {cosine, sine, 0, -sine, cosine, 0};
  // Measured before the offsets are set, which then bring its corner to (0, 0).
  const tagRECT frame = to_straight(tagRECT{0, 0, skewed_size.width, skewed_size.height});
  to_straight.dx = -frame.left;
  to_straight.dy = -frame.top;
  size = {frame.width(), frame.height()};
}

bool Straightening::is_affordable() const {
  constexpr std::int64_t max_frame_pixels = 100'000'000;
  return std::max(size.width, size.height) <= max_image_side &&
         std::int64_t{size.width} * size.height <= max_frame_pixels;
}

CImage straightened(const CImage& image, const Straightening& straightening) {
  return warp(image, straightening.size, straightening.to_straight.inverse());
}

CImage straighten_by_moving(const Components& ink, const Straightening& straightening, int max_letter) {
  CImage result(straightening.size, {}, 1);
  ink.for_each_run([&](int number, int y, const PixelRun& run) {
    const tagRECT& box = ink[number].box;
    const PagePoint centre{(box.left + box.right) / 2.0, (box.top + box.bottom) / 2.0};
    if (std::max(box.width(), box.height()) > max_letter) {
      draw_sheared(result, y, run, straightening.to_straight, centre);
    } else {
      // One centre for all runs of a shape means one whole-pixel shift, which leaves its outline
      // unchanged.
      draw_run(result, y, run, shift_at(straightening.to_straight, centre.x, centre.y));
    }
  });
  return result;
}

}  // namespace zelk
