// Parts ink that should not touch, such as the two dots of an Arabic letter.

#include "engine/geometry/cutting/outline_cutter.h"
#include "engine/geometry/region/region.h"
#include "engine/model/clump/clump.h"
#include "engine/model/edit/gap_cut_debug.h"

namespace zelk {
namespace {

INT_THRESHOLD chopwithgap_drop_left{"_chopwithgap_drop_left", 0};  // forgets the part left of the cut

// What lies right of the line; the rest is deleted.
POLY_BASE_LIST trimmed(POLY_BASE_LIST pieces, I2COORD start, I2COORD vector) {
  POLY_BASE_LIST kept;
  while (!pieces.empty()) {
    POLY_BASE_LIST right;
    POLY_BASE_LIST strip;
    chop_outline(pieces.pop_front(), start, vector, vector, right, strip);
    debug_gap_cut("chop gap 2", right, strip, start, vector);
    kept.splice_back(right);
  }
  return kept;
}

}  // namespace

void CLUMP::chop_outline_with_gap(POLY_REGN& region, POLY_BASE_IIT& it, I2COORD start, I2COORD vector) {
  POLY_BASE_LIST right;
  POLY_BASE_LIST left;
  chop_outline(take_from_list(it.remove()), start, vector, vector, right, left);
  debug_gap_cut("chop gap 1", right, left, start, vector);

  const bool separated = !right.empty() && !left.empty();
  if (separated) {
    if (chopwithgap_drop_left) left.clear();
    right = trimmed(std::move(right), start + I2COORD(1, 0), vector);
  }
  debug_gap_cut(separated ? "chop gap end" : "chop gap 1 Oops", right, left, start, vector);

  left.splice_back(right);
  for (auto piece = left.last(); piece; --piece) it.insert(piece.get());
  region.add_children(left);
}

}  // namespace zelk
