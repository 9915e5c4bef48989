// On graph paper all letters hang together, and the layout takes the squares for the cells of a table. So each thin
// line is followed from row to row, straight on through the letters that it crosses, and wiped off between them. Level
// lines are followed in the same way on the page's mirror image.
#include "host/page/preparation/thin_lines.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <memory>
#include <set>
#include <span>
#include <utility>
#include <vector>

#include "host/image/image_ops.h"
#include "host/image/morphology.h"
#include "host/image/text_measures.h"

namespace zelk {
namespace {

// In heights of the body text's capitals.
constexpr int shortest_line = 8;
constexpr double thickest_line = 0.3;
constexpr double longest_gap = 0.5;  // where a faint line is broken
constexpr double longest_crossing = 4;
constexpr double widest_letter_stroke = 1.2;
constexpr double largest_scrap = 0.35;
constexpr double dot_reach = 0.3;
constexpr int least_touching = 2;         // of the feet on a table's rules, side by side
constexpr double most_across = 0.4;       // of the letters at a table's rules: the descenders
constexpr double way_from_letters = 0.2;  // by which a table's rules are moved

// Levels of a grey page. Lines that are printed pale have faint stretches, above all beside text.
constexpr int faintest_line = 200;

constexpr int seam_reach = 3;                // in pixels, as the next
constexpr int clearance_beside_letters = 2;  // of a rule that is moved
constexpr double most_stray = 1.5;           // in pixels, from the way that the line was going
constexpr double least_followed = 0.5;       // of the line; the rest lies in letters
constexpr int least_lines = 4;

constexpr double least_gain = 1.2;     // in letters that stand free
constexpr double densest_print = 1.5;  // in letters for the square of their height
constexpr double least_ink = 0.15;     // of a letter, on average, in squares of its height
constexpr double least_outline = 3;    // of a letter, on average, in its heights
constexpr double most_outline = 12;    // in heights, for the square of the height; lines and letters stay below 8

// Of the letters among the lines.
constexpr int least_crossed_letters = 8;
constexpr double least_crossed_share = 0.12;
constexpr double least_share_on_paper = 0.04;  // once the lines of the other direction are known to be the paper's

// Something wider than the line, which it runs through.
struct Crossing {
  int x;
  int first_row;
  int end_row;
  int least_width;
};

// One run of ink in each row that it goes through.
class Line {
 public:
  Line(int row, const PixelRun& run) { add(row, run); }

  void add(int row, const PixelRun& run) {
    if (!passed_.empty()) settle_crossing(row, run);
    gap_ = 0;
    steps_.push_back({row, run, sum_before(&Step::lengths, size()) + run.length(),
                      sum_before(&Step::centres, size()) + (run.start + run.end) / 2.0});
    find_course();
  }
  void pass(const PixelRun& wider) { passed_.push_back(wider); }
  void pass_gap() { ++gap_; }

  // A line that has barely begun may be the stem of a letter.
  bool is_lost(int text_height) const {
    return std::ssize(passed_) > std::min<double>(longest_crossing * text_height, 2.0 * size()) ||
           gap_ > std::min<double>(longest_gap * text_height, size());
  }

  std::size_t size() const { return steps_.size(); }
  int length() const { return steps_.back().row - steps_.front().row + 1; }
  bool is_unbroken() const { return std::ssize(steps_) >= least_followed * length(); }
  const std::vector<Crossing>& crossings() const { return crossings_; }

  double expected_centre(int row) const { return centre_ + slope_ * (row - middle_); }

  // The stem of a letter on the line is thicker.
  bool is_as_thick_as(const PixelRun& run) const {
    return run.length() <= 1.5 * mean(&Step::lengths, size(), 16) + most_stray;
  }

