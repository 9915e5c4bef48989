// The evidence is added up as log-odds: what is above zero speaks for the letter, what is below for the figure. At 3,
// one of 20 such rings is the other.

#include "engine/recognition/core/passes/rings/rings.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <initializer_list>
#include <limits>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/model/clump/candidate.h"
#include "engine/model/clump/clump.h"
#include "engine/model/font/font_manager.h"
#include "engine/model/font/font_tunables.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "engine/recognition/langpack/class_model.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/image/pixels.h"
#include "host/language/character_classes.h"

namespace zelk::rings {
namespace {

constexpr std::u16string_view capital_rings = u"OОΟ";
constexpr double lp_of_one = 35577;  // the language pack's scores are logarithms in this unit

bool is_ring(char16_t ch) { return ch == u'0' || is_one_of(ch, capital_rings); }
bool is_other_figure(char16_t ch) { return ChrUIsDigit(ch) && ch != u'0'; }
bool is_other_letter(char16_t ch) { return ChrUIsAlpha(ch) && !is_ring(ch); }
bool is_other_capital(char16_t ch) { return is_other_letter(ch) && ChrUIsUpper(ch); }
bool is_letter_or_ring(char16_t ch) { return ChrUIsAlpha(ch) || ch == u'0'; }

// Those of old style are as high as small letters.
bool is_tall(const CLUMPGRP& group) {
  constexpr double min_height = 1.2;  // in x-heights
  const Sublines& lines = group.start->sublines;
  return lines.known() && group.box.height() >= min_height * lines.x_height();
}

double width_over_height(const I2BOX& box) { return std::log(static_cast<double>(box.width()) / box.height()); }

// Typewriter faces for programs tell a zero by a dot or a stroke within it.
bool has_ink_inside(const CLUMPGRP& ring) {
  PIXELS picture;
  ring.render(picture);
  const int middle = picture.y_size() / 2;
  int strokes = 0;
  for (int x = 0; x < picture.x_size(); ++x) strokes += picture.is_black(x, middle) && !picture.is_black(x - 1, middle);
  return strokes > 2;
}

// A logarithm, and how far off it may be.
struct Width {
  double log = 0;
  double deviation = 0;

  // Narrow letters and wide zeros are what misleads: an O may well be wider, and a zero narrower.
  double likelihood_of_letter(double seen) const { return log_likelihood(std::min(seen - log, 0.)); }
  double likelihood_of_zero(double seen) const { return log_likelihood(std::max(seen - log, 0.)); }

 private:
  double log_likelihood(double difference) const {
    const double miss = difference / deviation;
    return -miss * miss / 2 - std::log(deviation);
  }
};

// How wide a capital is beside the O of its face, and how much that differs between 366 faces.
struct LetterWidth {
  char16_t letter;
  double share;
  double deviation;
};
constexpr LetterWidth letter_widths[] = {
    {u'A', 1.00, 0.08}, {u'B', 0.88, 0.11}, {u'C', 0.92, 0.07}, {u'D', 0.97, 0.08}, {u'E', 0.85, 0.15},
    {u'F', 0.83, 0.16}, {u'G', 0.97, 0.06}, {u'H', 1.01, 0.13}, {u'K', 1.01, 0.12}, {u'L', 0.76, 0.15},
    {u'M', 1.22, 0.12}, {u'N', 1.00, 0.13}, {u'P', 0.87, 0.13}, {u'Q', 1.00, 0.04}, {u'R', 0.94, 0.11},
    {u'S', 0.78, 0.12}, {u'T', 0.91, 0.07}, {u'U', 0.96, 0.11}, {u'V', 1.00, 0.09}, {u'W', 1.36, 0.11},
    {u'X', 1.04, 0.10}, {u'Y', 0.97, 0.10}, {u'Z', 0.86, 0.12},
};
constexpr double figure_deviation = 0.07;         // the figures from 2 to 9 are as wide as the zero
constexpr Width zero_beside_letter{-0.29, 0.13};  // three quarters

// The mean of what several characters of a face tell.
class WidthEstimate {
 public:
  void add(double log, double deviation) {
    const double weight = 1 / (deviation * deviation);
    sum_ += weight * log;
    weight_ += weight;
  }
  std::optional<Width> value() const {
    constexpr double common_deviation = 0.04;  // what they are all off by
    if (weight_ == 0) return std::nullopt;
    return Width{sum_ / weight_, std::hypot(common_deviation, std::sqrt(1 / weight_))};
  }

