// Preparing, tracing and searching a letter-size page of text at 300 dpi.
#include <benchmark/benchmark.h>

#include "host/image/contour_tracer.h"
#include "host/image/line_search.h"
#include "host/page/preparation/prepared_page.h"
#include "tests/support/mock_text.h"

namespace zelk {
namespace {

// Draws lines of mock text on a blank bilevel page, converts it to the wanted depth and hands it
// to the operation being timed. The sizes all derive from the resolution: 300 dpi gives 2550 by
// 3300 pixels, margins of 150 and text 30 high, and 200 dpi gives 1700 by 2200. Each benchmark
// draws its page once, before its loop.
CImage text_page(int depth, int dpi, double slope) {
  CImage page({17 * dpi / 2, 11 * dpi}, {dpi, dpi}, 1);
  test::draw_mock_text(page, page.bounds().grown(-dpi / 2, -dpi / 2), {.height = dpi / 10, .slope = slope});
  page.ConvertImageArea(page, depth);
  return page;
}

void prepare(benchmark::State& state, int depth, int dpi, double slope) {
  const CImage page = text_page(depth, dpi, slope);
  // The page is const and serves every round, so each one prepares the same untouched picture.
  for (auto _ : state) benchmark::DoNotOptimize(prepare_page(page));
}

void trace_contours(benchmark::State& state) {
  const CImage page = text_page(1, standard_dpi, 0);
  for (auto _ : state) ImageSegmentContour(page, 1, page.bounds(), [](Contour&) { return 0; });
}

void search_lines(benchmark::State& state) {
  const CImage page = text_page(1, standard_dpi, 0);
  for (auto _ : state) benchmark::DoNotOptimize(find_ruling_lines(page));
}

// After the name come the depth in bits, the resolution and the slope of the lines.
BENCHMARK_CAPTURE(prepare, bilevel, 1, 300, 0)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(prepare, bilevel_skewed, 1, 300, 0.02)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(prepare, grey, 8, 300, 0)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(prepare, grey_skewed_200_dpi, 8, 200, 0.02)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(prepare, colour_skewed_200_dpi, 24, 200, 0.02)->Unit(benchmark::kMillisecond);
BENCHMARK(trace_contours)->Unit(benchmark::kMillisecond);
BENCHMARK(search_lines)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace zelk
