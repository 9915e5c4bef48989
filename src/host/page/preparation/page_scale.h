// Decides at what resolution a page was made and how much to enlarge it.
#pragma once

#include <optional>

#include "host/image/image.h"

namespace zelk {

// The height of capitals in usual body text at the standard resolution.
inline constexpr int usual_text_height = 30;

// Whether a resolution tag can be that of a scan. Lower ones are the defaults of screens and image editors.
bool is_scanner_dpi(int tagged_dpi);

struct ScaleEvidence {
  ImageSize size;
  bool bilevel = false;
  int tagged_dpi = 0;
  std::optional<int> given_dpi;
  std::optional<double> text_height;
  std::optional<double> small_print_height;
  double enlargement = 1;  // that the page has already had; the sizes are those before it
};

// What is known of a page, given what was measured on it after an enlargement.
ScaleEvidence before_enlargement(ScaleEvidence measured, double enlargement);

// How far a page can be enlarged at most.
double largest_enlargement(ImageSize size);

struct PageScale {
  double input_dpi = standard_dpi;
  double factor = 1;  // from the input
};

PageScale choose_scale(const ScaleEvidence& evidence);

// The resolution by which lengths on the paper are reported. One that is judged from the text makes all body text
// 10 points, so here the tag of a grey or colour scan is believed too, if its text agrees with it.
double paper_dpi_of(const ScaleEvidence& evidence);

// What the text height probably is, before it has been measured.
int guess_text_height(ImageSize size, std::optional<int> dpi);

}  // namespace zelk
