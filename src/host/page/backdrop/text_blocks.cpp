// An area is cut down its gutter if it has one. Otherwise it is cut into rows; rows that share a gutter are kept
// together and cut again, and the others are gathered into paragraphs. So two columns under a title are read one after
// the other even where their paragraphs end side by side. What stands in a frame is cut by itself, and to the text
// round it the frame is an obstacle.
#include "host/page/backdrop/text_blocks.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <optional>
#include <utility>

namespace zelk {
namespace {

// In heights of the text.
constexpr double narrowest_gutter = 0.8;
constexpr double narrowest_column = 7;  // less is a row of bullets, item numbers or page numbers
constexpr double paragraph_gap = 1.5;
constexpr double measured_width = 14;  // of the text on either side of a gap
constexpr double narrowest_space = 0.35;
constexpr double widest_space = 2;
constexpr double min_frame = 3;  // less is a highlight or a key cap within a line
constexpr double corner_tolerance = 0.25;

// In typewritten text the spaces are wide and line up exactly, so a gutter is measured against them instead.
constexpr double typewriter_height_per_space = 1.5;

// Word spaces can lie one under the other for a few rows, so the fewer rows a gutter has, the wider it must be.
double min_gutter_for(int rows) { return rows >= 8 ? narrowest_gutter : rows >= 4 ? 1.5 : rows >= 2 ? 3 : 5; }

using Marks = std::span<PageMark>;

bool is_solid(const PageMark& mark) { return mark.kind != PageMark::Kind::small_mark; }
bool is_letter(const PageMark& mark) { return mark.kind == PageMark::Kind::letter; }

// Marks whose shadows on one axis run together.
struct Stretch {
  tagRECT box;
  int text_height = 0;  // of its tallest letter
};

// From the top down, or with `upright` from left to right and transposed.
std::vector<Stretch> stretches_of(std::vector<Stretch> parts, bool upright) {
  for (Stretch& part : parts) part.box = upright ? part.box.transposed() : part.box;
  std::ranges::sort(parts, {}, [](const Stretch& part) { return part.box.top; });
  std::vector<Stretch> stretches;
  for (const Stretch& part : parts) {
    if (stretches.empty() || part.box.top >= stretches.back().box.bottom) stretches.emplace_back();
    stretches.back() = {stretches.back().box | part.box, std::max(stretches.back().text_height, part.text_height)};
  }
  return stretches;
}

std::vector<Stretch> solid_parts(Marks marks) {
  std::vector<Stretch> parts;
  for (const PageMark& mark : marks) {
    if (is_solid(mark)) parts.push_back({mark.box, is_letter(mark) ? mark.box.height() : 0});
  }
  return parts;
}

std::vector<Stretch> rows_of(Marks marks) { return stretches_of(solid_parts(marks), false); }

// Takes those off the front that lie above the level. The marks must be sorted by their centres.
Marks take_above(Marks& marks, int y) {
  const auto end = std::ranges::partition_point(marks, [&](const PageMark& mark) { return mark.box.centre_y() < y; });
  const Marks above(marks.begin(), end);
  marks = {end, marks.end()};
  return above;
}

struct Row {
  Stretch ink;
  tagRECT area;  // up to the middle of the white above and below
  Marks marks;
};

Marks marks_of(std::span<const Row> rows) { return {rows.front().marks.begin(), rows.back().marks.end()}; }
tagRECT area_of(std::span<const Row> rows) { return rows.front().area | rows.back().area; }

std::vector<Row> split_into_rows(Marks marks, const tagRECT& area) {
  const std::vector<Stretch> inks = rows_of(marks);
  std::ranges::stable_sort(marks, {}, [](const PageMark& mark) { return mark.box.centre_y(); });
  std::vector<Row> rows;
  int top = area.top;
  for (std::size_t index = 0; index < inks.size(); ++index) {
    const bool is_last = index + 1 == inks.size();
    const int bottom = is_last ? area.bottom : (inks[index].box.bottom + inks[index + 1].box.top + 1) / 2;
    rows.push_back({inks[index], {area.left, top, area.right, bottom}, is_last ? marks : take_above(marks, bottom)});
    top = bottom;
  }
  return rows;
}

// What stands on one side of an upright gap. All but the box is measured near the gap, and is 0 without letters there.
struct Side {
  tagRECT box;
  int rows = 0;
  int text_height = 0;
  int word_space = 0;
};

int fractile_of(std::vector<int> values, double fraction) {
  if (values.empty()) return 0;
  const auto place = values.begin() + static_cast<int>(fraction * static_cast<double>(values.size()));
  std::ranges::nth_element(values, place);
  return *place;
}

void measure_text(Marks letters, Side& side) {
  std::vector<int> heights, spaces;
  for (const PageMark& letter : letters) heights.push_back(letter.box.height());
  side.text_height = fractile_of(std::move(heights), 0.75);
  for (const Row& row : split_into_rows(letters, side.box)) {
    ++side.rows;
    const std::vector<Stretch> parts = stretches_of(solid_parts(row.marks), true);
    for (std::size_t index = 1; index < parts.size(); ++index) {
      const int gap = parts[index].box.top - parts[index - 1].box.bottom;
      if (gap >= narrowest_space * side.text_height && gap <= widest_space * side.text_height) spaces.push_back(gap);
    }
  }
  side.word_space = fractile_of(std::move(spaces), 0.75);
}

// The rectangles that four of the lines make, the largest first.
std::vector<tagRECT> find_frames(const BlockSearch& search) {
  const double tolerance = corner_tolerance * search.text_height;
  const auto has_line = [&](const tagRECT& side) {
    return std::ranges::any_of(search.lines, [&](const RLINE& line) {
      return std::max({std::abs(line.x1 - side.left), std::abs(line.y1 - side.top), std::abs(line.x2 - side.right),
                       std::abs(line.y2 - side.bottom)}) <= tolerance;
    });
  };
  std::vector<tagRECT> frames;
  for (const RLINE& top : search.lines) {
    for (const RLINE& left : search.lines) {
      const tagRECT frame{top.x1, top.y1, top.x2, left.y2};
      if (top.horizontal() && left.vertical() && std::abs(left.x1 - frame.left) <= tolerance &&
          std::abs(left.y1 - frame.top) <= tolerance &&
          std::min(frame.width(), frame.height()) >= min_frame * search.text_height &&
          has_line({frame.right, frame.top, frame.right, frame.bottom}) &&
          has_line({frame.left, frame.bottom, frame.right, frame.bottom})) {
        frames.push_back(frame);
      }
    }
  }
  std::ranges::stable_sort(frames, std::greater(), &tagRECT::area);
  return frames;
}

class BlockCutter {
 public:
  explicit BlockCutter(const BlockSearch& search) : search_(search) {}

