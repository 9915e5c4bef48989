// One class stands for a letter with any accent; which accent it is, is read from the pixels afterwards.
#pragma once

#include "engine/recognition/csel/accents/accent_zone.h"
#include "engine/recognition/csel/answer.h"

namespace zelk::csel {

// The accents that a mark without a letter may be in the language.
Accents cs_language_accents(RavlinLanguage language);

// Gives each accented answer the accent found, or none. With `standalone` accents to choose from, a mark is also
// offered as the one that it resembles.
void cs_verify_accents(const segment_struct& segment, AnswerList& answers, RavlinLanguage language,
                       Accents standalone = {});

}  // namespace zelk::csel
