#include "engine/recognition/core/passes/strokes/figure_slashes.h"

#include <algorithm>
#include <span>
#include <vector>

#include "engine/model/clump/candidate.h"
#include "engine/model/clump/clump.h"
#include "engine/recognition/classify/italic_slash.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/core/passes/strokes/slashes_and_bars.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

// The free corners of a stroke add up to a share of its width. On 41 drawn pages that was at most 0.2 for an upright 1
// and 0.8 for an italic one, and at least 0.7 and 1.2 for a slash beside them.
constexpr double min_free_upright = 0.6;
constexpr double min_free_italic = 1.0;
constexpr int min_italic_steepness = 3;
// In heights of the stroke. A slash often reaches below the figures, a 1 never does.
constexpr double min_overhang = 0.08;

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
    if (!holds_figure(pair)) continue;
    const I2COORD slant = tallest_clump(*pair.group).evaluate_italic_vect();
    leaning += slant.x > 0 && slant.y <= -min_italic_steepness ? 1 : -1;
  }
  return leaning >= 0;
}

// Where a clump holds specks besides the stroke, a corner may be free all across. That proves nothing.
bool is_slash(const CLUMPGRP& stroke, bool could_be_italic_one) {
  const CLUMP& clump = tallest_clump(stroke);
  const int width = clump.box.width();
  const FreeCorners free = free_corners(clump);
  const auto shows_slant = [&](int corner) { return corner > 0 && corner < width; };
  return shows_slant(free.top_left) && shows_slant(free.bottom_right) && clump.evaluate_italic_vect().x > 0 &&
         free.top_left + free.bottom_right >= (could_be_italic_one ? min_free_italic : min_free_upright) * width;
}

bool may_be_slash(const GRPNCH& before, const GRPNCH& stroke, const GRPNCH& after) {
  return stroke.group && stroke.choice && stroke.choice->is_any_of(u"1Il|") && holds_figure(before) &&
         holds_figure(after);
}

// On a crumpled receipt a 1 may lean, too, but it is no taller than the figures beside it.
bool stands_out(const GRPNCH& before, const GRPNCH& stroke, const GRPNCH& after) {
  const auto height = [](const GRPNCH& pair) { return tallest_clump(*pair.group).box.height(); };
  return height(stroke) > std::min(height(before), height(after));
}

bool hangs_lower(const GRPNCH& before, const GRPNCH& stroke, const GRPNCH& after) {
  const I2BOX& box = stroke.group->box;
  return box.bottom - std::max(before.group->box.bottom, after.group->box.bottom) >= min_overhang * box.height();
}

// A slash passes for an l. The 1 of small italics leans as much, but is still seen as a 1 or an I.
bool is_seen_as_one(const GRPNCH& stroke) {
  const CLASS_CH* by_pcc = stroke.group->first_choice_of(CLASSIFIER_NAME::PCC);
  return by_pcc && by_pcc->is_any_of(u"1I");
}

bool is_near(const GRPNCH& left, const GRPNCH& right) {
  return 2 * (right.group->box.left - left.group->box.right) < left.group->box.height();
}

std::vector<GRPNCH*> without_spaces(WORD_CH& reading) {
  std::vector<GRPNCH*> letters;
  for (GRPNCH& pair : reading.pairs()) {
    if (pair.group && !pair.group->is_space()) letters.push_back(&pair);
  }
  return letters;
}

// `line` holds the letters of the word and of its neighbours. Italic Schoolbook leaves so much room beside a slash that
// "4806/20" makes two or three words. There only a stroke that hangs lower is taken for one.
void restore_slashes(std::span<GRPNCH* const> line, WORD_CH& reading) {
  const std::span<GRPNCH> pairs = reading.pairs();
  const bool italic = is_italic(pairs);
  for (std::size_t i = 1; i + 1 < line.size(); ++i) {
    const GRPNCH& before = *line[i - 1];
    GRPNCH& stroke = *line[i];
    const GRPNCH& after = *line[i + 1];
    const bool is_own = &stroke >= pairs.data() && &stroke < pairs.data() + pairs.size();
    if (!is_own || !may_be_slash(before, stroke, after) || !stands_out(before, stroke, after) || is_bar(stroke, italic))
      continue;
    const bool is_inside = &before + 1 == &stroke && &stroke + 1 == &after;
    const bool hangs = hangs_lower(before, stroke, after);
    if (italic && !hangs && is_seen_as_one(stroke)) continue;
    if (!is_inside && !(hangs && is_near(before, stroke) && is_near(stroke, after))) continue;
    if (is_slash(*stroke.group, italic && !hangs)) read_as(u"/", stroke, reading);
  }
}

}  // namespace

void restore_slashes_between_figures(const POLY_BASE_ILIST& regions) {
  std::vector<WORD_CH*> words;
  for_each_reading(regions, [&](const WORDGRP&, WORD_CH& reading) { words.push_back(&reading); });
  for (std::size_t i = 0; i < words.size(); ++i) {
    std::vector<GRPNCH*> line = without_spaces(*words[i]);
    if (i > 0 && !words[i - 1]->pairs().empty()) line.insert(line.begin(), &words[i - 1]->pairs().back());
    if (i + 1 < words.size() && !words[i + 1]->pairs().empty()) line.push_back(&words[i + 1]->pairs().front());
    restore_slashes(line, *words[i]);
  }
}

}  // namespace zelk
