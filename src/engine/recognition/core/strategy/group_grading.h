// Judges the characters of a reading, and marks their candidates as suspect_joined or suspect_broken for the repairs.
// `cycle` is the number of cycles spent on the word.
#pragma once

#include "engine/model/word/hypothesis.h"

namespace zelk {

enum class Grade { good, fair, poor, bad };

Grade grade_choice(const CLASS_CH& choice, int cycle, const CLUMPGRP& group);

// A join or a reject, or a character that is often a piece of another or two others together.
bool is_suspect_char(char16_t ch);

// These two answer the number of bad candidates; without any, 0 if one is poor and otherwise all_sound.
inline constexpr int all_sound = -1;
int mark_bad_groups(const WORD_CH& reading, int cycle);
// Takes back the marks that the segmentation scores do not support.
int regrade_marked_groups(const WORD_CH& reading, int cycle);

// Answers the number of marks set.
int mark_suspect_chars(const WORD_CH& reading, int cycle);
void clear_marks(const WORD_CH& reading);

}  // namespace zelk
