// Which way up letters make sense, where the shape of the lines does not say.
#pragma once

#include <optional>
#include <span>

#include "host/image/components.h"
#include "host/language/languages.h"

namespace zelk {

// Shows some of the marks to the character classifier as they stand and upside down. Answers how much more often they
// are characters as they stand, in standard deviations of a fair coin; negative for inverted text and 0 when they do
// not agree. A page whose lines run down it is judged as if turned to the right. Nothing when there are too few
// letters, or no trained data.
std::optional<double> upright_certainty_by_letters(const CImage& ink, std::span<const tagRECT> marks, bool sideways,
                                                   const LanguageSet& languages);

}  // namespace zelk
