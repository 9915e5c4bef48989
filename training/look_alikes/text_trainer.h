// Trains the network that tells look-alikes by the text around them.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "reader/mending/look_alikes/text_witness.h"
#include "training/look_alikes/practice_text.h"

namespace zelk::training {

struct TextTraining {
  int rounds = 800;
  int learners = 3;  // one on each core; the result depends on their number
  std::uint64_t seed = 1;
  TextShare share = TextShare::network;
  const reader::TextWitness* start = nullptr;  // where given, training goes on from there
  std::function<void(int round, float loss)> progress = [](int, float) {};
};

// Returns the contents of the witness's file.
std::vector<std::uint8_t> train_text_witness(const PracticeText& source, const TextTraining& training);

// The file of a network halfway between two, one of which went on from the other. It has learnt nearly all that the
// later one did, and forgotten less of what the earlier one knew.
std::vector<std::uint8_t> mean_of(reader::TextWitness witness, const reader::TextWitness& other);

}  // namespace zelk::training
