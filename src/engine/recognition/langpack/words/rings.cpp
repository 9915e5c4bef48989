#include "engine/recognition/langpack/words/rings.h"

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <span>

#include "engine/model/font/font_manager.h"
#include "engine/model/font/font_tunables.h"
#include "engine/model/word/word_group.h"
#include "engine/recognition/langpack/words/preference.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

constexpr std::u16string_view letters_like_zero = u"OОΟ";

enum class Ring { unknown, zero, letter };

bool is_ring(char16_t ch) { return ch == u'0' || is_one_of(ch, letters_like_zero); }

// Whether a zero or an O is its only letter or digit, but for the x of a hexadecimal "0x".
bool is_lone_ring(const WORD_CH& reading) {
  const GRPNCH* ring = nullptr;
  for (const GRPNCH& pair : reading.pairs()) {
    const char16_t ch = pair.choice ? pair.choice->get_ch() : null_char;
    if (!ChrUIsAlNum(ch) || (ring && &pair == ring + 1 && is_one_of(ch, u"xX"))) continue;
    if (ring || !is_ring(ch)) return false;
    ring = &pair;
  }
  return ring != nullptr;
}

// By the width over the height, in 80 faces: that of a zero is 0.74 at most, and that of an O at least 0.76 but for
// condensed and some typewriter faces. Small print may gain a pixel, and then the face's "e" tells.
Ring ring_by_width(const I2BOX& box, const FONT_STAT* font) {
  constexpr double widest_zero = 0.75;
  constexpr double widest_zero_in_e = 0.92;  // in the same measure of the face's "e"; an O of a condensed face has 0.93
  if (box.width() - 1 > widest_zero * box.height()) return Ring::letter;
  if (!font || font->is_fixed_pitch() || font->letter_unit <= 0) return Ring::unknown;
  const double width = static_cast<double>(box.width()) / box.height();
  const double e_width = font->letter_unit / fcon_default_spacesize / font->x_height.mean;
  if (width < widest_zero_in_e * e_width) return Ring::zero;
  return width < widest_zero ? Ring::unknown : Ring::letter;
}

bool differ_only_in_rings(const WORD_CH& a, const WORD_CH& b) {
  const auto are_alike = [](char16_t x, char16_t y) {
    return x == y || (x == u'0' && is_one_of(y, letters_like_zero)) || (y == u'0' && is_one_of(x, letters_like_zero));
  };
  return a.string() != b.string() && std::ranges::equal(a.string(), b.string(), are_alike);
}

// As in the "1MG7N" of a licence number, while the figure of "NANDOS3" ends a name.
bool has_figure_before_capital(std::span<const GRPNCH> pairs) {
  const auto is_pair = [](const GRPNCH& a, const GRPNCH& b) {
    return a.choice && b.choice && ChrUIsDigit(a.choice->get_ch()) && !a.choice->is(u'0') &&
           ChrUIsUpper(b.choice->get_ch());
  };
  return std::ranges::adjacent_find(pairs, is_pair) != pairs.end();
}

// A code such as "X4B0T" has fewer capitals together than a name, and the hexadecimal "FFC0CB" none beyond F. In a
// longer one such as "13RVV-U0VPX", other figures stand among the capitals.
bool has_zero_among_capitals(const WORD_CH& reading, const FONT_STAT* font) {
  constexpr std::ptrdiff_t min_capitals = 3;
  const std::span<const GRPNCH> pairs = reading.pairs();
  if (has_figure_before_capital(pairs)) return false;
  const auto is_capital = [](const GRPNCH& pair) { return pair.choice && ChrUIsUpper(pair.choice->get_ch()); };
  for (std::size_t i = 1; i + 1 < pairs.size(); ++i) {
    const auto [group, choice] = pairs[i];
    if (!group || !choice || !choice->is(u'0') || !is_capital(pairs[i - 1]) || !is_capital(pairs[i + 1])) continue;
    const auto zero = pairs.begin() + static_cast<std::ptrdiff_t>(i);
    const auto end = std::find_if_not(zero + 1, pairs.end(), is_capital);
    const auto start = std::find_if_not(std::make_reverse_iterator(zero), pairs.rend(), is_capital).base();
    const bool is_name = end - start > min_capitals &&
                         std::any_of(start, end, [](const GRPNCH& pair) { return pair.choice->get_ch() > u'F'; });
    if (is_name && ring_by_width(group->box, font) != Ring::zero) return true;
  }
  return false;
}

// Old-style zeros are as wide as they are high, but only as high as small letters.
bool is_tall(const CLUMPGRP& group) {
  constexpr double min_height = 1.2;  // in x-heights
  return group.box.height() > min_height * group.start->sublines.x_height();
}

// Whether no word and no number says what its rings are. In worn print a zero may gain some width, and most numbers are
// amounts, so figures alone make a number.
bool leaves_rings_open(const WORD_CH& reading) {
  const auto is_other_letter = [](char16_t ch) { return ChrUIsAlpha(ch) && !is_ring(ch); };
  return is_lone_ring(reading) ||
         (!reading.from_dictionary() && std::ranges::any_of(reading.string(), is_other_letter));
}

