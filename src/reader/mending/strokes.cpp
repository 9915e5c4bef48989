#include "reader/mending/strokes.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"
#include "reader/mending/formulas.h"
#include "reader/mending/listed_words.h"
#include "reader/mending/stroke_shapes.h"

namespace zelk::reader {
namespace {

// What speaks for a reading and against it. The sum decides, and recognition has the last word in a tie.
namespace points {

constexpr int read = 4;          // recognition weighed all classifiers
constexpr int without_dot = -2;  // an "i" that was only chosen for the word that it makes
constexpr int not_offered = -4;  // which never thought of it
constexpr int clear = 4;         // a classifier hardly doubts it; but in sans serif type it takes an I for an l
constexpr int clear_one = 9;     // a flag is not so easily mistaken
constexpr int shape = 7;
constexpr int clear_shape = 10;
constexpr int own_print = 12;  // a 1 is just like those of the page's numbers, and a letter like its letters
// In typewriter faces the three differ, so that only a clear shape can change them.
constexpr int typed = 10;
constexpr int clear_typed = 24;
constexpr int own_typed_print = 40;
constexpr int never = -100;

constexpr int word = 8;
constexpr int english_word = 7;  // names and sentences of it turn up in every language
constexpr int short_word = 6;    // "In", but there are also an "ln" and an "ls"
constexpr int second_word = 14;  // "lineIndex", which no word with an l is like
constexpr int likely_second_word = 7;

constexpr int odd_start = -5;  // "lp", but also "ldap"
constexpr int odd = -6;        // hardly any word has such a letter there
constexpr int inner_capital = -9;
constexpr int very_odd = -12;
constexpr int one_in_word = -30;
constexpr int one_in_number = 5;
constexpr int one_before_figures = 4;  // but a code may begin with an I
constexpr int one_without_flag = -10;  // nothing saw a 1 in the strokes of "1,5l" and "I95"
constexpr int contraction = 24;        // "I'll"
constexpr int one_like_letter = 40;    // where the page's numbers show that its face has such a 1

}  // namespace points

constexpr std::u16string_view kinds = u"Il1i";
using PointsOfKinds = std::array<int, kinds.size()>;

// An i of which the classifiers saw so little has no dot, and was only chosen for the word that it makes.
constexpr int min_error_without_dot = 70;

// Of a word. More are shading, a rule or a bar code, and to weigh them all would take minutes.
constexpr std::size_t max_strokes = 16;

constexpr std::u16string_view before_word = u" (\"“‘„«";
constexpr std::u16string_view apostrophes = u"'’";

constexpr std::u16string_view never_after_l = u"bmnrtv";  // at the start of a word

bool is_other_figure(char16_t code) { return ChrUIsDigit(code) && code != u'1'; }

// Letters and figures without a sign between them.
struct Word {
  std::span<const LETTER> letters;  // of the page
  std::size_t first;
  std::size_t end;

  std::u16string text() const {
    std::u16string text;
    for (const LETTER& letter : letters.subspan(first, end - first)) text += letter.code;
    return text;
  }
  // The characters on both sides; the nearest is 1.
  char16_t before(std::size_t steps = 1) const { return first >= steps ? letters[first - steps].code : u' '; }
  char16_t after(std::size_t steps = 1) const {
    return end + steps <= letters.size() ? letters[end + steps - 1].code : u' ';
  }
  bool is_typed() const { return letters[first].style.has(LetterStyle::fixed_pitch); }
  bool follows_point() const { return is_one_of(before(), u".,") && ChrUIsDigit(before(2)); }
  bool precedes_point() const { return is_one_of(after(), u".,") && ChrUIsDigit(after(2)); }
  bool is_in_code() const { return before() == u'-' && ChrUIsUpper(before(2)); }  // as in "ROOT-I59"
  bool precedes_sign() const { return is_one_of(after(), u".,)") && !ChrUIsAlNum(after(2)); }

