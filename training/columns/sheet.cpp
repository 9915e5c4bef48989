/*
 * Collects set lines and rules at their places on a page and renders them together at the end.
 * lines_of() breaks text into lines that start at the left edge, and set() moves them to their
 * place, marks them with the current part and returns where to go on.
 */
#include "training/columns/sheet.h"

#include <cmath>
#include <iterator>
#include <ranges>
#include <utility>

namespace zelk::training {
namespace {

// The right end of the last word, so the line must hold at least one.
float length_of(const SetLine& line) { return line.words.back().left + line.words.back().width; }

}  // namespace

std::vector<SetLine> Sheet::lines_of(std::u16string_view text, float width, const TextStyle& style) const {
  PageDesign design = design_;
  if (style.bold && !bold_font_.empty()) design.font = bold_font_;
  design.points *= style.scale;
  design.width = static_cast<int>(std::ceil(width));
  design.justified = style.justified;
  // Ragged text is not hyphenated, even if the design hyphenates.
  design.hyphenated = design_.hyphenated && style.justified;
  design.margin = 0;
  return typeset(text, design).lines;
}

float Sheet::width_of(std::u16string_view text, const TextStyle& style) const {
  float width = 0;
  for (const SetLine& line : lines_of(text, 0, style)) width = std::max(width, length_of(line));
  return width;
}

float Sheet::set(std::vector<SetLine> lines, float left, float top, float width, Alignment alignment,
                 const TextStyle& style) {
  // The share of the free space that goes to the left of a line: 200 pixels centred in 300 start
  // 50 further right.
  const float share = alignment == Alignment::left ? 0 : alignment == Alignment::centre ? 0.5F : 1;
  float baseline = top + style.scale * em();
  for (SetLine& line : lines) {
    const float start = left + share * (width - length_of(line));
    for (SetWord& word : line.words) word.left += start;
    line.baseline = baseline;
    line.paragraph = part_;
    baseline += line_step(style);
  }
  // Counts whole line steps from the top, not from the last baseline. With an em of 20, a leading
  // of 1.2 and a top of 100, three lines stand at 120, 144 and 168, and the foot is 172.
  const float foot = top + std::ssize(lines) * line_step(style);
  std::ranges::move(lines, std::back_inserter(page_.lines));
  return foot;
}

void Sheet::rule(float left, float top, float right, float bottom) {
  const auto whole = [](float at) { return static_cast<int>(std::lround(at)); };
  page_.rules.push_back({whole(left), whole(top), whole(right), whole(bottom)});
}

RenderedPage Sheet::print(float width, float height) && {
  page_.width = static_cast<int>(width);
  page_.height = static_cast<int>(height);
  return render_page(page_, design_);
}

}  // namespace zelk::training