 private:
  double sum_ = 0;
  double weight_ = 0;
};

// The rings of a font's clear words and numbers.
class RingsOfFont {
 public:
  void add_zero(const CLUMPGRP& ring) {
    zeros_.push_back(width_over_height(ring.box));
    inked_zeros_ += has_ink_inside(ring);
  }
  void add_letter(const CLUMPGRP& ring) { letters_.push_back(width_over_height(ring.box)); }
  void add_ring(const CLUMPGRP& ring) { rings_.push_back(width_over_height(ring.box)); }
  void add_figure(const CLUMPGRP& figure) { figures_.push_back(width_over_height(figure.box)); }
  void sort() {
    std::ranges::sort(figures_);
    std::ranges::sort(zeros_);
    std::ranges::sort(letters_);
    std::ranges::sort(rings_);
    tell_kinds();
  }

  std::optional<Width> zero() const { return usual(zeros_); }
  std::optional<Width> letter() const { return usual(letters_); }
  // Whether only an O of this face is so wide. A zero of another face may be, but then the figures beside it are, too.
  bool is_clear_letter(double width, const std::optional<Width>& own_zero) const {
    return kinds_ && width > kinds_->middle() && (!own_zero || width - own_zero->log > kinds_->gap() / 2);
  }

  // A face marks all its zeros or none. Where worn print has lost many of the marks, a ring without any may be either.
  bool marks_zeros() const { return inked_zeros_ >= 3 && 5 * inked_zeros_ >= 4 * std::ssize(zeros_); }

  // Where zeros have ink inside, a ring without any is a letter. Ink speaks for a zero in any case: one in a typewriter
  // face may stand amid other print.
  double by_ink(const CLUMPGRP& ring) const {
    constexpr double expected = 0.15;  // of the zeros of any face
    constexpr double weight = 0.3;     // in zeros, of what is expected
    constexpr double expected_if_marked = 0.9;
    constexpr double share_of_letters = 0.02;
    const double share = (inked_zeros_ + weight * (marks_zeros() ? expected_if_marked : expected)) /
                         (static_cast<double>(zeros_.size()) + weight);
    if (has_ink_inside(ring)) return (marks_zeros() ? 2 : 1) * std::log(share_of_letters / std::max(share, expected));
    return zeros_.empty() ? 0 : std::log((1 - share_of_letters) / (1 - share));
  }

 private:
  static constexpr std::size_t min_rings = 4;

  struct Kinds {
    Width zero;
    Width letter;

    double gap() const { return letter.log - zero.log; }
    double middle() const { return (letter.log + zero.log) / 2; }
  };

  struct WidthGroup {
    std::size_t count = 0;
    double sum = 0;
    double squares = 0;

    void add(double log, int times) {
      count += times;
      sum += times * log;
      squares += times * log * log;
    }
    double spread() const { return std::max(squares - sum * sum / count, 0.); }
    Width width() const { return {sum / count, std::sqrt(spread() / count)}; }
  };

  // Of sorted widths, without the tenth at either end.
  static std::optional<Width> usual(const std::vector<double>& widths) {
    constexpr double min_deviation = 0.04;
    if (widths.size() < min_rings) return std::nullopt;
    const std::size_t last = widths.size() - 1;
    const double spread = widths[last * 9 / 10] - widths[last / 10];
    return Width{widths[last / 2], std::max(min_deviation, spread / 2)};
  }

  // Clear print has narrow rings and wide ones and nothing in between, whatever they were read as.
  void tell_kinds() {
    constexpr double min_gap = 0.1;
    constexpr double min_gap_in_deviations = 3;  // of both kinds together; halves of one kind have 1.3
    WidthGroup narrow;
    WidthGroup wide;
    for (const double width : rings_) wide.add(width, 1);
    std::optional<Kinds> best;
    double least_spread = std::numeric_limits<double>::max();
    for (const double width : rings_) {
      narrow.add(width, 1);
      wide.add(width, -1);
      if (std::min(narrow.count, wide.count) < min_rings) continue;
      if (const double spread = narrow.spread() + wide.spread(); spread < least_spread) {
        least_spread = spread;
        best = {narrow.width(), wide.width()};
      }
    }
    if (!best ||
        best->gap() < std::max(min_gap, min_gap_in_deviations * (best->zero.deviation + best->letter.deviation)))
      return;
    // The other figures are about as wide as the zero.
    if (figures_.size() >= min_rings && figures_[figures_.size() / 2] < best->middle()) kinds_ = best;
  }

