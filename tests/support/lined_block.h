// A TextBlock whose lines have been made and given their sublines, as the word steps find it.
#pragma once

#include "engine/layout/textlines/junk_marking.h"
#include "engine/layout/textlines/making/line_making.h"
#include "engine/layout/words/sublines/subline_pipeline.h"
#include "tests/support/text_block.h"

namespace zelk::test {

struct LinedBlock : TextBlock {
  explicit LinedBlock(RenderedPage rendered) : TextBlock(std::move(rendered)) {
    set_non_junk(regions, false);
    make_textlines(regions, truth.dpi, {});
    BK_WORD_LIST page_heights;
    make_sublines(tree.pixels(), nullptr, regions, page_heights, false, {});
  }
};

}  // namespace zelk::test
