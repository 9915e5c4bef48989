// Prepares a glyph for the shape handlers.

#include "engine/style/shapes/shape_context.h"

namespace zelk::style {

LetterShapeContext glyph_pair_setup(const GlyphBitmap& glyph, ImageSize page) {
  LetterShapeContext shape{.glyph = {glyph}, .transposed = {glyph_transpose(glyph)}, .page = page};
  glyph_measure(shape.glyph);
  glyph_measure(shape.transposed);
  glyph_ink_stats(shape.glyph.bitmap);
  return shape;
}

}  // namespace zelk::style
