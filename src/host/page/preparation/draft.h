// The page thresholded as it would be read now, and what can be measured on it.
#pragma once

#include <optional>
#include <vector>

#include "host/image/components.h"
#include "host/language/languages.h"
#include "host/page/preparation/text_height.h"

namespace zelk {

class Draft {
 public:
  // `shades` is the grey picture with its ground that `page` was cut from, or empty if that was bilevel.
  Draft(CImage page, CImage shades, const DraftOrigin& origin, const LanguageSet& languages);

  const CImage& page() const { return page_; }
  const Components& ink() const { return ink_; }
  // The marks are measured with their help, so take them away only afterwards.
  CImage& shades() { return shades_; }

  // These two look at all ink, but only when they are first asked.

  // The boxes of what may be letters, without their underlines.
  const std::vector<tagRECT>& marks();
  // As `text_height_of` has it.
  std::optional<double> text_height();

 private:
  std::vector<tagRECT> without_dots(std::vector<tagRECT> marks) const;

  CImage page_;
  CImage shades_;
  Components ink_;
  DraftOrigin origin_;
  LanguageSet languages_;
  std::optional<std::vector<tagRECT>> marks_;
  std::optional<double> text_height_;
};

}  // namespace zelk