  // Where no dictionary helps.
  bool is_in_address() const { return is_one_of(before(), u"@.") || after() == u'@'; }
  // Not in an address, a path or a name with signs.
  bool stands_free() const {
    return (first == 0 || is_one_of(before(), before_word)) &&
           (is_one_of(after(), u" ,;:!?)\"'”’") || (after() == u'.' && !ChrUIsAlNum(after(2))));
  }
  // Up to the spaces around it, as "8.1-rc" for the 1 of "8.1-rc1".
  bool has_figure_beside(std::size_t at) const {
    const auto is_space = [](const LETTER& letter) { return letter.is_space(); };
    const auto start = std::find_if(letters.rend() - static_cast<std::ptrdiff_t>(first), letters.rend(), is_space);
    return std::any_of(
        start.base(), std::find_if(letters.begin() + static_cast<std::ptrdiff_t>(end), letters.end(), is_space),
        [&](const LETTER& letter) { return ChrUIsDigit(letter.code) && &letter != &letters[first + at]; });
  }
  // Or its cell.
  bool ends_line() const { return end >= letters.size() || letters[end].ends_line(); }
  bool fills_line() const { return ends_line() && (first == 0 || letters[first - 1].ends_line()); }
  // After a full stop, or at the start of a zone.
  bool begins_sentence() const {
    std::size_t at = first;
    while (at > 0 && letters[at - 1].zone == letters[first].zone && is_one_of(letters[at - 1].code, u" ()\"“”‘’")) --at;
    return at == 0 || letters[at - 1].zone != letters[first].zone || is_one_of(letters[at - 1].code, u".!?");
  }
  // After a hyphen at the end of a line, as the "lan" of "Dylan".
  bool continues_word() const { return first > 1 && letters[first - 1].ends_line() && letters[first - 2].code == u'-'; }
  // At the head of a zone or cell, and after a code or a word with a capital. Elsewhere a small letter is likelier.
  bool may_begin_with_capital() const {
    std::size_t at = first;
    while (at > 0 && is_one_of(letters[at - 1].code, before_word)) --at;
    if (at == 0 || letters[at - 1].zone != letters[first].zone || letters[at - 1].cell != letters[first].cell)
      return true;
    while (at > 0 && !letters[at - 1].is_space()) --at;
    return !ChrUIsLower(letters[at].code);
  }
};

// Of a word in full if the language lets it be written so, and of half that for a capital within a sentence.
int points_of_spelling(std::u16string_view text, const Word& word, LANGUAGES language, int full) {
  const EntryFlags spellings = spellings_of(text, language);
  if (text.size() == 2) full = points::short_word;
  if (std::ranges::none_of(text, ChrUIsUpper)) return spellings.has(EntryFlag::lower_case) ? full : 0;
  if (std::ranges::none_of(text, ChrUIsLower)) return !spellings.any() ? 0 : text.size() > 2 ? full : full / 2;
  if (!spellings.any() || std::ranges::any_of(text.substr(1), ChrUIsUpper)) return 0;
  if (!word.stands_free() || word.continues_word()) return 0;
  const bool is_plain =
      !spellings.has(EntryFlag::lower_case) || word.begins_sentence() || word.may_begin_with_capital();
  return is_plain ? full : full / 2;
}

bool is_listed_in_any(std::u16string_view word, const LanguageSet& languages) {
  return is_listed(word, languages) || is_listed(word, {LANGUAGES::english});
}

// As in "MyIndex", "VexiInk" and "UserId". But "Halons" is no "Ha" and "ions".
int points_of_two_words(std::u16string_view text, const LanguageSet& languages) {
  constexpr std::size_t min_letters = 3;
  constexpr std::size_t min_letters_of_both = 6;  // "Palva" is no "Pa" and "Iva"
  const auto second_at = std::adjacent_find(
      text.begin(), text.end(), [](char16_t before, char16_t after) { return ChrUIsLower(before) && after == u'I'; });
  if (second_at == text.end() || (text.size() < min_letters_of_both && ChrUIsUpper(text.front()))) return 0;
  const std::u16string_view first = text.substr(0, second_at + 1 - text.begin());
  const std::u16string_view second = text.substr(first.size());
  if (is_listed_in_any(std::u16string(first) + u'l' + std::u16string(second.substr(1)), languages)) return 0;
  const bool may_stand_alone = first.size() >= min_letters && is_listed_in_any(first, languages);
  if (second.size() < min_letters)
    return may_stand_alone && (second == u"Id" || second == u"Ip") ? points::likely_second_word : 0;
  if (!is_listed_in_any(second, languages)) return 0;
  if (is_one_of(second[1], never_after_l)) return points::second_word;
  return may_stand_alone && !is_one_of(second[1], u"aeioul") ? points::likely_second_word : 0;
}

// Of the letters, but for a number at their end, as in "Expression1".
int points_of_word(std::u16string_view text, const Word& word, const LanguageSet& languages) {
  constexpr std::size_t min_letters_before_number = 4;
  const std::size_t letters = std::ranges::find_if(text, ChrUIsDigit) - text.begin();
  if (letters < text.size() &&
      (letters < min_letters_before_number || std::ranges::any_of(text.substr(letters), ChrUIsAlpha)))
    return 0;
  text = text.substr(0, letters);
  if (text.size() < 2) return 0;
  int best = points_of_spelling(text, word, LANGUAGES::english, points::english_word);
  for (const LANGUAGES language : languages.list())
    best = std::max(best, points_of_spelling(text, word, language, points::word));
  return best == 0 ? points_of_two_words(text, languages) : best;
}

// As in "IIe siècle", which has no isle.
bool is_french_ordinal(std::u16string_view text) { return text == u"Ier" || text == u"IIe" || text == u"IIIe"; }

// As in "MkIV" and "PartIX". A mere "II" may as well be the end of "Hall".
bool is_numeral_at_end(std::u16string_view text) {
  return text.find_first_not_of(u"IVX") == text.npos && text.find_first_of(u"VX") != text.npos;
}

bool makes_formula(std::u16string_view text, std::size_t at, char16_t kind) {
  std::u16string formula(text);
  formula[at] = kind;
  return is_formula(formula);
}

int points_of_capital_i(std::u16string_view text, std::size_t at) {
  const std::u16string_view head = text.substr(0, at);
  const char16_t before = at > 0 ? text[at - 1] : u' ';
  const char16_t after = at + 1 < text.size() ? text[at + 1] : u' ';
  const bool has_count = std::ranges::any_of(text, ChrUIsDigit);
  const bool may_be_chloride = before == u'C' && (has_count || (at > 1 && ChrUIsLower(text[at - 2])));
  if (may_be_chloride && makes_formula(text, at, u'l')) return points::odd;  // "NaCl" and "CCl4", but "PCI"
  if (before != u'I' && after != u'I' && is_formula(text)) return 0;         // "AgI", but "CaII" is a "Call"
  const bool precedes_consonant = ChrUIsLower(after) && !is_one_of(after, u"aeiouy");
  if (head == u"Mac" || head == u"Mc") return precedes_consonant ? points::clear_shape : points::odd;  // "Maclean"
  if (ChrUIsLower(before) && is_numeral_at_end(text.substr(at))) return 0;
  if (ChrUIsLower(before))
    return ChrUIsLower(text.front()) && precedes_consonant ? points::odd / 2 : points::inner_capital;  // "getIdx"
  if (!ChrUIsUpper(before)) return 0;
  // As in "EBImage" and "KInfoCenter".
  const bool begins_part = precedes_consonant && (std::ranges::any_of(head.substr(0, at - 1), ChrUIsUpper) ||
                                                  std::ranges::any_of(text.substr(at + 1), ChrUIsUpper));
  const bool is_initial =
      after == u's' || !ChrUIsLower(after) || begins_part || is_french_ordinal(text);  // as in "URIs"
  return !is_initial ? points::odd : 0;
}

// As in "1,5l" and "l2 = 3", where the stroke is the only letter.
bool is_unit_or_variable(std::u16string_view text, std::size_t at, const Word& word) {
  const bool is_at_edge = (at == 0 && !word.follows_point()) || (at + 1 == text.size() && !word.precedes_point());
  return is_at_edge && !word.is_in_code() && std::ranges::count_if(text, ChrUIsAlpha) == 1;
}

int points_of_l(std::u16string_view text, std::size_t at, const Word& word, const LanguageSet& languages) {
  constexpr std::size_t min_letters = 4;  // "ls" and "ln" are commands
  const char16_t before = at > 0 ? text[at - 1] : u' ';
  const char16_t after = at + 1 < text.size() ? text[at + 1] : u' ';
  if (ChrUIsUpper(before)) {
    // Or before the figures of an account: "FI20 3456".
    const bool is_among_initials =
        ChrUIsUpper(after) || ChrUIsDigit(after) || (at > 1 && (after == u' ' || after == u's'));
    return is_among_initials && !is_formula(text) ? points::odd : 0;
  }
  const bool has_count = std::ranges::any_of(text, ChrUIsDigit);
  if (at > 0 && has_count && makes_formula(text, at, u'I')) return points::odd;  // "PbI2" and "NaIO4"
  const bool is_beside_figure = ChrUIsDigit(before) || ChrUIsDigit(after);
  const auto is_other_small_letter = [](char16_t code) {
    return ChrUIsLower(code) && !is_one_of(code, u"lh");
  };  // "16h00"
  if (is_beside_figure && !word.is_typed() && std::ranges::none_of(text, is_other_small_letter))
    return is_unit_or_variable(text, at, word) ? points::odd / 2 : points::very_odd;
  if (at > 0) return 0;
  if (ChrUIsUpper(after)) return points::odd;
  if (after == u'l') return text.size() >= min_letters && word.may_begin_with_capital() ? points::odd : 0;
  // No word begins so, but an l before a whole word may be a prefix, as in "lvalue", and many a command begins with
  // "ls".
  if (!is_one_of(after, u"bcdfghjkmnpqrtvwxz") || !word.stands_free() ||
      (text.size() < min_letters && !word.begins_sentence()))
    return 0;
  return is_listed(text.substr(1), languages) ? 0 : points::odd_start;
}

// Among figures, at the head of "1ull" and at the end of "x1".
int points_of_one(std::u16string_view text, std::size_t at, const Word& word, const LanguageSet& languages) {
  constexpr auto max_letters = 3;
  // The number at the end of "value51" stays one.
  const std::size_t letters_end = std::ranges::find_if(text.substr(at), ChrUIsAlpha) == text.substr(at).end()
                                      ? text.size()
                                      : text.find_last_not_of(u"0123456789");
  std::u16string with_l(text);
  std::replace(with_l.begin(), with_l.begin() + static_cast<std::ptrdiff_t>(letters_end), u'1', u'l');
  if (with_l.find_first_not_of(u'l') != with_l.npos && points_of_word(with_l, word, languages) > 0)
    return points::one_in_word;
  if (text.size() == 1)
    return is_one_of(word.after(), apostrophes) && ChrUIsAlpha(word.after(2)) ? points::one_in_word : 0;
  const bool is_at_head = std::ranges::all_of(text.substr(0, at), ChrUIsDigit);
  const bool is_short = text.size() == 2 || (is_at_head && std::ranges::count_if(text, ChrUIsAlpha) <= max_letters);
  if (is_short || word.has_figure_beside(at)) return 0;
  return std::ranges::any_of(text, ChrUIsLower) ? points::very_odd : points::odd;  // "OX1"
}

// How well the letter or figure suits its neighbours.
int points_of_place(std::u16string_view text, std::size_t at, const Word& word, const LanguageSet& languages) {
  switch (text[at]) {
    case u'I':
      return points_of_capital_i(text, at);
    case u'l':
      return points_of_l(text, at, word, languages);
    case u'1':
      return points_of_one(text, at, word, languages);
    default:
      return 0;
  }
}

// As in "6 l mleka". But "Art. 2 I" and "§ 5 I" name a paragraph, "15 I 1990" is a date, and English has "in 1995 I
// left".
bool is_after_amount(const Word& word, const LanguageSet& languages) {
  if (word.fills_line() || word.before() != u' ' || !ChrUIsDigit(word.before(2)) || !is_one_of(word.after(), u" ,;)") ||
      (ChrUIsDigit(word.after(2)) && !word.ends_line()) || languages.contains(LANGUAGES::english))
    return false;
  std::size_t steps = 2;
  while (word.before(steps) != u' ') ++steps;
  return !is_one_of(word.before(steps + 1), u".§");
}

// As in "I'm", "I'd", "I've" and "I'll", but not in "l'a", "l'on" and "l'Iliade".
bool is_english_contraction(const Word& word) {
  const char16_t first = ChrUConv2Lower(word.after(2));
  const char16_t second = ChrUConv2Lower(word.after(3));
  if (ChrUIsAlpha(second) && ChrUIsAlpha(word.after(4))) return false;
  return ChrUIsAlpha(second)
             ? (first == u'v' && second == u'e') || (is_one_of(first, u"il") && is_one_of(second, u"il"))
             : is_one_of(first, u"md");
}

// What the signs around a lone stroke ask for, if anything.
std::optional<char16_t> letter_amid_signs(const Word& word, const LanguageSet& languages) {
  const char16_t before = word.before();
  const char16_t after = word.after();
  if (is_one_of(after, apostrophes) && ChrUIsAlpha(word.after(2))) return is_english_contraction(word) ? u'I' : u'l';
  if (after == u'/' && ChrUIsAlpha(word.after(2))) return ChrUIsUpper(word.after(2)) ? u'I' : u'l';  // "I/O", "l/min"
  if (before == u'/') {  // "PL/I", but "mg/l", "IU/l" and "5 DM/l"
    const bool follows_name =
        ChrUIsUpper(word.before(2)) && word.before(2) != u'U' && ChrUIsUpper(word.before(3)) && word.before(4) == u' ';
    return follows_name && !ChrUIsDigit(word.before(5)) ? u'I' : u'l';
  }
  const bool ends_abbreviation = before == u'.' && ChrUIsLower(word.before(2)) && !ChrUIsAlpha(word.before(3));
  if ((ends_abbreviation && !ChrUIsAlNum(word.after(2))) || is_after_amount(word, languages)) return u'l';  // "S.r.l."
  if (after == u'.' && word.after(2) == u' ' && ChrUIsUpper(word.after(3))) return u'I';  // "I. Murat"
  return std::nullopt;
}

// Of a word that is hardly more than strokes.
int points_of_setting(std::u16string_view text, const Word& word, const LanguageSet& languages) {
  if (text == u"ll" && is_one_of(word.before(), apostrophes)) return points::contraction;  // "I'll"
  if (is_french_ordinal(text) && languages.contains(LANGUAGES::french)) return points::word;
  // The French and Italian "il" stands before no such sign, unlike the numeral of "t. II, p. 25". Only English has
  // "ill", but "Ill.mo" is Italian.
  const bool is_cut_short = word.after() == u'.' && !word.precedes_sign();
  const bool is_numeral =
      ((text == u"Il" || text == u"il") && word.precedes_sign()) ||
      ((text == u"Ill" || text == u"ill") && !languages.contains(LANGUAGES::english) && !is_cut_short);
  if (is_numeral) return points::very_odd;
  if (text != u"I" && text != u"l") return 0;
  return letter_amid_signs(word, languages) == text.front() ? -points::very_odd : 0;
}

// Calls `visit` for each word of the page.
template <class Visit>
void for_each_word(std::span<const LETTER> letters, Visit visit) {
  for (std::size_t first = 0, end = 0; first < letters.size(); first = end + 1) {
    end = first;
    while (end < letters.size() && ChrUIsAlNum(letters[end].code)) ++end;
    if (end > first) visit(Word{letters, first, end});
  }
}

// In some faces, such as those of inscriptions, a 1 looks like an I, and that shows inside the page's numbers. At their
// ends a stroke may be a letter: "I48" is a code, and "50l" an amount.
bool has_ones_like_letters(std::span<const LETTER> letters) {
  constexpr int min_figures = 2;
  constexpr std::ptrdiff_t min_strokes = 3;
  constexpr double min_share = 0.25;
  std::ptrdiff_t ones = 0;
  std::ptrdiff_t strokes = 0;
  for_each_word(letters, [&](const Word& word) {
    const std::u16string text = word.text();
    const auto is_stroke = [](char16_t code) { return is_one_of(code, u"Il"); };
    if (std::ranges::count_if(text, is_other_figure) < min_figures ||
        !std::ranges::all_of(text, [&](char16_t code) { return ChrUIsDigit(code) || is_stroke(code); }))
      return;
    const std::u16string_view inside = std::u16string_view(text).substr(1, text.size() - 2);
    ones += std::ranges::count(inside, u'1');
    strokes += std::ranges::count_if(inside, is_stroke);
  });
  return strokes >= min_strokes && min_share * ones < strokes;
}

class StrokeJudge {
 public:
  StrokeJudge(CLetterCont& container, const LanguageSet& languages, const CImage* grey, const CImage* bilevel)
      : container_(container),
        languages_(languages),
        shapes_(container.GetText(), languages, grey, bilevel),
        has_ones_like_letters_(has_ones_like_letters(container.GetText())) {}

