// Printed text for tests, with the truth about it. A design needs to name only what differs from clean 11-point type:
//
//   const RenderedPage line = render_line(u"Some words", {.font = serif_italic, .tracking = -0.05f});
//   const RenderedPage page = render_page(sample_text, {.width = 1800, .columns = 2, .title = u"A Title"});
#pragma once

#include <string_view>

#include "host/image/pixels.h"
#include "training/pages/rendered_page.h"

namespace zelk::test {

using training::PageDesign;
using training::Picture;
using training::render_page;
using training::RenderedPage;

// The usual faces. training/corpus/font_files.cpp lists all that tests may use.
inline constexpr char serif[] = "NimbusRoman-Regular";
inline constexpr char serif_italic[] = "NimbusRoman-Italic";
inline constexpr char serif_bold[] = "NimbusRoman-Bold";
inline constexpr char book_face[] = "C059-Roman";
inline constexpr char sans[] = "LiberationSans-Regular";
inline constexpr char sans_bold[] = "LiberationSans-Bold";
inline constexpr char typewriter[] = "NimbusMonoPS-Regular";

// A fair scan of ordinary print, and a poor one of worn type in which many letters break.
inline constexpr training::Degradation ordinary_scan{.ink_spread = 0.15f, .blur = 0.7f, .grain = 0.06f};
inline constexpr training::Degradation worn_print{.blur = 0.8f, .grain = 0.08f, .patchiness = 0.15f, .hairline = 2.2f};

// Four paragraphs of plain English, about 200 words.
extern const std::u16string_view sample_text;

// One line on a page that just fits it.
RenderedPage render_line(std::u16string_view text, PageDesign design = {});

// The ink of one glyph alone, cropped to its box.
training::Bitmap glyph_ink(const RenderedPage& page, int glyph);

// One bit a pixel with 1 for ink, and eight with 0 for black. `get_cimage` and `write_file` lead on from there.
PIXELS to_pixels(const training::Bitmap& ink, int dpi = 300);
PIXELS bilevel_pixels(const RenderedPage& page);
PIXELS grey_pixels(const RenderedPage& page);

}  // namespace zelk::test
