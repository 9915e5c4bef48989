// Page lines as they look along their own direction, so that one piece of code serves horizontal and vertical ones.
#pragma once

#include <optional>
#include <vector>

#include "host/image/image.h"
#include "host/image/line_search.h"
#include "host/page/rule_line.h"

namespace zelk {

struct LinePoint {
  int along = 0;
  int across = 0;

  // The same point as a line of the other direction sees it.
  LinePoint transposed() const { return {across, along}; }
  bool operator==(const LinePoint&) const = default;
};

// The page for the lines of one direction. For vertical lines it is transposed: x always runs along the lines.
class DirectedPage {
 public:
  // The page must have its bilevel image.
  DirectedPage(const CPage& page, LineDirection direction);

  bool vertical() const { return direction_ == LineDirection::vertical; }
  LineDirection direction() const { return direction_; }
  tagRECT oriented(const tagRECT& rect) const { return vertical() ? rect.transposed() : rect; }
  tagRECT bounds() const { return oriented(image_.bounds()); }
  int pixel(LinePoint at) const;

  int dpi_along() const { return vertical() ? image_.resolution().y : image_.resolution().x; }
  int dpi_across() const { return vertical() ? image_.resolution().x : image_.resolution().y; }
  double millimetre() const;

  const std::vector<tagRECT>& words() const { return words_; }
  // Smaller words may be specks or pieces of the line itself.
  int min_word_side() const { return min_word_side_; }

 private:
  const CImage& image_;
  LineDirection direction_;
  std::vector<tagRECT> words_;
  int min_word_side_ = 0;
};

class DirectedLine {
 public:
  DirectedLine(const RLINE& line, LineDirection direction);

  // With the present ends and width.
  RLINE page_line() const;
  LineStyle style() const { return source_.style; }
  LineKind kind() const { return source_.kind; }
  void set_kind(LineKind kind) { source_.kind = kind; }
  void set_flag(LineFlag flag) { source_.flags.set(flag); }
  int length() const { return end.along - start.along; }

  // The axis is the endless line through the ends as they were when it was last fitted.
  void fit_axis();
  double across_at(double along) const { return slope_ * along + intercept_; }
  // Where the axis meets that of a line of the other direction.
  std::optional<LinePoint> crossing_with(const DirectedLine& other) const;
  // Within a pixel of the box around the ends.
  bool holds(LinePoint point) const;

  LinePoint start;
  LinePoint end;
  int width = 0;

 private:
  RLINE source_;
  LineDirection direction_;
  double slope_ = 0;
  double intercept_ = 0;
};

inline constexpr double millimetres_per_inch = 25.4;

}  // namespace zelk
