// Reads the character-class model and looks scores up in it.

#include "engine/recognition/langpack/class_model.h"

#include <utility>

#include "host/base/checksum_trailer.h"
#include "host/services/files.h"

namespace zelk {
namespace {

// Parses the binary model into fully spread tables of 16-bit scores and adds up cells of them to
// rate three successive characters. The nested parser fills a ClassModel or yields nothing; score
// and after then map characters to classes and index the rows directly. This one shared instance
// serves the vt_ functions. read_vtdata must have succeeded before the others are called, because
// value() throws std::bad_optional_access on an empty model.
std::optional<ClassModel> vt_model;

}  // namespace

class ClassModel::Parser {
 public:
  explicit Parser(ByteSpan data) : reader_(data) {}

  // The first three header counts are allowances that the tables draw on as they are read. They
  // are upper limits: a file that uses fewer rows or cells is accepted.
  std::optional<ClassModel> parse() {
    rows_left_ = read_count();
    sparse_cells_left_ = read_count();
    dense_cells_left_ = read_count();
    const int language_blocks = read_count();

    ClassModel model;
    model.shapes_ = read_trigrams(VITCHMAP::shape_count);
    model.letters_ = read_trigrams(VITCHMAP::letter_count);
    model.symbols_ = read_trigrams(VITCHMAP::symbol_count);
    // Stops at the first failure, so that a damaged block count does not keep the loop running.
    for (int block = 0; block < language_blocks && reader_.ok(); ++block) {
      const int language = read_count();
      // The language number is checked before it indexes word_ends_. A second block for the same
      // language replaces the first.
      if (reader_.require(is_language(language))) model.word_ends_[language] = read_word_ends();
    }
    // Failures are collected in the reader and judged here, so a partly filled model is dropped.
    if (!reader_.ok()) return std::nullopt;
    return model;
  }

 private:
  int read_count() {
    const auto count = reader_.read<std::int32_t>();
    return reader_.require(count >= 0) ? count : 0;
  }

  // The comparison precedes the subtraction, so an allowance cannot fall below zero. The second
  // operand is true whenever it is reached and serves to carry out the subtraction.
  bool spend(int& allowance, int count) { return reader_.require(count <= allowance) && (allowance -= count) >= 0; }

  // Negative for a dense record; 0 once the data has failed.
  int read_child_count(int value, int width) {
    // After a score of no_data no count byte is present, and reading one would shift everything
    // that follows. For a width of 40, the byte -40 means dense, 12 means twelve listed children,
    // and -39 is damage.
    const int count = value > no_data ? reader_.read<std::int8_t>() : 0;
    return reader_.require(count >= 0 || count == -width) ? count : 0;
  }

  // Classes must rise strictly and stay below the width. Starting from -1, the sequence 0, 3, 7
  // passes, while 3, 7, 7 fails at the repeat. The check also keeps the caller's index within its
  // row.
  bool is_next_class(int index, int& previous, int width) {
    return reader_.require(index > std::exchange(previous, index) && index < width);
  }

  void read_row(Rows& rows, int row) {
    if (!spend(rows_left_, 1)) return;
    rows.values[row] = reader_.read<std::int16_t>();
    const std::span cells = std::span(rows.cells).subspan(row * rows.width, rows.width);
    const int count = read_child_count(rows.values[row], rows.width);
    if (count < 0) {
      // A dense row costs its full width from its own allowance, a sparse one the number of its
      // listed cells.
      if (spend(dense_cells_left_, rows.width)) reader_.read_into(cells);
    } else if (spend(sparse_cells_left_, count)) {
      int previous = -1;
      // All the column classes come first and their scores after them in the same order, unlike
      // the rows of a trigram table, where each class stands right before its row.
      for (const int column : reader_.read_bytes(count)) {
        if (is_next_class(column, previous, rows.width)) cells[column] = reader_.read<std::int16_t>();
      }
    }
  }

  Rows read_trigrams(int width) {
    Rows rows(width * width, width);
    for (int first = 0; first < width; ++first) {
      // The entry's own score is read only to learn whether children follow; it is not kept.
      const int count = read_child_count(reader_.read<std::int16_t>(), width);
      int previous = -1;
      for (int child = 0; child < (count < 0 ? width : count); ++child) {
        const int second = count < 0 ? child : reader_.read<std::uint8_t>();
        if (is_next_class(second, previous, width)) read_row(rows, rows.vt_find_subrow(first, second));
      }
    }
    return rows;
  }

