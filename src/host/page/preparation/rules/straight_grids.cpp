// A grid stays whole or goes whole. Its pieces would be read as "-", "i" and "T", and the columns of the table would be
// lost with its rules. These are found by all their pieces at once, which stand in line from one end of the table to
// the other.
#include "host/page/preparation/rules/straight_grids.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "host/image/image_ops.h"
#include "host/image/text_measures.h"
#include "host/page/preparation/rules/thin_line_tracing.h"

namespace zelk {
namespace {

// In heights of the body text's capitals.
constexpr double thickest_rule = 0.2;
constexpr double thickest_splinter = 0.1;  // thinner than a full stop
constexpr double thickest_wiped = 0.3;     // where another rule's ragged edge adds to it
constexpr double shortest_rule = 6;
constexpr double shortest_cross = 1.5;  // of pieces of two rules
constexpr double widest_lost_part = 4;
constexpr double reach_of_crossing = 1.5;  // the ends of a broken rule are lost
constexpr double min_part_of_grid = 8;     // that hangs together
constexpr double window = 0.5;             // a rule has pieces in many of these along its course
constexpr double rule_surroundings = 0.4;
constexpr double shortest_stem = 0.3;
constexpr double tallest_row = 6;
constexpr double speck_side = 0.11;  // a little less than a full stop
constexpr double lowest_mark = 0.5;
constexpr double highest_mark = 2;
constexpr double longest_word = 20;
constexpr double highest_dot = 0.35;  // above a letter; as far below it reaches a comma
constexpr double widest_point = 1.4;  // with the gaps on both its sides, as in a typewriter's "1.5" or in "2–3"

// In lengths of a rule.
constexpr double min_occupied = 0.2;
constexpr double max_stems = 0.07;
constexpr double mostly_whole = 0.8;  // the heads and feet of a line of letters cover 0.75 at most, torn rules 0.85
constexpr double min_drawn = 0.25;    // of each rule; where less is left, others may have gone altogether
constexpr double min_side = 0.5;      // of the side of a cell: torn ones have 0.7 and more, missing ones 0.3 at most
constexpr double max_strays = 0.1;
// Rules that are only torn have up to 0.2. Where each cell has a box of its own, the next box makes 2.
constexpr double max_strays_of_single_rules = 0.4;
constexpr double max_wiped = 0.95;  // of all rules
constexpr double unbroken = 0.9999;

constexpr double min_alignment = 0.6;   // of the ink around a rule
constexpr double lowest_capitals = 10;  // in pixels; in smaller print the strokes of letters are as thin as rules
constexpr int fewest_scraps = 60;
constexpr int fewest_level_rules = 3;
constexpr int fewest_upright_rules = 2;
constexpr double max_row_unevenness = 0.07;  // of rows

struct RuleTrack {
  double offset;  // of its middle where x is 0
  int start;
  int end;
  int inked;
  int strays;  // dashes beside it: the rule is bent

  int length() const { return end - start; }
  double share() const { return static_cast<double>(inked) / length(); }
};

// Most pages have no rules, and should lose no time here.
bool may_hold_pieces_of_rules(const Components& ink, double text_height) {
  int scraps = 0;
  bool has_grid = false;
  for (const Component& shape : ink) {
    const auto [shorter, longer] = std::minmax({shape.box.width(), shape.box.height()});
    scraps += shorter <= thickest_splinter * text_height;
    has_grid |= shorter >= min_part_of_grid * text_height;
  }
  return has_grid || scraps >= fewest_scraps;
}

// Finds the level rules of an image.
class RuleSearch {
 public:
  RuleSearch(ImageSize size, const Components& ink, double text_height, double slope)
      : text_height_(text_height),
        slope_(slope),
        margin_(static_cast<int>(std::abs(slope) * size.width) + 1),
        rows_(size.height + 2 * margin_),
        inked_(rows_.size() + 1),
        dashed_(rows_.size() + 1) {
    const double thickness = thickest_rule * text_height;
    ink.for_each_run([&](int number, int y, const PixelRun& run) {
      const tagRECT& box = ink[number].box;
      const auto [shorter, longer] = std::minmax({box.width(), box.height()});
      const bool is_scrap = shorter <= thickness;
      const bool is_long = longer >= shortest_cross * text_height && run.length() > thickness;
      if (is_scrap || is_long) rows_[row_of((run.start + run.end) / 2, y)].push_back(run);
    });
    for (std::size_t row = 0; row < rows_.size(); ++row) {
      inked_[row + 1] = inked_[row];
      dashed_[row + 1] = dashed_[row];
      for (const PixelRun& run : rows_[row]) {
        inked_[row + 1] += run.length();
        if (run.length() > thickness) dashed_[row + 1] += run.length();
      }
    }
  }

