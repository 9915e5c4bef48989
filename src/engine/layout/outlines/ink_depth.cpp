// The depth of an outline's ink, by a distance transform in two sweeps that only ever touches the ink's runs.

#include <algorithm>

#include "engine/geometry/measure/run_iterators.h"
#include "engine/layout/outlines/metrics.h"
#include "host/image/pixels.h"

namespace zelk {
namespace {

// Writes a depth into each ink pixel of a scratch image, in one sweep down and one up, and answers
// the largest that the second sweep meets. The public functions differ in who supplies the image,
// and all end in InkDepths::measure. The image must be zero on entry, since zero beside the runs
// stands for white, and measure zeroes its runs again before it returns.
constexpr int max_depth = 255;

class InkDepths {
 public:
  InkDepths(const POLY_BASE& outline, PIXELS& image) : box_(outline.box), image_(image) { runs_.setup(outline); }

  int measure() {
    for (int y = box_.top; y < box_.bottom; ++y) {
      sweep_row(y, -1, [](std::uint8_t& pixel, int depth, bool) { pixel = static_cast<std::uint8_t>(depth); });
    }
    int deepest = 0;
    // The upward sweep can only lower a depth. In a solid 5 by 5 square the middle row ends as 1 2
    // 3 2 1, so the answer is 3.
    for (int y = box_.bottom - 1; y >= box_.top; --y) {
      sweep_row(y, 1, [&](std::uint8_t& pixel, int depth, bool in_second_half) {
        pixel = std::min(pixel, static_cast<std::uint8_t>(depth));
        if (in_second_half) deepest = std::max<int>(deepest, pixel);
      });
    }
    for (int y = box_.top; y < box_.bottom; ++y) {
      for (const I2COORD run : runs_.scan_line(y)) std::fill(pixel(run.x, y), pixel(run.y, y), 0);
    }
    return deepest;
  }

 private:
  // Shifted by one pixel both ways, so that reads just outside the box land in a margin of zeros.
  std::uint8_t* pixel(int x, int y) { return image_.row(y - box_.top + 1) + (x - box_.left + 1); }

  // Offers each pixel of ink its depth as seen along the row and from the row `dy` away.
  template <class Store>
  void sweep_row(int y, int dy, Store store) {
    for (const I2COORD run : runs_.scan_line(y)) {
      const int middle = (run.x + run.y) / 2;
      std::uint8_t* here = pixel(run.x, y);
      const std::uint8_t* beside = pixel(run.x, y + dy);
      for (int x = run.x; x < run.y; ++x, ++here, ++beside) {
        const int along = x < middle ? x - run.x : run.y - 1 - x;
        // Capped before it is stored, as a pixel has eight bits.
        store(*here, std::min(1 + std::min<int>({along, beside[-1], beside[0], beside[1]}), max_depth), x >= middle);
      }
    }
  }

  I2BOX box_;
  PIXELS& image_;
  POLY_STEP_RUN_IT runs_;
};

}  // namespace

int outline_ink_depth(const POLY_BASE& outline, PIXELS& image) { return InkDepths(outline, image).measure(); }

int rasterise_outline_to_buffer(const POLY_BASE& outline, std::vector<std::uint8_t>& buffer) {
  if (outline.box.is_empty()) return 0;
  const int width = outline.box.width() + 2;
  const int height = outline.box.height() + 2;
  // Never shrinks. New bytes are zero and old ones were left zero, so rows of another width need
  // no clearing.
  buffer.resize(std::max(buffer.size(), static_cast<std::size_t>(width) * height));
  PIXELS image;
  image.assign(width, height, width, 8, buffer.data());
  return outline_ink_depth(outline, image);
}

int measure_outline_ink_depth(const POLY_BASE& outline) {
  std::vector<std::uint8_t> buffer;
  return rasterise_outline_to_buffer(outline, buffer);
}

}  // namespace zelk
