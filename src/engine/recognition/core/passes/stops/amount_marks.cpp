#include "engine/recognition/core/passes/stops/amount_marks.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/model/clump/clump.h"
#include "engine/model/clump/lattice_choices.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "engine/run/global_info.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

// An amount with cents, such as "(1,234,567.89)" or "5.20".
struct Amount {
  std::vector<std::size_t> thousands;  // the marks before groups of three figures, if any
  std::size_t cents;                   // the mark before the last two
};

std::optional<Amount> amount_in(std::span<const GRPNCH> pairs) {
  const auto is_mark = [&](std::size_t at) { return char_at(pairs, at) == u'.' || char_at(pairs, at) == u','; };
  const auto figures_from = [&](std::size_t at) {
    std::size_t end = at;
    while (ChrUIsDigit(char_at(pairs, end))) ++end;
    return end - at;
  };
  std::size_t at = 0;
  while (at < pairs.size() && !ChrUIsDigit(char_at(pairs, at))) ++at;
  const std::size_t first = figures_from(at);
  if (first < 1 || first > 3) return std::nullopt;
  Amount amount;
  for (at += first; is_mark(at) && figures_from(at + 1) == 3; at += 4) amount.thousands.push_back(at);
  if (!is_mark(at) || figures_from(at + 1) != 2) return std::nullopt;
  if (is_mark(at + 3) && ChrUIsDigit(char_at(pairs, at + 4))) return std::nullopt;
  amount.cents = at;
  return amount;
}

template <class Visit>
void for_each_amount(const POLY_BASE_ILIST& regions, Visit visit) {
  for_each_reading(regions, [&](const WORDGRP&, WORD_CH& reading) {
    if (const std::optional<Amount> amount = amount_in(reading.pairs())) visit(reading, *amount);
  });
}

bool is_read_with(char16_t mark_before_cents, std::span<const GRPNCH> pairs, const Amount& amount) {
  const auto is_before_cents = [&](std::size_t mark) { return char_at(pairs, mark) == mark_before_cents; };
  return is_before_cents(amount.cents) && std::ranges::none_of(amount.thousands, is_before_cents);
}

void read_with_mark_before_cents(char16_t before_cents, WORD_CH& reading, const Amount& amount) {
  const bool is_point = before_cents == u'.';
  const std::span<GRPNCH> pairs = reading.pairs();
  for (const std::size_t mark : amount.thousands) read_as(is_point ? u"," : u".", pairs[mark], reading);
  read_as(is_point ? u"." : u",", pairs[amount.cents], reading);
}

bool has_one_mark(std::span<const GRPNCH> pairs, const Amount& amount) {
  return !amount.thousands.empty() && std::ranges::all_of(amount.thousands, [&](std::size_t mark) {
    return char_at(pairs, mark) == char_at(pairs, amount.cents);
  });
}

// Grows with the mark and with how far it hangs below the line.
int size_of(const CLUMPGRP& mark) {
  return mark.box.width() + mark.box.height() + mark.box.bottom - mark.start->sublines.baseline;
}

double excess_of_thousands(std::span<const GRPNCH> pairs, const Amount& amount) {
  double sum = 0;
  for (const std::size_t mark : amount.thousands) sum += size_of(*pairs[mark].group);
  return sum / static_cast<double>(amount.thousands.size()) - size_of(*pairs[amount.cents].group);
}

// A comma is the larger mark. Other amounts of the page do not count: one that lists articles "7.216.12" and "5.594.23"
// may well have prices such as "$9,715.51".
void follow_mark_sizes(const POLY_BASE_ILIST& regions) {
  constexpr double min_excess = 1.5;  // in pixels. On pages of article numbers it is 1 at most, in ledgers 2 or more.
  double sum = 0;
  int count = 0;
  for_each_amount(regions, [&](const WORD_CH& reading, const Amount& amount) {
    if (!has_one_mark(reading.pairs(), amount)) return;
    sum += excess_of_thousands(reading.pairs(), amount);
    ++count;
  });
  constexpr int min_count = 2;  // a single one must differ by twice that
  if (std::abs(sum) < min_excess * std::max(count, min_count)) return;
  for_each_amount(regions, [&](WORD_CH& reading, const Amount& amount) {
    if (has_one_mark(reading.pairs(), amount)) read_with_mark_before_cents(sum > 0 ? u'.' : u',', reading, amount);
  });
}

