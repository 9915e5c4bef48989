#include "engine/recognition/core/passes/figure_slashes.h"

#include <algorithm>
#include <span>

#include "engine/model/clump/candidate.h"
#include "engine/model/clump/clump.h"
#include "engine/recognition/classify/italic_slash.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

// The free corners of a stroke add up to a share of its width. On 41 drawn pages that was at most 0.2 for an upright 1
// and 0.8 for an italic one, and at least 0.7 and 1.2 for a slash beside them.
constexpr double min_free_upright = 0.6;
constexpr double min_free_italic = 1.0;
constexpr int min_italic_steepness = 3;

bool is_digit(const GRPNCH& pair) { return pair.group && pair.choice && ChrUIsDigit(pair.choice->get_ch()); }

const CLUMP& tallest_clump(const CLUMPGRP& group) {
  const CLUMP* tallest = group.start;
  for (const CLUMP& clump : group.clumps()) {
    if (clump.box.height() > tallest->box.height()) tallest = &clump;
  }
  return *tallest;
}

bool is_italic(std::span<const GRPNCH> pairs) {
  int leaning = 0;
  for (const GRPNCH& pair : pairs) {
    if (!is_digit(pair)) continue;
    const I2COORD slant = tallest_clump(*pair.group).evaluate_italic_vect();
    leaning += slant.x > 0 && slant.y <= -min_italic_steepness ? 1 : -1;
  }
  return leaning >= 0;
}

// Where a clump holds specks besides the stroke, a corner may be free all across. That proves nothing.
bool is_slash(const CLUMPGRP& stroke, bool italic) {
  const CLUMP& clump = tallest_clump(stroke);
  const int width = clump.box.width();
  const FreeCorners free = free_corners(clump);
  const auto shows_slant = [&](int corner) { return corner > 0 && corner < width; };
  return shows_slant(free.top_left) && shows_slant(free.bottom_right) && clump.evaluate_italic_vect().x > 0 &&
         free.top_left + free.bottom_right >= (italic ? min_free_italic : min_free_upright) * width;
}

void restore_slashes(WORD_CH& reading) {
  const std::span<GRPNCH> pairs = reading.pairs();
  const auto may_be_slash = [&](std::size_t i) {
    return pairs[i].group && pairs[i].choice && pairs[i].choice->is_any_of(u"1Il|") && is_digit(pairs[i - 1]) &&
           is_digit(pairs[i + 1]);
  };
  // On a crumpled receipt a 1 may lean, too, but it is no taller than the figures beside it.
  const auto stands_out = [&](std::size_t i) {
    const auto height = [&](std::size_t at) { return tallest_clump(*pairs[at].group).box.height(); };
    return height(i) > std::min(height(i - 1), height(i + 1));
  };
  bool changed = false;
  for (std::size_t i = 1; i + 1 < pairs.size(); ++i) {
    if (!may_be_slash(i) || !stands_out(i)) continue;
    if (!is_slash(*pairs[i].group, is_italic(pairs))) continue;
    pairs[i].choice = &offer_look_alike(*pairs[i].group, u"/");
    changed = true;
  }
  if (changed) reading.setup_str();
}

}  // namespace

void restore_slashes_between_figures(const POLY_BASE_ILIST& regions) {
  for_each_reading(regions, [](const WORDGRP&, WORD_CH& reading) { restore_slashes(reading); });
}

}  // namespace zelk
