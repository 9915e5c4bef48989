// Tells a row of single letters, as in "Grades A B A C", from a word that is printed l i k e  t h i s.
#pragma once

#include "engine/model/clump/clump.h"

namespace zelk {

// The spaces of a line beside its words of two or more letters or figures.
class WordSpaces {
 public:
  WordSpaces(CLUMP& first, CLUMP& last);

  // Single letters that stand as far apart as the words around them are words too. The letters of a spaced-out word
  // stand closer, or else so far apart that the words around it look close.
  bool are_like(float letter_space) const;

 private:
  void add(const CLUMP& space);

  int narrowest_ = 0;
  int widest_ = 0;
};

// Whether the letters go on in the order of the alphabet, as over the columns "A B C D E F". Hardly a word does.
bool lists_the_alphabet(const CLUMP& first, const CLUMP& last);

// Whether letters with such a space between them are too far apart for one word, as the months "J F M A M J" under a
// chart are.
bool stand_alone(float letter_space, CLUMP& first, CLUMP& last);

}  // namespace zelk
