// Each row of pixels crosses the strokes of a hatching, or the dots of a pattern, at even steps. So do the stems of an
// "mmm", but only over the height of a letter.
#include "host/page/preparation/hatching.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <numeric>
#include <optional>
#include <ranges>
#include <span>
#include <utility>
#include <vector>

#include "host/image/components.h"
#include "host/image/image_ops.h"
#include "host/image/morphology.h"
#include "host/page/preparation/even_strokes.h"
#include "host/page/preparation/flatten.h"
#include "host/page/preparation/pale_hatching.h"

namespace zelk {
namespace {

constexpr double finest_step = 5.5;  // in pixels; finer ones are tints, in which letters are printed, too
constexpr double fewest_steps_down = 4;
constexpr double palest_stroke = 0.85;  // of the page's white

// Every so many rows or columns of the page, the columns laid level.
CImage sampled_rows(const CImage& page, int step) {
  CImage sample({page.width(), page.height() / step}, {}, page.bits_per_pixel());
  for (int y = 0; y < sample.height(); ++y) sample.paste(0, y, page, {0, y * step, page.width(), y * step + 1});
  return sample;
}

CImage sampled_columns(const CImage& page, int step) {
  CImage sample({page.height(), page.width() / step}, {}, page.bits_per_pixel());
  const bool is_grey = page.bits_per_pixel() == 8;
  constexpr int rows_at_once = 64;  // or each pixel would be written to another place of the memory
  for (int top = 0; top < page.height(); top += rows_at_once) {
    const int bottom = std::min(top + rows_at_once, page.height());
    for (int x = 0; x < sample.height(); ++x) {
      std::uint8_t* column = sample.row(x);
      const std::uint8_t* pixel = page.row(top) + (is_grey ? x * step : 0);
      for (int y = top; y < bottom; ++y, pixel += page.bytes_per_line()) {
        if (is_grey) {
          column[y] = *pixel;
        } else if (bit_at(pixel, x * step)) {
          set_bit(column, y);
        }
      }
    }
  }
  return sample;
}

// Whether even stretches lie below each other. Few pages have any, and the others should cost little.
bool has_even_rows(const CImage& sample, int text_height, std::ptrdiff_t fewest) {
  constexpr int fewest_rows = 3;
  constexpr int highest_gap = 3;  // between rows of dots
  struct Stretch {
    int from;
    int to;
    int y;
    int rows;
  };
  std::vector<Stretch> found;
  bool has_enough = false;
  for (int y = 0; y < sample.height() && !has_enough; ++y) {
    std::erase_if(found, [&](const Stretch& stretch) { return y - stretch.y > highest_gap; });
    const std::vector<PixelRun> runs = GetRuns(sample, y, 0, sample.width());
    for_each_even_stretch(runs, widest_step(text_height), fewest, [&](const auto& strokes) {
      Stretch stretch{strokes.front().start, strokes.back().end, y, 1};
      for (const Stretch& other : found) {
        if (other.y < y && other.from < stretch.to && stretch.from < other.to)
          stretch.rows = std::max(stretch.rows, other.rows + 1);
      }
      has_enough |= stretch.rows >= fewest_rows;
      found.push_back(stretch);
    });
  }
  return has_enough;
}

struct Hatching {
  CImage even_strokes;
  CImage strokes;  // also where they go on alone
  CImage ground;
  CImage tints;           // too fine for a hatching, whatever they look like along the other axis
  CImage likely_letters;  // the grounds of which many strokes are short pieces of larger shapes

  void leave(CImage places) {
    places.InvertRect();
    for (CImage* image : {&even_strokes, &strokes, &ground}) AndImgs(*image, places);
  }

