// The judge over all cleaning steps. Each of them decides by measures of its own that something is no text, and each
// can be wrong: a tinted band passes for a stamp, and a row of prices for a bar code.
//
// Steps in which it would find nothing to save run without it: those that turn the page over, melt a fine pattern, or
// mend single marks. Flattening changes every pixel, and asks for the places of faint words beforehand. descreen.h says
// why it is not judged either.
#pragma once

#include "host/language/languages.h"
#include "host/page/preparation/edited_page.h"

namespace zelk {

// How far the page has come, and so how its letters show.
enum class TextGround {
  as_given,  // they may also be light on dark
  tinted,    // darker than what is around them
  white,     // flattened, or bilevel
};

// Most steps wipe or redraw single things. Others treat the whole page alike, and are right or wrong as a whole.
enum class Scope { things, page };

struct CleaningStep {
  int text_height = 0;
  TextGround ground = TextGround::white;
  Scope scope = Scope::things;
};

// Asks the character classifier which letters a step took and which it freed, and puts each place back as it was
// `before` where it took more. Without trained data, nothing goes back.
void put_lost_letters_back(const CImage& before, CImage& page, const CleaningStep& step, const LanguageSet& languages);

// For a step that redraws all letters, so that none of them can be put back alone: whether it spoils more than it
// mends. Both pages are bilevel. Without trained data, it spoils none.
bool spoils_letters(const CImage& before, const CImage& after, const LanguageSet& languages);

}  // namespace zelk
