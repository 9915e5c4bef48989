#include "engine/recognition/core/passes/cuts/swallowed_marks.h"

#include <algorithm>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/model/clump/stop_under_arm.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "engine/recognition/langpack/language_pack.h"
#include "engine/run/global_info.h"
#include "host/language/character_classes.h"
#include "host/page/page_characters.h"

namespace zelk {
namespace {

// In x-heights. The round sides of an "o" stick out by a tenth.
constexpr double min_length = 0.3;
constexpr double max_length = 0.8;
// From the x-line down. A hyphen lies between these, and the bars of "t" and "f" above them.
constexpr double band_top = 0.25;
constexpr double band_bottom = 0.78;

constexpr std::u16string_view barred_letters = u"ĐđÐðŁłĦħ";

// How far the ink in the band sticks out on each side.
struct Bars {
  int left = 0;
  int right = 0;
};

// Without the specks beside it.
I2BOX ink_box(const CLUMPGRP& group) {
  constexpr int max_specks_in_x_height = 5;
  I2BOX box;
  for (const CLUMP& clump : group.clumps()) {
    for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) {
      if (max_specks_in_x_height * std::max(outline.box.width(), outline.box.height()) >= clump.sublines.x_height())
        box |= outline.box;
    }
  }
  return box;
}

Bars bars_of(const CLUMPGRP& group) {
  const Sublines& lines = group.start->sublines;
  if (!lines.known()) return {};
  const int top = lines.x_line + static_cast<int>(band_top * lines.x_height());
  const int bottom = lines.x_line + static_cast<int>(band_bottom * lines.x_height());
  I2BOX above;
  I2BOX below;
  group.sub_box_tbchop(group.box.top, top, above);
  group.sub_box_tbchop(bottom, group.box.bottom, below);
  const I2BOX ink = ink_box(group);
  if (above.is_unset() || below.is_unset() || ink.is_unset()) return {};
  return {std::min(above.left, below.left) - ink.left, ink.right - std::max(above.right, below.right)};
}

// With the bar, it must be wider than such letters are. In worn print, the middle of a letter may stick out by itself.
bool is_too_wide(const WORDGRP& word, const GRPNCH& letter, int bar) {
  constexpr float min_share = 0.6f;
  const float usual = langpack.ch_width(*letter.choice, &word).mean;
  return usual > 0 && static_cast<float>(letter.group->box.width()) >= usual + min_share * static_cast<float>(bar);
}

void free_hyphens(const WORDGRP& word, WORD_CH& reading) {
  bool is_freed = false;  // a cut may leave half of the hyphen on either side
  const auto pairs = reading.pairs();
  for (std::size_t i = 0; i < pairs.size(); ++i) {
    GRPNCH& letter = pairs[i];
    const bool follows_hyphen = std::exchange(is_freed, false);
    if (!letter.group || !letter.choice || letter.choice->length() != 1 || !ChrUIsAlpha(letter.choice->get_ch()) ||
        letter.choice->is_any_of(barred_letters))
      continue;
    const int x_height = letter.group->start->sublines.x_height();
    const auto is_hyphen = [&](int length) {
      return length >= min_length * x_height && length <= max_length * x_height;
    };
    // Most letters have no room for even the shortest hyphen, which is quicker to tell.
    if (!is_too_wide(word, letter, static_cast<int>(min_length * x_height))) continue;
    const Bars bars = bars_of(*letter.group);
    const bool before = i > 0 && !follows_hyphen && is_hyphen(bars.left);
    const bool after = i + 1 < pairs.size() && is_hyphen(bars.right);
    if (before == after || !is_too_wide(word, letter, before ? bars.left : bars.right)) continue;
    const std::u16string text(letter.choice->get_str());
    read_as(before ? u"-" + text : text + u"-", letter, reading);
    is_freed = after;
  }
}

// Whether a tick stands in the corner of an "L", over its foot. In narrow type the foot of the "A" in "L'Aquila"
// reaches under the tick as well, so that all three are one clump. When it is cut, the tick stays with a piece of the
// "L".
bool holds_apostrophe(const CLUMPGRP& letter) {
  const Sublines& lines = letter.start->sublines;
  if (!lines.known()) return false;
  std::vector<const POLY_STEP*> outlines;
  for (const CLUMP& clump : letter.clumps()) {
    for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) outlines.push_back(&outline);
  }
  const auto is_tick = [&](const I2BOX& box) {
    return box.height() > box.width() && 4 * box.height() >= lines.x_height() && 2 * box.width() <= lines.x_height() &&
           2 * box.bottom <= lines.x_line + lines.baseline && box.left > letter.box.left;
  };
  return std::ranges::any_of(outlines, [&](const POLY_STEP* mark) {
    const I2BOX corner(mark->box.left - 1, letter.box.top, letter.box.right, mark->box.bottom);
    return is_tick(mark->box) && std::ranges::none_of(outlines, [&](const POLY_STEP* other) {
             return other != mark && other->intersect(corner) > 0;
           });
  });
}

