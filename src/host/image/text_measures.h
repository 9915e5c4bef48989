// What the boxes of a page's components tell about its text before anything is read: which way is up, how large the
// letters are and how the lines slope.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "host/image/components.h"

namespace zelk {

// Mirrored about the diagonal, so that columns can be treated as rows.
std::vector<tagRECT> transposed(std::span<const tagRECT> boxes);

// The boxes of all components but specks, which on an enlarged page are larger.
std::vector<tagRECT> mark_boxes(const Components& components, double enlargement = 1);

// The boxes that have a like box close beside them but none close above or below, as the dots of a halftone have.
std::vector<tagRECT> letter_boxes(std::span<const tagRECT> marks);

// Which marks are links of a chain of four or more, each level with the next at its head or foot.
std::vector<bool> stand_in_words(std::span<const tagRECT> marks);

// How many marks stand in words that run across the page, or down it if those are more.
int letters_in_words(std::span<const tagRECT> marks);

// The height of capitals and ascenders in the body text; nothing when there are too few letters.
std::optional<double> body_text_height(std::span<const tagRECT> marks);

// The same for a cutting of a word or two, whose few letters fill it. A page number on an empty sheet is no such thing.
std::optional<double> crop_text_height(std::span<const tagRECT> marks, ImageSize size);

// The same for a few short lines on an empty sheet, such as a price or a page number.
std::optional<double> lone_text_height(std::span<const tagRECT> marks, ImageSize size);

// The same for the smallest type of which there is a fair share, such as the footnotes of a slide.
std::optional<double> small_print_height(std::span<const tagRECT> marks);

// dy/dx of the text lines, within about 15 degrees; 0 when no slope stands out.
double text_slope(std::span<const tagRECT> letters);

// Which a text has more of: Latin letters mostly reach upwards, Greek and Cyrillic ones downwards.
enum class Extenders { ascenders, descenders, either };

// The slope, from about 14 to 45 degrees either way, that sets the text level or on its side. Nothing when it is nearer
// to that already, or when there is no telling. It is good to about half a degree.
std::optional<double> steep_slope(std::span<const tagRECT> marks);

struct TurnEvidence {
  bool sideways = false;
  double certainty = 0;  // that the text is upright, or would be if turned to the right; in standard deviations
};
TurnEvidence turn_evidence(std::span<const tagRECT> marks, Extenders commoner);
std::optional<IMG_ROTATE> turn_by(const TurnEvidence& evidence, double min_certainty);

// The turn that sets the text upright, when the evidence is at least `min_certainty` standard deviations strong.
std::optional<IMG_ROTATE> upright_turn(std::span<const tagRECT> marks, double min_certainty,
                                       Extenders commoner = Extenders::ascenders);

// The same for a bilevel image that holds little more than a line or two.
std::optional<IMG_ROTATE> ImageOrientDetect(const CImage& image);

}  // namespace zelk
