#include "host/image/palette.h"

#include <algorithm>
#include <functional>
#include <numeric>
#include <vector>

namespace zelk {
namespace {

constexpr int palette_size = std::tuple_size_v<Palette>;

RGB8 colour_in_row(const std::uint8_t* row, int x) { return {row[3 * x], row[3 * x + 1], row[3 * x + 2]}; }

// Pixels that will share a palette entry, summed.
struct ColourSum {
  double count = 0;
  std::array<double, 3> channels{};

  void add(const ColourSum& other) {
    count += other.count;
    for (int channel = 0; channel < 3; ++channel) channels[channel] += other.channels[channel];
  }
  double mean(int channel) const { return channels[channel] / count; }
  RGB8 colour() const {
    const auto level = [&](int channel) { return static_cast<std::uint8_t>(mean(channel) + 0.5); };
    return {level(0), level(1), level(2)};
  }
};

// Takes a census of colours, chooses a palette for them, and then answers for each the index of its entry.
class Quantiser {
 public:
  explicit Quantiser(int max_colours) : max_colours_(std::clamp(max_colours, 1, palette_size)) {}

  void add(RGB8 colour, double count) {
    int found = find(colour);
    if (found == no_bin) {
      int& first = first_in_cell_[cell_of(colour)];
      found = static_cast<int>(bins_.size());
      bins_.push_back({{}, colour, first});
      first = found;
    }
    bins_[found].pixels.add({count, {count * colour.red, count * colour.green, count * colour.blue}});
  }

  Palette choose_palette() {
    std::vector<int> order(bins_.size());
    std::iota(order.begin(), order.end(), 0);
    std::vector<Box> boxes = cut_into_boxes(order);

    std::ranges::stable_sort(boxes, std::greater{}, [](const Box& box) { return box.pixels.count; });
    const auto darkest = std::ranges::min_element(boxes, {}, [](const Box& box) { return box.pixels.colour().grey(); });
    if (darkest != boxes.end()) std::rotate(boxes.begin(), darkest, darkest + 1);

    Palette palette{};
    for (std::size_t index = 0; index < boxes.size(); ++index) {
      palette[index] = entries_.emplace_back(boxes[index].pixels.colour());
      for (const int bin : boxes[index].bins) bins_[bin].index = static_cast<std::uint8_t>(index);
    }
    if (!is_exact()) index_of_cell_.assign(first_in_cell_.size(), no_index);
    return palette;
  }

  // Whether all colours so far fit into the palette.
  bool is_exact() const { return std::ssize(bins_) <= max_colours_; }

  // Of a colour that was added.
  std::uint8_t index_of(RGB8 colour) const { return bins_[find(colour)].index; }

  // Pixels [from, to) of a 24-bit row. Unless the palette is exact, the census may have missed their colours.
  void index_row(const std::uint8_t* row, int from, int to, std::uint8_t* indexes) {
    if (is_exact()) {
      for (int x = from; x < to; ++x) indexes[x] = index_of(colour_in_row(row, x));
      return;
    }
    std::int16_t* const index_of_cell = index_of_cell_.data();
    for (int x = from; x < to; ++x) {
      std::int16_t& index = index_of_cell[cell_of(colour_in_row(row, x))];
      if (index == no_index) index = nearest_entry(colour_in_row(row, x));
      indexes[x] = static_cast<std::uint8_t>(index);
    }
  }

 private:
  static constexpr int no_bin = -1;
  static constexpr std::int16_t no_index = -1;
  static constexpr int cell_bits = 6;  // of each channel

  // Each colour has a bin of its own until there are too many to keep; from then on one bin serves a whole cell.
  struct Bin {
    ColourSum pixels;
    RGB8 colour;
    int next_in_cell = no_bin;
    std::uint8_t index = 0;
  };

  struct Box {
    std::span<int> bins;
    ColourSum pixels;
    int widest_channel = 0;
    double error = 0;  // squared, along that channel
  };

  static int cell_of(RGB8 colour) {
    constexpr int dropped = 8 - cell_bits;
    return (colour.red >> dropped << cell_bits | colour.green >> dropped) << cell_bits | colour.blue >> dropped;
  }

  int find(RGB8 colour) const {
    int bin = first_in_cell_[cell_of(colour)];
    if (!is_exact()) return bin;
    while (bin != no_bin && bins_[bin].colour != colour) bin = bins_[bin].next_in_cell;
    return bin;
  }

  std::int16_t nearest_entry(RGB8 colour) const {
    if (const int bin = find(colour); bin != no_bin) return bins_[bin].index;
    const auto distance = [&](RGB8 entry) {
      const int red = entry.red - colour.red, green = entry.green - colour.green, blue = entry.blue - colour.blue;
      return red * red + green * green + blue * blue;
    };
    return static_cast<std::int16_t>(std::ranges::min_element(entries_, {}, distance) - entries_.begin());
  }

