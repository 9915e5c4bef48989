// Shows which outlines of a page count as smooth.

#include <cstdio>
#include <optional>

#include "engine/geometry/measure/plot.h"
#include "engine/geometry/measure/smoothness.h"
#include "host/services/files.h"

namespace zelk {
namespace {

// Reads a table of smooth patterns from a debug file and uses it to draw outlines coloured by
// their rating, or to answer for a single outline. Showing and asking both read the file afresh,
// while the plotting function works with a table already read and calls itself for the children of
// nodes it does not rate.
constexpr int max_plotted_size = 500;

// The file holds one digit per pattern, 1 for smooth, with separators between them.
std::optional<SmoothPatterns> read_smooth_patterns() {
  const File file = open_debug_file("a6561.txt", "r");
  if (!file) return std::nullopt;
  SmoothPatterns patterns{};
  int count = 0;
  // The count is tested before a character is read, so nothing past the last pattern is consumed.
  // Patterns that a shorter file does not reach stay false, which is rough.
  for (int c; count < turn_pattern_count && (c = std::fgetc(file.get())) != EOF;) {
    if (c == '0' || c == '1') patterns[count++] = c == '1';
  }
  return patterns;
}

}  // namespace

void plot_outline_smoothness(const POLY_BASE_LIST& outlines, const SmoothPatterns& patterns, MANWIN& window) {
  for (const POLY_BASE& outline : outlines) {
    // A node that is no chain-code outline, or is 500 or more wide or high, is not drawn itself;
    // its children are tried instead.
    if (!outline.is_step() || outline.box.width() >= max_plotted_size || outline.box.height() >= max_plotted_size) {
      plot_outline_smoothness(outline.children, patterns, window);
      continue;
    }
    // Rating adds to what it is given, so a fresh one is needed for each outline.
    SmoothnessRating rating;
    const bool rated = rate_outline_smoothness(outline, patterns, rating, true);
    plot_polygon(outline, window, !rated ? MW_COLOR::blue : rating.is_smooth() ? MW_COLOR::green : MW_COLOR::red);
  }
}

void show_outline_smoothness(const POLY_BASE_LIST& outlines, const PIXELS& page) {
  if (const auto patterns = read_smooth_patterns())
    plot_outline_smoothness(outlines, *patterns, *MANWIN::create_window("clumps", page));
}

bool outline_is_smooth(const POLY_BASE& outline) {
  const auto patterns = read_smooth_patterns();
  SmoothnessRating rating;
  return patterns && rate_outline_smoothness(outline, *patterns, rating, true) && rating.is_smooth();
}

}  // namespace zelk
