// Reading a page from within the host, as when one engine wants a second opinion on a page of its own making.
#pragma once

#include "host/services/errors.h"

namespace zelk {

class CPage;

// Finds the zones of a page by its descriptor and user zones, and leaves their text in the page's letters.
using PageRecogniser = RECERR (*)(CPage& page);

// The host knows no engine; the engine signs in here when it is loaded. Answers the recogniser that this one replaces.
PageRecogniser set_page_recogniser(PageRecogniser recogniser);

// Replaces the page's letters. Answers `RECERR::no_ocr_zones` when there is no text, and `RECERR::not_supported`
// without an engine.
RECERR kRecRecognizeU8(CPage& page);

}  // namespace zelk
