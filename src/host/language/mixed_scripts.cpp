// "pay" may be spelt wholly in Cyrillic letters. Its script is that of the rest of its token, as in "example.co.uk", or
// of what it must be, such as a Roman numeral. Else the shapes of its letters, the dictionaries and the words beside it
// in the sentence are weighed against each other.

#include "host/language/mixed_scripts.h"

#include <algorithm>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "host/language/alphabets.h"
#include "host/language/among.h"
#include "host/language/character_classes.h"
#include "host/language/correction.h"

namespace zelk {
namespace {

using namespace std::string_view_literals;

enum class WordScript { latin, own };

// What stands between the spaces around that place.
std::u16string_view token_at(std::u16string_view text, std::size_t at) {
  const std::size_t before = text.find_last_of(u" \n"sv, at);
  const std::size_t start = before == text.npos ? 0 : before + 1;
  return text.substr(start, text.find_first_of(u" \n"sv, at) - start);
}

// As the "5db0-b783" of a hash, a key like "55B3S" or an address like "65:3c:27:68". What resembles a З is a 3 there,
// and what exists in both scripts a Latin letter.
bool is_code_token(LANGUAGES language, std::u16string_view token) {
  constexpr int fewest_parts = 4;  // where no letter is clear
  int figures = 0;
  int threes = 0;
  int latin_letters = 0;
  int parts = 1;
  for (const char16_t ch : token) {
    figures += ChrUIsDigit(ch);
    threes += among(u"Зз", ch);
    parts += among(u":-", ch);
    if (!ChrUIsAlpha(ch) || has_twin(language, ch) || among(u"Зз", ch)) continue;
    if (!is_latin_letter(ch)) return false;
    ++latin_letters;
  }
  return (latin_letters > 0 && figures + threes > 0) || (parts >= fewest_parts && figures > 0);
}

class MixedText {
 public:
  MixedText(LANGUAGES language, const KnownWords& known, const IsItalic& is_italic, std::u16string& text)
      : language_(language), known_(known), is_italic_(is_italic), text_(text) {}

  void settle() {
    find_runs();
    std::ranges::replace(text_, u'\n', u' ');
    for (std::size_t i = 0; i + 1 < runs_.size(); ++i) {
      numbered_items_ += runs_[i].may_be_numeral && runs_[i].end - runs_[i].start > 1 && gap_after(i) == u". " &&
                         ChrUIsUpper(text_[runs_[i + 1].start]);
    }
    for (std::size_t i = 0; i < runs_.size(); ++i) {
      if (!runs_[i].is_clear) runs_[i].script = script_of_ambiguous(i);
    }
    for (const Run& run : runs_) {
      // What a З was read for, as in "rc3", kept the letters beside it from being unified.
      const bool is_mixed = run.is_clear && is_code_token(language_, token_at(text_, run.start));
      if (run.script && (!run.is_clear || is_mixed)) write(run, *run.script);
    }
    for (std::size_t i = 0; i < runs_.size(); ++i) {
      if (is_numeral_with_stroke(i))
        std::replace(text_.begin() + runs_[i].start, text_.begin() + runs_[i].end, u'l', u'I');
    }
  }

 private:
  struct Run {  // of letters
    std::size_t start;
    std::size_t end;
    bool is_clear;
    bool may_be_numeral;  // a Roman one
    std::ptrdiff_t line;
    std::optional<WordScript> script;
  };

  void find_runs() {
    for (auto start = text_.begin(); (start = std::find_if(start, text_.end(), ChrUIsAlpha)) != text_.end();) {
      const auto end = std::find_if_not(start, text_.end(), ChrUIsAlpha);
      const std::u16string_view letters(start, end);
      const auto clear = std::ranges::find_if(letters, [&](char16_t letter) { return !has_twin(language_, letter); });
      Run run{static_cast<std::size_t>(start - text_.begin()),
              static_cast<std::size_t>(end - text_.begin()),
              clear != letters.end(),
              false,
              std::count(text_.begin(), start, u'\n'),
              std::nullopt};
      run.may_be_numeral = spelt(run, WordScript::latin).find_first_not_of(u"IVX") == std::u16string::npos;
      numerals_ += run.may_be_numeral && run.end - run.start > 1;
      if (run.is_clear) run.script = is_latin_letter(*clear) ? WordScript::latin : WordScript::own;
      runs_.push_back(run);
      text_balance_ += leaning_of(run);
      line_balances_.resize(run.line + 1);
      line_balances_[run.line] += leaning_of(run);
      has_latin_option_ |= run.script == WordScript::latin && (follows_leading(u'-', run) || follows_two_dashes(run));
      start = end;
    }
  }