  void settle(const Word& word) {
    const std::u16string read = word.text();
    const std::vector<std::size_t> strokes = strokes_of(word, read);
    if (strokes.empty() || strokes.size() > max_strokes) return;
    const bool may_be_number = read.size() > 1 && std::ranges::any_of(read, ChrUIsDigit) &&
                               read.find_first_not_of(u"0123456789hIl") == read.npos;
    std::vector<PointsOfKinds> seen;
    for (const std::size_t at : strokes)
      seen.push_back(points_of_sight(word.letters[word.first + at], may_be_number, at > 0 && !word.is_in_address()));

    const auto points_of = [&](std::u16string_view text) {
      int sum = points_of_word(text, word, languages_) + points_of_setting(text, word, languages_);
      for (std::size_t i = 0; i < strokes.size(); ++i) {
        sum += seen[i][kinds.find(text[strokes[i]])] + points_of_place(text, strokes[i], word, languages_);
        if (text[strokes[i]] == u'1') sum += points_of_number(text, strokes[i], word, may_be_number);
      }
      return sum;
    };
    std::u16string best = read;
    int most_points = points_of(read);
    const auto offer = [&](std::u16string text) {
      const int sum = points_of(text);
      if (sum <= most_points) return;
      best = std::move(text);
      most_points = sum;
    };
    std::u16string as_seen = read;
    for (std::size_t i = 0; i < strokes.size(); ++i)
      as_seen[strokes[i]] = kinds[std::ranges::max_element(seen[i]) - seen[i].begin()];
    offer(std::move(as_seen));
    for (const char16_t kind : std::u16string_view(u"Il1")) {  // numerals and numbers
      std::u16string text = read;
      for (const std::size_t at : strokes) text[at] = kind;
      offer(std::move(text));
    }
    for (const std::size_t at : strokes) {
      for (const char16_t kind : kinds) {
        // The stem of an i whose dot a neighbour has caught is no capital: "dIrectory".
        const bool may_be_i = read[at] == u'i' || (read[at] == u'I' && at > 0 && ChrUIsLower(best[at - 1]));
        if (kind == u'i' && !may_be_i) continue;
        for (std::u16string text : {read, best}) {
          text[at] = kind;
          offer(std::move(text));
        }
      }
    }
    for (const std::size_t at : strokes) {
      if (best[at] != read[at]) container_.read_as(best[at], container_.GetText()[word.first + at]);
    }
  }

