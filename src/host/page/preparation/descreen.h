// Turns dithered shading and dithered grey lettering back into the greys they stand for, and leaves clean text sharp.
// The judge of cleaning steps (letter_guard.h) has no say here: the classifier is less sure of blurred letters, but on
// a patterned ground their lines can be read only once the pattern has melted.
#pragma once

#include <optional>

#include "host/image/components.h"

namespace zelk {

// `image` is bilevel or grey, `draft` the same thresholded as it is, `ink` the draft's components, and `text_height`
// that of its body text in pixels. The result is grey; there is none when nothing on the page is dithered.
std::optional<CImage> descreened(const CImage& image, const CImage& draft, const Components& ink, int text_height);

}  // namespace zelk
