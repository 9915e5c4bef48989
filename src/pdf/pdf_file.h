// Renders the pages of a PDF file and tells what is on them. This is all that the rest of Zelk sees of the module: it
// is loaded when the first PDF file is opened, so nothing else links Poppler.
#pragma once

#include <cstdint>
#include <span>

#include "host/image/image.h"
#include "host/page/pdf_info.h"

namespace zelk {

struct RenderedPdfPage {
  // As a viewer shows the page, at 300 dpi or at the resolution of its scan; bilevel or grey when the page is.
  CImage picture;
  // The same in grey with its text black on white, to be read instead; empty when there is no need for it.
  CImage black_on_white;
  // Without letters unless they are all of the page's text: a scan has none, whatever an earlier OCR hid in it.
  PdfContent content;
  // Where the picture may show text that is not among those letters: images, and curves like those of letters.
  std::vector<tagRECT> possible_text;
  std::vector<tagRECT> underscores;  // which an underline may hide
  // Turned a quarter from the rest, such as the title of a chart's axis. The content is without them.
  std::vector<tagRECT> sideways_lines;
  bool is_upright = false;        // most letters are known to run from left to right
  bool has_flat_colours = false;  // areas are painted in colour, so the page suits the palette parse
  bool is_incomplete = false;     // the page has faults, and only what was sound is shown
};

class PdfFile {
 public:
  virtual ~PdfFile() = default;

  // At least 1.
  virtual int page_count() const = 0;
  // Page `index`, from 0. Throws ImageFileError when it is damaged or too large; the other pages may still be sound.
  virtual RenderedPdfPage render_page(int index) const = 0;
};

// The module's one entry: opens the file at `path`, or when that is null a copy of `bytes`. The caller owns the result.
// Throws ImageFileError for a damaged or encrypted file.
extern "C" __attribute__((visibility("default"))) PdfFile* zelk_open_pdf_file(const char* path,
                                                                              std::span<const std::uint8_t> bytes);

}  // namespace zelk
