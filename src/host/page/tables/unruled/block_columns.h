// What the columns of a block of lines hold.
#pragma once

#include <algorithm>
#include <span>
#include <vector>

#include "host/page/tables/unruled/table_blocks.h"

namespace zelk {

inline constexpr int min_table_rows = 3;        // with two columns; with more, one row less
inline constexpr double min_length_ratio = 2;   // between a column of terms and one of their meanings
inline constexpr double min_label_share = 0.7;  // of the first column of a form
inline constexpr double min_full_share = 0.7;   // of the lines of running text

struct BlockColumn {
  Pieces pieces;

  int left() const;
  double share(bool (*holds)(const TextPiece*)) const {
    return static_cast<double>(std::ranges::count_if(pieces, holds)) / std::max<std::size_t>(pieces.size(), 1);
  }
  bool holds_figures() const;
  bool holds_prices_or_dates() const;  // but for a heading
  bool holds_labels() const;
  // Some are numbers and others words, as where "Owner" and "Doors" each have their value. The column of a table is all
  // of one kind.
  bool holds_facts() const;
  // Lists with bullets are read down the column, and so are those in alphabetical order.
  bool has_bullets() const;
  bool is_in_order() const;
  // A word, a comma and page numbers, which may be most of the entry.
  bool holds_index_entries() const;
  // "Phone 0115 496 0238" over "info@example.com", or an IBAN over its BIC. The column of a table has several details
  // of one kind.
  bool holds_contact_details() const;
  // Prose in capitals, or with many of them, is known only by its full lines.
  bool is_running_text() const;
  double mean_length() const;
  // As the line numbers in the margin of a transcript do.
  bool counts_up() const;
};

std::vector<BlockColumn> columns_of(const TableBlock& block, std::span<const int> gutters);

// Equal but for what type is set off by.
bool is_about(int a, int b);

bool has_number(const TextPiece* piece);

// "A. Steel", "B. Iron", "C. Tin" in a row: whichever way marks count is the way to read.
enum class MarkOrder { none, along_rows, down_columns };
MarkOrder mark_order(const TableBlock& block, std::span<const int> gutters);

// As in the box of facts beside an article.
bool has_bold_labels(std::span<const BlockColumn> columns);

}  // namespace zelk
