// What a PDF file says about a page beside its picture: the letters of its text layer, its structure tags, and where
// its images and drawings lie.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "host/page/page.h"
#include "host/services/errors.h"

namespace zelk {

// One structure tag. A paragraph may have several, and a table has one for each cell. A key of 0 means none.
struct PDFTAG {
  enum class Kind : std::int16_t {
    paragraph = 0,
    table = 1,
    container_table = 2,  // only lays out other things, so its inside is parsed like a page
    figure = 5,
  };

  std::uint64_t identity = 0;  // not 0; shared by all tags of one paragraph, table or figure
  std::uint64_t section = 0;
  std::uint64_t group = 0;  // shared by what stands in one box, such as a sidebar
  std::uint64_t cell = 0;
  Kind kind = Kind::paragraph;
  std::optional<tagRECT> box = std::nullopt;
  bool underlines = false;  // its letters are underlined, as those of a link
};

// An image placed on the page; it may be turned or sheared.
struct PDBITMAP {
  std::array<tagPOINT, 4> corners;  // in order round its edge

  static PDBITMAP upright(const tagRECT& rect);
  tagRECT bounds() const;
};

enum class PdfAttribute { tags_usable = 4 };
using PDFATTRIBS = Flags<PdfAttribute, std::uint32_t>;

// What a PDF reader hands over, all in the pixels of the picture that it rendered.
struct PdfContent {
  // In reading order, the cells of a table one after another; empty for a scan. Boxes hug the ink, and a space has no
  // size. `zone` is the number of the letter's tag, from 1; one letter without a tag leaves the whole page untagged.
  std::vector<LETTER> letters;
  std::vector<PDFTAG> tags;
  PDFATTRIBS attributes;
  std::vector<PDBITMAP> bitmaps;
  // With graphics, the page is first parsed from its bilevel image, and the result judged by these two.
  std::vector<tagRECT> graphics;
  std::vector<tagRECT> text_areas;
};

// A newspaper page has 30,000 letters. Several steps compare every tag or area with every other.
inline constexpr std::size_t max_pdf_letters = 500'000;
inline constexpr std::size_t max_pdf_tags = 10'000;
inline constexpr std::size_t max_pdf_areas = 20'000;

// Gives the content to the page that was made of that picture; the page must have its bilevel image. What lies off the
// page is dropped or cut. Content that contradicts itself, or is beyond these limits, is refused with
// bad_parameter and leaves the page as it was.
RECERR attach_pdf_content(CPage& page, PdfContent content);

// Between recognition and post-processing: a letter that was read where the text layer has an underlined one is
// underlined. From the picture alone, the underline of a link in a table is hard to tell from the cell's border.
void take_underlines_from_text_layer(CPage& page);

// The part of the content that a page keeps behind CPage::GetPdfInfo. The readers below answer nothing for null.
struct PdfInfo;

PDFATTRIBS ImfGetAttribsFromPdfInfo(const PdfInfo* info);
// Boxes are in the pixels of the page's images, like the letters of CPage::GetPdfLetters.
std::span<const PDFTAG> ImfGetTagsFromPdfInfo(const PdfInfo* info);
// In the pixels of the rendered picture.
std::span<const PDBITMAP> ImfGetBitmapsFromPdfInfo(const PdfInfo* info);
// The same bitmaps in the pixels of the page's images. Corners may lie off the page, but fit an I2COORD, and so do the
// vectors between them.
std::vector<PDBITMAP> TransOr2Ocr_PDFINFO_BITMAPS(const CPage& page, std::span<const PDBITMAP> bitmaps);

}  // namespace zelk
