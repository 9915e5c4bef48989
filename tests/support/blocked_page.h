// A page taken through zone location, and on request as far as its first words.
#pragma once

#include <memory>
#include <vector>

#include "engine/face/page_engine.h"
#include "engine/model/clump/clump.h"
#include "tests/support/rendered_text.h"

namespace zelk::test {

// In the pixels of the rendering: it is neither straightened nor scaled.
std::unique_ptr<CPage> host_page(const RenderedPage& rendered);

class BlockedPage {
 public:
  using Clumps = std::vector<const CLUMP*>;

  explicit BlockedPage(std::unique_ptr<CPage> host_page, ParseFlags flags = {});
  ~BlockedPage();

  // In the order of the zones.
  std::vector<Clumps> lines() const;
  // Takes the clumps out of the lines, so call it last.
  std::vector<Clumps> break_into_words();

  const std::unique_ptr<CPage> page;
  RECERR result;
};

}  // namespace zelk::test
