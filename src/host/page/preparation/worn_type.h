// Chooses how the letters of a page show best, by asking the character classifier.
#pragma once

#include <optional>
#include <span>

#include "host/language/languages.h"
#include "host/page/preparation/flatten.h"

namespace zelk {

// The threshold for small print that was enlarged `enlargement` times and then flattened.
int threshold_of_small_print(const CImage& flattened, int text_height, double enlargement,
                             const LanguageSet& languages);

// Whether nearly all marks look like characters, so that the page is no worn type for sure. Too few letters to tell
// count as clear, too.
bool is_clear_print(const CImage& ink, std::span<const tagRECT> marks, const LanguageSet& languages);

struct PrintLook {
  Edges edges = Edges::sharp;
  int threshold = ink_threshold;

  bool operator==(const PrintLook&) const = default;
};

// How to flatten and threshold the page, which may be as it is done `now`. Nothing if its type is not worn, or if it
// has too few letters. `marks` is how many the page has by that look.
std::optional<PrintLook> best_look_of_worn_type(const CImage& unflattened, int text_height, std::size_t marks,
                                                const PrintLook& now, const LanguageSet& languages);

}  // namespace zelk
