// The two walks through a glyph's background.

#include "engine/style/glyph/background_walks.h"

namespace zelk::style {
namespace {

// Whatever lies outside the glyph counts as ink, which is what keeps both walks within it. The
// bounds are tested first because the pixel read itself has no check.
bool blocks_walk(const GlyphBitmap& glyph, GlyphPoint at) {
  return !glyph.contains(at.row, at.column) || glyph.ink(at.row, at.column);
}

}  // namespace

GlyphPoint glyph_gap_walk(const GlyphBitmap& glyph, GlyphPoint start, Heading heading, std::vector<int>* path) {
  const bool level = heading == Heading::left || heading == Heading::right;
  const int step = heading == Heading::right || heading == Heading::down ? 1 : -1;
  const int far_edge = step < 0 ? 0 : (level ? glyph.width : glyph.rows) - 1;
  const int middle = ((level ? glyph.rows : glyph.width) - 1) / 2;
  const auto point = [level](int along, int aside) {
    return level ? GlyphPoint{aside, along} : GlyphPoint{along, aside};
  };

  int along = level ? start.column : start.row;
  int aside = level ? start.row : start.column;
  // Multiplying by the step lets one test serve both headings. A start on the far edge comes
  // straight back and adds nothing to the path.
  for (; (far_edge - along) * step > 0; along += step) {
    if (blocks_walk(glyph, point(along + step, aside))) {
      // A sidestep needs both the pixel beside and the one diagonally ahead, because the walk
      // moves aside and forward in the same step.
      const auto free_at = [&](int side) {
        return !blocks_walk(glyph, point(along, side)) && !blocks_walk(glyph, point(along + step, side));
      };
      const bool before = free_at(aside - 1), after = free_at(aside + 1);
      if (!before && !after) break;
      // With both sides open it turns towards the middle: in 9 rows the middle is 4, so row 3 goes
      // to 4, and row 4 itself goes to 3.
      aside += (before && after ? aside < middle : after) ? 1 : -1;
    }
    if (path) path->push_back(aside);
  }
  return point(along, aside);
}

GlyphPoint glyph_corner_walk(const GlyphBitmap& glyph, GlyphPoint start, Corner corner) {
  const int down = corner == Corner::bottom_left || corner == Corner::bottom_right ? 1 : -1;
  const int right = corner == Corner::top_right || corner == Corner::bottom_right ? 1 : -1;
  for (GlyphPoint at = start;;) {
    const GlyphPoint level{at.row, at.column + right}, upright{at.row + down, at.column};
    const GlyphPoint diagonal{upright.row, level.column};
    const bool level_blocked = blocks_walk(glyph, level), upright_blocked = blocks_walk(glyph, upright);
    // Two blocked neighbours end the walk even if the diagonal is free, so it does not slip
    // between ink pixels that touch at their corners.
    if (level_blocked && upright_blocked) return at;

    if (!blocks_walk(glyph, diagonal)) {
      at = diagonal;
    } else if (level_blocked || upright_blocked) {
      at = level_blocked ? upright : level;
    } else {
      // Just the diagonal pixel is ink here, so either way is open. The walk takes the direction
      // with more room left, and sideways on a tie: 3 rows and 5 columns left give a sideways
      // step.
      const int rows_left = down > 0 ? glyph.rows - 1 - at.row : at.row;
      const int columns_left = right > 0 ? glyph.width - 1 - at.column : at.column;
      at = rows_left <= columns_left ? level : upright;
    }
  }
}

}  // namespace zelk::style
