// The chopper that tries each mode of the projection engine with the likeliest numbers of characters, and proposes the
// cut that severs the least ink. The image is the candidate's, in a frame of one pixel; `pitch` is 0 when there is
// none.
#pragma once

#include <array>
#include <optional>

#include "engine/model/model_fwd.h"
#include "engine/recognition/chop/chop_proposal.h"
#include "engine/recognition/chop/projection/projection_engine.h"

namespace zelk {

// Only a cut that runs well inside one of the candidate's clumps.
std::optional<ChopProposal> vp_chop_group(CLUMPGRP& group, const PIXELS& image, int pitch);
// Only one whose ends both lie between two page columns, these included.
std::optional<ChopProposal> find_chop_in_range(const CLUMPGRP& group, const PIXELS& image, int pitch, int left,
                                               int right);

// How many characters so wide a stretch of the clump's line holds, likeliest first.
std::array<int, 3> chars_in_clump(const CLUMP& clump, int width, int pitch);

// The segment whose window is what lies inside the image's frame.
segment_struct prepare_chop_segment(const PIXELS& image);
// As tarvo_vp_one, but a vertical cut names the first column of the right piece, as a cut between pixels does.
std::optional<ProjectionCut> chop_image(const segment_struct& segment, int count, CHOPPER_NAME mode);

}  // namespace zelk
