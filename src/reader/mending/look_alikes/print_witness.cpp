#include "reader/mending/look_alikes/print_witness.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "host/base/checksum_trailer.h"
#include "reader/mending/look_alikes/witness_file.h"

namespace zelk::reader {
namespace {

constexpr std::size_t input_of(const PrintNode& node) { return node.input & ~PrintNode::unknown_is_below; }

bool is_sound(const PrintTrees& trees, std::size_t inputs) {
  for (std::size_t at = 0; at < trees.size(); ++at) {
    const PrintNode& node = trees[at];
    const std::size_t next = at + node.distance;
    const bool is_answer = node.input == PrintNode::answer;
    if (node.distance == 0 || !std::isfinite(node.value)) return false;
    if (is_answer ? next > trees.size() : next >= trees.size() || input_of(node) >= inputs) return false;
  }
  return true;
}

}  // namespace

PrintInputs print_inputs(const Likelihoods& by_text, std::span<const float> measures) {
  PrintInputs inputs(measures.begin(), measures.end());
  inputs.insert(inputs.end(), by_text.begin(), by_text.end());
  return inputs;
}

float answer_of(const PrintTrees& trees, std::span<const float> inputs) {
  float sum = 0;
  for (std::size_t at = 0; at < trees.size();) {
    const PrintNode& node = trees[at];
    if (node.input == PrintNode::answer) {
      sum += node.value;
      at += node.distance;
    } else {
      const float input = inputs[input_of(node)];
      const bool unknown_is_below = (node.input & PrintNode::unknown_is_below) != 0;
      at += (std::isnan(input) ? unknown_is_below : input < node.value) ? 1 : node.distance;
    }
  }
  return sum;
}

std::optional<PrintWitness> PrintWitness::parse(ByteSpan file) {
  DataReader reader(checked_contents(file));
  reader.expect(print_witness_signature);
  PrintWitness witness;
  witness.inputs_ = reader.read<std::uint16_t>();
  for (std::size_t kind = 0; kind < all_look_alikes.size(); ++kind) {
    for (std::size_t reading = 0; reading < all_look_alikes[kind].readings.size(); ++reading) {
      PrintTrees& trees = witness.trees_[kind][reading];
      trees = reader.read_vector<PrintNode>(reader.read<std::uint32_t>());
      reader.require(is_sound(trees, witness.inputs_));
    }
  }
  if (!reader.require(reader.at_end())) return std::nullopt;
  return witness;
}

const PrintWitness* PrintWitness::instance() { return witness_in_data_folder<PrintWitness>(print_witness_file); }

Likelihoods PrintWitness::likelihoods(const LookAlikes& kind, const Likelihoods& by_text,
                                      std::span<const float> measures) const {
  const PrintInputs inputs = print_inputs(by_text, measures);
  Likelihoods likelihoods{};
  if (inputs.size() != inputs_) {
    std::ranges::transform(by_text, likelihoods.begin(), std::negate());
    return likelihoods;
  }
  const std::size_t number = std::ranges::find(all_look_alikes, kind) - all_look_alikes.begin();
  for (std::size_t reading = 0; reading < kind.readings.size(); ++reading)
    likelihoods[reading] = answer_of(trees_[number][reading], inputs);
  return likelihoods;
}

}  // namespace zelk::reader