  // Where it runs within a letter, it may have met the bar of an "e".
  void paint(CImage& image, int text_height) const {
    for (std::size_t from = 0, to = 0; from < size(); from = to) {
      while (++to < size() && steps_[to].row == steps_[to - 1].row + 1) {
      }
      const double excess = static_cast<int>(to - from) < text_height ? 0.5 : 1;
      for (std::size_t i = from; i < to; ++i) {
        const double most = mean(&Step::lengths, std::min(i + 24, size()), 48) + excess;
        const PixelRun& run = steps_[i].run;
        if (run.length() <= most) fill_bits(image.row(steps_[i].row), run.start, run.end, true);
      }
    }
    const int thickness = static_cast<int>(std::lround(mean(&Step::lengths, size(), size())));
    for (const Crossing& crossing : crossings_) {
      const bool is_other_line = crossing.least_width > widest_letter_stroke * text_height &&
                                 crossing.end_row - crossing.first_row <= thickest_line * text_height + 2;
      const int start = crossing.x - thickness / 2;
      const tagRECT junction{start, crossing.first_row, start + thickness, crossing.end_row};
      if (is_other_line) image.FillRect(&junction, 1);
    }
  }

  // Where letters stand on it.
  void paint_footholds(CImage& image) const {
    for (const tagRECT& foothold : footholds_) image.FillRect(&foothold, 1);
    for (std::size_t i = 0; i < size(); ++i) {
      const std::size_t end = std::min(i + 24, size());
      const double thickness = mean(&Step::lengths, end, 48);
      if (steps_[i].run.length() <= thickness + 1) continue;
      const int start = static_cast<int>(std::lround(mean(&Step::centres, end, 48) - thickness / 2));
      const int row = steps_[i].row;
      const tagRECT foothold{start, row, start + static_cast<int>(std::lround(thickness)), row + 1};
      image.FillRect(&foothold, 1);
    }
  }

  // Where letters pass through it.
  void paint_passages(CImage& image) const {
    for (const tagRECT& passage : passages_) image.FillRect(&passage, 1);
  }

  // What it covers in each row, also where letters hide it.
  std::vector<tagRECT> course() const {
    constexpr std::size_t reach = 12;
    const double thickness = std::max(1.0, std::round(mean(&Step::lengths, size(), size())));
    const auto centre_at = [&](std::size_t i) { return mean(&Step::centres, std::min(i + reach, size()), 2 * reach); };
    std::vector<tagRECT> course;
    for (std::size_t i = 0; i < size(); ++i) {
      const double centre = centre_at(i);
      const int rows = i + 1 < size() ? steps_[i + 1].row - steps_[i].row : 1;
      const double slope = i + 1 < size() ? (centre_at(i + 1) - centre) / rows : 0;
      for (int row = 0; row < rows; ++row) {
        const int start = static_cast<int>(std::lround(centre + row * slope - thickness / 2));
        course.push_back({start, steps_[i].row + row, start + static_cast<int>(thickness), steps_[i].row + row + 1});
      }
    }
    return course;
  }

  tagRECT box() const {
    tagRECT box;
    for (const Step& step : steps_) box |= tagRECT{step.run.start, step.row, step.run.end, step.row + 1};
    return box;
  }

 private:
  struct Step {
    int row;
    PixelRun run;
    int lengths;  // of the runs so far, in sum
    double centres;
  };

  // By means, since the edge of a letter may shift a single run.
  void find_course() {
    constexpr std::size_t span = 16;
    constexpr std::size_t distance = 80;
    const std::size_t count = size();
    centre_ = mean(&Step::centres, count, span);
    if (count < distance + span) return;
    middle_ = steps_[count - span / 2].row;
    slope_ =
        (centre_ - mean(&Step::centres, count - distance, span)) / (middle_ - steps_[count - distance - span / 2].row);
  }

  // Rows where a letter lies on one side only are the line's own.
  void settle_crossing(int row, const PixelRun& next) {
    const int first_row = row - static_cast<int>(passed_.size());
    const double thickness = mean(&Step::lengths, size(), 16);
    const double centre = mean(&Step::centres, size(), 4);
    const double step = ((next.start + next.end) / 2.0 - centre) / static_cast<double>(passed_.size() + 2);
    int least_width = max_image_side;
    for (int i = 0; i < std::ssize(passed_); ++i) {
      const double left = centre + (i + 2) * step - thickness / 2;
      const bool on_left = passed_[i].start < left - most_stray;
      const bool on_right = passed_[i].end > left + thickness + most_stray;
      least_width = std::min(least_width, passed_[i].length());
      const tagRECT own{static_cast<int>(std::lround(left)), first_row + i,
                        static_cast<int>(std::lround(left + thickness)), first_row + i + 1};
      if (on_left && on_right) {
        passages_.push_back(own.grown(seam_reach, 2));
      } else {
        footholds_.push_back(own);
      }
    }
    crossings_.push_back({static_cast<int>(expected_centre(row)), first_row, row, least_width});
    passed_.clear();
  }

