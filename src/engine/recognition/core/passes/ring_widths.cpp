#include "engine/recognition/core/passes/ring_widths.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <map>
#include <optional>
#include <span>
#include <vector>

#include "engine/model/clump/candidate.h"
#include "engine/model/clump/clump.h"
#include "engine/model/font/font_manager.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "host/image/pixels.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

constexpr std::size_t min_zeros = 4;

bool may_be_zero(const GRPNCH& pair) { return pair.group && pair.choice && pair.choice->is_any_of(u"0O"); }
bool is_figure(const GRPNCH& pair) { return pair.choice && ChrUIsDigit(pair.choice->get_ch()); }
bool is_letter(const GRPNCH& pair) { return pair.choice && ChrUIsAlpha(pair.choice->get_ch()); }

// Old-style zeros are as high as small letters.
bool is_tall(const CLUMPGRP& group) {
  constexpr double min_height = 1.2;  // in x-heights
  const Sublines& lines = group.start->sublines;
  return lines.known() && group.box.height() >= min_height * lines.x_height();
}

bool stands_like_an_x(const CLUMPGRP& group) {
  constexpr int tolerance = 8;  // a part of the x-height
  const Sublines& lines = group.start->sublines;
  const int leeway = 1 + lines.x_height() / tolerance;
  return lines.known() && std::abs(group.box.top - lines.x_line) <= leeway &&
         std::abs(group.box.bottom - lines.baseline) <= leeway;
}

// A comma may stand under the ring, but not widen it.
bool touches_neighbour(std::span<const GRPNCH> pairs, std::size_t at) {
  const I2BOX& ring = pairs[at].group->box;
  const auto is_alnum = [&](std::size_t i) {
    return i < pairs.size() && pairs[i].group && (is_letter(pairs[i]) || is_figure(pairs[i]));
  };
  return (is_alnum(at - 1) && pairs[at - 1].group->box.right > ring.left) ||
         (is_alnum(at + 1) && pairs[at + 1].group->box.left < ring.right);
}

// Typewriter faces for programs tell a zero by a dot or a stroke within it.
bool has_ink_inside(const CLUMPGRP& ring) {
  PIXELS picture;
  ring.render(picture);
  const int middle = picture.y_size() / 2;
  int strokes = 0;
  for (int x = 0; x < picture.x_size(); ++x) strokes += picture.is_black(x, middle) && !picture.is_black(x - 1, middle);
  return strokes > 2;
}

bool is_lone_ring_of_word(std::span<const GRPNCH> pairs) {
  return std::ranges::count_if(pairs, [](const GRPNCH& pair) { return is_letter(pair) || is_figure(pair); }) == 1;
}

// A font's zeros, and how wide they are over their height.
class ZerosOfFont {
 public:
  // Only those that follow a figure: the first of "02" may be an O.
  void learn(const WORD_CH& reading) {
    const std::span<const GRPNCH> pairs = reading.pairs();
    if (std::ranges::any_of(pairs, is_letter)) return;
    for (std::size_t i = 1; i < pairs.size(); ++i) {
      if (!may_be_zero(pairs[i]) || !is_figure(pairs[i - 1]) || !is_tall(*pairs[i].group)) continue;
      if (touches_neighbour(pairs, i)) continue;
      if (has_ink_inside(*pairs[i].group)) ++with_ink_;
      const I2BOX& box = pairs[i].group->box;
      widths_.push_back(static_cast<double>(box.width()) / box.height());
    }
  }

  void sort() { std::ranges::sort(widths_); }
  bool are_known() const { return widths_.size() >= min_zeros; }
  bool have_ink_inside() const { return with_ink_ + 1 >= widths_.size(); }

  // Of a few dozen, two may be misread: an O opened the number of a ticket, and "DOI" stayed "D0I".
  bool are_narrower_than(const I2BOX& ring) const { return exceeds(ring, widths_[9 * widths_.size() / 10]); }
  // Old-style zeros may be as round as an O.
  bool are_as_wide_as(const I2BOX& ring) const {
    constexpr double widest_zero = 0.85;
    const double usual = widths_[widths_.size() / 2];
    return usual <= widest_zero && ring.width() <= ring.height() * usual + 1;
  }

 private:
  static bool exceeds(const I2BOX& ring, double zero_width) {
    constexpr double min_excess = 1.6;  // in pixels
    constexpr double min_share = 0.08;  // of the zero's width
    const double zero = ring.height() * zero_width;
    return ring.width() >= zero + std::max(min_excess, min_share * zero);
  }

  std::vector<double> widths_;
  std::size_t with_ink_ = 0;
};

char16_t character_at(std::span<const GRPNCH> pairs, std::size_t at) {
  return at < pairs.size() && pairs[at].choice ? pairs[at].choice->get_ch() : null_char;
}

// The end of a number like "0x1f", which was read as "Ox1f", or `at` if none begins there. What follows it is no part
// of it: "0x20,offset".
std::size_t end_of_hexadecimal(std::span<const GRPNCH> pairs, std::size_t at) {
  if (ChrUIsAlNum(character_at(pairs, at - 1)) || character_at(pairs, at + 1) != u'x') return at;
  std::size_t end = at + 2;
  bool has_figure = false;
  for (; is_one_of(character_at(pairs, end), u"0123456789abcdefABCDEFOo"); ++end) has_figure |= is_figure(pairs[end]);
  return has_figure ? end : at;
}

