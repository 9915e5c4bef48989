// Rings drawn round the numbers of steps, or of places on a map.
#pragma once

#include "host/language/languages.h"
#include "host/page/preparation/edited_page.h"

namespace zelk {

// Wipes such rings off the page, but no "©" or "®". Else a "3" and its ring are read as one letter, such as "®" or "0".
// `page` is bilevel, straight and of the usual scale. Without trained data, nothing changes.
void wipe_rings_round_letters(EditedPage page, const LanguageSet& languages);

}  // namespace zelk
