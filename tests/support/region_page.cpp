/*
 * Builds a page tree by hand, with text regions, other regions and rules under one root. The
 * constructor adds the root first, since every later addition hangs from it. Text and other
 * regions are also listed in `text` and `other`, which point to regions that the tree owns.
 */
#include "tests/support/region_page.h"

#include <memory>
#include <utility>

#include "engine/layout/regions/rebox.h"

namespace zelk::test {

std::vector<LineSpec> paragraph(LineSpec first, int count) {
  std::vector<LineSpec> lines;
  // `first` is a copy that serves as the running line: baseline 100 and count 3 give 100, 150 and
  // 200.
  for (; count > 0; --count, first.baseline += 50) lines.push_back(first);
  return lines;
}

RegionPage::RegionPage() { tree.push_back(std::make_unique<POLY_REGN>(I2BOX(0, 0, page.width, page.height))); }

POLY_REGN& RegionPage::add_text(const std::vector<LineSpec>& lines) {
  // The region starts with the box of the whole page and is fitted to its lines by the reboxing
  // below, which must come before `start_x` is read.
  POLY_REGN& region = *root().add_child(std::make_unique<POLY_REGN>(root().box, REGN_TYPE::TEXT));
  text.push_back(&region);
  for (const LineSpec& wanted : lines) {
    BK_LINE& line = add_line(region, letter_boxes(wanted.left, wanted.baseline, wanted.letters, wanted.height));
    line.line->xheight = static_cast<float>(wanted.height);
  }
  rebox_text_region(text, region);

  BK_REGN& record = ensure_bk_regn(region);
  record.start_x = region.box.left;
  // The last line stands for the whole region here, so `lines` must not be empty.
  record.typical_height = lines.back().height;
  record.small_limit = 9;
  record.height_words.push_back(bk_line(*region.textlines.back())->height_words.front()->copy());
  record.compute_line_spacing(region);
  return region;
}

POLY_REGN& RegionPage::add_other(const I2BOX& box, REGN_TYPE type) {
  POLY_REGN& region = *root().add_child(std::make_unique<POLY_REGN>(box, type));
  other.push_back(&region);
  rebox_nontext_region(region, {});
  return region;
}

RULE_LINE& RegionPage::add_rule(const I2BOX& box, POLY_SHAPE kind) {
  // A square box counts as vertical.
  const bool horizontal = box.width() > box.height();
  const F4COORD start = horizontal ? F4COORD(box.left, box.centre_y()) : F4COORD(box.centre_x(), box.top);
  const F4COORD end = horizontal ? F4COORD(box.right, box.centre_y()) : F4COORD(box.centre_x(), box.bottom);
  RULE_LINE& rule = *root().lines.emplace_back(kind, start, end, 2.0f);
  rule.box = box;
  return rule;
}

std::vector<int> RegionPage::line_counts() const {
  // Sorting a copy leaves the order of `text` alone.
  POLY_BASE_ILIST sorted = text;
  sorted.sort_by([](const POLY_BASE& region) { return std::pair(region.box.top, region.box.left); });
  std::vector<int> counts;
  for (const POLY_REGN& region : only<POLY_REGN>(sorted)) counts.push_back(region.textlines.size());
  return counts;
}

}  // namespace zelk::test
