// Runs of ink in the rows and columns of a bilevel image.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "host/image/image.h"

namespace zelk {

// Pixels [start, end) of a row or column, in image coordinates.
struct PixelRun {
  int start = 0;
  int end = 0;
  int length() const { return end - start; }
  friend bool operator==(const PixelRun&, const PixelRun&) = default;
};

// Appends the runs of pixels equal to `ink` among pixels [from, to) of a 1-bit row, which must lie inside it.
void append_runs(const std::uint8_t* row, int from, int to, bool ink, std::vector<PixelRun>& runs);

// False only if a 1-bit row has no run of `length` set pixels. That takes a look at few of its bytes.
bool may_hold_run(const std::uint8_t* row, int width, int length);

// The runs of set pixels in columns [from, to) of row y, or in rows [from, to) of column x; clipped to the image.
std::vector<PixelRun> GetRuns(const CImage& image, int y, int from, int to);
std::vector<PixelRun> GetVertRuns(const CImage& image, int x, int from, int to);

// All runs of an area, numbered row by row from the top.
class RunTable {
 public:
  // Three times the runs of a sheet of A0 full of print. The limit is what bounds the memory that a page can take.
  static constexpr int max_runs = 20'000'000;

  // Throws std::bad_alloc for more than that.
  explicit RunTable(const CImage& image, const tagRECT* area = nullptr, bool ink = true);

  int top() const { return top_; }
  int bottom() const { return top_ + static_cast<int>(row_starts_.size()) - 1; }
  int size() const { return static_cast<int>(runs_.size()); }
  std::span<const PixelRun> all() const { return runs_; }
  const PixelRun& operator[](int number) const { return runs_[number]; }

  // The number of the first run of row y, for y from top() to bottom() inclusive.
  int first_of(int y) const { return row_starts_[y - top_]; }
  // Empty outside the area.
  std::span<const PixelRun> row(int y) const {
    if (y < top() || y >= bottom()) return {};
    return {runs_.data() + first_of(y), runs_.data() + first_of(y + 1)};
  }

 private:
  int top_ = 0;
  std::vector<PixelRun> runs_;
  std::vector<int> row_starts_;
};

}  // namespace zelk
