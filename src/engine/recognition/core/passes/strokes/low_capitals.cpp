#include "engine/recognition/core/passes/strokes/low_capitals.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/model/clump/candidate.h"
#include "engine/model/clump/clump.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "host/base/median.h"
#include "host/language/alphabets.h"
#include "host/language/character_classes.h"
#include "host/language/character_extents.h"
#include "host/language/is_one_of.h"

namespace zelk {
namespace {

// Most Latin lines show how high their capitals are. But in "(ppm)" nearly all letters reach below the line, and a rule
// under "population" may cut off what does: they would become "(PPm)" and "PoPulation". So a Latin "P" can be lowered,
// but no "p" is raised.
constexpr std::u16string_view enlarged_small_letters = u"PВГЖЗИКЛМНОПРСТУХЦЧШЩЪЫЬЭЮЯЄЉЊЏΕΙΚΟΠΤΥΧ";
constexpr std::u16string_view same_shape_letters = u"cmosuvwxz";
constexpr std::u16string_view x_high_letters = u"aemnruагежзиклмнопрстухцчшщъыьэюяєљњџαγεηικμνοπρσςτυχω";

// The box of a letter that is surely x-high. Where letters touch or lean into each other, that of the "е" in "Медведев"
// may hold a corner of the "М", so the nearest three have to agree.
std::optional<I2BOX> x_high_neighbour(std::span<const GRPNCH> pairs, std::size_t at) {
  constexpr std::size_t letters_asked = 3;
  std::vector<I2BOX> found;
  for (std::size_t reach = 1; reach < pairs.size() && found.size() < letters_asked; ++reach) {
    for (const std::size_t i : {at - reach, at + reach}) {
      if (i < pairs.size() && pairs[i].group && pairs[i].choice && pairs[i].choice->is_any_of(x_high_letters))
        found.push_back(pairs[i].group->box);
    }
  }
  if (found.empty()) return std::nullopt;
  const auto middle = found.begin() + std::ssize(found) / 2;
  std::ranges::nth_element(found, middle, {}, &I2BOX::top);
  return *middle;
}

// A "p" within a word, or one that hangs below the line. In faces with low capitals, as on many receipts, the P of
// "Price" is hardly higher than the small letters.
bool may_be_small_p(std::span<const GRPNCH> pairs, std::size_t at, const I2BOX& neighbour) {
  constexpr double min_drop = 0.1;  // in heights
  const I2BOX& box = pairs[at].group->box;
  const char16_t before = at > 0 && pairs[at - 1].choice ? pairs[at - 1].choice->get_ch() : u' ';
  if (box.bottom - neighbour.bottom >= min_drop * box.height() || ChrUIsLower(before)) return true;
  const auto is_like_it = [&](const GRPNCH& pair) {
    return pair.group && pair.choice && pair.choice->is_any_of(u"Pp") && pair.group->box.top <= box.top + 1;
  };
  return !ChrUIsAlNum(before) && std::ranges::any_of(pairs.subspan(at + 1), is_like_it);
}

// As the "ΤΟ" of "για ΤΟ γράμμα": a word of letters that have one shape in both cases, and as low as the small ones
// before it.
bool is_in_low_capitals(std::span<const GRPNCH> pairs, const I2BOX& before) {
  constexpr double max_difference = 0.1;  // of their tops, in heights of the letter
  const bool ends_in_mark = !pairs.empty() && pairs.back().choice && !ChrUIsAlNum(pairs.back().choice->get_ch());
  const std::span<const GRPNCH> letters = pairs.first(pairs.size() - (ends_in_mark ? 1 : 0));
  return letters.size() > 1 && std::ranges::all_of(letters, [&](const GRPNCH& pair) {
           if (!pair.group || !pair.choice || pair.choice->length() != 1) return false;
           const char16_t letter = pair.choice->get_ch();
           const I2BOX& box = pair.group->box;
           return !is_latin_letter(letter) && is_one_of(letter, enlarged_small_letters) &&
                  std::abs(box.top - before.top) <= max_difference * box.height();
         });
}

// In a text as short as "12 Mar" the figures and the capital pass for x-high, and the small letters for too low.
bool is_capital_of_short_text(std::span<const GRPNCH> pairs, std::size_t at) {
  const auto is_x_high = [](const GRPNCH& pair) { return pair.choice && pair.choice->is_any_of(x_high_letters); };
  const std::span<const GRPNCH> rest = pairs.subspan(at + 1);
  return at == 0 && pairs[at].choice->is_any_of(same_shape_letters) && std::ranges::any_of(rest, is_x_high) &&
         std::ranges::all_of(rest, [&](const GRPNCH& pair) {
           return !is_x_high(pair) || pair.choice->flag(CLASS_CH_FLAGS::bad_sublines);
         });
}

// The "s" of "As" where it stands for the initials of a name. They have no other letters beside them that would show
// how high a small one is, but are all of one height.
bool is_small_among_initials(std::span<const GRPNCH> pairs, std::size_t at) {
  constexpr std::size_t most_initials = 3;
  constexpr double max_difference = 0.08;  // in heights
  if (pairs.size() > most_initials || !pairs[at].choice->is_any_of(same_shape_letters)) return false;
  const I2BOX& box = pairs[at].group->box;
  const auto is_level_capital = [&](const GRPNCH& pair) {
    if (!pair.group || !pair.choice || !ChrUIsUpper(pair.choice->get_ch())) return false;
    const double tolerance = max_difference * pair.group->box.height();
    return std::abs(pair.group->box.top - box.top) <= tolerance &&
           std::abs(pair.group->box.bottom - box.bottom) <= tolerance;
  };
  return std::ranges::any_of(pairs, is_level_capital);
}

// The "y" of a lone "Qty", in which most letters reach below the line and none is x-high: as a whole it lies lower than
// the "t". So does the "p" of "5p", which is about as high as the figure, unlike a capital index.
bool hangs_behind_tall_character(std::span<const GRPNCH> pairs, std::size_t at) {
  constexpr double min_drop = 0.05;  // in heights, as are the next; some faces have a low "t"
  constexpr double min_tail = 0.15;
  constexpr double max_tail = 0.45;            // a capital index may hang lower still
  constexpr double min_height_of_pence = 0.9;  // to that of the figure; a capital index has 0.83 or less
  const auto [group, choice] = pairs[at];
  if (at == 0 || !choice->is_any_of(u"PY") || !pairs[at - 1].group || !pairs[at - 1].choice) return false;
  const char16_t before = pairs[at - 1].choice->get_ch();
  const auto size = ChrUSizeAttrib(before);
  const I2BOX& box = group->box;
  const I2BOX& other = pairs[at - 1].group->box;
  const int tail = box.bottom - other.bottom;
  const bool may_be_pence =
      ChrUIsDigit(before) && choice->is(u'P') && box.height() >= min_height_of_pence * other.height();
  return (ChrUIsLower(before) || may_be_pence) && size && size->ascends && !size->descends &&
         box.top - other.top >= min_drop * box.height() && tail >= min_tail * box.height() &&
         tail <= max_tail * box.height();
}

// The same letter in the other case, if its height beside that one says that it is that.
std::optional<char16_t> recased(std::span<const GRPNCH> pairs, std::size_t at) {
  // In heights of that letter. A capital stands up by a third above it, and by a quarter in typewriter faces.
  constexpr double highest_small_letter = 0.125;
  constexpr double lowest_capital = 0.2;
  constexpr double highest_capital = 0.6;  // beyond that there is an accent, or a speck
  constexpr double shortest_feet = 0.1;
  const auto [group, choice] = pairs[at];
  if (!group || !choice || choice->length() != 1) return std::nullopt;
  const char16_t letter = choice->get_ch();
  const char16_t capital = ChrUConv2Upper(letter);
  if (is_small_among_initials(pairs, at)) return capital;
  if (hangs_behind_tall_character(pairs, at)) return ChrUConv2Lower(letter);
  // An italic "д" is as tall as its capital, but has no feet.
  const bool may_have_feet = letter == u'д';
  if (letter == u'p' ||
      (!may_have_feet && !is_one_of(capital, enlarged_small_letters) && !is_capital_of_short_text(pairs, at)))
    return std::nullopt;
  const std::optional<I2BOX> neighbour = x_high_neighbour(pairs, at);
  if (!neighbour || (letter == u'P' && !may_be_small_p(pairs, at, *neighbour))) return std::nullopt;

  // Without the tail of the "у" in "Курган".
  const double height = std::min(neighbour->bottom, group->box.bottom) - neighbour->top;
  if (height <= 0) return std::nullopt;
  const double rise = (neighbour->top - group->box.top) / height;
  if (letter == capital) return rise <= highest_small_letter ? std::optional(ChrUConv2Lower(letter)) : std::nullopt;
  if (may_have_feet && group->box.bottom - neighbour->bottom < shortest_feet * height) return std::nullopt;
  const bool begins_word = at == 0 || !pairs[at - 1].choice || !ChrUIsAlNum(pairs[at - 1].choice->get_ch());
  return begins_word && rise >= lowest_capital && rise <= highest_capital ? std::optional(capital) : std::nullopt;
}

// Of the small letters without ascenders in the words of the page. Nothing if there are few.
std::optional<int> usual_x_height(const POLY_BASE_ILIST& regions) {
  constexpr std::size_t min_letters = 5;
  std::vector<int> heights;
  for_each_reading(regions, [&](const WORDGRP&, const WORD_CH& reading) {
    if (!is_listed_word(reading)) return;
    for (const GRPNCH& pair : reading.pairs()) {
      if (pair.choice->is_any_of(x_high_letters)) heights.push_back(pair.group->box.height());
    }
  });
  return heights.size() < min_letters ? std::nullopt : std::optional(median_of(std::move(heights)));
}

// A size, a grade or an initial that has its line for itself has nothing beside it that would show its height. It is a
// small letter only if it is as low as those of the text.
void raise_lone_letters(const POLY_BASE_ILIST& regions) {
  constexpr double highest_small_letter = 1.2;  // in x-heights of the text
  constexpr double highest_with_accent = 1.6;
  const std::optional<int> x_height = usual_x_height(regions);
  if (!x_height) return;
  std::map<const TEXT_LINE*, int> words_in_line;
  for_each_reading(regions, [&](const WORDGRP& word, const WORD_CH&) { ++words_in_line[word.first_break->line]; });
  for_each_reading(regions, [&](const WORDGRP& word, WORD_CH& reading) {
    if (reading.grp_count() != 1 || words_in_line[word.first_break->line] != 1) return;
    GRPNCH& pair = reading.pairs()[0];
    const char16_t letter = char_of(pair);
    const InternalChar form = U2I(letter);
    // A large "o" is more often a zero, which is told later.
    if (!ChrUIsLower(letter) || letter == u'o' || !is_one_of(form.base, same_shape_letters)) return;
    const double limit = form.accent == AccentMark::none ? highest_small_letter : highest_with_accent;
    const char16_t capital = ChrUConv2Upper(letter);
    if (pair.group->box.height() > limit * *x_height) read_as({&capital, 1}, pair, reading);
  });
}

}  // namespace

void tell_capitals_by_height(const POLY_BASE_ILIST& regions) {
  raise_lone_letters(regions);
  std::optional<I2BOX> before;  // an x-high letter of the word before
  for_each_reading(regions, [&](const WORDGRP&, WORD_CH& reading) {
    const std::span<GRPNCH> pairs = reading.pairs();
    if (before && is_in_low_capitals(pairs, *before)) {
      for (GRPNCH& pair : pairs) {
        const char16_t letter = ChrUConv2Lower(pair.choice->get_ch());
        if (!pair.choice->is(letter)) read_as({&letter, 1}, pair, reading);
      }
    }
    for (std::size_t i = 0; i < pairs.size(); ++i) {
      const std::optional<char16_t> letter = recased(pairs, i);
      if (letter) read_as({&*letter, 1}, pairs[i], reading);
    }
    if (const auto last = x_high_neighbour(pairs, pairs.size())) before = last;
  });
}

}  // namespace zelk
