// What the steps of the bold and italic pass share while they work on one batch.
#pragma once

#include <optional>

#include "engine/style/groups/page_analysis.h"
#include "engine/style/weight/bold_model.h"

namespace zelk::style {

// How the groups of one character in one font divide by their ink.
struct DensityCounts {
  int groups = 0;
  int unsplit = 0;  // of one weight throughout
  int all_regular = 0;
  int all_bold = 0;
};

struct BoldPassState {
  explicit BoldPassState(PageAnalysis& page_analysis) : analysis(page_analysis), dpi(analysis.facade.resolution()) {}

  PageAnalysis& analysis;
  const int dpi;
  std::optional<BoldModel> model;

  DensityCounts density;
  int split_words = 0;  // regular words, in long runs, that look just like the bold word beside them
  int regular_evidence = 0;
  int bold_evidence = 0;

  // A length that is given in pixels at 300 dpi.
  int pixels(int at_standard_dpi) const { return dpi * at_standard_dpi / standard_dpi; }

  // Cap heights at which the rules change. Type is denser the smaller it is, and its stems are measured more coarsely.
  int tiny_type() const { return dpi / 15; }                        // 7 points
  int small_type() const { return static_cast<int>(dpi / 11.5); }   // 9
  int text_type() const { return dpi / 11; }                        // 9.5
  int large_type() const { return dpi / 8; }                        // 13
  int heading_type() const { return static_cast<int>(dpi / 7.5); }  // 14
  int display_type() const { return dpi / 5; }                      // 21
  // A letter is huge above this height, or above `display_type` when it has no ascender or descender.
  int huge_letter() const { return static_cast<int>(dpi / 3.75); }

  const CImage& image() const { return analysis.facade.image; }
};

}  // namespace zelk::style
