#include "engine/recognition/core/passes/strokes/disputed_shapes.h"

#include <algorithm>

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

// A 5 has its neck, between the top and the bowl, on the left. Its ink lies at 0.35 of the width at most, or 0.48 in
// italics, and that of a 3 that was taken for a 5 at 0.55 or more.
bool has_neck_of_three(const CLUMPGRP& figure) {
  constexpr double leftmost = 0.52;
  PIXELS picture;
  figure.render(picture);
  const int height = picture.y_size();
  int ink = 0;
  int sum = 0;
  for (int y = height / 5; y < 2 * height / 5; ++y) {
    for (int x = 0; x < picture.x_size(); ++x) {
      ink += picture.is_black(x, y);
      sum += picture.is_black(x, y) ? x : 0;
    }
  }
  return sum > leftmost * ink * picture.x_size();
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

char16_t settled(const CLUMPGRP& group, char16_t read, bool may_have_q) {
  switch (read) {
    case u'5':
      return was_offered(group, u'3') && has_neck_of_three(group) ? u'3' : read;
    case u'O':
    case u'0':
      if (!may_have_q) return read;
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
    // A worn zero or O may seem to have a tail, but hardly in a word that needs one.
    const auto is_other_letter = [](char16_t ch) { return ChrUIsAlpha(ch) && ch != u'O'; };
    const bool may_have_q = !reading.from_dictionary() && std::ranges::any_of(reading.string(), is_other_letter);
    for (GRPNCH& pair : reading.pairs()) {
      const char16_t read = char_of(pair);
      const char16_t seen = read == u' ' ? read : settled(*pair.group, read, may_have_q);
      if (seen != read) read_as({&seen, 1}, pair, reading);
    }
  });
}

}  // namespace zelk
