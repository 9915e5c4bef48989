// What a shape handler is given and what it answers.
//
// A profile holds distances from the border to the ink, so a stem that leans to the right has negative directions on
// the left profile and positive ones on the right, and a notch in an edge is a peak of its depth polyline.
//
// The limits in the handlers describe how letters are drawn. Directions and turns are in degrees, lengths in percent of
// the glyph's rows or columns, or else in its pixels, of which there are at most 64 each way. A handler that is too
// strict only loses a witness, since rejected letters have no say in their font; one that is too lenient lets a
// misread letter tell of serifs and slants that nobody drew. So when in doubt they reject.
#pragma once

#include <optional>

#include "engine/style/glyph/profiles.h"

namespace zelk::style {

struct LetterShapeContext {
  MeasuredGlyph glyph;
  MeasuredGlyph transposed;
  ImageSize page;

  int rows() const { return glyph.bitmap.rows; }
  int width() const { return glyph.bitmap.width; }
  int of_rows(int percent) const { return percent_part(rows(), percent); }
  int of_width(int percent) const { return percent_part(width(), percent); }

  const EdgeProfile& left() const { return glyph.left; }
  const EdgeProfile& right() const { return glyph.right; }
  const EdgeProfile& top() const { return transposed.left; }
  const EdgeProfile& bottom() const { return transposed.right; }
  const InkProfile& row_ink() const { return glyph.ink; }
  const InkProfile& column_ink() const { return transposed.ink; }
  const RunCounts& row_runs() const { return glyph.runs; }
  const RunCounts& column_runs() const { return transposed.runs; }
};

// Measures a glyph of 1 to 64 rows and columns from all four sides.
LetterShapeContext glyph_pair_setup(const GlyphBitmap& glyph, ImageSize page);

enum ShapeMark {
  MARK_NONE = 0,
  MARK_SERIF = 1,
  MARK_SANS = 2,
  MARK_FORM = 4,  // the letter has its cursive form
};

struct ShapeReading {
  std::optional<int> slant{};  // in degrees, positive to the right
  ShapeMark mark = MARK_NONE;
  int measure = 0;
};

// Nothing when the glyph is not shaped as the handler's letters are.
using Verdict = std::optional<ShapeReading>;
inline constexpr std::nullopt_t rejected = std::nullopt;

using ShapeHandler = Verdict (*)(const LetterShapeContext&);

}  // namespace zelk::style
