#include "reader/mending/bare_strokes.h"

#include <algorithm>
#include <string>
#include <vector>

#include "host/language/character_classes.h"
#include "reader/mending/listed_words.h"
#include "reader/mending/stroke_shapes.h"

namespace zelk::reader {
namespace {

// A shorter word may be a command or a unit, such as "ls" or "ln", unless it begins a sentence.
constexpr std::size_t min_letters_within_sentence = 4;

// Hardly any word begins with an l before one of these. So "Innova", "Ivanov" and "Ibrahim" are names, though they are
// in no dictionary.
constexpr std::u16string_view never_after_initial_l = u"bmnrtv";
constexpr std::size_t min_letters_of_name = 5;

constexpr std::size_t min_letters_of_two_words = 6;
constexpr std::size_t min_letters_of_first_word = 3;  // "Halons" is no "Ha" and "ions"
constexpr std::size_t min_letters_of_second_word = 3;

// An i of which the classifiers saw so little has no dot, and was only chosen for the word that it makes.
constexpr int min_error_without_dot = 70;

constexpr std::u16string_view before_word = u" (\"“‘";

bool is_among(char16_t code, std::u16string_view codes) { return codes.find(code) != codes.npos; }

// The small letters from `first` on; empty when they run into more of a code or an address.
std::u16string plain_word_at(std::span<const LETTER> letters, std::size_t first) {
  if (first > 0 && !is_among(letters[first - 1].code, before_word)) return {};
  std::u16string word;
  std::size_t end = first;
  while (end < letters.size() && ChrUIsLower(letters[end].code)) word += letters[end++].code;
  const bool at_stop = end + 1 < letters.size() && letters[end].code == u'.' && !ChrUIsAlNum(letters[end + 1].code);
  return end == letters.size() || at_stop || is_among(letters[end].code, u" ,;:!?)\"'”’") ? word : std::u16string();
}

// A full stop at the start of a zone.
char16_t sign_before(std::span<const LETTER> letters, std::size_t index) {
  const int zone = letters[index].zone;
  while (index-- > 0 && letters[index].zone == zone) {
    if (!is_among(letters[index].code, u" ()\"“”‘’")) return letters[index].code;
  }
  return u'.';
}

// At the head of a zone or cell, and after a full stop, a code or a word with a capital. Elsewhere a small letter is
// likelier, whose dot was lost in the scan.
bool may_begin_with_capital(std::span<const LETTER> letters, std::size_t index) {
  const LETTER& letter = letters[index];
  if (is_among(sign_before(letters, index), u".!?")) return true;
  while (index > 0 && (letters[index - 1].is_space() || is_among(letters[index - 1].code, before_word))) --index;
  if (index == 0 || letters[index - 1].zone != letter.zone || letters[index - 1].cell != letter.cell) return true;
  while (index > 0 && !letters[index - 1].is_space()) --index;
  return !ChrUIsLower(letters[index].code);
}

// A word that no dictionary has. An l before a whole word is a prefix, as in "lvalue".
bool is_name(std::span<const LETTER> letters, std::size_t index, std::u16string_view word,
             const LanguageSet& languages) {
  if (word.size() < min_letters_within_sentence) return false;
  if (word[1] == u'l') return may_begin_with_capital(letters, index);  // "Ilic", but also "llegar"
  return word.size() >= min_letters_of_name && is_among(word[1], never_after_initial_l) &&
         !is_listed(word.substr(1), languages);
}

// English names and sentences turn up in every language, whose dictionary does not know them: “Is that Ian?”
bool is_english_with_capital(std::u16string_view word, bool begins_sentence, const LanguageSet& languages) {
  const auto has_in_small_letters = [&](LANGUAGES language) {
    return spellings_of(word, language).has(EntryFlag::lower_case);  // unlike "LAN"
  };
  if (has_in_small_letters(LANGUAGES::english) || std::ranges::any_of(languages.list(), has_in_small_letters))
    return false;
  const EntryFlags with_capital = spellings_of(u'i' + std::u16string(word.substr(1)), LANGUAGES::english);
  return begins_sentence ? with_capital.any()
                         : with_capital.has(EntryFlag::capitalised) && !with_capital.has(EntryFlag::lower_case);
}

// As English names do, those of programs turn up in every language.
bool is_listed_in_any(std::u16string_view word, const LanguageSet& languages) {
  return is_listed(word, languages) || spellings_of(word, LANGUAGES::english).has(EntryFlag::lower_case);
}

// Programs have names such as "hostIp" and "UserId", but "Help" and "World" end alike.
bool is_short_second_part(std::u16string_view first_part, std::u16string_view second_part) {
  return (second_part == u"id" || second_part == u"ip") && first_part.size() >= min_letters_of_first_word &&
         is_listed_in_any(first_part, {LANGUAGES::english});
}

// The name "Palva" was read as "PaIva", but a capital may begin the second part of "McIntosh", "MyIndex", "getId" or
// "VexiInk".
void settle_inner_capital(std::span<LETTER> letters, std::size_t index, CLetterCont& container,
                          const LanguageSet& languages) {
  LETTER& stroke = letters[index];
  if (index == 0 || !ChrUIsLower(letters[index - 1].code) || !container.has_alternative(stroke, u'l')) return;
  std::u16string first_part;
  for (std::size_t i = index; i > 0 && ChrUIsAlpha(letters[i - 1].code); --i)
    first_part.insert(0, 1, letters[i - 1].code);
  std::u16string second_part = u"i";
  for (std::size_t i = index + 1; i < letters.size() && ChrUIsLower(letters[i].code); ++i)
    second_part += letters[i].code;
  if (ChrUIsLower(first_part.front()) || first_part.ends_with(u'c') || second_part.size() == 1) return;
  if (is_short_second_part(first_part, second_part)) return;
  const bool may_be_two_words = first_part.size() + second_part.size() >= min_letters_of_two_words;
  const bool is_numeral = second_part == u"ii";  // no second word, but the end of "Generali"
  if (may_be_two_words && !is_numeral && is_listed_in_any(second_part, languages)) {
    const bool only_i_fits =
        second_part.size() >= min_letters_of_second_word && is_among(second_part[1], never_after_initial_l);
    const bool is_first_word =
        first_part.size() >= min_letters_of_first_word && is_listed_in_any(first_part, languages);
    if (only_i_fits || is_first_word) return;
  }
  container.read_as(u'l', stroke);
}

// As in "PL/I". But "EUR/l" and "IU/l" are prices and units, and so is what follows a number.
bool follows_capitals_and_slash(std::span<const LETTER> letters, std::size_t index) {
  constexpr std::size_t part = 3;  // two capitals and the slash
  if (index < part || letters[index - 1].code != u'/' || letters[index - 2].code == u'U') return false;
  if (!ChrUIsUpper(letters[index - 2].code) || !ChrUIsUpper(letters[index - 3].code)) return false;
  if (index + 1 < letters.size() && ChrUIsAlNum(letters[index + 1].code)) return false;
  const std::size_t first = index - part;
  return first == 0 || (letters[first - 1].is_space() && (first == 1 || !ChrUIsDigit(letters[first - 2].code)));
}

// "UIDs" was read as "UlDs", and "URIs" as "URls". But the l of "AlCl3", "HCl" and "TlO" is one.
bool stands_among_initials(std::span<const LETTER> letters, std::size_t index) {
  constexpr std::u16string_view elements_with_l = u"ACFT";
  const auto code_at = [&](std::size_t i) { return i < letters.size() ? letters[i].code : u' '; };
  if (code_at(index + 1) == u'/' && ChrUIsUpper(code_at(index + 2)))
    return index == 0 || !ChrUIsAlNum(letters[index - 1].code);  // "I/O", but also "60 l/min"
  if (index == 0 || !ChrUIsUpper(letters[index - 1].code) || is_among(letters[index - 1].code, elements_with_l))
    return false;
  if (ChrUIsUpper(code_at(index + 1))) return true;
  const std::size_t end = index + (code_at(index + 1) == u's' ? 2 : 1);
  return index > 1 && ChrUIsUpper(letters[index - 2].code) && !ChrUIsAlNum(code_at(end));
}

std::u16string small_letters_after(std::span<const LETTER> letters, std::size_t index) {
  std::u16string found;
  while (++index < letters.size() && ChrUIsLower(letters[index].code)) found += letters[index].code;
  return found;
}

// "lineIndex" was read as "linelndex". No word has this l, the second part is one with an I, and hardly any begins as
// it does with the l.
bool begins_second_part(std::span<const LETTER> letters, std::size_t index, const LanguageSet& languages) {
  if (index < 2 || !ChrUIsLower(letters[index - 1].code)) return false;
  std::u16string first_part;
  for (std::size_t i = index; i > 0 && ChrUIsAlpha(letters[i - 1].code); --i)
    first_part.insert(0, 1, letters[i - 1].code);
  const std::u16string rest = small_letters_after(letters, index);
  if ((first_part == u"Mac" || first_part == u"Mc") && !rest.empty() && !is_among(rest[0], u"aeiouy"))
    return true;  // "MacIver" and "McIntosh", but also "Maclean"
  const bool only_i_fits = rest.size() + 1 >= min_letters_of_second_word && is_among(rest[0], never_after_initial_l);
  return only_i_fits && is_listed_in_any(u'i' + rest, languages) && is_listed_in_any(first_part, languages) &&
         !is_listed_in_any(first_part + u'l' + rest, languages);
}

// The l of "l'Iliade". What follows "I'" is shorter: "I'm", "I'll", "I've".
bool is_elided_article(std::span<const LETTER> letters, std::size_t index) {
  constexpr std::size_t min_letters = 3;
  if (index + min_letters + 1 >= letters.size() || !is_among(letters[index + 1].code, u"'’")) return false;
  if (index > 0 && !is_among(letters[index - 1].code, before_word)) return false;
  return std::ranges::all_of(letters.subspan(index + 2, min_letters),
                             [](const LETTER& letter) { return ChrUIsAlpha(letter.code); });
}

bool is_in_email_address(std::span<const LETTER> letters, std::size_t index) {
  std::size_t start = index;
  while (start > 0 && !letters[start - 1].is_space()) --start;
  const auto end = std::find_if(letters.begin() + index, letters.end(), [](auto& letter) { return letter.is_space(); });
  return std::any_of(letters.begin() + start, end, [](const LETTER& letter) { return letter.code == u'@'; });
}

// In an address no dictionary helps, and "stanley" can pass for "staniey".
void settle_dotless_i(std::span<LETTER> letters, std::size_t index, CLetterCont& container) {
  LETTER& stroke = letters[index];
  if (stroke.error_estimate() < min_error_without_dot) return;
  const char16_t before = index == 0 ? u' ' : letters[index - 1].code;
  if (is_among(before, before_word)) {
    if (container.has_alternative(stroke, u'I') && may_begin_with_capital(letters, index))
      container.read_as(u'I', stroke);
  } else if (container.has_alternative(stroke, u'l') && is_in_email_address(letters, index)) {
    container.read_as(u'l', stroke);
  }
}

bool is_bare_stroke(const LETTER& letter) { return letter.code == u'l' || letter.code == u'I'; }

// As in "NaCl" and "MgCl2". No word goes on with two capitals there.
bool ends_chloride(std::span<const LETTER> letters, std::size_t index) {
  const char16_t after = index + 1 < letters.size() ? letters[index + 1].code : u' ';
  return index > 1 && letters[index - 1].code == u'C' && ChrUIsLower(letters[index - 2].code) && !ChrUIsAlpha(after);
}

// "(I. Murat" and "Georg I. Adler" have a numeral or an initial.
bool precedes_name(std::span<const LETTER> letters, std::size_t index) {
  return index + 3 < letters.size() && letters[index + 1].code == u'.' && letters[index + 2].is_space() &&
         ChrUIsUpper(letters[index + 3].code);
}

// A single letter amid signs is no word: "S.r.l.", "l/min", "µg/l".
bool stands_amid_signs(std::span<const LETTER> letters, std::size_t first, std::size_t end) {
  return end - first == 1 && ((first > 0 && is_among(letters[first - 1].code, u"./")) ||
                              (end < letters.size() && letters[end].code == u'/'));
}

// The foot or head of an italic neighbour can make the I of "TCP/IP" as high as an l.
bool stands_among_capitals(std::span<const LETTER> letters, std::size_t index) {
  const char16_t before = index > 0 ? letters[index - 1].code : u' ';
  const char16_t after = index + 1 < letters.size() ? letters[index + 1].code : u' ';
  const auto is_capital = [](char16_t code) { return ChrUIsUpper(code) && code != u'I'; };
  return (is_capital(before) || is_capital(after)) && !ChrUIsLower(before) && !ChrUIsLower(after);
}

// A worn l is likelier within a word, unless a second part begins with the stroke, as in "PixelInk", or it is an
// initial, as in "URIs". The parts of "Ixelles" are chance.
bool may_be_inner_capital(std::u16string_view first_part, std::u16string_view rest, const LanguageSet& languages) {
  constexpr std::u16string_view after_l = u"aeioul";
  if (first_part == u"Mac" || first_part == u"Mc") return !rest.empty();  // "MacIver"
  const char16_t before = first_part.back();
  if (!ChrUIsLower(before)) return rest.empty() || rest == u"s";
  if (rest == u"p") return is_short_second_part(first_part, u"ip");
  if (rest.size() < 2) return rest == u"d";  // "getId", but not "aIt"
  return !is_among(rest[0], after_l) && is_listed_in_any(u'i' + std::u16string(rest), languages);
}

// Reads the strokes of the word from `first` to `end` as their shapes tell, and marks them as settled.
void settle_by_shape(std::size_t first, std::size_t end, const StrokeShapes& shapes, CLetterCont& container,
                     const LanguageSet& languages, std::vector<bool>& is_settled) {
  const std::span<LETTER> letters = container.GetText();
  std::u16string word;
  for (std::size_t i = first; i < end; ++i) word += letters[i].code;
  // In Ovo an l is as high as the capitals, and "I'll" was read as "I'II".
  if (word == u"ll" && first > 0 && is_among(letters[first - 1].code, u"'’")) return;
  std::u16string told = word;
  bool is_clear = true;
  const bool begins_item = first == 0 || is_among(letters[first - 1].code, before_word);
  for (std::size_t i = first; i < end; ++i) {
    if (!is_bare_stroke(letters[i]) || letters[i].style.has(LetterStyle::fixed_pitch)) continue;
    const auto reading = shapes.reading_of(letters[i]);
    if (!reading) continue;
    if (reading->code == u'l' && end - first == 1 && begins_item && precedes_name(letters, i)) continue;
    const bool is_likely = reading->code == u'l'
                               ? !stands_among_capitals(letters, i)
                               : i == first || may_be_inner_capital(std::u16string_view(told).substr(0, i - first),
                                                                    small_letters_after(letters, i), languages);
    const bool needs_support =
        !reading->is_clear || (reading->code == u'I' && i > first && ChrUIsLower(told[i - first - 1]));
    if (reading->code != letters[i].code && needs_support &&
        (!is_likely || !container.has_alternative(letters[i], reading->code)))
      continue;
    is_clear = is_clear && reading->is_clear;
    told[i - first] = reading->code;
    is_settled[i] = true;
  }
  if (told == word) return;
  // The shape of a worn stroke may deceive, and so may that of a word in another face, but hardly in just such a way
  // that it makes a word. Clear print can mean "ls" for "Is". After a number, a lone stroke is as likely to be a unit.
  constexpr std::size_t min_letters_of_sure_word = 3;
  const auto makes_word = [&](std::u16string_view text) {
    return is_listed(text, languages) || is_listed(text, {LANGUAGES::english});
  };
  const bool is_unit =
      word.size() == 1 && first > 1 && letters[first - 1].is_space() && ChrUIsDigit(letters[first - 2].code);
  const bool spoils_word = (!is_clear || word.size() >= min_letters_of_sure_word) && !is_unit &&
                           !stands_amid_signs(letters, first, end) && makes_word(word) && !makes_word(told);
  for (std::size_t i = first; i < end; ++i) {
    if (told[i - first] == letters[i].code) continue;
    if (spoils_word)
      is_settled[i] = false;
    else
      container.read_as(told[i - first], letters[i]);
  }
}

std::vector<bool> settle_by_shape(CLetterCont& container, const LanguageSet& languages, const CImage* grey) {
  const std::span<const LETTER> letters = container.GetText();
  const StrokeShapes shapes(letters, languages, grey);
  std::vector<bool> is_settled(letters.size());
  for (std::size_t first = 0, end = 0; first < letters.size(); first = end + 1) {
    end = first;
    while (end < letters.size() && ChrUIsAlpha(letters[end].code)) ++end;
    if (std::any_of(letters.begin() + first, letters.begin() + end, is_bare_stroke))
      settle_by_shape(first, end, shapes, container, languages, is_settled);
  }
  return is_settled;
}

// The stem of an i whose dot a neighbour has caught is no capital: "dIrectory". A figure is left, as in the "stud1o" of
// a password.
bool is_stem_of_i(std::span<const LETTER> letters, std::size_t index, const LanguageSet& languages) {
  const auto is_stem = [](const LETTER& letter) { return letter.code == u'I'; };
  if (!is_stem(letters[index]) || index == 0 || !ChrUIsLower(letters[index - 1].code)) return false;
  std::size_t first = index;
  while (first > 0 && ChrUIsAlNum(letters[first - 1].code)) --first;
  std::u16string word;
  for (std::size_t i = first; i < letters.size() && ChrUIsAlNum(letters[i].code); ++i) {
    if (i > first && !is_stem(letters[i]) && !ChrUIsLower(letters[i].code)) return false;
    word += i > first && is_stem(letters[i]) ? u'i' : letters[i].code;
  }
  const bool is_inside = index - first + 1 < word.size();
  if (!is_inside || word.size() < min_letters_of_name || !is_listed(word, languages)) return false;
  word[index - first] = u'l';
  return !is_listed(word, languages);
}

// As in "Kl. 10", "Pl. 4" and "Gl. 3". But "VI. 12" is a numeral, a year begins a sentence, and English has AI and BI.
bool ends_abbreviation(std::span<const LETTER> letters, std::size_t index, const LanguageSet& languages) {
  constexpr std::size_t max_figures = 3;
  if (index == 0 || index + 3 >= letters.size() || letters[index + 1].code != u'.' || !letters[index + 2].is_space())
    return false;
  const bool begins_word = index == 1 || letters[index - 2].is_space() || is_among(letters[index - 2].code, u"([");
  const bool is_english = languages.contains(LANGUAGES::english);
  const auto number = letters.subspan(index + 3);
  const auto end = std::ranges::find_if_not(number, [](const LETTER& letter) { return ChrUIsDigit(letter.code); });
  const std::size_t figures = end - number.begin();
  return begins_word && is_among(letters[index - 1].code, is_english ? u"FGKP" : u"ABFGKP") && figures > 0 &&
         figures <= max_figures;
}

// As in "6 l mleka" and "30 l/min". But "Art. 2 I" and "§ 5 I" name a paragraph, and "15 I 1990" is a date. English has
// "in 1995 I left", and in "1795-1880 I. Smith" it is an initial.
bool is_litre(std::span<const LETTER> letters, std::size_t index, const LanguageSet& languages) {
  const auto code_at = [&](std::size_t i) { return i < letters.size() ? letters[i].code : u' '; };
  if (index < 2 || !letters[index - 1].is_space() || !ChrUIsDigit(letters[index - 2].code)) return false;
  if (code_at(index + 1) == u'/') return ChrUIsLower(code_at(index + 2));
  if (!is_among(code_at(index + 1), u" ,;)") || languages.contains(LANGUAGES::english)) return false;
  if (ChrUIsDigit(code_at(index + 2))) return false;
  std::size_t number = index - 2;
  while (number > 0 && !letters[number].is_space()) --number;
  return number == 0 || !is_among(letters[number - 1].code, u".§");
}

// As in "S.r.l." and "s.l.", but not in "vol.I".
bool ends_small_abbreviation(std::span<const LETTER> letters, std::size_t index) {
  return index > 1 && index + 1 < letters.size() && letters[index - 1].code == u'.' &&
         ChrUIsLower(letters[index - 2].code) && (index == 2 || !ChrUIsAlpha(letters[index - 3].code)) &&
         !ChrUIsAlNum(letters[index + 1].code);
}

// As in "t. II, p. 25" and "III. Selim". The French and Italian "il" stands before no such sign.
bool is_numeral_before_sign(std::span<const LETTER> letters, std::size_t index) {
  return index > 0 && index + 2 < letters.size() && letters[index - 1].code == u'I' &&
         (index == 1 || is_among(letters[index - 2].code, before_word)) && is_among(letters[index + 1].code, u".,)") &&
         !ChrUIsAlNum(letters[index + 2].code);
}

// "III" was read as "Ill", which only English has. But "Ill.mo" is Italian.
bool is_in_numeral(std::span<const LETTER> letters, std::size_t index, const LanguageSet& languages) {
  constexpr std::size_t strokes_of_three = 3;
  std::size_t first = index;
  while (first > 0 && ChrUIsAlNum(letters[first - 1].code)) --first;
  std::size_t end = index;
  while (end < letters.size() && ChrUIsAlNum(letters[end].code)) ++end;
  const bool goes_on = end + 1 < letters.size() && letters[end].code == u'.' && ChrUIsAlNum(letters[end + 1].code);
  return end - first == strokes_of_three && !goes_on && letters[first].code == u'I' &&
         !languages.contains(LANGUAGES::english) &&
         std::all_of(letters.begin() + first, letters.begin() + end, is_bare_stroke);
}

// As in "700012" and "16h00".
bool is_one(std::span<const LETTER> letters, std::size_t index) {
  const auto is_figure = [&](std::size_t i) { return i < letters.size() && ChrUIsDigit(letters[i].code); };
  if (!is_bare_stroke(letters[index]) || !is_figure(index + 1)) return false;
  std::size_t first = index;
  while (first > 0 && ChrUIsAlNum(letters[first - 1].code)) --first;
  std::size_t end = index + 1;
  while (is_figure(end)) ++end;
  if (first == index)
    return end - first == 2 && end < letters.size() && letters[end].code == u'h' && is_figure(end + 1);
  const auto is_in_number = [](const LETTER& letter) { return ChrUIsDigit(letter.code); };
  return std::all_of(letters.begin() + first, letters.begin() + index, is_in_number) &&
         (end == letters.size() || !ChrUIsAlpha(letters[end].code));
}

}  // namespace

void settle_initial_strokes(CLetterCont& container, const LanguageSet& languages, const CImage* grey) {
  const std::span<LETTER> letters = container.GetText();
  for (std::size_t index = 0; index < letters.size(); ++index) {
    if (is_stem_of_i(letters, index, languages)) container.read_as(u'i', letters[index]);
    if (is_one(letters, index)) container.read_as(u'1', letters[index]);
  }
  const std::vector<bool> is_settled = settle_by_shape(container, languages, grey);
  for (std::size_t index = 0; index < letters.size(); ++index) {
    LETTER& stroke = letters[index];
    if (stroke.code == u'I' &&
        (is_elided_article(letters, index) || ends_chloride(letters, index) ||
         ends_abbreviation(letters, index, languages)) &&
        container.has_alternative(stroke, u'l'))
      container.read_as(u'l', stroke);
    if (stroke.style.has(LetterStyle::fixed_pitch) || is_settled[index]) continue;
    if (stroke.code == u'i') settle_dotless_i(letters, index, container);
    if (stroke.code == u'I' && container.has_alternative(stroke, u'l') &&
        (is_litre(letters, index, languages) || ends_small_abbreviation(letters, index))) {
      container.read_as(u'l', stroke);
      continue;
    }
    if (stroke.code == u'I') settle_inner_capital(letters, index, container, languages);
    if (stroke.code != u'l' || !container.has_alternative(stroke, u'I')) continue;
    if (stands_among_initials(letters, index) || follows_capitals_and_slash(letters, index) ||
        begins_second_part(letters, index, languages) || is_in_numeral(letters, index, languages) ||
        is_numeral_before_sign(letters, index)) {
      container.read_as(u'I', stroke);
      continue;
    }
    const std::u16string word = plain_word_at(letters, index);
    const char16_t before = sign_before(letters, index);
    if (word.size() < 2 || before == u'-') continue;
    const bool begins_sentence = is_among(before, u".!?");
    const bool is_long_enough = begins_sentence || word.size() >= min_letters_within_sentence;
    const bool begins_with_capital =
        is_long_enough && !is_listed(word, languages) &&
        (is_listed(u'i' + word.substr(1), languages) || is_name(letters, index, word, languages));
    if (begins_with_capital || is_english_with_capital(word, begins_sentence, languages))
      container.read_as(u'I', stroke);
  }
}

}  // namespace zelk::reader
