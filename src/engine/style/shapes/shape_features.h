// The features that several shape handlers look for.
#pragma once

#include <optional>

#include "engine/style/shapes/shape_context.h"

namespace zelk::style {

constexpr bool between(int value, int low, int high) { return value >= low && value <= high; }

// Edges. Those that take a polyline give 0 for one without segments.

inline int mean_direction(const Polyline& line) { return poly_mean_dir(line, 0, line.last); }
inline int mean_steepness(const Polyline& line) { return poly_mean_absdir(line, 0, line.last); }
inline int last_direction(const Polyline& line) { return line.last > 0 ? line.direction[line.last - 1] : 0; }
inline int longest_direction(const Polyline& line) { return line.direction[poly_longest_run(line)]; }
inline int deepest_notch(const EdgeProfile& edge) { return edge.depth.height[poly_highest(edge.depth)]; }

// The notches of an edge that are more than a ragged pixel deep.
Peaks clear_notches(const EdgeProfile& edge);
// How much of the glyph's box the notches of an edge take, in percent.
int notch_area(const EdgeProfile& edge);

// The first and last vertex that are no higher than `height`: where the edge comes that near to its border.
std::optional<VertexRange> part_within(const Polyline& line, int height);

// The first vertex from `from` on at which the edge stops curving round the ink; the last vertex when there is none.
int next_hollow(const Polyline& line, int from);
// The vertex of `from..to` with the most negative turn, the first of equals.
int sharpest_hollow(const Polyline& line, int from, int to);
// The edge goes straight in and out again at this inner vertex, as at a break in a stroke. Fewer than three pixels each
// way may be a ragged edge.
inline bool is_crack(const Polyline& line, int vertex) { return line.rise[vertex - 1] >= 3 && line.rise[vertex] <= -3; }

// Stems

// The longest nearly straight part of an edge. Its segments keep within `tolerance` degrees of the first: a wide
// tolerance takes in worn edges and the brackets of serifs, a narrow one the bare stem.
struct StemEdge {
  int length = 0;     // in rows
  int direction = 0;  // from end to end
  int mean_direction = 0;
};
StemEdge stem_edge(const Polyline& line, int tolerance = 15);
// The left edge of a stem that takes 40 % of the rows, on the coarse polyline if the fine one is too ragged.
std::optional<StemEdge> long_left_stem(const LetterShapeContext& shape);

inline int two_sided_slant(int left_direction, int right_direction) { return (right_direction - left_direction) >> 1; }

// The second column is full of ink, so no serif holds the stem off the left border.
bool stem_at_left_border(const LetterShapeContext& shape);
// The mark of a stem that showed no serifs. A leaning stem cannot fill a column, and is sans serif without that proof.
ShapeMark mark_without_serifs(const LetterShapeContext& shape, int slant = 0);

// The `stem` rows are clearly thinner than the thickest of the rows from `foot_top` down.
bool stands_on_serif(const LetterShapeContext& shape, RowRange stem, int foot_top, Thinness thinness);
// Or than the thickest of the rows above them.
bool hangs_from_serif(const LetterShapeContext& shape, RowRange stem, Thinness thinness);

inline ShapeMark serif_or_sans(bool serif) { return serif ? MARK_SERIF : MARK_SANS; }
inline ShapeMark serif_if(bool serif) { return serif ? MARK_SERIF : MARK_NONE; }

// The glyph sheared upright and measured anew; nothing when no ink is left of it.
std::optional<LetterShapeContext> made_upright(const LetterShapeContext& shape, int slant);

int rows_with_two_runs(const LetterShapeContext& shape, int first_row, int end_row);
// The row at which, from `first_row` down, the third row in a row crosses two strokes.
std::optional<int> third_forked_row(const LetterShapeContext& shape, int first_row);

// The measure of an "S" or "5": how many rows of the page its upper hook hangs down, and in the lowest byte a
// difference of directions.
int hook_measure(const LetterShapeContext& shape, int hook_rows, int flatness_difference);

}  // namespace zelk::style
