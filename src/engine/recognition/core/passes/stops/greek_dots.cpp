#include "engine/recognition/core/passes/stops/greek_dots.h"

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/model/clump/candidate.h"
#include "engine/model/clump/clump.h"
#include "engine/model/clump/stop_under_arm.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

constexpr char16_t raised_dot = u'·';

// They stand on the baseline and end at the x-line.
constexpr std::u16string_view letters_of_x_height = u"αεικνοπστυωacemnorsuvwxz";

// The line of a single word at the end of a paragraph has no sublines to rely on, but the word has letters. A number
// has none, nor has "μ.μ.·".
std::optional<I2BOX> x_high_letter_before(std::span<const GRPNCH> pairs, std::size_t at) {
  for (std::size_t before = at; before-- > 0;) {
    if (pairs[before].group && pairs[before].choice && pairs[before].choice->is_any_of(letters_of_x_height))
      return pairs[before].group->box;
  }
  const CLUMPGRP& mark = *pairs[at].group;
  const Sublines& lines = mark.start->sublines;
  const char16_t before_mark = at > 0 ? char_at(pairs, at - 1) : null_char;
  if (!(ChrUIsDigit(before_mark) || before_mark == u'.') || !lines.known()) return std::nullopt;
  return I2BOX(mark.box.left, lines.x_line, mark.box.right, lines.baseline);
}

std::optional<char16_t> dot_at(const I2BOX& mark, const I2BOX& letter) {
  // In heights of the letter, from its foot to the middle of the dot. An accent lies above them.
  constexpr double highest_stop = 0.3;
  constexpr double lowest_raised = 0.4;
  constexpr double highest_raised = 1.1;
  const double level = (2 * letter.bottom - mark.top - mark.bottom) / 2.0 / letter.height();
  if (level < 0) return std::nullopt;
  if (level <= highest_stop) return u'.';
  return level >= lowest_raised && level <= highest_raised ? std::optional(raised_dot) : std::nullopt;
}

// To the classifiers, a small one behind a word is a tick or a short dash.
bool is_raised_dot(const CLUMPGRP& mark, const I2BOX& letter) {
  const POLY_STEP* outline = mark.clump_count == 1 && mark.start->outlines.has_one_member()
                                 ? mark.start->first_outline()->as<POLY_STEP>()
                                 : nullptr;
  return outline && is_compact(*outline) && dot_at(mark.box, letter) == raised_dot;
}

I2BOX box_without(const POLY_STEP& mark, const CLUMPGRP& group) {
  I2BOX rest;
  for (const CLUMP& clump : group.clumps()) {
    for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines))
      if (&outline != &mark) rest |= outline.box;
  }
  return rest;
}

// With the dot behind it, the bracket of "πέν.)·" passes for a γ. No letter is so high and narrow.
bool is_bracket(const I2BOX& box, const I2BOX& letter) {
  constexpr double min_height = 1.4;  // in heights of the letter
  constexpr int min_slimness = 3;
  return box.height() >= min_height * letter.height() && box.height() >= min_slimness * box.width() &&
         box.top < letter.top && box.bottom > letter.bottom;
}

// Stands free at the letter's right side, as the stop beside the tail of a final sigma.
const POLY_STEP* loose_dot(const CLUMPGRP& group, const I2BOX& letter) {
  constexpr int min_parts = 7;  // of the letter's height; less is a speck
  constexpr int max_parts = 3;
  const POLY_STEP* last = nullptr;
  for (const CLUMP& clump : group.clumps()) {
    for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines))
      if (!last || outline.box.right > last->box.right) last = &outline;
  }
  if (!last || !is_compact(*last)) return nullptr;
  const I2BOX& dot = last->box;
  if (min_parts * dot.height() < letter.height() || max_parts * dot.height() > letter.height()) return nullptr;
  const I2BOX rest = box_without(*last, group);
  // The end of a sigma that has broken off overlaps the rest. A stop may do so beneath the arm of an italic one.
  const bool is_free =
      dot.left >= rest.right || (dot_at(dot, letter) == u'.' && dot.left + dot.width() / 2 >= rest.right);
  return !rest.is_unset() && is_free ? last : nullptr;
}

bool ends_word(std::span<const GRPNCH> pairs, std::size_t at) {
  return at + 1 == pairs.size() || (pairs[at + 1].choice && pairs[at + 1].choice->is_any_of(u")”\""));
}

std::u16string settled(std::span<const GRPNCH> pairs, std::size_t at) {
  const auto [group, choice] = pairs[at];
  if (!group || !choice || choice->length() != 1) return {};
  const char16_t ch = choice->get_ch();
  const bool is_small_greek = ch >= u'Ά' && ChrUIsLower(ch);
  const bool may_be_dot = is_one_of(ch, u"'‘’`-,•");
  if (ch != raised_dot && !((is_small_greek || may_be_dot) && ends_word(pairs, at))) return {};
  const std::optional<I2BOX> letter = x_high_letter_before(pairs, at);
  if (!letter) return {};
  if (ch == raised_dot) return dot_at(group->box, *letter) == u'.' ? u"." : u"";
  if (may_be_dot) return is_raised_dot(*group, *letter) ? std::u16string{raised_dot} : u"";
  const POLY_STEP* mark = loose_dot(*group, *letter);
  const auto dot = mark ? dot_at(mark->box, *letter) : std::nullopt;
  if (!dot) return {};
  return {is_bracket(box_without(*mark, *group), *letter) ? u')' : ch, *dot};
}

}  // namespace

void settle_greek_dots(const POLY_BASE_ILIST& regions) {
  for_each_reading(regions, [](const WORDGRP&, WORD_CH& reading) {
    const std::span<GRPNCH> pairs = reading.pairs();
    for (std::size_t i = 0; i < pairs.size(); ++i) {
      const std::u16string text = settled(pairs, i);
      if (!text.empty()) read_as(text, pairs[i], reading);
    }
  });
}

}  // namespace zelk