  std::vector<RuleTrack> run() const {
    std::vector<RuleTrack> tracks;
    const int surroundings = pixels(rule_surroundings);
    for (int row = 0; row < std::ssize(rows_); ++row) {
      const int ink = ink_around(row, half_thickness_);
      if (ink == 0 || ink < min_alignment * ink_around(row, surroundings)) continue;
      bool is_peak = true;
      for (int other = std::max(row - surroundings, 0); other <= row + surroundings && is_peak; ++other) {
        const int theirs = ink_around(other, half_thickness_);
        is_peak = other < row ? theirs < ink : theirs <= ink;
      }
      if (is_peak) add_tracks(row, tracks);
    }
    return tracks;
  }

 private:
  int pixels(double heights) const { return static_cast<int>(std::lround(heights * text_height_)); }
  int row_of(int x, int y) const { return static_cast<int>(std::lround(y - slope_ * x)) + margin_; }

  static int around(const std::vector<int>& sums, int row, int reach) {
    const int last = static_cast<int>(sums.size()) - 1;
    return sums[std::clamp(row + reach + 1, 0, last)] - sums[std::clamp(row - reach, 0, last)];
  }
  int ink_around(int row, int reach) const { return around(inked_, row, reach); }

  void add_tracks(int row, std::vector<RuleTrack>& tracks) const {
    std::vector<PixelRun> runs;
    double moment = 0;
    for (int i = std::max(row - half_thickness_, 0); i <= row + half_thickness_ && i < std::ssize(rows_); ++i) {
      runs.insert(runs.end(), rows_[i].begin(), rows_[i].end());
      moment += (i + 0.5) * (inked_[i + 1] - inked_[i]);
    }
    const double offset = moment / ink_around(row, half_thickness_) - margin_;
    std::ranges::sort(runs, {}, &PixelRun::start);
    const double window_length = window * text_height_;
    const int strays = around(dashed_, row, pixels(rule_surroundings)) - around(dashed_, row, half_thickness_);
    for (auto run = runs.begin(); run != runs.end();) {
      PixelRun rule{run->start, run->start};
      int inked = 0;
      int windows = 0;
      int last_window = -1;
      for (; run != runs.end() && run->start - rule.end <= widest_lost_part * text_height_; ++run) {
        if (run->end <= rule.end) continue;
        inked += run->end - std::max(run->start, rule.end);
        const int first_new = std::max(static_cast<int>(run->start / window_length), last_window + 1);
        last_window = static_cast<int>((run->end - 1) / window_length);
        windows += last_window - first_new + 1;
        rule.end = run->end;
      }
      if (rule.length() >= shortest_rule * text_height_ && windows * window_length >= min_occupied * rule.length()) {
        tracks.push_back({offset, rule.start, rule.end, inked, strays});
      }
    }
  }