  template <typename Sum>
  Sum sum_before(Sum Step::*sum, std::size_t end) const {
    return end == 0 ? 0 : steps_[end - 1].*sum;
  }

  // Of the last `span` runs before `end`.
  template <typename Sum>
  double mean(Sum Step::*sum, std::size_t end, std::size_t span) const {
    const std::size_t from = end - std::min(end, span);
    return static_cast<double>(sum_before(sum, end) - sum_before(sum, from)) / static_cast<double>(end - from);
  }

  std::vector<Step> steps_;
  double centre_ = 0;  // in the row `middle_`
  double slope_ = 0;
  int middle_ = 0;
  std::vector<Crossing> crossings_;
  std::vector<tagRECT> footholds_;
  std::vector<tagRECT> passages_;
  std::vector<PixelRun> passed_;  // in the rows since the last run
  int gap_ = 0;
};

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
    auto run = first_in_stretch_[std::clamp(static_cast<int>(x) / stretch, 0, stretches - 1)];
    while (run != runs.end() && run->end < x) ++run;
    return run;
  }

  const int y;
  const std::span<const PixelRun> runs;
  std::vector<bool> is_taken;

 private:
  static constexpr int stretch = 4;

  std::vector<std::span<const PixelRun>::iterator> first_in_stretch_;
};

// False where the line ends.
bool go_on(Line& line, InkRow& row, int text_height) {
  const double centre = line.expected_centre(row.y);
  for (auto run = row.first_up_to(centre - most_stray); run != row.runs.end() && run->start <= centre + most_stray;
       ++run) {
    if (run->length() > thickest_line * text_height || !line.is_as_thick_as(*run)) {
      line.pass(*run);
      return !line.is_lost(text_height);
    }
    if (std::abs((run->start + run->end) / 2.0 - centre) > most_stray) continue;
    const auto number = run - row.runs.begin();
    if (row.is_taken[number]) return false;
    row.is_taken[number] = true;
    line.add(row.y, *run);
    return true;
  }
  line.pass_gap();
  return !line.is_lost(text_height);
}

std::vector<Line> lines_down(const CImage& image, int text_height) {
  using Lines = std::vector<std::unique_ptr<Line>>;
  const RunTable table(image);
  std::vector<Line> found;
  const auto close = [&](const std::unique_ptr<Line>& line) {
    if (line->length() >= shortest_line * text_height && line->is_unbroken()) found.push_back(std::move(*line));
  };
  // The longest chooses first, since the stem of a letter may set out on a line too.
  const auto is_longer = [](const auto& a, const auto& b) { return a->size() > b->size(); };
  // Spares following most strokes of letters.
  const auto goes_on_below = [&](const PixelRun& run, int y) {
    const std::span<const PixelRun> below = table.row(y + text_height);
    const auto next = std::ranges::lower_bound(below, run.start, {}, &PixelRun::end);
    return next != below.end() && next->start <= run.end;
  };
  Lines open;
  for (int y = table.top(); y < table.bottom(); ++y) {
    InkRow row(y, table.row(y), image.width());
    Lines grown;
    Lines waiting;
    for (std::unique_ptr<Line>& line : open) {
      const std::size_t size = line->size();
      if (!go_on(*line, row, text_height)) {
        close(line);
      } else {
        (line->size() > size ? grown : waiting).push_back(std::move(line));
      }
    }
    open.clear();
    std::merge(std::move_iterator(waiting.begin()), std::move_iterator(waiting.end()),
               std::move_iterator(grown.begin()), std::move_iterator(grown.end()), std::back_inserter(open), is_longer);
    for (std::size_t i = 0; i < row.runs.size(); ++i) {
      if (!row.is_taken[i] && row.runs[i].length() <= thickest_line * text_height && goes_on_below(row.runs[i], y))
        open.push_back(std::make_unique<Line>(y, row.runs[i]));
    }
  }
  std::ranges::for_each(open, close);
  return found;
}

