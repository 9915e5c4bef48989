/*
 * Turns rows of samples into a grey or coloured picture without opacity. `put` drops colour where
 * it is not wanted, keeps the picture as it looks on black, and starts a separate plane of opacity
 * at the first row with a pixel that is not opaque. `finish` weighs the edges seen on black and on
 * white, and lightens the picture by that plane unless black shows far more. Rows are whitened
 * just ahead of being filled, so `finish` must run to whiten those that never came.
 */
#include "host/page/preparation/formats/picture_builder.h"

#include <algorithm>
#include <cstdlib>
#include <string>

#include "host/base/vectorised.h"
#include "host/page/preparation/image_file.h"

namespace zelk {
namespace {

constexpr std::int64_t max_pixels = 200'000'000;
constexpr int opaque = 255;

// The number of samples is a template argument, so that the compiler knows the stride of the loop
// and can vectorise it.
template <int samples>
void greys_of(const std::uint8_t* in, std::uint8_t* __restrict out, int count) {
  for (int x = 0; x < count; ++x, in += samples) out[x] = RGB8{in[0], in[1], in[2]}.grey();
}

ZELK_VECTORISED void put_as_greys(const std::uint8_t* in, int samples, std::uint8_t* out, int count) {
  samples == 3 ? greys_of<3>(in, out, count) : greys_of<4>(in, out, count);
}

template <int kept>
void leave_out_opacity(const std::uint8_t* in, std::uint8_t* __restrict out, int count) {
  for (int x = 0; x < count; ++x) {
    for (int channel = 0; channel < kept; ++channel) out[kept * x + channel] = in[(kept + 1) * x + channel];
  }
}

ZELK_VECTORISED void put_without_opacity(const std::uint8_t* in, int channels, std::uint8_t* out, int count) {
  channels == 3 ? leave_out_opacity<3>(in, out, count) : leave_out_opacity<1>(in, out, count);
}

template <int samples>
bool all_last_are_opaque(const std::uint8_t* pixels, int count) {
  std::uint8_t all = opaque;
  // The opacities are combined by AND, so the result stays 255 only if each of them is 255. A row
  // without pixels counts as opaque.
  for (int x = 1; x <= count; ++x) all &= pixels[samples * x - 1];
  return all == opaque;
}

ZELK_VECTORISED bool are_opaque(const std::uint8_t* pixels, int samples, int count) {
  return samples == 4 ? all_last_are_opaque<4>(pixels, count) : all_last_are_opaque<2>(pixels, count);
}

// Adds the white that shines through. A level of 200 at opacity 51 is 40 on black, and 40 + 255 -
// 51 = 244 on white.
int on_white(int level_on_black, int opacity) { return std::min(level_on_black + opaque - opacity, 255); }

// White lettering on nothing has edges only when it lies on black. A white label with dark text has them on both.
bool shows_better_on_black(const CImage& picture, const CImage& opacity) {
  const int channels = picture.bits_per_pixel() / 8;
  std::int64_t edges_on_black = 0;
  std::int64_t edges_on_white = 0;
  for (int y = 0; y < picture.height(); ++y) {
    const std::uint8_t* level = picture.row(y) + channels / 2;  // green stands for a colour's lightness
    const std::uint8_t* alpha = opacity.row(y);
    for (int x = 1; x < picture.width(); ++x, level += channels) {
      edges_on_black += std::abs(level[channels] - level[0]);
      edges_on_white += std::abs(on_white(level[channels], alpha[x]) - on_white(level[0], alpha[x - 1]));
    }
  }
  // White letters on clear ground differ from it by 255 on black and by 0 on white. Without any
  // edges, white wins.
  return edges_on_black > 2 * edges_on_white;
}

}  // namespace

ImageSize checked_size(std::int64_t width, std::int64_t height) {
  if (width <= 0 || height <= 0) throw ImageFileError(damaged_image);
  if (std::max(width, height) > max_image_side || width * height > max_pixels) {
    throw ImageFileError("image too large (" + std::to_string(width) + " x " + std::to_string(height) + " pixels)");
  }
  return {static_cast<int>(width), static_cast<int>(height)};
}

PictureBuilder::PictureBuilder(ImageSize size, SampleLayout layout, bool keep_colour)
    : layout_(layout), picture_(CImage::unset(size, {0, 0}, keep_colour ? 8 * layout.colours : 8)) {}

void PictureBuilder::whiten_rows_above(int end) {
  if (end <= first_blank_row_) return;
  // Rows before `first_blank_row_` are never whitened again, so a later pass can add pixels to a
  // row without losing the earlier ones.
  std::fill(picture_.row(first_blank_row_), picture_.row(end), 255);
  first_blank_row_ = end;
}

void PictureBuilder::put(int y, const std::uint8_t* samples, int count, int left, int step) {
  whiten_rows_above(y + 1);
  const int channels = picture_.bits_per_pixel() / 8;
  const int stride = layout_.samples();
  const bool all_opaque = layout_.alpha == SampleLayout::Alpha::none || are_opaque(samples, stride, count);
  std::uint8_t* out = picture_.row(y) + channels * left;
  // Pixels side by side can be handled a whole row at a time. With a larger step, those in between
  // must stay as they are.
  if (all_opaque && step == 1) {
    if (stride == channels) return void(std::copy_n(samples, channels * count, out));
    if (layout_.colours > channels) return put_as_greys(samples, stride, out, count);
    return put_without_opacity(samples, channels, out, count);
  }

  if (!all_opaque && opacity_.empty()) {
    opacity_.Create(picture_.size(), {}, 8);
    // Rows put before this one were opaque throughout, and an opacity of 255 leaves their levels
    // unchanged in `on_white`.
    opacity_.FillRect(nullptr, opaque);
  }
  for (int i = 0; i < count; ++i, samples += stride, out += channels * step) {
    if (layout_.colours > channels) {
      *out = RGB8{samples[0], samples[1], samples[2]}.grey();
    } else {
      for (int channel = 0; channel < channels; ++channel) out[channel] = samples[channel];
    }
    if (all_opaque) continue;
    const int alpha = opacity_.row(y)[left + i * step] = samples[stride - 1];
    // Premultiplied samples already look as they do on black.
    if (layout_.alpha == SampleLayout::Alpha::premultiplied) continue;
    for (int channel = 0; channel < channels; ++channel) out[channel] = out[channel] * alpha / opaque;
  }
}

CImage PictureBuilder::finish() && {
  whiten_rows_above(picture_.height());
  if (opacity_.empty() || shows_better_on_black(picture_, opacity_)) return std::move(picture_);
  const int channels = picture_.bits_per_pixel() / 8;
  for (int y = 0; y < picture_.height(); ++y) {
    std::uint8_t* level = picture_.row(y);
    for (const std::uint8_t alpha : std::span(opacity_.row(y), opacity_.width())) {
      for (int channel = 0; channel < channels; ++channel, ++level) *level = on_white(*level, alpha);
    }
  }
  return std::move(picture_);
}

}  // namespace zelk