  std::vector<double> zeros_;
  std::vector<double> letters_;
  std::vector<double> figures_;  // other ones
  std::vector<double> rings_;    // whatever they were read as
  std::optional<Kinds> kinds_;
  int inked_zeros_ = 0;
};

// The characters of a reading.
struct Word {
  explicit Word(WORD_CH& reading) : pairs(reading.pairs()) {
    // Of a ligature such as "ffi", the first letter will do.
    for (const GRPNCH& pair : pairs) text += pair.group && pair.choice ? pair.choice->get_ch() : u' ';
  }

  std::span<GRPNCH> pairs;
  std::u16string text;
};

// Letters and figures that stand together, without a sign between them.
struct Run {
  Run(const Word& word, std::size_t at) : start(at), end(at) {
    while (start > 0 && ChrUIsAlNum(word.text[start - 1])) --start;
    while (end < word.text.size() && ChrUIsAlNum(word.text[end])) ++end;
    text = std::u16string_view(word.text).substr(start, end - start);
    figures = std::ranges::count_if(text, is_other_figure);
    capitals = std::ranges::count_if(text, is_other_capital);
    small_letters = std::ranges::count_if(text, ChrUIsLower);
    // On Cyrillic pages, the 3 of "47be03" may still be one.
    if (figures > 0) capitals -= std::ranges::count(text, u'З');
  }

  bool has_ring_beside(std::size_t at) const {
    return (at > start && is_ring(text[at - start - 1])) || (at + 1 < end && is_ring(text[at - start + 1]));
  }

  // The characters before and after a ring and the rings beside it, or spaces where the run ends.
  std::pair<char16_t, char16_t> around_rings(std::size_t at) const {
    const auto nearest = [](auto first, auto last) {
      const auto found = std::find_if_not(first, last, is_ring);
      return found == last ? u' ' : *found;
    };
    const auto ring = text.begin() + static_cast<std::ptrdiff_t>(at - start);
    return {nearest(std::make_reverse_iterator(ring), text.rend()), nearest(ring, text.end())};
  }

  std::size_t start;
  std::size_t end;
  std::u16string_view text;
  std::ptrdiff_t figures;
  std::ptrdiff_t capitals;
  std::ptrdiff_t small_letters;
};

// The run's letters around a ring, with all rings among them read as letters.
std::u16string letters_around(const Run& run, std::size_t at) {
  const auto ring = run.text.begin() + static_cast<std::ptrdiff_t>(at - run.start);
  const auto end = std::find_if_not(ring, run.text.end(), is_letter_or_ring);
  const auto start = std::find_if_not(std::make_reverse_iterator(ring), run.text.rend(), is_letter_or_ring).base();
  std::u16string letters(start, end);
  std::ranges::replace_if(letters, is_ring, u'O');
  return letters;
}

class Judge {
 public:
  explicit Judge(const CorePage& page) : factory_(page.factory) {
    for_each_reading(page.regions, [&](const WORDGRP& word, WORD_CH& reading) { learn(word, reading); });
    for (auto& [font, rings] : fonts_) rings.sort();
  }

  void settle(const WORDGRP& group, WORD_CH& reading) {
    constexpr double min_odds = 1;
    const Word word(reading);
    for (std::size_t i = 0; i < word.text.size(); ++i) {
      if (word.text[i] == u'o' && is_hexadecimal(word, i)) read_as(u"0", word.pairs[i], reading);
      if (word.text[i] == u'0' && is_lone_small_letter(word, i)) read_as(u"o", word.pairs[i], reading);
      if (!is_ring(word.text[i]) || !is_tall(*word.pairs[i].group)) continue;
      const double odds = weigh(group, word, i);
      const bool is_letter = word.text[i] != u'0';
      if (std::abs(odds) < min_odds || (odds > 0) == is_letter) continue;
      read_as(odds > 0 ? u"O" : u"0", word.pairs[i], reading);
    }
  }

