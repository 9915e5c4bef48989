// The ZPX engine's pictures of a character: a byte for each pixel, and horizontal runs.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "host/base/flags.h"

namespace zelk {

// Page coordinates; all four sides belong to the box.
struct ZpxBox {
  int top = 0;
  int bottom = 0;
  int left = 0;
  int right = 0;

  int width() const { return right - left + 1; }
  int height() const { return bottom - top + 1; }
  bool operator==(const ZpxBox&) const = default;
};

struct ZPX_RUN {
  int y = 0;
  int first = 0;
  int last = 0;

  int length() const { return last - first + 1; }
};

enum class ZpxRunFlag { left_out = 1, wants_alternates = 7 };

// One connected part, or a whole character. Runs go by row, then from the left.
struct ZPX_RUN_LIST {
  ZpxBox box;
  std::vector<ZPX_RUN> runs{};
  int area = 0;
  int hole_count = 0;
  Flags<ZpxRunFlag> flags{};
};

// 0 is white, and any other value black. Rows are not padded.
struct ZPX_BITMAP {
  ZPX_BITMAP() = default;
  ZPX_BITMAP(int width, int height) : width(width), height(height), pixels(static_cast<std::size_t>(width) * height) {}

  std::uint8_t* row(int y) { return pixels.data() + static_cast<std::size_t>(y) * width; }
  const std::uint8_t* row(int y) const { return pixels.data() + static_cast<std::size_t>(y) * width; }
  bool contains(int x, int y) const { return x >= 0 && y >= 0 && x < width && y < height; }
  bool is_black(int x, int y) const { return contains(x, y) && row(y)[x] != 0; }
  bool empty() const { return pixels.empty(); }
  bool operator==(const ZPX_BITMAP&) const = default;

  int width = 0;
  int height = 0;
  std::vector<std::uint8_t> pixels;
};

// The first and last black column of a row.
struct ZpxRowEnds {
  int first = 0;
  int last = 0;

  int width() const { return last - first + 1; }
};

std::optional<ZpxRowEnds> zpx_row_ends(const ZPX_BITMAP& bitmap, int y);
// The black pixels in rows [from, to).
int zpx_ink_count(const ZPX_BITMAP& bitmap, int from, int to);
// The runs of a bitmap whose top left corner is that of `box`.
std::vector<ZPX_RUN> zpx_runs_of(const ZPX_BITMAP& bitmap, const ZpxBox& box);

// `bitmap` shows `box`; what lies outside is clipped. Answers the number of pixels painted.
int zpx_paint_run_list(const ZPX_RUN_LIST& list, const ZpxBox& box, std::uint8_t value, ZPX_BITMAP& bitmap);
// Each pixel holds the number of its list, from 1.
ZPX_BITMAP zpx_bitmap_from_runs(const ZpxBox& box, std::span<const ZPX_RUN_LIST> lists);
// The same without the lists that are left out.
ZPX_BITMAP zpx_bitmap_from_region(const ZpxBox& box, std::span<const ZPX_RUN_LIST> lists);

// `part` must lie inside the bitmap.
ZPX_BITMAP zpx_bitmap_copy(const ZPX_BITMAP& bitmap, const ZpxBox& part);
void zpx_bitmap_paste(const ZPX_BITMAP& source, ZPX_BITMAP& target, int x, int y);
// Cuts the white margins off and answers the part that is left; a white bitmap stays as it is.
std::optional<ZpxBox> zpx_bitmap_crop(ZPX_BITMAP& bitmap);
// Straightens a narrow character and drops rows from its stem, so that serifs and dots weigh more in a template.
void zpx_bitmap_unslant(ZPX_BITMAP& bitmap);

}  // namespace zelk
