#include "engine/recognition/core/passes/signs/ditto_marks.h"

#include <algorithm>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/geometry/region/level_boxes.h"
#include "engine/geometry/region/region.h"
#include "engine/model/clump/candidate.h"
#include "engine/model/clump/clump.h"
#include "engine/model/clump/lattice_choices.h"
#include "engine/model/word/hypothesis.h"
#include "engine/model/word/word_group.h"
#include "engine/model/word/word_path.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"

namespace zelk {
namespace {

struct Entry {
  I2BOX box;
  Sublines lines;
};

// Without the cuts that were made to read them as letters.
std::vector<I2BOX> parts_of(const WORDGRP& word) {
  std::vector<I2BOX> pieces;
  for (const CLUMP& clump : word.clumps()) {
    if (clump.is_space()) continue;
    for (const POLY_BASE& outline : clump.outlines) pieces.push_back(outline.box);
  }
  std::ranges::sort(pieces, {}, &I2BOX::left);
  std::vector<I2BOX> parts;
  for (const I2BOX& piece : pieces) {
    if (parts.empty() || piece.left > parts.back().right) parts.emplace_back();
    parts.back() |= piece;
  }
  return parts;
}

bool is_dash(const I2BOX& box) { return box.width() >= 2 * box.height(); }

// With or without a dash on either side.
bool are_ditto_marks(std::span<const I2BOX> parts) {
  if (parts.size() == 4 && is_dash(parts.front()) && is_dash(parts.back())) parts = parts.subspan(1, 2);
  return parts.size() == 2 && are_twin_ticks(parts[0], parts[1]);
}

bool lies_low(const I2BOX& tick, const Sublines& lines) { return 2 * tick.top > lines.x_line + lines.baseline; }

// Whether it is no letter: not as high, and either over the baseline or about it.
bool is_tick_in(const Sublines& lines, const I2BOX& tick) {
  constexpr double highest = 0.55;  // in cap heights; a raised 11 has 0.6
  return tick.height() <= highest * lines.cap_height() && (lines.is_raised(tick.bottom) || lies_low(tick, lines));
}

// The entry of the row that is nearest to the mark; null if the mark is not clear of it.
const Entry* entry_beside(const I2BOX& mark, const I2BOX& tick, const std::vector<Entry>& entries) {
  constexpr double narrowest_gap = 1.2;  // in cap heights of the entry
  const Entry* nearest = nullptr;
  for (const Entry& entry : entries) {
    if (2 * entry.box.v_overlap(tick) < tick.height()) continue;
    if (!nearest || entry.box.h_overlap(mark) > nearest->box.h_overlap(mark)) nearest = &entry;
  }
  const bool is_ditto = nearest && is_tick_in(nearest->lines, tick) &&
                        -nearest->box.h_overlap(mark) >= narrowest_gap * nearest->lines.cap_height();
  return is_ditto ? nearest : nullptr;
}

// One alone may be dirt, or the raised 11 of a footnote.
bool has_others_in_column(const ChosenWord& mark, std::span<const ChosenWord> marks) {
  return std::ranges::any_of(marks, [&](const ChosenWord& other) {
    return other.word != mark.word && other.word->box.h_overlap(mark.word->box) > 0;
  });
}

std::u16string text_of(const I2BOX& tick, const WORD_CH& reading, const Sublines& lines, bool has_dashes) {
  if (has_dashes) return u"-\"-";
  if (lies_low(tick, lines)) return u"„";
  if (reading.string().size() == 1 && is_one_of(reading.string()[0], u"\"“”")) return reading.string();
  return reading.pairs().front().group->quote_side() > 0 ? u"”" : u"\"";
}

// And no row of dots, which was read before.
bool is_recognised(const WORD_CH& reading) {
  return !reading.pairs().empty() &&
         std::ranges::all_of(reading.pairs(), [](const GRPNCH& pair) { return pair.group; });
}

// As the "11" of a footnote, which is as small and stands as high.
bool holds_clear_character(const WORD_CH& reading) {
  constexpr int doubtful_distance = 40;  // raised figures have up to 21, ticks 79 or more
  return std::ranges::any_of(reading.pairs(), [](const GRPNCH& pair) {
    const CLASS_CH* answer = pair.group->first_choice_of(CLASSIFIER_NAME::PCC);
    return answer && ChrUIsAlNum(answer->get_ch()) && answer->distance < doubtful_distance;
  });
}

void read_whole_as(std::u16string_view text, WORD_CH& reading) {
  const std::span<const GRPNCH> pairs = reading.pairs();
  CLUMP& start = *pairs.front().group->start;
  CLUMP* const end = pairs.back().group->end;
  CLUMPGRP* group = group_between(start, end);
  if (!group) group = start.join(end);
  if (!group) return;
  const GRPNCH whole{group, &correct_to(text, *group)};
  reading.setup({&whole, 1});
}

}  // namespace

void restore_ditto_marks(const POLY_BASE_ILIST& regions) {
  std::vector<Entry> entries;
  std::vector<ChosenWord> marks;
  for (const POLY_REGN& region : only<POLY_REGN>(regions)) {
    for (const ChosenWord& chosen : region.para()) {
      if (!chosen.word || !chosen.reading || !is_recognised(*chosen.reading)) continue;
      if (are_ditto_marks(parts_of(*chosen.word)) && !holds_clear_character(*chosen.reading)) {
        marks.push_back(chosen);
      } else if (std::ranges::any_of(chosen.reading->string(), ChrUIsAlNum)) {
        entries.push_back({chosen.word->box, chosen.word->first_clump()->sublines});
      }
    }
  }
  for (const ChosenWord& mark : marks) {
    if (!has_others_in_column(mark, marks)) continue;
    const auto& [word, reading] = mark;
    const std::vector<I2BOX> parts = parts_of(*word);
    const I2BOX& tick = parts[parts.size() / 2];
    const Entry* entry = entry_beside(word->box, tick, entries);
    if (!entry) continue;
    const std::u16string text = text_of(tick, *reading, entry->lines, parts.size() > 2);
    if (reading->string() != text) read_whole_as(text, *reading);
    for (CLUMP& clump : word->clumps()) clump.set_sublines(entry->lines);
    word->set_flag(WORDGRP_FLAGS::noise, false);
  }
}

}  // namespace zelk
