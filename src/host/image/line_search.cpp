// Rules are built from pieces: patches of long runs, and dashes that stand alone. Everything here is written for
// horizontal rules; vertical ones are found in the transposed image.
#include "host/image/line_search.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <iterator>
#include <map>
#include <utility>

#include "host/base/band_index.h"
#include "host/base/median.h"
#include "host/image/components.h"
#include "host/image/image_ops.h"
#include "host/image/morphology.h"

namespace zelk {
namespace {

// In inches.
constexpr double long_run = 0.08;
constexpr double thickest_rule = 0.06;
constexpr double thickest_dash = 0.017;
constexpr double widest_break = 0.025;
constexpr double widest_dash_gap = 0.05;
constexpr double meeting_distance = 0.02;

constexpr double steepest_slope = 0.06;
constexpr int min_dash_elongation = 2;
constexpr int min_dashes = 8;
constexpr int min_marks_in_step = 3;
constexpr double reach_beside_marks = 3;  // in inches
constexpr double min_share_in_step = 0.75;

// What a stroke must show to pass for a rule. `clear_share` is how much of it has paper on both sides; the joined
// serifs of a word have stems standing on them.
struct Standard {
  double inches;
  int elongation;
  double clear_share;
};
constexpr Standard long_rule{1.0, 25, 0.62};
constexpr Standard short_rule{0.4, 28, 0.9};
constexpr Standard rule_between_rules{0.12, 6, 0.7};

// The ink of a stroke in one column.
struct Slice {
  int x = 0;
  int count = 0;
  double centre = 0;
};

// The least-squares line through the centres of some slices.
class CentreLine {
 public:
  void add(const Slice& slice) {
    count_ += 1;
    x_ += slice.x;
    y_ += slice.centre;
    xx_ += 1.0 * slice.x * slice.x;
    xy_ += slice.x * slice.centre;
  }

  double slope() const {
    const double spread = count_ * xx_ - x_ * x_;
    return spread > 0 ? (count_ * xy_ - x_ * y_) / spread : 0;
  }
  double offset() const { return (y_ - slope() * x_) / count_; }

 private:
  double count_ = 0;
  // Sums.
  double x_ = 0;
  double y_ = 0;
  double xx_ = 0;
  double xy_ = 0;
};

struct Stroke {
  std::vector<Slice> slices;  // from left to right
  int dashes = 0;             // pieces that stand alone
  bool ends_in_dash = false;
  int width = 0;
  double slope = 0;
  double offset = 0;

  int left() const { return slices.front().x; }
  int right() const { return slices.back().x + 1; }
  int length() const { return right() - left(); }
  double y_at(double x) const { return offset + slope * x; }

  // Slices thicker than usual hold letters that touch the rule, and have no say in its course.
  void fit() {
    std::vector<int> counts;
    for (const Slice& slice : slices) counts.push_back(slice.count);
    width = median_of(std::move(counts));
    CentreLine course;
    for (const Slice& slice : slices) {
      if (slice.count <= width + 1) course.add(slice);
    }
    slope = course.slope();
    offset = course.offset();
  }

  RECLINE line() const {
    return {.start = {left(), static_cast<int>(y_at(left()))},
            .end = {right(), static_cast<int>(y_at(right() - 1))},
            .width = width,
            .dashed = dashes >= min_dashes};
  }
};

template <typename Choice>
std::vector<Stroke> strokes_of(const Components& components, Choice is_chosen) {
  std::vector<Stroke> strokes;
  std::vector<int> stroke_numbers;
  for (const Component& component : components) {
    stroke_numbers.push_back(is_chosen(component) ? static_cast<int>(strokes.size()) : -1);
    if (stroke_numbers.back() >= 0) strokes.emplace_back().slices.resize(component.box.width());
  }
  components.for_each_run([&](int number, int y, const PixelRun& run) {
    if (stroke_numbers[number] < 0) return;
    for (int x = run.start; x < run.end; ++x) {
      Slice& slice = strokes[stroke_numbers[number]].slices[x - components[number].box.left];
      slice.x = x;
      slice.centre += (y + 0.5 - slice.centre) / ++slice.count;
    }
  });
  for (Stroke& stroke : strokes) stroke.fit();
  return strokes;
}

// Of an image that holds nothing but long level runs.
std::vector<Stroke> solid_strokes(const CImage& runs, int max_width) {
  // A photograph holds many long runs too. Its slices need not be measured to tell that more than half are too thick.
  const auto may_be_thin = [&](const Component& component) {
    const std::int64_t most_thick = (component.box.width() - 1) / 2;
    const std::int64_t least_thin = component.box.width() - most_thick;
    return component.area <= least_thin * max_width + most_thick * component.box.height();
  };
  std::vector<Stroke> strokes = strokes_of(Components(runs), may_be_thin);
  std::erase_if(strokes, [&](const Stroke& stroke) { return stroke.width > max_width; });
  return strokes;
}

// A stroke that may be a rule, with what speaks for it.
struct Candidate {
  RECLINE line;
  double inches = 0;
  int elongation = 0;
  double clear_share = 0;

