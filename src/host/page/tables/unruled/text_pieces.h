// Recognised text cut into the pieces that may each be the content of a table cell.
#pragma once

#include <string>
#include <vector>

#include "host/page/page.h"

namespace zelk {

// The words of a text line between two wide gaps or rules.
struct TextPiece {
  struct Gap {
    int left = 0;
    int right = 0;
    std::size_t next = 0;  // where the word behind it begins, counted from the first letter
  };

  std::u16string text;
  tagRECT box;
  int baseline = 0;
  int size = 0;                  // the height of its capitals
  std::size_t first_letter = 0;  // on the page
  std::size_t letter_count = 0;
  int zone = 0;
  int line = 0;  // counted through the page
  bool bold = false;
  bool prose = false;               // a line of a paragraph
  bool evenly_spaced = false;       // all words of its line stand about as far apart, as in justified type
  bool fills_column = false;        // an amount whose currency sign stands at the other edge
  bool ends_behind_leader = false;  // its line ends with one word after a leader

  std::vector<Gap> gaps;        // between its words
  std::size_t word_offset = 0;  // of its first word, in a part of a piece

  int word_count() const;
  // Rather than a number, a sign or a code.
  bool has_word() const;
  // An amount, a date or a code rather than words.
  bool is_figure() const;
  // "8.10", "1,990.00" or "211.01-", but not "06.05.2025" or "No. 877".
  bool is_price() const;
  // "12" in a column that counts the rows. Any other text has 0.
  int row_number() const;
};

using Pieces = std::vector<const TextPiece*>;

// In the order of the page's letters.
std::vector<TextPiece> text_pieces(const CPage& page);

// The number that TextPiece::line has for each of the page's letters.
std::vector<int> line_numbers(const CPage& page);

bool share_baseline(const TextPiece& a, const TextPiece& b);
tagRECT bounds_of(const Pieces& pieces);

}  // namespace zelk
