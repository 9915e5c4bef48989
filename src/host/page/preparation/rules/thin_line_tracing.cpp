/*
 * Follows thin lines down a bilevel page from row to row, through gaps and through strokes that
 * cross them. A single sweep keeps a list of open lines: in a row, a line takes a run of set
 * pixels, passes a thicker one or notes a gap, until it is lost, meets a run already taken, or the
 * page ends. From the steps gathered on the way come its ink, its course, and the places where
 * letters stand on it or cross it. Level lines go through the same sweep on the transposed page.
 */
#include "host/page/preparation/rules/thin_line_tracing.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <memory>
#include <span>
#include <utility>

#include "host/image/image_ops.h"

namespace zelk {
namespace {

// In heights of the body text's capitals.
constexpr double longest_gap = 0.5;  // where a faint line is broken
constexpr double longest_crossing = 4;
constexpr double widest_letter_stroke = 1.2;

constexpr int seam_reach = 3;         // in pixels
constexpr double max_stray = 1.5;     // in pixels, from the way that the line was going
constexpr double min_followed = 0.5;  // of the line; the rest lies in letters

// Notes for every 16 pixels the first run that ends there or beyond. The span and the iterators
// point into the RunTable, which has to outlive the row.
struct InkRow {
  InkRow(int y, std::span<const PixelRun> runs, int width) : y(y), runs(runs), is_taken(runs.size()) {
    first_in_stretch_.reserve(width / stretch + 1);
    auto run = runs.begin();
    for (int x = 0; x <= width; x += stretch) {
      while (run != runs.end() && run->end < x) ++run;
      first_in_stretch_.push_back(run);
    }
  }

  // The first run that ends at x or beyond. Thousands of lines may ask in each row.
  std::span<const PixelRun>::iterator first_up_to(double x) const {
    const auto stretches = static_cast<int>(first_in_stretch_.size());
    // Begins at the entry for the stretch, so for x = 37 at the one for 32, and steps over the few
    // runs left. Near the page's edge x may be negative, hence the clamp.
    auto run = first_in_stretch_[std::clamp(static_cast<int>(x) / stretch, 0, stretches - 1)];
    while (run != runs.end() && run->end < x) ++run;
    return run;
  }

  const int y;
  const std::span<const PixelRun> runs;
  std::vector<bool> is_taken;

 private:
  static constexpr int stretch = 16;

