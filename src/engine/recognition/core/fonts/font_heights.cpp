// Hangs each font's heights on the baselines of its words.

#include "engine/recognition/core/fonts/font_heights.h"

#include <algorithm>
#include <array>

#include "engine/model/font/font_manager.h"
#include "engine/recognition/core/fonts/student_tests.h"
#include "engine/recognition/core/fonts/word_letters.h"

namespace zelk {
namespace {

// Digits, capitals and ascenders may each have their own height. A letter that has one of these, and clearly not the
// x-height, defines its own cap line.
bool is_typical_tall_letter(float height, const FONT_STAT& font) {
  using enum CAP_STAT_SUBTYPE;
  const FontMeasure x = font.get_x_stats();
  // A height that could still be an x-height is not called tall, however well it fits a taller
  // kind.
  if (test_height(height, x) != HeightFit::rejected) return false;
  return std::ranges::any_of(std::array{digits, capitals, ascenders, too_tall}, [&](CAP_STAT_SUBTYPE subtype) {
    const FontMeasure tall = font.get_cap_stats(subtype);
    // The font's own x-height must fit this kind badly too, or the match would not tell tall
    // letters from small ones. The comparison relies on the order of the HeightFit values.
    return test_height(x.mean, tall) <= HeightFit::unlikely && test_height(height, tall) == HeightFit::certain;
  });
}

// Rows grow downwards, so a rise is subtracted from the baseline at the letter's left edge, and
// the descender goes in as a negative rise. Adding 0.5 rounds: a baseline of 200.4 and a rise of
// 20.2 give row 180.
Sublines sublines_in_font(const CLUMP& clump, const TEXT_LINE& line, const FONT_STAT& font) {
  const double baseline = line.baseline.evaluate(clump.box.left);
  const auto row = [&](double rise) { return static_cast<int>(baseline - rise + 0.5); };
  Sublines lines{row(0), row(font.x_height.mean), row(font.get_cap_height()), row(-font.descender.mean)};

  const CLASS_CH* choice = clump.groups.empty() ? nullptr : clump.groups.front()->top_nonrej();
  // The top of a t often lies between the x-height and the ascenders, so it must not set a cap
  // line.
  const bool is_t = choice && choice->get_ch() == u't';
  if (!is_t && is_typical_tall_letter(static_cast<float>(baseline - clump.box.top), font))
    lines.cap_line = clump.box.top;
  return lines;
}

// Forced groups and certain slashes keep their choices, since those were settled by other means
// than the sublines.
void forget_classification(CLUMPGRP* group) {
  if (!group || group->flag({CLUMPGRP_FLAGS::forced, CLUMPGRP_FLAGS::certain_slash})) return;
  group->clear_choices();
  group->set_flag({CLUMPGRP_FLAGS::classified, CLUMPGRP_FLAGS::zpx_asked}, false);
}

}  // namespace

void make_font_xheights(const POLY_BASE_ILIST& regions) {
  for_each_run(regions, [](const WORDBRK& run, const POLY_REGN&) {
    const FONT_STAT* font = font_mgr.nfont_from_index(run.font);
    if (!font || font->get_cap_height() == 0) return;
    for (CLUMP& clump : run.clumps()) {
      // Raised and lowered letters do not stand on the baseline, so the heights of the font would
      // misplace their lines.
      if (clump.is_space() || clump.flag({CLUMP_FLAGS::subscript, CLUMP_FLAGS::superscript})) continue;
      // Choices made with the same sublines still hold, so only a change costs a new
      // classification.
      if (clump.set_sublines(sublines_in_font(clump, *run.line, *font))) forget_classification(clump.groups.front());
    }
  });
}

}  // namespace zelk
