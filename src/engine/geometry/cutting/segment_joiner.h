// Deciding which segment ends belong together, and closing the segments into outlines.
//
// New outlines are inserted before `output` and get `parent` as their parent pointer, without joining its children.
// Those that are invalid, have no area, or are smaller than `min_size` both ways are dropped. Records that find no
// partner stay in their list.
#pragma once

#include <memory>

#include "engine/geometry/cutting/step_segment.h"

namespace zelk {

// For the ends along one cut: always connects the nearest two. Members of `pool` become children of the new outlines
// that enclose them. The chop points of what is dropped go to `discarded`, as other points may still link to them.
void join_all_segments(POLY_STEP_SEGMENT_LIST& segments, POLY_BASE_LIST& pool, F4COORD min_size, POLY_BASE* parent,
                       POLY_BASE_IT& output, CHOP_PT_LIST& discarded);

// For the ends along the two edges of a removed line that runs in `direction`; the lists may be the same. Outlines that
// reach outside (0, 0)..limit are dropped too. Answers false if some join bridged a gap that `ink` does not fill.
bool join_paired_segments(POLY_STEP_SEGMENT_LIST& first, POLY_STEP_SEGMENT_LIST& second, I2COORD direction,
                          F4COORD min_size, const POLY_BASE* ink, POLY_BASE* parent, POLY_BASE_IT& output,
                          I2COORD limit);

// Makes a single outline of two lists whose records alternate, start first in one and end first in the other: the
// outermost ends are connected across, the others to their neighbours. Nothing is dropped for its size or shape.
// Answers as join_paired_segments does.
bool connect_segment_pairs(POLY_STEP_SEGMENT_LIST& first, POLY_STEP_SEGMENT_LIST& second, const POLY_BASE* ink,
                           POLY_BASE* parent, POLY_BASE_IT& output);

// Takes the outline's chop points out of the seams that they are part of and moves them, dead, to `discarded`.
void unlink_chop_pts(POLY_STEP& outline, CHOP_PT_LIST& discarded);
// Marks the points dead and moves them to `discarded`.
void discard_chop_pts(CHOP_PT_LIST& points, CHOP_PT_LIST& discarded);

}  // namespace zelk
