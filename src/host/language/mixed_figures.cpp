#include "host/language/mixed_figures.h"

#include <algorithm>
#include <string_view>

#include "host/language/alphabets.h"
#include "host/language/character_classes.h"
#include "host/language/code_tokens.h"
#include "host/language/is_one_of.h"

namespace zelk {
namespace {

using namespace std::string_view_literals;

class MixedFigures {
 public:
  MixedFigures(LANGUAGES language, const KnownWords& known, PrintedText& print)
      : language_(language), known_(known), text_(print.text), boxes_(print.boxes) {}

  void settle() {
    for (std::size_t start = 0; start < text_.size();) {
      std::size_t end = start;
      while (end < text_.size() && ChrUIsAlNum(text_[end])) ++end;
      if (end > start) settle_run(start, end);
      start = end + 1;
    }
  }

 private:
  void settle_run(std::size_t start, std::size_t end) {
    const bool in_code = is_code_token(language_, token_at(text_, start));
    for (std::size_t i = end; i-- > start;) {
      if (is_one_of(text_[i], u"Зз") && (in_code || is_three(i, start, end))) text_[i] = u'3';
    }
    if (in_code) return;
    if (may_be_word_with_rings(start, end)) std::replace(text_.begin() + start, text_.begin() + end, u'0', u'O');
    for (std::size_t i = end - 1; i > start; --i) {
      if (text_[i - 1] == u'б' && ChrUIsDigit(text_[i])) text_[i - 1] = u'6';
    }
    if (numbers_item(start, end)) {
      for (std::size_t i = start; i + 1 < end; ++i) text_[i] = figure_like(text_[i]);
      return;
    }
    if (in_alphabet(language_, u'З')) find_letters_among_threes(start, end);
    const std::u16string_view run = std::u16string_view(text_).substr(start, end - start);
    // Whether an "О" is a zero shows later.
    const bool may_be_number =
        std::ranges::all_of(run, [](char16_t ch) { return ChrUIsDigit(ch) || is_one_of(ch, u"ЗОоOo"); });
    if (may_be_number && (run.size() > 1 || is_lone_three(start)))
      std::replace(text_.begin() + start, text_.begin() + end, u'З', u'3');
  }

  // As "0KTM0" for the Russian "ОКТМО", which would pass for a code in Latin letters. Whether they are zeros shows
  // later. Codes with a single one, such as "COM0" and "0CAB", are more common than such words.
  bool may_be_word_with_rings(std::size_t start, std::size_t end) const {
    constexpr std::ptrdiff_t min_letters = 3;
    const std::u16string_view run = std::u16string_view(text_).substr(start, end - start);
    const auto may_be_own_capital = [&](char16_t ch) { return ChrUIsUpper(ch) && has_twin(language_, ch); };
    const std::ptrdiff_t letters = std::ranges::count_if(run, may_be_own_capital);
    return letters >= min_letters && run.front() == u'0' && run.back() == u'0' && letters + 2 == std::ssize(run);
  }

  // Not on Greek pages, where "3μηνη" is three months long.
  void find_letters_among_threes(std::size_t start, std::size_t end) {
    for (std::size_t i = start; i < end; ++i) {
      if (text_[i] == u'3' && is_between_letters(i, start, end)) text_[i] = u'З';
    }
    if (text_[start] == u'3' && is_initial(start)) text_[start] = u'З';
    if (text_[start] == u'3' && end - start > 1) read_as_letter(start, end);
  }

  static char16_t figure_like(char16_t ch) { return is_one_of(ch, u"Зз") ? u'3' : ch == u'б' ? u'6' : ch; }

  // As "96б", where the classifiers see a "9бб", and "3а,", which is no "За".
  bool numbers_item(std::size_t start, std::size_t end) const {
    const std::u16string_view number = std::u16string_view(text_).substr(start, end - start - 1);
    const bool is_number =
        !number.empty() && std::ranges::all_of(number, [](char16_t ch) { return ChrUIsDigit(figure_like(ch)); });
    if (!is_number || !ChrUIsLower(text_[end - 1])) return false;
    if (number.size() > 1 || (number == u"б" && text_[end - 1] == u'б')) return true;
    if (!is_one_of(number.front(), u"3З")) return false;
    const bool ends_line = end == text_.size() || text_[end] == u'\n';
    return ends_line ? std::u16string_view(text_).substr(0, start).ends_with(u", ") : is_one_of(text_[end], u",;)");
  }

  // As in "КЗпП", the name of a law. In "CH3COOH" all letters may be Latin ones.
  bool is_between_letters(std::size_t at, std::size_t start, std::size_t end) const {
    const auto is_own_letter = [&](char16_t ch) { return ChrUIsAlpha(ch) && !is_latin_letter(ch); };
    const auto is_clear = [&](char16_t ch) { return is_own_letter(ch) && !has_twin(language_, ch); };
    return at > start && at + 1 < end && is_own_letter(text_[at - 1]) && is_own_letter(text_[at + 1]) &&
           std::any_of(text_.begin() + start, text_.begin() + end, is_clear);
  }

