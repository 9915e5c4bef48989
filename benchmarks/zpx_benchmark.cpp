// The time ZPX takes for one character of body text, from bitmap to readings, and for loading its data.

#include <benchmark/benchmark.h>

#include <vector>

#include "engine/recognition/classify/zpx_face.h"
#include "engine/recognition/zpx/passes/classify_char.h"
#include "host/services/files.h"
#include "tests/support/paths.h"
#include "tests/support/rendered_text.h"

namespace zelk::test {
namespace {

// Points the engine at the data folder and starts it for English, telling success by the
// classifier name that comes back. One benchmark starts it once and classifies glyphs in turn, the
// other starts and ends it in every round; both end it when done.
bool start() {
  const LANGUAGES english[] = {LANGUAGES::english};
  set_data_folder(source_folder() / "data");
  return zpx_init({.dpi = 300, .languages = english}) == CLASSIFIER_NAME::ZPX;
}

void zpx_per_glyph(benchmark::State& state) {
  if (!start()) return state.SkipWithError("no data");
  const RenderedPage page = render_page(sample_text, {.width = 1800, .degradation = ordinary_scan});
  std::vector<PIXELS> glyphs;
  for (int glyph = 0; glyph < std::ssize(page.glyphs); ++glyph) glyphs.push_back(to_pixels(glyph_ink(page, glyph)));

  std::size_t next = 0;
  for (auto _ : state) {
    // The character is built from its bitmap within the loop, so that work is part of the time.
    ZPX_CHAR character = zpx_char_of(glyphs[next++ % glyphs.size()], 0, 0);
    benchmark::DoNotOptimize(zpx_classify_char(character, {}));
  }
  zpx_end_recog();
}
BENCHMARK(zpx_per_glyph)->Unit(benchmark::kMicrosecond);

void zpx_load(benchmark::State& state) {
  for (auto _ : state) {
    benchmark::DoNotOptimize(start());
    // Ending the engine belongs to each round, so the next start does not find it already running;
    // its time is counted too.
    zpx_end_recog();
  }
}
BENCHMARK(zpx_load)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace zelk::test