  std::vector<std::span<const PixelRun>::iterator> first_in_stretch_;
};

// False where the line ends.
bool go_on(ThinLine& line, InkRow& row, int text_height) {
  const double centre = line.expected_centre(row.y);
  for (auto run = row.first_up_to(centre - max_stray); run != row.runs.end() && run->start <= centre + max_stray;
       ++run) {
    // A thick run settles the row even if a thin one follows within reach. It is set aside as a
    // crossing, so that it does not spoil the line's mean thickness.
    if (run->length() > thickest_thin_line * text_height || !line.is_as_thick_as(*run)) {
      line.pass(*run);
      return !line.is_lost(text_height);
    }
    if (std::abs((run->start + run->end) / 2.0 - centre) > max_stray) continue;
    const auto number = run - row.runs.begin();
    // A line earlier in the order has this run, so the two have met and the later one ends.
    if (row.is_taken[number]) return false;
    row.is_taken[number] = true;
    line.add(row.y, *run);
    return true;
  }
  line.pass_gap();
  return !line.is_lost(text_height);
}

// Those that begin in the first `start_rows` rows.
std::vector<ThinLine> lines_down(const CImage& image, int text_height, int start_rows) {
  using Lines = std::vector<std::unique_ptr<ThinLine>>;
  const RunTable table(image);
  std::vector<ThinLine> found;
  const auto close = [&](const std::unique_ptr<ThinLine>& line) {
    if (line->length() >= shortest_thin_line * text_height && line->is_unbroken()) found.push_back(std::move(*line));
  };
  // The longest chooses first, since the stem of a letter may set out on a line too.
  const auto is_longer = [](const auto& a, const auto& b) { return a->size() > b->size(); };
  Lines open;
  // Beyond `start_rows` the sweep goes on just for lines still open, and stops once there are
  // none.
  for (int y = table.top(); y < table.bottom() && (y < start_rows || !open.empty()); ++y) {
    InkRow row(y, table.row(y), image.width());
    Lines grown;
    Lines waiting;
    for (std::unique_ptr<ThinLine>& line : open) {
      const std::size_t size = line->size();
      if (!go_on(*line, row, text_height)) {
        close(line);
      } else {
        (line->size() > size ? grown : waiting).push_back(std::move(line));
      }
    }
    open.clear();
    // Lines in `grown` gained one step each and the waiting ones none, so both lists are still in
    // order, and a merge restores the whole without sorting.
    std::merge(std::move_iterator(waiting.begin()), std::move_iterator(waiting.end()),
               std::move_iterator(grown.begin()), std::move_iterator(grown.end()), std::back_inserter(open), is_longer);
    if (y >= start_rows) continue;
    // Most strokes of letters end before the next line of text, and need not be followed.
    const std::span<const PixelRun> below = table.row(y + text_height);
    auto next = below.begin();
    for (std::size_t i = 0; i < row.runs.size(); ++i) {
      const PixelRun& run = row.runs[i];
      while (next != below.end() && next->end < run.start) ++next;
      if (next == below.end()) break;
      // Ends are exclusive, so touching at a corner is enough: a run from 40 to 43 is continued by
      // one from 43 to 46.
      if (next->start <= run.end && !row.is_taken[i] && run.length() <= thickest_thin_line * text_height)
        open.push_back(std::make_unique<ThinLine>(y, run));
    }
  }
  std::ranges::for_each(open, close);
  return found;
}

}  // namespace

bool ThinLine::is_unbroken() const { return std::ssize(steps_) >= min_followed * length(); }

void ThinLine::add(int row, const PixelRun& run) {
  // Must come before the new step is stored, since the crossing is measured from the steps and the
  // course before it.
  if (!passed_.empty()) settle_crossing(row, run);
  gap_ = 0;
  steps_.push_back({row, run, sum_before(&Step::lengths, size()) + run.length(),
                    sum_before(&Step::centres, size()) + (run.start + run.end) / 2.0});
  find_course();
}

// Young lines get less patience. At a text height of 20, a long line may pass 80 rows of crossing
// or 10 of gap, but one of 6 steps just 12 or 6.
bool ThinLine::is_lost(int text_height) const {
  return std::ssize(passed_) > std::min<double>(longest_crossing * text_height, 2.0 * size()) ||
         gap_ > std::min<double>(longest_gap * text_height, size());
}

// With a mean of 3 over the latest steps, runs of up to 6 pixels pass.
bool ThinLine::is_as_thick_as(const PixelRun& run) const {
  return run.length() <= 1.5 * mean(&Step::lengths, size(), 16) + max_stray;
}

void ThinLine::paint(CImage& image, int text_height) const {
  for (std::size_t from = 0, to = 0; from < size(); from = to) {
    while (++to < size() && steps_[to].row == steps_[to - 1].row + 1) {
    }
    // Short stretches between gaps or crossings are held to a stricter measure: at a local mean of
    // 3, a run of 4 pixels is painted in a long stretch but left out of a short one.
    const double excess = static_cast<int>(to - from) < text_height ? 0.5 : 1;
    for (std::size_t i = from; i < to; ++i) {
      const double most = mean(&Step::lengths, std::min(i + 24, size()), 48) + excess;
      const PixelRun& run = steps_[i].run;
      if (run.length() <= most) fill_bits(image.row(steps_[i].row), run.start, run.end, true);
    }
  }
  const int thickness = static_cast<int>(std::lround(mean(&Step::lengths, size(), size())));
  for (const Crossing& crossing : crossings_) {
    // A junction is filled where even the narrowest run passed is wider than a letter's stroke and
    // the crossing is no taller than a thin line; other crossings stay open.
    const bool is_other_line = crossing.min_width > widest_letter_stroke * text_height &&
                               crossing.end_row - crossing.first_row <= thickest_thin_line * text_height + 2;
    const int start = crossing.x - thickness / 2;
    const tagRECT junction{start, crossing.first_row, start + thickness, crossing.end_row};
    if (is_other_line) image.FillRect(&junction, 1);
  }
}

std::vector<tagRECT> ThinLine::footholds() const {
  std::vector<tagRECT> found = footholds_;
  for (std::size_t i = 0; i < size(); ++i) {
    const std::size_t end = std::min(i + 24, size());
    const double thickness = mean(&Step::lengths, end, 48);
    // A run over a pixel thicker than its surroundings has something attached, so the rule's share
    // is reckoned from the local means.
    if (steps_[i].run.length() <= thickness + 1) continue;
    const int start = static_cast<int>(std::lround(mean(&Step::centres, end, 48) - thickness / 2));
    const int row = steps_[i].row;
    found.push_back({start, row, start + static_cast<int>(std::lround(thickness)), row + 1});
  }
  return found;
}

std::vector<tagRECT> ThinLine::course() const {
  constexpr std::size_t reach = 12;
  const double thickness = std::max(1.0, std::round(mean(&Step::lengths, size(), size())));
  const auto centre_at = [&](std::size_t i) { return mean(&Step::centres, std::min(i + reach, size()), 2 * reach); };
  std::vector<tagRECT> course;
  for (std::size_t i = 0; i < size(); ++i) {
    const double centre = centre_at(i);
    const int rows = i + 1 < size() ? steps_[i + 1].row - steps_[i].row : 1;
    // Rows missing between two steps are filled in: from centre 50 in row 10 to 52 in row 14 the
    // slope is 0.5, and rows 11 to 13 get 50.5, 51 and 51.5.
    const double slope = i + 1 < size() ? (centre_at(i + 1) - centre) / rows : 0;
    for (int row = 0; row < rows; ++row) {
      const int start = static_cast<int>(std::lround(centre + row * slope - thickness / 2));
      course.push_back({start, steps_[i].row + row, start + static_cast<int>(thickness), steps_[i].row + row + 1});
    }
  }
  return course;
}

tagRECT ThinLine::box() const {
  tagRECT box;
  for (const Step& step : steps_) box |= tagRECT{step.run.start, step.row, step.run.end, step.row + 1};
  return box;
}

void ThinLine::find_course() {
  constexpr std::size_t span = 16;
  constexpr std::size_t distance = 80;
  const std::size_t count = size();
  centre_ = mean(&Step::centres, count, span);
  // The slope compares two windows of 16 steps, 80 steps apart, so that rounding to whole pixels
  // hardly tilts it. Below 96 steps it is left as it was.
  if (count < distance + span) return;
  middle_ = steps_[count - span / 2].row;
  slope_ =
      (centre_ - mean(&Step::centres, count - distance, span)) / (middle_ - steps_[count - distance - span / 2].row);
}

void ThinLine::settle_crossing(int row, const PixelRun& next) {
  const int first_row = row - static_cast<int>(passed_.size());
  const double thickness = mean(&Step::lengths, size(), 16);
  const double centre = mean(&Step::centres, size(), 4);
  // Spreads the shift evenly over the crossing: from 50 to 51 over three rows passed, they get
  // 50.4, 50.6 and 50.8.
  const double step = ((next.start + next.end) / 2.0 - centre) / static_cast<double>(passed_.size() + 2);
  int min_width = max_image_side;
  for (int i = 0; i < std::ssize(passed_); ++i) {
    const double left = centre + (i + 2) * step - thickness / 2;
    const bool on_left = passed_[i].start < left - max_stray;
    const bool on_right = passed_[i].end > left + thickness + max_stray;
    min_width = std::min(min_width, passed_[i].length());
    const tagRECT own{static_cast<int>(std::lround(left)), first_row + i,
                      static_cast<int>(std::lround(left + thickness)), first_row + i + 1};
    // Ink that sticks out on both sides crosses the line, and callers keep seams off that place.
    // Otherwise the place counts as a foothold of the line itself.
    if (on_left && on_right) {
      passages_.push_back(own.grown(seam_reach, 2));
    } else {
      footholds_.push_back(own);
    }
  }
  crossings_.push_back({static_cast<int>(expected_centre(row)), first_row, row, min_width});
  passed_.clear();
}

Ruling::Ruling(const CImage& image, int text_height)
    : lines(lines_down(image, text_height, image.height())), ink(image.size(), {}, 1) {
  for (const ThinLine& line : lines) {
    line.paint(ink, text_height);
    area |= line.box();
  }
}

// At height 100 and margin 2, a line must begin in rows 0 to 2 and reach at least row 97.
bool may_be_crossed(const CImage& image, int text_height, int margin) {
  return std::ranges::any_of(lines_down(image, text_height, margin + 1),
                             [&](const ThinLine& line) { return line.box().bottom >= image.height() - margin; });
}

ThinLines::ThinLines(const CImage& page, int text_height)
    : page(page), text_height(text_height), upright(page, text_height), level(transposed(page), text_height) {
  // Ink and area are turned back to the page's own axes, but `level.lines` stay transposed: their
  // boxes need mirrored() before use on the page.
  level.ink = transposed(level.ink);
  level.area = mirrored(level.area);
}

tagRECT mirrored(const tagRECT& box) { return {box.top, box.left, box.bottom, box.right}; }

// Setting the taken pixels first makes the XOR clear them all, even those that were not set in
// `image`.
CImage without(CImage image, const CImage& taken) {
  OrImgs(image, taken);
  XorImgs(image, taken);
  return image;
}

}  // namespace zelk
