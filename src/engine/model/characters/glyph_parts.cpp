// What a character is made of: the letters that spell it, its base form, and its separate pieces of ink.

#include <algorithm>
#include <array>
#include <string_view>

#include "engine/model/characters/character_tables.h"
#include "host/language/engine_code_page.h"

namespace zelk {
namespace {

using enum Ravlin;

// Codes are given by name, as ASCII, or else by their number in the engine's code page.
template <std::size_t length>
struct Spelling {
  // The arguments may mix characters, plain numbers and Ravlin names, since each is cast on its
  // own. Too many letters do not compile, but too few leave null codes at the end of `parts`, so
  // the template argument has to match the spelling.
  constexpr Spelling(auto whole, auto... letters)
      : code(static_cast<Ravlin>(whole)), parts{static_cast<Ravlin>(letters)...} {}

  Ravlin code;
  std::array<Ravlin, length> parts;
};

constexpr Spelling<2> digraphs[] = {{'"', '\'', '\''},
                                    {128, 'a', 'e'},
                                    {129, 'A', 'E'},
                                    {134, 's', 's'},
                                    {162, left_angle_quote, left_angle_quote},
                                    {163, right_angle_quote, right_angle_quote},
                                    {224, 'o', 'e'},
                                    {225, 'O', 'E'},
                                    {ff, 'f', 'f'},
                                    {fi, 'f', 'i'},
                                    {fl, 'f', 'l'},
                                    {ft, 'f', 't'},
                                    {233, '`', '`'},
                                    {242, ',', ','},
                                    {il, 'i', 'l'},
                                    {li, 'l', 'i'},
                                    {ll, 'l', 'l'},
                                    {ij, 'i', 'j'},
                                    {IJ, 'I', 'J'},
                                    {546, 532, cyrillic_capital_i},
                                    {547, 533, cyrillic_capital_i}};

constexpr Spelling<3> trigraphs[] = {{137, '1', '/', '8'}, {138, '1', '/', '4'}, {139, '3', '/', '8'},
                                     {140, '1', '/', '2'}, {141, '5', '/', '8'}, {142, '3', '/', '4'},
                                     {143, '7', '/', '8'}, {ffi, 'f', 'f', 'i'}, {ffl, 'f', 'f', 'l'},
                                     {246, '1', '/', '3'}, {247, '2', '/', '3'}};

// The loop takes the entries by reference because the span returned points into the table itself;
// a copy would leave it dangling. The tables are constants of the whole program, so callers may
// keep the span. A code without an entry gives an empty one.
std::span<const Ravlin> spelling_of(Ravlin code, const auto& spellings) {
  for (const auto& spelling : spellings)
    if (spelling.code == code) return spelling.parts;
  return {};
}

// The Cyrillic letters that the last codes of the page are other forms of.
constexpr int first_alternative_form = 574;
// The position is the code less 574, so 574 leads to 459 and 592, the last, to 498. Several forms
// share a base, as 576, 577 and 590 do with 467, so the way back is not unique.
constexpr std::array<std::uint16_t, ravlin_count - first_alternative_form> base_forms = {
    459, 463, 467, 467, 468, 487, 491, 493, 499, 509, 510, 522, 528, 530, 534, 544, 467, 498, 498};

struct PieceRange {
  Ravlin code;
  int fewest;
  int most;
};

// Both bounds are included. These are characters whose pieces may touch or come apart in print:
// "ffi" may be one connected shape or up to four pieces.
constexpr PieceRange variable_piece_counts[] = {
    {ravlin('%'), 2, 3}, {Ravlin{218}, 2, 3}, {Ravlin{219}, 2, 3}, {ravlin('|'), 1, 2}, {ff, 1, 2},         {fl, 1, 2},
    {ft, 1, 2},          {fi, 1, 3},          {ffl, 1, 3},         {ffi, 1, 4},         {Ravlin{243}, 3, 4}};

const PieceRange* piece_range(Ravlin code) {
  const auto* range = std::ranges::find(variable_piece_counts, code, &PieceRange::code);
  return range == std::end(variable_piece_counts) ? nullptr : range;
}

constexpr std::u16string_view two_piece_characters = u"ij:;!?=\"¨¡¿«»“”„″¦≈≤≥±©®™ĲыЫіјŀĿ";
constexpr std::u16string_view three_piece_characters = u"…÷⅛¼⅜½⅝¾⅞⅓⅔";

// Counts what the accent adds to the one piece of the letter. A low accent adds nothing, and the
// two accents that consist of two marks add 2.
int accent_pieces(Ravlin accent) {
  if (accent == Ravlin::null || x_islowaccent(accent)) return 0;
  return accent == Ravlin::diaeresis || accent == '"' ? 2 : 1;
}

}  // namespace

std::span<const Ravlin> x_fromdigraph(Ravlin code) { return spelling_of(code, digraphs); }
std::span<const Ravlin> x_fromtrigraph(Ravlin code) { return spelling_of(code, trigraphs); }

// Codes below 574 make `form` negative and codes from 593 on, `none` included, run past the table;
// both come back unchanged.
Ravlin _xfromalt(Ravlin code) {
  const int form = number_of(code) - first_alternative_form;
  return form >= 0 && form < std::ssize(base_forms) ? Ravlin{base_forms[form]} : code;
}

// The order of the tests matters. `_xchrep` gives `none` for codes from `ravlin_count` on, which
// keeps them from indexing the code page, and characters with a varying count must leave before a
// fixed one is chosen. What reaches the end is one piece plus its accent: 1 + 1 = 2 with an acute,
// 1 + 2 = 3 with a diaeresis.
int _xpieces(Ravlin code) {
  if (_xchrep(code) == Ravlin::none) return pieces_not_applicable;
  if (piece_range(code)) return variable_pieces;
  if (code == Ravlin::ij) return 4;
  const char16_t character = engine_code_page[number_of(code)];
  if (code == Ravlin::il || code == Ravlin::li || two_piece_characters.find(character) != std::u16string_view::npos)
    return 2;
  if (three_piece_characters.find(character) != std::u16string_view::npos) return 3;
  return 1 + accent_pieces(_xaccent(code).accent);
}

// No value means that the question does not apply, which differs from a wrong count. The range is
// looked up before `_xpieces`, whose answer for such codes is the marker `variable_pieces` and no
// number to compare: for "%", 2 and 3 pieces pass and 4 fail.
std::optional<bool> x_npieceok(Ravlin code, int pieces) {
  if (number_of(code) >= ravlin_indexed_count) return false;
  if (const PieceRange* range = piece_range(code)) return pieces >= range->fewest && pieces <= range->most;
  if (_xpieces(code) == pieces_not_applicable) return std::nullopt;
  return _xpieces(code) == pieces;
}

}  // namespace zelk
