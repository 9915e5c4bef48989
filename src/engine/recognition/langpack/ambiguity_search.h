// Offers the strings that are easily taken for what was read, as "m" for "rn". They become choices of the candidate
// over the same clumps, which is made if need be.
#pragma once

#include <optional>
#include <string_view>

#include "engine/model/model_fwd.h"
#include "host/language/languages.h"

namespace zelk {

struct GRPNCH;

// Whether PCC is sure of what it sees. What it is sure of has no look-alikes.
bool has_clear_shape(const CLUMPGRP& group);

// Nothing means all languages.
void ambig_set_lang(std::optional<LANGUAGES> language);
void ambig_clear();

// For the strings that begin at a candidate of the reading, or at any from `first` up to `end`.
void ambig_best_path(const WORD_CH& reading);
void ambig_try_every_position(CLUMP* first, const CLUMP* end);

// Adds the text to the candidate's choices, as the least likely, unless it is one of them. Answers the choice.
CLASS_CH& offer_look_alike(CLUMPGRP& group, std::u16string_view text);
// The same for a correction that chooses it.
CLASS_CH& correct_to(std::u16string_view text, CLUMPGRP& group);

// Corrects a character of the word. What it was read as stays one of its choices.
void read_as(std::u16string_view text, GRPNCH& character, WORD_CH& word);

// An m, a d, a b, an ñ or an ü that is no "rn", "cl", "lo", "rí" or "ii" set close. Any of them can be cut so: "mg/L"
// would be read as "rng/L", "Thom" as "Thorn", "dass" as "class", a variable d as "cl", "Dña." as "Dría." and "für" as
// "fiir".
bool is_clearly_one_letter(const CLUMPGRP& group);
// An H or a W on which the classifiers agree. It is no reason to cut it that a narrow figure stands beside it: "H1Z"
// would be read as "FI1Z". Within a word it may still be the "VV" of "SAVVY".
bool is_clear_capital(const CLUMPGRP& group);

}  // namespace zelk