 private:
  // A 1 is not in question, unless it stands where an l may or looks like a letter. Among figures, as in "5l" with
  // serifs and the "l2" and "1l" of listings, a classifier must see the l, too.
  std::vector<std::size_t> strokes_of(const Word& word, std::u16string_view read) const {
    const bool has_letter = std::ranges::any_of(read, ChrUIsAlpha);
    const bool follows_amount = !word.fills_line() && word.before() == u' ' &&
                                (ChrUIsDigit(word.before(2)) || word.before(2) == u'.') &&
                                is_one_of(word.after(), u" ,;)");
    const bool is_elided = is_one_of(word.after(), apostrophes) && ChrUIsAlpha(word.after(2));
    std::vector<std::size_t> strokes;
    for (std::size_t at = 0; at < read.size(); ++at) {
      const LETTER& letter = word.letters[word.first + at];
      const bool has_no_dot = letter.error_estimate() >= min_error_without_dot;
      if (is_one_of(read[at], u"Il") || (read[at] == u'i' && has_no_dot) ||
          (read == u"1" && (follows_amount || is_elided)) ||
          (read[at] == u'1' && (has_letter || read.size() == 1 || letter.clear_reading == u'l') &&
           looks_like_letter(letter)))
        strokes.push_back(at);
    }
    return strokes;
  }