// Two different marks that PCC knows were not both misread: "1.917,50" may stand among prices in points.
bool has_clear_marks(std::span<const GRPNCH> pairs, const Amount& amount) {
  const auto is_clear = [&](std::size_t mark) { return pairs[mark].group->is_clear(char_at(pairs, mark)); };
  return is_read_with(char_at(pairs, amount.cents), pairs, amount) && is_clear(amount.cents) &&
         std::ranges::all_of(amount.thousands, is_clear);
}

// The marks before cents that agree with the rest of their amount, by where they stand.
class UsualMarks {
 public:
  explicit UsualMarks(const POLY_BASE_ILIST& regions) {
    for_each_amount(regions, [&](const WORD_CH& reading, const Amount& amount) {
      const std::span<const GRPNCH> pairs = reading.pairs();
      const char16_t mark = char_at(pairs, amount.cents);
      if (is_read_with(mark, pairs, amount)) places_.emplace_back(pairs[amount.cents].group->box.left, mark);
    });
  }

  // Null where they are few or differ.
  char16_t in_column_of(const GRPNCH& cents) const {
    constexpr int tolerance = 2;  // in pixels
    return usual([&](int place) { return std::abs(place - cents.group->box.left) <= tolerance; });
  }
  char16_t on_page() const {
    return usual([](int) { return true; });
  }

 private:
  template <class Counts>
  char16_t usual(Counts counts) const {
    constexpr int min_amounts = 2;
    constexpr int min_majority = 5;  // for each amount with the other mark
    const auto count = [&](char16_t mark) {
      return std::ranges::count_if(places_,
                                   [&](const auto& other) { return other.second == mark && counts(other.first); });
    };
    const std::ptrdiff_t points = count(u'.');
    const std::ptrdiff_t commas = count(u',');
    const auto [fewer, more] = std::minmax(points, commas);
    if (more < min_amounts || more < min_majority * fewer) return null_char;
    return points > commas ? u'.' : u',';
  }

  std::vector<std::pair<int, char16_t>> places_;
};

// Where the scan has left no tail to any comma, only the column shows which mark is which: among "9.82" and "544.38",
// "1.917.50" is no version or article number.
void follow_columns(const POLY_BASE_ILIST& regions) {
  const UsualMarks marks(regions);
  for_each_amount(regions, [&](WORD_CH& reading, const Amount& amount) {
    if (amount.thousands.empty()) return;  // below "12,50", "18.30" may be a time
    const GRPNCH& cents = reading.pairs()[amount.cents];
    if (has_clear_marks(reading.pairs(), amount)) return;
    const bool has_commas_only = has_one_mark(reading.pairs(), amount) && cents.choice->is(u',');  // as no number has
    const char16_t usual = has_commas_only ? marks.on_page() : marks.in_column_of(cents);
    if (usual != null_char && !is_read_with(usual, reading.pairs(), amount))
      read_with_mark_before_cents(usual, reading, amount);
  });
}

// How high the dots of the page's colons are, in heights of the figure or capital before them. A point is as high as
// they are in any face, though it may be taller than wide in narrow ones, and a comma is higher.
std::optional<double> height_of_dots(const POLY_BASE_ILIST& regions) {
  double sum = 0;
  int count = 0;
  for_each_reading(regions, [&](const WORDGRP&, const WORD_CH& reading) {
    const std::span<const GRPNCH> pairs = reading.pairs();
    for (std::size_t at = 1; at < pairs.size(); ++at) {
      const char16_t before = char_at(pairs, at - 1);
      if (char_at(pairs, at) != u':' || !(ChrUIsDigit(before) || ChrUIsUpper(before))) continue;
      std::vector<int> dots;
      for (const CLUMP& clump : pairs[at].group->clumps()) {
        for (const POLY_STEP& dot : only<POLY_STEP>(clump.outlines)) dots.push_back(dot.box.height());
      }
      if (dots.size() != 2) continue;  // they touch, or specks lie beside them
      sum += (dots[0] + dots[1]) / 2.0 / std::max<int>(pairs[at - 1].group->box.height(), 1);
      ++count;
    }
  });
  return count ? std::optional(sum / count) : std::nullopt;
}

