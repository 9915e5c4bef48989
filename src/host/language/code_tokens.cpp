/*
 * Rewrites in place those parts of a page's text that are codes or chemical formulas, so that they
 * consist of figures and Latin letters. settle_codes makes two passes: settle_formula gets each
 * run that could be a formula, then settle_token each token between spaces or line breaks, with
 * the formulas already settled. Both replace characters one for one. That keeps every position
 * valid, and the other readings of a character are looked up by its position.
 */
#include "host/language/code_tokens.h"

#include <algorithm>
#include <optional>
#include <string>

#include "host/language/alphabets.h"
#include "host/language/character_classes.h"
#include "host/language/formulas.h"
#include "host/language/is_one_of.h"
#include "host/language/letter_readings.h"

namespace zelk {

using namespace std::string_view_literals;

namespace {

// Plain ASCII only: as_latin_letter can answer "µ", which then counts as no character of a code.
bool is_in_codes(char16_t ch) { return ch < 0x80 && ChrUIsAlNum(ch); }

// The figure or Latin letter that the character may be; nothing if it can be none.
char16_t as_in_code(LANGUAGES language, const PrintedText& print, std::size_t at) {
  const char16_t ch = print.text[at];
  // Decided before the alphabets are asked, so that a "З" becomes a "3" whatever else the
  // classifiers offer for it.
  if (is_one_of(ch, u"Зз")) return u'3';
  if (ch == u'б') return u'6';
  const char16_t letter = as_latin_letter(language, print, at);
  return is_in_codes(letter) ? letter : u'\0';
}

// As "3.9.11-rc5".
bool is_version(std::u16string_view token) {
  // The first character that is neither figure nor stop must be the first dash, at 6 in
  // "3.9.11-rc5". "2020-11" fails because no stop stands before its dash.
  const std::size_t dash = token.find(u'-');
  return dash != token.npos && token.find_first_not_of(u"0123456789.") == dash &&
         is_one_of(u'.', token.substr(0, dash)) && std::ranges::any_of(token.substr(dash), ChrUIsDigit);
}

// `code` has one character for each of the token, so settle_token can index it by position;
// `clear_part` may be shorter.
struct TokenAsCode {
  std::u16string code;
  std::u16string clear_part;  // of what was read, without the letters that no Latin alphabet has
};

// Gives up at the first letter or figure that has no counterpart in codes. Other marks are kept as
// read.
std::optional<TokenAsCode> token_as_code(LANGUAGES language, const PrintedText& print, std::size_t start,
                                         std::size_t end) {
  TokenAsCode token;
  for (std::size_t at = start; at < end; ++at) {
    const char16_t read = print.text[at];
    const char16_t ch = ChrUIsAlNum(read) ? as_in_code(language, print, at) : read;
    if (!ch) return std::nullopt;
    token.code += ch;
    if (!ChrUIsAlpha(read) || is_latin_letter(read) || has_twin(language, read) || is_one_of(read, u"Зз"))
      token.clear_part += read;
  }
  // At least half of the characters must be clear: 3 of 6, or 4 of 7. The clear part alone is
  // judged next, since is_code_token refuses a token for a single letter that only the other
  // alphabet has.
  const bool is_mostly_clear = token.code.size() <= 2 * token.clear_part.size();
  const bool is_code = is_code_token(language, token.clear_part) || is_version(token.code);
  return is_mostly_clear && is_code ? std::optional(token) : std::nullopt;
}

// "2RкMNT" has no small letter, and the "к" only looks like one. But the "а" of "Nа2CO3" looks unlike a capital.
bool is_in_capitals(LANGUAGES language, std::u16string_view clear_part) {
  const auto is_clear = [&](char16_t ch) { return is_latin_letter(ch) && !has_twin(language, ch); };
  // At least one clear Latin capital is needed, so a token of figures and twins alone is not
  // raised to capitals.
  return std::ranges::any_of(clear_part, [&](char16_t ch) { return ChrUIsUpper(ch) && is_clear(ch); }) &&
         std::ranges::none_of(clear_part, [&](char16_t ch) {
           return ChrUIsLower(ch) && (is_clear(ch) || is_one_of(latin_twin(ch), u"ae"));
         });
}

// With one that no Latin alphabet has.
bool has_own_letters_only(LANGUAGES language, std::u16string_view run) {
  // Letters that exist in both scripts count neither for nor against.
  const auto is_clear = [&](char16_t ch) { return ChrUIsAlpha(ch) && !has_twin(language, ch); };
  return std::ranges::any_of(run, is_clear) && std::ranges::none_of(run, [&](char16_t ch) {
           return ChrUIsDigit(ch) || (is_clear(ch) && is_latin_letter(ch));
         });
}

// As "СаСОЗ" for "CaCO3". A "ВУЗ" is no "BY3": the others of its characters must be those of a formula, too. But no
// letter of a word is small before a capital, as in "СНзСООН".
void settle_formula(LANGUAGES language, const KnownWords& known, PrintedText& print, std::size_t start,
                    std::size_t end) {
  constexpr std::size_t shortest_word = 3;
  std::u16string formula;
  // The formula must also hold without each "З" that may be a letter. "СаСОЗ" gives "CaCO3" and
  // "CaCO", which both pass; "ВУЗ" gives "BY3" and "BY", and the latter fails for want of a figure
  // or small letter. A small "з" before a capital is surely a figure and stays in both.
  std::u16string without_threes;
  for (std::size_t at = start; at < end; ++at) {
    const char16_t read = print.text[at];
    const char16_t ch = ChrUIsAlNum(read) ? as_in_code(language, print, at) : read;
    const bool changes_case = ChrUIsAlpha(ch) && ChrUIsUpper(read) != ChrUIsUpper(ch);  // as the "ван" of "Иван"
    if (!ch || changes_case) return;
    formula += ch;
    const bool is_three = read == u'з' && at + 1 < end && ChrUIsUpper(print.text[at + 1]);
    if (!is_one_of(read, u"Зз") || is_three) without_threes += ch;
  }
  if (!is_formula(formula) || !is_formula(without_threes)) return;
  // Only the letters before the first figure, bracket or charge are looked up as a word. Below
  // three letters a known word does not stop the formula.
  const auto first_figure = std::find_if_not(print.text.begin() + start, print.text.begin() + end, ChrUIsAlpha);
  const std::u16string word(print.text.begin() + start, first_figure);
  if (word.size() < shortest_word || !known.in_own_script(word)) print.text.replace(start, end - start, formula);
}

// The token is judged as a whole but written run by run, so that a word joined to a code by a mark
// keeps its own letters.
void settle_token(LANGUAGES language, const KnownWords& known, PrintedText& print, std::size_t start, std::size_t end) {
  std::optional<TokenAsCode> token = token_as_code(language, print, start, end);
  if (!token) return;
  const bool in_capitals = is_in_capitals(language, token->clear_part);
  for (std::size_t first = start; first < end;) {
    std::size_t last = first;
    while (last < end && ChrUIsAlNum(print.text[last])) ++last;
    // "USB2.0-порт" has a word in it, and "3D-об'єкта" two parts of one.
    constexpr std::size_t shortest_word = 3;
    const std::u16string run = print.text.substr(first, last - first);
    // In a version, a run of the page's own letters is rewritten too, unless it is a known word of
    // three letters or more.
    const bool is_word = (run.size() >= shortest_word && known.in_own_script(run)) ||
                         (!is_version(token->code) && has_own_letters_only(language, run));
    for (std::size_t at = first; at < last && !is_word; ++at) {
      const char16_t ch = token->code[at - start];
      // Among capitals, a character that has to change takes the Latin twin of its capital: the
      // "к" of "2RкMNT" becomes "K". Where that twin is no character of a code, the one in `code`
      // stands.
      const char16_t capital = latin_twin(ChrUConv2Upper(print.text[at]));
      print.text[at] = in_capitals && ch != print.text[at] && is_in_codes(capital) ? capital : ch;
    }
    first = last + 1;
  }
}

}  // namespace

// A space or line break at `at` itself counts as the one before, and the answer is then at + 1.
std::size_t start_of_token(std::u16string_view text, std::size_t at) {
  const std::size_t before = text.find_last_of(u" \n"sv, at);
  return before == text.npos ? 0 : before + 1;
}

// `at` must stand on a character of the token, because the end is sought from there. Without a
// space behind it the length is huge, and substr stops at the end of the text. The view points
// into `text`.
std::u16string_view token_at(std::u16string_view text, std::size_t at) {
  const std::size_t start = start_of_token(text, at);
  return text.substr(start, text.find_first_of(u" \n"sv, at) - start);
}

// Either a clear Latin letter stands beside a figure or "З", or there are four parts and a real
// figure. "65:3c:27:68" passes by its three colons, even where its "c" could belong to both
// scripts.
bool is_code_token(LANGUAGES language, std::u16string_view token) {
  constexpr int fewest_parts = 4;  // where no letter is clear
  int figures = 0;
  int threes = 0;
  int latin_letters = 0;
  int parts = 1;
  for (const char16_t ch : token) {
    figures += ChrUIsDigit(ch);
    threes += is_one_of(ch, u"Зз");
    parts += is_one_of(ch, u":-");
    if (!ChrUIsAlpha(ch) || has_twin(language, ch) || is_one_of(ch, u"Зз")) continue;
    if (!is_latin_letter(ch)) return false;
    ++latin_letters;
  }
  return (latin_letters > 0 && figures + threes > 0) || (parts >= fewest_parts && figures > 0);
}

void settle_codes(LANGUAGES language, const KnownWords& known, PrintedText& print) {
  for (std::size_t at = 0; at < print.text.size(); ++at) {
    if (!ChrUIsAlNum(print.text[at])) continue;
    const std::u16string_view part = formula_like_part(print.text, at);
    const std::size_t start = part.data() - print.text.data();
    // Moves on before settle_formula writes to the text that `part` points into. No letter or
    // figure can stand right behind a part, so the loop's own step skips none.
    at = start + part.size();
    settle_formula(language, known, print, start, at);
  }
  for (std::size_t start = 0; start < print.text.size();) {
    // The last token ends with the text. Two spaces in a row give an empty token, which is passed
    // over.
    const std::size_t end = std::min(print.text.find_first_of(u" \n"sv, start), print.text.size());
    if (end > start) settle_token(language, known, print, start, end);
    start = end + 1;
  }
}

}  // namespace zelk
