// The operations on outlines that run for every letter of a page, on a ring the size of an "o" at 300 dpi.

#include <benchmark/benchmark.h>

#include <cmath>

#include "engine/geometry/cutting/outline_cutter.h"
#include "tests/support/outlines.h"

namespace zelk::test {
namespace {

// Draws a ring in characters, traces it into an outline and times single operations on that
// outline. Each benchmark traces its own ring before the loop, so tracing is not part of the time.
constexpr int letter_size = 24;

std::unique_ptr<POLY_STEP> letter() {
  InkRows picture(letter_size, std::string(letter_size, '.'));
  for (int y = 0; y < letter_size; ++y) {
    for (int x = 0; x < letter_size; ++x) {
      // Pixels run from 0 to 23, so 11.5 is the exact middle. Ink lies between 8 and 12 from it:
      // in row 11, x = 3 is 8.5 away and inked, x = 4 is 7.5 away and blank.
      if (std::abs(std::hypot(x - 11.5, y - 11.5) - 10) < 2) picture[y][x] = '#';
    }
  }
  return trace_shape(picture);
}

void set_up_letter(benchmark::State& state) {
  const auto outline = letter();
  std::vector<std::uint8_t> codes(outline->count);
  outline->copy_steps(0, outline->count, codes.data());
  // The steps were copied out beforehand, so the loop rebuilds the same outline from its codes
  // each time.
  for (auto _ : state) benchmark::DoNotOptimize(outline->setup({0, 0}, codes));
}
BENCHMARK(set_up_letter);

void render_letter(benchmark::State& state) {
  const auto outline = letter();
  PIXELS image(letter_size, letter_size, 1);
  for (auto _ : state) outline->render(0, 0, image);
}
BENCHMARK(render_letter);

void wind_point(benchmark::State& state) {
  const auto outline = letter();
  for (auto _ : state) benchmark::DoNotOptimize(outline->winding_number(outline->box.centre()));
}
BENCHMARK(wind_point);

void copy_and_cut_letter(benchmark::State& state) {
  const auto outline = letter();
  const I2COORD down(0, letter_size);
  for (auto _ : state) {
    // The cutter takes ownership of the outline, so every round needs a new copy, and the copying
    // is timed with the cut.
    auto copy = std::make_unique<POLY_STEP>();
    *copy = *outline;
    POLY_BASE_LIST right, left;
    chop_outline(std::move(copy), {letter_size / 2, 0}, down, down, right, left);
  }
}
BENCHMARK(copy_and_cut_letter);

}  // namespace
}  // namespace zelk::test