 private:
  static bool is_lone_small_letter(const Word& word, std::size_t at) {
    constexpr int tolerance = 8;  // a part of the x-height
    const CLUMPGRP& ring = *word.pairs[at].group;
    const Sublines& lines = ring.start->sublines;
    const int leeway = 1 + lines.x_height() / tolerance;
    return lines.known() && std::abs(ring.box.top - lines.x_line) <= leeway &&
           std::abs(ring.box.bottom - lines.baseline) <= leeway && ring.is_clear(u'o') &&
           std::ranges::count_if(word.text, ChrUIsAlNum) == 1;
  }

  void learn(const WORDGRP& group, WORD_CH& reading) {
    const Word word(reading);
    const bool has_letters = std::ranges::any_of(word.text, is_other_letter);
    const bool has_figures = std::ranges::any_of(word.text, is_other_figure);
    for (std::size_t i = 0; i < word.text.size(); ++i) {
      if (!ChrUIsAlNum(word.text[i])) continue;
      const Run run(word, i);
      has_formulas_ |= run.capitals > 0 && std::ranges::any_of(run.text, is_ring) && may_be_formula(run.text);
      if (run.figures == 0 && run.capitals > 0 && run.small_letters == 0) ++words_[letters_around(run, i)];
      i = run.end;
    }
    for (std::size_t i = 0; i < word.text.size(); ++i) {
      if (is_one_of(word.text[i], u"23456789")) fonts_[group.font].add_figure(*word.pairs[i].group);
      if (!is_ring(word.text[i])) continue;
      const CLUMPGRP& ring = *word.pairs[i].group;
      if (!is_tall(ring)) continue;
      if (!has_letters && i > 0 && ChrUIsDigit(word.text[i - 1])) fonts_[group.font].add_zero(ring);
      // The dictionaries also know numbers with their units, such as "0V".
      const bool is_letter = word.text[i] != u'0';
      fonts_[group.font].add_ring(ring);
      if (is_letter && has_letters && !has_figures && reading.from_dictionary()) fonts_[group.font].add_letter(ring);
    }
  }

  double weigh(const WORDGRP& group, const Word& word, std::size_t at) {
    constexpr double sure = 20;
    const Run run(word, at);
    if (is_hexadecimal(word, at) || is_in_sum(word, at)) return -sure;
    const CLUMPGRP& ring = *word.pairs[at].group;
    const RingsOfFont& rings = fonts_[group.font];
    // Where a face marks its zeros, they may well be as wide as its O.
    const double by_print =
        rings.by_ink(ring) +
        (rings.marks_zeros() || is_old_style(word, run, at) ? 0 : by_width(group, word, at) + by_classifiers(ring));
    if (run.figures + run.capitals + run.small_letters == 0) {
      // As the Portuguese article, and the Russian "ООО" before the name of a firm.
      if (std::ranges::count_if(word.text, ChrUIsAlNum) == 1 || std::ranges::all_of(word.text, is_ring))
        return by_print + by_proportions(ring.box, group);
      if (run.end < word.text.size() && is_one_of(word.text[run.end], u"'’")) return sure;
      if (std::ranges::none_of(word.text, is_other_letter)) return -sure;
      return by_print + (is_initial(word, run) ? 4 : -2);
    }
    // "0x" stands for a number, and "Ox" begins a sentence.
    if (run.text.size() == 2 && at == run.start && is_one_of(run.text[1], u"xX"))
      return by_print + by_proportions(ring.box, group);
    if (run.small_letters > 0) return by_print + amid_small_letters(word, run, at);
    return by_print + by_place(word, run, at) + by_letters(word, run, at);
  }

  // As in the page number "170" where the 7 hangs below the line. Such a zero is as round as an O. In codes, an O may
  // stand beside such figures: "EK3O57".
  static bool is_old_style(const Word& word, const Run& run, std::size_t at) {
    constexpr double shallowest_hang = 0.15;  // in heights of the ring
    if (run.capitals + run.small_letters > 0) return false;
    const I2BOX& ring = word.pairs[at].group->box;
    return std::ranges::any_of(word.pairs.subspan(run.start, run.end - run.start), [&](const GRPNCH& pair) {
      return pair.choice && pair.choice->is_any_of(u"34579") &&
             pair.group->box.bottom - ring.bottom > shallowest_hang * ring.height();
    });
  }

