// Where the pages of an Image come from.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "host/page/page.h"
#include "host/page/preparation/prepared_page.h"
#include "reader/sideways_lines.h"
#include "zelk/reader.h"

namespace zelk::reader {

// A page that is ready for the engine.
struct LoadedPage {
  std::unique_ptr<CPage> page;
  int input_dpi = 0;
  bool receipt = false;
  std::string damage{};  // as in Page
  // Of a PDF page, in the pixels of `page`.
  std::vector<tagRECT> underscores{};
  std::vector<SidewaysLine> sideways_lines{};
};

class PageSource {
 public:
  virtual ~PageSource() = default;

  virtual int page_count() const = 0;
  // `index` is that of a page. Throws Error when the page cannot be had.
  virtual LoadedPage load(int index, const PreparationOptions& preparation) const = 0;
};

LoadedPage load_picture(CImage picture, const PreparationOptions& preparation);

}  // namespace zelk::reader