  const double text_height_;
  const double slope_;
  const int margin_;
  const int half_thickness_ = std::max(pixels(0.08), 1);
  std::vector<std::vector<PixelRun>> rows_;  // along the slope
  std::vector<int> inked_;                   // in all rows before
  std::vector<int> dashed_;                  // the same without what may be pieces of upright rules
};

// The hairlines of letters may be lost as well. What is left of their heads or feet stands in line like the pieces of a
// rule, but has the stems on one side.
bool has_stems_beside(const CImage& page, const RuleTrack& rule, double slope, double text_height) {
  // The sums of a spreadsheet stand as close to its rules.
  if (rule.share() >= mostly_whole) return false;
  const int nearest = static_cast<int>(std::ceil(thickest_rule * text_height));
  const int farthest = static_cast<int>(std::lround(shortest_stem * text_height));
  int above = 0;
  int below = 0;
  for (int x = rule.start; x < rule.end; ++x) {
    const int y = static_cast<int>(std::floor(rule.offset + slope * x));
    const auto has_ink = [&](int side) {
      for (int step = nearest; step <= farthest; ++step) {
        if (page.GetPixel(x, y + side * step) == 1) return true;
      }
      return false;
    };
    above += has_ink(-1);
    below += has_ink(1);
  }
  return std::max(above, below) > max_stems * rule.length();
}

// A column of the numeral "I" stands in line as well. But there is white between each of them and the level rules round
// its cell, while an upright rule goes on beside many of them. If only a dot here and there is left of it, none may lie
// there. It then stays on the page, which harms less than a wiped column would.
bool stands_in_cells(const CImage& page, const RuleTrack& upright, const std::vector<RuleTrack>& level, double slope,
                     double text_height) {
  const int half_rule = static_cast<int>(std::lround(thickest_rule * text_height / 2)) + 1;
  int crossings = 0;
  int touched = 0;
  for (const RuleTrack& rule : level) {
    const int y = static_cast<int>(std::lround(rule.offset + slope * upright.offset));
    if (y <= upright.start || y >= upright.end) continue;
    const int x = static_cast<int>(std::lround(upright.offset - slope * y));
    const tagRECT above{x - 2, y - half_rule - 1, x + 3, y - half_rule + 1};
    const tagRECT below{x - 2, y + half_rule, x + 3, y + half_rule + 2};
    ++crossings;
    touched += ImageHistogram(page, &above)[1] + ImageHistogram(page, &below)[1] > 0;
  }
  return 4 * touched < crossings;
}

// Drops what does not cross a few of the others, until nothing changes.
void keep_grid(std::vector<RuleTrack>& level, std::vector<RuleTrack>& upright, double text_height) {
  const double reach = reach_of_crossing * text_height;
  const auto cross = [&](const RuleTrack& a, const RuleTrack& b) {
    return a.offset >= b.start - reach && a.offset <= b.end + reach && b.offset >= a.start - reach &&
           b.offset <= a.end + reach;
  };
  const auto drop_loose = [&](std::vector<RuleTrack>& rules, const std::vector<RuleTrack>& others, int fewest) {
    return std::erase_if(rules, [&](const RuleTrack& rule) {
      return std::ranges::count_if(others, [&](const RuleTrack& other) { return cross(rule, other); }) < fewest;
    });
  };
  while (drop_loose(level, upright, fewest_upright_rules) + drop_loose(upright, level, fewest_level_rules) > 0) {
  }
}

// A broken rule has lost its ends.
void reach_out(std::vector<RuleTrack>& rules, const std::vector<RuleTrack>& others, double slope, double text_height) {
  const double reach = reach_of_crossing * text_height;
  for (RuleTrack& rule : rules) {
    const int start = rule.start;
    const int end = rule.end;
    for (const RuleTrack& other : others) {
      const int x = static_cast<int>(std::lround(other.offset - slope * rule.offset));
      if (std::abs(x - start) <= reach) rule.start = std::min(rule.start, x);
      if (std::abs(x - end) <= reach) rule.end = std::max(rule.end, x);
    }
  }
}

// Where some rules are half there, others may have gone altogether, and the rows of the table would share cells. Their
// distances are then multiples of a row, which those of a table with some text in two lines are not.
bool lacks_rules(const std::vector<RuleTrack>& rules, double text_height) {
  std::vector<double> steps;
  for (std::size_t i = 1; i < rules.size(); ++i) {
    const double step = rules[i].offset - rules[i - 1].offset;
    if (step > 0) steps.push_back(step);
  }
  if (steps.empty() || std::ranges::max(steps) > tallest_row * text_height) return true;
  const double row = std::ranges::min(steps);
  const auto is_multiple = [&](double step) {
    return std::abs(step / row - std::round(step / row)) < max_row_unevenness;
  };
  return std::ranges::max(steps) > (2 - max_row_unevenness) * row && std::ranges::all_of(steps, is_multiple);
}

int inked_length(const CImage& page, const RuleTrack& rule, double slope) {
  int inked = 0;
  for (int x = rule.start; x < rule.end; ++x) {
    const int centre = static_cast<int>(std::floor(rule.offset + slope * x));
    bool is_set = false;
    for (int y = centre - 2; y <= centre + 2 && !is_set; ++y) is_set = page.GetPixel(x, y) == 1;
    inked += is_set;
  }
  return inked;
}

// Anew, since the rules were looked for without what stands near text, and have been prolonged.
void measure(const CImage& page, std::vector<RuleTrack>& rules, double slope) {
  for (RuleTrack& rule : rules) rule.inked = inked_length(page, rule, slope);
}

// Letters above or below a rule may reach to it, and where two rules cross, their pieces look like letters.
bool holds_label(const RuleTrack& side, std::span<const tagRECT> letters, double slope, double text_height) {
  const double reach = thickest_rule * text_height;
  return std::ranges::any_of(letters, [&](const tagRECT& letter) {
    const double y = side.offset + slope * letter.centre_x();
    return letter.left > side.start && letter.right < side.end && letter.top + reach < y && y < letter.bottom - reach;
  });
}

// From where to where at least two of the rules run. What a single one has beyond may be a letter that stands in line
// with it, as the I of a legend above the border of a table.
std::pair<int, int> common_extent(const std::vector<RuleTrack>& rules) {
  std::vector<int> starts;
  std::vector<int> ends;
  for (const RuleTrack& rule : rules) {
    starts.push_back(rule.start);
    ends.push_back(rule.end);
  }
  std::ranges::sort(starts);
  std::ranges::sort(ends, std::greater());
  const std::size_t second = std::min<std::size_t>(1, rules.size() - 1);
  return {starts[second], ends[second]};
}

// The sides of cells along these rules that have gaps. A side of which hardly anything is there was never drawn: the
// cell goes on behind it. Others leave room for a label, which a line would strike out.
std::vector<RuleTrack> torn_sides(const CImage& page, std::span<const tagRECT> letters,
                                  const std::vector<RuleTrack>& rules, const std::vector<RuleTrack>& others,
                                  double slope, double text_height) {
  const int crossing = static_cast<int>(std::lround(thickest_rule * text_height));
  const auto [first, last] = common_extent(rules);
  std::vector<RuleTrack> torn;
  for (const RuleTrack& rule : rules) {
    std::vector<int> ends{std::max(rule.start, first), std::min(rule.end, last)};
    for (const RuleTrack& other : others) {
      const int x = static_cast<int>(std::lround(other.offset - slope * rule.offset));
      if (x > ends[0] && x < ends[1]) ends.push_back(x);
    }
    std::ranges::sort(ends);
    for (std::size_t i = 1; i < ends.size(); ++i) {
      RuleTrack side{rule.offset, ends[i - 1] + crossing, ends[i] - crossing, 0, 0};
      if (side.length() <= 0) continue;
      side.inked = inked_length(page, side, slope);
      if (side.share() < min_side || side.inked == side.length()) continue;
      if (holds_label(side, letters, slope, text_height)) continue;
      side.start -= crossing;
      side.end += crossing;
      torn.push_back(side);
    }
  }
  return torn;
}

void paint(CImage& page, const std::vector<RuleTrack>& rules, double slope, int thickness, int value) {
  for (const RuleTrack& rule : rules) {
    for (int x = rule.start; x < rule.end; ++x) {
      const int top = static_cast<int>(std::lround(rule.offset + slope * x)) - thickness / 2;
      const tagRECT part{x, top, x + 1, top + thickness};
      page.FillRect(&part, value);
    }
  }
}

void draw(CImage& page, const std::vector<RuleTrack>& rules, double slope) { paint(page, rules, slope, 2, 1); }

// Spares the strokes of letters that cross a rule or stand on it.
void wipe(CImage& page, const std::vector<RuleTrack>& rules, double slope, double text_height) {
  const int thickness = static_cast<int>(std::lround(thickest_wiped * text_height));
  for (const RuleTrack& rule : rules) {
    for (int x = std::max(rule.start - 2, 0); x < std::min(rule.end + 2, page.width()); ++x) {
      const int centre = static_cast<int>(std::floor(rule.offset + slope * x));
      for (int y = std::max(centre - 2, 0); y <= std::min(centre + 2, page.height() - 1); ++y) {
        if (page.GetPixel(x, y) != 1) continue;
        int top = y;
        int bottom = y + 1;
        while (top > 0 && y - top <= thickness && page.GetPixel(x, top - 1) == 1) --top;
        while (bottom < page.height() && bottom - y <= thickness && page.GetPixel(x, bottom) == 1) ++bottom;
        const tagRECT piece{x, top, x + 1, bottom};
        if (piece.height() <= thickness) page.FillRect(&piece, 0);
        y = bottom;
      }
    }
  }
}

bool may_be_letters(const tagRECT& box, double text_height) {
  return box.height() >= lowest_mark * text_height && box.height() <= highest_mark * text_height &&
         box.width() > thickest_rule * text_height && box.width() <= longest_word * text_height;
}

// The lines of text, with the points and dashes between their letters. Those of a column of sums stand in line, as the
// pieces of a rule do.
CImage lines_of_text(const CImage& page, const Components& ink, double text_height) {
  CImage lines(page.size(), page.resolution(), 1);
  for (const Component& shape : ink) {
    if (!may_be_letters(shape.box, text_height)) continue;
    const tagRECT box = shape.box.grown(0, static_cast<int>(highest_dot * text_height));
    lines.FillRect(&box, 1);
  }
  std::vector<PixelRun> runs;
  for (int y = 0; y < lines.height(); ++y) {
    runs.clear();
    append_runs(lines.row(y), 0, lines.width(), true, runs);
    for (std::size_t i = 1; i < runs.size(); ++i) {
      if (runs[i].start - runs[i - 1].end > widest_point * text_height) continue;
      fill_bits(lines.row(y), runs[i - 1].end, runs[i].start, true);
    }
  }
  return lines;
}

class StraightGrid {
 public:
  StraightGrid(const CImage& page, const Components& ink, double text_height) : text_height_(text_height) {
    std::vector<tagRECT> marks;
    for (const Component& shape : ink) marks.push_back(shape.box);
    slope_ = text_slope(letter_boxes(marks));
    level_ = RuleSearch(page.size(), ink, text_height, slope_).run();
    std::erase_if(level_, [&](const RuleTrack& rule) { return has_stems_beside(page, rule, slope_, text_height); });
    if (!has_level_rules()) return;

    CImage rest = page;
    wipe(rest, level_, slope_, text_height);
    text_ = lines_of_text(page, Components(rest), text_height);
    const CImage turned_rest = transposed(rest);
    const CImage turned = transposed(without(std::move(rest), text_));
    upright_ = RuleSearch(turned.size(), Components(turned), text_height, -slope_).run();
    std::erase_if(upright_, [&](const RuleTrack& rule) {
      return has_stems_beside(turned_rest, rule, -slope_, text_height) ||
             stands_in_cells(page, rule, level_, slope_, text_height);
    });
    keep_grid(level_, upright_, text_height);
    reach_out(level_, upright_, slope_, text_height);
    reach_out(upright_, level_, -slope_, text_height);
    measure(page, level_, slope_);
    measure(transposed(page), upright_, -slope_);
    CImage turned_text = transposed(text_);
    paint(turned_text, upright_, -slope_, 5, 0);
    text_ = transposed(turned_text);
  }