  // A hatching is even along both axes, the letters of like lines only along one.
  void leave_letters_outside(const CImage& other_ground) {
    const Components places(likely_letters);
    std::vector<std::int64_t> shared(places.size());
    places.for_each_run(
        [&](int place, int y, const PixelRun& run) { shared[place] += ink_under(other_ground, y, run); });
    CImage letters(likely_letters.size(), {}, 1);
    places.for_each_run([&](int place, int y, const PixelRun& run) {
      if (4 * shared[place] < places[place].area) fill_bits(letters.row(y), run.start, run.end, true);
    });
    leave(std::move(letters));
  }
};

// The strokes that cross the rows of `ink`.
class CrossingStrokes {
 public:
  CrossingStrokes(const CImage& ink, int text_height)
      : runs_(ink),
        are_strokes_(runs_.size()),
        ground_(ink.size(), {}, 1),
        tints_(ground_),
        longest_piece_(widest_step(text_height)) {
    std::vector<EvenStretch> stretches = even_stretches(widest_step(text_height));
    for (const EvenStretch& stretch : stretches) {
      fill_bits(ground_.row(stretch.y), stretch.strokes.front().start, stretch.strokes.back().end, true);
    }
    close_downwards(ground_, highest_gap(text_height));
    wipe_chance_grounds(stretches, text_height);
    if (stretches.empty()) return;
    // All shapes of a page take long to find, and few pages need them.
    shapes_.emplace(ink);
    wipe_figures(stretches, *shapes_, text_height);
    for (const auto& [y, strokes] : stretches) {
      const auto first = are_strokes_.begin() + (strokes.data() - &runs_[0]);
      std::fill(first, first + std::ssize(strokes), true);
    }
  }

  bool any() const { return std::ranges::find(are_strokes_, true) != are_strokes_.end(); }

  Hatching found() && {
    Hatching result{
        .even_strokes = drawn(), .strokes = {}, .ground = {}, .tints = std::move(tints_), .likely_letters = {}};
    result.likely_letters = grounds_of_letters(result.even_strokes);
    for (int y = 1; y < ground_.height(); ++y) follow(y - 1, y);
    for (int y = ground_.height() - 1; y > 0; --y) follow(y, y - 1);
    result.strokes = drawn();
    result.ground = std::move(ground_);
    return result;
  }

 private:
  struct EvenStretch {
    int y;
    std::span<const PixelRun> strokes;
  };

  std::vector<EvenStretch> even_stretches(int widest_step) const {
    std::vector<EvenStretch> found;
    for (int y = runs_.top(); y < runs_.bottom(); ++y) {
      for_each_even_stretch(runs_.row(y), widest_step, fewest_strokes, [&](std::span<const PixelRun> strokes) {
        found.push_back({y, strokes});
      });
    }
    return found;
  }

  static int highest_gap(int text_height) { return 6 * text_height / 10; }

  // Figures of a table stand in even steps, too, and so do stems, but only over a letter or two.
  void wipe_chance_grounds(std::vector<EvenStretch>& stretches, int text_height) {
    if (stretches.empty()) return;
    constexpr double least_evenness = 0.35;
    const Components places(ground_);
    struct Evenness {
      std::int64_t area = 0;  // which even strokes take up, with the gaps between them
      std::int64_t steps = 0;
    };
    std::vector<Evenness> evenness(places.size());
    for (const auto& [y, strokes] : stretches) {
      Evenness& place = evenness[places.at(strokes.front().start, y)];
      place.area += strokes.back().start - strokes.front().start;
      place.steps += std::ssize(strokes) - 1;
    }
    places.for_each_run([&](int number, int y, const PixelRun& run) {
      const auto& [area, steps] = evenness[number];
      const Component& place = places[number];
      const double step = static_cast<double>(area) / static_cast<double>(steps);
      if (step < finest_step) fill_bits(tints_.row(y), run.start, run.end, true);
      if (step < finest_step || place.box.height() < std::max(1.5 * text_height, fewest_steps_down * step) ||
          static_cast<double>(area) < least_evenness * static_cast<double>(place.area)) {
        fill_bits(ground_.row(y), run.start, run.end, false);
      }
    });
    leave_those_on_ground(stretches);
  }

