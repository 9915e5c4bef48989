// The time that blocking takes within zone location: lines, sublines, pitch, region tidying and boxing.

#include <benchmark/benchmark.h>

#include <ctime>
#include <string>

#include "engine/face/locate/blocking_driver.h"
#include "tests/support/blocked_page.h"

namespace zelk::test {
namespace {

// Takes the time of one step from inside a larger run. `block` puts `timed_blocking` into the hook
// `blocking`, then builds a BlockedPage from the rendered picture, which leads to that hook. The
// wrapper passes the work on to `real_blocking` and leaves its time and the number of regions in
// the two variables here, where `block` picks them up after each page.
double seconds = 0;  // Of the processor.
int regions = 0;

bool timed_blocking(const BlockingPage& page, BlockingOptions options) {
  regions = page.text_regions.size() + page.other_regions.size();
  const std::clock_t start = std::clock();
  const bool landscape = real_blocking(page, options);
  // The cast comes before the division to keep the fraction: 4200 ticks at 1000000 a second give
  // 0.0042, not 0.
  seconds = static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
  return landscape;
}

void block(benchmark::State& state, const RenderedPage& rendered) {
  blocking = timed_blocking;
  for (auto _ : state) {
    const BlockedPage page(host_page(rendered));
    if (page.result != RECERR::ok) return state.SkipWithError("Zone location failed.");
    // Only this figure counts for the benchmark, so making the host page and the other steps of
    // zone location stay out of the result.
    state.SetIterationTime(seconds);
  }
  state.counters["glyphs"] = static_cast<double>(rendered.glyphs.size());
  state.counters["regions"] = regions;
}

void blocking_book_page(benchmark::State& state) {
  const std::u16string text = std::u16string(sample_text) + std::u16string(sample_text);
  block(state,
        render_page(text, {.width = 1700, .justified = true, .skew_degrees = 0.5f, .degradation = ordinary_scan}));
}
BENCHMARK(blocking_book_page)->UseManualTime()->Iterations(10)->Unit(benchmark::kMillisecond);

// Words so far apart that each is a region, among specks.
void blocking_scattered_words(benchmark::State& state) {
  std::u16string text;
  for (int i = 0; i < 6; ++i) text += sample_text;
  block(state, render_page(text, {.points = 8, .width = 6000, .leading = 4, .word_space = 20, .specks = 3000}));
}
BENCHMARK(blocking_scattered_words)->UseManualTime()->Iterations(2)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace zelk::test