  // Letters have no say, since they may stand where a rule would run if it parted two cells that are one.
  bool close(EditedPage edited, const Components& ink) const {
    if (!has_level_rules() || upright_.empty() || stray_share() > max_strays_of_single_rules) return false;
    CImage rules = *edited;
    ink.paint(rules, false, [&](const Component& shape) { return may_be_letters(shape.box, text_height_); });
    std::vector<tagRECT> letters;
    for (const Component& shape : ink) {
      if (may_be_letters(shape.box, text_height_)) letters.push_back(shape.box);
    }
    const std::vector<RuleTrack> level = torn_sides(rules, letters, level_, upright_, slope_, text_height_);
    const std::vector<RuleTrack> upright =
        torn_sides(transposed(rules), transposed(letters), upright_, level_, -slope_, text_height_);
    if (level.empty() && upright.empty()) return false;
    CImage& page = edited.change();
    CImage turned = transposed(std::move(page));
    draw(turned, upright, -slope_);
    page = transposed(turned);
    draw(page, level, slope_);
    return true;
  }

  std::optional<bool> mend(EditedPage edited) const {
    if (!has_level_rules() || upright_.empty()) return std::nullopt;
    double length = 0;
    double inked = 0;
    double least = 1;
    for (const std::vector<RuleTrack>* rules : {&level_, &upright_}) {
      for (const RuleTrack& rule : *rules) {
        length += rule.length();
        inked += rule.inked;
        least = std::min(least, rule.share());
      }
    }
    if (stray_share() > max_strays) return std::nullopt;
    const bool is_drawn = least >= min_drawn && !lacks_rules(level_, text_height_);
    if (inked >= unbroken * length) return false;
    if (!is_drawn && inked >= max_wiped * length) return std::nullopt;

    CImage& page = edited.change();
    wipe(page, level_, slope_, text_height_);
    CImage text = page;
    AndImgs(text, text_);
    CImage turned = transposed(without(std::move(page), text_));
    wipe(turned, upright_, -slope_, text_height_);
    if (is_drawn) draw(turned, upright_, -slope_);
    page = transposed(turned);
    if (is_drawn) {
      draw(page, level_, slope_);
    } else {
      wipe_specks(page);
    }
    return OrImgs(page, text);
  }

