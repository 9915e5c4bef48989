// Characters that share a class because shape alone seldom tells them apart, above all "l", "I" and "1".
#pragma once

#include "engine/recognition/csel/search/context.h"

namespace zelk::csel {

// Whether `code` is one of the characters that an answer of "l" may stand for in this mode.
bool cs_is_l_alt(Ravlin code, Ravlin alternate, Mode mode);

// Turns an "l" into "I" or "1" where a prototype of that character alone covers the segment.
void cs_check_alternates(cs_work_struct& work, cs_context_struct& context);

// Replaces each candidate by all the characters that it stands for in the language and mode.
void cs_expand_alternates(cs_work_struct& work, const cs_context_struct& context);

}  // namespace zelk::csel
