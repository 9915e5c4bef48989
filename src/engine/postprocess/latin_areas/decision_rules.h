// Whether a piece of ink that the two readings took differently is Latin text. The rules know which Chinese and
// Japanese characters look like which Latin letters, and what a Latin reader makes of an ideograph.
#pragma once

#include "engine/postprocess/latin_areas/readings.h"

namespace zelk::latin_areas {

enum class Script { latin, asian, undecided };

// One letter of the Asian reading lies over one of the Latin reading.
Script decide_one_to_one(const LETTER& asian, const LETTER& latin, const LineStatistics& asian_line,
                         const Reading& asian_reading);

// Asian marks and characters that are known to come out as one or two Latin letters. `next_latin` may be null.
bool asian_keeps_pair(const LETTER& asian, const LETTER& latin, const LETTER* next_latin);

// The same ink in both readings, and the lines that it stands in.
struct Overlap {
  LetterGroup latin;
  LetterGroup asian;
  LineStatistics latin_line{};
  LineStatistics asian_line{};
};

// A laxer test of size than the rules use. Two letters with a "t", as in "ft", are as high as an ideograph, so only
// their widths need be those of Latin letters. The Latin group may not be empty. For callers of the library.
bool has_latin_sizes_or_is_pair_with_t(const Overlap& overlap);

// Neither group may be empty. Never undecided.
Script decide_letter_group(const Overlap& overlap, const Reading& asian_reading);

}  // namespace zelk::latin_areas
