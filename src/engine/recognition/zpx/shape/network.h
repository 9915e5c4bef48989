// Small feed-forward networks that work in integers. A weight stands for weight * scale / 65536, and an input or an
// activation for its value / 512.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "engine/recognition/zpx/shape/feature_vector.h"

namespace zelk {

class ZpxReader;

struct ZPX_NET_LAYER {
  ZPX_NET_LAYER(int in_count, int out_count);

  std::span<std::int8_t> weights_of(int output) { return std::span(weights).subspan(output * stride, in_count); }
  std::span<const std::int8_t> weights_of(int output) const {
    return std::span(weights).subspan(output * stride, in_count);
  }

  int in_count;
  int out_count;
  int stride;  // rows of weights are padded with zeros to whole vectors
  int scale = 0;
  std::vector<std::int8_t> bias;
  std::vector<std::int8_t> weights;

  // The results of the last evaluation.
  std::vector<std::int32_t> sum;  // 512 / 3 times the weighted sum
  std::vector<std::int16_t> act;
};

struct ZPX_NET {
  static constexpr int wide_codes = 100;     // as a first byte in a file: the codes take two bytes each
  static constexpr int group_mark = 0x8000;  // on a code: this network checks the matches of that character

  std::vector<ZPX_NET_LAYER> layers;
  std::vector<int> codes;  // what each output stands for

  int in_count() const { return layers.front().in_count; }
  std::span<const std::int32_t> sums() const { return layers.back().sum; }
  std::span<const std::int16_t> outputs() const { return layers.back().act; }
};

inline constexpr int zpx_largest_activation_input = 511;

// About 500 tanh(3 sum / 512).
int zpx_activation(int sum);
// From a network's sum to a score of 0 to 1000; an undecided output scores 200.
int zpx_score_from_net(int sum);

// Two layers whose parameters are all zero.
ZPX_NET zpx_net_create(int in_count, int hidden_count, int out_count);
std::optional<ZPX_NET> zpx_net_read(ZpxReader& reader, bool keep_group_marks = false);

void zpx_layer_eval(std::span<const std::int16_t> input, ZPX_NET_LAYER& layer);
// A layer in which each unit sees only the input that it replaces.
void zpx_layer_eval_elementwise(std::span<std::int16_t> values, int scale, std::span<const std::int8_t> weights,
                                std::span<const std::int8_t> biases);
// False when the input or a layer does not fit the next layer.
[[nodiscard]] bool zpx_net_eval(std::span<const std::int16_t> input, ZPX_NET& net);
[[nodiscard]] bool zpx_net_eval(const ZPX_FEATURES& features, ZPX_NET& net);

}  // namespace zelk
