// Figures that many typewriters and some sans-serif faces have, but none of the installed fonts.
#pragma once

#include <optional>
#include <string_view>

#include "training/corpus/random.h"
#include "training/corpus/typeface.h"

namespace zelk::training {

// Now and then a 4 with an open top or a 3 with a flat one, drawn stroke by stroke, as high as the typeface's capitals.
// Its proportions, weight and lean are random. Mostly nothing, and always for other characters.
std::optional<GlyphOutline> draw_typed_figure(std::u16string_view text, const Typeface& typeface, Random& random);

}  // namespace zelk::training