// As in "isOpen" and "IOError", in faces where the two look alike. Codes with a zero have other figures, too, or are in
// capitals, or hexadecimal like "be0fea".
bool is_inside_name(std::span<const GRPNCH> pairs, std::size_t at) {
  const auto is_other_figure = [](const GRPNCH& pair) { return is_figure(pair) && !pair.choice->is(u'0'); };
  const auto is_beyond_f = [](const GRPNCH& pair) {
    return is_letter(pair) && ChrUConv2Lower(pair.choice->get_ch()) > u'f';
  };
  return std::ranges::any_of(pairs, is_beyond_f) && ChrUIsAlpha(character_at(pairs, at - 1)) &&
         ChrUIsAlpha(character_at(pairs, at + 1)) && ChrUIsLower(character_at(pairs, at + 2)) &&
         std::ranges::none_of(pairs, is_other_figure);
}

// Such as the "QKT0RW" of a booking, or the "0" of a program. A name in capitals has no zero, and is as often in a face
// that has none.
bool may_be_code(const WORD_CH& reading, bool is_fixed_pitch) {
  constexpr int min_letters = 5;
  const auto is_capital = [](const GRPNCH& pair) { return pair.choice && ChrUIsUpper(pair.choice->get_ch()); };
  return std::ranges::any_of(reading.pairs(), is_figure) || (is_fixed_pitch && is_lone_ring_of_word(reading.pairs())) ||
         (!reading.from_dictionary() && std::ranges::count_if(reading.pairs(), is_capital) >= min_letters);
}

// As in "O2" and "3O4". In scans some zeros of sums, dates and times are two pixels wider than the others.
bool may_be_letter_in_number(std::span<const GRPNCH> pairs) {
  const auto first = std::ranges::find_if(pairs, is_figure);
  const auto end = std::find_if_not(first, pairs.end(), is_figure);
  return end - first > 1 && std::none_of(end, pairs.end(), is_figure);
}

// Nothing where the print leaves it open.
std::optional<char16_t> shown_by_size(std::span<const GRPNCH> pairs, std::size_t at, const ZerosOfFont& zeros,
                                      bool is_fixed_pitch) {
  const CLUMPGRP& ring = *pairs[at].group;
  if (is_tall(ring) && has_ink_inside(ring)) return u'0';
  if (!zeros.are_known()) return std::nullopt;
  const bool is_lone = is_lone_ring_of_word(pairs);
  if (is_lone && stands_like_an_x(ring) && ring.is_clear(u'o')) return u'o';
  if (!is_tall(ring) || touches_neighbour(pairs, at)) return std::nullopt;
  const bool is_in_number = std::ranges::none_of(pairs, is_letter);
  if (zeros.have_ink_inside() || zeros.are_narrower_than(ring.box)) {
    // In one report, the zeros of "PM10" and "C10" were wider than those of its numbers.
    const bool follows_figure = at > 0 && is_figure(pairs[at - 1]);
    if (follows_figure && ring.is_clear(u'0')) return u'0';
    if ((is_in_number || follows_figure) && !ring.is_clear(u'O')) return std::nullopt;
    return is_in_number && !may_be_letter_in_number(pairs) ? std::nullopt : std::optional(u'O');
  }
  // In narrow print an O is no wider than a zero, and "OPTICARE" is a name.
  const bool may_begin_name = !ChrUIsAlNum(character_at(pairs, at - 1)) && std::ranges::none_of(pairs, is_figure);
  return !is_in_number && !is_fixed_pitch && !may_begin_name && zeros.are_as_wide_as(ring.box) ? std::optional(u'0')
                                                                                               : std::nullopt;
}

}  // namespace

void tell_zeros_by_width(const POLY_BASE_ILIST& regions) {
  std::map<int, ZerosOfFont> fonts;
  for_each_reading(regions, [&](const WORDGRP& word, const WORD_CH& reading) { fonts[word.font].learn(reading); });
  for (auto& [font, zeros] : fonts) zeros.sort();
  for_each_reading(regions, [&](const WORDGRP& word, WORD_CH& reading) {
    const bool is_fixed_pitch = font_mgr.is_font_fixed_pitch(word.font);
    if (!may_be_code(reading, is_fixed_pitch)) return;
    const ZerosOfFont& zeros = fonts[word.font];
    const std::span<GRPNCH> pairs = reading.pairs();
    std::size_t hexadecimal_end = 0;
    for (std::size_t i = 0; i < pairs.size(); ++i) {
      if (!pairs[i].group || !pairs[i].choice || !pairs[i].choice->is_any_of(u"0Oo")) continue;
      hexadecimal_end = std::max(hexadecimal_end, end_of_hexadecimal(pairs, i));
      const auto letter = i < hexadecimal_end         ? std::optional(u'0')
                          : pairs[i].choice->is(u'o') ? std::nullopt
                          : is_inside_name(pairs, i)  ? std::optional(u'O')
                                                      : shown_by_size(pairs, i, zeros, is_fixed_pitch);
      if (letter && !pairs[i].choice->is(*letter)) read_as({&*letter, 1}, pairs[i], reading);
    }
  });
}

}  // namespace zelk
