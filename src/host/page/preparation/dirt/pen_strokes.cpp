// A ring round a word joins the words beside it, and all that it touches or holds would pass for a drawing. So each
// thin stroke is followed from row to row, straight on through the letters that it crosses, and wiped off between them.
// Flat strokes are followed in the same way from column to column.
#include "host/page/preparation/dirt/pen_strokes.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <iterator>
#include <map>
#include <optional>
#include <set>
#include <span>
#include <utility>
#include <vector>

#include "host/image/image_ops.h"
#include "host/image/runs.h"
#include "host/image/text_measures.h"
#include "host/page/preparation/page_scale.h"

namespace zelk {
namespace {

// In pixels.
constexpr int shortest_stroke = 17 * usual_text_height / 10;  // brackets are shorter
constexpr int thickest_pen = usual_text_height / 4;
constexpr double thickest_pen_of_ring = 0.4 * usual_text_height;  // round the small print of a receipt
constexpr int broadest_run = usual_text_height / 2;               // of a slanting stroke
constexpr int longest_stroke_crossing = usual_text_height;
constexpr double max_stroke_stray = 1.5;  // from the way that the stroke was going

constexpr double min_slant = 0.12;           // across for each pixel down
constexpr double max_upright = 0.6;          // of its length
constexpr double min_stroke_followed = 0.5;  // the rest lies in letters
constexpr double densest_drawing = 0.35;
constexpr double min_text_inside = 0.06;
constexpr double min_text_in_ring = 0.1;
constexpr double min_text_around = 0.12;
constexpr double min_text_beside_stroke = 0.1;

constexpr int min_letters_in_line = 3;

// One run of ink in each row that it goes through.
class Stroke {
 public:
  Stroke(int row, const PixelRun& run) { add(row, run); }

  void add(int row, const PixelRun& run) {
    if (!letters_.empty()) settle_contact(row, run);
    rows_.push_back(row);
    runs_.push_back(run);
  }
  // `run` is a letter that the stroke meets.
  void pass(const PixelRun& run) { letters_.push_back(run); }

  int last_row() const { return rows_.back(); }
  int crossing() const { return static_cast<int>(letters_.size()); }
  int length() const { return last_row() - rows_.front() + 1; }

  double expected_centre(int row) const {
    constexpr std::size_t memory = 10;
    const std::size_t last = runs_.size() - 1;
    const std::size_t earlier = last - std::min(last, memory);
    if (earlier == last) return centre(last);
    const double slope = (centre(last) - centre(earlier)) / (rows_[last] - rows_[earlier]);
    return centre(last) + slope * (row - rows_[last]);
  }

  bool may_go_on_with(int row, const PixelRun& run) const {
    return run.length() <= std::min(broadest_run, 2 * runs_.back().length() + 2) &&
           std::abs((run.start + run.end) / 2.0 - expected_centre(row)) <= max_stroke_stray + run.length() / 4.0;
  }

  tagRECT box() const {
    tagRECT box;
    for (std::size_t i = 0; i < runs_.size(); ++i) box |= tagRECT{runs_[i].start, rows_[i], runs_[i].end, rows_[i] + 1};
    return box;
  }

  bool is_drawn_by_hand() const {
    return length() >= shortest_stroke && std::ssize(runs_) >= min_stroke_followed * length() && !is_mostly_upright();
  }
  bool is_slanting() const { return box().width() - runs_.front().length() >= min_slant * length(); }

  // `is_mirrored` when it was followed on the mirror image of `image`.
  void wipe_off(CImage& image, bool is_mirrored) const {
    const auto wipe = [&](int row, const PixelRun& run) {
      const tagRECT piece{run.start, row, run.end, row + 1};
      const tagRECT place = is_mirrored ? piece.transposed() : piece;
      image.ClearRect(&place);
    };
    for (std::size_t i = 0; i < runs_.size(); ++i) wipe(rows_[i], runs_[i]);
    for (const auto& [row, run] : contacts_) wipe(row, run);
  }

  // What follows the first letter below `top` is more likely its stem.
  void wipe_off_to_first_letter(CImage& image, int top) const {
    for (std::size_t i = 0; i < runs_.size(); ++i) {
      if (i > 0 && rows_[i - 1] >= top && rows_[i] != rows_[i - 1] + 1) return;
      fill_bits(image.row(rows_[i]), runs_[i].start, runs_[i].end, false);
    }
  }

 private:
  double centre(std::size_t i) const { return (runs_[i].start + runs_[i].end) / 2.0; }

  // A ruling line may run on into the arm of a letter.
  bool is_mostly_upright() const {
    std::vector<int> starts;
    for (const PixelRun& run : runs_) starts.push_back(run.start);
    std::ranges::sort(starts);
    const auto span = static_cast<std::size_t>(max_upright * static_cast<double>(starts.size()));
    for (std::size_t i = 0; i + span < starts.size(); ++i) {
      if (starts[i + span] - starts[i] <= 2) return true;
    }
    return false;
  }

