#include "engine/recognition/langpack/words/lone_ring.h"

#include <algorithm>

#include "engine/model/font/font_manager.h"
#include "engine/model/font/font_tunables.h"
#include "engine/model/word/word_group.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

constexpr int misshapen_ring_penalty = 300000;
constexpr std::u16string_view letters_like_zero = u"OОΟ";

enum class Ring { unknown, zero, letter };

// The zero or O that is the reading's only letter or digit, but for the x of a hexadecimal "0x"; null if there is none.
const GRPNCH* lone_ring(const WORD_CH& reading) {
  const GRPNCH* ring = nullptr;
  for (const GRPNCH& pair : reading.pairs()) {
    const char16_t ch = pair.choice ? pair.choice->get_ch() : null_char;
    if (!ChrUIsAlNum(ch) || (ring && &pair == ring + 1 && is_one_of(ch, u"xX"))) continue;
    if (ring || (ch != u'0' && !is_one_of(ch, letters_like_zero))) return nullptr;
    ring = &pair;
  }
  return ring;
}

// By the width over the height, in 80 faces: that of a zero is 0.74 at most, and that of an O at least 0.76 but for
// condensed and some typewriter faces.
Ring ring_by_width(const I2BOX& box, const FONT_STAT* font) {
  constexpr double widest_zero = 0.75;
  constexpr double widest_zero_in_e = 0.9;  // in the same measure of the face's "e"; an O of a condensed face has 0.93
  if (box.width() - 1 > widest_zero * box.height()) return Ring::letter;  // small print may gain a pixel
  const double width = static_cast<double>(box.width()) / box.height();
  if (width >= widest_zero || !font || font->is_fixed_pitch() || font->letter_unit <= 0) return Ring::unknown;
  const double e_width = font->letter_unit / fcon_default_spacesize / font->x_height.mean;
  return width < widest_zero_in_e * e_width ? Ring::zero : Ring::unknown;
}

}  // namespace

void settle_lone_ring(const WordPoset& slots, const WORDGRP& word) {
  const GRPNCH* zero = nullptr;
  const GRPNCH* letter = nullptr;
  for (const WORD_CH* reading : slots) {
    const GRPNCH* ring = reading ? lone_ring(*reading) : nullptr;
    if (ring) (ring->choice->is(u'0') ? zero : letter) = ring;
  }
  if (!zero || !letter || zero->group != letter->group) return;
  const Ring shape = ring_by_width(zero->group->box, font_mgr.nfont_from_index(word.first_break->font));
  if (shape == Ring::unknown) return;
  for (WORD_CH* reading : slots) {
    const GRPNCH* ring = reading ? lone_ring(*reading) : nullptr;
    if (!ring || ring->choice->is(u'0') == (shape == Ring::zero)) continue;
    reading->word_lp -= misshapen_ring_penalty;
    reading->confidence -= misshapen_ring_penalty;
  }
}

}  // namespace zelk
