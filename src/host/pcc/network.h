// The PCC network: fully connected layers with rectifiers between them, in integers.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "host/pcc/features.h"

namespace zelk::pcc {

inline constexpr int activation_unit = 256;  // stands for 1.0, in features, hidden values and logits alike
inline constexpr int scale_bits = 24;
inline constexpr int widest_layer = 1024;
inline constexpr int rows_at_once = 4;  // a layer's outputs are a multiple of this

// output = (weights · input) * scale / 2^scale_bits + bias
struct Layer {
  int inputs = 0;
  int outputs = 0;
  std::vector<std::int32_t> scales;
  std::vector<std::int32_t> biases;
  std::vector<std::int8_t> weights;  // one row for each output
};

// Fills `logits` with the first outputs of the last layer.
void run_network(std::span<const Layer> layers, const Features& features, std::span<std::int16_t> logits);

}  // namespace zelk::pcc
