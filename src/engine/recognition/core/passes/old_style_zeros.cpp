#include "engine/recognition/core/passes/old_style_zeros.h"

#include <algorithm>
#include <map>
#include <optional>
#include <span>
#include <string_view>

#include "engine/model/clump/candidate.h"
#include "engine/model/clump/clump.h"
#include "engine/recognition/classify/italic_slash.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "host/base/histogram.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

constexpr int max_excess = 100;
constexpr int min_rings_of_font = 10;
// In pixels, of both sides of the ring over its top and foot. In Garamond at 9 to 12 points, an "o" has 4 or 5 and a 0
// at most 1.
constexpr int min_excess_of_letter = 4;
constexpr int max_excess_of_zero = 2;

bool is_ring(const GRPNCH& pair) { return pair.group && pair.choice && pair.choice->is_any_of(u"oоο"); }

// How much thicker the sides are than the top and the foot.
std::optional<int> side_excess(const CLUMPGRP& ring) {
  const POLY_BASE* outline = ring.start->first_outline();
  if (!outline || outline->children.size() != 1 || outline->box != ring.box) return std::nullopt;
  const I2BOX& hole = outline->children.front()->box;
  return (ring.box.width() - hole.width()) - (ring.box.height() - hole.height());
}

std::map<int, HISTOGRAM> measure_fonts(const POLY_BASE_ILIST& regions) {
  std::map<int, HISTOGRAM> fonts;
  for_each_reading(regions, [&](const WORDGRP& word, const WORD_CH& reading) {
    HISTOGRAM& excesses = fonts.try_emplace(word.font, 0, max_excess).first->second;
    for (const GRPNCH& pair : reading.pairs()) {
      const std::optional<int> excess = is_ring(pair) ? side_excess(*pair.group) : std::nullopt;
      if (excess) excesses.add(std::clamp(*excess, 0, max_excess - 1));
    }
  });
  return fonts;
}

// As in "0", "30x" and "xx00". Between other letters there is no figure.
bool is_among_figures(std::span<const GRPNCH> pairs, std::size_t at) {
  const auto is_letter = [&](const GRPNCH& pair) { return pair.choice && ChrUIsAlpha(pair.choice->get_ch()); };
  const auto may_stand_by_figure = [&](const GRPNCH& pair) { return is_ring(pair) || pair.choice->is_any_of(u"xXхХ"); };
  const auto is_end = [&](const GRPNCH& pair) { return !pair.choice || !ChrUIsAlNum(pair.choice->get_ch()); };
  const auto ring = pairs.begin() + static_cast<std::ptrdiff_t>(at);
  const auto end = std::find_if(ring, pairs.end(), is_end);
  const auto start = std::find_if(std::make_reverse_iterator(ring), pairs.rend(), is_end).base();
  return std::all_of(start, end, [&](const GRPNCH& pair) { return !is_letter(pair) || may_stand_by_figure(pair); });
}

// Of a font whose figures are as high as its small letters.
struct FigureHeights {
  int small = 0;
  int tall = 0;

  bool are_old_style() const { return small > tall; }
  bool are_tall() const { return tall > small; }
};

// In Liberation Sans, figures and capitals are only 1.2 times as high.
bool is_as_high_as_x(const CLUMPGRP& group) {
  constexpr double max_height = 1.13;  // in x-heights
  const Sublines& lines = group.start->sublines;
  return lines.known() && group.box.height() <= max_height * lines.x_height();
}

std::map<int, FigureHeights> measure_figures(const POLY_BASE_ILIST& regions) {
  std::map<int, FigureHeights> fonts;
  for_each_reading(regions, [&](const WORDGRP& word, const WORD_CH& reading) {
    for (const GRPNCH& pair : reading.pairs()) {
      if (!pair.group || !pair.choice || !pair.choice->is_any_of(u"012")) continue;
      if (!pair.group->start->sublines.known()) continue;
      FigureHeights& heights = fonts[word.font];
      ++(is_as_high_as_x(*pair.group) ? heights.small : heights.tall);
    }
  });
  return fonts;
}

// An old-style 1 is a small capital I.
bool may_be_one(const CLUMPGRP& group) {
  return is_as_high_as_x(group) &&
         std::ranges::any_of(group.choices, [](const CLASS_CH& choice) { return choice.is_any_of(u"1Il"); });
}

// An "r" that begins a word of rings alone, as no word does.
bool is_one_before_zeros(std::span<const GRPNCH> pairs, std::size_t at) {
  const auto is_letter = [](const GRPNCH& pair) { return pair.choice && ChrUIsAlNum(pair.choice->get_ch()); };
  if (!pairs[at].choice->is(u'r') || (at > 0 && is_letter(pairs[at - 1]))) return false;
  const auto rest = pairs.subspan(at + 1);
  const auto end = std::ranges::find_if_not(rest, is_letter);
  return end != rest.begin() && std::all_of(rest.begin(), end, is_ring);
}