  std::u16string_view letters_of(const Run& run) const {
    return std::u16string_view(text_).substr(run.start, run.end - run.start);
  }

  // What parts the run from the next one.
  std::u16string_view gap_after(std::size_t index) const {
    const std::size_t start = runs_[index].end;
    return std::u16string_view(text_).substr(start, runs_[index + 1].start - start);
  }

  std::u16string spelt(const Run& run, WordScript script) const {
    std::u16string word(letters_of(run));
    for (char16_t& letter : word)
      letter = script == WordScript::latin ? close_latin_twin(language_, letter) : close_twin_in(language_, letter);
    return word;
  }

  void write(const Run& run, WordScript script) {
    text_.replace(run.start, run.end - run.start, is_degree(run) ? u"C" : spelt(run, script));
  }

  std::optional<WordScript> script_of_ambiguous(std::size_t index) const {
    const Run& run = runs_[index];
    if (const auto script = script_of_token(index)) return script;
    const std::u16string latin = spelt(run, WordScript::latin);
    if (is_degree(run) || numbers_item(index)) return WordScript::latin;
    if (const auto script = script_of_name_after(index)) return script;
    // That "a" is an English word says nothing of the "Α.Ε." of a Greek company.
    const bool is_word = !begins_initials(index);
    const bool is_known_latin = is_word && known_.in_latin(latin);
    const bool is_known_own = is_word && known_.in_own_script(spelt(run, WordScript::own));
    const int seen = balance_of_close_twins(run);
    if (is_ending_of_latin_word(index)) return WordScript::own;
    if (is_code_token(language_, token_at(text_, run.start))) return WordScript::latin;
    if (is_numeral(index)) return WordScript::latin;
    // "m2", and "v1.0" on a Greek page. To the classifiers an "m" is the "т" of italics.
    if ((seen < 0 || latin == u"m" || latin == u"v") && is_digit(run.end)) return WordScript::latin;
    if (seen <= 0 && !is_known_own && (is_code(run, latin) || is_file_ending(run))) return WordScript::latin;
    if (is_axis(run, latin) || is_variable(run) || is_coordinate(run, latin) || is_option(run, is_known_own)) {
      return WordScript::latin;
    }
    if (const auto script = script_beside_slash(index)) return script;
    if (!is_known_latin && is_beside_own_capitals(index)) return WordScript::own;
    if (is_known_latin == is_known_own && ((!is_known_own && is_acronym(latin)) || is_part_of_latin_token(index)))
      return WordScript::latin;

    // No witness is certain. Nearly any two letters are a word of some language, so that "cm" is no reason to doubt the
    // "ст." of a Russian sentence.
    const int sentence = std::clamp(sentence_balance(index), -1, 1);
    int balance = (is_known_latin || is_known_own ? 1 : 2) * seen + sentence;
    if (is_known_own && !is_known_latin) balance += ChrUIsUpper(latin.back()) ? 1 : 2;
    if (is_known_latin && !is_known_own) balance -= may_be_abbreviation(run) ? 1 : 2;
    if (balance == 0) balance = sentence;
    if (balance == 0) return std::nullopt;
    return balance < 0 ? WordScript::latin : WordScript::own;
  }

  // What the classifiers made of the letters that resemble their twins only in italics: an upright "m" is no "т".
  // Positive for the page's own script.
  int balance_of_close_twins(const Run& run) const {
    int balance = 0;
    for (std::size_t at = run.start; at < run.end; ++at) {
      const char16_t letter = text_[at];
      if (latin_twin(letter) != look_alike_in(language_, letter)) continue;
      const bool is_open = is_italic_ && is_italic_(at) && (language_ != LANGUAGES::greek || among(u"aα", letter));
      if (!is_open) balance += is_latin_letter(letter) ? -1 : 1;
    }
    return std::clamp(balance, -2, 2);
  }

