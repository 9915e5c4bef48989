// The table behind viterbi_mapping, built at compile time for the Latin alphabets.

#include "engine/model/word/viterbi_mapping.h"

#include <array>
#include <string_view>

#include "host/language/character_classes.h"
#include "host/language/currency_signs.h"

namespace zelk {
namespace {

namespace shape {
// An unscoped enum, so that its values convert to the plain int fields of VITCHMAP. The numbers
// follow from the order: `other` must stay 0 and `space` 1, and a shape inserted in the middle
// would renumber those after it, which the trained model would then misread.
enum {
  other,
  space,
  capital,
  small,
  digit,
  single_quote,
  double_quote,
  angle_quote,
  currency,
  bracket,
  closing_sign,
  opening_sign,
  bullet,
  zero,
  one,
  capital_i,
  capital_o,
  small_i,
  small_l,
  dash,
  full_stop,
  comma,
  slash,
  ampersand,
  at_sign,
  count
};
}
// A shape added or dropped without the header's constant stops the build here.
static_assert(shape::count == VITCHMAP::shape_count);

// The classes are given as shape, letter, symbol and kind.
struct SignRow {
  std::u16string_view characters;
  VITCHMAP classes;
};

// Characters in one row share all four classes and cannot be told apart by the model. The symbol
// numbers go on from 1 for the space, 2 and 3 for capitals and small letters, and 4 for digits.
// Symbol 0 is used where a sign has a shape but no symbol of its own, as for the braces.
constexpr SignRow sign_rows[] = {
    {u" \u00A0", {shape::space, 1, 1, 1}},
    {u"'", {shape::single_quote, 2, 5, 3}},
    {u"`‘’‚‛′‵", {shape::single_quote, 0, 5, 0}},
    {u"\"“”„‟″‴‶‷", {shape::double_quote, 0, 6, 0}},
    {u"«»‹›", {shape::angle_quote, 0, 7, 0}},
    {u"#$£¤¥", {shape::currency, 0, 8, 0}},
    {u"¢", {shape::currency, 0, 0, 0}},
    {u"0", {shape::zero, 0, 4, 0}},
    {u"1¹", {shape::one, 0, 4, 0}},
    {u"23456789²³¼½¾", {shape::digit, 0, 4, 0}},
    {u"©®†‡", {shape::closing_sign, 0, 9, 0}},
    {u"¡¿", {shape::opening_sign, 0, 10, 0}},
    {u"·•‣■", {shape::bullet, 0, 11, 0}},
    {u"!‼", {shape::closing_sign, 0, 12, 0}},
    {u"%‰‱", {shape::closing_sign, 0, 13, 0}},
    {u"&", {shape::ampersand, 0, 14, 0}},
    {u"(", {shape::bracket, 0, 15, 0}},
    {u")", {shape::bracket, 0, 16, 0}},
    {u"*", {shape::other, 0, 17, 0}},
    {u"+", {shape::other, 0, 18, 0}},
    {u",", {shape::comma, 0, 19, 0}},
    {u"-\u2010\u2011\u2012\u2013\u2014\u2015", {shape::dash, 0, 20, 0}},
    {u".\u2024\u2025\u2026\u2027", {shape::full_stop, 0, 21, 0}},
    {u"/", {shape::slash, 0, 22, 0}},
    {u":", {shape::closing_sign, 0, 23, 0}},
    {u";", {shape::closing_sign, 0, 24, 0}},
    {u"<", {shape::bracket, 0, 25, 0}},
    {u"=", {shape::other, 0, 26, 0}},
    {u">", {shape::bracket, 0, 27, 0}},
    {u"?‽", {shape::closing_sign, 0, 28, 0}},
    {u"@", {shape::at_sign, 0, 29, 0}},
    {u"[", {shape::bracket, 0, 30, 0}},
    {u"\\", {shape::slash, 0, 31, 0}},
    {u"]", {shape::bracket, 0, 32, 0}},
    {u"_", {shape::other, 0, 33, 0}},
    {u"°", {shape::closing_sign, 0, 34, 0}},
    {u"{}", {shape::bracket, 0, 0, 0}},
};

constexpr VITCHMAP further_currency_sign{shape::currency, 0, 8, 0};
// Both cases of a letter share the letter class and differ in shape and symbol.
constexpr VITCHMAP capital(int letter) { return {shape::capital, letter, 2, 2}; }
constexpr VITCHMAP small(int letter) { return {shape::small, letter, 3, 2}; }

// The letters that have a class of their own, in class order.
constexpr int first_letter_class = 3;
// A letter's class is its position plus 3: A is 3, Z is 28, À is 29. The two strings must run in
// step, because one index serves both.
constexpr std::u16string_view own_capitals = u"ABCDEFGHIJKLMNOPQRSTUVWXYZÀÁÂÃÄÅÆÇÈÉÊËÌÍÎÏÑÒÓÔÕÖØÙÚÛÜßĄĆĘŁŃŐŚŰŹŻ";
constexpr std::u16string_view own_smalls = u"abcdefghijklmnopqrstuvwxyzàáâãäåæçèéêëìíîïñòóôõöøùúûüßąćęłńőśűźż";
static_assert(first_letter_class + own_capitals.size() == VITCHMAP::letter_count);

// The letter that each of U+0100 to U+017F counts as, in its case.
constexpr char16_t latin_extended_start = 0x100;
// Indexed by the character minus U+0100. Ą at index 4 has the base A here, but the table later
// gives it a class of its own.
constexpr std::u16string_view latin_extended_bases =
    u"AaAaAaCcCcCcCcDdDdEeEeEeEeEeGgGgGgGgHhHhIiIiIiIiIiIiJjKkkLlLlLlL"
    u"lLlNnNnNnnNnOoOoOoOoRrRrRrSsSsSsSsTtTtTtUuUuUuUuUuUuUuYyYZzZzZzs";
static_assert(latin_extended_bases.size() == 0x80);

// The base must be a plain letter from A to Z or a to z. D gives 3 + 3 = 6, and d the same class
// as a small letter.
constexpr VITCHMAP counted_as(char16_t base) {
  return base >= u'a' ? small(first_letter_class + base - u'a') : capital(first_letter_class + base - u'A');
}

// Later steps overwrite earlier ones, so their order matters: signs, base letters, letters with
// their own class, then exceptions. What no step touches stays all zero, "anything else".
constexpr auto latin_table = [] {
  std::array<VITCHMAP, latin_extended_start + latin_extended_bases.size()> table{};
  for (const SignRow& row : sign_rows) {
    for (const char16_t ch : row.characters) {
      // Signs above U+017F, such as the curly quotes, do not fit in the table; viterbi_mapping
      // searches the rows for them.
      if (ch < table.size()) table[ch] = row.classes;
    }
  }
  for (std::size_t i = 0; i < latin_extended_bases.size(); ++i) {
    table[latin_extended_start + i] = counted_as(latin_extended_bases[i]);
  }
  // For ł this replaces class 14, that of l, by 60. ß stands in both strings and ends up small,
  // because the small letter is written second.
  for (std::size_t i = 0; i < own_capitals.size(); ++i) {
    table[own_capitals[i]] = capital(first_letter_class + static_cast<int>(i));
    table[own_smalls[i]] = small(first_letter_class + static_cast<int>(i));
  }
  table[u'Ð'] = counted_as(u'D');
  table[u'ð'] = counted_as(u'd');
  table[u'Ý'] = counted_as(u'Y');
  table[u'ý'] = table[u'ÿ'] = counted_as(u'y');
  table[u'µ'] = counted_as(u'm');  // in "µg" as in "mg"
  table[u'Þ'] = capital(0);
  table[u'þ'] = small(0);
  table[u'I'].shape = shape::capital_i;
  table[u'O'].shape = shape::capital_o;
  table[u'i'].shape = shape::small_i;
  table[u'l'].shape = shape::small_l;
  return table;
}();

}  // namespace

VITCHMAP viterbi_mapping(char16_t ch) {
  if (ch < latin_table.size()) return latin_table[ch];
  // A letter beyond the table keeps its case but gets letter class 0.
  if (ChrUIsLower(ch)) return small(0);
  if (ChrUIsUpper(ch)) return capital(0);
  if (is_currency_sign(ch)) return further_currency_sign;
  // An en dash is found here and gets the same classes as the hyphen. A character in no row falls
  // through to all zeros.
  for (const SignRow& row : sign_rows) {
    if (row.characters.find(ch) != std::u16string_view::npos) return row.classes;
  }
  return {};
}

}  // namespace zelk
