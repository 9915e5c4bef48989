// Checks that the chop points of an outline are linked as cutting expects.

#include "engine/geometry/outline/chain_outline.h"
#include "engine/model/edit/clump_edit.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// Accepts the same outline, parent and child in either direction, and two children of one parent.
// Two outlines without a parent pass as well.
bool are_related(const POLY_STEP& a, const POLY_STEP* b) {
  return b && (b == &a || b->parent == &a || a.parent == b || a.parent == b->parent);
}

// Returns the first fault, or null if there is none. The missing partner is tested first because
// the last test reads through it.
const char* fault_of(const CHOP_PT& point, const POLY_STEP& outline) {
  if (!point.partner) return "has no partner";
  if (!point.is_mutual()) return "is not its partner's partner";
  if (point.outline != &outline) return "names another outline";
  return are_related(outline, point.partner->outline) ? nullptr : "has a partner on an unrelated outline";
}

}  // namespace

// Only reports and changes nothing; without trace logging the points aren't even visited.
void assert_mutual_chops(const POLY_STEP& outline) {
  if (!log_enabled(LogLevel::trace)) return;
  for (const CHOP_PT& point : outline.chop_pts()) {
    if (const char* fault = fault_of(point, outline)) {
      log_message(LogLevel::trace, "the chop point at %d,%d %s", point.pos.x, point.pos.y, fault);
    }
  }
}

void assert_mutuals(const CLUMP& clump) {
  for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) assert_mutual_chops(outline);
}

}  // namespace zelk
