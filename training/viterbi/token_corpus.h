// The text from which the model of character sequences is learnt.
#pragma once

#include "training/viterbi/class_counts.h"

namespace zelk::training {

// English prose with figures and names strewn in, some prose of every other language, and a few word lists.
// Throws when one of Debian's packages is missing.
ClassCounts count_corpus();

}  // namespace zelk::training
