// Real print, cut from samples/page.png, so that the targets reach recognition. All images are bilevel with 1 for ink.
#pragma once

#include <memory>
#include <vector>

#include "host/image/pixels.h"
#include "host/page/page.h"

namespace zelk::fuzz {

const CImage& sample_print();
// Its connected marks.
const std::vector<CImage>& sample_glyphs();
// Some of those, of all sizes, on which to try a classifier.
const std::vector<PIXELS>& trial_glyphs();
// The beginning of a line.
std::unique_ptr<CPage> page_of_few_words();

// A page of the picture just as it is, without preparation.
std::unique_ptr<CPage> unprepared_page(const CImage& bilevel);

}  // namespace zelk::fuzz
