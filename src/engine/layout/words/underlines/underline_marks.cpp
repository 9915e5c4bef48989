// Notes on each clump the underline that runs below it. An underline of nothing becomes a plain line.

#include "engine/layout/words/underlines/underline_marks.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>

#include "engine/geometry/region/region.h"
#include "engine/model/clump/clump.h"
#include "engine/model/word/word_break.h"

namespace zelk {
namespace {

constexpr int max_offset = 127;

// Moves the rules instead of copying them, so that a rule is handled with the region that holds
// its middle. The winding number settles it where the region does not fill its box.
void take_lines_from_parent(POLY_REGN& region) {
  auto* parent = outline_cast<POLY_REGN>(region.parent);
  if (!parent) return;
  region.lines.splice_back(parent->lines.extract_if([&](const RULE_LINE& rule) {
    const I2COORD middle = ((rule.start + rule.end + F4COORD(0.5, 0.5)) / 2).truncated();
    return region.box.contains(middle) && region.winding_number(middle) != 0;
  }));
}

bool runs_beside(const RULE_LINE& rule, const TEXT_LINE& line) {
  const CLUMP* end = line.last_word ? line.last_word->end_clump : line.end_clump;
  return line.first_clump && end && rule.end.x > line.first_clump->box.left && end->box.left > rule.start.x;
}

// The distance is twice the mean gap at the rule's two ends, which serves as well for comparing.
// Baselines at 100 and 102 with a rule at 105 and 107 give 10. The first line wins a tie, and null
// means that no line runs beside the rule.
const TEXT_LINE* underlined_line(const RULE_LINE& rule, const POLY_REGN& region) {
  const TEXT_LINE* nearest = nullptr;
  double least = std::numeric_limits<double>::max();
  for (const TEXT_LINE& line : region.textlines) {
    if (!runs_beside(rule, line)) continue;
    const double distance =
        std::abs(line.baseline.evaluate(rule.start.x) + line.baseline.evaluate(rule.end.x) - rule.start.y - rule.end.y);
    if (distance >= least) continue;
    least = distance;
    nearest = &line;
  }
  return nearest;
}

bool mark_if_underlined(CLUMP& clump, const RULE_LINE& rule) {
  const auto x = static_cast<float>(clump.box.centre_x());
  // Being strictly between the ends also keeps the division below from having a zero divisor.
  if (x <= rule.start.x || x >= rule.end.x) return false;
  const float y = rule.start.y + (x - rule.start.x) * (rule.end.y - rule.start.y) / (rule.end.x - rule.start.x);
  const Sublines& lines = clump.sublines;
  // Half the descender depth, rounded up. With a depth of 9, a baseline at 100 and a descender
  // line at 109, the rule must pass between 95 and 114, both excluded.
  const int margin = (lines.descender_depth() + 1) / 2;
  if (y <= static_cast<float>(lines.baseline - margin) || y >= static_cast<float>(lines.descender_line + margin)) {
    return false;
  }
  // The offset is positive below the baseline. It is clamped before the cast because it is stored
  // in eight signed bits.
  clump.underline_offset =
      static_cast<std::int8_t>(std::clamp(static_cast<int>(y) - lines.baseline, -max_offset, max_offset));
  clump.underline_thickness = std::max<std::uint8_t>(static_cast<std::uint8_t>(static_cast<int>(rule.width)), 1);
  return true;
}

bool mark_underlined_clumps(const RULE_LINE& rule, const POLY_REGN& region) {
  const TEXT_LINE* line = underlined_line(rule, region);
  if (!line) return false;
  bool marked = false;
  // `|=` still calls the function after a first success, so every clump in the run gets its own
  // offset and thickness.
  for (CLUMP& clump : ClumpRun(line->first_clump, line->end_clump)) marked |= mark_if_underlined(clump, rule);
  return marked;
}

}  // namespace

void set_underline_flags(POLY_BASE_ILIST& regions) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    // This comes first so that the rules taken over are checked against this region's lines too.
    take_lines_from_parent(region);
    for (RULE_LINE& rule : region.lines) {
      if (rule.shape == POLY_SHAPE::underline && !mark_underlined_clumps(rule, region)) {
        rule.shape = POLY_SHAPE::horizontal_line;
      }
    }
  }
}

}  // namespace zelk
