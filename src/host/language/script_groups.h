// The six groups of languages that share an 8-bit code page, and with it one set of ZPX's templates.
#pragma once

#include <vector>

#include "host/language/code_pages.h"
#include "host/language/languages.h"

namespace zelk {

enum class ScriptGroup { western, central_european, turkish, greek, baltic, cyrillic };

inline constexpr ScriptGroup script_groups[] = {ScriptGroup::western, ScriptGroup::central_european,
                                                ScriptGroup::turkish, ScriptGroup::greek,
                                                ScriptGroup::baltic,  ScriptGroup::cyrillic};

constexpr bool is_latin(ScriptGroup group) { return group != ScriptGroup::greek && group != ScriptGroup::cyrillic; }

CodePage code_page_of(ScriptGroup group);

// The languages that the trained data covers.
std::vector<LANGUAGES> languages_of(ScriptGroup group);
// Western for a language that no group lists.
ScriptGroup script_group_of(LANGUAGES language);

// Greek and Cyrillic look too much alike. Latin letters go with either.
bool can_share_page(LANGUAGES first, LANGUAGES second);

}  // namespace zelk
