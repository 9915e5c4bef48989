/*
 * A small feed-forward network rates the readings of a doubtful character by the 12 characters on
 * either side. Each character becomes a sign through masked and number_of, and each sign a row of
 * features, which the layers turn into one output for each reading. TextQuestions numbers the text
 * once and keeps what each sign adds to the first layer at each position, so later questions
 * mostly add up stored rows. The signs have to be in order, which parse checks, because number_of
 * searches them by halves.
 */
#include "reader/mending/look_alikes/text_witness.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "host/base/checksum_trailer.h"
#include "host/base/vectorised.h"
#include "host/language/alphabets.h"
#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"

namespace zelk::reader {
namespace {

constexpr std::size_t widest_layer = 1024;
constexpr std::size_t most_layers = 4;
// 12 on either side and the place itself make 25.
constexpr std::size_t positions = 2 * TextWitness::reach + 1;

std::vector<float> read_table(DataReader& reader, std::size_t size) {
  const float factor = reader.read<float>();
  reader.require(std::isfinite(factor));
  const std::span<const std::int16_t> stored = reader.view<std::int16_t>(size);
  std::vector<float> values(stored.size());
  std::ranges::transform(stored, values.begin(), [&](std::int16_t value) { return value * factor; });
  return values;
}

TextWitness::Layer read_layer(DataReader& reader, std::size_t width) {
  const std::size_t outputs = reader.read<std::uint16_t>();
  // The empty layer has no biases, so its width is 0, and the loop in parse ends because the
  // reader has failed.
  if (!reader.require(outputs > 0 && outputs <= widest_layer)) return {};
  TextWitness::Layer layer{read_table(reader, width * outputs), reader.read_vector<float>(outputs)};
  reader.require(std::ranges::all_of(layer.biases, [](float bias) { return std::isfinite(bias); }));
  return layer;
}

ZELK_VECTORISED void add(const float* __restrict terms, std::span<float> sums) {
  float* const __restrict totals = sums.data();
  for (std::size_t i = 0; i < sums.size(); ++i) totals[i] += terms[i];
}

// Adds in the order of the inputs, whatever the processor, so that the results are the same everywhere.
ZELK_VECTORISED void add_weighted(const float* __restrict weights, std::span<const float> values,
                                  std::span<float> sums) {
  float* const __restrict totals = sums.data();
  // The weights lie in rows, one row for each input with a weight to each output. A zero adds
  // nothing and is skipped, but its row still has to be stepped over.
  for (const float value : values) {
    for (std::size_t output = 0; value != 0 && output < sums.size(); ++output)
      totals[output] += value * weights[output];
    weights += sums.size();
  }
}

}  // namespace

char16_t masked(char16_t character) {
  if (is_one_of(character, u"‘’‚‛`´′")) return u'\'';
  if (is_one_of(character, u"“”„‟″«»")) return u'"';
  if (is_one_of(character, u"‐‑‒–—―−")) return u'-';
  if (is_one_of(character, u"\t\u00A0")) return u' ';
  if (character == u'|') return strokes.front();
  // The twin is sought again once the accent is gone, as the bare letter may have one of its own.
  const char16_t letter = ChrUIsAlpha(character) ? latin_twin(U2I(latin_twin(character)).base) : character;
  const std::u16string_view kind = look_alikes_of(letter);
  // The first of a kind stands for all of it, so the network can't tell which of them was read.
  return kind.empty() ? letter : kind.front();
}

std::size_t number_of(char16_t character, std::u16string_view signs) {
  const char16_t sign = masked(character);
  // The search gives the first sign not below this one, which may be another or the end, hence the
  // test for equality.
  const std::size_t number = std::ranges::lower_bound(signs, sign) - signs.begin();
  return number < signs.size() && signs[number] == sign ? number : 0;
}

std::optional<TextWitness> TextWitness::parse(ByteSpan file) {
  DataReader reader(checked_contents(file));
  reader.expect(signature);
  TextWitness witness;
  const std::vector<char16_t> signs = reader.read_vector<char16_t>(reader.read<std::uint16_t>());
  // Number 0 has to exist, as it stands for everything unknown.
  reader.require(!signs.empty() && std::ranges::is_sorted(signs));
  witness.signs.assign(signs.begin(), signs.end());
  witness.sign_features = read_table(reader, signs.size() * features_of_sign);
  // The first layer takes 25 times 16, or 400 inputs; after that, the outputs of each layer are
  // the inputs of the next.
  std::size_t width = positions * features_of_sign;
  const std::size_t layers = reader.read<std::uint16_t>();
  reader.require(layers > 0 && layers <= most_layers);
  while (reader.ok() && witness.layers.size() < layers)
    width = witness.layers.emplace_back(read_layer(reader, width)).biases.size();
  // The last layer needs one output for each reading, since likelihoods looks them up by their
  // place in all_readings.
  if (!reader.require(width == all_readings.size() && reader.at_end())) return std::nullopt;
  return witness;
}

TextQuestions::TextQuestions(const TextWitness& witness, std::u16string_view text)
    : witness_(witness), text_(text.size() + 2 * TextWitness::reach), shares_(witness.signs.size() * positions) {
  // Character i lands at i + 12. The 12 entries before and after the text stay 0, so places near
  // its ends need no special case.
  std::ranges::transform(text, text_.begin() + TextWitness::reach,
                         [&](char16_t character) { return number_of(character, witness.signs); });
}

// What a sign adds to the sums of the first layer depends on where it stands alone. Most signs come back often, and
// most of the work is in this layer.
const std::vector<float>& TextQuestions::share_of(std::size_t sign, std::size_t position) {
  constexpr std::size_t features = TextWitness::features_of_sign;
  std::vector<float>& share = shares_[sign * positions + position];
  // Empty means not worked out yet. A filled share is never empty, as read_layer refuses a layer
  // without outputs.
  if (share.empty()) {
    const TextWitness::Layer& layer = witness_.layers.front();
    share.resize(layer.biases.size());
    // Skips the rows of the positions before this one. With 8 outputs, position 2 starts at weight
    // 2 * 16 * 8 = 256. The biases are not part of a share, or they would be added 25 times.
    add_weighted(&layer.weights[position * features * share.size()],
                 {&witness_.sign_features[sign * features], features}, share);
  }
  return share;
}

// The place has to lie within the text, and the kind has to be found in all_readings.
Likelihoods TextQuestions::likelihoods(std::size_t place, std::u16string_view kind) {
  std::vector<float> values = witness_.layers.front().biases;
  for (std::size_t position = 0; position < positions; ++position) {
    const bool is_place = position == TextWitness::reach;
    // text_ is shifted by 12, so position 0 is the character 12 before the place. At the place
    // itself the kind is put in, whatever was read there.
    const std::size_t sign = is_place ? number_of(kind.front(), witness_.signs) : text_[place + position];
    add(share_of(sign, position).data(), values);
  }
  for (const TextWitness::Layer& layer : std::span(witness_.layers).subspan(1)) {
    // Negative sums are cut to 0 between layers, but the outputs of the last layer stay as they
    // are.
    for (float& value : values) value = std::max(value, 0.f);
    std::vector<float> sums = layer.biases;
    add_weighted(layer.weights.data(), values, sums);
    values = std::move(sums);
  }
  Likelihoods likelihoods;
  std::copy_n(&values[all_readings.find(kind)], reading_count, likelihoods.begin());
  // Only the differences count: the likeliest reading gets 0 and the others fall below it, so 2.5
  // and 4 become -1.5 and 0.
  for (const float highest = std::ranges::max(likelihoods); float& likelihood : likelihoods) likelihood -= highest;
  return likelihoods;
}

}  // namespace zelk::reader
