#include "host/pcc/network.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "host/base/x86_vectors.h"
#include "training/corpus/random.h"

namespace zelk::test {
namespace {

pcc::Layer random_layer(int inputs, int outputs, training::Random& random) {
  pcc::Layer layer{inputs, outputs, std::vector(outputs, 1 << (pcc::scale_bits - 9)), {}, {}};
  for (int output = 0; output < outputs; ++output) layer.biases.push_back(random.between(-100, 100));
  for (int i = 0; i < inputs * outputs; ++i) layer.weights.push_back(static_cast<std::int8_t>(random.below(256) - 128));
  return layer;
}

std::vector<std::int16_t> plain_outputs(const pcc::Layer& layer, const std::vector<std::int16_t>& inputs) {
  std::vector<std::int16_t> outputs;
  for (int output = 0; output < layer.outputs; ++output) {
    std::int64_t sum = 0;
    for (int i = 0; i < layer.inputs; ++i)
      sum += layer.weights[output * layer.inputs + i] * std::max<int>(inputs[i], 0);
    outputs.push_back(
        static_cast<std::int16_t>((sum * layer.scales[output] >> pcc::scale_bits) + layer.biases[output]));
  }
  return outputs;
}

TEST(PccNetwork, GivesThePlainSumsWithAndWithoutVectorInstructions) {
  training::Random random(1);
  const pcc::Layer layers[] = {random_layer(pcc::feature_count, 132, random), random_layer(132, 20, random)};
  const pcc::Network network(layers);
  for (const unsigned inked_in_ten : {0, 1, 5, 10}) {
    pcc::Features features{};
    for (std::uint8_t& feature : features)
      if (random.below(10) < inked_in_ten) feature = static_cast<std::uint8_t>(random.below(256));
    pcc::PixelFeatures pixels;
    pcc::GeometryFeatures geometry;
    std::ranges::copy(std::ranges::copy_n(features.begin(), pixels.size(), pixels.begin()).in, features.end(),
                      geometry.begin());
    const auto expected = plain_outputs(layers[1], plain_outputs(layers[0], {features.begin(), features.end()}));
    for (const int vectors : {0, 1, 2}) {
      const ScopedValue choice(use_vector_instructions, vectors);
      std::vector<std::int16_t> logits(expected.size());
      network.run(network.sum_pixels(pixels), geometry, logits);
      EXPECT_EQ(logits, expected) << inked_in_ten << ' ' << vectors;
    }
  }
}

}  // namespace
}  // namespace zelk::test
