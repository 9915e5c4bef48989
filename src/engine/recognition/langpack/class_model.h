// The model of which characters follow each other in words. It knows characters only by their classes (VITCHMAP).
//
// Its file holds four 32-bit counts (rows, sparse cells, dense cells, language blocks), a trigram table each for the
// shape, letter and symbol classes, and the language blocks. A table has an entry for each first class, an entry has
// rows by second class, and a row has cells by third class. Entries and rows begin with a 16-bit score and, unless
// that is `no_data`, a signed byte: minus the number of classes when all children follow, else the number of those
// that follow with their class. A language block is the language's number and a row for each shape, letter, symbol
// and kind class, whose cells score the last two characters of a word.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "engine/model/word/viterbi_mapping.h"
#include "host/base/data_file.h"
#include "host/language/languages.h"

namespace zelk {

inline constexpr std::string_view viterbi_file_name = "vtdata.bin";

enum class ViterbiAlphabet { shapes, letters };

using Trigram = std::array<char16_t, 3>;

class ClassModel {
 public:
  static constexpr int no_data = -30000;
  static constexpr int lp_per_unit = 10;  // the file's scores are log-probabilities divided by this

  // Nothing when the data is damaged.
  static std::optional<ClassModel> parse(ByteSpan data);

  // The log-probability of the third character after the first two, and after a space that of the second as well.
  // The language counts only at the end of a word.
  int score(const Trigram& characters, std::optional<LANGUAGES> language, ViterbiAlphabet alphabet) const;

  // All trigrams that begin with the same two characters, for a search that tries many third ones.
  class Continuation {
   public:
    // As the model scores the trigram without a language.
    int score(const VITCHMAP& third) const {
      const int cell = symbol_row_ ? row_[third.letter] + symbol_row_[third.symbol] : row_[third.shape];
      return lp_per_unit * (word_start_ + cell);
    }

   private:
    friend class ClassModel;

    const std::int16_t* row_ = nullptr;  // by shape, or by letter if there is a second row
    const std::int16_t* symbol_row_ = nullptr;
    int word_start_ = 0;
  };
  Continuation after(char16_t first, char16_t second, ViterbiAlphabet alphabet) const;

 private:
  class Parser;

  // The rows are spread out in full, so that a look-up needs no search.
  struct Rows {
    int width = 0;
    std::vector<std::int16_t> values;
    std::vector<std::int16_t> cells;

    Rows() = default;
    Rows(int count, int width) : width(width), values(count, no_data), cells(count * width, no_data) {}
    const std::int16_t* row_cells(int row) const { return &cells[row * width]; }
    int vt_row_cell(int row, int column) const { return row_cells(row)[column]; }
    int vt_find_subrow(int first, int second) const { return first * width + second; }
  };
  struct WordEnds {
    Rows shapes, letters, symbols, kinds;
  };

  Rows shapes_, letters_, symbols_;
  std::array<std::unique_ptr<WordEnds>, language_count> word_ends_;
};

// Loads the engine's model, once; false when its file is missing or damaged.
[[nodiscard]] bool read_vtdata();
// By the engine's model, which must have been loaded.
int vt_score(const Trigram& characters, std::optional<LANGUAGES> language, ViterbiAlphabet alphabet);
// How common the sequence of the word's letters is.
int vt_word_score(const std::u16string& text);
ClassModel::Continuation vt_after(char16_t first, char16_t second, ViterbiAlphabet alphabet);

}  // namespace zelk