  // As in "O.C" and "C/O", but not in "5.0.A".
  static bool is_initial(const Word& word, const Run& run) {
    const auto is_capital = [&](std::size_t i) { return i < word.text.size() && is_other_capital(word.text[i]); };
    const auto is_sign = [&](std::size_t i) { return i < word.text.size() && is_one_of(word.text[i], u"./&"); };
    return run.text.size() == 1 && std::ranges::none_of(word.text, is_other_figure) &&
           ((is_sign(run.end) && is_capital(run.end + 1)) || (is_sign(run.start - 1) && is_capital(run.start - 2)));
  }

  // Of a ring that stands alone, as the Portuguese article does. In 80 faces, a zero has 0.74 of its height at most,
  // and an O at least 0.76 but for condensed and some typewriter faces. In small print the face's "e" tells, too.
  static double by_proportions(const I2BOX& ring, const WORDGRP& group) {
    constexpr double widest_zero = 0.75;
    constexpr double widest_zero_in_e = 0.92;  // in the same measure of its "e"; an O of a condensed face has 0.93
    constexpr double weight = 4;
    const FONT_STAT* font = font_mgr.nfont_from_index(group.font);
    const bool is_typed = font && font->is_fixed_pitch();
    if (ring.width() - 1 > widest_zero * ring.height()) return is_typed ? weight / 2 : weight;
    if (!font || is_typed || font->letter_unit <= 0) return 0;
    const double e_width = font->letter_unit / fcon_default_spacesize / font->x_height.mean;
    const double width = static_cast<double>(ring.width()) / ring.height();
    return width < widest_zero_in_e * e_width ? -weight : width < widest_zero ? 0 : weight;
  }

  // As in "October", "isOpen" and "CaCO3", but not in "10th", "be0fea" and "30g".
  double amid_small_letters(const Word& word, const Run& run, std::size_t at) {
    constexpr double weight = 12;
    const auto is_small = [&](std::size_t i) { return i >= run.start && i < run.end && ChrUIsLower(word.text[i]); };
    const bool follows_figure = at > run.start && ChrUIsDigit(word.text[at - 1]);
    // As in "files00", but not in "BOOKs".
    const auto [before, after] = run.around_rings(at);
    if (run.has_ring_beside(at) && !is_other_capital(before) && !is_other_capital(after)) return -weight;
    if (run.figures > 0) {
      // Where it counts atoms, a figure follows a letter.
      const bool may_be_formula =
          run.capitals > 0 &&
          !(follows_figure && (is_small(at + 1) || at < run.start + 2 || !ChrUIsAlpha(word.text[at - 2])));
      // "Na2O" is as likely as "FI20" and "No. Ab20", and no formula has a single atom counted.
      if (may_be_formula && follows_figure && at + 1 == run.end) return word.text[at - 1] == u'1' ? -weight : 0;
      return may_be_formula ? weight : -weight;
    }
    // "sO" is as likely as "guest0", and "NaClO" as "ttyS0".
    if (at > run.start && at + 1 == run.end) return 0;
    // Short names such as "Ole" are in no dictionary either, so the print decides.
    if (at == run.start && may_be_unit(run.text.substr(1)) && !langpack.is_word(letters_around(run, at), factory_))
      return -0.5;
    if (run.capitals > 0) return weight;
    const bool is_beyond_f =
        std::ranges::any_of(run.text, [](char16_t ch) { return is_other_letter(ch) && ch > u'f'; });
    const bool may_be_byte =
        std::ranges::any_of(word.text, is_other_figure) && word.text.find_first_of(u":-#") != std::u16string::npos;
    if (is_beyond_f) return weight;
    if (at > run.start || may_be_byte) return -weight;
    return langpack.is_word(letters_around(run, at), factory_) ? weight : 0;  // "Odd", but also "0bad"
  }

