#include "tests/support/blocking_lines.h"

#include "engine/model/choice/choice.h"
#include "engine/model/clump/candidate.h"
#include "host/base/arithmetic.h"

namespace zelk::test {

std::unique_ptr<CLUMP> box_clump(const I2BOX& box, char16_t character, int distance) {
  auto clump = std::make_unique<CLUMP>();
  clump->box = box;
  clump->band_top = box.top;
  clump->band_bottom = box.bottom;
  if (character) clump->make_clumpgrp()->choices.emplace_back(CLASSIFIER_NAME::CSEL, distance, character);
  return clump;
}

std::vector<I2BOX> letter_boxes(int left, int baseline, int count, int height, double slope) {
  constexpr int width = 12;
  constexpr int advance = 16;
  std::vector<I2BOX> boxes;
  for (int x = left; x < left + count * advance; x += advance) {
    const int bottom = round_to_int(baseline + slope * (x + width / 2));
    boxes.emplace_back(x, bottom - height, x + width, bottom);
  }
  return boxes;
}

BK_LINE& add_line(POLY_REGN& region, const std::vector<I2BOX>& boxes) {
  TEXT_LINE& text_line = *region.textlines.push_back(make_text_line(&region));
  BK_LINE& line = *bk_line(text_line);
  for (const I2BOX& box : boxes) line.add_clump(box_clump(box));
  line.fit_free_line(0);
  line.fit_constrained_line(0);
  line.constrained_refit(line.slope);
  text_line.baseline.set_line(line.right, line.slope * line.right, line.bottom_offset);

  BK_WORD& heights = *line.height_words.emplace_back();
  heights.xheight = line.fitted_height();
  heights.capheight = 1.4 * heights.xheight;
  heights.descender = 0.4 * heights.xheight;
  heights.xheight_count = heights.capheight_count = heights.descender_count = 1;
  return line;
}

}  // namespace zelk::test
