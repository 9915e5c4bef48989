#include "reader/mending/look_alikes/text_witness.h"

#include <algorithm>
#include <cmath>
#include <span>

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
constexpr std::size_t positions = 2 * TextWitness::reach + 1;
constexpr std::size_t inputs = positions * TextWitness::sign_features;

std::vector<float> read_table(DataReader& reader, std::size_t size) {
  const float factor = reader.read<float>();
  reader.require(std::isfinite(factor));
  const std::span<const std::int16_t> stored = reader.view<std::int16_t>(size);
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

ZELK_VECTORISED void add(const float* __restrict values, int count, float* __restrict sums) {
  for (int i = 0; i < count; ++i) sums[i] += values[i];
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

Likelihoods TextWitness::likelihoods(std::u16string_view text, std::size_t place, const LookAlikes& kind) const {
  return TextQuestions(*this, text).likelihoods(place, kind);
}

TextQuestions::TextQuestions(const TextWitness& witness, std::u16string_view text)
    : network_(witness.network()), text_(text.size()), shares_(network_.signs.size() * positions) {
  std::ranges::transform(text, text_.begin(), [&](char16_t character) { return number_of(masked(character)); });
}

std::size_t TextQuestions::number_of(char16_t sign) const {
  const auto found = std::ranges::lower_bound(network_.signs, sign);
  return found != network_.signs.end() && *found == sign ? found - network_.signs.begin() : 0;
}

// What a sign adds to the sums of the first layer depends on where it stands alone. Most signs come back often, and
// most of the work is in this layer.
const std::vector<float>& TextQuestions::share_of(std::size_t sign, std::size_t position) {
  std::vector<float>& share = shares_[sign * positions + position];
  if (share.empty()) {
    constexpr std::size_t features = TextWitness::sign_features;
    const std::size_t outputs = network_.layers.front().biases.size();
    share.resize(outputs);
    add_weighted(&network_.layers.front().weights[position * features * outputs],
                 &network_.sign_features[sign * features], features, static_cast<int>(outputs), share.data());
  }
  return share;
}

Likelihoods TextQuestions::likelihoods(std::size_t place, const LookAlikes& kind) {
  std::vector<float> values = network_.layers.front().biases;
  for (std::size_t position = 0; position < positions; ++position) {
    const std::size_t at = place + position - TextWitness::reach;  // wraps around before the start
    const std::size_t sign = position == TextWitness::reach ? number_of(kind.readings[0])
                             : at < text_.size()            ? text_[at]
                                                            : number_of(TextWitness::beyond_text);
    add(share_of(sign, position).data(), static_cast<int>(values.size()), values.data());
  }
  for (const TextNetwork::Layer& layer : std::span(network_.layers).subspan(1)) {
    for (float& value : values) value = std::max(value, 0.f);
    std::vector<float> sums = layer.biases;
    add_weighted(layer.weights.data(), values.data(), static_cast<int>(values.size()), static_cast<int>(sums.size()),
                 sums.data());
    values = std::move(sums);
  }
  const auto outputs = std::span(values).subspan(first_output(kind), kind.readings.size());
  const float highest = std::ranges::max(outputs);
  Likelihoods likelihoods{};
  std::ranges::transform(outputs, likelihoods.begin(), [&](float output) { return output - highest; });
  return likelihoods;
}

}  // namespace zelk::reader