  // As "ст." and the Greek numbers "α)" and "Α΄".
  bool may_be_abbreviation(const Run& run) const {
    const std::size_t length = run.end - run.start;
    if (length == 1 && is_digit(run.start - 1)) return true;  // "3α"
    return run.end < text_.size() && among(u".)΄'´’", text_[run.end]) &&
           (length == 1 || (length == 2 && ChrUIsLower(text_[run.end - 1])));
  }

  bool is_degree(const Run& run) const {
    return run.end - run.start == 1 && run.start > 0 && text_[run.start - 1] == u'°' &&
           ChrUConv2Lower(latin_twin(text_[run.start])) == u'c';
  }

  // As the "II" of "Том II" and the "I" of "Дія I.", but not the Ukrainian word "І" or an initial.
  bool is_numeral(std::size_t index) const {
    const Run& run = runs_[index];
    if (!run.may_be_numeral || run.end - run.start > 1) return run.may_be_numeral;
    const bool is_ten = latin_twin(text_[run.start]) == u'X';
    if (is_ten && numerals_ == 0) return false;
    if (is_initial(run) && index + 1 < runs_.size() && is_initial(runs_[index + 1])) return false;
    if (joins_capitals(index)) return false;
    return run.end == text_.size() || among(u".,;:)-–—", text_[run.end]) ||
           (!is_ten && index > 0 && gap_after(index - 1) == u" ");
  }

  // As "Ill" for "III": in sans serif type an l is the shape of the numeral, and among words of another script that of
  // a Latin word.
  bool is_numeral_with_stroke(std::size_t index) const {
    const std::u16string_view letters = letters_of(runs_[index]);
    return letters.size() > 1 && letters.find_first_not_of(u"IVXl") == letters.npos && among(letters, u'l') &&
           sentence_balance(index) > 0;
  }

  // As the Ukrainian word in "ВІЙНА І МИР".
  bool joins_capitals(std::size_t index) const {
    return index > 0 && index + 1 < runs_.size() && gap_after(index - 1) == u" " && gap_after(index) == u" " &&
           is_in_capitals(runs_[index - 1]) && is_in_capitals(runs_[index + 1]);
  }

  // As in "I. Кравець" where "XIV. Бондаренко" stands, too.
  bool numbers_item(std::size_t index) const {
    return numbered_items_ > 1 && runs_[index].may_be_numeral && index + 1 < runs_.size() && gap_after(index) == u". ";
  }

  // "uk" in "example.co.uk", and the "t" of "don't".
  std::optional<WordScript> script_of_token(std::size_t index) const {
    const auto joined = [&](std::size_t left) {
      return std::ranges::all_of(gap_after(left), [](char16_t ch) { return among(u".,@_'’", ch) || ChrUIsDigit(ch); });
    };
    if (index > 0 && runs_[index - 1].script && joined(index - 1)) return runs_[index - 1].script;
    for (std::size_t next = index; next + 1 < runs_.size() && joined(next); ++next) {
      if (runs_[next + 1].is_clear) return runs_[next + 1].script;
    }
    return std::nullopt;
  }

  bool is_initial(const Run& run) const {
    return run.end - run.start == 1 && ChrUIsUpper(text_[run.start]) && !is_digit(run.start - 1) &&
           run.end < text_.size() && text_[run.end] == u'.';
  }

  bool begins_initials(std::size_t index) const {
    return is_initial(runs_[index]) && index + 1 < runs_.size() && gap_after(index) == u"." &&
           is_initial(runs_[index + 1]);
  }

  // Of "Петров" for the initials in "Х. А. Петров", and of "Smith" for those in "A. Smith". The "X" of "Mac OS X." is
  // none.
  std::optional<WordScript> script_of_name_after(std::size_t index) const {
    if (index > 0 && gap_after(index - 1) == u" " && runs_[index - 1].script == WordScript::latin &&
        runs_[index - 1].line == runs_[index].line)
      return is_initial(runs_[index]) ? runs_[index - 1].script : std::nullopt;
    while (index + 1 < runs_.size() && is_initial(runs_[index]) &&
           (gap_after(index) == u"." || gap_after(index) == u". ")) {
      ++index;
      if (ChrUIsLower(text_[runs_[index].start])) return std::nullopt;
      if (runs_[index].is_clear) return runs_[index].script;
    }
    return std::nullopt;
  }

