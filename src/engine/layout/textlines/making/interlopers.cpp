#include "engine/layout/textlines/making/interlopers.h"

#include "engine/layout/records/ditto_marks.h"
#include "engine/layout/records/region_record.h"

namespace zelk {
namespace {

// A line of marks belongs to one that is nearer than this, in line spacings.
DOUBLE_THRESHOLD makeline_interloper_distance{"makeline_interloper_distance", 0.75};
// A line this much lower than its neighbour is made of that one's accents and dots.
DOUBLE_THRESHOLD makeline_interloper_height{"makeline_interloper_height", 0.5};

struct Neighbour {
  BK_LINE* line = nullptr;
  double distance = 0;
};

// Among the lines after this one (`direction` 1) or before it (-1) that share columns with it.
Neighbour nearest_neighbour(const BK_LINE& line, int direction) {
  const auto step = direction > 0 ? next_in_list<TEXT_LINE> : previous_in_list<TEXT_LINE>;
  Neighbour nearest;
  for (TEXT_LINE* text_line = step(line.line); text_line; text_line = step(text_line)) {
    BK_LINE* other = bk_line(*text_line);
    if (line.right <= other->left || line.left >= other->right) continue;
    const double distance = direction * (other->bottom_offset - line.bottom_offset);
    if (!nearest.line || distance < nearest.distance) nearest = {other, distance};
  }
  return nearest;
}

bool dwarfs(const Neighbour& neighbour, const BK_LINE& line, double max_distance) {
  return neighbour.line && neighbour.distance < max_distance &&
         makeline_interloper_height * neighbour.line->mean_height > line.mean_height;
}

}  // namespace

void remove_interlopers(POLY_REGN& region) {
  BK_REGN& info = *bk_regn(region);
  info.estimate_line_spacing(region);
  const double max_distance = makeline_interloper_distance * info.line_spacing;

  bool spacing_is_stale = false;
  for (TEXT_LINE* text_line : region.textlines.pointers()) {
    BK_LINE& line = *bk_line(*text_line);
    if (line.alnum_count > 0 || line.holds_only_nil_signs()) continue;
    const Neighbour below = nearest_neighbour(line, 1);
    if (!dwarfs(below, line, max_distance) && !dwarfs(nearest_neighbour(line, -1), line, max_distance)) continue;

    if (below.line) below.line->steal_punctuation2(line);
    if (are_ditto_marks(line.clumps)) continue;
    region.noise_clumps.splice_back(line.clumps);
    spacing_is_stale |= &line == info.first_line || &line == info.last_line;
    region.textlines.erase(text_line);
  }
  if (spacing_is_stale) info.estimate_line_spacing(region);
}

}  // namespace zelk