 private:
  bool has_level_rules() const { return std::ssize(level_) >= fewest_level_rules; }

  double stray_share() const {
    double inked = 0;
    double strays = 0;
    for (const std::vector<RuleTrack>* rules : {&level_, &upright_}) {
      for (const RuleTrack& rule : *rules) {
        inked += rule.inked;
        strays += rule.strays;
      }
    }
    return strays / inked;
  }

  // Of some rules nothing else is left.
  void wipe_specks(CImage& page) const {
    const tagRECT table{std::ranges::min(level_, {}, &RuleTrack::start).start - 2,
                        std::ranges::min(upright_, {}, &RuleTrack::start).start - 2,
                        std::ranges::max(level_, {}, &RuleTrack::end).end + 2,
                        std::ranges::max(upright_, {}, &RuleTrack::end).end + 2};
    const double largest = std::pow(speck_side * text_height_, 2);
    Components(page).paint(page, false, [&](const Component& shape) {
      return shape.area <= largest && table.contains_pixel(shape.box.centre_x(), shape.box.centre_y());
    });
  }

  const double text_height_;
  double slope_ = 0;
  std::vector<RuleTrack> level_;
  std::vector<RuleTrack> upright_;
  CImage text_;
};

}  // namespace

std::optional<bool> mend_straight_grids(EditedPage page, const Components& ink, double text_height) {
  if (text_height < lowest_capitals || !may_hold_pieces_of_rules(ink, text_height)) return std::nullopt;
  return StraightGrid(page, ink, text_height).mend(page);
}

bool close_straight_grids(EditedPage page, const Components& ink, double text_height) {
  if (text_height < lowest_capitals || !may_hold_pieces_of_rules(ink, text_height)) return false;
  return StraightGrid(page, ink, text_height).close(page, ink);
}

}  // namespace zelk