CImage without(CImage image, CImage taken) {
  taken.InvertRect();
  AndImgs(image, taken);
  return image;
}

// The lines of one direction, on the page itself or on its mirror image.
struct Ruling {
  Ruling(const CImage& image, int text_height)
      : lines(lines_down(image, text_height)),
        ink(image.size(), {}, 1),
        footholds(image.size(), {}, 1),
        passages(image.size(), {}, 1) {
    for (const Line& line : lines) {
      line.paint(ink, text_height);
      line.paint_footholds(footholds);
      line.paint_passages(passages);
      area |= line.box();
    }
  }

  std::vector<Line> lines;
  CImage ink;
  CImage footholds;
  CImage passages;
  tagRECT area;
};

struct MovedRules {
  CImage wiped;
  CImage drawn;
};

class ThinLines {
 public:
  ThinLines(const CImage& page, int text_height)
      : page_(page), text_height_(text_height), upright_(page, text_height), level_(transposed(page), text_height) {
    level_.ink = transposed(level_.ink);
    level_.footholds = transposed(level_.footholds);
    level_.passages = transposed(level_.passages);
    level_.area = mirrored(level_.area);
  }

  // Empty unless the lines are those of ruled paper.
  CImage on_paper() const {
    if (std::max(std::ssize(upright_.lines), std::ssize(level_.lines)) < least_lines) return {};
    CImage all = upright_.ink;
    OrImgs(all, level_.ink);
    const Components rest(without(page_, all));
    const std::vector<bool> are_letters = which_are_letters(rest);
    const double by_upright = crossed_share(upright_, rest, are_letters, false);
    const double by_level = crossed_share(level_, rest, are_letters, true);
    if (std::max(by_upright, by_level) < least_crossed_share) return {};
    if (by_level < least_share_on_paper) return with_scraps(upright_.ink, rest);
    if (by_upright < least_share_on_paper) return with_scraps(level_.ink, rest);
    return with_scraps(std::move(all), rest);
  }

  // Letters on the rules of a table all hang together, and the feet of some lie within the rule, so that no seam would
  // free them whole. So the level rules make way by a little. The upright ones, which fewer letters touch, are parted
  // from them by a seam. So are all rules where letters lie across them, as on a scrap of graph paper: those would be
  // crossed at another place. Empty without rules both ways.
  MovedRules of_table() const {
    if (std::min(upright_.lines.size(), level_.lines.size()) < 2) return {};
    const std::vector<tagRECT> rules = level_courses();
    const CImage upright = whole(upright_);
    MovedRules moved{.wiped = whole(level_), .drawn = CImage(page_.size(), {}, 1)};
    for (const tagRECT& part : rules) moved.wiped.FillRect(&part, 1);
    const CImage crossing = without(page_, moved.wiped);
    const CImage letters = without(crossing, upright);
    const Contacts contacts = contacts_of(rules, letters);
    const int touching = contacts.above + contacts.below;
    if (touching < least_touching * text_height_ || contacts.across > most_across * touching) {
      CImage all = upright;
      OrImgs(all, whole(level_));
      return {.wiped = without(seams_beside(all), level_.passages), .drawn = {}};
    }
    CImage near_letters = letters;
    for (int i = 0; i < clearance_beside_letters; ++i) ImgDilatation8(near_letters);

    const bool letters_stand = contacts.above >= contacts.below;
    const int way = static_cast<int>(std::lround(way_from_letters * text_height_)) * (letters_stand ? 1 : -1);
    moved.drawn.paste(0, way, upright_.ink, page_.bounds());  // so that they still meet
    for (const tagRECT& part : rules) {
      const tagRECT kept = part_of_letters(part, crossing, letters_stand);
      moved.wiped.FillRect(&kept, 0);
      const tagRECT place = part.moved(0, way);
      if (!has_ink(near_letters, place)) moved.drawn.FillRect(&place, 1);
    }
    OrImgs(moved.wiped, seams_beside(upright));
    return moved;
  }

 private:
  static tagRECT mirrored(const tagRECT& box) { return {box.top, box.left, box.bottom, box.right}; }

  static CImage whole(const Ruling& ruling) {
    CImage rules = ruling.ink;
    OrImgs(rules, ruling.footholds);
    return rules;
  }