  std::vector<TextBlock> run(std::vector<PageMark> marks, const tagRECT& area, std::span<const tagRECT> frames) && {
    for (; !frames.empty(); frames = frames.subspan(1)) set_aside(marks, frames.front() & area, frames.subspan(1));
    cut(marks, area);
    return std::move(blocks_);
  }

 private:
  struct FramedText {
    tagRECT frame;
    std::vector<TextBlock> blocks;
  };

  // The lines of a sidebar would otherwise go on from those of a paragraph that runs closely round it.
  void set_aside(std::vector<PageMark>& marks, const tagRECT& frame, std::span<const tagRECT> smaller_frames) {
    const auto inside = std::ranges::partition(
        marks, [&](const PageMark& mark) { return !frame.contains_pixel(mark.box.centre_x(), mark.box.centre_y()); });
    const auto is_framed_text = [&](const PageMark& mark) { return find_framed(mark) != framed_.end(); };
    if (std::ranges::none_of(inside, is_letter) || std::ranges::any_of(inside, is_framed_text)) return;
    std::vector<tagRECT> inner_frames;
    std::ranges::copy_if(smaller_frames, std::back_inserter(inner_frames),
                         [&](const tagRECT& inner) { return frame.contains(inner); });
    framed_.push_back({frame, BlockCutter(search_).run({inside.begin(), inside.end()}, frame, inner_frames)});
    marks.erase(inside.begin(), inside.end());
    marks.push_back({frame, PageMark::Kind::obstacle});
  }

  std::vector<FramedText>::iterator find_framed(const PageMark& mark) {
    return mark.kind == PageMark::Kind::obstacle ? std::ranges::find(framed_, mark.box, &FramedText::frame)
                                                 : framed_.end();
  }

  void add_framed_text(Marks marks) {
    for (const PageMark& mark : marks) {
      if (const auto text = find_framed(mark); text != framed_.end()) {
        std::ranges::copy(std::exchange(text->blocks, {}), std::back_inserter(blocks_));
      }
    }
  }

