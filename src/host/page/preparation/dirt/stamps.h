// Frees text from a stamp that lies over it.
#pragma once

#include "host/image/components.h"
#include "host/language/languages.h"
#include "host/page/preparation/edited_page.h"

namespace zelk {

// How far from grey each pixel of a colour image is, from 0 to 255. Empty if hardly any is.
CImage colourfulness(const CImage& colour);

// `ink` is that of the same grey page, which has dark ink. Wipes off each stamp that is paler than the text that it
// joins. `colours` is the page's colourfulness at any size, or empty. `enlargement` says how much larger the page is
// than its input, as the rules and frames of small print have been enlarged with it. Answers whether there was a stamp.
// Without trained data, only coloured ones are found.
bool wipe_stamps(EditedPage grey, const Components& ink, const CImage& colours, int text_height, double enlargement,
                 const LanguageSet& languages);

}  // namespace zelk
