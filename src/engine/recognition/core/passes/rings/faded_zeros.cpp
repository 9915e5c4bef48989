#include "engine/recognition/core/passes/rings/faded_zeros.h"

#include <algorithm>
#include <cstddef>
#include <span>

#include "engine/model/clump/candidate.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "host/image/image_ops.h"
#include "host/image/pixels.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

bool may_be_piece_of_zero(const GRPNCH& pair) {
  return pair.group && pair.choice && pair.choice->is_any_of(u"CcGU([{");
}

// The figures of the sum that ends a word, such as "20.00", with pieces that may be zeros among them. Whether a whole
// ring is a zero or an O is still open. The first is a figure, as is one beside the point: "C.U." is no sum.
std::span<GRPNCH> find_amount(std::span<GRPNCH> pairs) {
  constexpr std::size_t cents = 2;
  if (pairs.size() < cents + 2) return {};
  const std::size_t point = pairs.size() - cents - 1;
  const auto may_be_figure = [&](std::size_t i) {
    return holds_figure(pairs[i]) || may_be_piece_of_zero(pairs[i]) || (pairs[i].choice && pairs[i].choice->is(u'O'));
  };
  if (!pairs[point].choice || !pairs[point].choice->is(u'.') || !may_be_figure(point + 1) || !may_be_figure(point + 2))
    return {};
  std::size_t first = point;
  while (first > 0 && may_be_figure(first - 1)) --first;
  while (first < point && !holds_figure(pairs[first])) ++first;
  const bool has_figure_at_point = holds_figure(pairs[point - 1]) || holds_figure(pairs[point + 1]);
  return first < point && has_figure_at_point ? pairs.subspan(first) : std::span<GRPNCH>();
}

// Whether no ink stands half-way up, between those shares of the width. `margin` is how much of the height does not
// count, above and below.
bool is_blank(const CLUMPGRP& group, double left, double right, double margin) {
  PIXELS picture;
  group.render(picture);
  const auto part_of = [](int length, double share) { return static_cast<int>(length * share); };
  const int top = part_of(picture.y_size(), margin);
  const tagRECT area{part_of(picture.x_size(), left) + 1, top, part_of(picture.x_size(), right) + 1,
                     picture.y_size() - top};
  return ImageHistogram(*picture.get_cimage(), &area)[1] == 0;
}

// A 6 or a 9 that has lost its right side looks like a C as well, but a stroke half-way up still runs into that side.
// "18.36" would become "18.30", which looks right. The dot of some typewriter zeros is there too, and leaves them a C.
bool is_open(const CLUMPGRP& piece) { return is_blank(piece, 0.5, 1, 1 / 3.); }

// Every 6 has a stroke through its middle. In a zero whose lower right corner is left, nothing stands there.
bool is_hollow(const CLUMPGRP& figure) { return is_blank(figure, 0.4, 0.6, 0.25); }

// Two such zeros on a page bear each other out, so that both look rather like sixes. A clear 6 stays: worn print may
// lose the stroke in its middle.
bool is_hollow_six(const GRPNCH& pair) {
  constexpr int min_lp_of_clear = -3700;  // 0.9
  const auto is_clear_six = [](const CLASS_CH& choice) {
    return choice.is(u'6') && choice.is_log_prob() && choice.class_lp() >= min_lp_of_clear;
  };
  return holds_figure(pair) && pair.choice->is(u'6') && std::ranges::none_of(pair.group->choices, is_clear_six) &&
         is_hollow(*pair.group);
}

// A zero that has lost one side is narrower than a figure. The C of "25.0C" is not, and the c of item "3.4c" is lower.
bool is_piece_of_zero(const GRPNCH& piece, std::span<const GRPNCH> figures) {
  constexpr double max_width = 0.8;    // of the widest figure; the pieces have 0.6
  constexpr double min_height = 0.85;  // of the highest; a "c" has 0.7
  int widest = 0;
  int highest = 0;
  for (const GRPNCH& figure : figures) {
    if (!holds_figure(figure)) continue;
    widest = std::max(widest, figure.group->box.width());
    highest = std::max(highest, figure.group->box.height());
  }
  const I2BOX& box = piece.group->box;
  return may_be_piece_of_zero(piece) && box.width() <= max_width * widest && box.height() >= min_height * highest &&
         is_open(*piece.group);
}

}  // namespace

void restore_faded_zeros(const POLY_BASE_ILIST& regions) {
  for_each_reading(regions, [](const WORDGRP&, WORD_CH& reading) {
    const std::span<GRPNCH> amount = find_amount(reading.pairs());
    for (GRPNCH& pair : amount) {
      if (is_hollow_six(pair) || is_piece_of_zero(pair, amount)) read_as(u"0", pair, reading);
    }
  });
}

}  // namespace zelk
