// Tidies a noisy page: small text regions strewn at random.

#include <benchmark/benchmark.h>

#include <random>

#include "engine/layout/regions/tidy_driver.h"
#include "host/image/pixels.h"
#include "tests/support/region_page.h"

namespace zelk::test {
namespace {

// Times the tidying alone, with the clock stopped while a new page of random regions is set up for
// each round.
void tidy_noisy_page(benchmark::State& state) {
  PIXELS image(2500, 3300, 1);
  for (auto _ : state) {
    state.PauseTiming();
    // Seeded anew in each round, so that every one tidies the same regions.
    std::mt19937 random(1);
    const auto below = [&](int limit) { return static_cast<int>(random() % limit); };
    RegionPage p;
    for (int i = 0; i < state.range(0); ++i) {
      // Braces evaluate from left to right, which fixes the order of the draws. The values run
      // from 50 to 2349, 50 to 3149, 1 to 5 and 10 to 24.
      const LineSpec first{50 + below(2300), 50 + below(3100), 1 + below(5), 10 + below(15)};
      p.add_text(paragraph(first, 1 + below(2)));
    }
    BK_WORD_LIST words;
    float skew = 0;
    state.ResumeTiming();
    tidyup_regions2({image, nullptr, p.tree, p.text, p.other, words, p.columns, nullptr, skew}, {});
  }
}
BENCHMARK(tidy_noisy_page)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace zelk::test
