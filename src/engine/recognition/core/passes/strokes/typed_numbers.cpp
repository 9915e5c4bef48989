#include "engine/recognition/core/passes/strokes/typed_numbers.h"

#include <algorithm>
#include <cstddef>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/model/clump/candidate.h"
#include "engine/model/font/font_manager.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/core/passes/stops/heavy_stops.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

constexpr std::u16string_view typed_ones = u"lIi1";
constexpr std::u16string_view typed_zeros = u"Oo0";

bool may_be_typed_figure(char16_t ch) {
  return ChrUIsDigit(ch) || is_one_of(ch, typed_ones) || is_one_of(ch, typed_zeros);
}

char16_t seen_by_pcc(const GRPNCH& pair) {
  const CLASS_CH* choice = pair.group->first_choice_of(CLASSIFIER_NAME::PCC);
  return choice ? choice->get_ch() : null_char;
}

// A typewriter gives its l a foot as wide as other letters, or 0.55 to 0.84 of its height. In other faces it has 0.4 at
// most.
bool has_wide_foot(const CLUMPGRP& stroke) {
  constexpr double min_width = 0.5;  // in heights
  return stroke.box.width() >= min_width * stroke.box.height();
}

bool is_typed_l(const GRPNCH& pair) {
  return pair.group && pair.choice && pair.choice->is_any_of(typed_ones) && seen_by_pcc(pair) == u'l' &&
         has_wide_foot(*pair.group);
}

// The letters and figures from `first` to the next sign. The points and commas of what may be a number belong to it.
std::size_t end_of_run(std::span<const GRPNCH> pairs, std::size_t first) {
  std::size_t end = first;
  while (ChrUIsAlNum(first_char_at(pairs, end))) ++end;
  while (end > first && may_be_typed_figure(first_char_at(pairs, end - 1)) &&
         is_one_of(first_char_at(pairs, end), u".,")) {
    std::size_t next = end + 1;
    while (may_be_typed_figure(first_char_at(pairs, next))) ++next;
    if (next == end + 1 || ChrUIsAlNum(first_char_at(pairs, next))) break;
    end = next;
  }
  return end;
}

// But for those beside an apostrophe, as in "l'on" and "he'll".
template <class Visit>
void for_each_run(std::span<GRPNCH> pairs, Visit visit) {
  constexpr std::u16string_view apostrophes = u"'’‘";
  for (std::size_t first = 0; first < pairs.size();) {
    const std::size_t end = end_of_run(pairs, first);
    const bool is_shortened = is_one_of(first_char_at(pairs, end), apostrophes) ||
                              (first > 0 && is_one_of(first_char_at(pairs, first - 1), apostrophes));
    if (end > first && !is_shortened) visit(pairs.subspan(first, end - first));
    first = std::max(end, first + 1);
  }
}

std::u16string text_of_run(std::span<const GRPNCH> run) {
  std::u16string text;
  for (std::size_t i = 0; i < run.size(); ++i) text += first_char_at(run, i);
  return text;
}

// What the page's typewriter writes for a 1.
class Typewriter {
 public:
  explicit Typewriter(bool is_worn) : is_worn_(is_worn) {}

  // An "l2" proves nothing, but where the l of "12" was taken for a 1, it stands for one.
  void learn(const WORDGRP& word, std::span<const GRPNCH> run) {
    const std::u16string text = text_of_run(run);
    const auto other_figures = std::ranges::count_if(text, [](char16_t ch) { return ChrUIsDigit(ch) && ch != u'1'; });
    for (const GRPNCH& pair : run) {
      if (!pair.group || !pair.choice || !pair.choice->is_any_of(typed_ones)) continue;
      const bool is_in_number = other_figures > (pair.choice->is(u'1') ? 0 : 1);
      if (is_in_number && is_typed_l(pair)) ++letters_;
      const bool is_typed = has_wide_foot(*pair.group) || font_mgr.is_font_fixed_pitch(word.font);
      if (is_in_number && is_typed && pair.group->is_clear(u'1')) ++figures_;
    }
  }

  bool has_one() const { return figures_ > letters_; }

  // "O2" is oxygen, and "Il" a word. An "l" alone and "l2" may be what they seem unless the typewriter has no 1. A
  // worn typescript with a single number does not show that, but holds no codes such as "l2" either.
  bool may_write_number(std::u16string_view text) const {
    constexpr std::ptrdiff_t min_sure_figures = 2;
    if (text.empty() || is_one_of(text.front(), u"Oo") || text.back() == u'i' ||
        !std::ranges::all_of(text, [](char16_t ch) { return may_be_typed_figure(ch) || is_one_of(ch, u".,"); }))
      return false;
    const auto figures = std::ranges::count_if(text, ChrUIsDigit);
    if (figures >= min_sure_figures) return true;
    const bool may_lack_one = is_worn_ && figures_ == 0;
    if (figures > 0 && may_lack_one) return true;
    const bool has_no_one = letters_ > figures_;
    return has_no_one && (figures > 0 || text.find_first_not_of(u"lO.,") == text.npos || text.ends_with(u"ooo"));
  }

 private:
  bool is_worn_;
  int letters_ = 0;
  int figures_ = 0;
};

// The "th" of "15th".
std::size_t length_of_ordinal_ending(std::u16string_view text) {
  for (const std::u16string_view ending : {u"st", u"nd", u"rd", u"th"}) {
    if (text.size() > ending.size() && text.ends_with(ending)) return ending.size();
  }
  return 0;
}

void read_typed_numbers(const Typewriter& typewriter, bool has_ordinals, const WORDGRP& word, WORD_CH& reading) {
  for_each_run(reading.pairs(), [&](std::span<GRPNCH> run) {
    const std::u16string text = text_of_run(run);
    const std::span<GRPNCH> number = run.first(run.size() - (has_ordinals ? length_of_ordinal_ending(text) : 0));
    if (!typewriter.may_write_number(std::u16string_view(text).substr(0, number.size()))) return;
    if (!font_mgr.is_font_fixed_pitch(word.font) && std::ranges::none_of(number, is_typed_l)) return;
    for (GRPNCH& pair : number) {
      if (pair.choice->is_any_of(u"Oo")) read_as(u"0", pair, reading);
      if (pair.choice->is_any_of(u"li") || (pair.choice->is(u'I') && is_typed_l(pair))) read_as(u"1", pair, reading);
    }
  });
}

}  // namespace

void read_typed_numbers(const CorePage& page) {
  Typewriter typewriter(has_heavy_stops(page.regions));
  for_each_reading(page.regions, [&](const WORDGRP& word, WORD_CH& reading) {
    for_each_run(reading.pairs(), [&](std::span<GRPNCH> run) { typewriter.learn(word, run); });
  });
  if (typewriter.has_one()) return;
  const bool has_ordinals = page.languages.contains(LANGUAGES::english);
  for_each_reading(page.regions, [&](const WORDGRP& word, WORD_CH& reading) {
    read_typed_numbers(typewriter, has_ordinals, word, reading);
  });
}

}  // namespace zelk