  // As in "RM84.00" and "84.00SR": tills set the currency and the kind of tax close to the sum. Judged as a code, it
  // became "84.O0SR". But the rings of "NO.10" and "P.O.10" are letters, and only the print tells that of "2.5OZ".
  static bool is_in_sum(const Word& word, std::size_t at) {
    constexpr std::size_t longest_tax_code = 2;
    const std::u16string_view text = word.text;
    const auto end_of_figures = [&](std::size_t from) {
      while (from < text.size() && (is_ring(text[from]) || ChrUIsDigit(text[from]))) ++from;
      return from;
    };
    const auto start_of_figures = [&](std::size_t from) {
      while (from > 0 && (is_ring(text[from - 1]) || ChrUIsDigit(text[from - 1]))) --from;
      return from;
    };
    const auto is_mark = [&](std::size_t i) { return i < text.size() && is_one_of(text[i], u".,"); };
    std::size_t mark = end_of_figures(at);
    if (!is_mark(mark)) mark = start_of_figures(at) - 1;
    if (!is_mark(mark)) return false;
    const std::size_t first = start_of_figures(mark);
    const std::size_t end = end_of_figures(mark + 1);
    const std::u16string_view before = text.substr(first, mark - first);
    const std::u16string_view after = text.substr(end);
    const bool may_end_name = first > 0 && (ChrUIsAlpha(text[first - 1]) || text[first - 1] == u'.');
    const bool may_begin_unit = at + 1 == end && !after.empty();
    return !before.empty() && end - mark == 3 && (!may_end_name || std::ranges::any_of(before, is_other_figure)) &&
           !may_begin_unit && after.size() <= longest_tax_code && std::ranges::all_of(after, ChrUIsUpper);
  }

  // As in "0x1f", which was read as "Ox1f". What follows the number is no part of it: "0x20,offset".
  static bool is_hexadecimal(const Word& word, std::size_t at) {
    const auto is_digit = [](char16_t ch) { return is_one_of(ch, u"0123456789abcdefABCDEFOo"); };
    std::size_t start = at;
    while (start > 0 && is_digit(word.text[start - 1])) --start;
    if (start > 1 && word.text[start - 1] == u'x') start -= 2;
    if (start + 2 >= word.text.size() || word.text[start + 1] != u'x' ||
        !(is_ring(word.text[start]) || word.text[start] == u'o'))
      return false;
    if (start > 0 && ChrUIsAlNum(word.text[start - 1])) return false;
    const auto digits = word.text.begin() + static_cast<std::ptrdiff_t>(start) + 2;
    const auto end = std::find_if_not(digits, word.text.end(), is_digit);
    const bool ends_run = end == word.text.end() || !ChrUIsAlNum(*end);
    return std::any_of(digits, end, ChrUIsDigit) || end - digits > (ends_run ? 1 : 2);
  }

  double by_place(const Word& word, const Run& run, std::size_t at) {
    auto [before, after] = run.around_rings(at);
    if (before == u' ' && run.start > 1 && is_one_of(word.text[run.start - 1], u".,"))
      before = word.text[run.start - 2];
    const bool is_beside_ring = run.has_ring_beside(at);
    if (run.capitals == 0) {
      if (run.text.size() == 2 && is_one_of(run.text[1], u"23") && std::ranges::count_if(word.text, ChrUIsAlNum) == 2)
        return has_formulas_ ? 3 : -2;
      if (is_beside_ring) return -7;
      return before == u' ' && std::ranges::any_of(word.text, is_other_letter) ? -4 : -6;
    }
    if (run.figures == 0) {
      const bool is_amount = at + 2 < word.text.size() && is_one_of(word.text[at + 1], u".,") &&
                             ChrUIsDigit(word.text[at + 2]) && letters_around(run, at) != u"NO";
      return ChrUIsDigit(before) || is_amount ? -2 : 1.5;
    }
    // The longer it is, the less likely a code looks like one by chance.
    if (may_be_formula(run.text)) return static_cast<double>(run.text.size());
    if (ChrUIsDigit(before)) return ChrUIsDigit(after) ? -5 : -2;
    if (ChrUIsDigit(after)) return before == u' ' ? -1.5 : is_beside_ring ? -3 : -0.5;
    return 0;
  }

