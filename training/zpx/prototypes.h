// Condenses examples into the prototypes of a template table.
#pragma once

#include <span>
#include <vector>

#include "engine/recognition/zpx/shape/prototype.h"
#include "training/zpx/examples.h"

namespace zelk::training {

// About `budget` prototypes; common characters get more of them. Rejects are ignored.
std::vector<ZPX_PROTOTYPE> learn_zpx_prototypes(std::span<const ZpxExample> examples, int budget, int threads);

// The centres of at most `count` clusters of one character's examples.
std::vector<ZPX_PROTOTYPE> cluster_templates(std::span<const ZpxExample> examples, int count);

}  // namespace zelk::training
