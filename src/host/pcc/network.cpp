#include "host/pcc/network.h"

#include <algorithm>
#include <utility>

#include "host/base/vectorised.h"

namespace zelk::pcc {

namespace {

// Low enough that no sum over the widest layer overflows.
constexpr int highest_activation = 16383;

ZELK_VECTORISED void run_layer(const Layer& layer, const std::int16_t* input, std::int16_t* output, int lowest) {
  const int inputs = layer.inputs;
  for (int first = 0; first < layer.outputs; first += rows_at_once) {
    const std::int8_t* weights = layer.weights.data() + first * inputs;
    int sums[rows_at_once] = {};
    for (int i = 0; i < inputs; ++i)
      for (int row = 0; row < rows_at_once; ++row) sums[row] += std::int16_t{weights[row * inputs + i]} * input[i];
    for (int row = first; row < first + rows_at_once; ++row) {
      const std::int64_t value =
          (std::int64_t{sums[row - first]} * layer.scales[row] >> scale_bits) + layer.biases[row];
      output[row] = static_cast<std::int16_t>(std::clamp<std::int64_t>(value, lowest, highest_activation));
    }
  }
}

}  // namespace

void run_network(std::span<const Layer> layers, const Features& features, std::span<std::int16_t> logits) {
  alignas(64) std::int16_t buffers[2][widest_layer];
  std::int16_t* input = buffers[0];
  std::int16_t* output = buffers[1];
  std::ranges::copy(features, input);
  for (const Layer& layer : layers) {
    run_layer(layer, input, output, &layer == &layers.back() ? -highest_activation : 0);
    std::swap(input, output);
  }
  std::copy_n(input, logits.size(), logits.begin());
}

}  // namespace zelk::pcc
