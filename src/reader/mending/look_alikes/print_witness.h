// Which of several look-alikes the print shows: boosted trees over measures of a character, which add to what the text
// says what only the print knows.
//
// Their file is little-endian: the signature; the number of inputs (16 bits); then for each reading of each kind the
// number of nodes (32 bits) and the nodes of all its trees, end to end; then a checksum trailer.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "host/base/data_file.h"
#include "host/base/decision_trees.h"
#include "reader/mending/look_alikes/doubts.h"

namespace zelk::reader {

// What the trees may ask for: the measures of the print, what the text says of each reading, and how the characters
// around it were read. The text witness sees no look-alike of these, so it knows of "l0" only that both are doubtful.
std::vector<float> print_inputs(std::vector<float> measures, const Likelihoods& by_text, std::u16string_view text,
                                std::size_t place);

class PrintWitness {
 public:
  static constexpr std::string_view file_name = "look-alikes-print.bin";
  static constexpr std::string_view signature = "ZELKLAP1";

  // Nothing when the data is damaged.
  static std::optional<PrintWitness> parse(ByteSpan file);

  // What the text and the print say together. Nothing if the file has learnt from other measures than these.
  std::optional<Likelihoods> by_both(std::u16string_view kind, const Likelihoods& by_text,
                                     std::span<const float> inputs) const;

 private:
  std::size_t inputs_ = 0;
  std::array<DecisionTrees, all_readings.size()> trees_;
};

}  // namespace zelk::reader
