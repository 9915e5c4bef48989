// Tells chemical formulas from the words and codes of a text.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace zelk {

// Whether the text, in figures and Latin letters, is the formula of a compound or of an ion, as "Ca(OH)2" and "Cu2+".
// "B12", "Co" and "CO" may be anything. No number of atoms begins with a zero, so that of "Ca0" is an O.
bool is_formula(std::u16string_view text);

// The characters around that place that could be those of one formula, without the marks around them: "CaO" of "(CaO
// and".
std::u16string_view formula_like_part(std::u16string_view text, std::size_t at);

// The common salts and acids, as "HCl", "CaCl2" and "NaClO".
std::vector<std::u16string> salts_of_chlorine();

}  // namespace zelk