// In worn print, a speck over the "L" of "TOTAL" looks the same, and in Slovak so does the "Ľ".
bool may_be_article(std::span<const GRPNCH> pairs, std::size_t at) {
  return (at == 0 || !ChrUIsAlNum(char_at(pairs, at - 1))) && ChrUIsAlpha(char_at(pairs, at + 1)) &&
         !ChrPageIsEnabled(GlobalInfo::thePage, U2I(u'Ľ'));
}

// In "L'Aquila" it stands over the foot of the "L", and the two look like one.
std::u16string with_apostrophe(const CLUMPGRP& letter) {
  const CLUMP& stem = *letter.start;
  const CLUMP* mark = stem.next();
  if (!mark || mark == letter.end || mark->is_space() || !mark->outlines.has_one_member()) return {};
  const POLY_STEP* outline = mark->first_outline()->as<POLY_STEP>();
  if (!outline || !is_one_of(mark->first_char(), u"'’") || !stands_over_foot(*outline, stem)) return {};
  return {u'L', mark->first_char()};
}

// Whether there is room for another dot between the letter's foot and the mark. The lowest arm of an "E" takes it.
bool has_short_foot(const CLUMPGRP& letter, const POLY_STEP& mark) {
  std::vector<int> right_edges(mark.box.height(), -max_coordinate);
  for (const CLUMP& clump : letter.clumps()) {
    for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines))
      if (&outline != &mark) outline.right_edge_profile(mark.box.top, mark.box.bottom, right_edges);
  }
  return mark.box.left - std::ranges::max(right_edges) >= mark.box.width();
}

// With its stop, an "F" looks like an "E". But the lowest arm of an E is no dot.
bool is_f_with_stop(const CLUMPGRP& letter) {
  for (const CLUMP& clump : letter.clumps()) {
    for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines))
      if (is_compact(outline) && stands_under_arm(outline, *letter.start) && has_short_foot(letter, outline))
        return true;
  }
  return false;
}

// Empty unless the letter at `at` is its last.
std::u16string word_up_to(std::span<const GRPNCH> pairs, std::size_t at) {
  const auto is_letter = [&](std::size_t i) { return pairs[i].choice && ChrUIsAlpha(pairs[i].choice->get_ch()); };
  if (at + 1 < pairs.size() && is_letter(at + 1)) return {};
  std::size_t first = at;
  while (first > 0 && is_letter(first - 1)) --first;
  std::u16string word;
  for (std::size_t i = first; i <= at; ++i) word += pairs[i].choice->get_str();
  return word;
}

// In worn print the lowest arm of an "E" may break off as round as a dot. So "CLOSE" and "E-MAIL" stay, but "XCE" is
// "XCF."
bool may_end_in_f(std::span<const GRPNCH> pairs, std::size_t at, const PFSM_FACTORY& factory) {
  const std::u16string word = word_up_to(pairs, at);
  const bool has_stop = at + 1 < pairs.size() && pairs[at + 1].choice && pairs[at + 1].choice->is_any_of(u".-");
  return !word.empty() && !has_stop && !langpack.is_word(word, factory);
}

void free_marks(WORD_CH& reading, const PFSM_FACTORY& factory) {
  const std::span<GRPNCH> pairs = reading.pairs();
  for (std::size_t i = 0; i < pairs.size(); ++i) {
    GRPNCH& letter = pairs[i];
    if (!letter.group || !letter.choice) continue;
    std::u16string meant;
    if (letter.choice->is(u'L')) {
      meant = with_apostrophe(*letter.group);
      if (meant.empty() && may_be_article(pairs, i) && holds_apostrophe(*letter.group)) meant = u"L'";
    }
    if (letter.choice->is(u'E') && may_end_in_f(pairs, i, factory) && is_f_with_stop(*letter.group)) meant = u"F.";
    if (!meant.empty()) read_as(meant, letter, reading);
  }
}

}  // namespace

void free_swallowed_marks(const CorePage& page) {
  for_each_reading(page.regions, free_hyphens);
  for_each_reading(page.regions, [&](const WORDGRP&, WORD_CH& reading) { free_marks(reading, page.factory); });
}

}  // namespace zelk
