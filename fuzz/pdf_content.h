// Makes up what a PDF file might say about a page, after a fuzzer's input.
#pragma once

#include "fuzz/input.h"
#include "host/page/pdf_info.h"

namespace zelk::fuzz {

// Mostly sound, so that its tags are followed; its blocks of letters overlap as they happen to.
PdfContent draw_pdf_content(ImageSize size, Input& input);

}  // namespace zelk::fuzz
