// Tells the lines of paragraphs from the entries of tables.
#pragma once

#include <span>
#include <vector>

#include "host/page/tables/unruled/text_pieces.h"

namespace zelk {

void mark_prose(std::vector<TextPiece>& pieces);

// The items of a bill may be written in small letters and be about as long as lines of a paragraph, but each has its
// price beside it.
bool is_priced(const TextPiece& line, std::span<const TextPiece> pieces);

// The years in a curriculum vitae each stand beside the first line of an entry, and the lines after it are no rows.
// `lines` are those of the entries, from the top.
bool label_entries(const Pieces& labels, const Pieces& lines);

// Whether the first word of the next line would have fitted behind this one, in a column that ends at `right`.
bool has_room_for_word_of(const TextPiece& next, const TextPiece& line, int right);

// Of lines below each other: those that have so many words, and no room for the first word of the next. The entries of
// a list may be about as long, but begin alike, and none of them counts.
double share_of_full_lines(const Pieces& lines, int min_words);

}  // namespace zelk