  // As the "to" in "many-to-one". But in "IP-адрес" either part has a script of its own.
  bool is_part_of_latin_token(std::size_t index) const {
    const auto parted = [&](std::size_t left) { return among(gap_after(left), u' '); };
    std::size_t first = index;
    while (first > 0 && !parted(first - 1)) --first;
    std::size_t last = index;
    while (last + 1 < runs_.size() && !parted(last)) ++last;
    const auto token = std::span(runs_).subspan(first, last + 1 - first);
    const auto has = [&](WordScript script) {
      return std::ranges::any_of(token, [&](const Run& run) { return run.is_clear && run.script == script; });
    };
    return has(WordScript::latin) && !has(WordScript::own);
  }

  // As the "x1" of a point.
  bool is_coordinate(const Run& run, std::u16string_view latin) const {
    return (latin == u"x" || latin == u"y") && !is_digit(run.start - 1) && is_digit(run.end) && !is_digit(run.end + 1);
  }

  // As the "Y" in "X, Y". At the beginning of a sentence it is a word in many languages, and before a stop an initial.
  bool is_axis(const Run& run, std::u16string_view latin) const {
    if (latin != u"X" && latin != u"Y") return false;
    const std::size_t before = run.start == 0 ? text_.npos : text_.find_last_not_of(u' ', run.start - 1);
    const bool begins = before == text_.npos || !(ChrUIsAlNum(text_[before]) || text_[before] == u',');
    return !begins && (run.end == text_.size() || text_[run.end] != u'.');
  }

  // As the "a" in "a < 5".
  bool is_variable(const Run& run) const {
    const std::size_t next = text_.find_first_not_of(u' ', run.end);
    return run.end - run.start == 1 && ChrUIsLower(text_[run.start]) && next != text_.npos &&
           among(u"<>≤≥≠≈", text_[next]);
  }

  bool is_digit(std::size_t at) const { return at < text_.size() && ChrUIsDigit(text_[at]); }

  // A name with a counter, as "xx01" and "MP3", a length as "32px", a number as "0x37", a name like "MyToto", or the
  // beginning of a formula, as "H2O" and "CaCO3".
  bool is_code(const Run& run, std::u16string_view latin) const {
    if (latin == u"x" && run.start > 0 && text_[run.start - 1] == u'0') return is_digit(run.end);
    if (latin == u"pH") return true;
    if (latin == u"C") return among(u"+#", run.end < text_.size() ? text_[run.end] : u' ');
    const bool is_capital = ChrUIsUpper(latin.back());
    if (is_capital && is_digit(run.end) && run.end + 1 < text_.size() && ChrUIsUpper(text_[run.end + 1])) return true;
    if (latin.size() < 2) return false;
    if (std::ranges::all_of(latin, ChrUIsUpper)) return is_digit(run.end) && latin != u"CO";
    const auto inner_capital = std::ranges::adjacent_find(
        latin, [](char16_t left, char16_t right) { return ChrUIsLower(left) && ChrUIsUpper(right); });
    return (inner_capital != latin.end() && (latin.size() > longest_acronym || is_digit(run.end))) ||
           (std::ranges::all_of(latin, ChrUIsLower) && (is_digit(run.start - 1) || is_digit(run.end)));
  }

  // Whether a token begins with `mark` and then the run.
  bool follows_leading(char16_t mark, const Run& run) const {
    return run.start > 0 && text_[run.start - 1] == mark &&
           (run.start == 1 || among(u" \"'“”„‚‘’«([", text_[run.start - 2]));
  }

  // As in "--help".
  bool follows_two_dashes(const Run& run) const {
    return std::u16string_view(text_).substr(0, run.start).ends_with(u"--");
  }

  // As in "-p". But some write speech as "-А ты?", and "-а" may be an ending, unless the text has clear options, too.
  bool is_option(const Run& run, bool is_known_own) const {
    if (run.end - run.start != 1 || !follows_leading(u'-', run)) return false;
    const bool is_quoted = run.start > 1 && text_[run.start - 2] != u' ';
    return is_quoted || !is_known_own || has_latin_option_;
  }

