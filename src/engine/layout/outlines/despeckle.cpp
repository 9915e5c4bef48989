// One pass counts the specks of each square, and a second removes them where they are many.

#include "engine/layout/outlines/despeckle.h"

#include <vector>

#include "host/base/arithmetic.h"
#include "host/image/pixels.h"
#include "host/image/runs.h"

namespace zelk {
namespace {

constexpr int square_size = 32;
constexpr int max_specks_in_clean_square = 9;

// What lies outside the image is background to specks of either colour.
bool stands_alone(const PIXELS& image, const tagRECT& speck, bool colour) {
  const tagRECT around = speck.grown(1, 1);
  for (int y = around.top; y < around.bottom; ++y) {
    for (int x = around.left; x < around.right; ++x) {
      if (image.pixel(x, y) == colour && !speck.contains_pixel(x, y)) return false;
    }
  }
  return true;
}

// Calls visit(box, colour) for each speck, which it may remove.
template <class Visit>
void despeckle_pass(const PIXELS& image, Visit visit) {
  std::vector<PixelRun> runs;
  for (int y = 0; y < image.y_size(); ++y) {
    for (const bool colour : {true, false}) {
      runs.clear();
      append_runs(image.row(y), 0, image.x_size(), colour, runs);
      for (const PixelRun& run : runs) {
        if (run.length() > 2) continue;
        const bool is_upright_pair = run.length() == 1 && image.pixel(run.start, y + 1) == colour;
        const tagRECT speck{run.start, y, run.end, y + (is_upright_pair ? 2 : 1)};
        if (stands_alone(image, speck, colour)) visit(speck, colour);
      }
    }
  }
}

}  // namespace

void despeckle_filter(PIXELS& image) {
  if (image.bits_per_pixel() != 1) return;
  const int columns = ceil_div(image.x_size(), square_size);
  std::vector<int> counts(columns * ceil_div(image.y_size(), square_size));
  const auto count_at = [&](const tagRECT& speck) -> int& {
    return counts[speck.top / square_size * columns + speck.left / square_size];
  };
  despeckle_pass(image, [&](const tagRECT& speck, bool) { ++count_at(speck); });
  despeckle_pass(image, [&](const tagRECT& speck, bool colour) {
    if (count_at(speck) > max_specks_in_clean_square) image.fill(speck, !colour);
  });
}

}  // namespace zelk
