// Makes clumps of the outlines that come back to a text line from a ruling line.
#pragma once

#include <memory>

#include "engine/layout/records/line_record.h"

namespace zelk {

// With its candidate, which is classified if there is a classifier.
std::unique_ptr<CLUMP> classified_clump(POLY_BASE& outline, CLASSAPI* classifier, const POLY_REGN* region);

}  // namespace zelk