  // As in ".exe".
  bool is_file_ending(const Run& run) const { return ChrUIsLower(text_[run.start]) && follows_leading(u'.', run); }

  // As the "а" in "Firefox-а" and in "„Firefox“-а".
  bool is_ending_of_latin_word(std::size_t index) const {
    const Run& run = runs_[index];
    if (index == 0) return false;
    const std::u16string_view gap = gap_after(index - 1);
    const bool is_joined = gap == u"-" || (gap.size() == 2 && gap[1] == u'-' && among(u"“”»\"", gap[0]));
    return is_joined && run.end - run.start == 1 && among(u"aeiouy", close_latin_twin(language_, text_[run.start])) &&
           runs_[index - 1].script == WordScript::latin && runs_[index - 1].end - runs_[index - 1].start > 1 &&
           (run.end == text_.size() || !(text_[run.end] == u'-' || is_digit(run.end))) && sentence_balance(index) > 0;
  }

  // As of the "IP" in "TCP/IP", the "y" in "y/N" and the "а" in "а/я".
  std::optional<WordScript> script_beside_slash(std::size_t index) const {
    constexpr std::size_t longest = 2;
    if (runs_[index].end - runs_[index].start > longest) return std::nullopt;
    if (index > 0 && gap_after(index - 1) == u"/" && runs_[index - 1].is_clear) return runs_[index - 1].script;
    if (index + 1 < runs_.size() && gap_after(index) == u"/" && runs_[index + 1].is_clear)
      return runs_[index + 1].script;
    return std::nullopt;
  }

  // A whole word.
  bool is_in_capitals(const Run& run) const {
    return run.end - run.start > 1 && std::ranges::all_of(letters_of(run), ChrUIsUpper);
  }

  // As an unknown name in "ПЕТРОВ ОСТАП". In "ТЕЛЕФОН SAMSUNG НЕ РАБОТАЕТ" a Latin name says nothing of the word
  // beside it.
  bool is_beside_own_capitals(std::size_t index) const {
    const auto is_own = [&](const Run& run) {
      return run.is_clear && run.script == WordScript::own && is_in_capitals(run);
    };
    return is_in_capitals(runs_[index]) &&
           ((index > 0 && gap_after(index - 1) == u" " && is_own(runs_[index - 1])) ||
            (index + 1 < runs_.size() && gap_after(index) == u" " && is_own(runs_[index + 1])));
  }

  static constexpr std::size_t longest_acronym = 5;  // beyond that it is rather a heading

  // Such as "HTTP" and "TCP".
  static bool is_acronym(std::u16string_view latin) {
    constexpr std::size_t shortest = 3;  // "ОС" is as common as "OS"
    return latin.size() >= shortest && latin.size() <= longest_acronym && std::ranges::all_of(latin, ChrUIsUpper);
  }

  // Positive for a word that is clearly or, with an upright "m" or "т", probably in the page's own script, negative for
  // one in Latin letters.
  int leaning_of(const Run& run) const {
    if (run.may_be_numeral) return 0;
    if (!run.script) return std::clamp(balance_of_close_twins(run), -1, 1);
    return (run.is_clear ? 2 : 1) * (run.script == WordScript::own ? 1 : -1);
  }

  // How many of the words around it in its sentence are in the page's own script rather than in Latin letters. Those of
  // its line come first, since the next one of a table or a list may be in another script. A sentence that can be spelt
  // wholly in either, as "HOT TOMATO", follows the rest of the text.
  int sentence_balance(std::size_t index) const {
    constexpr std::size_t reach = 8;
    int on_line = 0;
    int elsewhere = 0;
    const auto count = [&](const Run& run) {
      (run.line == runs_[index].line ? on_line : elsewhere) += leaning_of(run);
    };
    for (std::size_t i = index; i > 0 && index - i < reach && !ends_sentence(i - 1); --i) count(runs_[i - 1]);
    for (std::size_t i = index; i + 1 < runs_.size() && i - index < reach && !ends_sentence(i); ++i)
      count(runs_[i + 1]);
    if (on_line != 0) return on_line;
    // "Сер. П № 329104" has more than one sentence.
    if (const int whole_line = line_balances_[runs_[index].line]; whole_line != 0) return whole_line;
    return elsewhere != 0 ? elsewhere : text_balance_;
  }

