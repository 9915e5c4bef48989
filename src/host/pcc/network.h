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

// The weights from one input to neighbouring outputs; a cache line.
struct alignas(64) WeightBlock {
  static constexpr int size = 64;
  std::int8_t of[size] = {};
};

// Layers in the form in which they run.
class Network {
 public:
  Network() = default;
  explicit Network(std::span<const Layer> layers);

  // Fills `logits` with the first outputs of the last layer.
  void run(const Features& features, std::span<std::int16_t> logits) const;

 private:
  struct Stage {
    explicit Stage(const Layer& layer);
    // Replaces the inputs, of which none is negative, with the outputs.
    void run(std::int16_t* activations, int lowest) const;

    int inputs;
    int blocks;  // for each input
    std::vector<std::int32_t> scales;
    std::vector<std::int32_t> biases;
    std::vector<WeightBlock> weights;
  };

  std::vector<Stage> stages_;
};

}  // namespace zelk::pcc
