// The time that page decomposition takes, tracing and classifier included, and how it grows with the number of
// outlines.

#include <benchmark/benchmark.h>

#include <string>

#include "tests/support/decomposed_page.h"
#include "tests/support/outlines.h"
#include "tests/support/rendered_text.h"

namespace zelk::test {
namespace {

void decompose(benchmark::State& state, const PIXELS& image) {
  DecomposedPage loader(image);
  loader.use_classifier();
  if (!loader.request.classifier) return state.SkipWithError("The classifier has no data.");
  for (auto _ : state) {
    DecomposedPage page(image);
    page.request.classifier = loader.request.classifier;
    benchmark::DoNotOptimize(page.run());
  }
}

// Twice the sample text makes a book page.
void decomp_text(benchmark::State& state) {
  std::u16string text;
  for (int i = 0; i < state.range(0); ++i) text += std::u16string(sample_text) + u'\n';
  const RenderedPage page = render_page(text, {.width = 2400, .columns = 2, .degradation = ordinary_scan});
  state.counters["glyphs"] = static_cast<double>(page.glyphs.size());
  decompose(state, bilevel_pixels(page));
}
BENCHMARK(decomp_text)->Arg(2)->Arg(4)->Arg(8)->Unit(benchmark::kMillisecond);

// By the percentage of ink.
void decomp_noise(benchmark::State& state) {
  decompose(state, pixels_from_rows(random_rows(2400, 3300, static_cast<int>(state.range(0)), 1)));
}
BENCHMARK(decomp_noise)->Arg(5)->Arg(30)->Arg(50)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace zelk::test