  // Not the stop of "Ref. PA-5467/84" or of an initial.
  bool ends_sentence(std::size_t last) const {
    if (is_initial(runs_[last])) return false;
    const std::size_t next = runs_[last + 1].start;
    const std::u16string_view text = text_;
    const std::u16string_view between = gap_after(last);
    const std::size_t stop = between.find_first_of(u".!?");
    if (stop == between.npos || between.find(u' ', stop) == between.npos || !ChrUIsUpper(text[next])) return false;
    const std::u16string_view word = text.substr(next, text.find(u' ', next) - next);
    return std::ranges::none_of(word, ChrUIsDigit);
  }

  const LANGUAGES language_;
  const KnownWords& known_;
  const IsItalic& is_italic_;
  std::u16string& text_;
  std::vector<Run> runs_;
  int text_balance_ = 0;
  std::vector<int> line_balances_;
  int numerals_ = 0;        // of more than one letter
  int numbered_items_ = 0;  // by such numerals
  bool has_latin_option_ = false;
};

// In many faces nothing but its company tells a 3 from the Cyrillic З, or an old-style 0 from an o.
class MixedFigures {
 public:
  MixedFigures(LANGUAGES language, const KnownWords& known, std::u16string& text, std::span<const I2BOX> boxes)
      : language_(language), known_(known), text_(text), boxes_(boxes) {}

  void settle() {
    for (std::size_t start = 0; start < text_.size();) {
      std::size_t end = start;
      while (end < text_.size() && ChrUIsAlNum(text_[end])) ++end;
      if (end > start) settle_run(start, end);
      start = end + 1;
    }
  }

 private:
  static bool is_ring(char16_t ch) { return ChrUConv2Lower(latin_twin(ch)) == u'o'; }

  void settle_run(std::size_t start, std::size_t end) {
    const bool in_code = is_code_token(language_, token_at(text_, start));
    for (std::size_t i = start; i < end; ++i) {
      if (among(u"Зз", text_[i]) && (in_code || is_three(i, start, end))) text_[i] = u'3';
    }
    if (in_code) return;
    if (is_second_of_three_names(start, end)) text_[start] = u'З';
    if (text_[start] == u'3' && end - start > 1) read_as_letter(start, end);
    const std::u16string_view run = std::u16string_view(text_).substr(start, end - start);
    const bool may_be_number =
        std::ranges::all_of(run, [](char16_t ch) { return ChrUIsDigit(ch) || ch == u'З' || is_ring(ch); });
    if (!may_be_number || !is_number(start, end)) return;
    for (std::size_t i = start; i < end; ++i) {
      if (!ChrUIsDigit(text_[i])) text_[i] = text_[i] == u'З' ? u'3' : u'0';
    }
  }

  // Whether that З or з, amid the other characters of its run, must be a figure. In "56з" it need not be.
  bool is_three(std::size_t at, std::size_t start, std::size_t end) const {
    constexpr std::size_t longest_letters = 1;  // as in "P3044"; "МАЗ500" is a lorry
    const std::u16string_view before = std::u16string_view(text_).substr(start, at - start);
    if (before.empty() && at + 1 == end) return false;
    if (at + 1 == end && (is_raised_or_lowered(at, start) || ends_formula(before))) return true;
    if (!before.empty() && ChrUIsDigit(before.back()) && text_[at] == u'З') return true;
    return at + 1 < end && ChrUIsDigit(text_[at + 1]) &&
           (before.size() <= longest_letters || ChrUIsDigit(before.back()));
  }

  // As in "m³" and "CaCO₃".
  bool is_raised_or_lowered(std::size_t at, std::size_t start) const {
    constexpr double least_shift = 0.2;  // in heights of the figure
    if (at == start || at >= boxes_.size()) return false;
    const I2BOX& before = boxes_[at - 1];
    const I2BOX& box = boxes_[at];
    const double shift = least_shift * box.height();
    // The tail of an у or ц before it hangs low, too, but does not begin lower.
    return box.bottom - before.bottom > shift || (before.bottom - box.bottom > shift && before.top - box.top > shift);
  }

