// Trains the trees that tell look-alikes by their print.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "training/look_alikes/boosted_trees.h"
#include "training/look_alikes/samples.h"

namespace zelk::training {

struct PrintReport {
  std::string kind;  // its readings
  int examples = 0;  // in sets that were not learnt from
  int misread = 0;   // by recognition
  int wrong_by_text = 0;
  int wrong_by_both = 0;
};

// Returns the contents of the witness's file. The witness of the text must be in the data folder.
std::vector<std::uint8_t> train_print_witness(std::span<const LookAlikeSample> samples, const BoostingPlan& plan);

// Learns from most sets, and counts the errors in the others.
std::vector<PrintReport> test_print_witness(std::span<const LookAlikeSample> samples, const BoostingPlan& plan);

}  // namespace zelk::training
