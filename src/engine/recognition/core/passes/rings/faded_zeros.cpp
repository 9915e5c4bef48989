#include "engine/recognition/core/passes/rings/faded_zeros.h"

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

bool holds_figure(const GRPNCH& pair) { return pair.group && pair.choice && ChrUIsDigit(pair.choice->get_ch()); }

// Whether the word ends like "20.00", the last character aside.
bool may_be_amount(std::span<const GRPNCH> pairs) {
  if (pairs.size() < 4) return false;
  const std::span<const GRPNCH> end = pairs.last(4);
  return holds_figure(end[0]) && end[1].choice && end[1].choice->is(u'.') && holds_figure(end[2]) && end[3].group &&
         end[3].choice;
}

// A faded zero goes by a 6 only because the word is a number. Its shape is rather that of these.
bool is_doubtful_six(const GRPNCH& pair) {
  return holds_figure(pair) && pair.choice->is(u'6') && is_one_of(pair.group->first_char(), u"CcU(");
}

// A 6 or a 9 that has lost its right side looks like a C as well, but a stroke half-way up still runs into that side.
// "18.36" became "18.30", which looks right. The dot of some typewriter zeros is there too, and leaves them a C.
bool is_open_half_way_up(const CLUMPGRP& piece) {
  PIXELS picture;
  piece.render(picture);
  const int width = picture.x_size();
  const int height = picture.y_size();
  for (int y = height / 3; y < height - height / 3; ++y) {
    for (int x = width / 2 + 1; x < width; ++x) {
      if (picture.is_black(x, y)) return false;
    }
  }
  return true;
}

// A zero that has lost one side is narrower than a figure. The C of "25.0C" is not, and the c of item "3.4c" is lower.
bool is_piece_of_zero(const GRPNCH& last, std::span<const GRPNCH> figures) {
  constexpr double max_width = 0.8;    // of the widest figure; the pieces have 0.6
  constexpr double min_height = 0.85;  // of the highest; a "c" has 0.7
  int widest = 0;
  int highest = 0;
  for (const GRPNCH& figure : figures) {
    if (!holds_figure(figure)) continue;
    widest = std::max(widest, figure.group->box.width());
    highest = std::max(highest, figure.group->box.height());
  }
  const I2BOX& box = last.group->box;
  return last.choice->is_any_of(u"CcGU([{") && box.width() <= max_width * widest &&
         box.height() >= min_height * highest && is_open_half_way_up(*last.group);
}

}  // namespace

void restore_faded_zeros(const POLY_BASE_ILIST& regions) {
  for_each_reading(regions, [](const WORDGRP&, WORD_CH& reading) {
    const std::span<GRPNCH> pairs = reading.pairs();
    if (!may_be_amount(pairs)) return;
    for (GRPNCH& pair : pairs) {
      if (is_doubtful_six(pair)) read_as(u"0", pair, reading);
    }
    if (is_piece_of_zero(pairs.back(), pairs.first(pairs.size() - 1))) read_as(u"0", pairs.back(), reading);
  });
}

}  // namespace zelk
