// Reads the text regions that zone location left with a page.
#pragma once

#include "engine/face/page_engine.h"

namespace zelk {

// Appends to `letters` only when the whole page was read.
RECERR recognize_page(CPage& page, ProgressCallback callback, void* context, CLetterCont* zpx_letters,
                      CLetterCont* letters);

// Takes the text regions from blocked lines to chosen words. False when it was cancelled.
bool tarvo_core_driver(TarvoFaceClass& face, CLetterCont* zpx_letters);

}  // namespace zelk
