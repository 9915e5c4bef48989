// The title of an upright axis stands so close to the numbers beside it that layout takes the two for one column, and
// each of its letters for a line: "Thousands" came out as "c", "ro", "o". The file knows better, so these lines are
// kept out of sight until the rest of the page has been read.
#include "reader/sideways_lines.h"

#include "host/image/image_ops.h"

namespace zelk::reader {

std::optional<SidewaysLine> wipe_off(CPage& page, const tagRECT& area) {
  CImage& image = *page.GetImage(IMAGEINDEX::bilevel);
  SidewaysLine line{area & image.bounds(), {}};
  if (line.area.is_empty() || ImageHistogram(image, &line.area)[1] == 0) return std::nullopt;
  line.ink.GetImageArea(image, &line.area);
  image.ClearRect(&line.area);
  return line;
}

void draw_again(CPage& page, std::span<const SidewaysLine> lines) {
  CImage& image = *page.GetImage(IMAGEINDEX::bilevel);
  for (const auto& [area, ink] : lines) image.paste(area.left, area.top, ink, ink.bounds());
}

}  // namespace zelk::reader
