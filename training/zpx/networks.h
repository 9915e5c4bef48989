// Trains a network of one hidden layer in floating point, and rounds it to the ZPX engine's integers.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "engine/recognition/zpx/shape/network.h"

namespace zelk::training {

// Inputs are in 256ths; the engine is fed twice their value.
struct NetExample {
  int code = 0;
  ZPX_FEATURES inputs{};
};

struct NetTraining {
  int input_count = zpx_feature_count;
  int hidden_count = 64;
  int epochs = 20;
  int threads = 1;                             // the result depends on it
  std::function<bool(int, int)> look_alike{};  // whether shape alone often cannot tell two codes apart
  std::array<int, 2> scales{};                 // of the layers; 0 fits the scale to the weights
};

struct TrainedNet {
  ZPX_NET net;  // one output for each code among the examples, in ascending order
  // Percentages, on some of the examples.
  double right = 0;
  double same_winner_after_rounding = 0;
};

TrainedNet train_zpx_net(const std::vector<NetExample>& examples, const NetTraining& training);

}  // namespace zelk::training