  // Where the stroke only touched the side of a letter, it is parted from it. Where it crossed, the letter stays whole.
  void settle_contact(int row, const PixelRun& run) {
    const PixelRun before = runs_.back();
    const int steps = row - last_row();
    std::vector<Contact> contacts;
    bool on_left = true;
    bool on_right = true;
    for (int step = 1; step < steps; ++step) {
      const PixelRun& letter = letters_[step - 1];
      const int start = std::max(before.start + (run.start - before.start) * step / steps, letter.start);
      const int end = std::min(before.end + (run.end - before.end) * step / steps, letter.end);
      on_left = on_left && start <= letter.start + 1;
      on_right = on_right && end >= letter.end - 1;
      if (start < end) contacts.push_back({last_row() + step, {start, end}});
    }
    if (on_left || on_right) contacts_.insert(contacts_.end(), contacts.begin(), contacts.end());
    letters_.clear();
  }

  struct Contact {
    int row;
    PixelRun run;
  };

  std::vector<int> rows_;
  std::vector<PixelRun> runs_;
  std::vector<PixelRun> letters_;  // in the rows since the last run
  std::vector<Contact> contacts_;
};

// The next row of ink; a run belongs to the oldest stroke that reaches it.
struct StrokeRow {
  int y;
  std::span<const PixelRun> runs;
  std::vector<bool> is_taken = std::vector<bool>(runs.size());
};

// False where the stroke ends.
bool go_on(Stroke& stroke, StrokeRow& row) {
  const double centre = stroke.expected_centre(row.y);
  const auto first = std::ranges::lower_bound(row.runs, centre - max_stroke_stray, {}, &PixelRun::end);
  for (auto run = first; run != row.runs.end() && run->start <= centre + max_stroke_stray; ++run) {
    const auto number = run - row.runs.begin();
    if (!row.is_taken[number] && stroke.may_go_on_with(row.y, *run)) {
      row.is_taken[number] = true;
      stroke.add(row.y, *run);
      return true;
    }
    if (run->start <= centre && centre <= run->end && stroke.crossing() < longest_stroke_crossing) {
      stroke.pass(*run);
      return true;
    }
  }
  return false;
}

// The strokes that go down rather than across.
std::vector<Stroke> strokes_down(const CImage& drawings) {
  const RunTable table(drawings);
  std::vector<Stroke> found;
  std::vector<Stroke> open;
  for (int y = table.top(); y < table.bottom(); ++y) {
    StrokeRow row{.y = y, .runs = table.row(y)};
    std::vector<Stroke> still_open;
    for (Stroke& stroke : open) {
      if (go_on(stroke, row)) {
        still_open.push_back(std::move(stroke));
      } else if (stroke.is_drawn_by_hand()) {
        found.push_back(std::move(stroke));
      }
    }
    for (std::size_t i = 0; i < row.runs.size(); ++i) {
      if (!row.is_taken[i] && row.runs[i].length() <= broadest_run) still_open.emplace_back(y, row.runs[i]);
    }
    open = std::move(still_open);
  }
  std::ranges::copy_if(open, std::back_inserter(found), &Stroke::is_drawn_by_hand);
  return found;
}

bool is_thin_drawing(const Component& shape, double thickest = thickest_pen) {
  const auto [shorter, longer] = std::minmax({shape.box.width(), shape.box.height()});
  return longer >= shortest_stroke && 2 * shorter >= 3 * usual_text_height && shape.density() <= densest_drawing &&
         shape.stroke_width() <= thickest;
}

// The letters that stand in rows.
std::vector<tagRECT> letters_among(const std::vector<tagRECT>& marks) {
  std::vector<tagRECT> letters = letter_boxes(marks);
  std::erase_if(letters, [](const tagRECT& letter) { return letter.height() >= shortest_stroke; });
  return letters;
}

CImage painted(const std::vector<tagRECT>& boxes, ImageSize size) {
  CImage image(size, {}, 1);
  for (const tagRECT& box : boxes) image.FillRect(&box, 1);
  return image;
}

// By area. A large thin initial has no letters among its strokes, and a sketch set into the text only a few labels.
double text_inside(const tagRECT& shape, const std::vector<tagRECT>& marks) {
  std::int64_t area = 0;
  for (const tagRECT& mark : marks) {
    if (2 * mark.height() >= usual_text_height && mark.height() < shortest_stroke && mark != shape)
      area += (mark & shape).area();
  }
  return static_cast<double>(area) / static_cast<double>(shape.area());
}

// The stroke of a large "%" has its rings inside its box, as a pen's has text. Without it "32.37%" would be
// "32.37°0". But it stands beside a figure as high, which holds nothing.
bool is_in_large_print(const tagRECT& shape, const std::vector<tagRECT>& marks) {
  const int max_step = shape.height() / 6;
  return std::ranges::any_of(marks, [&](const tagRECT& mark) {
    const bool is_level =
        std::abs(mark.top - shape.top) <= max_step && std::abs(mark.bottom - shape.bottom) <= max_step;
    return is_level && mark != shape && mark.width() <= mark.height() &&
           mark.grown(shape.height() / 2, 0).overlaps(shape) && text_inside(mark, marks) < min_text_inside;
  });
}

// Little text stands round the total of a receipt, but it fills the ring that a pen drew round it. The corner of a
// drawing with text beside its sides is higher.
bool is_ring(const Component& shape, const std::vector<tagRECT>& marks) {
  constexpr int max_lines = 6;
  if (shape.box.height() > max_lines * usual_text_height || !is_thin_drawing(shape, thickest_pen_of_ring)) return false;
  const bool is_thick = shape.stroke_width() > thickest_pen;
  const int covered = is_thick ? static_cast<int>(shape.stroke_width()) : 0;  // and no room for text
  const auto room = static_cast<double>(shape.box.grown(-covered, -covered).area());
  return text_inside(shape.box, marks) * static_cast<double>(shape.box.area()) >= min_text_in_ring * room;
}

// As a "Q" does, and no stroke that begins beside a letter and runs on below the word.
bool has_bowl(const CImage& shapes, const tagRECT& box) {
  return std::ranges::any_of(Components(shapes, false, &box), [&](const Component& hole) {
    const bool is_enclosed = hole.box.left > box.left && hole.box.top > box.top && hole.box.right < box.right &&
                             hole.box.bottom < box.bottom;
    return is_enclosed && 2 * hole.box.height() >= usual_text_height && 2 * hole.box.width() >= usual_text_height;
  });
}

// The long tail of an old-style "Q" runs on under the next letters, and without it "Questo" would become "Ouesto". What
// is drawn round a word also goes over it, and a slash through it.
std::set<int> letters_with_long_tails(const Components& ink, const std::vector<tagRECT>& marks, ImageSize page) {
  std::map<int, std::vector<tagRECT>> rooms_over_tails;
  for (int number = 0; number < ink.size(); ++number) {
    const tagRECT& letter = ink[number].box;
    const bool has_size_of_letter =
        letter.height() <= 2 * usual_text_height && 2 * letter.width() <= 5 * letter.height();
    if (!has_size_of_letter || !is_thin_drawing(ink[number])) continue;
    std::vector<tagRECT>& rooms = rooms_over_tails[number];
    for (const tagRECT& mark : marks) {
      if (mark == letter || !mark.overlaps(letter)) continue;
      rooms.push_back({mark.left + mark.width() / 4, letter.top, mark.right, mark.bottom - thickest_pen / 2});
    }
  }
  std::set<int> found;
  for (const auto& [number, rooms] : rooms_over_tails) found.insert(number);
  if (found.empty()) return found;
  ink.for_each_run([&](int number, int y, const PixelRun& run) {
    const auto rooms = rooms_over_tails.find(number);
    const tagRECT piece{run.start, y, run.end, y + 1};
    if (rooms != rooms_over_tails.end() &&
        std::ranges::any_of(rooms->second, [&](const tagRECT& room) { return room.overlaps(piece); }))
      found.erase(number);
  });
  CImage shapes(page, {}, 1);
  ink.for_each_run([&](int number, int y, const PixelRun& run) {
    if (found.contains(number)) fill_bits(shapes.row(y), run.start, run.end, true);
  });
  std::erase_if(found, [&](int number) { return !has_bowl(shapes, ink[number].box); });
  return found;
}

double text_share(const CImage& letters, const tagRECT& box, int reach) {
  const tagRECT around = box.grown(reach, reach) & letters.bounds();
  return static_cast<double>(ImageHistogram(letters, &around)[1]) / static_cast<double>(around.area());
}

CImage drawings_in_text(const Components& ink, const std::vector<tagRECT>& marks, const CImage& letters,
                        const std::map<int, tagRECT>& parts_in_lines) {
  const std::set<int> tailed_letters = letters_with_long_tails(ink, marks, letters.size());
  std::vector<bool> is_in_text;
  for (const Component& shape : ink) {
    const int number = static_cast<int>(is_in_text.size());
    is_in_text.push_back(!parts_in_lines.contains(number) && !tailed_letters.contains(number) &&
                         (is_thin_drawing(shape) || is_ring(shape, marks)) &&
                         text_inside(shape.box, marks) >= min_text_inside && !is_in_large_print(shape.box, marks) &&
                         text_share(letters, shape.box, 2 * usual_text_height) >= min_text_around);
  }
  CImage drawings(letters.size(), {}, 1);
  ink.for_each_run([&](int number, int y, const PixelRun& run) {
    if (is_in_text[number]) fill_bits(drawings.row(y), run.start, run.end, true);
  });
  return drawings;
}

// A sketch may have text set into its corner, but not along its own strokes. Only `drawings` may be mirrored.
void wipe_strokes_down(CImage& page, const CImage& drawings, const CImage& letters, bool is_mirrored) {
  for (const Stroke& stroke : strokes_down(drawings)) {
    const tagRECT box = is_mirrored ? stroke.box().transposed() : stroke.box();
    if (stroke.is_slanting() && text_share(letters, box, usual_text_height) >= min_text_beside_stroke)
      stroke.wipe_off(page, is_mirrored);
  }
}

// Where a drawing reaches down into a line of text, the part of its box that lies in the line. It may hang out of the
// line, and touch the next one.
std::optional<tagRECT> part_in_line_below(const tagRECT& drawing, const std::vector<tagRECT>& letters) {
  const auto ends_in_line = [&](const tagRECT& letter) {
    const int drop = drawing.bottom - letter.bottom;
    return 2 * drop >= -usual_text_height && drop <= usual_text_height;
  };
  const tagRECT beside = drawing.grown(2 * usual_text_height, 0);
  int top = drawing.bottom;
  int letters_in_line = 0;
  for (const tagRECT& letter : letters) {
    if (!letter.overlaps(beside)) continue;
    if (ends_in_line(letter)) {
      top = std::min(top, letter.top);
      ++letters_in_line;
    } else if (letter.overlaps(drawing) && drawing.bottom - letter.top > usual_text_height / 4) {
      return std::nullopt;
    }
  }
  const bool comes_from_above = top - drawing.top >= usual_text_height;
  if (letters_in_line < min_letters_in_line || !comes_from_above) return std::nullopt;
  return tagRECT{drawing.left, top - thickest_pen / 2, drawing.right, drawing.bottom};
}

// A signature often runs into the name below it, and takes the letters that it touches with it. It is wiped off there,
// but stays as it is above. `parts` are those in a line, by the number of the drawing.
void free_lines_below_drawings(CImage& page, const Components& ink, const std::map<int, tagRECT>& parts) {
  CImage lines(page.size(), {}, 1);
  for (const auto& [number, part] : parts) lines.FillRect(&part, 1);
  CImage drawings(page.size(), {}, 1);
  ink.for_each_run([&](int number, int y, const PixelRun& run) {
    if (parts.contains(number)) fill_bits(drawings.row(y), run.start, run.end, true);
  });

  CImage rest = drawings;
  for (const Stroke& stroke : strokes_down(drawings)) {
    const tagRECT box = stroke.box();
    const auto found = std::ranges::find_if(parts, [&](const auto& part) { return part.second.overlaps(box); });
    if (found != parts.end()) stroke.wipe_off_to_first_letter(rest, found->second.top);
  }
  for (const Stroke& stroke : strokes_down(transposed(drawings))) stroke.wipe_off(rest, true);

  CImage wiped = std::move(rest);
  XorImgs(wiped, drawings);
  AndImgs(wiped, lines);
  XorImgs(page, wiped);
}

}  // namespace

void wipe_pen_strokes_in_text(EditedPage page) {
  const Components ink(page);
  const auto may_be_ring = [](const Component& shape) { return is_thin_drawing(shape, thickest_pen_of_ring); };
  if (std::ranges::none_of(ink, may_be_ring)) return;
  const std::vector<tagRECT> marks = mark_boxes(ink);
  const std::vector<tagRECT> letter_boxes = letters_among(marks);
  std::map<int, tagRECT> parts_in_lines;
  for (int number = 0; number < ink.size(); ++number) {
    if (!is_thin_drawing(ink[number])) continue;
    if (const auto part = part_in_line_below(ink[number].box, letter_boxes)) parts_in_lines[number] = *part;
  }
  if (!parts_in_lines.empty()) free_lines_below_drawings(page.change(), ink, parts_in_lines);

  CImage letters = painted(letter_boxes, page->size());
  for (const Component& shape : ink) {
    if (is_ring(shape, marks)) letters.FillRect(&shape.box, 1);
  }
  const CImage drawings = drawings_in_text(ink, marks, letters, parts_in_lines);
  if (ImageHistogram(drawings)[1] == 0) return;

  wipe_strokes_down(page.change(), drawings, letters, false);
  wipe_strokes_down(page.change(), transposed(drawings), letters, true);
}

}  // namespace zelk
