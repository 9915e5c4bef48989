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

// A 5 has its neck, between the top and the bowl, on the left. Its ink lies at 0.35 of the width at most, and that of a
// 3 at 0.4 or more.
bool has_neck_of_three(const CLUMPGRP& figure) {
  constexpr double leftmost = 0.45;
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

// A ring without a tail has as much ink in its lower right corner as in the upper left one, in italics, too. The
// difference is up to 0.3 of a corner in some faces.
bool has_tail(const CLUMPGRP& ring) {
  constexpr double least_ink = 0.5;  // of the corner
  PIXELS picture;
  ring.render(picture);
  const int right = picture.x_size() - 1;
  const int bottom = picture.y_size() - 1;
  const int corner = std::max(2, picture.x_size() / 4);
  int pixels = 0;
  int ink = 0;
  for (int y = 0; y < corner; ++y) {
    for (int x = 0; x + y < corner; ++x) {
      ++pixels;
      ink += picture.is_black(right - x, bottom - y) - picture.is_black(x, y);
    }
  }
  return ink >= least_ink * pixels;
}

}  // namespace

void settle_disputed_shapes(const POLY_BASE_ILIST& regions) {
  for_each_reading(regions, [](const WORDGRP&, WORD_CH& reading) {
    for (GRPNCH& pair : reading.pairs()) {
      const char16_t ch = char_of(pair);
      if (ch == u'5' && was_offered(*pair.group, u'3') && has_neck_of_three(*pair.group)) read_as(u"3", pair, reading);
      if (is_one_of(ch, u"O0") && was_offered(*pair.group, u'Q') && has_tail(*pair.group)) read_as(u"Q", pair, reading);
    }
  });
}

}  // namespace zelk