// How much a mark looks like a comma, from about -1.3 for a clear point to 2.5 for a clear comma, and further apart on
// pages with colons. Where PCC hesitates, the tail still hangs below the figures, and makes the mark higher than the
// dot of a colon.
double likeness_to_comma(std::span<const GRPNCH> pairs, std::size_t at, std::optional<double> height_of_dot) {
  // In heights of the figures, as are the others. On average, worn points hang 0.05 below them at most, and worn commas
  // 0.07 or more.
  constexpr double usual_drop = 0.04;
  constexpr double usual_excess = 0.05;
  constexpr double max_difference = 0.2;  // a speck below a point hangs lower
  constexpr double weight = 10;
  const CLUMPGRP& mark = *pairs[at].group;
  const I2BOX& figure = pairs[at - 1].group->box;
  const double height = std::max<int>(figure.height(), 1);
  const auto value_of = [&](double difference, double usual) {
    return weight * (std::clamp(difference, -max_difference, max_difference) - usual);
  };
  double likeness = (pcc_distance(mark, u'.') - pcc_distance(mark, u',')) / 100.0 +
                    value_of((mark.box.bottom - figure.bottom) / height, usual_drop);
  if (height_of_dot) likeness += value_of(mark.box.height() / height - *height_of_dot, usual_excess);
  return likeness;
}

// 1 where the page's languages set a comma before cents, -1 where they set a point, and 0 if they differ.
int usual_direction() {
  const std::int64_t english = std::ranges::count(GlobalInfo::langs, LANGUAGES::english);
  const std::int64_t others = std::ssize(GlobalInfo::langs) - english;
  return english && others ? 0 : static_cast<int>(std::clamp<std::int64_t>(others - english, -1, 1));
}

}  // namespace

// Worn points and the heads of worn commas look alike, so the marks of the whole page tell which they are. One by one,
// they would give a receipt "RM100,00" between "RM96.20" and "RM3.80". Clear ones stay: among trains at "10.30", a
// ticket still costs "12,50".
void tell_worn_marks_together(const POLY_BASE_ILIST& regions, bool depth_is_known) {
  // Where the shapes leave it open, the language decides: tall points of narrow faces come to 0.4 on average, and most
  // commas to 1.5 or more.
  constexpr double weight_of_language = 0.5;  // for each mark
  constexpr double min_evidence = 1.8;        // a receipt with nothing but "20.00" and "9,40" comes to 1.9 or more
  // How far the marks may look like what they were read as, and still be the others: all of them on average, and each.
  // That of the sound ones is 1 or more on average.
  constexpr double max_mean = 0.7;
  constexpr double max_single = 1.2;
  const std::optional<double> height_of_dot = height_of_dots(regions);
  const auto for_each_without_thousands = [&](auto visit) {
    for_each_amount(regions, [&](WORD_CH& reading, const Amount& amount) {
      const std::span<GRPNCH> pairs = reading.pairs();
      if (amount.thousands.empty())
        visit(reading, pairs[amount.cents], likeness_to_comma(pairs, amount.cents, height_of_dot));
    });
  };
  // In "6.665,34" the marks differ, however worn they are.
  double contrast = 0;
  for_each_amount(regions, [&](const WORD_CH& reading, const Amount& amount) {
    const auto likeness = [&](std::size_t mark) { return likeness_to_comma(reading.pairs(), mark, height_of_dot); };
    if (!amount.thousands.empty()) contrast += likeness(amount.cents) - likeness(amount.thousands.back());
  });
  struct Likeness {
    double sum = 0;
    int count = 0;
  };
  Likeness points;
  Likeness commas;
  for_each_without_thousands([&](const WORD_CH&, const GRPNCH& mark, double likeness) {
    Likeness& all = mark.choice->is(u',') ? commas : points;
    all.sum += likeness;
    ++all.count;
  });
  const double leaning = usual_direction() * weight_of_language;
  const double evidence = points.sum + commas.sum + contrast + leaning * (points.count + commas.count);
  if (std::abs(evidence) < min_evidence) return;
  const bool are_commas = evidence > 0;
  const Likeness& misread = are_commas ? points : commas;
  const int direction = are_commas ? -1 : 1;
  // Some must have been read rightly: the points of a matrix printer stand a dot below the line, but none is read as a
  // comma. Only in English may all points have passed for commas. Against the custom of the language it takes as many,
  // for the points may be those of dates and times, and so it does where the depth of the marks has told them apart:
  // commas without tails look like points.
  const int read_rightly = (are_commas ? commas : points).count;
  const bool are_usual = !depth_is_known && leaning * evidence > 0;
  if (are_usual ? are_commas && read_rightly == 0 : read_rightly < misread.count) return;
  if (direction * misread.sum >= max_mean * misread.count) return;
  for_each_without_thousands([&](WORD_CH& reading, GRPNCH& mark, double likeness) {
    if (mark.choice->is(are_commas ? u'.' : u',') && direction * likeness < max_single)
      read_as(are_commas ? u"," : u".", mark, reading);
  });
}

void tell_thousands_from_cents(const POLY_BASE_ILIST& regions) {
  follow_mark_sizes(regions);
  follow_columns(regions);
}

}  // namespace zelk
