// What a clump reads as before the words are known, and marks of several clumps, for the passes that mend marks.
#pragma once

#include <string_view>

#include "engine/model/edit/clump_edit.h"

namespace zelk {

class POLY_REGN;

inline constexpr std::u16string_view ticks = u"'`‘’";

bool starts_with_any(const CLUMP* clump, std::u16string_view set);
bool reads(const CLUMP* clump, std::u16string_view set);
// And stands where that character does.
bool reads_cleanly(const CLUMP* clump, std::u16string_view set);
bool both_classifiers_are_sure_of(const CLUMPGRP& group, char16_t mark);

inline int middle_of(const Sublines& lines) { return (lines.baseline + lines.x_line) / 2; }
// As those of two marks that are a pair, such as quotation marks.
bool are_like_sizes(int a, int b);
// Not as far apart as the letters of a word may stand.
bool are_close(const CLUMP& left, const CLUMP& right);
// The spaces are not all known yet.
bool begins_word(const CLUMP& tick);

// Makes one character of so many clumps, which then reads as the text. Nothing happens if they cannot be joined.
void join_as(std::u16string_view text, CLUMP_IT& it, int count, POLY_REGN& region);

}  // namespace zelk
