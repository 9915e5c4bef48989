#include "host/page/preparation/sample.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstring>
#include <vector>

namespace zelk {
namespace {

// Takes one of so many bits in a row, as white or black. Eight such pixels come from `step` bytes, each of which says
// for some of them what they are.
class BitSampler {
 public:
  explicit BitSampler(int step) : step_(step), white_(step) {
    for (int pixel = 0; pixel < 8; ++pixel) {
      const int bit = place_of(pixel);
      for (int byte = 0; byte < 256; ++byte)
        if ((byte >> (7 - bit % 8) & 1) == 0) white_[bit / 8][byte] |= std::uint64_t{0xFF} << 8 * pixel;
    }
  }

  void sample(const std::uint8_t* row, int width, std::uint8_t* pixels) const {
    int x = 0;
    for (; x + 8 <= width; x += 8) {
      std::uint64_t white = 0;
      for (const auto& of_byte : white_) white |= of_byte[*row++];
      std::memcpy(pixels + x, &white, sizeof white);
    }
    for (int i = 0; x + i < width; ++i) pixels[x + i] = bit_at(row, place_of(i)) - 1;
  }

 private:
  int place_of(int pixel) const { return step_ / 2 + pixel * step_; }

  int step_;
  std::vector<std::array<std::uint64_t, 256>> white_;  // by byte and its value
};

void sample_levels(const std::uint8_t* levels, int step, int width, std::uint8_t* pixels) {
  constexpr int group = 8;  // which spares most of the loop's own work
  int x = 0;
  for (; x + group <= width; x += group, levels += group * step)
    for (int i = 0; i < group; ++i) pixels[x + i] = levels[i * step];
  for (; x < width; ++x, levels += step) pixels[x] = *levels;
}

}  // namespace

int sampling_step(ImageSize size) {
  constexpr int longest_side = 1250;
  return (std::max(size.width, size.height) - 1) / longest_side + 1;
}

CImage sampled(const CImage& page, int step) {
  CImage result({page.width() / step, page.height() / step}, {}, 8);
  const bool is_bilevel = page.bits_per_pixel() == 1;
  const BitSampler bits(step);
  for (int y = 0; y < result.height(); ++y) {
    const std::uint8_t* from = page.row(y * step + step / 2);
    std::uint8_t* to = result.row(y);
    if (is_bilevel) {
      bits.sample(from, result.width(), to);
    } else {
      sample_levels(from + step / 2, step, result.width(), to);
    }
  }
  return result;
}

}  // namespace zelk
