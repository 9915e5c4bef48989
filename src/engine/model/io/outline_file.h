// Outline files, for debugging: a snapshot of a page's outline tree with its chop points, clumps, candidates, choices,
// words and text lines, followed by the fonts of font_mgr. Noise regions are left out, and so are the outlines that lie
// directly in a region other than text.
#pragma once

#include <string>

#include "engine/model/clump/candidate.h"

namespace zelk {

// With a filter, an ink clump keeps only the candidates that have one of its flags. The regions' children are put in
// the order of their clumps, and the clump counts of their words are corrected.
bool write_cg_file(const std::string& path, POLY_BASE_LIST& tree, Flags<CLUMPGRP_FLAGS> filter = {});

// Appends to the tree and replaces the fonts. After a failure the tree holds the top-level nodes that were read whole.
[[nodiscard]] bool read_cg_file(const std::string& path, POLY_BASE_LIST& tree);

// Whether the candidates and words of the regions are all listed where they end.
bool assert_core_integrity(const POLY_BASE_ILIST& regions);

}  // namespace zelk
