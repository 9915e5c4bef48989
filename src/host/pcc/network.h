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

  // What the pixels add to each sum of the first layer. This is most of the work, and the same wherever on its line a
  // character lies.
  using PixelSums = std::vector<int>;
  PixelSums sum_pixels(const PixelFeatures& features) const;

  // Fills `logits` with the first outputs of the last layer.
  void run(const PixelSums& pixel_sums, const GeometryFeatures& geometry, std::span<std::int16_t> logits) const;

 private:
  struct Stage {
    explicit Stage(const Layer& layer);
    // Sets `sums` to what the inputs from `first` on add to them; none is negative.
    void sum(int first, std::span<const std::int16_t> activations, int* sums) const;
    void finish(const int* sums, int lowest, std::int16_t* outputs) const;

    int inputs;
    int blocks;  // for each input
    std::vector<std::int32_t> scales;
    std::vector<std::int32_t> biases;
    std::vector<WeightBlock> weights;
  };

  std::vector<Stage> stages_;
};

}  // namespace zelk::pcc
