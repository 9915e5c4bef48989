// Makes of any picture of a page what the engine expects: upright, straight, black on white, bilevel, with body text
// of the size it has at about 300 dpi.
#pragma once

#include <optional>

#include "host/image/image.h"
#include "host/image/resample.h"
#include "host/language/languages.h"
#include "host/page/preparation/letter_boxes.h"

namespace zelk {

struct PreparedPage {
  CImage bilevel;    // 1 is ink; its resolution is the page's
  CImage shaded;     // the grey or colour picture at the same size; empty when the input was bilevel
  CImage noise_map;  // as CPage::GetNoiseMap has it; empty when the page has no pictures
  std::vector<LetterBoxes> letter_boxes;  // that were wiped off `bilevel`
  double slope = 0;                       // dy/dx that the text lines still have; positive when they sink to the right
  bool dot_matrix = false;                // it was printed in dots, which have been joined
  bool small_print = false;               // its letters were enlarged before anything else
  bool receipt = false;                   // a worn strip, as tills print them
  PageTransform to_input;
  ImageSize input_size;
  Resolution input_resolution;  // as given, as tagged if the text agrees, or as judged from the size of the text
};

struct PreparationOptions {
  std::optional<int> dpi;  // the input's resolution; judged from the size of the text when absent
  bool straighten = true;
  bool turn_upright = true;
  bool keep_colour = true;                    // otherwise `shaded` is grey, which is quicker
  LanguageSet languages{LANGUAGES::english};  // their script helps to tell which way is up
  CImage black_on_white{};                    // if not empty, the same picture in grey, whose ink is taken instead
};

// `input` is any non-empty image. Its own resolution gives the shape of its pixels; beyond that it sets the scale
// only of a bilevel scan whose text agrees with it, and of a page with too little text to judge by.
PreparedPage prepare_page(CImage input, const PreparationOptions& options = {});

}  // namespace zelk
