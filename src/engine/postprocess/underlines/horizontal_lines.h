// The horizontal rules of a page, and what each has turned out to be.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "engine/geometry/outline/outline_node.h"
#include "engine/geometry/region/rule_line.h"
#include "engine/postprocess/underlines/segment_geometry.h"
#include "host/base/flags.h"
#include "host/page/letter.h"

namespace zelk {

enum class LineUse { underline, leader, table_rule, strike };

// Letter indices, both included.
struct LetterRange {
  int first = 0;
  int last = 0;
};

struct HLINE_REC : LineSegment {
  Flags<LineUse> uses;
  DashKind style = DashKind::solid;
  // The pattern of a broken line.
  std::uint8_t dash = 0;
  std::uint8_t gap = 0;
  int count = 0;

  std::optional<int> partner;          // the index of the other half of a double line
  std::optional<LetterRange> letters;  // that it underlines or strikes
  int zone = -1;                       // of those letters

  bool is_single(DashKind kind) const { return style == kind && !partner; }
};

// With `level_only`, sloping rules are left out.
std::vector<HLINE_REC> collect_horizontal_rule_lines(const POLY_BASE_LIST& tree, bool level_only);
void pair_double_lines(std::span<HLINE_REC> lines);

// Whether the line reaches over the middle fifth of the letter, at about the height of its foot.
bool line_under_letter(const LETTER& letter, const LineSegment& line);

}  // namespace zelk
