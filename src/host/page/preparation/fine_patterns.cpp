#include "host/page/preparation/fine_patterns.h"

#include <algorithm>

#include "host/image/image_ops.h"
#include "host/image/morphology.h"
#include "host/image/runs.h"

namespace zelk {
namespace {

// A dense page of A4 has half a million runs, one for every sixteen pixels.
constexpr std::int64_t harmless_runs = 3'000'000;
constexpr std::int64_t min_pixels_per_run = 6;
constexpr int max_meltings = 8;

std::int64_t estimated_runs(const CImage& page) {
  constexpr int row_step = 31;
  constexpr int mid_level = 128;
  tagIMAGE rows = page.layout();
  rows.size.height = (rows.size.height + row_step - 1) / row_step;
  rows.bytes_per_line *= row_step;
  CImage sample;
  sample.Attach(rows);
  const int runs =
      (page.bits_per_pixel() == 1 ? RunTable(sample) : RunTable(ImageCutThreshold(sample, mid_level))).size();
  return std::int64_t{runs} * page.height() / sample.height();
}

}  // namespace

void melt_fine_patterns(CImage& page) {
  const std::int64_t pixels = page.bounds().area();
  if (pixels < 2 * harmless_runs) return;
  const std::int64_t max_runs =
      std::clamp<std::int64_t>(pixels / min_pixels_per_run, harmless_runs, RunTable::max_runs);
  for (int i = 0; i < max_meltings && estimated_runs(page) > max_runs; ++i) {
    if (page.bits_per_pixel() == 1) page = ImgConvert1to8LUT(page, {255, 0});
    page = sharpened(page, -1);
  }
}

}  // namespace zelk
