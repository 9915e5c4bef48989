#include "reader/mending/powers.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "host/language/character_classes.h"
#include "host/language/character_extents.h"
#include "host/language/is_one_of.h"

namespace zelk::reader {
namespace {

constexpr std::u16string_view minus_signs = u"-–−";
constexpr std::u16string_view operators = u"=≈≠<>≤≥+-–−±×·÷√";

// What stands raised behind its base, perhaps with a minus.
struct Power {
  std::size_t start = 0;
  std::size_t end = 0;
  bool has_minus = false;

  std::size_t figures() const { return end - start - has_minus; }
};

// The baseline of "2¹⁰" alone may be that of its power. But old-style figures and an italic f hang below theirs: "31"
// is no "3¹".
int foot_of(const LETTER& base) {
  const std::optional<SizeAttrib> extent = ChrUSizeAttrib(base.code);
  const bool may_hang = !extent || extent->descends || is_one_of(base.code, u"34579fJ");
  return may_hang ? base.baseline : base.bottom();
}

bool ends_above_foot(const LETTER& mark, const LETTER& base) {
  // In cap heights. Raised figures end 0.3 or more above the baseline. A line such as "x² + y²" has no capitals, and
  // its cap line may be too low.
  constexpr double min_rise = 0.25;
  const int foot = foot_of(base);
  const int cap_height = std::max<int>(base.size, foot - mark.top);
  return foot - mark.bottom() >= min_rise * cap_height;
}

// A small figure that hangs from the cap line.
bool is_raised_figure(const LETTER& mark, const LETTER& base) {
  // Of the figure before. A crooked "38" has two of one height, and a 2 that has lost its foot is 0.8 as high.
  constexpr double max_height_to_base = 0.75;
  return ChrUIsDigit(mark.code) && ends_above_foot(mark, base) &&
         (!ChrUIsDigit(base.code) || mark.height <= max_height_to_base * base.height);
}

// One that stands at the height of the raised figures, and not at that of their base.
bool is_raised_minus(const LETTER& mark, const LETTER& base) {
  constexpr double min_rise = 0.5;  // in cap heights; others end 0.25 to 0.4 above the baseline
  return is_one_of(mark.code, minus_signs) && foot_of(base) - mark.bottom() >= min_rise * base.size;
}

char16_t raised(char16_t code) {
  constexpr std::u16string_view figures = u"⁰¹²³⁴⁵⁶⁷⁸⁹";
  return is_one_of(code, minus_signs) ? u'⁻' : code == u'°' ? u'⁰' : figures[code - u'0'];
}

std::optional<Power> power_behind(std::span<const LETTER> letters, std::size_t base) {
  constexpr std::size_t most_figures = 2;
  if (letters[base].size == 0 || letters[base].ends_line() || letters[base].is_space()) return std::nullopt;
  Power power{.start = base + 1, .end = base + 1};
  power.has_minus = power.end < letters.size() && is_raised_minus(letters[power.end], letters[base]);
  power.end += power.has_minus;
  while (power.end < letters.size() && is_raised_figure(letters[power.end], letters[base])) ++power.end;
  // The 0 of "2¹⁰" looks like a ring.
  power.end += power.figures() == 1 && power.end < letters.size() && letters[power.end].code == u'°';
  if (power.figures() == 0 || power.figures() > most_figures) return std::nullopt;
  // That of "10°", read as "100", is a ring.
  if (letters[power.start + power.has_minus].code == u'0') return std::nullopt;
  return power;
}

// The text around a base and its power.
class Surroundings {
 public:
  Surroundings(std::span<const LETTER> letters, std::size_t base, const Power& power)
      : letters_(letters), base_(base), power_(power) {}

  bool make_a_power() const {
    const char16_t code = letters_[base_].code;
    const bool ends_number = is_one_of(code, u".,;") && base_ > 0 && ChrUIsDigit(letters_[base_ - 1].code);
    if (ChrUIsDigit(code) || ends_number) return follows_number();
    return ChrUIsAlpha(code) ? follows_variable() : code == u')' && follows_term_in_brackets();
  }

 private:
  // Behind a sum or a year, the mark of a footnote would make another one: "8,935,1123" and "1654,2 the". Of short
  // numbers, a worn or crooked one may only seem to have a raised figure.
  bool follows_number() const {
    constexpr std::size_t longest_doubtful = 3;
    const char16_t next = code_at(power_.end);
    const bool goes_on = is_one_of(next, u".,") && ChrUIsDigit(code_at(power_.end + 1));
    if (ChrUIsDigit(next) || is_one_of(next, u"/%") || goes_on) return false;
    const std::size_t start = start_of([](char16_t code) { return ChrUIsDigit(code) || is_one_of(code, u".,;"); });
    const std::size_t length = base_ + 1 - start;
    const bool follows_icon = letters_[start].code == u'0' && !is_one_of(code_at(start + 1), u".,");  // read as a 0
    const std::span<const LETTER> number = letters_.subspan(start, length);
    if (follows_icon || !stands_above_all(number)) return false;
    const bool is_ten = length == 2 && letters_[start].code == u'1' && letters_[base_].code == u'0';
    if (length > longest_doubtful)
      return !may_be_old_style(number) && !has_lost_its_foot(number) && !may_be_cents(start);
    return ChrUIsDigit(letters_[base_].code) &&
           (length == 1 || is_ten || power_.figures() == 2 || stands_in_formula(start));
  }

  // Beside an old-style 4 or 7, which hangs below the line, a 9 or a 2 only seems to be raised.
  bool stands_above_all(std::span<const LETTER> number) const {
    return std::ranges::all_of(number, [&](const LETTER& figure) {
      return !ChrUIsDigit(figure.code) || ends_above_foot(letters_[power_.end - 1], figure);
    });
  }

