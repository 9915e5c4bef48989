// Turning outlines back into pixels. Ink starts or stops at each vertical step, so a pixel is ink when an odd number of
// them lie to its left.

#include "engine/geometry/measure/render.h"

#include <algorithm>
#include <array>
#include <vector>

#include "host/image/pixels.h"

namespace zelk {
namespace {

using Word = std::uint64_t;
constexpr int word_bits = 64;

// Each pixel of a byte, from the highest bit down, becomes the parity of the pixels up to it.
constexpr auto byte_parity = [] {
  std::array<std::uint8_t, 256> table{};
  for (unsigned byte = 0; byte < table.size(); ++byte) {
    unsigned parity = byte;
    for (const int shift : {1, 2, 4}) parity ^= parity >> shift;
    table[byte] = static_cast<std::uint8_t>(parity);
  }
  return table;
}();

// One subtree, over the bytes of the image that its box covers. A vertical step flips the pixels on its right, but only
// up to the end of their word: the words behind it are flipped once all steps are in.
class InkMap {
 public:
  InkMap(const I2BOX& box, int x, int y, bool upside_down, const PIXELS& image)
      : first_byte_(x / 8),
        first_row_(y),
        width_(std::min(x + box.width(), image.x_size()) - 8 * first_byte_),
        height_(std::min(box.height(), image.y_size() - y)),
        words_per_row_(width_ / word_bits + 1),
        sign_(upside_down ? -1 : 1),
        column_offset_(x % 8 + (upside_down ? box.right : -box.left)),
        row_offset_(upside_down ? box.bottom - 1 : -box.top) {
    const std::size_t size = static_cast<std::size_t>(words_per_row_) * (height_ + 1) + 1;
    if (size > letter_sized_.size()) large_.resize(size);
    words_ = large_.empty() ? letter_sized_.data() : large_.data();
    std::fill_n(words_, size, 0);
  }

  void add_tree(const POLY_BASE& root) {
    if (const POLY_STEP* outline = chain_outline_of(root)) covers(outline->box) ? add(*outline) : add_clipped(*outline);
    for (const POLY_BASE& child : root.children) add_tree(child);
  }

  void fill_into(PIXELS& image) const {
    const int byte_count = (width_ + 7) / 8;
    const int stride = image.bytes_per_line();
    std::uint8_t* row = image.row(first_row_) + first_byte_;
    for (int y = 0; y < height_; ++y, row += stride) {
      const Word* words = words_ + y * words_per_row_;
      Word carry = 0;
      for (int byte = 0; byte < byte_count;) {
        Word ink = *words++ ^ carry;
        carry = -(ink & 1);
        for (const int end = std::min(byte + 8, byte_count); byte < end; ink <<= 8)
          row[byte++] ^= ink >> (word_bits - 8);
      }
    }
  }

 private:
  bool covers(const I2BOX& box) const {
    return sign_ > 0 && box.left + column_offset_ >= 0 && box.right + column_offset_ <= width_ &&
           box.top + row_offset_ >= 0 && box.bottom + row_offset_ <= height_;
  }

  // Where all steps lie inside, a corner is known by the number of its pixel. The last byte is filled up with steps
  // east from the start, for which there is a spare word.
  void add(const POLY_STEP& outline) {
    const int row = words_per_row_ * word_bits;
    const int moves[] = {1, -row, -1, row};
    const int passed_pixel[] = {0, -row, 0, 0};
    int corner = (row_offset_ + outline.start.y) * row + column_offset_ + outline.start.x;
    const std::uint8_t* packed = outline.packed_steps().data();
    for (int left = outline.count; left > 0; left -= 4) {
      unsigned codes = *packed++;
      if (left < 4) codes &= (1 << 2 * left) - 1;
      for (int i = 0; i < 4; ++i, codes >>= 2) {
        const int code = codes & 3;
        flip_from(corner + passed_pixel[code], is_vertical(code));
        corner += moves[code];
      }
    }
  }

  // Steps outside the map go to a spare row below it, which is quicker than a branch.
  void add_clipped(const POLY_STEP& outline) {
    for (const OutlineStep step : outline.steps()) {
      const unsigned row = std::min<unsigned>(row_offset_ + sign_ * step.row(), height_);
      const unsigned column = std::clamp(column_offset_ + sign_ * step.x, 0, width_);
      flip_from(row * words_per_row_ * word_bits + column, step.vertical());
    }
  }

  void flip_from(unsigned pixel, bool flip) { words_[pixel / word_bits] ^= -Word{flip} >> (pixel % word_bits); }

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
  InkMap ink(outline.box, x, y, upside_down, image);
  ink.add_tree(outline);
  ink.fill_into(image);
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
