// Projects a text line's clumps onto its columns, for finding a fixed pitch and cutting the line at it.

#include <algorithm>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/layout/records/line_record.h"
#include "engine/layout/records/line_tunables.h"
#include "engine/model/choice/choice.h"
#include "engine/recognition/chop/vector/seam_cutting.h"
#include "host/services/log.h"

namespace zelk {
namespace {

constexpr int min_glyphs_per_inch = 100;

// These fill their cells, so the borders of the cells may lie just inside them.
constexpr std::u16string_view cell_filling_letters = u"MWmw";
constexpr int min_cell_filling_width = 5;

// Indexes the profiles unchecked, so the clump must lie within the line. The right edge has a
// column of its own, which coverage leaves out.
void project_clump(BK_LINE& line, const CLUMP& clump) {
  const int height = clump.box.height();
  const int left = clump.box.left - line.left;
  const int right = clump.box.right - line.left;
  std::vector<int>& edges = line.edge_profile;
  edges[left] += height;
  edges[right] += height;
  for (int x = left; x < right; ++x) line.coverage_profile[x] += height;
  if (right - left >= min_cell_filling_width && is_one_of(clump.first_char(), cell_filling_letters)) {
    // Adds strong edges one column inside, each at least three times the clump's height, in place
    // of what was there.
    edges[left + 1] = edges[right - 1] = edges[left] + 2 * height;
  }
}

// Gives the columns of each gap the negated mean of the edges beside it.
void fill_gaps(const std::vector<int>& coverage, std::vector<int>& edges) {
  const int length = static_cast<int>(edges.size());
  int last_edge = 0;
  for (int x = 0; x < length; ++x) {
    // Only positive values are edges; gaps already filled hold negative ones.
    if (edges[x] > 0) last_edge = edges[x];
    if (coverage[x] != 0) continue;

    const auto next_edge = std::find_if(edges.begin() + x + 1, edges.end(), [](int edge) { return edge != 0; });
    // Rounds away from zero: edges of 20 and 25 give (-45 - 1) / 2 = -23. At the ends of the line
    // the missing edge counts as 0.
    const int fill = (-(last_edge + (next_edge == edges.end() ? 0 : *next_edge)) - 1) / 2;
    // Shares `x` with the outer loop, and leaves alone any column that holds an edge.
    for (; x < length; ++x) {
      if (edges[x] == 0) edges[x] = fill;
      if (coverage[x] != 0) break;
    }
    if (x < length && edges[x] > 0) last_edge = edges[x];
  }
}

void mark_seam(BK_LINE& line, const CHOP_PT& start) {
  Extent columns;
  for (const CHOP_PT* point = &start; point; point = point->partner->next_chop) {
    columns.include(point->pos.x - line.left);
    // The loop's step goes through `partner`, so a point without one must end the walk here.
    if (!point->partner) break;
    columns.include(point->partner->pos.x - line.left);
  }
  const int last = std::min(columns.high + fpchop_chop_point_reach, line.profile_len() - 1);
  for (int x = std::max(columns.low - fpchop_chop_point_reach, 0); x <= last; ++x) {
    line.chop_marks[x].at_seam = true;
    // Where seams overlap, the column keeps the greatest value.
    line.chop_marks[x].best_value = std::max<int>(line.chop_marks[x].best_value, start.value);
  }
}

void mark_seams(BK_LINE& line, const CLUMP& clump) {
  for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) {
    for (const CHOP_PT& point : outline.chop_pts()) {
      // Only the point that starts a seam leads to the walk along its whole chain.
      if (starts_seam(point)) mark_seam(line, point);
    }
  }
}

}  // namespace

void BK_LINE::compute_clump_profiles(int resolution) {
  // One column more than the width, as the right edge is indexed too.
  const auto length = static_cast<std::size_t>(std::max(width() + 1, 0));
  coverage_profile.assign(length, 0);
  edge_profile.assign(length, 0);
  chop_marks.assign(length, {});

  // At a resolution of 300, clumps under 3 in both directions are left out.
  const int min_glyph = resolution / min_glyphs_per_inch;
  for (const CLUMP& clump : clumps) {
    const I2BOX& box = clump.box;
    // Seams are marked before the checks below, so clumps left out of the profiles still
    // contribute theirs.
    mark_seams(*this, clump);
    if (clump.flag(CLUMP_FLAGS::row_repeat)) continue;
    if (box.is_unset() || box.left < left || box.right > right) {
      log_message(LogLevel::warning, "clump %d..%d lies outside its line %d..%d", box.left, box.right, left, right);
    } else if (std::max(box.width(), box.height()) >= min_glyph) {
      project_clump(*this, clump);
    }
  }
  // Must wait for the last clump, since a gap is a column that none of them covers.
  fill_gaps(coverage_profile, edge_profile);
}

}  // namespace zelk
