#include "reader/mending/look_alikes/text_witness.h"

#include <algorithm>
#include <cmath>

#include "host/base/checksum_trailer.h"
#include "host/base/vectorised.h"
#include "host/language/alphabets.h"
#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"
#include "reader/mending/look_alikes/witness_file.h"

namespace zelk::reader {
namespace {

constexpr std::size_t widest_layer = 1024;
constexpr std::size_t most_layers = 4;
constexpr std::size_t inputs = (2 * TextWitness::reach + 1) * TextWitness::sign_features;

std::vector<float> read_table(DataReader& reader, std::size_t size) {
  const float factor = reader.read<float>();
  reader.require(std::isfinite(factor));
  const std::vector<std::int16_t> stored = reader.read_vector<std::int16_t>(size);
  std::vector<float> values(stored.size());
  std::ranges::transform(stored, values.begin(), [&](std::int16_t value) { return value * factor; });
  return values;
}

TextNetwork::Layer read_layer(DataReader& reader, std::size_t width) {
  const std::size_t outputs = reader.read<std::uint16_t>();
  if (!reader.require(outputs > 0 && outputs <= widest_layer)) return {};
  TextNetwork::Layer layer{read_table(reader, width * outputs), reader.read_vector<float>(outputs)};
  reader.require(std::ranges::all_of(layer.biases, [](float bias) { return std::isfinite(bias); }));
  return layer;
}

std::size_t first_output(const LookAlikes& kind) {
  std::size_t output = 0;
  for (const LookAlikes* other = all_look_alikes.data(); *other != kind; ++other) output += other->readings.size();
  return output;
}

constexpr std::size_t output_count = [] {
  std::size_t count = 0;
  for (const LookAlikes& kind : all_look_alikes) count += kind.readings.size();
  return count;
}();

// Adds in the order of the inputs, whatever the processor, so that the results are the same everywhere.
ZELK_VECTORISED void add_weighted(const float* __restrict weights, const float* values, int count, int outputs,
                                  float* __restrict sums) {
  for (int input = 0; input < count; ++input, weights += outputs) {
    const float value = values[input];
    if (value == 0) continue;
    for (int output = 0; output < outputs; ++output) sums[output] += value * weights[output];
  }
}

}  // namespace

char16_t masked(char16_t character) {
  if (is_one_of(character, u"‘’‚‛`´′")) return u'\'';
  if (is_one_of(character, u"“”„‟″«»")) return u'"';
  if (character >= u'‐' && character <= u'―') return u'-';
  if (character == u'−') return u'-';
  if (character == u'\t' || character == u'\u00A0') return u' ';
  if (character == u'|') return strokes.readings[0];
  const char16_t letter = ChrUIsAlpha(character) ? latin_twin(U2I(latin_twin(character)).base) : character;
  const LookAlikes* kind = look_alikes_of(letter);
  return kind ? kind->readings[0] : letter;
}

std::optional<TextWitness> TextWitness::parse(ByteSpan file) {
  DataReader reader(checked_contents(file));
  reader.expect(text_witness_signature);
  TextWitness witness;
  TextNetwork& network = witness.network_;
  const std::vector<char16_t> signs = reader.read_vector<char16_t>(reader.read<std::uint16_t>());
  reader.require(!signs.empty() && std::ranges::is_sorted(signs));
  network.signs.assign(signs.begin(), signs.end());
  network.sign_features = read_table(reader, signs.size() * sign_features);
  std::size_t width = inputs;
  const std::size_t layers = reader.read<std::uint16_t>();
  reader.require(layers > 0 && layers <= most_layers);
  while (reader.ok() && network.layers.size() < layers)
    width = network.layers.emplace_back(read_layer(reader, width)).biases.size();
  if (!reader.require(width == output_count && reader.at_end())) return std::nullopt;
  return witness;
}

const TextWitness* TextWitness::instance() { return witness_in_data_folder<TextWitness>(text_witness_file); }

const float* TextWitness::features_of(char16_t sign) const {
  const std::u16string& signs = network_.signs;
  const auto found = std::ranges::lower_bound(signs, sign);
  const std::size_t row = found != signs.end() && *found == sign ? found - signs.begin() : 0;
  return &network_.sign_features[row * sign_features];
}

Likelihoods TextWitness::likelihoods(std::u16string_view text, std::size_t place, const LookAlikes& kind) const {
  std::vector<float> values;
  values.reserve(std::max(inputs, widest_layer));
  for (std::size_t at = place - reach; at != place + reach + 1; ++at) {  // wraps around before the start
    const char16_t sign = at == place ? kind.readings[0] : at < text.size() ? masked(text[at]) : beyond_text;
    const float* features = features_of(sign);
    values.insert(values.end(), features, features + sign_features);
  }
  for (const TextNetwork::Layer& layer : network_.layers) {
    std::vector<float> sums = layer.biases;
    add_weighted(layer.weights.data(), values.data(), static_cast<int>(values.size()), static_cast<int>(sums.size()),
                 sums.data());
    if (&layer != &network_.layers.back())
      for (float& sum : sums) sum = std::max(sum, 0.f);
    values = std::move(sums);
  }
  const auto outputs = std::span(values).subspan(first_output(kind), kind.readings.size());
  const float highest = std::ranges::max(outputs);
  Likelihoods likelihoods{};
  std::ranges::transform(outputs, likelihoods.begin(), [&](float output) { return output - highest; });
  return likelihoods;
}

}  // namespace zelk::reader
