// Whole pages of words in boxes, scattered as labels, or in the cells of one table. Each is read at two sizes, the
// second with four times the words, to show what grows faster than the page.

#include <benchmark/benchmark.h>

#include <random>
#include <vector>

#include "tests/pages/read_page.h"

namespace zelk::test {
namespace {

// Draws a page of short words, framed or not according to the form, and times loading and reading
// it. `draw_form` lays the words out on a fixed grid and hands back a picture, which `read_form`
// makes once, before the timed loop. The argument of the benchmark scales both sides of the grid,
// so the number of words grows with its square.
enum class Form { boxes, labels, cells };

constexpr int margin = 100;
constexpr int column_pitch = 190;
constexpr int row_pitch = 80;

void draw_frame(training::Bitmap& page, int left, int top, int width, int height, int stroke) {
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      // The smallest of the four is the distance to the nearest edge, 0 on the border itself, so a
      // stroke of 3 inks the distances 0, 1 and 2.
      if (std::min({x, y, width - 1 - x, height - 1 - y}) < stroke) page.at(left + x, top + y) = 1;
    }
  }
}

void draw_word(training::Bitmap& page, int left, int middle, const RenderedPage& word) {
  const training::Bitmap& ink = word.ink;
  for (int y = 0; y < ink.height; ++y) {
    // Ink is merged with what is there, so the white around a word does not wipe out a frame or a
    // neighbour.
    for (int x = 0; x < ink.width; ++x) page.at(left + x, middle - ink.height / 2 + y) |= ink.at(x, y);
  }
}

CImage draw_form(Form form, int columns, int rows) {
  std::vector<RenderedPage> words;
  for (const char16_t* word : {u"harbour", u"window", u"market", u"letter", u"garden", u"number", u"office"}) {
    words.push_back(render_line(word, {.font = sans, .points = 8, .margin = 50}));
  }
  // The generator keeps its default seed, so each run draws the same page and times can be
  // compared.
  std::mt19937 chance;
  // Gives a number from -most to most: for 10, the remainder by 21 is 0 to 20, less 10.
  const auto up_to = [&](int most) { return static_cast<int>(chance() % (2 * most + 1)) - most; };
  training::Bitmap page(columns * column_pitch + 2 * margin, rows * row_pitch + 2 * margin);
  for (int row = 0; row < rows; ++row) {
    for (int column = 0; column < columns; ++column) {
      const int left = margin + column * column_pitch + (form == Form::labels ? up_to(10) : 0);
      const int top = margin + row * row_pitch + (form == Form::labels ? up_to(18) : 0);
      const RenderedPage& word = words[chance() % words.size()];
      draw_word(page, left + 80 - word.ink.width / 2, top + 30, word);
      if (form == Form::boxes) draw_frame(page, left, top, 160, 58, 3);
      // Cells are 2 pixels larger than the pitch, the width of the stroke, so neighbours share one
      // line instead of drawing two side by side.
      if (form == Form::cells) draw_frame(page, left, top, column_pitch + 2, row_pitch + 2, 2);
    }
  }
  return *to_pixels(page).get_cimage();
}

void read_form(benchmark::State& state, Form form) {
  // An argument of 1 gives 14 columns and 42 rows, 588 words; 2 gives 28 by 84, 2352 words.
  const int columns = 14 * static_cast<int>(state.range());
  const int rows = 3 * columns;
  const CImage picture = draw_form(form, columns, rows);
  for (auto _ : state) {
    const std::unique_ptr<CPage> page = load(picture);
    if (run_steps(*page) != RECERR::ok) return state.SkipWithError("The page was not read.");
    state.counters["letters"] = static_cast<double>(page->GetText().size());
  }
  state.counters["words"] = columns * rows;
}

void at_two_sizes(benchmark::internal::Benchmark* run) {
  run->DenseRange(1, 2)->MeasureProcessCPUTime()->Iterations(1)->Unit(benchmark::kMillisecond);
}
BENCHMARK_CAPTURE(read_form, boxes, Form::boxes)->Apply(at_two_sizes);
BENCHMARK_CAPTURE(read_form, labels, Form::labels)->Apply(at_two_sizes);
BENCHMARK_CAPTURE(read_form, cells, Form::cells)->Apply(at_two_sizes);

}  // namespace
}  // namespace zelk::test
