// Frees the words of a text from thin frames that fit them closely, as papers have them round their links.
#pragma once

#include "host/language/languages.h"
#include "host/page/preparation/edited_page.h"

namespace zelk {

// `page` has dark text. `colours` is its colourfulness, or empty. Without trained data, lone letters stay in
// their frames, as these may be boxes to tick.
void wipe_frames_round_words(EditedPage page, const CImage& colours, const LanguageSet& languages);

}  // namespace zelk