  // As in "CaCO3" with figures in full size.
  bool ends_formula(std::u16string_view before) const {
    const auto inner_capital = std::ranges::adjacent_find(
        before, [](char16_t left, char16_t right) { return ChrUIsLower(left) && ChrUIsUpper(right); });
    return inner_capital != before.end() &&
           std::ranges::all_of(before, [&](char16_t letter) { return is_latin_letter(latin_twin(letter)); });
  }

  // As in "(Іваненко 3. К., Козак О. Т.)".
  bool is_second_of_three_names(std::size_t start, std::size_t end) const {
    const std::u16string_view after = std::u16string_view(text_).substr(end);
    return end - start == 1 && text_[start] == u'3' && start > 1 && text_[start - 1] == u' ' &&
           ChrUIsLower(text_[start - 2]) && after.size() > 4 && after.starts_with(u". ") && ChrUIsUpper(after[2]) &&
           after[3] == u'.' && among(u",;)", after[4]);
  }

  // "3а" for "За".
  void read_as_letter(std::size_t start, std::size_t end) {
    std::u16string word = u"З" + text_.substr(start + 1, end - start - 1);
    if (!std::ranges::all_of(word, ChrUIsAlpha)) return;
    for (char16_t& letter : word) letter = close_twin_in(language_, letter);
    if (known_.in_own_script(word)) text_.replace(start, end - start, word);
  }

  // The Ukrainian word "З" begins a sentence or a line, so that the one of "на З роки" is a 3.
  bool is_amid_sentence(std::size_t start) const {
    return start > 1 && text_[start - 1] == u' ' && (ChrUIsLower(text_[start - 2]) || text_[start - 2] == u',');
  }

  bool is_number(std::size_t start, std::size_t end) const {
    const std::u16string_view run = std::u16string_view(text_).substr(start, end - start);
    const bool follows_point = start > 1 && among(u".,", text_[start - 1]) && ChrUIsDigit(text_[start - 2]);
    const bool precedes_point = end + 1 < text_.size() && among(u".,", text_[end]) && ChrUIsDigit(text_[end + 1]);
    if (run.size() == 1 && !ChrUIsDigit(run[0])) {
      if (follows_point || precedes_point) return true;
      const bool stands_alone =
          (start == 0 || among(u" \n", text_[start - 1])) && (end == text_.size() || text_[end] != u'.');
      return run[0] == u'З' && stands_alone && (is_amid_sentence(start) || !known_.in_own_script(u"З"));
    }
    // Oxygen is "О2". Its letter is wider than a figure.
    const bool begins_with_capital = is_ring(run.front()) && ChrUIsUpper(run.front());
    if (begins_with_capital && !follows_point && !precedes_point) return false;
    const auto figures = std::ranges::count_if(run, ChrUIsDigit);
    // The Greek for "2nd" is "2ο".
    const bool is_ordinal = language_ == LANGUAGES::greek && figures + 1 == std::ssize(run) && is_ring(run.back());
    return std::ranges::count(run, u'З') > 0 || (figures > 0 && (follows_point || !is_ordinal));
  }

