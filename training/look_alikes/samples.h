// Characters that have look-alikes, as read from pages with known text: what both witnesses of the judge learn and are
// measured by. A file holds one a line, so that a person can look through it.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace zelk::training {

struct LookAlikeSample {
  char16_t truth = 0;
  char16_t read = 0;
  std::uint64_t page = 0;
  std::string set;              // the kind of page and its face
  std::u16string before;        // as read; a line feed ends a line
  std::u16string after;         // likewise
  std::vector<float> measures;  // see PrintMeasures; NaN where unknown
};

// Most strokes and rings are plain letters of plain words, and a few of them teach as much. So of those that were read
// right, the samples hold one in so many, which is worth that many.
inline constexpr int plain_letters_per_sample = 5;
bool is_plain_letter(const LookAlikeSample& sample);

std::string as_line(const LookAlikeSample& sample);
// Throws when the file cannot be read or holds anything else.
std::vector<LookAlikeSample> read_samples(const std::string& path);

}  // namespace zelk::training
