#include "engine/recognition/core/passes/accents/paired_dots.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <span>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/model/clump/candidate.h"
#include "engine/model/clump/clump.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "host/language/alphabets.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

std::vector<I2BOX> pieces_of(const CLUMPGRP& group) {
  std::vector<I2BOX> pieces;
  for (const CLUMP& clump : group.clumps()) {
    for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) pieces.push_back(outline.box);
  }
  return pieces;
}

I2BOX body_of(const std::vector<I2BOX>& pieces) { return *std::ranges::max_element(pieces, {}, &I2BOX::height); }

// Without its dots. A cut may have taken off one of its serifs.
I2BOX stem_of(const CLUMPGRP& group) {
  const std::vector<I2BOX> pieces = pieces_of(group);
  I2BOX stem = body_of(pieces);
  for (const I2BOX& piece : pieces) {
    if (piece.bottom > stem.top) stem |= piece;
  }
  return stem;
}

// The pieces above the letter. The line may not show well enough how high that is.
std::vector<I2BOX> marks_above(const CLUMPGRP& group) {
  std::vector<I2BOX> pieces = pieces_of(group);
  if (pieces.empty()) return {};
  const I2BOX letter = body_of(pieces);
  std::erase_if(pieces, [&](const I2BOX& piece) { return piece.bottom > letter.top; });
  return pieces;
}

bool are_paired_dots(const std::vector<I2BOX>& marks) {
  if (marks.size() != 2) return false;
  const I2BOX& first = marks[0];
  const I2BOX& second = marks[1];
  const int height = std::max(first.height(), second.height());
  // The dots of small print are two or three pixels high.
  const auto differ = [&](int a, int b) { return 3 * (std::abs(a - b) - 1) > height; };
  return !differ(first.top, second.top) && !differ(first.height(), second.height()) &&
         (first.right < second.left || second.right < first.left);
}

// The other dot of "Ковалёв" may have passed for a speck. No Cyrillic "е" has a single one.
bool is_dot_of_yo(const std::vector<I2BOX>& marks, const GRPNCH& letter) {
  constexpr int max_parts = 7;  // how many times the letter is as high as its dot
  return letter.choice->is_any_of(u"еЕ") && marks.size() == 1 &&
         max_parts * marks.front().height() >= letter.group->box.height();
}

// As that of an "i", and neither dot of an "ï".
bool is_above_stem(const I2BOX& dot, const I2BOX& stem) {
  return 2 * std::abs(dot.left + dot.right - stem.left - stem.right) <= dot.width();
}

// Both as Latin letters, for "ё" has the parts of "ë".
bool is_with_dots(char16_t dotted, char16_t plain) {
  const InternalChar letter = U2I(latin_twin(dotted));
  return letter.accent == AccentMark::diaeresis && letter.base == latin_twin(plain);
}

bool has_dots(const GRPNCH& letter) {
  const std::vector<I2BOX> marks = marks_above(*letter.group);
  if (!are_paired_dots(marks)) return is_dot_of_yo(marks, letter);
  const I2BOX stem = stem_of(*letter.group);
  // In "Сергіївна" the "і" may have taken the left dot of the "ї".
  return !letter.choice->is_any_of(u"iі") ||
         std::ranges::none_of(marks, [&](const I2BOX& dot) { return is_above_stem(dot, stem); });
}

// Whether the only mark over the "i", or what it was read as, and one over a letter beside it, which has none of its
// own, are the dots of one "ï". The hook of a worn "f" may end in a speck that looks like one: "Confïguring".
bool shares_dots(const GRPNCH& stroke, const GRPNCH& neighbour) {
  if (!neighbour.group || !neighbour.choice || neighbour.choice->length() != 1 || neighbour.choice->is_any_of(u"fijIl"))
    return false;
  if (const InternalChar letter = U2I(neighbour.choice->get_ch());
      !ChrUIsAlpha(letter.base) || letter.accent != AccentMark::none)
    return false;
  const std::vector<I2BOX> marks = marks_above(*stroke.group);
  if (marks.size() != 1 || is_above_stem(marks.front(), stem_of(*stroke.group))) return false;
  const I2BOX& dot = marks.front();
  // Beside the slope of an "A" there is room for it below the top of the letter.
  std::vector<I2BOX> twins = neighbour.choice->is(u'A') ? pieces_of(*neighbour.group) : marks_above(*neighbour.group);
  std::erase_if(twins, [&](const I2BOX& piece) { return !are_paired_dots({dot, piece}); });
  if (twins.size() != 1) return false;
  const int gap = std::max(dot.left, twins.front().left) - std::min(dot.right, twins.front().right);
  return gap <= 2 * dot.width();
}

}  // namespace

void restore_parted_dots(const CorePage& page) {
  if (!in_alphabet(page.languages, u'ï') && !is_guest_letter(page.languages, u'ï')) return;
  for_each_reading(page.regions, [](const WORDGRP&, WORD_CH& reading) {
    const std::span<GRPNCH> pairs = reading.pairs();
    for (std::size_t i = 0; i < pairs.size(); ++i) {
      if (!pairs[i].group || !is_one_of(char_of(pairs[i]), u"ifr")) continue;
      if ((i > 0 && shares_dots(pairs[i], pairs[i - 1])) ||
          (i + 1 < pairs.size() && shares_dots(pairs[i], pairs[i + 1])))
        read_as(u"ï", pairs[i], reading);
    }
  });
}

void restore_paired_dots(const POLY_BASE_ILIST& regions) {
  for_each_reading(regions, [](const WORDGRP&, WORD_CH& reading) {
    for (GRPNCH& pair : reading.pairs()) {
      if (!pair.group || !pair.choice || pair.choice->length() != 1) continue;
      const char16_t plain = pair.choice->get_ch();
      if (!ChrUIsAlpha(plain)) continue;
      const auto dotted = std::ranges::find_if(pair.group->choices, [&](const CLASS_CH& choice) {
        return choice.length() == 1 && is_with_dots(choice.get_ch(), plain);
      });
      if (dotted != pair.group->choices.end() && has_dots(pair)) {
        const char16_t letter = dotted->get_ch();
        read_as({&letter, 1}, pair, reading);
      }
    }
  });
}

}  // namespace zelk
