// The time CSEL takes for one character, from segment to answers, and to load a language.

#include <benchmark/benchmark.h>

#include <vector>

#include "engine/recognition/csel/engine_driver.h"
#include "tests/support/csel_segments.h"
#include "tests/support/paths.h"
#include "training/csel/examples.h"

namespace zelk::test {
namespace {

// The memories are cleared whenever the segments start over, as they are for a new page.
void classify_in_turn(benchmark::State& state, const std::vector<segment_struct>& segments) {
  csel::Engine engine(source_folder() / "data");
  std::size_t next = 0;
  for (auto _ : state) {
    if (next == 0) {
      engine.cs_engine_setup();
      if (!engine.cs_engine_page({})) return state.SkipWithError("no data");
    }
    benchmark::DoNotOptimize(engine.cs_classify_segment(engine.prepare(segments[next])));
    next = (next + 1) % segments.size();
  }
}

void csel_body_text(benchmark::State& state, training::Degradation degradation) {
  classify_in_turn(state, glyph_segments(render_page(sample_text, {.width = 1800, .degradation = degradation})));
}
BENCHMARK_CAPTURE(csel_body_text, ordinary, ordinary_scan)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(csel_body_text, worn, worn_print)->Unit(benchmark::kMicrosecond);

const std::vector<training::FontEntry> unseen_fonts{
    {"CharisSIL-Regular", "Charter"}, {"Lato-Regular", "Lato"}, {"PTF55F", "PT Serif"}, {"PTM55F", "PT Mono"}};

// Every sample is drawn anew, in its own size and shape, so the memories do not help.
void csel_mixed_fonts(benchmark::State& state, training::SampleKind kind) {
  const training::GlyphSampler sampler({.fonts = unseen_fonts});
  std::vector<segment_struct> segments;
  for (int index = 0; index < 2000; ++index) segments.push_back(segment_of(sampler.sample(index, kind)));
  classify_in_turn(state, segments);
}
BENCHMARK_CAPTURE(csel_mixed_fonts, glyphs, training::SampleKind::glyph)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(csel_mixed_fonts, pairs, training::SampleKind::touching_pair)->Unit(benchmark::kMicrosecond);

void csel_load(benchmark::State& state) {
  for (auto _ : state)
    benchmark::DoNotOptimize(csel::load_language_data(source_folder() / "data", RavlinLanguage::english));
}
BENCHMARK(csel_load)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace zelk::test