  void cut(Marks marks, const tagRECT& area) {
    const auto holds_text = [&](const PageMark& mark) { return is_letter(mark) || find_framed(mark) != framed_.end(); };
    if (std::ranges::none_of(marks, holds_text)) return;
    const std::optional<int> x = find_gutter(marks);
    if (!x) return cut_rows(split_into_rows(marks, area));
    const Marks right = std::ranges::partition(marks, [&](const PageMark& mark) { return mark.box.centre_x() < *x; });
    cut(marks.first(marks.size() - right.size()), {area.left, area.top, *x, area.bottom});
    cut(right, {*x, area.top, area.right, area.bottom});
  }

  // A line that lies in the white, along most of it. `white` is transposed for upright lines.
  bool is_ruled(const tagRECT& white, bool upright) const {
    return std::ranges::any_of(search_.lines, [&](const RLINE& line) {
      const tagRECT span =
          upright ? tagRECT{line.y1, line.x1, line.y2, line.x1} : tagRECT{line.x1, line.y1, line.x2, line.y1};
      return line.vertical() == upright && span.top >= white.top && span.top <= white.bottom &&
             4 * span.h_overlap(white) >= 3 * white.width();
    });
  }

  // The middle of the widest upright gap that parts two columns.
  std::optional<int> find_gutter(Marks marks) const {
    if (!search_.columns) return std::nullopt;
    const std::vector<Stretch> columns = stretches_of(solid_parts(marks), true);
    std::optional<int> best;
    int widest = 0;
    for (std::size_t index = 1; index < columns.size(); ++index) {
      const int from = columns[index - 1].box.bottom;
      const int to = columns[index].box.top;
      if (to - from <= widest || to - from < narrowest_gutter * search_.text_height) continue;
      if (!parts_columns(marks, from, to)) continue;
      widest = to - from;
      best = (from + to) / 2;
    }
    return best;
  }

  // `edge` is the left or the right edge of a gap.
  Side side_of(Marks marks, int edge, bool left) const {
    Side side;
    std::vector<PageMark> beside;
    for (const PageMark& mark : marks) {
      if (!is_solid(mark) || (mark.box.left < edge) != left) continue;
      side.box |= mark.box;
      const int distance = left ? edge - mark.box.right : mark.box.left - edge;
      if (is_letter(mark) && distance < measured_width * search_.text_height) beside.push_back(mark);
    }
    if (!beside.empty()) measure_text(beside, side);
    return side;
  }

  bool parts_columns(Marks marks, int from, int to) const {
    const Side left = side_of(marks, from, true);
    const Side right = side_of(marks, to, false);
    // A heading on the left and a signature on the right, far apart, are not side by side.
    if (left.box.v_overlap(right.box) <= 0) return false;
    const int height = std::min(left.text_height, right.text_height);
    if (height == 0) return true;
    if (std::min(left.box.width(), right.box.width()) < narrowest_column * height) return false;

    const int rows = std::min(left.rows, right.rows);
    const tagRECT gap{std::max(left.box.top, right.box.top), from, std::min(left.box.bottom, right.box.bottom), to};
    if (rows > 1 && is_ruled(gap, true)) return true;
    const double unit =
        std::max<double>(height, typewriter_height_per_space * std::max(left.word_space, right.word_space));
    return to - from >= min_gutter_for(rows) * unit;
  }

  // How many rows from the first on have an upright gap in common that may be a gutter. The first may be narrower than
  // any column, as "From" and "To" over two addresses are.
  std::size_t rows_sharing_a_gap(std::span<const Row> rows) const {
    std::vector<Stretch> columns;
    std::size_t sharing = 0;
    for (std::size_t count = 1; count <= rows.size(); ++count) {
      std::vector<Stretch> parts = solid_parts(rows[count - 1].marks);
      for (const Stretch& column : columns) parts.push_back({column.box.transposed()});
      columns = stretches_of(std::move(parts), true);
      const auto is_gap = [&](const Stretch& left, const Stretch& right) {
        return right.box.top - left.box.bottom >= narrowest_gutter * search_.text_height;
      };
      const double margin = narrowest_column * search_.text_height / 2;
      const auto is_gutter = [&](const Stretch& left, const Stretch& right) {
        return is_gap(left, right) && left.box.bottom - columns.front().box.top >= margin &&
               columns.back().box.bottom - right.box.top >= margin;
      };
      if (std::ranges::adjacent_find(columns, is_gap) == columns.end()) break;
      if (std::ranges::adjacent_find(columns, is_gutter) != columns.end()) sharing = count;
    }
    return sharing;
  }

  static int white_above(std::span<const Row> rows, std::size_t index) {
    return rows[index].ink.box.top - rows[index - 1].ink.box.bottom;
  }