  bool looks_like_letter(const LETTER& letter) const {
    const std::u16string_view own_print = shapes_.own_print_of(letter);
    return !own_print.empty() && own_print != u"1";
  }

  // What the stroke looks like, whatever stands beside it.
  PointsOfKinds points_of_sight(const LETTER& letter, bool may_be_number, bool may_lack_dot) const {
    const bool is_typed = letter.style.has(LetterStyle::fixed_pitch);
    const std::u16string_view own_print = shapes_.own_print_of(letter);
    const auto shape = is_typed || letter.code == u'1' ? std::nullopt : shapes_.reading_of(letter);
    PointsOfKinds sums{};
    for (std::size_t i = 0; i < kinds.size(); ++i) {
      const char16_t kind = kinds[i];
      const bool is_clear = letter.clear_reading == kind;
      if (letter.code == kind) {
        sums[i] += kind == u'i' && !may_lack_dot ? points::without_dot : points::read + (is_typed ? points::typed : 0);
      } else if (is_typed && !is_clear && letter.code != u'1' && !(kind == u'1' && may_be_number)) {
        sums[i] += points::never;
      } else if (!container_.has_alternative(letter, kind) && !(kind == u'1' && may_be_number)) {
        sums[i] += points::not_offered;
      }
      if (is_clear) sums[i] += is_typed ? points::clear_typed : kind == u'1' ? points::clear_one : points::clear;
      if (is_one_of(kind, own_print)) sums[i] += is_typed ? points::own_typed_print : points::own_print;
      if (kind == u'1' && letter.code != u'1' && !is_clear && !may_be_number && own_print != u"1")
        sums[i] += points::one_in_word;
      // It tells I and l apart, but says nothing against a 1.
      if (shape && (shape->code == kind || kind == u'1'))
        sums[i] += shape->is_clear ? points::clear_shape : points::shape;
    }
    return sums;
  }

