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
#include "reader/mending/look_alikes/doubts.h"

namespace zelk::reader {

// The sign that the network sees for a character. Look-alikes are one sign, whichever was read, and so are a letter and
// its twin in another script, letters that differ in their accents only, and the forms of a quotation mark or a dash.
char16_t masked(char16_t character);
// Its number among the signs that the network knows; 0 if it is missing.
std::size_t number_of(char16_t character, std::u16string_view signs);

struct TextWitness {
  static constexpr std::string_view file_name = "look-alikes-text.bin";
  static constexpr std::string_view signature = "ZELKLAT1";
  static constexpr int reach = 12;  // characters on either side that the network sees
  static constexpr std::size_t features_of_sign = 16;

  struct Layer {
    std::vector<float> weights;  // for each input, one to each output
    std::vector<float> biases;
  };

  // Nothing when the data is damaged.
  static std::optional<TextWitness> parse(ByteSpan file);

  std::u16string signs;  // in order; the first stands for all that are missing and what lies beyond the text
  std::vector<float> sign_features;
  std::vector<Layer> layers;  // the last has an output for each reading of each kind
};

// Asks a witness about the places of a text. The text may be a line or several, with plain spaces; a line feed ends a
// line. Which of the look-alikes stand in it does not matter, also at the place in question.
class TextQuestions {
 public:
  // The witness has to outlive this, but not the text.
  TextQuestions(const TextWitness& witness, std::u16string_view text);

  Likelihoods likelihoods(std::size_t place, std::u16string_view kind);

 private:
  const std::vector<float>& share_of(std::size_t sign, std::size_t position);

  const TextWitness& witness_;
  std::vector<std::size_t> text_;           // the numbers of its signs, and on either side what lies beyond
  std::vector<std::vector<float>> shares_;  // by sign and position
};

}  // namespace zelk::reader
