// Features of edges and stems that the shape handlers share.

#include "engine/style/shapes/shape_features.h"

#include <algorithm>
#include <span>

namespace zelk::style {

Peaks clear_notches(const EdgeProfile& edge) {
  Peaks notches;
  // The order of poly_peaks is kept, and slant_of_f relies on it when it takes the first notch.
  for (const int peak : poly_peaks(edge.depth))
    if (edge.depth.height[peak] >= 2) notches.push_back(peak);
  return notches;
}

int notch_area(const EdgeProfile& edge) { return percent_of(poly_area_all(edge.depth), edge.length * edge.span); }

std::optional<VertexRange> part_within(const Polyline& line, int height) {
  const auto first = sb_first_le(line.height, 0, line.last, height);
  if (!first) return std::nullopt;
  // The search from the other end needs no check, since the first one has already found a match.
  // Vertices between the two may still be higher than `height`.
  return VertexRange{*first, *sb_last_le(line.height, 0, line.last, height)};
}

int next_hollow(const Polyline& line, int from) {
  // The last vertex is never tested, so callers such as shape_t read a result of `line.last` as
  // "none".
  for (int vertex = from; vertex < line.last; ++vertex)
    if (line.turn[vertex] <= 0) return vertex;
  return line.last;
}

int sharpest_hollow(const Polyline& line, int from, int to) {
  // Subtracting the start of the whole array, not of the subspan, turns the pointer into a vertex
  // of `line`.
  return static_cast<int>(sw_min_ptr(SignedWords(line.turn).subspan(from, to - from + 1)) - line.turn.data());
}

StemEdge stem_edge(const Polyline& line, int tolerance) {
  const Stretch stretch = poly_longest_straight(line, any_direction, tolerance);
  return {stretch.weight, line.chord(stretch.from, stretch.to), poly_mean_dir(line, stretch.from, stretch.to)};
}

std::optional<StemEdge> long_left_stem(const LetterShapeContext& shape) {
  for (const Polyline* line : {&shape.left().fine, &shape.left().coarse}) {
    const StemEdge stem = stem_edge(*line);
    if (percent_of(stem.length, shape.rows()) >= 40) return stem;
  }
  return std::nullopt;
}

bool stem_at_left_border(const LetterShapeContext& shape) {
  return percent_of(shape.column_ink().values[1], shape.rows()) > 90;
}

ShapeMark mark_without_serifs(const LetterShapeContext& shape, int slant) {
  return stem_at_left_border(shape) || slant >= 5 ? MARK_SANS : MARK_NONE;
}

bool stands_on_serif(const LetterShapeContext& shape, RowRange stem, int foot_top, Thinness thinness) {
  return row_ink_thin(shape.row_ink(), stem, {foot_top, shape.rows() - 1}, thinness);
}

bool hangs_from_serif(const LetterShapeContext& shape, RowRange stem, Thinness thinness) {
  // The range ends with the stem's own first row, so it holds a row even when the stem starts at
  // row 0.
  return row_ink_thin(shape.row_ink(), stem, {0, stem.first}, thinness);
}

std::optional<LetterShapeContext> made_upright(const LetterShapeContext& shape, int slant) {
  // The copy may be halved further, so rows measured on `shape` need shifting first, as shape_1Il
  // does.
  const GlyphBitmap upright = glyph_deslant_64(shape.glyph.bitmap, slant, shape.page);
  if (upright.empty()) return std::nullopt;
  return glyph_pair_setup(upright, shape.page);
}

int rows_with_two_runs(const LetterShapeContext& shape, int first_row, int end_row) {
  return static_cast<int>(std::ranges::count(shape.row_runs().between(first_row, end_row), 2));
}

std::optional<int> third_forked_row(const LetterShapeContext& shape, int first_row) {
  for (int row = first_row, forked = 0; row < shape.rows(); ++row) {
    // Any other count starts the tally again: with forks in rows 4, 5 and 6 the result is 6, the
    // last of them.
    forked = shape.row_runs().counts[row] == 2 ? forked + 1 : 0;
    if (forked == 3) return row;
  }
  return std::nullopt;
}

int hook_measure(const LetterShapeContext& shape, int hook_rows, int flatness_difference) {
  // The scale shift undoes the halvings: 5 rows at shift 1 give 5 << 9, or 10 above the low byte.
  // The mask keeps a negative difference out of the row count, so -3 is stored as 253.
  return hook_rows << (shape.glyph.bitmap.scale_shift + 8) | (flatness_difference & 0xFF);
}

}  // namespace zelk::style
