#include "engine/layout/records/region_lines.h"

#include <algorithm>
#include <vector>

#include "engine/geometry/region/justification.h"
#include "engine/model/clump/candidate.h"
#include "host/base/arithmetic.h"
#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"

namespace zelk {
namespace {

// Of a line's rows that a clump must cover to be in it.
DOUBLE_THRESHOLD regntidy_clump_band_share{"regntidy_clump_band_share", 0.4};
// Of shared rows that makes two lines neighbours.
DOUBLE_THRESHOLD regntidy_beside_share{"regntidy_beside_share", 0.25};

constexpr double speck_share = 0.2;  // Of the height of the line.

bool lies_wholly_below(const TEXT_LINE& upper, const TEXT_LINE& lower, const BaselinePair& baselines) {
  const BK_WORD& heights = main_heights(lower);
  return baselines.second - heights.xheight > baselines.first + main_heights(upper).descender &&
         baselines.second - heights.capheight > baselines.first;
}

// Negative for an overlap.
int distance_sideways(const BK_LINE& a, const BK_LINE& b) {
  return b.right > a.right ? b.left - a.right : a.left - b.right;
}

// The lines that stand beside the first one found below a line. A region can have several in one row: columns that have
// not been parted yet, or a line that is broken at a wide gap.
class NextRow {
 public:
  explicit NextRow(double skew) : skew_(skew) {}

  // False once a line lies below the whole row.
  bool takes(const TEXT_LINE& line) {
    if (!first_) first_ = &line;
    return first_ == &line || !lies_wholly_below(*first_, line, line_pair_baselines(*first_, line, skew_));
  }

