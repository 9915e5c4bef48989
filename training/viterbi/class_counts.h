// Counts how the classes of characters follow each other in words, and writes the engine's model of that.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

#include "engine/model/word/viterbi_mapping.h"

namespace zelk {
class DataWriter;
}

namespace zelk::training {

class ClassCounts {
 public:
  // A token is what stands between two spaces, with its punctuation.
  void add_token(std::u16string_view token, double weight = 1);
  // The contents of vtdata.bin: dense tables, and no language blocks.
  std::vector<std::uint8_t> model_file() const;

 private:
  struct Alphabet {
    int VITCHMAP::*classes;
    int size;
    std::vector<double> trigrams = std::vector<double>(size * size * size);
    std::vector<double> first_characters = std::vector<double>(size);

    void write(DataWriter& file) const;
  };

  std::array<Alphabet, 3> alphabets_{{{&VITCHMAP::shape, VITCHMAP::shape_count},
                                      {&VITCHMAP::letter, VITCHMAP::letter_count},
                                      {&VITCHMAP::symbol, VITCHMAP::symbol_count}}};
};

}  // namespace zelk::training