  const LANGUAGES language_;
  const KnownWords& known_;
  std::u16string& text_;
  const std::span<const I2BOX> boxes_;  // of the characters, if known
};

// In Bulgarian a "ь" stands before an "о" only. Elsewhere it is the "ъ" of "към" in small print.
void spell_bulgarian(std::u16string& text) {
  for (std::size_t i = 0; i < text.size(); ++i) {
    const char16_t next = i + 1 < text.size() ? text[i + 1] : u' ';
    if (text[i] == u'ь' && next != u'о') text[i] = u'ъ';
    if (text[i] == u'Ь' && next != u'О') text[i] = u'Ъ';
  }
}

// The dots of "її", another word for "her", run into each other. No other word is made of such letters alone. In longer
// words, an "і" that ends them after a vowel is an "ї", as in "події".
void spell_ukrainian(const KnownWords& known, std::u16string& text) {
  constexpr std::u16string_view vowels = u"аеєиіїоуюя";
  for (std::size_t i = 2; i < text.size(); ++i) {
    const bool ends = i + 1 == text.size() || !ChrUIsAlNum(text[i + 1]);
    if (!ends || !among(vowels, text[i - 1]) || !ChrUIsAlpha(text[i - 2])) continue;
    if (text[i] == u'1') {
      std::size_t start = i;
      while (start > 0 && ChrUIsAlpha(text[start - 1])) --start;
      const std::u16string word = text.substr(start, i - start);
      if (known.in_own_script(word) || !known.in_own_script(word + u'ї')) continue;
    } else if (text[i] != u'і') {
      continue;
    }
    text[i] = u'ї';
    if (text[i - 1] == u'ї') text[i - 1] = u'і';
  }
  for (std::size_t i = 0; i + 1 < text.size(); ++i) {
    const bool begins = i == 0 || !ChrUIsAlNum(text[i - 1]);
    const bool ends = i + 2 == text.size() || !ChrUIsAlNum(text[i + 2]);
    if (!begins || !ends || !among(u"іїІЇ", text[i]) || !among(u"ії", text[i + 1])) continue;
    if (!among(u"їЇ", text[i]) && text[i + 1] != u'ї') continue;
    text[i] = ChrUIsUpper(text[i]) ? u'Ї' : u'ї';
    text[i + 1] = u'ї';
  }
}

// No Greek word has an "l", and in worn sans serif print an omicron passes for a sigma: "στοlχεία" and "τσ" are
// "στοιχεία" and "το".
void spell_greek(const KnownWords& known, std::u16string& text) {
  for (std::size_t start = 0; start < text.size();) {
    std::size_t end = start;
    while (end < text.size() && ChrUIsAlpha(text[end])) ++end;
    std::u16string word = text.substr(start, end - start);
    const auto latin_letters = std::ranges::count_if(word, is_latin_letter);
    if (latin_letters < std::ssize(word) && latin_letters == std::ranges::count(word, u'l')) {
      std::ranges::replace(word, u'l', u'ι');
      for (std::size_t i = 1; i < word.size() && !known.in_own_script(word); ++i) {
        if (word[i] != u'σ') continue;
        for (const char16_t omicron : u"οόσ"sv) {
          word[i] = omicron;
          if (known.in_own_script(word)) break;
        }
      }
      text.replace(start, end - start, word);
    }
    start = end + 1;
  }
}

// The text of a region, and what its corrections may go by.
struct RegionText {
  LANGUAGES language;
  const KnownWords& known;
  const IsItalic& is_italic;
  std::u16string& text;
  std::span<const I2BOX> boxes;
};

std::vector<PrintedWord> words_of(const RegionText& region) {
  std::vector<PrintedWord> words(1);
  for (std::size_t i = 0; i < region.text.size(); ++i) {
    if (among(u" \n", region.text[i])) {
      words.emplace_back();
    } else {
      words.back().text += region.text[i];
      if (i < region.boxes.size()) words.back().box |= region.boxes[i];
    }
  }
  return words;
}

// Which alphabet, and so which letter or figure?
const Correction<RegionText> unify_lines{"unify_scripts",
                                         [](RegionText& region) { unify_scripts(region.language, region.text); }};
const Correction<RegionText> settle_figures{
    "settle_mixed_figures",
    [](RegionText& region) { MixedFigures(region.language, region.known, region.text, region.boxes).settle(); }};
const Correction<RegionText> settle_words{
    "settle_mixed_scripts",
    [](RegionText& region) { MixedText(region.language, region.known, region.is_italic, region.text).settle(); }};
// Which spelling, once the alphabet is known?
const Correction<RegionText> settle_spelling{"settle_spelling", [](RegionText& region) {
                                               if (region.language == LANGUAGES::greek)
                                                 spell_greek(region.known, region.text);
                                               if (region.language == LANGUAGES::bulgarian)
                                                 spell_bulgarian(region.text);
                                               if (region.language == LANGUAGES::ukrainian)
                                                 spell_ukrainian(region.known, region.text);
                                             }};

}  // namespace

void settle_scripts(LANGUAGES language, const KnownWords& known, const IsItalic& is_italic, std::u16string& text,
                    std::span<const I2BOX> boxes) {
  RegionText region{language, known, is_italic, text, boxes};
  unify_lines.run(region);
  settle_figures.run(region);
  settle_words.run(region);
  settle_spelling.run(region);
  std::ranges::replace(text, u'\n', u' ');
}

}  // namespace zelk
