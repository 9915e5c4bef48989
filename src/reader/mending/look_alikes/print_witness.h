#pragma once

#include <span>

#include "reader/mending/look_alikes/kinds.h"

namespace zelk::reader {

class PrintWitness {
 public:
  static const PrintWitness* instance() { return nullptr; }
  Likelihoods likelihoods(const LookAlikes& /*kind*/, const Likelihoods& /*by_text*/, std::span<const float> /*measures*/) const {
    return {};
  }
};

}  // namespace zelk::reader
