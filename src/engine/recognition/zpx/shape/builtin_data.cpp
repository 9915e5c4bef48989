/*
 * Turns the compiled-in tables into the forms that matching uses: masks become packed prototypes,
 * and a flat list of bytes becomes the weights of a small network. It also prepares that network's
 * input, by setting a character upright and measuring the ink in a 9 by 9 grid over it. Which
 * masks are added depends on the language switches in `zpx_environment` at the time of the call,
 * so these must be set before the prototypes are asked for.
 */
#include "engine/recognition/zpx/shape/builtin_data.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "engine/recognition/zpx/runtime/engine_state.h"

namespace zelk {
namespace {

#include "engine/recognition/zpx/shape/builtin_tables.inc"

constexpr std::uint16_t no_group = 0xFFFF;

// How far the ink of some rows stays from the left and from the right edge, in total.
struct Margins {
  int left = 0;
  int right = 0;
};

// A row whose ink starts beyond the middle says nothing about that side's edge, so its margin is
// not added; blank rows add nothing either.
Margins margins_of(const ZPX_BITMAP& bitmap, int top, int rows) {
  Margins total;
  for (int y = top; y < top + rows; ++y) {
    const std::optional<ZpxRowEnds> ends = zpx_row_ends(bitmap, y);
    if (!ends) continue;
    const int right = bitmap.width - 1 - ends->last;
    if (ends->first < bitmap.width / 2) total.left += ends->first;
    if (right < bitmap.width / 2) total.right += right;
  }
  return total;
}

// Only when both sides lean to the right, and about equally.
void deslant(ZPX_BITMAP& bitmap) {
  constexpr int min_lean = 3;
  const int quarter = bitmap.height / 4;
  if (quarter == 0) return;
  const Margins top = margins_of(bitmap, 0, quarter);
  const Margins bottom = margins_of(bitmap, bitmap.height - quarter, quarter);
  // The centres of the two bands lie three quarters of the height apart, so the mean difference
  // per row is stretched by 4/3 to cover the full height. With quarters of 10 rows and left
  // margins of 60 and 0 in total, the lean is 4 * 60 / 30 = 8 columns.
  const int lean = 4 * (top.left - bottom.left) / (3 * quarter);
  const int right_lean = 4 * (bottom.right - top.right) / (3 * quarter);
  const int tolerance = bitmap.width < 12 ? 1 : (bitmap.width + 4) / 8;
  if (std::min(lean, right_lean) < min_lean || std::abs(lean - right_lean) > tolerance) return;

  // The shift shrinks by one column every so many rows: a lean of 8 over 40 rows moves row 0 by 8
  // and row 39 by 1. The lower bound of 1 serves a lean greater than the height, where the
  // quotient would be 0 and then divide.
  const int rows_per_step = std::max(bitmap.height / lean, 1);
  for (int y = 0; y < bitmap.height; ++y) {
    const std::span row(bitmap.row(y), bitmap.width);
    // shift_left answers the end of the moved pixels, and what lies behind it still holds old ink
    // that must be whitened. A shift as wide as the row moves nothing and answers its start, so
    // the row turns white.
    std::fill(std::shift_left(row.begin(), row.end(), std::max(lean - y / rows_per_step, 0)), row.end(), 0);
  }
  zpx_bitmap_crop(bitmap);
}

}  // namespace

void zpx_add_builtin_prototypes(std::span<const ZpxMask> masks, std::vector<ZPX_PROTOTYPE>& prototypes) {
  for (const ZpxMask& mask : masks) {
    const std::optional<int> aspect = zpx_template_aspect(mask.width, mask.height);
    if (!aspect) continue;
    constexpr ZpxTemplateSize size;
    ZPX_BITMAP pixels(size.width, size.height);
    for (int y = 0; y < pixels.height; ++y) {
      for (int x = 0; x < pixels.width; ++x) pixels.row(y)[x] = mask.rows[y] >> (pixels.width - 1 - x) & 1;
    }
    // The aspect is at most 255, so a sixteenth of it runs from 0 to 15; a square glyph has 128
    // and gets 8.
    prototypes.push_back({static_cast<std::uint16_t>(mask.code), zpx_pack_template(pixels),
                          static_cast<std::uint8_t>(mask.threshold), static_cast<std::uint8_t>(*aspect / 16),
                          no_group});
  }
}

std::vector<ZPX_PROTOTYPE> zpx_builtin_prototypes() {
  std::vector<ZPX_PROTOTYPE> prototypes;
  zpx_add_builtin_prototypes(base_masks, prototypes);
  if (zpx_environment.vietnamese) zpx_add_builtin_prototypes(vietnamese_masks, prototypes);
  if (zpx_environment.arabic) zpx_add_builtin_prototypes(arabic_masks, prototypes);
  return prototypes;
}

ZpxPosture zpx_char_reference_class(int slant, int code) {
  constexpr int no_reference = 127;
  // Codes past the end of the table get the same mark as entries without a reference.
  const int reference = code < std::ssize(slant_references) ? slant_references[code] : no_reference;
  if (reference == no_reference) return ZpxPosture::measured;
  return reference < slant ? ZpxPosture::italic : ZpxPosture::upright;
}

ZPX_NET ZpxCyrillicNet::make() {
  ZPX_NET net = zpx_net_create(input_count, hidden_count, output_count);
  // The table must follow the order of these loops: layer by layer, and for each output its bias
  // and then its weights.
  const std::int8_t* parameter = cyrillic_parameters;
  for (std::size_t index = 0; index < net.layers.size(); ++index) {
    ZPX_NET_LAYER& layer = net.layers[index];
    layer.scale = scales[index];
    for (int output = 0; output < layer.out_count; ++output) {
      layer.bias[output] = *parameter++;
      for (std::int8_t& weight : layer.weights_of(output)) weight = *parameter++;
    }
  }
  return net;
}

std::array<std::int16_t, ZpxCyrillicNet::input_count> ZpxCyrillicNet::inputs(ZPX_BITMAP character) {
  constexpr int fraction_bits = 14;
  constexpr int full = 512;
  deslant(character);
  const auto cell_at = [](int position, int size) {
    // Fixed-point scaling to a cell from 0 to 8. For 20 pixels the factor is 147456 / 20 = 7372,
    // so pixel 2 falls in cell 0, pixel 3 in cell 1 and pixel 19 in cell 8.
    return position * ((grid_side << fraction_bits) / size) >> fraction_bits;
  };
  std::array<int, input_count> pixels{};
  std::array<int, input_count> ink{};
  for (int y = 0; y < character.height; ++y) {
    for (int x = 0; x < character.width; ++x) {
      const int cell = grid_side * cell_at(y, character.height) + cell_at(x, character.width);
      ++pixels[cell];
      ink[cell] += character.is_black(x, y);
    }
  }
  // A character under 9 pixels wide or high leaves some cells without pixels; the divisor of 1
  // gives these 0.
  for (int cell = 0; cell < input_count; ++cell) ink[cell] = full * ink[cell] / std::max(pixels[cell], 1);
  const int darkest = std::max(std::ranges::max(ink), 1);
  std::array<std::int16_t, input_count> densities;
  // Scales the darkest cell up to 512, which evens out light and heavy print: 341 beside a darkest
  // cell of 400 becomes 436.
  std::ranges::transform(ink, densities.begin(), [&](int density) { return full * density / darkest; });
  return densities;
}

}  // namespace zelk
