// Which of several look-alikes the print shows: boosted trees over measures of a character, which add to what the text
// says what only the print knows.
//
// Their file is little-endian: the signature; the number of inputs (16 bits); then for each kind and each of its
// readings the number of nodes (32 bits) and the nodes of all its trees, end to end; then a checksum trailer.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "host/base/data_file.h"
#include "reader/mending/look_alikes/kinds.h"

namespace zelk::reader {

inline constexpr std::string_view print_witness_file = "look-alikes-print.bin";
inline constexpr std::string_view print_witness_signature = "ZELKLAP1";

// All steps lead forward: from a question to the next node if the input lies below the limit, or else to its second
// branch, and from an answer to the next tree.
struct PrintNode {
  static constexpr std::uint16_t answer = 0xFFFF;
  static constexpr std::uint16_t unknown_is_below = 0x8000;  // a flag of `input`

  float value = 0;               // the limit or the answer
  std::uint16_t input = answer;  // its number
  std::uint16_t distance = 1;    // to the second branch or the next tree

  bool operator==(const PrintNode&) const = default;
};
using PrintTrees = std::vector<PrintNode>;

// What the trees may ask for: the measures of the print, what the text says of each reading, and how the characters
// around it were read. The text witness sees no look-alike of these, so it knows of "l0" only that both are doubtful.
using PrintInputs = std::vector<float>;
PrintInputs print_inputs(std::span<const float> measures, const Likelihoods& by_text, std::u16string_view text,
                         std::size_t place);

class PrintWitness {
 public:
  // The one in the data folder; null without a sound file.
  static const PrintWitness* instance();
  // Nothing when the data is damaged.
  static std::optional<PrintWitness> parse(ByteSpan file);

  // What to add to the likelihoods by the text. A missing measure is no number (NaN). If the file has learnt from other
  // measures than the program takes, this takes back what the text says: on its word alone, nothing is to be changed.
  Likelihoods likelihoods(const LookAlikes& kind, const Likelihoods& by_text, const PrintInputs& inputs) const;

 private:
  std::size_t inputs_ = 0;
  std::array<std::array<PrintTrees, most_readings>, all_look_alikes.size()> trees_;  // by kind and reading
};

// The sum of the trees' answers.
float answer_of(const PrintTrees& trees, std::span<const float> inputs);

}  // namespace zelk::reader
