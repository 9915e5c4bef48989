/*
 * Paints a colour page step by step and keeps the text, box, ink and ground of each word written.
 * All drawing goes straight into `image`, so a ground must be filled before its words: `write`
 * reads the ground back from the pixels and blends the print over them. `table` is built on `fill`
 * and `write`, while `scan` works on a copy and leaves the sharp page as it is.
 */
#include "tests/support/colour_page.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <random>

namespace zelk::test {

ColourPage::ColourPage(ImageSize size, RGB8 paper) : image(size, Resolution{}, 24) { fill(image.bounds(), paper); }

void ColourPage::fill(const tagRECT& area, RGB8 colour) { image.FillRect(&area, static_cast<int>(colour.packed())); }

void ColourPage::write(const tagRECT& area, std::u16string_view text, const std::vector<RGB8>& inks,
                       PageDesign design) {
  design.width = area.width();
  design.height = area.height();
  design.margin = 4;
  const RenderedPage printed = render_page(text, design);
  for (std::size_t number = 0; number < printed.words.size(); ++number) {
    const tagRECT box = printed.words[number].box.moved(area.left, area.top);
    // `inks` must not be empty, since the word's number is taken modulo its size.
    const RGB8 ink = inks[number % inks.size()];
    // The ground is sampled before this word is blended in; afterwards the corner could hold ink.
    words.push_back({printed.words[number].text, box, ink, RGB8::from_packed(image.GetPixel(box.left, box.top))});

    const std::array ink_levels{ink.red, ink.green, ink.blue};
    // One pixel more on each side takes in grey edges just outside the box.
    for (int y = box.top - 1; y <= box.bottom; ++y) {
      for (int x = box.left - 1; x <= box.right; ++x) {
        if (!printed.grey.contains(x - area.left, y - area.top) || !image.contains(x, y)) continue;
        const int bare = printed.grey.at(x - area.left, y - area.top);
        for (int channel = 0; channel < 3; ++channel) {
          std::uint8_t& level = image.row(y)[3 * x + channel];
          // A grey of 255 keeps the ground and 0 gives pure ink: ground 255, ink 200 and grey 51
          // make (255 * 51 + 200 * 204) / 255 = 211.
          level = static_cast<std::uint8_t>((level * bare + ink_levels[channel] * (255 - bare)) / 255);
        }
      }
    }
  }
}

void ColourPage::table(const tagRECT& area, int rows, int columns, const std::vector<RGB8>& shades) {
  constexpr std::array<std::u16string_view, 7> entries{u"Harbour", u"1,250", u"Library", u"Spring",
                                                       u"48.75",   u"Mill",  u"Bridge"};
  constexpr int rule = 3;
  // The pitch of a column includes one rule, and one more rule closes the table. For 1560 pixels
  // and 3 columns it is 519, and 3 * 519 + 3 fills the width again.
  const int width = (area.width() - rule) / columns;
  const int height = (area.height() - rule) / rows;
  fill({area.left, area.top, area.left + columns * width + rule, area.top + rows * height + rule}, black_ink);
  for (int row = 0; row < rows; ++row) {
    for (int column = 0; column < columns; ++column) {
      const tagRECT cell =
          tagRECT{rule, rule, width, height}.moved(area.left + column * width, area.top + row * height);
      fill(cell, shades[row % shades.size()]);
      write({cell.left + 20, cell.top + 15, cell.right, cell.bottom},
            entries[(row * columns + column) % entries.size()]);
    }
  }
}

void ColourPage::photograph(const tagRECT& area) {
  for (int y = area.top; y < area.bottom; ++y) {
    for (int x = area.left; x < area.right; ++x) {
      const double detail = 25 * std::sin(x / 9.0 + 3 * std::sin(y / 23.0)) * std::sin(y / 13.0 + x / 61.0);
      const auto level = [&](double across, double down) {
        // The terms stay between 10 and 230, so the cast cannot wrap.
        return static_cast<std::uint8_t>(120 + 45 * std::sin(x / across + std::sin(y / 70.0)) +
                                         40 * std::cos(y / down) + detail);
      };
      image.SetPixel(x, y, static_cast<int>(RGB8{level(83, 57), level(101, 66), level(47, 120)}.packed()));
    }
  }
}

CImage ColourPage::scan(int grain) const {
  CImage result = image;
  // The default seed makes the noise the same on every call.
  std::minstd_rand random;
  for (int y = 1; y + 1 < image.height(); ++y) {
    const std::uint8_t *above = image.row(y - 1), *row = image.row(y), *below = image.row(y + 1);
    std::uint8_t* scanned = result.row(y);
    const auto column = [&](int at) { return above[at] + 2 * row[at] + below[at]; };
    for (int at = 3; at < 3 * (image.width() - 1); ++at) {
      // The weights 1, 2, 1 in both directions add up to 16, and the 8 rounds. Steps of 3 stay
      // within one channel, and reading from `image` keeps blurred values out of later sums.
      const int blurred = (column(at - 3) + 2 * column(at) + column(at + 3) + 8) / 16;
      const int noise = static_cast<int>(random() % (2 * grain + 1)) - grain;
      scanned[at] = static_cast<std::uint8_t>(std::clamp(blurred + noise, 0, 255));
    }
  }
  return result;
}

ColourPage mixed_colour_page(const PageDesign& design) {
  // An opening that is not in the sample makes `substr` throw.
  const auto from = [](std::u16string_view opening) { return sample_text.substr(sample_text.find(opening)); };
  ColourPage page({1800, 2200});
  page.write({120, 120, 1680, 480}, sample_text,
             {black_ink, black_ink, red_ink, black_ink, black_ink, blue_ink, black_ink, black_ink, green_ink}, design);
  page.fill({120, 540, 1680, 880}, yellow_tint);
  page.write({170, 590, 1630, 840}, from(u"When"), {black_ink, black_ink, black_ink, black_ink, red_ink}, design);
  page.fill({120, 960, 960, 1500}, navy_ground);
  page.write({170, 1010, 910, 1460}, from(u"Today"), {white_paper}, design);
  page.photograph({1060, 960, 1680, 1500});
  page.table({120, 1600, 1680, 2080}, 5, 3, {blue_tint, white_paper});
  return page;
}

}  // namespace zelk::test
