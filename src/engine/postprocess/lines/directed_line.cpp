#include "engine/postprocess/lines/directed_line.h"

#include <algorithm>

#include "host/base/arithmetic.h"
#include "host/page/page.h"

namespace zelk {
namespace {

constexpr double min_word_millimetres = 1.2;

LinePoint seen_from(LineDirection direction, LinePoint point) {
  return direction == LineDirection::vertical ? point.transposed() : point;
}

bool nearly_between(int value, int a, int b) { return std::min(a, b) - 1 <= value && value <= std::max(a, b) + 1; }

}  // namespace

DirectedPage::DirectedPage(const CPage& page, LineDirection direction)
    : image_(*page.GetImage(IMAGEINDEX::bilevel)), direction_(direction) {
  if (page.GetLetters().size() >= 2) words_ = DecompCreateWordRects(page.GetLetters());
  for (tagRECT& word : words_) word = oriented(word);
  const double mean_dpi = (dpi_along() + dpi_across()) * 0.5;
  if (!page.isTextualPdf()) min_word_side_ = static_cast<int>(mean_dpi / millimetres_per_inch * min_word_millimetres);
}

int DirectedPage::pixel(LinePoint at) const {
  const auto [x, y] = seen_from(direction_, at);
  return image_.GetPixel(x, y);
}

double DirectedPage::millimetre() const { return image_.resolution().x / millimetres_per_inch; }

DirectedLine::DirectedLine(const RLINE& line, LineDirection direction)
    : start(seen_from(direction, {line.x1, line.y1})),
      end(seen_from(direction, {line.x2, line.y2})),
      width(line.width),
      source_(line),
      direction_(direction) {
  fit_axis();
}

RLINE DirectedLine::page_line() const {
  const auto [x1, y1] = seen_from(direction_, start);
  const auto [x2, y2] = seen_from(direction_, end);
  return {x1, y1, x2, y2, width, source_.style, source_.colour, source_.kind, source_.flags};
}

void DirectedLine::fit_axis() {
  slope_ = length() == 0 ? 0 : static_cast<double>(end.across - start.across) / length();
  intercept_ = start.across - slope_ * start.along;
}

std::optional<LinePoint> DirectedLine::crossing_with(const DirectedLine& other) const {
  const double determinant = 1 - slope_ * other.slope_;
  if (determinant == 0 || length() == 0 || other.length() == 0) return std::nullopt;
  const double along = other.across_at(intercept_) / determinant;
  if (std::abs(along) > max_coordinate) return std::nullopt;
  return LinePoint{round_to_int(along), round_to_int(across_at(along))};
}

bool DirectedLine::holds(LinePoint point) const {
  return nearly_between(point.along, start.along, end.along) && nearly_between(point.across, start.across, end.across);
}

}  // namespace zelk