  bool meets(const Standard& standard) const {
    return inches >= standard.inches && elongation >= standard.elongation && clear_share >= standard.clear_share;
  }
};

class RuleSearch {
 public:
  // `is_turned` when the rules to be found are the upright ones of the page.
  RuleSearch(const CImage& image, bool is_turned) : image_(image), is_turned_(is_turned) {}

  std::vector<Candidate> candidates() const {
    std::vector<Candidate> found;
    for (Stroke& stroke : chained(pieces())) {
      if (stroke.length() < along(rule_between_rules.inches)) continue;
      stroke.fit();
      if (std::abs(stroke.slope) > steepest_slope || (is_turned_ && keeps_step_with_text(stroke))) continue;
      found.push_back({stroke.line(), static_cast<double>(stroke.length()) / image_.resolution().x,
                       stroke.length() / stroke.width, clear_share(stroke)});
    }
    return found;
  }

 private:
  int along(double inches) const { return static_cast<int>(std::ceil(inches * image_.resolution().x)); }
  int across(double inches) const { return static_cast<int>(std::ceil(inches * image_.resolution().y)); }

  std::vector<Stroke> pieces() const {
    const auto is_dash = [&](const Component& component) {
      const tagRECT& box = component.box;
      return box.height() <= across(thickest_dash) && box.width() >= min_dash_elongation * box.height();
    };
    const Components components(image_);
    std::vector<Stroke> found = strokes_of(components, is_dash);
    for (Stroke& dash : found) {
      dash.dashes = 1;
      dash.ends_in_dash = true;
    }
    CImage solid(image_.size(), image_.resolution(), 1);
    const int min_run = along(long_run);
    components.for_each_run([&](int number, int y, const PixelRun& run) {
      if (run.length() >= min_run && !is_dash(components[number])) fill_bits(solid.row(y), run.start, run.end, true);
    });
    std::ranges::move(solid_strokes(solid, across(thickest_rule)), std::back_inserter(found));
    std::ranges::stable_sort(found, {}, &Stroke::left);
    return found;
  }

  // A short piece's own slope is noise.
  static double y_near_end(const Stroke& stroke, int x) {
    constexpr int trusted_length = 100;
    return stroke.y_at(stroke.length() >= trusted_length ? x : stroke.left() + stroke.length() / 2.0);
  }

  bool continues(const Stroke& chain, double chain_y, const Stroke& piece) const {
    const int gap = piece.left() - chain.right();
    const int widest = along(chain.ends_in_dash && piece.ends_in_dash ? widest_dash_gap : widest_break);
    const auto [thin, thick] = std::minmax(chain.width, piece.width);
    return std::abs(gap) <= widest && thick <= 2 * thin + 1 &&
           std::abs(y_near_end(piece, piece.left()) - chain_y) <= 1 + thick / 2.0;
  }

  std::vector<Stroke> chained(std::vector<Stroke> pieces) const {
    std::vector<Stroke> chains;
    std::multimap<double, std::size_t> open_ends;  // by y
    const int reach = 1 + across(thickest_rule) / 2;
    for (Stroke& piece : pieces) {
      const double start_y = y_near_end(piece, piece.left());
      const double end_y = y_near_end(piece, piece.right());
      std::size_t number = chains.size();
      for (auto end = open_ends.lower_bound(start_y - reach);
           end != open_ends.end() && end->first <= start_y + reach;) {
        const bool joins = number == chains.size() && continues(chains[end->second], end->first, piece);
        if (joins) number = end->second;
        const bool left_behind = piece.left() - chains[end->second].right() > along(widest_dash_gap);
        end = joins || left_behind ? open_ends.erase(end) : std::next(end);
      }
      if (number == chains.size()) {
        chains.push_back(std::move(piece));
      } else {
        extend(chains[number], piece);
      }
      open_ends.emplace(end_y, number);
    }
    return chains;
  }

  static void extend(Stroke& chain, const Stroke& piece) {
    for (const Slice& slice : piece.slices) {
      if (slice.x >= chain.right()) chain.slices.push_back(slice);
    }
    chain.dashes += piece.dashes;
    chain.ends_in_dash = piece.ends_in_dash;
  }

  double clear_share(const Stroke& stroke) const {
    const double reach = stroke.width / 2.0 + 2;
    const auto is_clear = [&](const Slice& slice) {
      const auto is_ink = [&](double y) { return image_.GetPixel(slice.x, static_cast<int>(std::floor(y))) == 1; };
      return !is_ink(slice.centre - reach) && !is_ink(slice.centre + reach);
    };
    return static_cast<double>(std::ranges::count_if(stroke.slices, is_clear)) / std::ssize(stroke.slices);
  }