  // For areas of a few pixels.
  static bool has_ink(const CImage& image, const tagRECT& area) {
    for (int y = area.top; y < area.bottom; ++y) {
      for (int x = area.left; x < area.right; ++x) {
        if (image.GetPixel(x, y) == 1) return true;
      }
    }
    return false;
  }
  static bool has_ink_above(const CImage& image, const tagRECT& part) {
    return image.GetPixel(part.left, part.top - 1) == 1;
  }
  static bool has_ink_below(const CImage& image, const tagRECT& part) {
    return image.GetPixel(part.left, part.bottom) == 1;
  }

  // Of all level rules, a column of pixels at a time.
  std::vector<tagRECT> level_courses() const {
    std::vector<tagRECT> courses;
    for (const Line& line : level_.lines) {
      for (const tagRECT& part : line.course()) courses.push_back(mirrored(part));
    }
    return courses;
  }

  // Columns of pixels where letters touch level rules.
  struct Contacts {
    int above = 0;
    int below = 0;
    int across = 0;
  };
  static Contacts contacts_of(std::span<const tagRECT> rules, const CImage& letters) {
    Contacts contacts;
    for (const tagRECT& part : rules) {
      const bool above = has_ink_above(letters, part);
      const bool below = has_ink_below(letters, part);
      contacts.above += above && !below;
      contacts.below += below && !above;
      contacts.across += above && below;
    }
    return contacts;
  }

  // What crosses a rule owns all of that place, and a letter that ends there half: a full stop may hardly show.
  static tagRECT part_of_letters(const tagRECT& part, const CImage& crossing, bool letters_stand) {
    const bool above = has_ink_above(crossing, part);
    const bool below = has_ink_below(crossing, part);
    if (above && below) return part;
    tagRECT half = part;
    if (letters_stand && above) {
      half.bottom = half.top + part.height() / 2;
    } else if (!letters_stand && below) {
      half.top = half.bottom - part.height() / 2;
    } else {
      half.bottom = half.top;
    }
    return half;
  }

  CImage seams_beside(const CImage& rules) const {
    const Components rest(without(page_, rules));
    CImage letters(page_.size(), {}, 1);
    rest.paint(letters, true, [&](const Component& shape) { return has_size_of_letter(shape.box); });
    CImage beside = rules;
    ImgDilatation8(beside);
    CImage seams = letters;
    ImgDilatation8(letters);
    AndImgs(seams, beside);
    AndImgs(letters, rules);
    OrImgs(seams, letters);
    return without(std::move(seams), upright_.passages);
  }

  bool has_size_of_letter(const tagRECT& box) const {
    return 2 * box.height() >= text_height_ && box.height() <= 3 * text_height_ && box.width() <= 4 * text_height_;
  }

  // By number. A woven or hatched surface in a picture has pieces of the same size, but no words.
  std::vector<bool> which_are_letters(const Components& shapes) const {
    std::vector<tagRECT> boxes;
    for (const Component& shape : shapes) boxes.push_back(shape.box);
    std::vector<bool> are_letters = stand_in_words(boxes);
    for (std::size_t i = 0; i < boxes.size(); ++i) are_letters[i] = are_letters[i] && has_size_of_letter(boxes[i]);
    return are_letters;
  }

  // The share of the letters that lie on both sides of a line. Text in a table may touch a rule, but from one side.
  double crossed_share(const Ruling& ruling, const Components& rest, const std::vector<bool>& are_letters,
                       bool is_mirrored) const {
    int letters = 0;
    for (int number = 0; number < rest.size(); ++number)
      letters += are_letters[number] && ruling.area.overlaps(rest[number].box);
    std::set<int> crossed;
    const int reach = text_height_ / 8 + 1;
    for (const Line& line : ruling.lines) {
      for (const Crossing& crossing : line.crossings()) {
        const int y = (crossing.first_row + crossing.end_row) / 2;
        const int number = is_mirrored ? rest.at(y, crossing.x) : rest.at(crossing.x, y);
        if (number < 0 || !are_letters[number]) continue;
        const tagRECT box = is_mirrored ? mirrored(rest[number].box) : rest[number].box;
        if (box.left < crossing.x - reach && box.right > crossing.x + reach) crossed.insert(number);
      }
    }
    if (std::ssize(crossed) < least_crossed_letters) return 0;
    return static_cast<double>(crossed.size()) / letters;
  }

