#include "engine/recognition/core/passes/swallowed_marks.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/layout/words/prechop/stop_under_arm.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/language/character_classes.h"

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
  bool changed = false;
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
    const Bars bars = bars_of(*letter.group);
    const bool before = i > 0 && !follows_hyphen && is_hyphen(bars.left);
    const bool after = i + 1 < pairs.size() && is_hyphen(bars.right);
    if (before == after || !is_too_wide(word, letter, before ? bars.left : bars.right)) continue;
    const std::u16string text(letter.choice->get_str());
    letter.choice = &offer_look_alike(*letter.group, before ? u"-" + text : text + u"-");
    is_freed = after;
    changed = true;
  }
  if (changed) reading.setup_str();
}

// In "L'Aquila" it stands so close to the "L" that the two look like one.
const CLUMP* apostrophe_over_foot(const GRPNCH& letter) {
  if (!letter.group || !letter.choice || !letter.choice->is(u'L')) return nullptr;
  const CLUMP& stem = *letter.group->start;
  const CLUMP* mark = stem.next();
  if (!mark || mark->is_space() || mark == letter.group->end || !mark->outlines.has_one_member()) return nullptr;
  const POLY_STEP* outline = mark->first_outline()->as<POLY_STEP>();
  return outline && is_one_of(mark->first_char(), u"'’") && stands_over_foot(*outline, stem) ? mark : nullptr;
}

void free_apostrophes(const WORDGRP&, WORD_CH& reading) {
  bool changed = false;
  for (GRPNCH& letter : reading.pairs()) {
    const CLUMP* mark = apostrophe_over_foot(letter);
    if (!mark) continue;
    letter.choice = &offer_look_alike(*letter.group, std::u16string{u'L', mark->first_char()});
    changed = true;
  }
  if (changed) reading.setup_str();
}

}  // namespace

void free_swallowed_marks(const CorePage& page) {
  for_each_reading(page.regions, free_hyphens);
  for_each_reading(page.regions, free_apostrophes);
}

}  // namespace zelk
