#include "engine/recognition/zpx/shape/accent_zone.h"

#include <algorithm>
#include <cstdlib>

namespace zelk {
namespace {

constexpr int min_accent_percent = 12;  // of the letter's height
constexpr int min_jump_percent = 20;    // of the waist's width

struct Row : ZpxRowEnds {
  int ink = 0;

  bool is_solid() const { return ink == width(); }
};

// Looks for the first row of the letter's body. Each search answers 0 when it finds none.
class CutFinder {
 public:
  explicit CutFinder(const ZPX_BITMAP& letter)
      : width_(letter.width), from_(min_accent_percent * letter.height / 100), half_(letter.height / 2) {
    for (int y = 0; y <= half_; ++y) {
      rows_.push_back({zpx_row_ends(letter, y).value_or(ZpxRowEnds{}), zpx_ink_count(letter, y, y + 1)});
    }
  }

  int at_gap() const {
    for (int y = from_; y < half_; ++y) {
      if (rows_[y].ink == 0) return y;
    }
    return 0;
  }

  int at_waist() const {
    int narrow_row = 0;
    int narrow_width = 0;
    int waist = 0;
    for (int y = from_; y < half_; ++y) {
      const int width = rows_[y].width();
      if (narrow_width != 0 && width != narrow_width && width >= rows_[y - 1].width()) continue;
      narrow_row = y;
      narrow_width = width;
      if (y + 1 < half_ && rows_[y + 1].width() > width) waist = y;
    }
    if (waist <= from_ || 100 * ink_jump_near(narrow_row) / narrow_width < min_jump_percent) return 0;
    return rows_[waist].is_solid() && !rows_[waist - 1].is_solid() ? waist : waist + 1;
  }

  // The first row that holds nothing but the horn, provided that something stood left of it before.
  int at_horn() const {
    const int horn_column = 3 * width_ / 4;
    bool accent_seen = false;
    for (int y = from_; y < half_; ++y) {
      if (rows_[y].first >= horn_column) return accent_seen ? y : 0;
      accent_seen |= rows_[y].last < horn_column;
    }
    return 0;
  }

 private:
  int ink_jump_near(int row) const {
    int jump = 0;
    for (int y = std::max(row - 3, from_) + 1; y < std::min(row + 3, half_); ++y) {
      jump = std::max(jump, std::abs(rows_[y].ink - rows_[y - 1].ink));
    }
    return jump;
  }

  int width_;
  int from_;
  int half_;
  std::vector<Row> rows_;
};

// Follows the rightmost stroke up from the cut, and wipes it out if it is short and keeps to the right.
void erase_horn(ZPX_BITMAP& zone) {
  const auto last_black = [&](int y) { return zpx_row_ends(zone, y).value_or(ZpxRowEnds{}).last; };
  int y = zone.height - 1;
  int boundary = last_black(y);
  int leftmost = boundary;
  for (; y >= 1 && last_black(y) >= boundary; --y) {
    boundary = last_black(y);
    while (boundary > 0 && zone.is_black(boundary, y)) --boundary;
    leftmost = std::min(leftmost, boundary);
  }
  const int horn_rows = zone.height - 1 - y;
  if (horn_rows < 1 || horn_rows > zone.height / 2 || leftmost < 2 * zone.width / 3) return;
  zpx_bitmap_paste(ZPX_BITMAP(zone.width, horn_rows), zone, leftmost + 1, y + 1);
}

}  // namespace

std::optional<ZPX_BITMAP> zpx_accent_zone_image(const ZPX_BITMAP& letter, bool has_horn) {
  if (letter.empty()) return std::nullopt;
  const CutFinder finder(letter);
  int cut = finder.at_gap();
  if (cut == 0) cut = finder.at_waist();
  if (cut == 0 && has_horn) cut = finder.at_horn();
  if (cut == 0) return std::nullopt;

  ZPX_BITMAP zone = zpx_bitmap_copy(letter, {0, cut - 1, 0, letter.width - 1});
  if (has_horn) erase_horn(zone);
  zpx_bitmap_crop(zone);
  return zone;
}

}  // namespace zelk
