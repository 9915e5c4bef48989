// Trains PCC from the glyph corpus.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "host/pcc/model.h"

namespace zelk::training {

using TrainedPcc = pcc::StoredModel;

struct PccTraining {
  int rounds = 6000;  // in each, every learner sees 4,096 examples
  int learners = 3;   // one thread each; the result depends on their number
  std::uint64_t seed = 1;
  bool receipts = false;            // the network for the print of tills
  std::optional<TrainedPcc> start;  // a network to go on from; its classes may be others
  // Both leave the answers about all other characters as they are.
  bool only_new_classes = false;
  std::u16string only;
  std::function<void(int round, float loss)> progress = [](int, float) {};
};

TrainedPcc train_pcc(const PccTraining& training);

// The contents of the model's file.
std::vector<std::uint8_t> serialise(const TrainedPcc& model);

}  // namespace zelk::training
