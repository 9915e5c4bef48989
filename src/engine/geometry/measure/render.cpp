// Turning outlines back into pixels. Each vertical step toggles one pixel, where ink starts or stops; the running
// parity along a row is then the ink.

#include "engine/geometry/measure/render.h"

#include <algorithm>
#include <array>
#include <vector>

#include "host/image/pixels.h"

namespace zelk {
namespace {

using Word = std::uint64_t;
constexpr int word_bits = 64;
constexpr Word leftmost_pixel = Word{1} << (word_bits - 1);

// Pixels run from the highest bit down. `carry` is all ones when the pixel before the word is ink.
constexpr Word running_parity(Word toggles, Word carry) {
  for (int shift = 1; shift < word_bits; shift *= 2) toggles ^= toggles >> shift;
  return toggles ^ carry;
}

constexpr auto byte_parity = [] {
  std::array<std::uint8_t, 256> table{};
  for (unsigned byte = 0; byte < table.size(); ++byte) table[byte] = static_cast<std::uint8_t>(running_parity(byte, 0));
  return table;
}();

// The toggles of one subtree, over the bytes of the image that its box covers.
class ToggleMap {
 public:
  ToggleMap(const I2BOX& box, int x, int y, bool upside_down, const PIXELS& image)
      : first_byte_(x / 8),
        first_row_(y),
        width_(std::min(x + box.width(), image.x_size()) - 8 * first_byte_),
        height_(std::min(box.height(), image.y_size() - y)),
        words_per_row_(width_ / word_bits + 1),
        sign_(upside_down ? -1 : 1),
        column_offset_(x % 8 + (upside_down ? box.right : -box.left)),
        row_offset_(upside_down ? box.bottom - 1 : -box.top) {
    const std::size_t size = static_cast<std::size_t>(words_per_row_) * (height_ + 1);
    if (size > letter_sized_.size()) large_.resize(size);
    words_ = large_.empty() ? letter_sized_.data() : large_.data();
    std::fill_n(words_, size, 0);
  }

  void add_tree(const POLY_BASE& root) {
    if (const POLY_STEP* outline = chain_outline_of(root)) add(*outline);
    for (const POLY_BASE& child : root.children) add_tree(child);
  }

  void fill_into(PIXELS& image) const {
    const int byte_count = (width_ + 7) / 8;
    const int stride = image.bytes_per_line();
    std::uint8_t* row = image.row(first_row_) + first_byte_;
    for (int y = 0; y < height_; ++y, row += stride) {
      const Word* toggles = words_ + y * words_per_row_;
      Word carry = 0;
      for (int byte = 0; byte < byte_count;) {
        Word ink = running_parity(*toggles++, carry);
        carry = -(ink & 1);
        for (const int end = std::min(byte + 8, byte_count); byte < end; ink <<= 8)
          row[byte++] ^= ink >> (word_bits - 8);
      }
    }
  }

 private:
  // Steps outside the map go to a spare row below it, which is quicker than a branch.
  void add(const POLY_STEP& outline) {
    for (const OutlineStep step : outline.steps()) {
      const unsigned row = std::min<unsigned>(row_offset_ + sign_ * step.row(), height_);
      const unsigned column = std::clamp(column_offset_ + sign_ * step.x, 0, width_);
      words_[row * words_per_row_ + column / word_bits] ^= (step.vertical() * leftmost_pixel) >> (column % word_bits);
    }
  }

  int first_byte_;
  int first_row_;
  int width_;
  int height_;
  int words_per_row_;
  int sign_;
  int column_offset_;
  int row_offset_;
  std::array<Word, 256> letter_sized_;
  std::vector<Word> large_;
  Word* words_;
};

void fill_outline(const POLY_STEP& outline, int x, int y, bool upside_down, PIXELS& image) {
  if (x < 0 || y < 0 || x >= image.x_size() || y >= image.y_size() || outline.box.is_empty()) return;
  ToggleMap toggles(outline.box, x, y, upside_down, image);
  toggles.add_tree(outline);
  toggles.fill_into(image);
}

}  // namespace

void POLY_STEP::render(int x, int y, PIXELS& image) const { fill_outline(*this, x, y, false, image); }

void POLY_STEP::render_upside_down(int x, int y, PIXELS& image) const { fill_outline(*this, x, y, true, image); }

void POLY_STEP::put_contour(int x, int y, PIXELS& image) const {
  if (image.empty()) return;
  const int width = image.x_size();
  const int height = image.y_size();
  const std::ptrdiff_t stride = image.bytes_per_line();
  std::uint8_t* const pixels = image.row(0);
  const int shift_x = x - box.left;
  const int shift_y = y - box.top;
  for (const OutlineStep step : steps()) {
    const int row = step.row() + shift_y;
    const int column = std::max(step.x + shift_x, 0);  // An edge left of the image still changes the parity.
    if (row < 0 || row >= height || column >= width) continue;
    pixels[row * stride + column / 8] ^= (step.vertical() * 0x80) >> (column % 8);
  }
}

void put_contour_tree(const POLY_BASE& root, I2COORD origin, PIXELS& image) {
  for_each_in_tree(root, [&](const POLY_BASE& node) {
    if (const auto* outline = node.as<POLY_STEP>())
      outline->put_contour(node.box.left - origin.x, node.box.top - origin.y, image);
  });
}

void put_marked_contours(const POLY_BASE_LIST& nodes, POLY_FLAGS mark, bool is_set, PIXELS& image) {
  for (const POLY_BASE& node : nodes) {
    const auto* outline = node.as<POLY_STEP>();
    if (outline && node.flag(mark) == is_set) outline->put_contour(node.box.left, node.box.top, image);
    put_marked_contours(node.children, mark, is_set, image);
  }
}

void fill_contour_image(PIXELS& image) {
  const int byte_count = (image.x_size() + 7) / 8;
  for (int y = 0; y < image.y_size(); ++y) {
    std::uint8_t carry = 0;
    for (std::uint8_t& byte : std::span(image.row(y), byte_count)) {
      const std::uint8_t parity = byte_parity[byte];
      byte = parity ^ carry;
      carry ^= -(parity & 1);
    }
  }
}

}  // namespace zelk