char16_t character(std::span<const GRPNCH> pairs, std::size_t at) {
  return at < pairs.size() && pairs[at].choice ? pairs[at].choice->get_ch() : null_char;
}

bool is_seen_as_letter(const CLUMPGRP& group) {
  constexpr int min_lead = 50000;
  const auto lp_of = [&](std::u16string_view characters) {
    const auto choice =
        std::ranges::find_if(group.choices, [&](const CLASS_CH& it) { return it.is_any_of(characters); });
    return choice && choice->is_log_prob() ? choice->class_lp() : unset_lp;
  };
  return lp_of(letters_like_zero) - lp_of(u"0") > min_lead;
}

bool touches_neighbour(std::span<const GRPNCH> pairs, std::size_t at) {
  const I2BOX& ring = pairs[at].group->box;
  return (at > 0 && pairs[at - 1].group && pairs[at - 1].group->box.right >= ring.left) ||
         (at + 1 < pairs.size() && pairs[at + 1].group && pairs[at + 1].group->box.left <= ring.right);
}

// Amid formulas, the "O2" of oxygen is no number. Yet most such words are, as in "03-55423228", so all the evidence
// must be against a zero.
bool is_oxygen(const WORD_CH& reading, const FONT_STAT* font) {
  const std::span<const GRPNCH> pairs = reading.pairs();
  const bool has_its_form = is_ring(character(pairs, 0)) && is_one_of(character(pairs, 1), u"23") &&
                            (pairs.size() == 2 || (pairs.size() == 3 && is_one_of(character(pairs, 2), u",.;)")));
  return has_its_form && !touches_neighbour(pairs, 0) && is_seen_as_letter(*pairs[0].group) &&
         ring_by_width(pairs[0].group->box, font) == Ring::letter;
}

// Amid figures a zero may be as wide as an O where it touches its neighbour, is italic, or is worn, as in "Fax:03-".
// There the classifiers must see the letter, too, or the ring be wider still. Not so in "H2O".
Ring ring_at(std::span<const GRPNCH> pairs, std::size_t at, const FONT_STAT* font) {
  constexpr double widest_doubtful_zero = 0.9;
  const CLUMPGRP& group = *pairs[at].group;
  const Ring shape = ring_by_width(group.box, font);
  const bool is_beside_letter = ChrUIsAlpha(character(pairs, at - 1)) || ChrUIsAlpha(character(pairs, at + 1));
  const bool follows_figure = ChrUIsDigit(character(pairs, at - 1));
  const bool is_beside_figure = follows_figure || ChrUIsDigit(character(pairs, at + 1));
  const bool is_clear = follows_figure && !touches_neighbour(pairs, at) && !(font && font->is_italic());
  const bool may_be_zero = is_beside_figure && !is_beside_letter && !is_clear &&
                           group.box.width() < widest_doubtful_zero * group.box.height();
  return shape == Ring::letter && may_be_zero && !is_seen_as_letter(group) ? Ring::unknown : shape;
}

// A worn "O" may lose some width, and no name such as "Osama" holds a zero. A code in small letters has other figures.
bool may_hold_zero(const WORD_CH& reading) {
  const auto is_figure = [](char16_t ch) { return ChrUIsDigit(ch) && !is_ring(ch); };
  return is_lone_ring(reading) || std::ranges::none_of(reading.string(), ChrUIsLower) ||
         std::ranges::any_of(reading.string(), is_figure);
}

void read_rings_by_width(WORD_CH& reading, const FONT_STAT* font) {
  const std::span<GRPNCH> pairs = reading.pairs();
  const bool takes_zeros = may_hold_zero(reading);
  bool changed = false;
  for (std::size_t i = 0; i < pairs.size(); ++i) {
    if (!is_ring(character(pairs, i)) || !is_tall(*pairs[i].group)) continue;
    const Ring shape = ring_at(pairs, i, font);
    if (shape == Ring::unknown || pairs[i].choice->is(u'0') == (shape == Ring::zero)) continue;
    if (shape == Ring::zero && !takes_zeros) continue;
    const auto meant = std::ranges::find_if(pairs[i].group->choices, [&](const CLASS_CH& it) {
      return shape == Ring::zero ? it.is(u'0') : it.is_any_of(letters_like_zero);
    });
    if (!meant) continue;
    pairs[i].choice = meant.get();
    changed = true;
  }
  if (changed) reading.setup_str();
}

}  // namespace

void settle_rings(const WordPoset& slots, const WORDGRP& word) {
  const FONT_STAT* font = font_mgr.nfont_from_index(word.first_break->font);
  for (WORD_CH* reading : slots) {
    if (reading && (leaves_rings_open(*reading) || is_oxygen(*reading, font))) read_rings_by_width(*reading, font);
  }
}

void settle_zeros_among_capitals(const WordPoset& slots, const WORDGRP& word) {
  const FONT_STAT* font = font_mgr.nfont_from_index(word.first_break->font);
  for (WORD_CH* misreading : slots) {
    if (!misreading || !has_zero_among_capitals(*misreading, font)) continue;
    for (WORD_CH* meant : slots) {
      if (meant && differ_only_in_rings(*meant, *misreading) && !has_zero_among_capitals(*meant, font))
        prefer_to_misreading(*meant, *misreading);
    }
  }
}

}  // namespace zelk
