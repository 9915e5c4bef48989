#include "engine/recognition/core/passes/signs/numero_signs.h"

#include <algorithm>
#include <span>
#include <utility>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/model/clump/candidate.h"
#include "engine/model/clump/clump.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

// Trial cuts may have left either in pieces, but rows without ink part them.
bool is_ring_over_bar(const CLUMPGRP& group) {
  std::vector<I2BOX> pieces;
  for (const CLUMP& clump : group.clumps()) {
    for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) pieces.push_back(outline.box);
  }
  std::ranges::sort(pieces, {}, &I2BOX::top);
  I2BOX ring;
  I2BOX bar;
  for (const I2BOX& piece : pieces) {
    if (!bar.is_unset() && piece.top >= bar.bottom) ring |= std::exchange(bar, I2BOX());
    bar |= piece;
  }
  return !ring.is_unset() && 2 * bar.height() <= bar.width() && 3 * bar.width() >= 2 * ring.width() &&
         ring.height() > 2 * bar.height();
}

// In scans the two touch, and look like a "2", a "9" or a "Q". Those are as high as the N, and the 2 of "N₂" stands
// lower.
bool is_too_low(const GRPNCH& next, const CLUMPGRP& n) {
  const char16_t ch = next.choice->get_ch();
  return (ChrUIsDigit(ch) || ChrUIsUpper(ch)) && 4 * next.group->box.height() <= 3 * n.box.height() &&
         next.group->box.bottom <= n.box.bottom + n.box.height() / 10;
}

// The ring and its bar may have run into an "e", an "o" or a "2". All classifiers together find it like a "g", too,
// which no other letter behind an N is.
bool resembles_ring_over_bar(const GRPNCH& next) {
  const auto may_be = [&](std::u16string_view letters) {
    return std::ranges::any_of(next.group->choices, [&](const CLASS_CH& other) {
      return other.is_log_prob() && &other != next.choice && other.length() == 1 && other.is_any_of(letters);
    });
  };
  return may_be(u"g") && may_be(u"2Q");
}

CLUMPGRP* candidate_over(const CLUMPGRP& first, const CLUMPGRP& last) {
  for (CLUMPGRP& group : first.start->groups) {
    if (group.end == last.end) return &group;
  }
  return first.start->join(last.end);
}

void join_numero_signs(const WORDGRP&, WORD_CH& reading) {
  std::vector<GRPNCH> pairs;
  const std::span<const GRPNCH> before = reading.pairs();
  for (std::size_t i = 0; i < before.size(); ++i) {
    pairs.push_back(before[i]);
    const auto [group, choice] = before[i];
    if (!group || !choice || !choice->is(u'N') || i + 1 == before.size()) continue;
    const GRPNCH& next = before[i + 1];
    if (!next.group || next.group->start != group->end || !next.group->end) continue;
    if (!next.choice || !ChrUIsAlNum(next.choice->get_ch())) continue;
    const bool is_whole_word = before.size() == 2;
    if (!is_ring_over_bar(*next.group) && !is_too_low(next, *group) &&
        !(is_whole_word && resembles_ring_over_bar(next)))
      continue;
    CLUMPGRP* whole = candidate_over(*group, *next.group);
    if (!whole) continue;
    pairs.back() = {whole, &correct_to(u"№", *whole)};
    ++i;
  }
  if (pairs.size() < before.size()) reading.setup(pairs);
}

}  // namespace

void restore_numero_signs(const POLY_BASE_ILIST& regions) { for_each_reading(regions, join_numero_signs); }

}  // namespace zelk
