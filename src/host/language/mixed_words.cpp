// "pay" may be spelt wholly in Cyrillic letters. Its script is that of the rest of its token, as in "example.co.uk", or
// of what it must be, such as a Roman numeral. Else the shapes of its letters, the dictionaries and the words beside it
// in the sentence are weighed against each other.

#include "host/language/mixed_words.h"

#include <algorithm>
#include <optional>
#include <string_view>
#include <vector>

#include "host/language/alphabets.h"
#include "host/language/character_classes.h"
#include "host/language/code_tokens.h"
#include "host/language/formulas.h"
#include "host/language/is_one_of.h"

namespace zelk {
namespace {

using namespace std::string_view_literals;

enum class WordScript { latin, own };

class MixedText {
 public:
  MixedText(LANGUAGES language, const KnownWords& known, PrintedText& print)
      : language_(language), known_(known), print_(print), text_(print.text) {}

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
      // What a З was read for, as in "rc3", would keep the letters beside it from being unified.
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
    bool is_in_formula;
    bool begins_line;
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
              is_in_formula(start - text_.begin(), letters),
              start == text_.begin() || start[-1] == u'\n',
              std::count(text_.begin(), start, u'\n'),
              std::nullopt};
      run.may_be_numeral = spelt(run, WordScript::latin).find_first_not_of(u"IVX") == std::u16string::npos;
      numerals_ += run.may_be_numeral && run.end - run.start > 1;
      if (run.is_clear) run.script = is_latin_letter(*clear) ? WordScript::latin : WordScript::own;
      runs_.push_back(run);
      const int leaning = run.is_in_formula ? 0 : leaning_of(run);
      text_balance_ += leaning;
      line_balances_.resize(run.line + 1);
      line_balances_[run.line] += leaning;
      has_latin_option_ |= run.script == WordScript::latin && (follows_leading(u'-', run) || follows_two_dashes(run));
      start = end;
    }
  }

  // Unlike the word of "КУРС2".
  bool is_in_formula(std::size_t at, std::u16string_view letters) const {
    constexpr std::size_t shortest_word = 3;
    std::u16string formula(formula_like_part(text_, at));
    std::ranges::transform(formula, formula.begin(), latin_twin);
    const bool may_be_word = letters.size() >= shortest_word && !is_latin_letter(letters.front());
    return is_formula(formula) && !(may_be_word && known_.in_own_script(std::u16string(letters)));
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
    if (run.is_in_formula) return WordScript::latin;
    if (const auto script = script_of_token(index)) return script;
    const std::u16string latin = spelt(run, WordScript::latin);
    if (is_degree(run) || is_megabyte(run, latin) || latin == u"pH" || numbers_item(index)) return WordScript::latin;
    if (const auto script = script_of_name_after(index)) return script;
    // That "a" is an English word says nothing of the "Α.Ε." of a Greek company.
    const bool is_word = !begins_initials(index);
    const bool is_known_latin = is_word && known_.in_latin(latin);
    const bool is_known_own = is_word && known_.in_own_script(spelt(run, WordScript::own));
    const int seen = balance_of_close_twins(run);
    if (is_ending_of_latin_word(index)) return WordScript::own;
    // The word in "USB2.0-порт" is no part of a code.
    const bool is_own_word = is_known_own && !is_known_latin && run.end - run.start > 2;
    if (!is_own_word && is_code_token(language_, token_at(text_, run.start))) return WordScript::latin;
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
      const bool is_open =
          print_.is_italic && print_.is_italic(at) && (language_ != LANGUAGES::greek || is_one_of(letter, u"aα"));
      if (!is_open) balance += is_latin_letter(letter) ? -1 : 1;
    }
    return std::clamp(balance, -2, 2);
  }

  // As "ст." and the Greek numbers "α)" and "Α΄".
  bool may_be_abbreviation(const Run& run) const {
    const std::size_t length = run.end - run.start;
    if (length == 1 && is_digit(run.start - 1)) return true;  // "3α"
    return run.end < text_.size() && is_one_of(text_[run.end], u".)΄'´’") &&
           (length == 1 || (length == 2 && ChrUIsLower(text_[run.end - 1])));
  }

  bool is_degree(const Run& run) const {
    return run.end - run.start == 1 && run.start > 0 && text_[run.start - 1] == u'°' &&
           ChrUConv2Lower(latin_twin(text_[run.start])) == u'c';
  }

  // As in "512 MB".
  bool is_megabyte(const Run& run, std::u16string_view latin) const {
    return latin == u"MB" &&
           (is_digit(run.start - 1) || (run.start > 1 && text_[run.start - 1] == u' ' && is_digit(run.start - 2)));
  }

  // As the "II" of "Том II" and the "I" of "Дія I.", but not the Ukrainian word "І" or an initial.
  bool is_numeral(std::size_t index) const {
    const Run& run = runs_[index];
    if (!run.may_be_numeral || run.end - run.start > 1) return run.may_be_numeral;
    const bool is_ten = latin_twin(text_[run.start]) == u'X';
    if (is_ten && numerals_ == 0) return false;
    if (is_initial(run) && index + 1 < runs_.size() && is_initial(runs_[index + 1])) return false;
    if (joins_capitals(index)) return false;
    return run.end == text_.size() || is_one_of(text_[run.end], u".,;:)-–—") ||
           (!is_ten && index > 0 && gap_after(index - 1) == u" ");
  }

  // As "Ill" for "III": in sans serif type an l is the shape of the numeral, and among words of another script that of
  // a Latin word.
  bool is_numeral_with_stroke(std::size_t index) const {
    const std::u16string_view letters = letters_of(runs_[index]);
    return letters.size() > 1 && letters.find_first_not_of(u"IVXl") == letters.npos && is_one_of(u'l', letters) &&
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
      return std::ranges::all_of(gap_after(left),
                                 [](char16_t ch) { return is_one_of(ch, u".,@_'’") || ChrUIsDigit(ch); });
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
    const auto parted = [&](std::size_t left) { return is_one_of(u' ', gap_after(left)); };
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
    const bool begins =
        run.begins_line || before == text_.npos || !(ChrUIsAlNum(text_[before]) || text_[before] == u',');
    return !begins && (run.end == text_.size() || text_[run.end] != u'.');
  }

  // As the "a" in "a < 5".
  bool is_variable(const Run& run) const {
    const std::size_t next = text_.find_first_not_of(u' ', run.end);
    return run.end - run.start == 1 && ChrUIsLower(text_[run.start]) && next != text_.npos &&
           is_one_of(text_[next], u"<>≤≥≠≈");
  }

  bool is_digit(std::size_t at) const { return at < text_.size() && ChrUIsDigit(text_[at]); }

  // A name with a counter, as "xx01" and "MP3", a length as "32px", a number as "0x37", or a name like "MyToto".
  bool is_code(const Run& run, std::u16string_view latin) const {
    if (latin == u"x" && run.start > 0 && text_[run.start - 1] == u'0') return is_digit(run.end);
    if (latin == u"C") return is_one_of(run.end < text_.size() ? text_[run.end] : u' ', u"+#");
    if (latin.size() < 2) return false;
    if (std::ranges::all_of(latin, ChrUIsUpper)) return is_digit(run.end);
    const auto is_inner = [](char16_t left, char16_t right) { return ChrUIsLower(left) && ChrUIsUpper(right); };
    const bool has_inner_capital = std::ranges::adjacent_find(latin, is_inner) != latin.end();
    return (has_inner_capital && latin.size() > longest_acronym) ||
           (std::ranges::all_of(latin, ChrUIsLower) && (is_digit(run.start - 1) || is_digit(run.end)));
  }

  // Whether a token begins with `mark` and then the run.
  bool follows_leading(char16_t mark, const Run& run) const {
    return run.start > 0 && text_[run.start - 1] == mark &&
           (run.start == 1 || is_one_of(text_[run.start - 2], u" \"'“”„‚‘’«(["));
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
    const bool is_joined = gap == u"-" || (gap.size() == 2 && gap[1] == u'-' && is_one_of(gap[0], u"“”»\""));
    return is_joined && run.end - run.start == 1 &&
           is_one_of(close_latin_twin(language_, text_[run.start]), u"aeiouy") &&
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

  // Such as "HTTP" and "TCP". A longer one, as "ОКТМО", follows its sentence.
  static bool is_acronym(std::u16string_view latin) {
    constexpr std::size_t shortest = 3;  // "ОС" is as common as "OS"
    constexpr std::size_t longest = 4;
    return latin.size() >= shortest && latin.size() <= longest && std::ranges::all_of(latin, ChrUIsUpper);
  }

  // Positive for a word that is clearly or, with an upright "m" or "т", probably in the page's own script, negative for
  // one in Latin letters.
  int leaning_of(const Run& run) const {
    if (run.may_be_numeral) return 0;
    if (run.is_in_formula) return -2;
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
    // Formulas stand in any language, and speak only for others: "H2O, O2".
    const bool may_be_formula = is_in_capitals(runs_[index]) || is_digit(runs_[index].end);
    const auto count = [&](const Run& run) {
      if (run.is_in_formula && !may_be_formula) return;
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
  const PrintedText& print_;
  std::u16string& text_;
  std::vector<Run> runs_;
  int text_balance_ = 0;
  std::vector<int> line_balances_;
  int numerals_ = 0;        // of more than one letter
  int numbered_items_ = 0;  // by such numerals
  bool has_latin_option_ = false;
};

}  // namespace

void settle_mixed_words(LANGUAGES language, const KnownWords& known, PrintedText& print) {
  MixedText(language, known, print).settle();
}

}  // namespace zelk
