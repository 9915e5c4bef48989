/*
 * Takes a text apart from left to right into element symbols, each with an optional count, and
 * turns it down at the first piece that does not fit.
 */
#include "reader/mending/formulas.h"

#include <algorithm>
#include <cstddef>
#include <string>

#include "host/language/character_classes.h"

namespace zelk::reader {
namespace {

constexpr std::u16string_view elements =
    u" H He Li Be B C N O F Ne Na Mg Al Si P S Cl Ar K Ca Sc Ti V Cr Mn Fe Co Ni Cu Zn Ga Ge As Se Br Kr Rb Sr Y Zr Nb "
    u"Mo Tc Ru Rh Pd Ag Cd In Sn Sb Te I Xe Cs Ba La Ce Pr Nd Sm Eu Gd Tb Dy Ho Er Tm Yb Lu Hf Ta W Re Os Ir Pt Au Hg "
    u"Tl Pb Bi Th U ";

bool is_element(std::u16string_view symbol) {
  // The spaces on both sides keep a symbol from matching part of another, as "l" would in "Cl".
  return elements.find((u' ' + std::u16string(symbol)).append(u" ")) != elements.npos;
}

}  // namespace

bool is_formula(std::u16string_view text) {
  constexpr std::size_t max_digits = 2;  // more, as in "CI2455W", are a code's
  std::size_t symbols = 0;
  for (std::size_t at = 0; at < text.size(); ++symbols) {
    // A small letter goes with the capital before it: "Co" is one symbol, and is not tried again
    // as "C" and a rest.
    const std::size_t length = at + 1 < text.size() && ChrUIsLower(text[at + 1]) ? 2 : 1;
    if (!ChrUIsUpper(text[at]) || !is_element(text.substr(at, length))) return false;
    at += length;
    if (at < text.size() && text[at] == u'0') return false;
    const std::size_t count = at;
    while (at < text.size() && ChrUIsDigit(text[at])) ++at;
    if (at - count > max_digits) return false;
  }
  // "H2" is too short, and "HIO" has nothing but capitals.
  return text.size() > 2 && symbols > 0 && !std::ranges::all_of(text, ChrUIsUpper);
}

}  // namespace zelk::reader
