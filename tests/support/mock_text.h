// Pages of shapes that have the proportions of lower-case text, for code that measures text without reading it.
#pragma once

#include "host/image/image.h"

namespace zelk::test {

struct MockText {
  int height = 30;  // of the ascenders
  double slope = 0;
  int ink = 1;  // a pixel value of the image drawn on
};

// Fills `area` with lines of words and stops. Answers how many separate shapes it drew.
int draw_mock_text(CImage& image, const tagRECT& area, const MockText& text = {});

}  // namespace zelk::test
