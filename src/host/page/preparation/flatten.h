// Evens out paper and ink, so that one threshold serves a whole grey page, before or after it is rescaled.
#pragma once

#include "host/image/image.h"
#include "host/language/languages.h"

namespace zelk {

// Levels of a flattened page below this are ink. It lies on the light side, since a broken hairline costs more
// than a slightly bold stem.
inline constexpr int ink_threshold = 156;

// Sharp brings back the hairlines and gaps that scanning blurs, but also the weave of a typewriter's ribbon.
enum class Edges { sharp, plain, soft };

// Small print that was enlarged leaves little room between its lines, so that a dark one may overshadow a pale one.
// Whoever looks for letters alone can do without the pale lines of tables, which take long to tell from letters.
enum class Print { as_given, enlarged, letters_alone };

// Paper of any tint, shade or lighting becomes white and the darkest ink nearby black; faint marks such as show-through
// vanish. `text_height` is that of the body text in pixels, to within a factor of two. Given `languages`, faint
// words stay whose letters the character classifier knows, unless they run under dark ones.
CImage flatten(const CImage& grey, int text_height, Edges edges = Edges::sharp, Print print = Print::as_given,
               const LanguageSet* languages = nullptr);

// Whether bare paper has any grain, as it has in most scans but not on a screen.
bool has_grain(const CImage& grey, int text_height);

// Much the same from a page that was flattened with plain edges, in less time. It takes no heed of JPEG.
CImage with_edges(const CImage& plain, int text_height, Edges edges);

}  // namespace zelk