 private:
  double skew_;
  const TEXT_LINE* first_ = nullptr;
};

bool covers_band(const I2BOX& box, const BK_LINE& line) {
  const double overlap = std::min<double>(box.bottom, line.band_bottom) - std::max<double>(box.top, line.band_top);
  return overlap >= regntidy_clump_band_share * (line.band_bottom - line.band_top);
}

bool any_neighbours_share_rows(const TEXT_LINE_LIST& lines) {
  const auto share_rows = [](const TEXT_LINE& a, const TEXT_LINE& b) { return b.box.top < a.box.bottom; };
  return std::ranges::adjacent_find(lines, share_rows) != lines.end();
}

std::unique_ptr<TEXT_LINE> make_slab(POLY_REGN& region, const std::vector<const TEXT_LINE*>& lines, int top,
                                     int bottom) {
  const TEXT_LINE& leftmost = *std::ranges::min(lines, {}, [](const TEXT_LINE* line) { return line->box.left; });
  const TEXT_LINE& rightmost = *std::ranges::max(lines, {}, [](const TEXT_LINE* line) { return line->box.right; });
  std::unique_ptr<TEXT_LINE> slab = make_text_line(&region);
  slab->box = {leftmost.box.left, top, rightmost.box.right, bottom};
  slab->left_limit = leftmost.left_limit;
  slab->left_edge = leftmost.left_edge;
  slab->right_limit = rightmost.right_limit;
  slab->right_edge = rightmost.right_edge;
  bk_line(*slab)->left = slab->box.left;
  bk_line(*slab)->right = slab->box.right;
  return slab;
}

bool reads_as_character(const CLUMP& clump) {
  const CLASS_CH* choice = clump.first_choice();
  return choice && ChrUIsAlNum(clump.first_char()) &&
         !choice->check_sublines(*clump.groups.front(), true, clump.sublines);
}

}  // namespace

const BK_WORD& main_heights(const BK_WORD_LIST& height_words) {
  static const BK_WORD unmeasured;
  return height_words.empty() ? unmeasured : *height_words.front();
}

BaselinePair line_pair_baselines(const TEXT_LINE& first, const TEXT_LINE& second, double skew) {
  const BK_LINE& first_line = *bk_line(first);
  const BK_LINE& second_line = *bk_line(second);
  const auto at = [&](int first_x, int second_x) {
    return BaselinePair{first.baseline.evaluate(first_x) + (second_x - first_x) * skew,
                        second.baseline.evaluate(second_x)};
  };
  if (first_line.left > second_line.right) return at(first_line.left, second_line.right);
  if (second_line.left > first_line.right) return at(first_line.right, second_line.left);
  const int middle = (std::max(first_line.left, second_line.left) + std::min(first_line.right, second_line.right)) / 2;
  return at(middle, middle);
}

// The next row shows the line spacing, and a region is split where that jumps. So nothing may be measured past a row,
// nor to a text that merely stands below.
//
// A longer line that runs into the rows of this one, or that follows in larger print, belongs to another text. A line
// in smaller print is taken only when the row has nothing better. It must be found all the same, since the region is
// split there: on a faxed page, scraps below a line of text would else lower its heights, and "GNU-Pascal-Compiler"
// would be read as "GNu-pascabcompaer".
LineBelow find_line_below(LineSearch search, TEXT_LINE& line, double skew) {
  const BK_LINE& record = *bk_line(line);
  const double xheight = main_heights(line).xheight;
  NextRow row(skew);
  LineBelow best;
  LineBelow smaller;
  for (TEXT_LINE* other = next_in_list(&line); other; other = next_in_list(other)) {
    const BK_LINE& other_record = *bk_line(*other);
    const bool overlaps = record.h_overlap(other_record) >= 0;
    if (search == LineSearch::overlapping && !overlaps) continue;
    const bool is_longer = other_record.clump_count > record.clump_count;
    const BaselinePair baselines = line_pair_baselines(line, *other, skew);
    if (!lies_wholly_below(line, *other, baselines)) {
      if (overlaps && is_longer) return {};
      continue;
    }
    if (!row.takes(*other)) break;

    const LineBelow found{other, baselines.distance()};
    const double other_xheight = main_heights(*other).xheight;
    if (!approximately_equal(xheight, other_xheight, spacing_height_ratio)) {
      if (other_xheight < xheight) {
        if (!best && smaller) break;
        if (!best) smaller = found;
        continue;
      }
      if (is_longer) return {};
    }
    if (search == LineSearch::overlapping) return found;
    if (!best || distance_sideways(record, other_record) < distance_sideways(record, *bk_line(*best.line))) {
      best = found;
    }
  }
  return best ? best : smaller;
}

LineBelow find_best_line_below(TEXT_LINE& line, double skew) {
  const LineBelow nearest = find_line_below(LineSearch::nearest, line, skew);
  if (!nearest || bk_line(line)->h_overlap(*bk_line(*nearest.line)) >= 0) return nearest;
  const LineBelow overlapping = find_line_below(LineSearch::overlapping, line, skew);
  const double two_rows = 2 * nearest.gap;
  const bool is_near = overlapping && overlapping.gap <= two_rows &&
                       !approximately_equal(overlapping.gap, two_rows, regntidy_spacing_ratio);
  return is_near ? overlapping : nearest;
}

TEXT_LINE* find_textline_for_clump(const CLUMP& clump, TEXT_LINE_LIST& lines) {
  const I2BOX& box = clump.box;
  TEXT_LINE_IT it = std::ranges::find_if(lines, [&](const TEXT_LINE& line) {
    return bk_line(line)->band_bottom > box.top && covers_band(box, *bk_line(line));
  });
  TEXT_LINE* highest = nullptr;
  for (; it && box.bottom > bk_line(*it)->band_top; ++it) {
    const BK_LINE& line = *bk_line(*it);
    if (covers_band(box, line) && line.right <= box.left) return nullptr;
    if (!highest || line.band_top < bk_line(*highest)->band_top) highest = it.get();
  }
  return highest;
}

bool line_overlaps_none(const BK_LINE& line, const TEXT_LINE_LIST& lines) {
  return std::ranges::none_of(bk_lines(lines), [&](const BK_LINE& other) {
    const double overlap =
        std::min(line.bottom_offset, other.bottom_offset) - std::max(line.top_offset, other.top_offset);
    return &other != &line && overlap > 0 && line.h_overlap(other) > 0 &&
           overlap > regntidy_beside_share * std::min(line.fitted_height(), other.fitted_height());
  });
}

std::vector<I2BOX> line_boxes(const POLY_REGN& region) {
  std::vector<I2BOX> boxes;
  for (const TEXT_LINE& line : region.textlines) boxes.push_back(line.box);
  return boxes;
}

void sort_region_lines(TEXT_LINE_LIST& lines) {
  lines.sort([](const TEXT_LINE& a, const TEXT_LINE& b) {
    if (a.box.top != b.box.top) return a.box.top < b.box.top;
    if (a.box.left != b.box.left) return a.box.left < b.box.left;
    return bk_line(a) && bk_line(b) && bk_line(a)->left < bk_line(b)->left;
  });
}

void slice_overlapping_lines(POLY_REGN& region) {
  sort_region_lines(region.textlines);
  if (!any_neighbours_share_rows(region.textlines)) return;

  struct Event {
    int y;
    const TEXT_LINE* line;
  };
  std::vector<Event> events;
  for (const TEXT_LINE& line : region.textlines) {
    if (line.box.height() > 0) events.insert(events.end(), {{line.box.top, &line}, {line.box.bottom, &line}});
  }
  std::ranges::stable_sort(events, {}, &Event::y);

  TEXT_LINE_LIST slabs;
  std::vector<const TEXT_LINE*> active;
  int previous_y = 0;
  for (const auto& [y, line] : events) {
    if (y != previous_y && !active.empty()) slabs.push_back(make_slab(region, active, previous_y, y));
    previous_y = y;
    if (y == line->box.top) {
      active.push_back(line);
    } else {
      std::erase(active, line);
    }
  }
  region.textlines = std::move(slabs);
  forget_end_lines(region);
}

bool reads_as_label(const POLY_REGN& region) {
  constexpr int sure_distance = 2;
  // The holes of a plate and the signs on a map are read as letters, too, but always as the same.
  char16_t first_letter = null_char;
  bool letters_differ = false;
  int letters = 0;
  int others = 0;
  const auto count = [&](const CLUMP_LIST& clumps) {
    for (const CLUMP& clump : clumps) {
      const CLASS_CH* choice = clump.first_choice();
      if (!choice || choice->distance > sure_distance || !clump.believable_alnum()) {
        ++others;
        continue;
      }
      const char16_t letter = is_one_of(clump.first_char(), u"oO0") ? u'O' : clump.first_char();
      if (letters++ == 0) first_letter = letter;
      letters_differ |= letter != first_letter;
    }
  };
  count(region.clumps);
  for (const BK_LINE& line : bk_lines(region.textlines)) count(line.clumps);
  // Of clear print in a face that it knows less well, the classifier may be sure of no more than a third.
  return letters_differ && 2 * letters >= others;
}

bool is_text_like_region(const POLY_REGN& region, int min_count, bool by_perimeter) {
  int characters = 0;
  int others = 0;
  for (const BK_LINE& line : bk_lines(region.textlines)) {
    for (const CLUMP& clump : line.clumps) {
      const bool is_character = by_perimeter ? !is_blob(clump) : reads_as_character(clump);
      ++(is_character ? characters : others);
    }
  }
  return characters >= min_count && characters >= others;
}

bool reads_as_numbers(const POLY_REGN& region) {
  int digits = 0;
  int ones = 0;
  int punctuation = 0;
  int others = 0;
  for (const BK_LINE& line : bk_lines(region.textlines)) {
    for (const CLUMP& clump : line.clumps) {
      if (!clump.first_choice()) continue;
      const char16_t character = clump.first_char();
      const bool is_digit = character == null_char || is_one_of(character, u"0123456789lio");
      ++(is_digit ? digits : is_one_of(character, u"%,-./") ? punctuation : others);
      ones += is_one_of(character, u"l1");
    }
  }
  // Nothing but ones may be a broken vertical rule.
  return ones < digits && 2 * others <= punctuation + 2 * digits;
}

std::vector<I2BOX> clump_runs(const BK_LINE& line) {
  const double height = line.band_bottom - line.band_top;
  std::vector<I2BOX> runs;
  for (const CLUMP& clump : line.clumps) {
    if (std::max(clump.box.width(), clump.box.height()) < speck_share * height) continue;
    if (!runs.empty() && clump.box.left - runs.back().right < static_cast<int>(height) / 5) {
      runs.back() |= clump.box;
    } else {
      runs.push_back(clump.box);
    }
  }
  return runs;
}

}  // namespace zelk
