// Finds the Latin text of an Asian page by holding its two readings against each other.
#pragma once

#include <span>
#include <vector>

#include "host/image/image.h"
#include "host/page/letter.h"

namespace zelk::latin_areas {

// For each record of the two readings, whether it lies in a Latin area.
struct LatinAreas {
  std::vector<bool> latin;
  std::vector<bool> asian;
};

// `image` is the bilevel page that both were read from.
LatinAreas compare_latin_asian_letters(const CImage& image, std::span<const LETTER> latin,
                                       std::span<const LETTER> asian);

}  // namespace zelk::latin_areas
