// Whether the clumps from `first` up to `end` can be read as a given text.
#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "engine/model/word/hypothesis.h"

namespace zelk {

// The first path whose classifiers' choices spell the text exactly. It may pass over a few candidates that read as
// nothing. Empty when there is none.
std::vector<GRPNCH> match_string_groups(std::u16string_view text, CLUMP* first, CLUMP* end);
// The same as a reading; null when there is none.
std::unique_ptr<WORD_CH> extract_string(std::u16string_view text, CLUMP* first, CLUMP* end);

// From best to worst. A path is as good as its worst step.
enum class MatchQuality {
  exact,
  raw_choice,  // exact, but with an answer that has no log-probability
  look_alike,  // within "0O" or "1Il"
  other_case,
  ambiguity,
  wildcard,
  skipped_blank,
  skipped_mark,
  skipped_other,
  none,
};

// The quality of the best path. `reading`, if given, receives that path.
MatchQuality find_string_match(std::u16string_view text, CLUMP* first, CLUMP* end,
                               std::unique_ptr<WORD_CH>* reading = nullptr);

}  // namespace zelk