  void leave_those_on_ground(std::vector<EvenStretch>& stretches) const {
    std::erase_if(stretches, [&](const EvenStretch& stretch) {
      return !bit_at(ground_.row(stretch.y), stretch.strokes.front().start);
    });
  }

  // Lines of closely set figures leave gaps, too, but figures are higher than the gaps between them. The dots of a
  // pattern are not, and strokes only end where a letter parts them.
  void wipe_figures(std::vector<EvenStretch>& stretches, const Components& shapes, int text_height) {
    constexpr double least_filled = 0.78;  // most tables of zeros have 0.35 to 0.77, and hatchings 0.8 and more
    const int highest_flaw = text_height / 6;
    struct Above {
      int end;
      tagRECT shape;  // the lowest, which is a dot or else a stroke
    };
    std::vector<Above> above(ground_.width(), Above{-highest_gap(text_height) - 1, {}});
    CImage filled(ground_.size(), {}, 1);
    for (const auto& [y, strokes] : stretches) {
      const auto shape_of = [&](const PixelRun& stroke) { return shapes[shapes.at(stroke.start, y)].box; };
      const tagRECT shape = std::ranges::min(strokes | std::views::transform(shape_of), {}, &tagRECT::height);
      for (int x = strokes.front().start; x < strokes.back().end; ++x) {
        const auto [end, other] = above[x];
        const bool are_dots = 2 * std::max(shape.height(), other.height()) <= 3 * (shape.top - other.bottom);
        const bool go_on =
            y - end <= highest_flaw || (y - end <= highest_gap(text_height) && (are_dots || shape == other));
        for (int row = go_on ? end : y; row <= y; ++row) set_bit(filled.row(row), x);
        above[x] = {y + 1, shape};
      }
    }
    const Components places(ground_);
    std::vector<std::int64_t> areas(places.size());
    places.for_each_run([&](int number, int y, const PixelRun& run) { areas[number] += ink_under(filled, y, run); });
    places.for_each_run([&](int number, int y, const PixelRun& run) {
      if (static_cast<double>(areas[number]) < least_filled * static_cast<double>(places[number].area))
        fill_bits(ground_.row(y), run.start, run.end, false);
    });
    leave_those_on_ground(stretches);
  }

  // The strokes of a hatched table hang together with its rules, and the dots of a pattern are smaller than letters.
  CImage grounds_of_letters(const CImage& even_strokes) const {
    const int highest_letter = 2 * longest_piece_;
    const int largest_dot = longest_piece_ / 2;
    const Components places(ground_);
    const Components pieces(even_strokes);
    struct Ink {
      std::int64_t all = 0;
      std::int64_t of_letters = 0;
    };
    std::vector<Ink> ink(places.size());
    pieces.for_each_run([&](int number, int y, const PixelRun& run) {
      const tagRECT& piece = pieces[number].box;
      const tagRECT& shape = (*shapes_)[shapes_->at(run.start, y)].box;
      const bool is_letter = std::max(piece.width(), piece.height()) < longest_piece_ &&
                             std::max(shape.width(), shape.height()) > largest_dot &&
                             std::min(shape.width(), shape.height()) < highest_letter;  // an underline may join them
      Ink& of_place = ink[places.at(run.start, y)];
      of_place.all += run.length();
      if (is_letter) of_place.of_letters += run.length();
    });
    CImage found(ground_.size(), {}, 1);
    places.for_each_run([&](int place, int y, const PixelRun& run) {
      if (5 * ink[place].of_letters > 2 * ink[place].all) fill_bits(found.row(y), run.start, run.end, true);
    });
    return found;
  }

  CImage drawn() const {
    CImage result(ground_.size(), {}, 1);
    for (int y = 0; y < result.height(); ++y) {
      for (int run = runs_.first_of(y); run < runs_.first_of(y + 1); ++run) {
        if (are_strokes_[run]) fill_bits(result.row(y), runs_[run].start, runs_[run].end, true);
      }
    }
    return result;
  }

