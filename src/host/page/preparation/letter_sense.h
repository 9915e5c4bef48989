// How well the character classifier knows the letters of a page that has yet to be prepared.
#pragma once

#include <limits>
#include <optional>
#include <span>
#include <vector>

#include "host/image/components.h"
#include "host/language/languages.h"

namespace zelk {

// Shows some of the marks to the character classifier as they stand and upside down. Answers how much more often they
// are characters as they stand, in standard deviations of a fair coin; negative for inverted text and 0 when they do
// not agree. A page whose lines run down it is judged as if turned to the right. Nothing when there are too few
// letters, or no trained data.
std::optional<double> upright_certainty_by_letters(const CImage& ink, std::span<const tagRECT> marks, bool sideways,
                                                   const LanguageSet& languages);

// Outside these limits, a caller need not know a legibility exactly.
struct LegibilityLimits {
  double least = 0;
  double enough = std::numeric_limits<double>::infinity();
};

// How much of the page's ink is letters that look like characters. Only good for comparing two drafts of one page:
// broken and filled letters, grain and letters that have run together all lower it. 0 when there are too few letters,
// no trained data, or when it cannot reach the least that counts; more than enough may be any such value.
double legibility(const CImage& ink, std::span<const tagRECT> marks, const LanguageSet& languages,
                  const LegibilityLimits& limits);

// A bar looks like an l, a rule like a dash, and the cell of a code or the dot of a pattern like a full stop.
bool may_be_drawing(const tagRECT& mark, const CImage& ink);

// Whether the mark looks like an "x". So do the crossed strokes of a hatching between two labels, and the fine lines of
// a banknote; the letters beside a real one speak for it.
bool is_cross(const tagRECT& mark, const CImage& ink);

// For each box, whether the ink in it is surely a character. Worn or touching letters are not, and a bar looks like an
// "l", so only compare how many are known before and after a change, or here and elsewhere. Without trained data, none
// is, nor where none of those that stand in rows is. The boxes must lie on the page.
std::vector<bool> are_known_letters(const CImage& ink, std::span<const tagRECT> boxes, const LanguageSet& languages);

// Marks that stand close beside each other are a row, such as a word or a line. Answers the places of all rows with
// enough known letters for text, as a bilevel image of the size of `ink`; of a pale or blurred word the classifier may
// know but a few. Empty where no letter is known, where they are as good in a mirror, or without trained data.
CImage places_of_words(const CImage& ink, std::span<const tagRECT> marks, const LanguageSet& languages);

// The character that stands in the box, or 0 where none surely does, and without trained data.
char16_t known_character(const CImage& ink, const tagRECT& box, const LanguageSet& languages);

// The share of the boxes in which there is surely a character, wherever they stand, by a sample of them. 0 without
// trained data.
double share_of_known_letters(const CImage& ink, std::span<const tagRECT> boxes, const LanguageSet& languages);

}  // namespace zelk
