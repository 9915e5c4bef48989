#include "engine/recognition/core/passes/amount_marks.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "engine/model/clump/candidate.h"
#include "engine/model/clump/clump.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

// An amount with cents, such as "(1,234,567.89)" or "5.20".
struct Amount {
  std::vector<std::size_t> thousands;  // the marks before groups of three figures, if any
  std::size_t cents;                   // the mark before the last two
};

char16_t char_at(std::span<const GRPNCH> pairs, std::size_t at) {
  const CLASS_CH* choice = at < pairs.size() && pairs[at].group ? pairs[at].choice : nullptr;
  return choice && choice->length() == 1 ? choice->get_ch() : u' ';
}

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

// Grows with the mark and with how far it hangs below the line.
int size_of(const CLUMPGRP& mark) {
  return mark.box.width() + mark.box.height() + mark.box.bottom - mark.start->sublines.baseline;
}

double mean_size_of_thousands(std::span<const GRPNCH> pairs, const Amount& amount) {
  double sum = 0;
  for (const std::size_t mark : amount.thousands) sum += size_of(*pairs[mark].group);
  return sum / static_cast<double>(amount.thousands.size());
}

// The mean sizes of the marks in the page's amounts over a thousand.
struct MarkSizes {
  double thousands = 0;
  double cents = 0;
  int amounts = 0;

  double excess() const { return thousands - cents; }
  char16_t mark_before_cents() const { return excess() > 0 ? u'.' : u','; }
  // The marks of a version, such as "1.204.17", may differ by a pixel or two as well.
  bool tell_marks() const {
    constexpr double min_sum = 3;  // in pixels, as is the next
    constexpr double min_excess = 0.5;
    return std::abs(excess()) >= min_excess && std::abs(excess()) * amounts >= min_sum;
  }
};

MarkSizes measure_marks(const POLY_BASE_ILIST& regions) {
  MarkSizes sizes;
  for_each_amount(regions, [&](const WORD_CH& reading, const Amount& amount) {
    if (amount.thousands.empty()) return;
    sizes.thousands += mean_size_of_thousands(reading.pairs(), amount);
    sizes.cents += size_of(*reading.pairs()[amount.cents].group);
    ++sizes.amounts;
  });
  sizes.thousands /= std::max(sizes.amounts, 1);
  sizes.cents /= std::max(sizes.amounts, 1);
  return sizes;
}

bool needs_other_marks(std::span<const GRPNCH> pairs, const Amount& amount, const MarkSizes& sizes) {
  constexpr double tolerance = 1.5;  // in pixels
  const double cents = size_of(*pairs[amount.cents].group);
  const char16_t expected = sizes.mark_before_cents();
  const bool is_as_expected =
      char_at(pairs, amount.cents) == expected &&
      std::ranges::none_of(amount.thousands, [&](std::size_t mark) { return char_at(pairs, mark) == expected; });
  if (is_as_expected) return false;
  if (amount.thousands.empty()) return std::abs(cents - sizes.cents) < std::abs(cents - sizes.thousands);
  const double own_excess = mean_size_of_thousands(pairs, amount) - cents;
  return (sizes.excess() > 0 ? own_excess : -own_excess) >= std::abs(sizes.excess()) / 2 - tolerance;
}

}  // namespace

void tell_thousands_from_cents(const POLY_BASE_ILIST& regions) {
  const MarkSizes sizes = measure_marks(regions);
  if (!sizes.tell_marks()) return;
  const bool has_points = sizes.mark_before_cents() == u'.';
  for_each_amount(regions, [&](WORD_CH& reading, const Amount& amount) {
    const std::span<GRPNCH> pairs = reading.pairs();
    if (!needs_other_marks(pairs, amount, sizes)) return;
    const auto read_as = [&](std::size_t mark, std::u16string_view text) {
      pairs[mark].choice = &offer_look_alike(*pairs[mark].group, text);
    };
    for (const std::size_t mark : amount.thousands) read_as(mark, has_points ? u"," : u".");
    read_as(amount.cents, has_points ? u"." : u",");
    reading.setup_str();
  });
}

}  // namespace zelk
