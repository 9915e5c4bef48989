// Whether a ring is an O, a zero or an o, and a stroke an I, an l or a 1, the text and the print decide together.
#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <vector>

#include "host/image/image.h"
#include "host/page/letter_container.h"
#include "reader/mending/look_alikes/kinds.h"

namespace zelk::reader {

// Reads each such character as what both witnesses make of it, where their odds are clear. `grey` is the page's picture
// of 8 bits, and `bilevel` that of 1 bit; either may be missing. With Kernel.LogLevel at 4 or more, the log has the
// evidence.
void judge_look_alikes(CLetterCont& letters, const CImage* grey, const CImage* bilevel);

struct DoubtfulLetter {
  std::size_t index = 0;
  const LookAlikes* kind = nullptr;
  Likelihoods by_text{};
  std::vector<float> measures;  // see PrintMeasures
};
// What the judge weighs, for the training of its witnesses.
std::vector<DoubtfulLetter> doubtful_letters(std::span<const LETTER> letters, const CImage* grey,
                                             const CImage* bilevel);
// The letters, each in its place, with a line feed where a line ends.
std::u16string text_of(std::span<const LETTER> letters);

}  // namespace zelk::reader
