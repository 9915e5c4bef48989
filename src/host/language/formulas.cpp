/*
 * Recognises chemical formulas by cutting a text into symbols from a table of elements, and cuts
 * out of a longer text the part that could be one. The same table yields the chlorine compounds:
 * each figure behind a symbol is one possible charge.
 */
#include "host/language/formulas.h"

#include <algorithm>
#include <set>

#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"

namespace zelk {
namespace {

// Behind those that commonly form salts with chlorine stand the charges of their ions.
constexpr std::u16string_view elements =
    u"H1 He Li1 Be2 B3 C4 N O F Ne Na1 Mg2 Al3 Si4 P S Cl Ar K1 Ca2 Sc3 Ti4 V3 Cr3 Mn2 Fe23 Co2 Ni2 Cu12 Zn2 Ga3 Ge4 "
    u"As Se Br Kr Rb1 Sr2 Y3 Zr4 Nb Mo Tc Ru3 Rh3 Pd2 Ag1 Cd2 In3 Sn24 Sb3 Te I Xe Cs1 Ba2 La3 Ce3 Pr Nd3 Pm Sm3 Eu3 "
    u"Gd3 Tb Dy Ho Er Tm Yb3 Lu Hf4 Ta W Re Os Ir3 Pt24 Au3 Hg2 Tl1 Pb2 Bi3 Po At Rn Fr Ra2 Ac Th4 Pa U4 Np Pu Am Cm "
    u"Bk Cf Es Fm Md No Lr Rf Db Sg Bh Hs Mt Ds Rg Cn Nh Fl Mc Lv Ts Og ";

constexpr std::u16string_view charges = u"+-−";

// The space that ends the table is needed: it takes `at` to the table's size, where without it
// npos + 1 would start over at 0. The character behind a match must not be small, so that "B"
// passes over "Be2" and matches "B3".
bool is_element(std::u16string_view symbol) {
  for (std::size_t at = 0; at < elements.size(); at = elements.find(u' ', at) + 1) {
    if (elements.substr(at).starts_with(symbol) && !ChrUIsLower(elements[at + symbol.size()])) return true;
  }
  return false;
}

bool is_in_formulas(char16_t ch) { return ChrUIsAlNum(ch) || is_one_of(ch, u"()[]"); }

}  // namespace

bool is_formula(std::u16string_view text) {
  const bool has_charge = !text.empty() && is_one_of(text.back(), charges);
  if (has_charge) text.remove_suffix(1);
  std::set<std::u16string_view> symbols;
  bool has_small_letters = false;
  bool has_figures = false;
  int open = 0;
  for (std::size_t at = 0; at < text.size(); ++at) {
    const char16_t ch = text[at];
    const bool follows_small_letter = at > 0 && ChrUIsLower(text[at - 1]);
    if (is_one_of(ch, u"([")) {
      // Round and square brackets share one count, so their kinds are not told apart.
      ++open;
    } else if (is_one_of(ch, u")]")) {
      if (--open < 0) return false;
    } else if (ch == u'0' && follows_small_letter) {
      // Only a zero right behind a small letter is an O; that of "Ca10" follows a figure and stays
      // one.
      symbols.insert(u"O");
    } else if (ChrUIsDigit(ch)) {
      has_figures = true;
    } else {
      const bool is_pair = at + 1 < text.size() && ChrUIsLower(text[at + 1]);
      const std::u16string_view symbol = text.substr(at, is_pair ? 2 : 1);
      if (!is_element(symbol)) return false;
      symbols.insert(symbol);
      has_small_letters |= is_pair;
      at += is_pair;
    }
  }
  if (open != 0) return false;
  // Two different elements need a figure or a small letter, so "CO" fails and "CaO" passes. A
  // single one needs both a figure and a charge: "Cu2+" passes, "O2" does not.
  return symbols.size() > 1 ? has_figures || has_small_letters : symbols.size() == 1 && has_charge && has_figures;
}

// The symbol is kept until the next space, so "Cu12" gives the four salts of a single charge,
// "CuCl" to "CuClO4", and then "CuCl2". Elements without a figure give none.
std::vector<std::u16string> salts_of_chlorine() {
  std::vector<std::u16string> salts;
  std::u16string symbol;
  for (const char16_t ch : elements) {
    if (ch == u' ') symbol.clear();
    if (ChrUIsAlpha(ch)) symbol += ch;
    if (!ChrUIsDigit(ch)) continue;
    if (ch > u'1') {
      salts.push_back(symbol + u"Cl" + ch);
    } else {
      for (const char16_t* ion : {u"Cl", u"ClO", u"ClO3", u"ClO4"}) salts.push_back(symbol + ion);
    }
  }
  return salts;
}

std::u16string_view formula_like_part(std::u16string_view text, std::size_t at) {
  std::size_t start = at;
  std::size_t end = at;
  while (start > 0 && is_in_formulas(text[start - 1])) --start;
  while (end < text.size() && is_in_formulas(text[end])) ++end;
  // A sign before a letter or figure is a hyphen or minus between two parts, and no charge.
  if (end < text.size() && is_one_of(text[end], charges) && (end + 1 == text.size() || !ChrUIsAlNum(text[end + 1])))
    ++end;
  std::u16string_view part = text.substr(start, end - start);
  // Opening minus closing brackets. Only unmatched round ones at the edges go: "(CaO" loses its
  // bracket, while "Ca(OH)2" is balanced and stays whole.
  const auto surplus = [&] { return std::ranges::count(part, u'(') - std::ranges::count(part, u')'); };
  while (part.starts_with(u'(') && surplus() > 0) part.remove_prefix(1);
  while (part.ends_with(u')') && surplus() < 0) part.remove_suffix(1);
  return part;
}

}  // namespace zelk
