// On graph paper all letters hang together, and the layout takes the squares for the cells of a table. So each thin
// line is wiped off between the letters that it crosses.
#include "host/page/preparation/rules/thin_lines.h"

#include <algorithm>
#include <set>
#include <span>
#include <utility>
#include <vector>

#include "host/image/image_ops.h"
#include "host/image/morphology.h"
#include "host/image/text_measures.h"
#include "host/page/preparation/rules/table_rule_moving.h"
#include "host/page/preparation/rules/thin_line_tracing.h"

namespace zelk {
namespace {

// In heights of the body text's capitals.
constexpr double max_scrap = 0.35;
constexpr double dot_reach = 0.3;

// Levels of a grey page. Lines that are printed pale have faint stretches, above all beside text.
constexpr int faintest_line = 200;

constexpr int min_lines = 4;

constexpr double min_gain = 1.2;       // in letters that stand free
constexpr double densest_print = 1.5;  // in letters for the square of their height
constexpr double min_ink = 0.15;       // of a letter, on average, in squares of its height
constexpr double min_outline = 3;      // of a letter, on average, in its heights
constexpr double max_outline = 12;     // in heights, for the square of the height; lines and letters stay below 8

// Of the letters among the lines.
constexpr int min_crossed_letters = 8;
constexpr double min_crossed_share = 0.12;
constexpr double min_share_on_paper = 0.04;  // once the lines of the other direction are known to be the paper's

// By number. A woven or hatched surface in a picture has pieces of the same size, but no words.
std::vector<bool> which_are_letters(const ThinLines& lines, const Components& shapes) {
  std::vector<tagRECT> boxes;
  for (const Component& shape : shapes) boxes.push_back(shape.box);
  std::vector<bool> are_letters = stand_in_words(boxes);
  for (std::size_t i = 0; i < boxes.size(); ++i) are_letters[i] = are_letters[i] && lines.may_be_letter(boxes[i]);
  return are_letters;
}

// The share of the letters that lie on both sides of a line. Text in a table may touch a rule, but from one side.
double crossed_share(const ThinLines& lines, const Ruling& ruling, const Components& rest,
                     const std::vector<bool>& are_letters, bool is_mirrored) {
  int letters = 0;
  for (int number = 0; number < rest.size(); ++number)
    letters += are_letters[number] && ruling.area.overlaps(rest[number].box);
  std::set<int> crossed;
  const int reach = lines.text_height / 8 + 1;
  for (const ThinLine& line : ruling.lines) {
    for (const Crossing& crossing : line.crossings()) {
      const int y = (crossing.first_row + crossing.end_row) / 2;
      const int number = is_mirrored ? rest.at(y, crossing.x) : rest.at(crossing.x, y);
      if (number < 0 || !are_letters[number]) continue;
      const tagRECT box = is_mirrored ? mirrored(rest[number].box) : rest[number].box;
      if (box.left < crossing.x - reach && box.right > crossing.x + reach) crossed.insert(number);
    }
  }
  if (std::ssize(crossed) < min_crossed_letters) return 0;
  return static_cast<double>(crossed.size()) / letters;
}

// What is left of a line between the letters would pass for points and dashes.
CImage with_scraps(const ThinLines& lines, CImage ruling, const Components& rest) {
  CImage letters(lines.page.size(), {}, 1);
  rest.paint(letters, true, [&](const Component& shape) { return lines.may_be_letter(shape.box); });
  CImage near_ruling = ruling;
  ImgDilatation8(near_ruling);
  const int largest = static_cast<int>(max_scrap * lines.text_height);
  const int reach = static_cast<int>(dot_reach * lines.text_height);
  rest.paint(ruling, true, [&](const Component& shape) {
    const tagRECT around = shape.box.grown(reach, reach);
    return std::max(shape.box.width(), shape.box.height()) <= largest &&
           ImageHistogram(near_ruling, &shape.box)[1] > 0 && ImageHistogram(letters, &around)[1] == 0;
  });
  return ruling;
}

// Empty unless the lines are those of ruled paper.
CImage lines_of_paper(const ThinLines& lines) {
  if (std::max(std::ssize(lines.upright.lines), std::ssize(lines.level.lines)) < min_lines) return {};
  CImage all = lines.upright.ink;
  OrImgs(all, lines.level.ink);
  const Components rest(without(lines.page, all));
  const std::vector<bool> are_letters = which_are_letters(lines, rest);
  const double by_upright = crossed_share(lines, lines.upright, rest, are_letters, false);
  const double by_level = crossed_share(lines, lines.level, rest, are_letters, true);
  if (std::max(by_upright, by_level) < min_crossed_share) return {};
  if (by_level < min_share_on_paper) return with_scraps(lines, lines.upright.ink, rest);
  if (by_upright < min_share_on_paper) return with_scraps(lines, lines.level.ink, rest);
  return with_scraps(lines, std::move(all), rest);
}

// The frame of a page has room for all its letters, but neither their ink nor their outlines. The outline of a bare
// line goes round its box.
double most_letters_held(const Component& shape, double text_height) {
  const tagRECT& box = shape.box;
  if (2 * std::min(box.width(), box.height()) < text_height) return 0;
  const double square = text_height * text_height;
  const double by_room = densest_print * static_cast<double>(box.area()) / square;
  const double by_ink = static_cast<double>(shape.area) / (min_ink * square);
  const double outline_of_letters = static_cast<double>(shape.perimeter) - 2.0 * (box.width() + box.height());
  return std::min({by_room, by_ink, outline_of_letters / (min_outline * text_height)});
}

// A dithered picture, whose rows of dots could be followed in any direction.
bool is_grain(const Component& shape, int text_height) {
  return std::min(shape.box.width(), shape.box.height()) >= shortest_thin_line * text_height &&
         static_cast<double>(shape.perimeter * text_height) > max_outline * static_cast<double>(shape.box.area());
}

}  // namespace

void free_letters_from_thin_lines(EditedPage page, const Components& ink, int text_height) {
  const auto may_hold_lines = [&](const Component& shape) {
    return std::max(shape.box.width(), shape.box.height()) >= shortest_thin_line * text_height &&
           shape.stroke_width() <= thickest_thin_line * text_height && !is_grain(shape, text_height);
  };
  double max_freed = 0;
  for (const Component& shape : ink) {
    if (may_hold_lines(shape)) max_freed += most_letters_held(shape, text_height);
  }
  if (max_freed < min_crossed_letters) return;
  const int free_before = letters_in_words(mark_boxes(ink));
  const double worth_freeing = min_gain * free_before + min_crossed_letters;
  if (free_before + max_freed < worth_freeing) return;

  const bool is_grey = page->bits_per_pixel() == 8;
  CImage visible = is_grey ? ImageCutThreshold(page, faintest_line) : *page;
  for (const Component& shape : ink) {
    if (is_grain(shape, text_height)) visible.FillRect(&shape.box, 0);
  }
  const ThinLines lines(visible, text_height);
  CImage wiped = lines_of_paper(lines);
  MovedRules table;
  if (wiped.empty()) {
    table = move_table_rules(lines);
    wiped = table.wiped;
  } else if (is_grey) {
    const CImage letters = without(visible, wiped);
    ImgDilatation8(wiped);
    wiped = without(std::move(wiped), letters);
  }
  if (wiped.empty()) return;
  // The faint pattern on a slide's ground crosses the letters too, but does not join them.
  if (letters_in_words(mark_boxes(Components(without(visible, wiped)))) < worth_freeing) return;
  const auto paint = [&](const CImage& mask, int value) {
    const RunTable runs(mask);
    for (int y = runs.top(); y < runs.bottom(); ++y) {
      for (const PixelRun& run : runs.row(y)) {
        const tagRECT span{run.start, y, run.end, y + 1};
        page.change().FillRect(&span, value);
      }
    }
  };
  paint(wiped, is_grey ? 255 : 0);
  if (!table.drawn.empty()) paint(table.drawn, is_grey ? 0 : 1);
}

}  // namespace zelk
