// A gap between words is a gutter if it holds the white between two columns and is wider than a space.
#include "host/page/gutters.h"

#include <algorithm>
#include <vector>

#include "host/page/page.h"
#include "host/page/zone_parts.h"

namespace zelk {
namespace {

constexpr int min_column_lines = 3;
// In lines. Amounts are up to 4 wide. The white between them and their labels goes on in the rows of a table above.
constexpr int min_column_width = 5;
// In sizes. The words of drawn headlines stood up to 0.65 apart, two headlines 1.05 and more.
constexpr double min_gap = 0.85;

struct TextColumn {
  tagRECT box;
  int lines = 0;

  bool holds_text() const {
    return lines >= min_column_lines && box.width() * lines >= min_column_width * box.height();
  }
};

// The white between two columns that stand side by side.
struct ColumnGap {
  tagRECT white;
  int line = 0;  // the height of a line of theirs
};

std::vector<TextColumn> text_columns(const CPage& page) {
  std::vector<TextColumn> columns(page.OCRZoneCount());
  for (int i = 0; i < page.OCRZoneCount(); ++i) columns[i].box = page.OCRZone(i).bounds();
  for (const LETTER& letter : page.GetText()) {
    if (letter.zone < columns.size() && letter.ends_line()) ++columns[letter.zone].lines;
  }
  return columns;
}

std::vector<ColumnGap> gaps_between(const std::vector<TextColumn>& columns) {
  std::vector<ColumnGap> gutters;
  for (const TextColumn& left : columns) {
    if (!left.holds_text()) continue;
    for (const TextColumn& right : columns) {
      if (!right.holds_text()) continue;
      const int line = std::max(left.box.height() / left.lines, right.box.height() / right.lines);
      const tagRECT white{left.box.right, std::max(left.box.top, right.box.top), right.box.left,
                          std::min(left.box.bottom, right.box.bottom)};
      const auto lies_between = [&](const TextColumn& other) { return other.box.overlaps(white); };
      if (white.left < white.right && white.height() >= (min_column_lines - 1) * line &&
          std::ranges::none_of(columns, lies_between))
        gutters.push_back({white, line});
    }
  }
  return gutters;
}

// Nothing stands in the gutter between the zone and the columns.
bool reaches(const ColumnGap& gutter, int zone, const std::vector<TextColumn>& columns) {
  const tagRECT& box = columns[zone].box;
  if (gutter.white.left <= box.left || gutter.white.right >= box.right) return false;
  const tagRECT between{gutter.white.left, std::min(gutter.white.bottom, box.bottom), gutter.white.right,
                        std::max(gutter.white.top, box.top)};
  return between.top >= between.bottom || std::ranges::none_of(columns, [&](const TextColumn& other) {
           return &other != &columns[zone] && other.box.overlaps(between);
         });
}

// True if at least one line has words on both sides, and none runs across. Without a space between the words, nothing
// would end the line there, and the last word would run into the next line's first.
bool is_free(const CPage& page, int zone, const ColumnGap& gutter) {
  const int middle = gutter.white.centre_x();
  const int slack = gutter.line / 8;
  const auto holds_gutter = [&](const LETTER& before, const LETTER& after) {
    const int size = after.size > 0 ? after.size : after.height;
    return before.right() <= gutter.white.left + slack && after.left >= gutter.white.right - slack &&
           after.left - before.right() >= min_gap * size && (&after)[-1].is_space();
  };
  bool parts_line = false;
  const LETTER* before = nullptr;
  for (const LETTER& letter : page.GetText()) {
    if (letter.zone != zone) continue;
    if (letter.ends_line()) before = nullptr;
    if (letter.is_space()) continue;
    if (letter.left < middle && letter.right() > middle) return false;
    if (before && (before->left < middle) != (letter.left < middle)) {
      if (!holds_gutter(*before, letter)) return false;
      parts_line = true;
    }
    before = &letter;
  }
  return parts_line;
}

}  // namespace

void part_zones_at_gutters(CPage& page) {
  std::vector<TextColumn> columns = text_columns(page);
  const std::vector<ColumnGap> gutters = gaps_between(columns);
  for (int zone = 0; zone < page.OCRZoneCount(); ++zone) {
    if (page.OCRZone(zone).type != ZONETYPE::text) continue;
    const auto parts_zone = [&](const ColumnGap& gutter) {
      return reaches(gutter, zone, columns) && is_free(page, zone, gutter);
    };
    // The right part may lie across the next gutter, and gets its turn at the end.
    for (auto gutter = std::ranges::find_if(gutters, parts_zone); gutter != gutters.end();
         gutter = std::ranges::find_if(gutters, parts_zone)) {
      const int middle = gutter->white.centre_x();
      part_zone(page, zone, 2, [&](const LETTER& letter) { return letter.left >= middle; });
      columns = text_columns(page);
    }
  }
}

}  // namespace zelk