  // As in "CO2" and "H2SO4".
  static bool may_be_formula(std::u16string_view text) {
    constexpr std::u16string_view elements = u"HCNSPK";
    bool has_count = false;
    for (std::size_t i = 0; i < text.size(); ++i) {
      const bool counts = i > 0 && !is_other_figure(text[i - 1]) && text[i] >= u'2' && text[i] <= u'9';
      const bool counts_more = i > 0 && !ChrUIsDigit(text[i - 1]) && !is_ring(text[i - 1]) && text[i] == u'1' &&
                               i + 1 < text.size() && is_other_figure(text[i + 1]);
      const bool ends_count = i > 0 && text[i - 1] == u'1' && is_other_figure(text[i]);
      const bool is_element = is_one_of(text[i], elements) || (is_ring(text[i]) && (i == 0 || !is_ring(text[i - 1])));
      if (text[i] == u'H' && i > 0 && !is_one_of(text[i - 1], u"CN23456789")) return false;
      if (!counts && !counts_more && !ends_count && !is_element) return false;
      has_count |= counts;
    }
    if (!has_count || text.size() < 3 || std::ranges::count_if(text, is_ring) != 1) return false;
    // "H2O" and "SO4", but not "H80", "H04" and "S07".
    return text.size() > 3 ||
           (is_ring(text[1]) ? text[0] != u'H' && text[2] <= u'4' : text[1] == u'2' || text[2] == u'2');
  }

  double by_letters(const Word& word, const Run& run, std::size_t at) const {
    constexpr double usual_flow = -4.3;  // of codes, a letter; that of names is -3
    if (run.capitals == 0) return 0;
    const std::u16string letters = letters_around(run, at);
    const auto found = words_.find(letters);
    const int times = found == words_.end() ? 0 : found->second;
    const bool is_short = letters.size() < 4;
    if (times > 0 && run.figures && letters.size() > 2) return 4;
    const double most = std::min(3., 0.6 * static_cast<double>(letters.size() - 1));
    if (langpack.is_word(letters, factory_)) return run.figures && is_short ? most : 2 + most;
    if (is_short && times < 3) return run.figures && !may_be_formula(run.text) ? -1 : 0;
    if (times > 2) return most;
    std::u16string small = letters;
    std::ranges::transform(small, small.begin(), ChrUConv2Lower);
    const double flow = vt_word_score(small) / lp_of_one / static_cast<double>(small.size() + 1);
    // Where even the other letters make no word, as in "OKOYFIHH", the run is a code. One without a figure rarely has a
    // zero.
    const double least = is_short || std::ranges::any_of(word.text, is_other_figure) ? -most : -1;
    return std::clamp(2.5 * (flow - usual_flow), least, most);
  }

  // Among characters that stand at equal distances, widths tell little: a typewriter stretches the narrow ones.
  static bool is_evenly_spaced(const Word& word, const Run& run) {
    constexpr double tolerance = 0.08;
    constexpr std::size_t min_length = 3;
    if (run.text.size() < min_length) return false;
    const auto centre = [&](std::size_t i) { return word.pairs[i].group->box.left + word.pairs[i].group->box.right; };
    const double pitch = static_cast<double>(centre(run.end - 1) - centre(run.start)) / (run.text.size() - 1);
    for (std::size_t i = run.start; i < run.end; ++i) {
      if (std::abs(centre(i) - centre(run.start) - pitch * (i - run.start)) > tolerance * pitch) return false;
    }
    return true;
  }

  // What the letters and the figures of the word say of an O and a zero of their face.
  static std::pair<std::optional<Width>, std::optional<Width>> own_widths(const Word& word) {
    WidthEstimate letter;
    WidthEstimate zero;
    for (std::size_t i = 0; i < word.text.size(); ++i) {
      const auto known = std::ranges::find(letter_widths, word.text[i], &LetterWidth::letter);
      const bool is_figure = is_one_of(word.text[i], u"23456789");
      if (!is_figure && known == std::end(letter_widths)) continue;
      const double width = width_over_height(word.pairs[i].group->box);
      if (is_figure) {
        zero.add(width, figure_deviation);
      } else {
        letter.add(width - std::log(known->share), known->deviation);
      }
    }
    return {letter.value(), zero.value()};
  }

  static std::vector<Width> known(std::initializer_list<std::optional<Width>> widths) {
    std::vector<Width> found;
    for (const auto& width : widths) {
      if (width) found.push_back(*width);
    }
    return found;
  }

  static std::vector<Width> shifted(std::vector<Width> widths, double gap) {
    for (Width& width : widths) width = {width.log + gap, std::hypot(width.deviation, zero_beside_letter.deviation)};
    return widths;
  }