  // On worn receipts, no more than the upper half may be left of a 7, but that is as wide as ever.
  bool has_lost_its_foot(std::span<const LETTER> number) const {
    constexpr double max_share = 0.75;  // of the widest figure; raised ones of 6 to 12 pt have 0.4 to 0.75
    const LETTER& mark = letters_[power_.end - 1];
    return std::ranges::none_of(number, [&](const LETTER& figure) {
      return ChrUIsDigit(figure.code) && mark.width <= max_share * figure.width;
    });
  }

  // In "45742", all figures but the last may hang. Then only one that begins above them is raised.
  bool may_be_old_style(std::span<const LETTER> number) const {
    const LETTER& mark = letters_[power_.end - 1];
    return is_one_of(mark.code, u"012") && mark.top >= number.front().top - mark.height / 10 &&
           std::ranges::none_of(number, [](const LETTER& figure) { return is_one_of(figure.code, u"01268"); });
  }

  // Price tags raise the cents of "$129.95", too. But in "until 2008.¹⁸", two figures mark a footnote.
  bool may_be_cents(std::size_t start) const {
    const bool follows_year = letters_[base_].code == u'.' && base_ - start == 4 &&
                              is_one_of(letters_[start].code, u"12") && (start == 0 || letters_[start - 1].is_space());
    return power_.figures() == 2 && !ChrUIsDigit(letters_[base_].code) && !follows_year;
  }

  // "x²" or "E = mc²", but no mark behind a word. In "5 m2" the unit cannot be mistaken.
  bool follows_variable() const {
    const std::size_t start = start_of(ChrUIsAlpha);
    if (start > 0 && is_one_of(letters_[start - 1].code, u".'’-/")) return false;
    const std::size_t length = base_ + 1 - start;
    const bool is_unit = start > 1 && letters_[start - 1].is_word_space() && ChrUIsDigit(letters_[start - 2].code);
    if (is_unit || length > 2) return false;
    // Tables mark their notes with a 1 first.
    const bool may_be_note = length == 2 || (power_.figures() == 1 && letters_[power_.start].code == u'1');
    return !may_be_note || stands_in_formula(start);
  }

  // "(a + b)²", but no mark behind a remark.
  bool follows_term_in_brackets() const {
    std::size_t letters_in_row = 0;
    bool is_term = false;
    for (std::size_t at = base_; at-- > 0 && !letters_[at].ends_line();) {
      const char16_t code = letters_[at].code;
      if (code == u'(') return is_term;
      letters_in_row = ChrUIsAlpha(code) ? letters_in_row + 1 : 0;
      if (letters_in_row > 2) return false;
      is_term |= letters_in_row > 0 || is_one_of(code, operators);
    }
    return false;
  }

  bool stands_in_formula(std::size_t start) const {
    const auto is_operator = [&](std::size_t at) { return is_one_of(code_at(at), operators); };
    while (start > 0 && ChrUIsDigit(letters_[start - 1].code)) --start;  // "= 4ab²"
    const bool has_space_before = start > 0 && letters_[start - 1].is_word_space();
    const std::size_t before = start - has_space_before;
    const std::size_t after = power_.end + (power_.end < letters_.size() && letters_[power_.end].is_word_space());
    return (before > 0 && is_operator(before - 1)) || is_operator(after);
  }

  std::size_t start_of(bool (*belongs)(char16_t)) const {
    std::size_t start = base_;
    while (start > 0 && belongs(letters_[start - 1].code)) --start;
    return start;
  }

  char16_t code_at(std::size_t at) const { return at < letters_.size() ? letters_[at].code : char16_t{}; }

  std::span<const LETTER> letters_;
  std::size_t base_;
  const Power& power_;
};

// Powers lift the cap line of a formula, and its variables then pass for capitals: "f(x) = X³ − 2X²". Here they are
// held against the other characters of their line.
bool is_small_variable(std::span<const LETTER> letters, std::size_t at, const Power& power) {
  constexpr std::u16string_view alike_in_both_cases = u"CKOPSUVWXZ";
  constexpr std::u16string_view as_high_as_x = u"aemnruygpq";
  constexpr std::u16string_view tall = u"0123456789bdfhklABDEFGHLMNRTY";
  constexpr double min_difference = 0.2;  // in heights of a tall character; a small letter has 0.7 of it
  const LETTER& variable = letters[at];
  if (!is_one_of(variable.code, alike_in_both_cases)) return false;
  std::size_t start = at;
  while (start > 0 && !letters[start - 1].ends_line()) --start;
  for (std::size_t other = start; other < letters.size(); ++other) {
    const LETTER& letter = letters[other];
    const bool is_raised = other >= power.start && other < power.end;
    const int drop = variable.top - letter.top;
    if (!is_raised && is_one_of(letter.code, tall) &&
        std::abs(letter.bottom() - variable.bottom()) <= letter.height / 10)
      return drop >= min_difference * letter.height;
    if (is_one_of(letter.code, as_high_as_x)) return std::abs(drop) <= variable.height / 10;
    if (letter.ends_line()) break;
  }
  return false;
}

}  // namespace

void raise_powers(CLetterCont& container) {
  const std::span<LETTER> letters = container.GetText();
  for (std::size_t base = 0; base + 1 < letters.size(); ++base) {
    const std::optional<Power> power = power_behind(letters, base);
    if (!power || !Surroundings(letters, base, *power).make_a_power()) continue;
    if (is_small_variable(letters, base, *power)) container.read_as(ChrUConv2Lower(letters[base].code), letters[base]);
    for (LETTER& mark : letters.subspan(power->start, power->end - power->start))
      container.read_as(raised(mark.code), mark);
  }
}

}  // namespace zelk::reader
