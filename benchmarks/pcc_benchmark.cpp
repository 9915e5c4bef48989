// The time PCC takes for one character of body text, from bitmap to answer.

#include <benchmark/benchmark.h>

#include <vector>

#include "host/pcc/pcc.h"
#include "tests/support/paths.h"
#include "tests/support/rendered_text.h"

namespace zelk::test {
namespace {

// Loads the classifier, cuts the glyphs out of a rendered page and then classifies them in turn,
// one for each round. The folder has to be set before the start, and the bitmap and sublines
// before each classification.
void pcc_per_glyph(benchmark::State& state) {
  _pcc_set_path((source_folder() / "data").c_str());
  if (_pcc_init() != 0) return state.SkipWithError(_pcc_error_text());
  const RenderedPage page = render_page(sample_text, {.width = 1800, .degradation = ordinary_scan});
  std::vector<PIXELS> glyphs;
  for (int glyph = 0; glyph < std::ssize(page.glyphs); ++glyph) glyphs.push_back(to_pixels(glyph_ink(page, glyph)));

  std::size_t next = 0;
  for (auto _ : state) {
    // The index wraps round, so the glyphs start over when the benchmark wants more rounds than
    // the page has glyphs.
    const PIXELS& glyph = glyphs[next++ % glyphs.size()];
    _pcc_set_bitmap(0, 0, glyph.image_data(), glyph.x_size(), glyph.y_size(), glyph.bytes_per_line());
    _pcc_set_sublines(30, 21, glyph.y_size(), glyph.y_size() - 21);
    benchmark::DoNotOptimize(_pcc_classify_bitmap1(0));
  }
  _pcc_end();
}
BENCHMARK(pcc_per_glyph)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace zelk::test
