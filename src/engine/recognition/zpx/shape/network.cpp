/*
 * Reads small networks of one or two layers from a stream and evaluates them in integers.
 * Evaluation multiplies the weights by the input, scales the sums and looks up the activations,
 * which are then the input of the next layer. The results stay inside the network object, so two
 * threads must not evaluate the same one at once.
 */
#include "engine/recognition/zpx/shape/network.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "engine/recognition/zpx/runtime/streams.h"
#include "host/base/arithmetic.h"
#include "host/base/vectorised.h"

namespace zelk {
namespace {

constexpr int lanes = 32;
// A file gives the number of inputs in one byte, at most 255, so the padded stride is at most 256.
constexpr int max_inputs = 256;
constexpr int bias_unit = 512;

const auto zpx_activation_table = [] {
  std::array<std::int16_t, zpx_largest_activation_input + 1> table{};
  for (std::size_t i = 0; i < table.size(); ++i) table[i] = static_cast<std::int16_t>(502 * std::tanh(3. * i / 512));
  return table;
}();

ZELK_VECTORISED void zpx_matvec_i8(const std::int8_t* weights, const std::int16_t* input, std::int32_t* output,
                                   int rows, int vectors_per_row) {
  // Padding columns take part but add 0. The sum fits in 32 bits: 256 products of at most 2^22
  // make 2^30.
  const int stride = vectors_per_row * lanes;
  for (int row = 0; row < rows; ++row, weights += stride) {
    std::int32_t sum = 0;
    for (int column = 0; column < stride; ++column) sum += std::int16_t{weights[column]} * input[column];
    output[row] = sum;
  }
}

// In 32 bits a firm "no" would wrap round to a firm "yes".
std::int32_t scaled_sum(int bias, std::int64_t sum, int scale) {
  // A weight of 64 with scale 2048 stands for 2. With an input of 512, which stands for 1, this
  // gives 32768 * 2048 / 6 >> 15 = 341, or 2 * 512 / 3.
  return static_cast<std::int32_t>((bias * bias_unit + sum) * scale / 6 >> 15);
}

ZPX_NET_LAYER read_layer(ZpxReader& reader) {
  reader.skip(1);  // the layer's kind, which follows from its place
  // Read in a statement of its own, because the order in which arguments are evaluated is not
  // fixed.
  const int in_count = reader.byte();
  ZPX_NET_LAYER layer(in_count, reader.byte());
  reader.require(layer.in_count > 0 && layer.out_count > 0);
  reader.read_into(std::span(layer.bias));
  for (int output = 0; output < layer.out_count; ++output) reader.read_into(layer.weights_of(output));
  layer.scale = reader.be16();
  return layer;
}

}  // namespace

// The vectors start as zeros, which also fills the padding; 91 inputs make a stride of 96. The
// size of weights depends on stride, so stride must stay declared before it.
ZPX_NET_LAYER::ZPX_NET_LAYER(int in_count, int out_count)
    : in_count(in_count),
      out_count(out_count),
      stride(ceil_div(in_count, lanes) * lanes),
      bias(out_count),
      weights(static_cast<std::size_t>(out_count) * stride),
      sum(out_count),
      act(out_count) {}

int zpx_activation(int sum) {
  const int magnitude = zpx_activation_table[std::min(std::abs(sum), zpx_largest_activation_input)];
  return sum < 0 ? -magnitude : magnitude;
}

// A sum of -500 gives 100, and -1000 or less gives 0; 225 gives 450, and 2000 or more gives 1000.
int zpx_score_from_net(int sum) {
  constexpr int undecided_score = 200;
  constexpr int firm_sum = 450;
  constexpr int firm_score = 700;
  constexpr int full_sum = 2000;
  constexpr int full_score = 1000;
  if (sum < 0) return std::max(undecided_score + sum / 5, 0);
  if (sum <= firm_sum) return undecided_score + (firm_score - undecided_score) * sum / firm_sum;
  return firm_score + (full_score - firm_score) * std::min(sum, full_sum) / full_sum;
}

ZPX_NET zpx_net_create(int in_count, int hidden_count, int out_count) {
  return {{ZPX_NET_LAYER(in_count, hidden_count), ZPX_NET_LAYER(hidden_count, out_count)}, std::vector<int>(out_count)};
}

std::optional<ZPX_NET> zpx_net_read(ZpxReader& reader, bool keep_group_marks) {
  const int first_byte = reader.byte();
  const bool is_wide = first_byte >= ZPX_NET::wide_codes;
  // Below 100 the first byte is itself the layer count; from 100 on the count follows in the next
  // byte.
  const int layer_count = is_wide ? reader.byte() : first_byte;
  reader.skip(1);
  if (!reader.require(layer_count == 1 || layer_count == 2)) return std::nullopt;

  ZPX_NET net;
  for (int layer = 0; layer < layer_count; ++layer) net.layers.push_back(read_layer(reader));
  net.codes.resize(net.layers.back().out_count);
  for (int& code : net.codes) {
    code = is_wide ? reader.be16() : reader.byte();
    if (!keep_group_marks) code &= ~ZPX_NET::group_mark;
  }
  if (!reader.ok()) return std::nullopt;
  return net;
}

void zpx_layer_eval(std::span<const std::int16_t> input, ZPX_NET_LAYER& layer) {
  // The kernel reads whole vectors, past the end of the input, so the input is copied in front of
  // zeros.
  std::array<std::int16_t, max_inputs> padded{};
  std::ranges::copy(input, padded.begin());
  zpx_matvec_i8(layer.weights.data(), padded.data(), layer.sum.data(), layer.out_count, layer.stride / lanes);
  for (int output = 0; output < layer.out_count; ++output) {
    layer.sum[output] = scaled_sum(layer.bias[output], layer.sum[output], layer.scale);
    layer.act[output] = static_cast<std::int16_t>(zpx_activation(layer.sum[output]));
  }
}

void zpx_layer_eval_elementwise(std::span<std::int16_t> values, int scale, std::span<const std::int8_t> weights,
                                std::span<const std::int8_t> biases) {
  for (std::size_t i = 0; i < values.size(); ++i) {
    values[i] = static_cast<std::int16_t>(zpx_activation(scaled_sum(biases[i], weights[i] * values[i], scale)));
  }
}

// On false the layers before the mismatch already hold new results and the rest still hold old
// ones, so the outputs must not be used.
bool zpx_net_eval(std::span<const std::int16_t> input, ZPX_NET& net) {
  for (ZPX_NET_LAYER& layer : net.layers) {
    if (std::ssize(input) != layer.in_count) return false;
    zpx_layer_eval(input, layer);
    input = layer.act;
  }
  return true;
}

bool zpx_net_eval(const ZPX_FEATURES& features, ZPX_NET& net) {
  std::array<std::int16_t, zpx_feature_count> input;
  // Doubling brings a feature of 255 to 510, close to the 512 that stands for 1.
  std::ranges::transform(features, input.begin(), [](int feature) { return 2 * feature; });
  // A network that is fed only some of the features takes the first ones.
  return zpx_net_eval(std::span(input).first(std::min(net.in_count(), zpx_feature_count)), net);
}

}  // namespace zelk