  // Rows follow for all first classes in order, without class bytes.
  Rows read_bigrams(int width) {
    Rows rows(width, width);
    for (int first = 0; first < width; ++first) read_row(rows, first);
    return rows;
  }

  std::unique_ptr<WordEnds> read_word_ends() {
    auto ends = std::make_unique<WordEnds>();
    ends->shapes = read_bigrams(VITCHMAP::shape_count);
    ends->letters = read_bigrams(VITCHMAP::letter_count);
    ends->symbols = read_bigrams(VITCHMAP::symbol_count);
    ends->kinds = read_bigrams(VITCHMAP::kind_count);
    return ends;
  }

  DataReader reader_;
  // What the header allows for.
  int rows_left_ = 0;
  int sparse_cells_left_ = 0;
  int dense_cells_left_ = 0;
};

std::optional<ClassModel> ClassModel::parse(ByteSpan data) { return Parser(data).parse(); }

int ClassModel::score(const Trigram& characters, std::optional<LANGUAGES> language, ViterbiAlphabet alphabet) const {
  const VITCHMAP first = viterbi_mapping(characters[0]);
  const VITCHMAP second = viterbi_mapping(characters[1]);
  // The word-end tables need a language, a space as third character and a block for that language;
  // otherwise the trigram tables decide.
  if (const WordEnds* ends = language && characters[2] == u' ' ? word_ends_[number_of(*language)].get() : nullptr) {
    if (alphabet == ViterbiAlphabet::shapes) return lp_per_unit * ends->shapes.vt_row_cell(first.shape, second.shape);
    // In logarithms this multiplies the letter and symbol estimates and divides by that of the
    // kinds. Cells of -120, -80 and -50 give -150, hence a score of -1500.
    return lp_per_unit *
           (ends->letters.vt_row_cell(first.letter, second.letter) +
            ends->symbols.vt_row_cell(first.symbol, second.symbol) - ends->kinds.vt_row_cell(first.kind, second.kind));
  }
  return after(characters[0], characters[1], alphabet).score(viterbi_mapping(characters[2]));
}

// The result points into this model's tables and must not outlive them.
ClassModel::Continuation ClassModel::after(char16_t first, char16_t second, ViterbiAlphabet alphabet) const {
  const VITCHMAP a = viterbi_mapping(first);
  const VITCHMAP b = viterbi_mapping(second);
  const bool starts_word = first == u' ';
  Continuation next;
  // After a space the row's own score is added, once per table. Row scores of -30 and -20 with
  // cells of -25 and -15 make -90, so -900. A row absent from the file contributes no_data.
  const auto add = [&](const Rows& rows, int row, const std::int16_t*& cells) {
    cells = rows.row_cells(row);
    if (starts_word) next.word_start_ += rows.values[row];
  };
  if (alphabet == ViterbiAlphabet::shapes) {
    add(shapes_, shapes_.vt_find_subrow(a.shape, b.shape), next.row_);
  } else {
    add(letters_, letters_.vt_find_subrow(a.letter, b.letter), next.row_);
    add(symbols_, symbols_.vt_find_subrow(a.symbol, b.symbol), next.symbol_row_);
  }
  return next;
}

bool read_vtdata() {
  const std::optional<LoadedFile> file = open_data_file(viterbi_file_name);
  if (!file) return false;
  // Parsed only while no model is held, so a failed attempt can be repeated by a later call.
  if (!vt_model) vt_model = ClassModel::parse(checked_contents(file->bytes()));
  if (!vt_model) warn_damaged_data_file(data_path(viterbi_file_name));
  return vt_model.has_value();
}

int vt_score(const Trigram& characters, std::optional<LANGUAGES> language, ViterbiAlphabet alphabet) {
  return vt_model.value().score(characters, language, alphabet);
}

int vt_word_score(const std::u16string& text) {
  // The spaces make the word's start and end count: "ab" is scored as " ab" and "ab ". An empty
  // text leaves two spaces, no trigram and a sum of 0.
  const std::u16string word = u' ' + text + u' ';
  int sum = 0;
  for (std::size_t i = 2; i < word.size(); ++i) {
    sum += vt_score({word[i - 2], word[i - 1], word[i]}, std::nullopt, ViterbiAlphabet::letters);
  }
  return sum;
}

ClassModel::Continuation vt_after(char16_t first, char16_t second, ViterbiAlphabet alphabet) {
  return vt_model.value().after(first, second, alphabet);
}

}  // namespace zelk