  Box box_of(std::span<int> bins) const {
    Box box;
    box.bins = bins;
    for (const int bin : bins) box.pixels.add(bins_[bin].pixels);
    if (bins.size() == 1) return box;
    for (int channel = 0; channel < 3; ++channel) {
      const double middle = box.pixels.mean(channel);
      double error = 0;
      for (const int bin : bins) {
        const double deviation = bins_[bin].pixels.mean(channel) - middle;
        error += bins_[bin].pixels.count * deviation * deviation;
      }
      if (error <= box.error) continue;
      box.error = error;
      box.widest_channel = channel;
    }
    return box;
  }

  // The box with the largest error is cut at its mean. Cutting the fullest box at its median would spend the palette on
  // the grain of the paper, and leave none for a single red word.
  std::vector<Box> cut_into_boxes(std::span<int> bins) const {
    if (bins.empty()) return {};
    std::vector<Box> boxes{box_of(bins)};
    while (std::ssize(boxes) < max_colours_) {
      Box& worst = *std::ranges::max_element(boxes, {}, &Box::error);
      if (worst.error == 0) break;
      const int channel = worst.widest_channel;
      const double middle = worst.pixels.mean(channel);
      const auto is_low = [&](int bin) { return bins_[bin].pixels.mean(channel) < middle; };
      const std::span<int> high = std::ranges::stable_partition(worst.bins, is_low);
      const std::span<int> low = worst.bins.first(worst.bins.size() - high.size());
      if (low.empty() || high.empty()) {
        worst.error = 0;
        continue;
      }
      worst = box_of(low);
      boxes.push_back(box_of(high));
    }
    return boxes;
  }

  const int max_colours_;
  std::vector<Bin> bins_;
  std::vector<int> first_in_cell_ = std::vector<int>(1 << 3 * cell_bits, no_bin);
  std::vector<RGB8> entries_;
  std::vector<std::int16_t> index_of_cell_;  // filled as the cells are met
};

// Once the colours are too many to keep, a sample of the rows tells enough about a large image.
void take_census(const CImage& image, const tagRECT& area, Quantiser& quantiser) {
  constexpr int large_image_pixels = 1'000'000;
  const int sampled_row_step = image.bounds().area() > large_image_pixels ? 5 : 1;
  for (int y = area.top, step = 1; y < area.bottom; y += step) {
    if (!quantiser.is_exact()) step = sampled_row_step;
    const std::uint8_t* row = image.row(y);
    for (int from = area.left, to = from; from < area.right; from = to) {
      const RGB8 colour = colour_in_row(row, from);
      while (++to < area.right && colour_in_row(row, to) == colour) continue;
      quantiser.add(colour, step * (to - from));
    }
  }
}

RGB8 colour_of(const objcolor& object) {
  const auto level = [](int value) { return static_cast<std::uint8_t>(std::clamp(value, 0, 255)); };
  return {level(object.red), level(object.green), level(object.blue)};
}

}  // namespace

CImage ImgConvertRegionPalette(const CImage& source, std::span<const tagRECT> areas) {
  if (source.bits_per_pixel() != 24 || source.empty()) return {};
  Quantiser quantiser(palette_size);
  for (const tagRECT& area : areas) take_census(source, source.clipped(&area), quantiser);

  CImage indexes(source.size(), source.resolution(), 8);
  indexes.SetPalette(quantiser.choose_palette());
  indexes.SetParentPage(source.GetParentPage());
  for (const tagRECT& given : areas) {
    const tagRECT area = source.clipped(&given);
    for (int y = area.top; y < area.bottom; ++y) {
      quantiser.index_row(source.row(y), area.left, area.right, indexes.row(y));
    }
  }
  return indexes;
}

CImage ImgTransformPalette(const CImage& source) {
  const tagRECT whole = source.bounds();
  if (source.bits_per_pixel() == 24) return ImgConvertRegionPalette(source, {&whole, 1});
  CImage colours;
  return colours.ConvertImageArea(source, 24) ? ImgConvertRegionPalette(colours, {&whole, 1}) : CImage{};
}

Palette ConvertPaletteFromColorObject(std::span<objcolor> objects, int max_colours) {
  Quantiser quantiser(max_colours);
  for (const objcolor& object : objects) quantiser.add(colour_of(object), std::max(object.count, 1u));
  const Palette palette = quantiser.choose_palette();
  for (objcolor& object : objects) object.index = quantiser.index_of(colour_of(object));
  return palette;
}

}  // namespace zelk