  // Whether that З or з, amid the other characters of its run, must be a figure. In "56з" it need not be.
  bool is_three(std::size_t at, std::size_t start, std::size_t end) const {
    constexpr std::size_t longest_letters = 1;  // as in "P3044"; "МАЗ500" is a lorry
    const std::u16string_view before = std::u16string_view(text_).substr(start, at - start);
    if (at + 1 == end && is_raised_or_lowered(at)) return true;
    if (before.empty() && at + 1 == end) return false;
    if (!before.empty() && ChrUIsDigit(before.back()) && text_[at] == u'З') return true;
    return at + 1 < end && ChrUIsDigit(text_[at + 1]) &&
           (before.size() <= longest_letters || ChrUIsDigit(before.back()));
  }

  // As in "m³", "CaCO₃" and "10⁻³".
  bool is_raised_or_lowered(std::size_t at) const {
    constexpr double least_shift = 0.2;  // in heights of the figure
    std::size_t first = start_of_token(text_, at);
    while (!ChrUIsAlNum(text_[first])) ++first;
    if (at == first || at >= boxes_.size()) return false;
    const I2BOX& before = boxes_[first];
    const I2BOX& box = boxes_[at];
    const double shift = least_shift * box.height();
    // The tail of an у or ц before it hangs low, too, but does not begin lower.
    return box.bottom - before.bottom > shift || (before.bottom - box.bottom > shift && before.top - box.top > shift);
  }

  // The word or initial that ends there, with its point but without a space behind it.
  std::u16string_view part_up_to(std::size_t end) const {
    if (end > 0 && text_[end - 1] == u' ') --end;
    const std::size_t before = end < 2 ? text_.npos : text_.find_last_of(u" .(\n"sv, end - 2);
    const std::size_t start = before == text_.npos ? 0 : before + 1;
    return std::u16string_view(text_).substr(start, end - start);
  }

  // One of two behind a surname, as in "Іваненко 3. К., Козак О. 3.". Where text goes on, as in "Глава 3. О. К. Козак",
  // "было 3. О. Козак" and "Вариант 3. А. 5 см", the 3 may as well be a number, and in "Том 3. М., 1985" it is one.
  bool is_initial(std::size_t at) const {
    constexpr std::size_t length = 2;  // with its point
    const auto is_other = [](std::u16string_view part) {
      return part.size() == length && ChrUIsUpper(part.front()) && part.back() == u'.';
    };
    if (at == 0 || text_[at - 1] != u' ' || at + 1 == text_.size() || text_[at + 1] != u'.') return false;
    std::u16string_view before = part_up_to(at);
    std::u16string_view behind = std::u16string_view(text_).substr(at + length);
    if (is_other(before)) {
      before = part_up_to(before.data() - text_.data());
    } else {
      if (behind.starts_with(u' ')) behind.remove_prefix(1);
      if (!is_other(behind.substr(0, length))) return false;
      behind.remove_prefix(length);
    }
    const bool follows_surname = !before.empty() && ChrUIsUpper(before.front()) && ChrUIsLower(before.back());
    const bool precedes_year = behind.starts_with(u", ") && behind.size() > 2 && ChrUIsDigit(behind[2]);
    return follows_surname && !precedes_year && (behind.empty() || is_one_of(behind.front(), u",;)\n"));
  }

  // "3а" for "За". No list has all names, but a long word does not follow its number without a space: "3имин".
  void read_as_letter(std::size_t start, std::size_t end) {
    constexpr std::size_t min_rest_of_name = 4;
    std::u16string word = u"З" + text_.substr(start + 1, end - start - 1);
    if (!std::ranges::all_of(word, ChrUIsAlpha)) return;
    for (char16_t& letter : word) letter = close_twin_in(language_, letter);
    const std::u16string rest = word.substr(1);
    const bool may_be_name = rest.size() >= min_rest_of_name && std::ranges::all_of(rest, ChrUIsLower) &&
                             std::ranges::none_of(rest, is_latin_letter) && !known_.in_own_script(rest);
    if (may_be_name || known_.in_own_script(word)) text_.replace(start, end - start, word);
  }

  // The Ukrainian word "З" begins a sentence or a line, so that the one of "на З роки" is a 3.
  bool is_amid_sentence(std::size_t start) const {
    return start > 1 && text_[start - 1] == u' ' && (ChrUIsLower(text_[start - 2]) || text_[start - 2] == u',');
  }

  // As in "2.З", where no word stands.
  bool is_lone_three(std::size_t at) const {
    const std::size_t end = at + 1;
    const bool follows_point = at > 1 && is_one_of(text_[at - 1], u".,") && ChrUIsDigit(text_[at - 2]);
    const bool precedes_point = end + 1 < text_.size() && is_one_of(text_[end], u".,") && ChrUIsDigit(text_[end + 1]);
    if (follows_point || precedes_point) return true;
    const bool stands_alone =
        (at == 0 || is_one_of(text_[at - 1], u" \n")) && (end == text_.size() || text_[end] != u'.');
    return stands_alone && (is_amid_sentence(at) || !known_.in_own_script(u"З"));
  }

  const LANGUAGES language_;
  const KnownWords& known_;
  std::u16string& text_;
  const std::span<const I2BOX> boxes_;  // of the characters, if known
};

}  // namespace

void settle_mixed_figures(LANGUAGES language, const KnownWords& known, PrintedText& print) {
  MixedFigures(language, known, print).settle();
}

}  // namespace zelk