// In bold Garamond the two touch: "02/02h962". The stem of an "h" is upright, as in "12h30".
bool is_slash_and_one(std::span<const GRPNCH> pairs, std::size_t at) {
  constexpr double min_free_corner = 0.15;  // of the width
  const auto is_figure = [](const GRPNCH& pair) { return pair.choice && ChrUIsDigit(pair.choice->get_ch()); };
  if (at == 0 || at + 1 == pairs.size() || !is_figure(pairs[at - 1]) || !is_figure(pairs[at + 1])) return false;
  const CLUMP& stem = *pairs[at].group->start;
  return free_corners(stem).top_left >= min_free_corner * stem.box.width();
}

// What an old-style 1 was taken for, or an 11 whose serifs touch.
std::u16string_view ones_for(std::span<const GRPNCH> pairs, std::size_t at) {
  const GRPNCH& pair = pairs[at];
  if (!pair.group || !pair.choice) return {};
  const auto is_letter = [&](std::size_t i) {
    return i < pairs.size() && pairs[i].choice && ChrUIsAlpha(pairs[i].choice->get_ch());
  };
  const bool is_alone = !is_letter(at - 1) && !is_letter(at + 1);
  if (pair.choice->is(u'n')) return is_alone && !pair.group->pcc_is_sure_of(u'n') ? u"11" : u"";
  if (pair.choice->is(u'h')) return is_slash_and_one(pairs, at) ? u"/1" : u"";
  if (!may_be_one(*pair.group)) return {};
  // These reach below the line. So "4,019.07" can be told from "4,039.07".
  if (pair.choice->is_any_of(u"34579")) return u"1";
  if (pair.choice->is_any_of(u"Il")) return is_alone ? u"1" : u"";
  return is_one_before_zeros(pairs, at) ? u"1" : u"";
}

void restore_ones(WORD_CH& reading) {
  const std::span<GRPNCH> pairs = reading.pairs();
  for (std::size_t i = 0; i < pairs.size(); ++i) {
    const std::u16string_view ones = ones_for(pairs, i);
    if (ones.empty()) continue;
    const bool zeros_follow = pairs[i].choice->is(u'r');
    read_as(ones, pairs[i], reading);
    while (zeros_follow && i + 1 < pairs.size() && is_ring(pairs[i + 1])) read_as(u"0", pairs[++i], reading);
  }
}

// An old-style 1 has the serifs of a small capital I, and passes for a Cyrillic "т": "10%" and "10.8" came out as "то%"
// and "то.8".
void restore_tens(WORD_CH& reading) {
  const std::span<GRPNCH> pairs = reading.pairs();
  const auto is_one = [](const CLASS_CH& choice) { return choice.is(u'1'); };
  const auto is_letter = [](const GRPNCH& pair) { return pair.choice && ChrUIsAlpha(pair.choice->get_ch()); };
  const auto is_figure = [](const GRPNCH& pair) {
    return pair.choice && (ChrUIsDigit(pair.choice->get_ch()) || pair.choice->is(u'%'));
  };
  const auto one = std::ranges::find_if(pairs, is_letter);
  if (std::ranges::count_if(pairs, is_letter) != 2 || !is_ring(one[1]) || !one->choice->is(u'т') || !one->group ||
      std::ranges::none_of(one->group->choices, is_one) || std::ranges::none_of(pairs, is_figure)) {
    return;
  }
  read_as(u"1", one[0], reading);
  read_as(u"0", one[1], reading);
}

}  // namespace

void restore_old_style_ones(const POLY_BASE_ILIST& regions) {
  std::map<int, FigureHeights> fonts = measure_figures(regions);
  for_each_reading(regions, [&](const WORDGRP& word, WORD_CH& reading) {
    if (!fonts[word.font].are_old_style()) return;
    restore_ones(reading);
    restore_tens(reading);
  });
}

void restore_old_style_zeros(const POLY_BASE_ILIST& regions) {
  std::map<int, HISTOGRAM> fonts = measure_fonts(regions);
  std::map<int, FigureHeights> figures = measure_figures(regions);
  for_each_reading(regions, [&](const WORDGRP& word, WORD_CH& reading) {
    if (figures[word.font].are_tall()) return;
    HISTOGRAM& excesses = fonts.at(word.font);
    if (excesses.total_count() < min_rings_of_font || excesses.median() < min_excess_of_letter) return;
    const std::span<GRPNCH> pairs = reading.pairs();
    for (std::size_t i = 0; i < pairs.size(); ++i) {
      if (!is_ring(pairs[i]) || !is_among_figures(pairs, i)) continue;
      if (side_excess(*pairs[i].group).value_or(max_excess) <= max_excess_of_zero) read_as(u"0", pairs[i], reading);
    }
  });
}

}  // namespace zelk
