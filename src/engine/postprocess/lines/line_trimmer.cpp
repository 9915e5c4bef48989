#include "engine/postprocess/lines/line_trimmer.h"

#include <algorithm>
#include <ranges>

#include "engine/postprocess/lines/end_profile.h"
#include "host/base/band_index.h"
#include "host/base/threshold.h"
#include "host/page/page.h"

namespace zelk {
namespace {

// Looks at the picture before it shortens a rule.
INT_THRESHOLD postprocess_Lines_UseBWtoChop{"postprocess_Lines_UseBWtoChop", 0};

// A piece this many times as long as a word is a line, even if it meets the word.
constexpr double line_to_word_ratio = 2.5;

bool boxes_meet(const DirectedLine& horizontal, const DirectedLine& vertical) {
  const auto [top, bottom] = std::minmax(horizontal.start.across, horizontal.end.across);
  const auto [left, right] = std::minmax(horizontal.start.along, horizontal.end.along);
  const auto [min_x, max_x] = std::minmax(vertical.start.across, vertical.end.across);
  return vertical.start.along <= bottom && vertical.end.along >= top && min_x <= right && max_x >= left;
}

bool passes_clear(const DirectedLine& line, const tagRECT& word) {
  const int half = line.width / 2;
  const auto [least, greatest] = std::minmax({line.across_at(word.left), line.across_at(word.right)});
  return word.top + 1 >= greatest + half || least - half >= word.bottom - 1;
}

bool EndPieceInText(const DirectedPage& page, const DirectedLine& line, int from, int to) {
  return std::ranges::any_of(page.words(), [&](const tagRECT& word) {
    return std::min(word.width(), word.height()) >= page.min_word_side() && from <= word.right && to >= word.left &&
           !passes_clear(line, word) && to - from < line_to_word_ratio * word.width();
  });
}

LinePoint& tip(DirectedLine& line, LineEnd which) { return which == LineEnd::start ? line.start : line.end; }

bool ends_at_crossing(CrossedLine& line, int crossing, LineEnd which) {
  const LineCrossing& at = line.crossings[crossing];
  return std::abs(tip(line, which).along - at.at.along) < at.width / 2 + 4;
}

// Answers whether the line was cut; the crossings on the lost piece go with it.
bool trim_end(const DirectedPage& page, CrossedLine& line, int crossing, LineEnd which) {
  const LinePoint at = line.crossings[crossing].at;
  const bool in_text = which == LineEnd::start ? EndPieceInText(page, line, line.start.along, at.along)
                                               : EndPieceInText(page, line, at.along, line.end.along);
  if (!in_text && !(postprocess_Lines_UseBWtoChop && end_piece_looks_different(page, line, crossing, which))) {
    return false;
  }
  tip(line, which) = at;
  if (which == LineEnd::start) {
    line.crossings.erase(line.crossings.begin(), line.crossings.begin() + crossing);
  } else {
    line.crossings.resize(crossing + 1);
  }
  return true;
}

// Answers the first crossing that is left for the other end to look at.
int trim_start(const DirectedPage& page, CrossedLine& line) {
  int crossing = 0;
  for (; crossing < std::ssize(line.crossings); ++crossing) {
    const int position = line.crossings[crossing].at.along;
    if (line.end.along - position < position - line.start.along) break;
    if (ends_at_crossing(line, crossing, LineEnd::start)) continue;
    if (!trim_end(page, line, crossing, LineEnd::start)) break;
    crossing = 0;
  }
  return crossing;
}

void trim_far_end(const DirectedPage& page, CrossedLine& line, int first_crossing) {
  for (int crossing = static_cast<int>(line.crossings.size()) - 1; crossing >= first_crossing; --crossing) {
    if (!ends_at_crossing(line, crossing, LineEnd::end) && !trim_end(page, line, crossing, LineEnd::end)) return;
  }
}

}  // namespace

LinePostProcessor::Lines::Lines(const CPage& host_page, LineDirection direction) : page(host_page, direction) {
  for (const RLINE& line : host_page.lines()) {
    if (page.vertical() ? line.vertical() : line.horizontal()) lines.emplace_back(line, direction);
  }
  std::ranges::stable_sort(lines, {}, [](const CrossedLine& line) { return line.start.across; });
}

void LinePostProcessor::Lines::FindCrossings(const Lines& others) {
  BandIndex index;
  for (const CrossedLine& other : others.lines) index.add(other.start.along, other.end.along);
  for (CrossedLine& line : lines) {
    for (const int place : index.near(line.start.across, line.end.across)) {
      const CrossedLine& other = others.lines[place];
      if (!(page.vertical() ? boxes_meet(other, line) : boxes_meet(line, other))) continue;
      const std::optional<LinePoint> point = line.crossing_with(other);
      if (point && line.holds(*point)) line.crossings.push_back({*point, other.width});
    }
  }
}

void LinePostProcessor::Lines::TrimLineEnds() {
  for (CrossedLine& line : lines) trim_far_end(page, line, trim_start(page, line));
}

LinePostProcessor::LinePostProcessor(const CPage& page)
    : horizontal_(page, LineDirection::horizontal), vertical_(page, LineDirection::vertical) {}

void LinePostProcessor::Run() {
  vertical_.FindCrossings(horizontal_);
  horizontal_.FindCrossings(vertical_);
  vertical_.TrimLineEnds();
  horizontal_.TrimLineEnds();
}

std::vector<RLINE> LinePostProcessor::result() const {
  std::vector<RLINE> kept;
  for (const Lines* direction : {&vertical_, &horizontal_}) {
    for (const CrossedLine& line : std::views::reverse(direction->lines)) {
      if (line.start != line.end) kept.push_back(line.page_line());
    }
  }
  return kept;
}

}  // namespace zelk
