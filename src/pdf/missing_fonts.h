// Fonts that a file names but doesn't hold, since every office computer has them.
#pragma once

class GfxFont;

namespace zelk::pdf {

// To be told before the font is first drawn: Poppler then takes an installed face of the same widths, if one is known.
void name_stand_in(const GfxFont& font);

}  // namespace zelk::pdf
