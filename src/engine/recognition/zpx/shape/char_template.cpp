/*
 * Scales a character to a small fixed picture, packs that into bits and compares such templates by
 * a weighted count of differing pixels. Building goes through `make_template`, which may be given
 * a straightened or thinned drawing in place of the original. The 4 by 4 block layout from
 * `bit_position` is what the score relies on, since one 16-bit word then holds one block. The bank
 * compares one probe with many templates at a time and gives the same distances as the single
 * comparison.
 */
#include "engine/recognition/zpx/shape/char_template.h"

#include <algorithm>

#include "engine/recognition/zpx/shape/bit_rows.h"
#include "engine/recognition/zpx/shape/scaler.h"
#include "host/base/vectorised.h"

namespace zelk {
namespace {

constexpr int small_height = 12;
constexpr int widest_narrow_aspect = 48;
constexpr int square_aspect = 128;
constexpr int widest_aspect = 255;
constexpr int max_heights_per_width = 16;
constexpr int max_widths_per_height = 18;
constexpr int slant_band_percent = 17;  // of the height, at the top and at the bottom

constexpr int min_eroded_side = 12;
constexpr int max_eroded_side = 100;
constexpr int max_eroded_elongation = 4;
constexpr double heavy_density = 0.6;
constexpr double heavier_density = 0.7;  // these two each take one more pixel off
constexpr double heaviest_density = 0.8;
constexpr double min_ink_after_erosion = 0.333;

// The default size is stored as blocks of 4 by 4 pixels, three blocks to a row, and any other size
// row by row. Pixel x = 5, y = 6 lies in block 1 * 3 + 1 = 4, at place 4 * 2 + 1 = 9 in it, so its
// bit is 64 + 9 = 73.
int bit_position(int x, int y, ZpxTemplateSize size) {
  if (size != ZpxTemplateSize{}) return y * size.width + x;
  return 16 * (y / 4 * 3 + x / 4) + 4 * (y % 4) + x % 4;
}

constexpr std::uint16_t bits_per_nibble(std::uint16_t word) {
  // Leaves in each pair of bits the number of its set bits, since 3 - 1 = 2, 2 - 1 = 1 and 1 - 0 =
  // 1. The next line adds neighbouring pairs, so a nibble of 1111 becomes 4.
  const std::uint16_t pairs = word - (word >> 1 & 0x5555);
  return (pairs & 0x3333) + (pairs >> 2 & 0x3333);
}

// The block's score as two partial sums, one in each byte; those of nine blocks still fit.
constexpr std::uint16_t block_score_halves(std::uint16_t block) {
  // Scores one for each set bit, and one more for each two that touch within a nibble or stand at
  // the same place in neighbouring nibbles, so clustered differences cost more than scattered
  // ones. The mask 0x7777 drops pairs that would join the end of one nibble to the start of the
  // next. A nibble reaches at most 4 + 4 + 3 = 11 and cannot spill into its neighbour.
  const std::uint16_t nibbles =
      bits_per_nibble(block) + bits_per_nibble(block & block >> 4) + bits_per_nibble(block & block >> 1 & 0x7777);
  // A byte gets at most 11 + 11 = 22, so nine blocks make 198 and do not carry into the other
  // byte.
  return (nibbles & 0x0F0F) + (nibbles >> 4 & 0x0F0F);
}

constexpr std::uint16_t sum_of_halves(std::uint16_t halves) { return (halves & 0xFF) + (halves >> 8); }

ZELK_VECTORISED void add_block_scores(const std::uint16_t* __restrict blocks, std::uint16_t probe,
                                      std::uint16_t* __restrict halves, std::size_t count) {
  for (std::size_t i = 0; i < count; ++i) halves[i] += block_score_halves(blocks[i] ^ probe);
}

// `measured` gives the proportions, and `drawn` the pixels.
std::optional<ZPX_TEMPLATE> make_template(const ZPX_BITMAP& measured, const ZPX_BITMAP& drawn,
                                          const ZpxTemplateSetup& setup) {
  // The aspect and the small-character mark use the height after correction for resolution, while
  // the width is taken as it is.
  const int height = setup.resolution.scaled_height(measured.height);
  const std::optional<int> aspect = zpx_template_aspect(measured.width, height);
  if (!aspect) return std::nullopt;
  ZPX_BITMAP pixels(setup.size.width, setup.size.height);
  zpx_scale_bitmap(drawn, pixels);
  const ZpxTemplateBits bits = zpx_pack_template(pixels);
  const int slant = zpx_template_slant(pixels);
  return ZPX_TEMPLATE{std::move(pixels), bits, *aspect, slant, height < small_height};
}

float middle_density(const ZPX_BITMAP& bitmap) {
  // Leaves out a seventh of the height at the top and at the bottom; of 20 rows, rows 2 to 17
  // count.
  const int margin = bitmap.height / 7;
  const int ink = zpx_ink_count(bitmap, margin, bitmap.height - margin);
  return static_cast<float>(ink) / static_cast<float>((bitmap.height - 2 * margin) * bitmap.width);
}

// Erodes with a box whose corners are rounded off.
ZPX_BITMAP eroded(const ZPX_BITMAP& bitmap, int element_width, int element_height) {
  const int reach_x = element_width / 2;
  const int reach_y = element_height / 2;
  const int radius = std::max(reach_x, reach_y);
  const auto fits_at = [&](int x, int y) {
    for (int dy = -reach_y; dy < element_height - reach_y; ++dy) {
      for (int dx = -reach_x; dx < element_width - reach_x; ++dx) {
        // Pixels beyond the bitmap count as white, so ink at its border is worn away as well. A 3
        // by 3 element has radius 1 and loses its four corners, which leaves a plus.
        if (dx * dx + dy * dy <= radius * radius && !bitmap.is_black(x + dx, y + dy)) return false;
      }
    }
    return true;
  };
  ZPX_BITMAP result(bitmap.width, bitmap.height);
  for (int y = 0; y < bitmap.height; ++y) {
    for (int x = 0; x < bitmap.width; ++x) result.row(y)[x] = bitmap.row(y)[x] != 0 && fits_at(x, y);
  }
  return result;
}

// From the first to the last line that has more than stray pixels.
std::optional<ZpxRowEnds> solid_extent(const std::vector<int>& ink) {
  const auto is_solid = [](int count) { return count > 2; };
  const auto first = std::ranges::find_if(ink, is_solid);
  if (first == ink.end()) return std::nullopt;
  const auto last = std::find_if(ink.rbegin(), ink.rend(), is_solid);
  // A reverse iterator's distance to `rend` is one more than its index: for counts 0, 3, 5, 1 the
  // extent is 1 to 2.
  return ZpxRowEnds{static_cast<int>(first - ink.begin()), static_cast<int>(ink.rend() - last) - 1};
}

std::optional<ZPX_BITMAP> solid_part(const ZPX_BITMAP& bitmap) {
  std::vector<int> row_ink(bitmap.height);
  std::vector<int> column_ink(bitmap.width);
  for (int y = 0; y < bitmap.height; ++y) {
    row_ink[y] = zpx_ink_count(bitmap, y, y + 1);
    // Adding pixel values counts ink because `eroded` writes nothing but 0 and 1.
    for (int x = 0; x < bitmap.width; ++x) column_ink[x] += bitmap.row(y)[x];
  }
  const std::optional<ZpxRowEnds> rows = solid_extent(row_ink);
  const std::optional<ZpxRowEnds> columns = solid_extent(column_ink);
  if (!rows || !columns) return std::nullopt;
  return zpx_bitmap_copy(bitmap, {rows->first, rows->last, columns->first, columns->last});
}

}  // namespace

ZpxTemplateBits zpx_pack_template(const ZPX_BITMAP& bitmap) {
  ZpxTemplateBits bits;
  for (int y = 0; y < bitmap.height; ++y) {
    for (int x = 0; x < bitmap.width; ++x) {
      zpx_bit_put(bits.bytes, bit_position(x, y, {bitmap.width, bitmap.height}), bitmap.row(y)[x] != 0);
    }
  }
  return bits;
}

ZPX_BITMAP zpx_unpack_template(const ZpxTemplateBits& bits, ZpxTemplateSize size) {
  ZPX_BITMAP bitmap(size.width, size.height);
  for (int y = 0; y < size.height; ++y) {
    for (int x = 0; x < size.width; ++x) bitmap.row(y)[x] = zpx_bit_get(bits.bytes, bit_position(x, y, size));
  }
  return bitmap;
}

int zpx_template_distance(const ZpxTemplateBits& a, const ZpxTemplateBits& b) {
  std::uint16_t halves = 0;
  for (int index = 0; index < ZpxTemplateBits::word_count; ++index) {
    halves += block_score_halves(a.word(index) ^ b.word(index));
  }
  return sum_of_halves(halves);
}

void ZpxTemplateBank::add(const ZpxTemplateBits& bits) {
  // Word `index` of all templates lies together in one array, so that scoring can run over many
  // templates in one vectorised loop.
  for (int index = 0; index < ZpxTemplateBits::word_count; ++index) words_[index].push_back(bits.word(index));
}

// Distances come in the order in which the templates were added. The span shows the bank's own
// buffer, which the next call overwrites.
std::span<const std::uint16_t> ZpxTemplateBank::distances_from(const ZpxTemplateBits& bits) {
  distances_.assign(words_[0].size(), 0);
  for (int index = 0; index < ZpxTemplateBits::word_count; ++index) {
    add_block_scores(words_[index].data(), bits.word(index), distances_.data(), distances_.size());
  }
  for (std::uint16_t& distance : distances_) distance = sum_of_halves(distance);
  return distances_;
}

std::optional<int> zpx_template_aspect(int width, int scaled_height) {
  // Refuses shapes higher than 16 times their width or wider than 18 times their height; the first
  // test also keeps 0 from becoming the divisor.
  if (scaled_height <= 0 || scaled_height > max_heights_per_width * width ||
      max_widths_per_height * scaled_height < width) {
    return std::nullopt;
  }
  // A square gives 128, and 12 by 30 gives 51. Shapes about twice as wide as high, or wider, all
  // end at 255.
  return std::min(square_aspect * width / scaled_height, widest_aspect);
}

std::optional<ZPX_TEMPLATE> zpx_build_template(const ZPX_BITMAP& bitmap, const ZpxTemplateSetup& setup) {
  std::optional<ZPX_TEMPLATE> plain = make_template(bitmap, bitmap, setup);
  if (!plain || !setup.unslant_narrow || plain->aspect_code > widest_narrow_aspect) return plain;
  ZPX_BITMAP upright = bitmap;
  zpx_bitmap_unslant(upright);
  // The straightened bitmap gives the proportions as well, so the dropped rows raise the aspect
  // above that of the plain template.
  return make_template(upright, upright, setup);
}

std::optional<ZPX_TEMPLATE> zpx_build_eroded_template(const ZPX_BITMAP& bitmap, const ZpxTemplateSetup& setup) {
  const std::optional<ZPX_BITMAP> thinned = zpx_erode_heavy_char(bitmap);
  // The aspect still comes from the full character; thinning changes just the pixels, and with
  // them the slant.
  return thinned ? make_template(bitmap, *thinned, setup) : std::nullopt;
}

std::optional<ZPX_BITMAP> zpx_erode_heavy_char(const ZPX_BITMAP& bitmap) {
  const auto [shorter, longer] = std::minmax(bitmap.width, bitmap.height);
  if (shorter < min_eroded_side || longer > max_eroded_side || longer > max_eroded_elongation * shorter) {
    return std::nullopt;
  }
  const float density = middle_density(bitmap);
  if (density <= heavy_density) return std::nullopt;

  const auto element_side = [&](int side) {
    // The element grows with the character and its blackness: a side of 24 at density 0.75 gives 2
    // + 1 + 1 = 4, and above 0.8 it gives 5.
    return side / 12 + 1 + (density > heavier_density) + (density > heaviest_density);
  };
  const ZPX_BITMAP thinned = eroded(bitmap, element_side(bitmap.width), element_side(bitmap.height));
  const int ink = zpx_ink_count(bitmap, 0, bitmap.height);
  // When less than a third of the ink survives, the strokes themselves are breaking up, and no
  // thinned version is offered.
  if (zpx_ink_count(thinned, 0, thinned.height) < min_ink_after_erosion * ink) return std::nullopt;
  return solid_part(thinned);
}

// Compares the outer edges of the ink in the top and bottom bands; first plus last column is twice
// the middle. In a 12 by 12 template each band has 2 rows, and equal middles give 22. Ink over
// columns 6 to 11 at the top and 0 to 5 at the bottom gives 17 - 5 + 22 = 34, so a lean to the
// right raises the measure.
int zpx_template_slant(const ZPX_BITMAP& bitmap) {
  const int band = slant_band_percent * bitmap.height / 100;
  const auto sum_of_ends = [&](int top) {
    ZpxRowEnds extent{bitmap.width, -1};
    for (int y = top; y < top + band; ++y) {
      // A blank row counts as ink in column 0 and draws the band's extent to the left edge.
      const ZpxRowEnds ends = zpx_row_ends(bitmap, y).value_or(ZpxRowEnds{});
      extent = {std::min(extent.first, ends.first), std::max(extent.last, ends.last)};
    }
    return extent.first + extent.last;
  };
  return sum_of_ends(0) - sum_of_ends(bitmap.height - band) + bitmap.width + bitmap.height - 2;
}

}  // namespace zelk