  // But a code may begin with a letter.
  int points_of_number(std::u16string_view text, std::size_t at, const Word& word, bool may_be_number) const {
    const bool follows_figure = at > 0 ? ChrUIsDigit(text[at - 1]) : word.follows_point();
    const bool precedes_figure = at + 1 < text.size() ? ChrUIsDigit(text[at + 1]) : word.precedes_point();
    const int sum = has_ones_like_letters_ && (follows_figure || precedes_figure) ? points::one_like_letter : 0;
    if (!may_be_number || word.is_in_code()) return sum;
    const bool is_inside = (follows_figure && precedes_figure) || text.find(u'h') != text.npos;  // "16h00"
    return sum + (at > 0 ? points::one_in_number : points::one_before_figures) +
           (!is_inside && lacks_flag(word.letters[word.first + at]) ? points::one_without_flag : 0);
  }

  bool lacks_flag(const LETTER& stroke) const {
    if (stroke.code == u'1' || stroke.clear_reading == u'1') return false;
    return is_one_of(stroke.clear_reading, u"Il") || !container_.has_alternative(stroke, u'1');
  }

  CLetterCont& container_;
  const LanguageSet& languages_;
  StrokeShapes shapes_;
  bool has_ones_like_letters_;
};

}  // namespace

void settle_strokes(CLetterCont& container, const LanguageSet& languages, const CImage* grey, const CImage* bilevel) {
  StrokeJudge judge(container, languages, grey, bilevel);
  for_each_word(container.GetText(), [&](const Word& word) { judge.settle(word); });
}

}  // namespace zelk::reader
