#include "host/page/white_balance.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <memory>
#include <optional>

#include "host/base/histogram.h"
#include "host/page/page.h"

namespace zelk {
namespace {

constexpr int channel_count = 3;

class WhiteBalance {
 public:
  explicit WhiteBalance(const std::array<int, channel_count>& paper) {
    for (int channel = 0; channel < channel_count; ++channel) {
      for (int level = 0; level < 256; ++level) {
        levels_[channel][level] = static_cast<std::uint8_t>(std::min(level * 255 / paper[channel], 255));
      }
    }
  }

  std::uint8_t operator()(int channel, std::uint8_t level) const { return levels_[channel][level]; }
  void correct(Colour& colour) const {
    if (!is_colour(colour)) return;
    colour = rgb_colour(levels_[0][colour & 0xFF], levels_[1][colour >> 8 & 0xFF], levels_[2][colour >> 16]);
  }
  void correct(CELL_INFO& cell) const {
    correct(cell.fill);
    for (Border* border : {&cell.left, &cell.top, &cell.right, &cell.bottom}) correct(border->colour);
  }

 private:
  std::array<std::array<std::uint8_t, 256>, channel_count> levels_{};
};

// Nothing when there is no tint to take away.
std::optional<std::array<int, channel_count>> tint_of_paper(const CImage& picture, const CImage& ink) {
  constexpr int step = 7;  // between the pixels that are looked at
  constexpr int darkest_paper = 128;
  constexpr int white = 250;
  std::array<HISTOGRAM, channel_count> levels{HISTOGRAM(0, 255), HISTOGRAM(0, 255), HISTOGRAM(0, 255)};
  for (int y = 0; y < std::min(picture.height(), ink.height()); y += step) {
    for (int x = 0; x < std::min(picture.width(), ink.width()); x += step) {
      if (bit_at(ink.row(y), x)) continue;
      for (int channel = 0; channel < channel_count; ++channel) {
        levels[channel].add(picture.row(y)[x * channel_count + channel]);
      }
    }
  }
  std::array<int, channel_count> paper{};
  std::ranges::transform(levels, paper.begin(), [](const HISTOGRAM& histogram) { return int(histogram.median()); });
  const auto [darkest, lightest] = std::ranges::minmax(paper);
  if (darkest < darkest_paper || darkest >= white) return std::nullopt;
  return paper;
}

}  // namespace

void ImgPageAWBPostProcess(CPage& page) {
  const CImage* picture = page.GetImage(IMAGEINDEX::preprocessed);
  const CImage* ink = page.GetImage(IMAGEINDEX::bilevel);
  if (!picture || !ink || picture->bits_per_pixel() != 24 || ink->bits_per_pixel() != 1) return;
  const std::optional<std::array<int, channel_count>> paper = tint_of_paper(*picture, *ink);
  if (!paper) return;

  const WhiteBalance balance(*paper);
  auto corrected = std::make_shared<CImage>(*picture);
  for (int y = 0; y < corrected->height(); ++y) {
    std::uint8_t* pixel = corrected->row(y);
    for (int x = 0; x < corrected->width(); ++x) {
      for (int channel = 0; channel < channel_count; ++channel, ++pixel) *pixel = balance(channel, *pixel);
    }
  }
  page.Attach(IMAGEINDEX::preprocessed, std::move(corrected));

  Colour page_colour = page.GetPageColor();
  balance.correct(page_colour);
  page.SetPageColor(page_colour);
  for (CELL_INFO& frame : page.frames()) balance.correct(frame);
  for (RLINE& line : page.lines()) balance.correct(line.colour);
  for (CZone& zone : page.ocr_zones()) {
    balance.correct(zone.colour);
    if (!zone.table) continue;
    for (int cell = 0; cell < zone.table->GetCellNumber(); ++cell) {
      Colour fill = zone.table->GetCellColor(cell);
      balance.correct(fill);
      zone.table->SetCellColor(cell, fill);
    }
  }
  page.GetLetters().ChangeColours([&](Colour& colour) { balance.correct(colour); });
}

}  // namespace zelk
