// Reads many pages in processes of their own, and gathers what they tell in one file.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

namespace zelk::training {

struct Sampling {
  std::string path;
  std::string data;  // the folder of the data files; empty: the usual one
  int pages = 3000;
  int first_seed = 1;
  int workers = 4;
};

// Writes what `text_of` answers for each page's seed, in no fixed order. A page on which the engine fails is reported,
// and costs those that its process would have read after it. Throws when the file cannot be written.
void write_samples(const Sampling& sampling, const std::function<std::string(std::uint64_t seed)>& text_of);

}  // namespace zelk::training