  // Between a label and a frame there may be too few strokes to tell them by their steps.
  void follow(int from_row, int to_row) {
    constexpr int greatest_shift = 2;
    int from = runs_.first_of(from_row);
    const int end = runs_.first_of(from_row + 1);
    for (int to = runs_.first_of(to_row); to < runs_.first_of(to_row + 1); ++to) {
      while (from < end && runs_[from].start < runs_[to].start - greatest_shift) ++from;
      for (int i = from; i < end && runs_[i].start <= runs_[to].start + greatest_shift; ++i) {
        if (are_strokes_[i] && std::abs(runs_[i].length() - runs_[to].length()) <= 1) are_strokes_[to] = true;
      }
    }
  }

  const RunTable runs_;
  std::vector<bool> are_strokes_;
  CImage ground_;
  CImage tints_;
  const int longest_piece_;
  std::optional<Components> shapes_;  // of the ink, if there may be a hatching
};

std::optional<Hatching> hatching_of(const CImage& ink, int text_height) {
  const CImage turned_ink = transposed(ink);
  CrossingStrokes across_rows(ink, text_height);
  CrossingStrokes across_columns(turned_ink, text_height);
  if (!across_rows.any() && !across_columns.any()) return std::nullopt;
  Hatching found = std::move(across_rows).found();
  Hatching level = std::move(across_columns).found();
  level.leave(transposed(found.tints));
  found.leave(transposed(level.tints));
  const CImage ground = transposed(found.ground);
  found.leave_letters_outside(transposed(level.ground));
  level.leave_letters_outside(ground);
  OrImgs(found.even_strokes, transposed(level.even_strokes));
  OrImgs(found.strokes, transposed(level.strokes));
  OrImgs(found.ground, transposed(level.ground));
  spare_frames(found.strokes, found.even_strokes, ink, text_height);
  return found;
}

// On a ground whose strokes are paler than its letters, shades tell one from the other. Leaves the other strokes.
void lighten_pale_grounds(CImage& grey, int white, Hatching& hatching, int text_height) {
  close_downwards(hatching.ground, 3 * text_height / 2);  // letters on the ground part its strokes
  const Components grounds(hatching.ground);
  const int darkest_stroke = white / 3;
  const CImage rules = long_strokes(ImageCutThreshold(grey, darkest_stroke), 3 * text_height);
  struct Levels {
    PixelCounts of_strokes{};
    PixelCounts of_rules{};  // of a table, which may be in step with the strokes between them
  };
  std::vector<Levels> levels(grounds.size());
  grounds.for_each_run([&](int ground, int y, const PixelRun& run) {
    const std::uint8_t* row = grey.row(y);
    for (const PixelRun& stroke : GetRuns(hatching.strokes, y, run.start, run.end)) {
      for (int x = stroke.start; x < stroke.end; ++x) {
        ++(bit_at(rules.row(y), x) ? levels[ground].of_rules : levels[ground].of_strokes)[row[x]];
      }
    }
  });
  std::vector<int> shades;
  std::ranges::transform(levels, std::back_inserter(shades), [](const Levels& ground) {
    const auto pixels = [](const PixelCounts& counts) { return std::accumulate(counts.begin(), counts.end(), 0U); };
    const bool are_all_dark = pixels(ground.of_rules) > pixels(ground.of_strokes);
    return level_fractile(are_all_dark ? ground.of_rules : ground.of_strokes, 0.25);
  });
  grounds.for_each_run([&](int ground, int y, const PixelRun& run) {
    if (shades[ground] < darkest_stroke) return;
    std::uint8_t* row = grey.row(y);
    std::replace_if(
        row + run.start, row + run.end, [&](int level) { return 5 * level >= 4 * shades[ground]; },
        static_cast<std::uint8_t>(white));
    fill_bits(hatching.strokes.row(y), run.start, run.end, false);
    fill_bits(hatching.even_strokes.row(y), run.start, run.end, false);
  });
}

// The shapes that consist of strokes or are joined to them, such as a frame. Letters beside a hatching are neither.
CImage hatched_shapes(const CImage& ink, const CImage& even_strokes, int text_height) {
  const Components shapes(ink);
  std::vector<std::int64_t> covered(shapes.size());
  shapes.for_each_run(
      [&](int shape, int y, const PixelRun& run) { covered[shape] += ink_under(even_strokes, y, run); });
  CImage found(ink.size(), {}, 1);
  shapes.for_each_run([&](int shape, int y, const PixelRun& run) {
    const bool is_larger_than_letters = shapes[shape].box.height() > 2 * text_height;
    if (2 * covered[shape] >= shapes[shape].area || (covered[shape] > 0 && is_larger_than_letters)) {
      fill_bits(found.row(y), run.start, run.end, true);
    }
  });
  return found;
}

// With the crumbs that are left between the strokes, a frame and the letters.
void wipe_strokes(CImage& page, int white, const CImage& ink, const Hatching& hatching, int text_height) {
  CImage wiped = hatched_shapes(ink, hatching.even_strokes, text_height);
  CImage rest = wiped;
  for (int y = 0; y < rest.height(); ++y) {
    for (const PixelRun& stroke : GetRuns(hatching.strokes, y, 0, wiped.width())) {
      fill_bits(rest.row(y), stroke.start, stroke.end, false);
    }
  }
  Components(rest).paint(rest, false, [&](const Component& piece) {
    const auto [shorter, longer] = std::minmax({piece.box.width(), piece.box.height()});
    return 5 * shorter <= 2 * text_height && longer <= 6 * text_height;
  });
  XorImgs(wiped, rest);
  if (page.bits_per_pixel() == 1) {
    XorImgs(page, wiped);
    return;
  }
  for (int y = 0; y < page.height(); ++y) {
    for (const PixelRun& run : GetRuns(wiped, y, 0, wiped.width())) {
      std::fill(page.row(y) + run.start, page.row(y) + run.end, static_cast<std::uint8_t>(white));
    }
  }
}

}  // namespace

void wipe_hatching(EditedPage page, int text_height) {
  const bool is_grey = page->bits_per_pixel() == 8;
  const int white = is_grey ? page_white(*page) : 0;
  const auto share_of_white = [&](double share) { return static_cast<int>(share * white); };
  const int palest = share_of_white(palest_stroke);
  const auto ink_of = [&](const CImage& image) { return is_grey ? ImageCutThreshold(image, palest) : image; };
  const int sample_step = std::max(1, 2 * text_height / 5);
  const CImage rows = sampled_rows(*page, sample_step);
  const CImage columns = sampled_columns(*page, sample_step);
  const auto may_be_hatched = [&](auto ink_of_sample, std::ptrdiff_t fewest) {
    return has_even_rows(ink_of_sample(rows), text_height, fewest) ||
           has_even_rows(ink_of_sample(columns), text_height, fewest);
  };
  if (!may_be_hatched(ink_of, fewest_strokes)) return;
  if (is_grey) {
    // Thin frames are darker than most strokes, and stay whole at the first. Only the second parts fine letters from
    // strokes that are nearly as dark.
    for (const double darkest_stroke : {0.3, 0.2}) {
      const StrokeLevels levels{share_of_white(darkest_stroke), palest};
      if (may_be_hatched([&](const CImage& sample) { return pale_strokes(sample, levels); }, fewest_pale_strokes))
        wipe_pale_hatching(page, levels, white, text_height);
    }
  }
  const CImage ink = ink_of(*page);
  std::optional<Hatching> hatching = hatching_of(ink, text_height);
  if (!hatching || ImageHistogram(hatching->strokes)[1] == 0) return;
  // Plans are drawn or copied in clear lines. The dots of worn print on grainy paper can stand in step as well.
  if (is_grey && has_grain(*page, text_height)) return;
  if (is_grey) lighten_pale_grounds(page.change(), white, *hatching, text_height);
  wipe_strokes(page.change(), white, ink, *hatching, text_height);
}

}  // namespace zelk
