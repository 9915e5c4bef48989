#include "host/page/preparation/even_strokes.h"

#include <cstdlib>
#include <vector>

#include "host/image/image_ops.h"

namespace zelk {
namespace {

// The last stroke before a frame may be the frame itself.
void spare_level_frames(CImage& strokes, const CImage& even_strokes, const CImage& ink, int text_height) {
  for (int y = 0; y < ink.height(); ++y) {
    for (const PixelRun& run : GetRuns(ink, y, 0, ink.width())) {
      if (run.length() < 3 * text_height) continue;
      if (2 * ink_under(even_strokes, y, run) < run.length()) fill_bits(strokes.row(y), run.start, run.end, false);
    }
  }
}

}  // namespace

// Where two hatchings cross, every other stroke belongs to one of them. So do the heads and feet of figures in a
// column, but they are further apart.
bool is_in_step(std::span<const PixelRun> strokes, std::size_t number, int widest_step) {
  constexpr int tolerance = 2;
  const auto step = [&](std::size_t from, std::size_t to) { return strokes[to].start - strokes[from].start; };
  const int two_steps = step(number - 2, number);
  const bool are_crossed = std::abs(two_steps - 2 * step(number - 1, number)) > tolerance;
  return 5 * two_steps <= (are_crossed ? 6 : 10) * widest_step && std::abs(two_steps - step(0, 2)) <= tolerance &&
         std::abs(strokes[number].length() - strokes[number - 2].length()) <= tolerance;
}

void close_downwards(CImage& area, int highest) {
  std::vector<int> ends(area.width(), -highest - 1);
  for (int y = 0; y < area.height(); ++y) {
    for (const PixelRun& run : GetRuns(area, y, 0, area.width())) {
      for (int x = run.start; x < run.end; ++x) {
        if (y - ends[x] <= highest) {
          for (int above = ends[x]; above < y; ++above) set_bit(area.row(above), x);
        }
        ends[x] = y + 1;
      }
    }
  }
}

void spare_frames(CImage& strokes, const CImage& even_strokes, const CImage& ink, int text_height) {
  spare_level_frames(strokes, even_strokes, ink, text_height);
  CImage turned = transposed(strokes);
  spare_level_frames(turned, transposed(even_strokes), transposed(ink), text_height);
  strokes = transposed(turned);
}

}  // namespace zelk
