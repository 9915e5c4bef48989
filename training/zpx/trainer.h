// Trains the templates and networks of one of ZPX's scripts.
#pragma once

#include <cstdint>
#include <iosfwd>

#include "training/zpx/model_files.h"

namespace zelk::training {

struct ZpxTraining {
  int samples = 2'500'000;
  int epochs = 20;
  int threads = 4;  // the result depends on it
  std::uint64_t seed = 1;
};

ZpxModel train_zpx(const ZpxCharacters& characters, const ZpxTraining& training, std::ostream& log);

}  // namespace zelk::training
