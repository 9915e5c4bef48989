// How high the letters of a page are, whatever else stands on it.
#pragma once

#include <optional>
#include <vector>

#include "host/image/image.h"
#include "host/language/languages.h"

namespace zelk {

struct DraftOrigin {
  double enlargement = 1;  // that the page has already had
  bool is_scan = false;    // by its resolution tag
};

// The height of capitals in the text of a bilevel draft, given the boxes of its marks; nothing if they do not tell it.
std::optional<double> text_height_of(const CImage& draft, const std::vector<tagRECT>& marks, const DraftOrigin& origin,
                                     const LanguageSet& languages);

}  // namespace zelk
