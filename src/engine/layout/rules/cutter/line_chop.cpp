// Binds the cutter to a page, and drives the search for the strokes of an outline.

#include "engine/layout/rules/cutter/line_chop.h"

#include "engine/layout/rules/cutter/cutter_debug.h"
#include "engine/layout/rules/cutter/cutter_tunables.h"
#include "engine/layout/rules/cutter/line_partners.h"
#include "engine/layout/rules/cutter/line_validation.h"
#include "engine/layout/rules/cutter/segment_clustering.h"
#include "engine/layout/rules/cutter/segment_finder.h"
#include "host/image/pixels.h"

namespace zelk {
namespace {

// Turns one outline into lists of paired stroke edges, one list for each direction. The setup must
// come first, because the search reads the image and the two tolerances stored there. Segments are
// gathered by direction, clustered into lines, validated, and then matched with edges that run the
// opposite way. Each stage refines the same four lists. A line that fails only loses `valid`, and
// it stays in its list until the last step takes it out.
constexpr int max_coarse_dpi = 200;
// Pixels that an edge may waver by at low resolution.
DOUBLE_THRESHOLD linechop_coarse_run_tolerance{"linechop_coarse_run_tolerance", 2.5};
// And between two pieces of it.
DOUBLE_THRESHOLD linechop_coarse_cluster_tolerance{"linechop_coarse_cluster_tolerance", 3.5};
INT_THRESHOLD linechop_trim_hooks{"linechop_trim_hooks", 1};  // cuts off where an edge turns into a letter at its end

void collect_crossing_lines(CrossingLines& lines, CrossingLines* rejected) {
  for (const int direction : all_directions) {
    CROSSING_LINE_LIST invalid = lines[direction].extract_if([](const CROSSING_LINE& line) { return !line.valid; });
    if (rejected) (*rejected)[direction].splice_back(invalid);
  }
}

}  // namespace

void LINE_CHOP::setup(const PIXELS& page) {
  image_ = &page;
  skew_.resize(page.x_size(), page.y_size());
  // A page of exactly 200 dpi still counts as coarse.
  const bool coarse = y_resolution() <= max_coarse_dpi;
  run_tolerance_ = coarse ? linechop_coarse_run_tolerance : linechop_run_tolerance;
  cluster_tolerance_ = coarse ? linechop_coarse_cluster_tolerance : linechop_cluster_tolerance;
}

int LINE_CHOP::x_resolution() const { return image_->x_resolution(); }
int LINE_CHOP::y_resolution() const { return image_->y_resolution(); }

void LINE_CHOP::find_lines(POLY_STEP& outline, int min_length, CrossingLines& lines, CrossingLines* rejected,
                           const THR_PARAM& limits) {
  SegmentLists segments;
  find_line_segments(outline, segments, run_tolerance_);
  for (POLY_STEP& hole : only<POLY_STEP>(outline.children)) find_line_segments(hole, segments, run_tolerance_);
  skew_.fill_band_tables(segments, outline.box);

  for (const int direction : all_directions) {
    // Half the tolerance goes first, so that close segments join before the wider pass can draw in
    // more distant ones.
    for (const double tolerance : {cluster_tolerance_ / 2, cluster_tolerance_}) {
      cluster_segments(direction, segments[direction], lines[direction], x_resolution(), tolerance);
    }
    if (linechop_trim_hooks) trim_end_hooks(direction, lines[direction]);
    validate_crossing_lines(direction, min_length, limits.long_piece, outline, lines[direction]);
    skew_.update_line_offsets(direction, lines[direction]);
  }
  show_crossing_lines(*image_, outline, lines);

  // Pairing waits until every direction is validated, because the partner of an eastward edge is
  // in the westward list.
  pair_stroke_edges(EAST, outline, lines, min_length, limits.aspect_ratio, x_resolution());
  pair_stroke_edges(SOUTH, outline, lines, min_length, limits.aspect_ratio, y_resolution());
  reject_false_pairs(outline, lines[EAST]);
  // The failed lines have to be shown now, since the next step takes them out of the lists.
  show_rejected_lines(*image_, lines);
  collect_crossing_lines(lines, rejected);
}

// One frame serves the outline, its holes and both edges, so that their coordinates still agree
// after the turn.
void LINE_CHOP::rotate_right(I2COORD frame, POLY_STEP& outline, CROSSING_LINE& line, CROSSING_LINE& partner) {
  outline.rotate_right(frame, false);
  for (POLY_STEP& hole : only<POLY_STEP>(outline.children)) hole.rotate_right(frame, false);
  line.rotate_right(frame);
  partner.rotate_right(frame);
}

}  // namespace zelk
