// Which of several look-alikes belongs at a place, to judge by the text around it alone: a small network that has read
// much of what people print.
//
// Its file is little-endian: the signature; the number of signs (16 bits), the signs (16 bits each) and their features
// (a table); the number of layers (16 bits), and for each its outputs (16 bits), weights (a table) and biases (32 bits
// each); then a checksum trailer. A table is a factor (32 bits) and its values divided by it (16 bits each).
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "host/base/data_file.h"
#include "reader/mending/look_alikes/kinds.h"

namespace zelk::reader {

inline constexpr std::string_view text_witness_file = "look-alikes-text.bin";
inline constexpr std::string_view text_witness_signature = "ZELKLAT1";

// A character as the network sees it. Look-alikes are one sign, whichever was read, and so are a letter and its twin in
// another script, letters that differ in their accents only, and the forms of a quotation mark or a dash.
char16_t masked(char16_t character);

// What the file holds.
struct TextNetwork {
  struct Layer {
    std::vector<float> weights;  // for each input, one to each output
    std::vector<float> biases;
  };

  std::u16string signs;  // in order; the first stands for all that are missing
  std::vector<float> sign_features;
  std::vector<Layer> layers;  // the last has an output for each reading of each kind
};

class TextWitness {
 public:
  static constexpr int reach = 12;  // characters on either side that the network sees
  static constexpr char16_t beyond_text = u'\0';
  static constexpr std::size_t sign_features = 16;

  // The one in the data folder; null without a sound file.
  static const TextWitness* instance();
  // Nothing when the data is damaged.
  static std::optional<TextWitness> parse(ByteSpan file);

  // See TextQuestions, which is quicker when much is asked about one text.
  Likelihoods likelihoods(std::u16string_view text, std::size_t place, const LookAlikes& kind) const;

  const TextNetwork& network() const { return network_; }

 private:
  TextNetwork network_;
};

// Asks a witness about the places of a text. The text may be a line or several, with plain spaces; a line feed ends a
// line. Which of the look-alikes stand in it does not matter, also at the place in question.
class TextQuestions {
 public:
  // The witness has to outlive this, but not the text.
  TextQuestions(const TextWitness& witness, std::u16string_view text);

  Likelihoods likelihoods(std::size_t place, const LookAlikes& kind);

 private:
  std::size_t number_of(char16_t sign) const;
  const std::vector<float>& share_of(std::size_t sign, std::size_t position);

  const TextNetwork& network_;
  std::vector<std::size_t> text_;           // the numbers of its signs
  std::vector<std::vector<float>> shares_;  // by sign and position
};

}  // namespace zelk::reader
