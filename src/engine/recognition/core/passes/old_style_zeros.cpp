#include "engine/recognition/core/passes/old_style_zeros.h"

#include <algorithm>
#include <map>
#include <optional>
#include <span>

#include "engine/model/clump/candidate.h"
#include "engine/model/clump/clump.h"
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
};

std::map<int, FigureHeights> measure_figures(const POLY_BASE_ILIST& regions) {
  std::map<int, FigureHeights> fonts;
  for_each_reading(regions, [&](const WORDGRP& word, const WORD_CH& reading) {
    for (const GRPNCH& pair : reading.pairs()) {
      if (!pair.group || !pair.choice || !pair.choice->is_any_of(u"012")) continue;
      const Sublines& lines = pair.group->start->sublines;
      if (!lines.known()) continue;
      FigureHeights& heights = fonts[word.font];
      ++(4 * pair.group->box.height() < 5 * lines.x_height() ? heights.small : heights.tall);
    }
  });
  return fonts;
}

// The serifs of an old-style 11 touch, and make an "n" of it.
void restore_elevens(WORD_CH& reading) {
  const std::span<GRPNCH> pairs = reading.pairs();
  const auto is_letter = [&](std::size_t at) {
    return at < pairs.size() && pairs[at].choice && ChrUIsAlpha(pairs[at].choice->get_ch());
  };
  bool changed = false;
  for (std::size_t i = 0; i < pairs.size(); ++i) {
    if (!pairs[i].group || !pairs[i].choice || !pairs[i].choice->is(u'n') || is_letter(i - 1) || is_letter(i + 1))
      continue;
    if (pairs[i].group->pcc_is_sure_of(u'n')) continue;
    pairs[i].choice = &offer_look_alike(*pairs[i].group, u"11");
    changed = true;
  }
  if (changed) reading.setup_str();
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
  one[0].choice = &offer_look_alike(*one[0].group, u"1");
  one[1].choice = &offer_look_alike(*one[1].group, u"0");
  reading.setup_str();
}

}  // namespace

void restore_old_style_ones(const POLY_BASE_ILIST& regions) {
  std::map<int, FigureHeights> fonts = measure_figures(regions);
  for_each_reading(regions, [&](const WORDGRP& word, WORD_CH& reading) {
    if (!fonts[word.font].are_old_style()) return;
    restore_elevens(reading);
    restore_tens(reading);
  });
}

void restore_old_style_zeros(const POLY_BASE_ILIST& regions) {
  std::map<int, HISTOGRAM> fonts = measure_fonts(regions);
  for_each_reading(regions, [&](const WORDGRP& word, WORD_CH& reading) {
    HISTOGRAM& excesses = fonts.at(word.font);
    if (excesses.total_count() < min_rings_of_font || excesses.median() < min_excess_of_letter) return;
    const std::span<GRPNCH> pairs = reading.pairs();
    bool changed = false;
    for (std::size_t i = 0; i < pairs.size(); ++i) {
      if (!is_ring(pairs[i]) || !is_among_figures(pairs, i)) continue;
      if (side_excess(*pairs[i].group).value_or(max_excess) > max_excess_of_zero) continue;
      pairs[i].choice = &offer_look_alike(*pairs[i].group, u"0");
      changed = true;
    }
    if (changed) reading.setup_str();
  });
}

}  // namespace zelk
