// Colour pages for tests, at 300 dpi, with the ink and the ground of every word:
//
//   ColourPage page({1200, 600});
//   page.fill({100, 100, 1100, 400}, yellow_tint);
//   page.write({130, 130, 1070, 370}, u"Black words and red words", {black_ink, red_ink});
//   const CImage picture = page.scan();
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "host/image/image.h"
#include "tests/support/rendered_text.h"

namespace zelk::test {

inline constexpr RGB8 black_ink{0, 0, 0};
inline constexpr RGB8 red_ink{200, 20, 30};
inline constexpr RGB8 blue_ink{20, 50, 190};
inline constexpr RGB8 green_ink{0, 120, 50};
inline constexpr RGB8 white_paper{255, 255, 255};
inline constexpr RGB8 yellow_tint{255, 240, 170};
inline constexpr RGB8 blue_tint{200, 220, 250};
inline constexpr RGB8 navy_ground{20, 35, 90};

struct ColourWord {
  std::u16string text;
  tagRECT box;
  RGB8 ink;
  RGB8 ground;
};

class ColourPage {
 public:
  explicit ColourPage(ImageSize size, RGB8 paper = white_paper);

  void fill(const tagRECT& area, RGB8 colour);
  // As much of the text as fits. The words take the inks in turn.
  void write(const tagRECT& area, std::u16string_view text, const std::vector<RGB8>& inks = {black_ink},
             PageDesign design = {});
  // Ruled in black, with a word in each cell. The rows take the shades in turn.
  void table(const tagRECT& area, int rows, int columns, const std::vector<RGB8>& shades);
  void photograph(const tagRECT& area);

  // Slightly blurred, with noise of up to `grain` levels.
  CImage scan(int grain = 3) const;

  CImage image;  // 24 bits, sharp and clean
  std::vector<ColourWord> words;
};

// 1800 x 2200 pixels with all of it: coloured words in black text, a tinted box, white on dark, a photograph and a
// table with shaded rows. The design gives the type.
ColourPage mixed_colour_page(const PageDesign& design = {});

}  // namespace zelk::test
