/*
 * Supplies the sample text and turns parts of a rendered page into the image forms that the engine
 * takes. `render_line` goes through `render_page` like any other page, and both one-bit
 * conversions meet in `to_pixels`.
 */
#include "tests/support/rendered_text.h"

#include <algorithm>
#include <utility>

namespace zelk::test {

// `mixed_colour_page` searches this text for "When" and "Today" and starts at the first match, so
// both must stay, and neither may appear earlier.
const std::u16string_view sample_text =
    u"The harbour lay quiet under a thin morning fog, and the first boats were already moving out beyond the "
    u"lighthouse. Nobody on the quay expected rain before evening, although the old keeper had warned them twice.\n"
    u"In 1874 the town had just 3,250 people, six churches and one small library. Most families lived by fishing; "
    u"the others worked in the mill, which stood where the river joins the sea. Every winter brought a dozen storms, "
    u"and every spring the walls were mended with stone from the northern cliffs.\n"
    u"When the railway finally arrived, visitors came from the cities to walk along the shore. They bought maps, "
    u"hired guides and asked a great many questions. Why was the tower built so far from the water? Who had planted "
    u"the long row of oaks behind the market? Few could give them an answer.\n"
    u"Today the mill is a museum (open from May to October), and the library holds more than 40,000 books. Children "
    u"still gather on the bridge after school to watch the tide turn, exactly as their grandparents did before them.\n";

RenderedPage render_line(std::u16string_view text, PageDesign design) {
  // A size set by the caller is dropped, so that the page is fitted to the line.
  design.width = design.height = 0;
  return render_page(text, design);
}

training::Bitmap glyph_ink(const RenderedPage& page, int glyph) {
  const tagRECT box = page.glyphs.at(glyph).box;
  training::Bitmap ink(box.width(), box.height());
  // `owners` tells which glyph a pixel belongs to, so ink of a neighbour that reaches into this
  // box is left out.
  for (int y = 0; y < ink.height; ++y)
    for (int x = 0; x < ink.width; ++x) ink.at(x, y) = page.owners.at(box.left + x, box.top + y) == glyph;
  return ink;
}

PIXELS to_pixels(const training::Bitmap& ink, int dpi) {
  training::PackedBitmap packed = training::pack(ink);
  PIXELS pixels;
  pixels.assign(ink.width, ink.height, packed.bytes_per_line, 1, std::move(packed.bytes), dpi, dpi);
  return pixels;
}

PIXELS bilevel_pixels(const RenderedPage& page) { return to_pixels(page.ink, page.dpi); }

PIXELS grey_pixels(const RenderedPage& page) {
  PIXELS pixels(page.grey.width, page.grey.height, 8, page.dpi, page.dpi, /*zero_is_black=*/true);
  // Copying row by row lets the image keep its own row length, which may differ from the width.
  for (int y = 0; y < page.grey.height; ++y) std::copy_n(page.grey.row(y), page.grey.width, pixels.row(y));
  return pixels;
}

}  // namespace zelk::test
