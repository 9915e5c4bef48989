#include "engine/recognition/core/passes/strokes/disputed_shapes.h"

#include <algorithm>
#include <cstddef>
#include <span>

#include "engine/model/clump/candidate.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "host/image/pixels.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

bool was_offered(const CLUMPGRP& group, char16_t ch) {
  return std::ranges::any_of(group.choices, [&](const CLASS_CH& choice) { return choice.is(ch); });
}

enum class Corner { lower_right, upper_right };

// A ring has as much ink in one corner as in the one across from it, in italics, too. The difference is up to 0.3 of a
// corner in some faces. On worn receipts it may be more.
bool sticks_out(const CLUMPGRP& ring, Corner corner) {
  constexpr double least_ink = 0.5;  // of the corner
  PIXELS picture;
  ring.render(picture);
  const int right = picture.x_size() - 1;
  const int bottom = picture.y_size() - 1;
  const int side = std::max(2, picture.x_size() / 4);
  int pixels = 0;
  int ink = 0;
  for (int y = 0; y < side; ++y) {
    for (int x = 0; x + y < side; ++x) {
      const int row = corner == Corner::lower_right ? bottom - y : y;
      ++pixels;
      ink += picture.is_black(right - x, row) - picture.is_black(x, bottom - row);
    }
  }
  return ink >= least_ink * pixels;
}

// A "ρ" hangs below the line, and an "ό" stands on it.
bool stands_on_line(const CLUMPGRP& letter) {
  const Sublines& lines = letter.start->sublines;
  return lines.known() && letter.box.top < lines.x_line - lines.x_height() / 4 &&
         letter.box.bottom <= lines.baseline + lines.x_height() / 8;
}

char16_t settled(const CLUMPGRP& group, char16_t read, bool may_be_q) {
  switch (read) {
    case u'O':
    case u'0':
      if (!may_be_q) return read;
      return was_offered(group, u'Q') && sticks_out(group, Corner::lower_right) ? u'Q' : read;
    case u'σ':
      return was_offered(group, u'Ο') && !sticks_out(group, Corner::upper_right) ? u'ο' : read;
    case u'ρ':
      return was_offered(group, u'ό') && stands_on_line(group) ? u'ό' : read;
    default:
      return read;
  }
}

}  // namespace

void settle_disputed_shapes(const POLY_BASE_ILIST& regions) {
  for_each_reading(regions, [](const WORDGRP&, WORD_CH& reading) {
    const std::span<GRPNCH> pairs = reading.pairs();
    const auto is_other_letter = [&](std::size_t at) {
      const char16_t ch = first_char_at(pairs, at);
      return ChrUIsAlpha(ch) && ch != u'O';
    };
    bool has_letter = false;
    for (std::size_t i = 0; i < pairs.size(); ++i) has_letter |= is_other_letter(i);
    const bool may_be_code = has_letter && std::ranges::any_of(reading.string(), ChrUIsDigit);
    // A worn zero or O may seem to have a tail. But a Q stands before a u, as in "Quiz", and in a code beside a letter
    // or at the head of figures, as in "FOLIO-Q74".
    const auto may_be_q = [&](std::size_t at) {
      const char16_t after = first_char_at(pairs, at + 1);
      const bool heads_figures = !ChrUIsAlNum(first_char_at(pairs, at - 1)) && ChrUIsDigit(after);
      return !reading.from_dictionary() &&
             (is_one_of(after, u"uU") ||
              (may_be_code && (heads_figures || is_other_letter(at - 1) || is_other_letter(at + 1))));
    };
    for (std::size_t i = 0; i < pairs.size(); ++i) {
      const char16_t read = char_of(pairs[i]);
      const char16_t seen = read == u' ' ? read : settled(*pairs[i].group, read, may_be_q(i));
      if (seen != read) read_as({&seen, 1}, pairs[i], reading);
    }
  });
}

}  // namespace zelk
