// Each row of pixels crosses the strokes of a hatching, or the dots of a pattern, at even steps.
#pragma once

#include <cstddef>
#include <span>
#include <utility>

#include "host/image/image.h"
#include "host/image/runs.h"

namespace zelk {

// The lines of a table and of ruled paper are further apart.
inline int widest_step(int text_height) { return 4 * text_height / 5; }

// Whether a stroke goes on with the steps of those before it. `number` is at least 2.
bool is_in_step(std::span<const PixelRun> strokes, std::size_t number, int widest_step);

inline constexpr std::ptrdiff_t fewest_strokes = 6;

// Calls `visit(strokes)` for each stretch of at least `fewest` strokes that are in step.
template <typename Visit>
void for_each_even_stretch(std::span<const PixelRun> strokes, int widest_step, std::ptrdiff_t fewest, Visit visit) {
  while (std::ssize(strokes) >= fewest) {
    std::size_t end = 2;
    while (end < strokes.size() && is_in_step(strokes, end, widest_step)) ++end;
    if (std::cmp_greater_equal(end, fewest)) visit(strokes.first(end));
    strokes = strokes.subspan(end - 1);
  }
}

// Fills the gaps of up to `highest` pixels in each column.
void close_downwards(CImage& area, int highest);

// Clears the frames among `strokes`: long lines of the ink, level or upright, that are hardly even.
void spare_frames(CImage& strokes, const CImage& even_strokes, const CImage& ink, int text_height);

}  // namespace zelk