  // The rows from the first on that are set in columns; none when it is not.
  std::span<const Row> rows_in_columns(std::span<const Row> rows) const {
    std::size_t count = search_.columns ? rows_sharing_a_gap(rows) : 0;
    // A short heading that follows the columns does not reach their gutter either.
    if (count > 1 && count < rows.size() && white_above(rows, count - 1) > white_above(rows, count) &&
        white_above(rows, count - 1) > paragraph_gap * search_.text_height) {
      --count;
    }
    // The white between two addresses may run on through the table below them, whose own gaps are no gutters.
    constexpr int max_trials = 12;
    for (int trial = 0; count > 0 && trial < max_trials; ++trial) {
      if (find_gutter(marks_of(rows.first(count)))) return rows.first(count);
      do --count;
      while (count > 0 && white_above(rows, count) <= paragraph_gap * search_.text_height);
    }
    return {};
  }

  bool continues_paragraph(const Row& above, const Row& below) const {
    const tagRECT both = above.ink.box | below.ink.box;
    const tagRECT white{both.left, above.ink.box.bottom, both.right, below.ink.box.top};
    const int height = std::min(above.ink.text_height, below.ink.text_height);
    return white.height() < paragraph_gap * height && above.ink.box.h_overlap(below.ink.box) > 0 &&
           !is_ruled(white, false);
  }

  // Taken for a second column, a sidebar would be read in the middle of the sentence that passes it.
  bool runs_round_obstacle(Marks marks) const {
    std::vector<PageMark> letters;
    std::ranges::copy_if(marks, std::back_inserter(letters), is_letter);
    return !letters.empty() && !find_gutter(letters);
  }

  void cut_rows(std::span<const Row> rows) {
    std::size_t first = 0;  // of the paragraph in hand
    for (std::size_t index = 0; index < rows.size();) {
      const bool continues = index > first && continues_paragraph(rows[index - 1], rows[index]);
      std::span<const Row> columns = rows_in_columns(rows.subspan(index));
      if (continues && !columns.empty() && runs_round_obstacle(marks_of(columns))) columns = {};
      if (index > first && (!columns.empty() || !continues)) {
        add_paragraph(rows.subspan(first, index - first));
        first = index;
      }
      if (columns.empty()) {
        ++index;
      } else {
        cut(marks_of(columns), area_of(columns));
        first = index += columns.size();
      }
    }
    if (first < rows.size()) add_paragraph(rows.subspan(first));
  }

  // One rectangle, except beside a picture, where it narrows to the lines.
  void add_paragraph(std::span<const Row> rows) {
    std::vector<Stretch> text;
    std::vector<tagRECT> obstacles;
    for (const PageMark& mark : marks_of(rows)) {
      if (mark.kind == PageMark::Kind::obstacle) {
        obstacles.push_back(mark.box);
      } else if (const tagRECT box = mark.box & area_of(rows); !box.is_empty()) {
        text.push_back({box});
      }
    }
    if (std::ranges::none_of(marks_of(rows), is_letter)) return add_framed_text(marks_of(rows));
    const std::vector<Stretch> lines = stretches_of(std::move(text), false);
    tagRECT bounds;
    for (const Stretch& line : lines) bounds |= line.box;

    const auto is_blocked = [&](const tagRECT& band) {
      return std::ranges::any_of(obstacles, [&](const tagRECT& box) { return box.overlaps(band); });
    };
    TextBlock block;
    for (const Stretch& line : lines) {
      tagRECT band{bounds.left, block.empty() ? line.box.top : block.back().bottom, bounds.right, line.box.bottom};
      if (is_blocked(band)) band = {line.box.left, band.top, line.box.right, band.bottom};
      // The white over the first long line below a picture stays as narrow as the line above it.
      if (is_blocked(band) && !block.empty()) block.back().bottom = band.top = line.box.top;
      add_band(block, band);
    }
    if (!block.empty()) blocks_.push_back(std::move(block));
    add_framed_text(marks_of(rows));
  }

  void add_band(TextBlock& block, const tagRECT& band) {
    if (!block.empty() && block.back().h_overlap(band) <= 0) blocks_.push_back(std::exchange(block, {}));
    if (!block.empty() && block.back().left == band.left && block.back().right == band.right) {
      block.back().bottom = band.bottom;
    } else {
      block.push_back(band);
    }
  }

  const BlockSearch& search_;
  std::vector<FramedText> framed_;
  std::vector<TextBlock> blocks_;
};

}  // namespace

std::vector<TextBlock> find_text_blocks(std::vector<PageMark> marks, const BlockSearch& search) {
  return BlockCutter(search).run(std::move(marks), search.area, find_frames(search));
}

}  // namespace zelk