  // The ink at x that lies beside the stroke.
  int ink_beside(const Stroke& stroke, int x) const {
    const int y = static_cast<int>(stroke.y_at(x));
    const int clearance = stroke.width / 2 + 2;
    const int reach = across(reach_beside_marks);
    int ink = 0;
    for (int distance = clearance; distance < reach; ++distance) {
      ink += (image_.GetPixel(x, y - distance) == 1) + (image_.GetPixel(x, y + distance) == 1);
    }
    return ink;
  }

  // The brackets around a column of figures stand under each other like dashes, and so do the bars and the "l" of a
  // list. Each of them has its line of text beside it, and white beside the gap to the next. Without this, a loss
  // "(1,250)" would lose its brackets and become a gain.
  bool keeps_step_with_text(const Stroke& stroke) const {
    if (stroke.dashes < min_marks_in_step) return false;
    int marks = 0;
    int in_step = 0;
    int start = stroke.left();
    int ink_before = 0;
    for (std::size_t i = 1; i < stroke.slices.size(); ++i) {
      const int end = stroke.slices[i - 1].x + 1;
      const int next = stroke.slices[i].x;
      if (next == end) continue;
      const int ink_after = ink_beside(stroke, (end + next) / 2);
      ++marks;
      in_step += ink_beside(stroke, (start + end) / 2) > 2 * std::max(ink_before, ink_after);
      ink_before = ink_after;
      start = next;
    }
    return marks + 1 >= min_marks_in_step && in_step >= min_share_in_step * marks;
  }

  const CImage& image_;
  const bool is_turned_;
};

RECLINE stood_upright(RECLINE line) {
  std::swap(line.start.x, line.start.y);
  std::swap(line.end.x, line.end.y);
  line.direction = LineDirection::vertical;
  return line;
}

void move_lines(std::vector<RECLINE>& lines, const tagRECT& area) {
  for (RECLINE& line : lines) {
    line.start = {line.start.x + area.left, line.start.y + area.top};
    line.end = {line.end.x + area.left, line.end.y + area.top};
  }
}

bool ends_on_crossing_rules(const RECLINE& line, const std::vector<RECLINE>& rules, const BandIndex& rows,
                            int distance) {
  const auto is_on_rule = [&](tagPOINT point) {
    return std::ranges::any_of(rows.near(point.y, point.y), [&](int place) {
      const RECLINE& rule = rules[place];
      const I2BOX span(I2COORD(rule.start.x, rule.start.y), I2COORD(rule.end.x, rule.end.y));
      const int margin = distance + rule.width / 2;
      return rule.direction != line.direction && span.grown(margin, margin).contains(I2COORD(point.x, point.y));
    });
  };
  return is_on_rule(line.start) && is_on_rule(line.end);
}

}  // namespace

std::vector<RECLINE> ImgSearchLine(const CImage& image, const tagRECT* area, LineDirection direction,
                                   const LineLimits& limits) {
  std::vector<RECLINE> lines;
  CImage part;
  if (!part.GetImageArea(image, area)) return lines;
  const bool vertical = direction == LineDirection::vertical;
  if (vertical) part = transposed(part);
  // Half the length lets a stroke step sideways once.
  const CImage runs = long_runs(part, std::max(limits.min_length / 2, 2));
  for (const Stroke& stroke : solid_strokes(runs, limits.max_width)) {
    if (stroke.length() < limits.min_length || stroke.length() > limits.max_length) continue;
    lines.push_back(vertical ? stood_upright(stroke.line()) : stroke.line());
  }
  move_lines(lines, image.clipped(area));
  return lines;
}

std::vector<RECLINE> find_ruling_lines(const CImage& page, const tagRECT* area) {
  CImage part;
  if (!part.GetImageArea(page, area)) return {};
  std::vector<Candidate> candidates = RuleSearch(part, false).candidates();
  for (Candidate& candidate : RuleSearch(transposed(part), true).candidates()) {
    candidate.line = stood_upright(candidate.line);
    candidates.push_back(candidate);
  }

  const auto stands_alone = [](const Candidate& stroke) { return stroke.meets(long_rule) || stroke.meets(short_rule); };
  std::vector<RECLINE> certain;
  for (const Candidate& candidate : candidates) {
    if (stands_alone(candidate)) certain.push_back(candidate.line);
  }
  std::vector<RECLINE> rules;
  const auto distance = static_cast<int>(meeting_distance * page.resolution().x);
  BandIndex rows;
  for (const RECLINE& rule : certain) {
    const int margin = distance + rule.width / 2;
    rows.add(std::min(rule.start.y, rule.end.y) - margin, std::max(rule.start.y, rule.end.y) + margin);
  }
  for (const Candidate& candidate : candidates) {
    if (stands_alone(candidate) ||
        (candidate.meets(rule_between_rules) && ends_on_crossing_rules(candidate.line, certain, rows, distance))) {
      rules.push_back(candidate.line);
    }
  }
  move_lines(rules, page.clipped(area));
  return rules;
}

}  // namespace zelk
