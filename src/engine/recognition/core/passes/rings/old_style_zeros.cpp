#include "engine/recognition/core/passes/rings/old_style_zeros.h"

#include <algorithm>
#include <map>
#include <span>
#include <string_view>

#include "engine/model/clump/candidate.h"
#include "engine/model/clump/clump.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/core/passes/rings/rings.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "host/base/histogram.h"
#include "host/image/pixels.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

constexpr int max_excess = 100;
constexpr int min_rings_of_font = 10;
// In pixels, of both sides of the ring over its top and foot. In Garamond at 9 to 12 points, an "o" has 3 to 5 and a 0
// at most 1.
constexpr int min_excess_of_letter = 4;
constexpr int max_excess_of_zero = 1;

bool is_ring(const GRPNCH& pair) { return pair.group && pair.choice && pair.choice->is_any_of(u"oоο"); }

// How much thicker the sides are than the top and the foot. Hairlines may have broken, so it needs no closed ring.
int side_excess(const CLUMPGRP& ring) {
  PIXELS picture;
  ring.render(picture);
  int excess = 0;
  for (int x = 0; x < picture.x_size(); ++x) excess += picture.is_black(x, picture.y_size() / 2);
  for (int y = 0; y < picture.y_size(); ++y) excess -= picture.is_black(picture.x_size() / 2, y);
  return excess;
}

std::map<int, HISTOGRAM> measure_fonts(const POLY_BASE_ILIST& regions) {
  std::map<int, HISTOGRAM> fonts;
  for_each_reading(regions, [&](const WORDGRP& word, const WORD_CH& reading) {
    HISTOGRAM& excesses = fonts.try_emplace(word.font, 0, max_excess).first->second;
    for (const GRPNCH& pair : reading.pairs()) {
      if (is_ring(pair)) excesses.add(std::clamp(side_excess(*pair.group), 0, max_excess - 1));
    }
  });
  return fonts;
}

bool is_old_figure(const GRPNCH& pair) { return pair.choice && ChrUIsDigit(pair.choice->get_ch()); }

// Within a word, where letters stand further apart.
bool is_closed_space(const GRPNCH& pair) { return pair.group && pair.group->is_space(); }

// The letters and figures around a ring, up to the next sign.
struct Surroundings {
  Surroundings(std::span<const GRPNCH> pairs, std::size_t at) {
    follows_figure = at > 0 && is_old_figure(pairs[at - 1]);
    const auto is_end = [](const GRPNCH& pair) {
      return !is_closed_space(pair) && (!pair.choice || !ChrUIsAlNum(pair.choice->get_ch()));
    };
    const auto ring = pairs.begin() + static_cast<std::ptrdiff_t>(at);
    const auto end = std::find_if(ring, pairs.end(), is_end);
    const auto start = std::find_if(std::make_reverse_iterator(ring), pairs.rend(), is_end).base();
    std::u16string rest;
    for (const GRPNCH& pair : std::span(ring + 1, std::max(ring + 1, end)))
      rest += pair.choice ? pair.choice->get_ch() : u' ';
    precedes_unit = ring == start && ChrUIsAlpha(char_at(pairs, at + 1)) && may_be_unit(rest);
    precedes_percent_sign = is_one_of(char_at(pairs, at + 1), u"%‰");
    precedes_capital = precedes_unit && ChrUIsUpper(char_at(pairs, at + 1));
    for (const GRPNCH& pair : std::span(start, end)) {
      if (is_closed_space(pair)) continue;
      if (is_old_figure(pair)) {
        ++figures;
      } else if (is_ring(pair)) {
        ++rings;
      } else if (!pair.choice->is_any_of(u"xXхХ")) {
        ++(ChrUIsLower(pair.choice->get_ch()) ? small_letters : capitals);
      }
    }
  }

  // As in "0", "30x", "0cm", "ca0659ab" and "AGD0Z". But "No", "on" and "foo3" have no zero.
  bool allow_zero(const WORD_CH& reading) const {
    constexpr int min_capitals = 3;
    constexpr int min_figures = 3;
    if (precedes_unit && !is_listed_word(reading)) return true;
    if (small_letters > 0) return follows_figure || figures >= min_figures;
    return figures > 0 || capitals == 0 || capitals >= min_capitals;
  }
  // Also as in "0Hz" and "0%".
  bool allow_only_zero() const {
    if (precedes_capital) return true;
    return small_letters == 0 && (figures > 0 || (capitals == 0 && (rings > 2 || precedes_percent_sign)));
  }

  bool follows_figure = false;
  bool precedes_unit = false;
  bool precedes_capital = false;
  bool precedes_percent_sign = false;
  int figures = 0;
  int rings = 0;
  int capitals = 0;
  int small_letters = 0;
};

// How many figures of a font are as high as its small letters, and how many are higher.
struct FigureHeights {
  int small = 0;
  int tall = 0;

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

// As in ".so.8", where the figures of a page have taught AMM what such a ring is.
bool is_letter_read_as_zero(std::span<const GRPNCH> pairs, std::size_t at) {
  return char_at(pairs, at) == u'0' && ChrUIsLower(char_at(pairs, at - 1)) && !ChrUIsDigit(char_at(pairs, at + 1)) &&
         is_as_high_as_x(*pairs[at].group) && side_excess(*pairs[at].group) >= min_excess_of_letter;
}

}  // namespace

void restore_old_style_zeros(const POLY_BASE_ILIST& regions) {
  std::map<int, HISTOGRAM> fonts = measure_fonts(regions);
  std::map<int, FigureHeights> figures = measure_figures(regions);
  for_each_reading(regions, [&](const WORDGRP& word, WORD_CH& reading) {
    if (figures[word.font].are_tall()) return;
    // In small italics, a zero is as thin as an "o".
    const HISTOGRAM& excesses = fonts.at(word.font);
    const bool differ = excesses.total_count() >= min_rings_of_font && excesses.median() >= min_excess_of_letter;
    const std::span<GRPNCH> pairs = reading.pairs();
    for (std::size_t i = 0; i < pairs.size(); ++i) {
      if (differ && is_letter_read_as_zero(pairs, i)) read_as(u"o", pairs[i], reading);
      if (!is_ring(pairs[i])) continue;
      const Surroundings surroundings(pairs, i);
      if (differ ? surroundings.allow_zero(reading) && side_excess(*pairs[i].group) <= max_excess_of_zero
                 : surroundings.allow_only_zero() && figures[word.font].small > 0)
        read_as(u"0", pairs[i], reading);
    }
  });
}

}  // namespace zelk
