#include "reader/mending/look_alikes/print_witness.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "host/base/checksum_trailer.h"
#include "host/language/alphabets.h"
#include "host/language/character_classes.h"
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

bool is_gap(char16_t c) { return c == u' ' || c == u'\n'; }

// In an order that a few questions part: from small letters over capitals to figures, with the doubtful ones between.
enum class Sort { gap, sign, small_letter, doubtful_small_letter, capital, doubtful_capital, doubtful_figure, figure };
constexpr std::size_t sorts = 8;

Sort sort_of(char16_t c) {
  using enum Sort;
  if (is_gap(c)) return gap;
  const bool is_doubtful = look_alikes_of(latin_twin(c)) != nullptr;
  if (ChrUIsDigit(c)) return is_doubtful ? doubtful_figure : figure;
  if (ChrUIsUpper(c)) return is_doubtful ? doubtful_capital : capital;
  if (ChrUIsAlpha(c)) return is_doubtful ? doubtful_small_letter : small_letter;
  return sign;
}

}  // namespace

PrintInputs print_inputs(std::span<const float> measures, const Likelihoods& by_text, std::u16string_view text,
                         std::size_t place) {
  constexpr std::size_t neighbours = 3;  // on either side
  constexpr std::size_t reach = 12;      // of the word
  PrintInputs inputs(measures.begin(), measures.end());
  inputs.insert(inputs.end(), by_text.begin(), by_text.end());
  std::array<float, sorts> counts{};
  const auto look = [&](auto character_at) {
    bool is_in_word = true;
    for (std::size_t step = 1; step <= reach && (is_in_word || step <= neighbours); ++step) {
      const Sort sort = sort_of(character_at(step));
      if (step <= neighbours) inputs.push_back(static_cast<float>(sort));
      is_in_word = is_in_word && sort != Sort::gap;
      if (is_in_word) ++counts[static_cast<std::size_t>(sort)];
    }
  };
  look([&](std::size_t step) { return step <= place ? text[place - step] : u' '; });
  look([&](std::size_t step) { return place + step < text.size() ? text[place + step] : u' '; });
  inputs.insert(inputs.end(), counts.begin() + 1, counts.end());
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
                                      const PrintInputs& inputs) const {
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