  // What is left of a line between the letters would pass for points and dashes.
  CImage with_scraps(CImage ruling, const Components& rest) const {
    CImage letters(page_.size(), {}, 1);
    rest.paint(letters, true, [&](const Component& shape) { return has_size_of_letter(shape.box); });
    CImage near_ruling = ruling;
    ImgDilatation8(near_ruling);
    const int largest = static_cast<int>(largest_scrap * text_height_);
    const int reach = static_cast<int>(dot_reach * text_height_);
    rest.paint(ruling, true, [&](const Component& shape) {
      const tagRECT around = shape.box.grown(reach, reach);
      return std::max(shape.box.width(), shape.box.height()) <= largest &&
             ImageHistogram(near_ruling, &shape.box)[1] > 0 && ImageHistogram(letters, &around)[1] == 0;
    });
    return ruling;
  }

  const CImage& page_;
  const int text_height_;
  Ruling upright_;
  Ruling level_;
};

// The frame of a page has room for all its letters, but neither their ink nor their outlines. The outline of a bare
// line goes round its box.
double most_letters_held(const Component& shape, double text_height) {
  const tagRECT& box = shape.box;
  if (2 * std::min(box.width(), box.height()) < text_height) return 0;
  const double square = text_height * text_height;
  const double by_room = densest_print * static_cast<double>(box.area()) / square;
  const double by_ink = static_cast<double>(shape.area) / (least_ink * square);
  const double outline_of_letters = static_cast<double>(shape.perimeter) - 2.0 * (box.width() + box.height());
  return std::min({by_room, by_ink, outline_of_letters / (least_outline * text_height)});
}

// A dithered picture, whose rows of dots could be followed in any direction.
bool is_grain(const Component& shape, int text_height) {
  return std::min(shape.box.width(), shape.box.height()) >= shortest_line * text_height &&
         static_cast<double>(shape.perimeter * text_height) > most_outline * static_cast<double>(shape.box.area());
}

}  // namespace

bool free_letters_from_thin_lines(CImage& page, const Components& ink, int text_height) {
  const auto may_hold_lines = [&](const Component& shape) {
    return std::max(shape.box.width(), shape.box.height()) >= shortest_line * text_height &&
           shape.stroke_width() <= thickest_line * text_height && !is_grain(shape, text_height);
  };
  double most_freed = 0;
  for (const Component& shape : ink) {
    if (may_hold_lines(shape)) most_freed += most_letters_held(shape, text_height);
  }
  if (most_freed < least_crossed_letters) return false;
  const int free_before = letters_in_words(mark_boxes(ink));
  const double worth_freeing = least_gain * free_before + least_crossed_letters;
  if (free_before + most_freed < worth_freeing) return false;

  const bool is_grey = page.bits_per_pixel() == 8;
  CImage visible = is_grey ? ImageCutThreshold(page, faintest_line) : page;
  for (const Component& shape : ink) {
    if (is_grain(shape, text_height)) visible.FillRect(&shape.box, 0);
  }
  const ThinLines lines(visible, text_height);
  CImage wiped = lines.on_paper();
  MovedRules table;
  if (wiped.empty()) {
    table = lines.of_table();
    wiped = table.wiped;
  } else if (is_grey) {
    const CImage letters = without(visible, wiped);
    ImgDilatation8(wiped);
    wiped = without(std::move(wiped), letters);
  }
  if (wiped.empty()) return false;
  // The faint pattern on a slide's ground crosses the letters too, but does not join them.
  if (letters_in_words(mark_boxes(Components(without(visible, wiped)))) < worth_freeing) return false;
  const auto paint = [&](const CImage& mask, int value) {
    const RunTable runs(mask);
    for (int y = runs.top(); y < runs.bottom(); ++y) {
      for (const PixelRun& run : runs.row(y)) {
        const tagRECT span{run.start, y, run.end, y + 1};
        page.FillRect(&span, value);
      }
    }
  };
  paint(wiped, is_grey ? 255 : 0);
  if (!table.drawn.empty()) paint(table.drawn, is_grey ? 0 : 1);
  return true;
}

}  // namespace zelk
