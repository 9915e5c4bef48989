// New clumps get the same first reading as those of the page parse.

#include "engine/layout/words/underlines/returned_clumps.h"

#include "engine/geometry/region/region.h"
#include "engine/model/clump/candidate.h"
#include "engine/recognition/classify/plugin.h"

namespace zelk {

std::unique_ptr<CLUMP> classified_clump(POLY_BASE& outline, CLASSAPI* classifier, const POLY_REGN* region) {
  auto clump = std::make_unique<CLUMP>(&outline);
  CLUMPGRP* group = clump->make_clumpgrp();
  if (classifier) classifier->classify_group(*group, 0, region);
  return clump;
}

}  // namespace zelk
