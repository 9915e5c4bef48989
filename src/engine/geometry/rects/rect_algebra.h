// Cuts sets of rectangles out of each other and cleans up the slivers that are left.
//
// Results come in chains that run down the page. A rectangle that continues the one before it carries
// `continuation_mark` as its top; its real top is that rectangle's bottom.
#pragma once

#include <cstdint>
#include <limits>
#include <span>
#include <vector>

#include "host/base/box.h"

namespace zelk {

inline constexpr std::int32_t continuation_mark = std::numeric_limits<std::int32_t>::min();

constexpr bool continues_chain(const tagRECT& rect) { return rect.top == continuation_mark; }

// The same rectangles with their real tops.
std::vector<tagRECT> resolve_continuations(std::span<const tagRECT> rects);

// What is left of `rect` above, left of, right of and below `hole`, in that order. They carry no marks.
std::vector<tagRECT> subtract_rect(const tagRECT& rect, const tagRECT& hole);

struct RectDifference {
  std::vector<tagRECT> rects;
  bool changed = false;  // When false, `rects` is a plain copy of the input.
};

// Takes the cutters, grown by the margins, out of every rectangle that the ungrown cutter overlaps.
RectDifference subtract_rects_with_margin(std::span<const tagRECT> rects, std::span<const tagRECT> cutters,
                                          int x_margin, int y_margin);

// Tells slivers from rectangles worth keeping. The divisors must be positive.
struct SliverLimits {
  int min_width = 0;
  int min_height = 0;
  int width_divisor = 1;
  int height_divisor = 1;

  bool too_narrow(int width, int height) const { return width < min_width || width < height / width_divisor; }
  bool too_flat(int width, int height) const { return height < min_height || height < width / height_divisor; }
};

// Joins stacked rectangles of equal width, drops narrow ones, and cuts flat ones back to where another rectangle
// touches them from above or below. The input may carry continuation marks.
std::vector<tagRECT> merge_rect_list(std::span<const tagRECT> rects, const SliverLimits& limits);

// The rectangles that touch `rect` along its top (bottom) side, from left to right.
std::vector<tagRECT> collect_rects_above(const tagRECT& rect, std::span<const tagRECT> rects);
std::vector<tagRECT> collect_rects_below(const tagRECT& rect, std::span<const tagRECT> rects);

}  // namespace zelk