  // A typewriter's O is as wide as its zero or a little wider. Its other letters tell nothing.
  static double by_typed_zeros(double seen, const Width& zero) {
    constexpr double max_weight = 4;
    constexpr Width letter_beside_zero{0.05, 0.12};
    const Width letter{zero.log + letter_beside_zero.log, std::hypot(zero.deviation, letter_beside_zero.deviation)};
    return std::clamp(letter.likelihood_of_letter(seen) - zero.likelihood_of_zero(seen), -max_weight, max_weight);
  }

  // The word may be in the usual face of the page or in another, so that whichever fits better counts.
  double by_width(const WORDGRP& group, const Word& word, std::size_t at) {
    constexpr double max_weight = 8;
    constexpr double max_weight_in_number = 4;  // a worn zero may gain some width, unless the others are all alike
    constexpr double max_deviation_of_clear_print = 0.06;
    constexpr double share_if_typed = 0.4;
    constexpr double weight_of_clear_letter = 14;
    const RingsOfFont& rings = fonts_[group.font];
    const double seen = width_over_height(word.pairs[at].group->box);
    const bool is_number = std::ranges::none_of(word.text, is_other_letter);
    const auto [own_letter, own_zero] = own_widths(word);
    // The "800" of "COLOR=800" may stand in a typewriter face, amid others.
    const Run run(word, at);
    const bool ends_number = at > run.start && std::ranges::none_of(run.text, is_other_letter);
    if (!is_number && !ends_number && rings.is_clear_letter(seen, own_zero)) return weight_of_clear_letter;
    const bool is_fixed_pitch = font_mgr.is_font_fixed_pitch(group.font);
    const bool is_clear = rings.zero() && rings.zero()->deviation <= max_deviation_of_clear_print;
    if (is_fixed_pitch && is_clear) return by_typed_zeros(seen, *rings.zero());
    std::vector<Width> letters = known({own_letter, rings.letter()});
    std::vector<Width> zeros = known({own_zero, rings.zero()});
    if (letters.empty() && zeros.empty()) return 0;
    if (letters.empty()) letters = shifted(zeros, -zero_beside_letter.log);
    if (zeros.empty()) zeros = shifted(letters, zero_beside_letter.log);
    const auto of_letter = [&](const Width& width) { return width.likelihood_of_letter(seen); };
    const auto of_zero = [&](const Width& width) { return width.likelihood_of_zero(seen); };
    const double odds =
        of_letter(std::ranges::max(letters, {}, of_letter)) - of_zero(std::ranges::max(zeros, {}, of_zero));
    const double limit = is_number && !is_clear ? max_weight_in_number : max_weight;
    const bool is_typed = is_fixed_pitch || (odds < 0 && is_evenly_spaced(word, run));
    return std::clamp(odds, -limit, limit) * (is_typed ? share_if_typed : 1);
  }

  static double by_classifiers(const CLUMPGRP& ring) {
    constexpr double max_weight = 4;
    constexpr double share = 0.6;  // they have mostly seen other faces
    const auto lp_of = [&](std::u16string_view characters) -> std::optional<double> {
      const auto choice = std::ranges::find_if(
          ring.choices, [&](const CLASS_CH& it) { return it.is_log_prob() && it.is_any_of(characters); });
      return choice ? std::optional(choice->class_lp() / lp_of_one) : std::nullopt;
    };
    const auto letter = lp_of(capital_rings);
    const auto zero = lp_of(u"0");
    return letter && zero ? std::clamp(share * (*letter - *zero), -max_weight, max_weight) : 0;
  }

  const PFSM_FACTORY& factory_;
  std::map<int, RingsOfFont> fonts_;
  std::map<std::u16string, int> words_;  // in capitals
  bool has_formulas_ = false;
};

}  // namespace
}  // namespace zelk::rings

namespace zelk {

bool may_be_unit(std::u16string_view letters) {
  if (letters.size() != 2) return letters.size() == 1;
  constexpr std::u16string_view others[] = {u"Hz", u"Pa", u"Nm", u"Ah", u"Wh", u"px",
                                            u"pt", u"em", u"in", u"ft", u"th"};
  return (is_one_of(letters[0], u"GMkhdcmµnp") && is_one_of(letters[1], u"mgslLVAWJNBbFH")) ||
         std::ranges::find(others, letters) != std::end(others);
}

void judge_rings(const CorePage& page) {
  rings::Judge judge(page);
  for_each_reading(page.regions, [&](const WORDGRP& word, WORD_CH& reading) { judge.settle(word, reading); });
}

}  // namespace zelk
