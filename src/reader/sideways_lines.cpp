// The title of an upright axis stands so close to the numbers beside it that layout takes the two for one column, and
// each of its letters for a line: "Thousands" would be read as "c", "ro", "o". The file knows better, so these lines
// are kept out of sight until the rest of the page has been read.
#include "reader/sideways_lines.h"

#include <ranges>

#include "host/image/components.h"

namespace zelk::reader {

// Only whole letters go. A rule of a table beside them stays, and so do the numbers of an axis that reach into the
// area.
std::optional<SidewaysLine> wipe_off(CPage& page, const tagRECT& area) {
  CImage& image = *page.GetImage(IMAGEINDEX::bilevel);
  const int margin = area.width() / 4;  // for accents and tails
  const tagRECT around = area.grown(margin, margin) & image.bounds();
  if (around.is_empty()) return std::nullopt;
  const tagRECT inside = around.grown(-1, -1);
  const Components marks(image, true, &around);
  const auto is_letter = [&](const Component& mark) {
    return inside.contains(mark.box) && area.contains_pixel(mark.box.centre_x(), mark.box.centre_y());
  };
  SidewaysLine line;
  for (const Component& mark : marks) {
    if (is_letter(mark)) line.area |= mark.box;
  }
  if (line.area.is_empty()) return std::nullopt;
  line.ink.GetImageArea(image, &line.area);
  marks.paint(image, false, is_letter);
  return line;
}

void draw_again(CPage& page, std::span<const SidewaysLine> lines) {
  CImage& image = *page.GetImage(IMAGEINDEX::bilevel);
  // Backwards, as each shows what the earlier ones had left.
  for (const auto& [area, ink] : lines | std::views::reverse) image.paste(area.left, area.top, ink, ink.bounds());
}

}  // namespace zelk::reader
