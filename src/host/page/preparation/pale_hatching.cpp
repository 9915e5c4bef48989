// Letters interrupt the steps of a hatching, and have stems at even steps themselves. So they are set aside first, by
// their shade. What is left is either even nearly everywhere, or no hatching.
#include "host/page/preparation/pale_hatching.h"

#include <algorithm>
#include <iterator>
#include <utility>
#include <vector>

#include "host/image/components.h"
#include "host/image/image_ops.h"
#include "host/image/morphology.h"
#include "host/page/preparation/even_strokes.h"
#include "host/page/preparation/flatten.h"

namespace zelk {
namespace {

CImage without_letters(CImage ink, CImage letters) {
  ImgDilatation8(letters);  // with their soft edges
  letters.InvertRect();
  AndImgs(ink, letters);
  return ink;
}

// Upright lines that are this far apart may be those of a table, but slanting ones are closer to each other than where
// they cross a row.
bool are_slanting(std::span<const PixelRun> strokes, const CImage& ink, int y) {
  const auto goes_straight_on = [&](const PixelRun& stroke) {
    const int further = y + stroke.length() + 2;
    return further < ink.height() && bit_at(ink.row(further), (stroke.start + stroke.end) / 2);
  };
  return 4 * std::ranges::count_if(strokes, goes_straight_on) < std::ssize(strokes);
}

struct EvenStrokes {
  CImage strokes;
  CImage ground;  // with the gaps between them
};

EvenStrokes even_strokes_across_rows(const CImage& ink, int text_height) {
  const int widest = widest_step(text_height);
  const CImage lines = long_upright_runs(ink, text_height / 2);  // longer than the fine parts of letters
  EvenStrokes found{CImage(ink.size(), {}, 1), CImage(ink.size(), {}, 1)};
  for (int y = 0; y < ink.height(); ++y) {
    const auto is_line = [&](const PixelRun& stroke) { return ink_under(lines, y, stroke) > 0; };
    const std::vector<PixelRun> runs = GetRuns(ink, y, 0, ink.width());
    for_each_even_stretch(runs, 3 * widest / 2, fewest_pale_strokes, [&](std::span<const PixelRun> strokes) {
      const PixelRun ground{strokes.front().start, strokes.back().end};
      if (std::ssize(strokes) < fewest_strokes && 2 * std::ranges::count_if(strokes, is_line) < std::ssize(strokes))
        return;
      if (ground.length() > widest * std::ssize(strokes) && !are_slanting(strokes, ink, y)) return;
      fill_bits(found.ground.row(y), ground.start, ground.end, true);
      for (const PixelRun& stroke : strokes) fill_bits(found.strokes.row(y), stroke.start, stroke.end, true);
    });
  }
  return found;
}

EvenStrokes even_strokes(const CImage& ink, int text_height) {
  EvenStrokes found = even_strokes_across_rows(ink, text_height);
  const EvenStrokes across_columns = even_strokes_across_rows(transposed(ink), text_height);
  OrImgs(found.strokes, transposed(across_columns.strokes));
  OrImgs(found.ground, transposed(across_columns.ground));
  return found;
}

// The places that are even but for the letters on them. Lines of pale print, such as "0.00 0.00 0.00", may be even too,
// but hardly have darker letters among them.
CImage hatched_places(const CImage& even_ground, const CImage& letters, int text_height) {
  const int widest_letter = 3 * text_height / 2;
  CImage ground = even_ground;
  close_downwards(ground, widest_letter);
  ground = transposed(ground);
  close_downwards(ground, widest_letter);
  ground = transposed(ground);
  const Components places(ground);
  struct Cover {
    std::int64_t even = 0;
    std::int64_t letters = 0;
  };
  std::vector<Cover> covers(places.size());
  places.for_each_run([&](int place, int y, const PixelRun& run) {
    covers[place].even += ink_under(even_ground, y, run);
    covers[place].letters += ink_under(letters, y, run);
  });
  places.for_each_run([&](int number, int y, const PixelRun& run) {
    const Component& place = places[number];
    const bool is_dotted_rule = 3 * place.stroke_width() < 2 * text_height;
    const bool is_hatched = 2 * std::min(place.box.width(), place.box.height()) >= 3 * text_height && !is_dotted_rule &&
                            2 * covers[number].even >= place.area &&
                            20 * covers[number].letters >= text_height * text_height;
    if (!is_hatched) fill_bits(ground.row(y), run.start, run.end, false);
  });
  return ground;
}

constexpr int coarsest_tint = 6;  // in pixels; tints had 3 to 6, and most hatchings 6.6 and more

// The dots of a fine tint, by their darker cores, as soft edges may join them.
CImage fine_dots(const CImage& grey, const StrokeLevels& levels) {
  CImage dots(grey.size(), {}, 1);
  Components(ImageCutThreshold(grey, (levels.darkest + levels.palest) / 2))
      .paint(dots, true,
             [](const Component& shape) { return std::max(shape.box.width(), shape.box.height()) < coarsest_tint; });
  return dots;
}

// A fine tint melts later. Wiped dot by dot, it would take parts of the letters with it.
void leave_out_tints(CImage& hatched, const EvenStrokes& even, const CImage& dots) {
  const Components places(hatched);
  struct Cover {
    std::int64_t even = 0;
    std::int64_t strokes = 0;
    std::int64_t dots = 0;
  };
  std::vector<Cover> covers(places.size());
  places.for_each_run([&](int place, int y, const PixelRun& run) {
    covers[place].even += ink_under(even.ground, y, run);
    covers[place].strokes += std::ssize(GetRuns(even.strokes, y, run.start, run.end));
    covers[place].dots += ink_under(dots, y, run);
  });
  places.for_each_run([&](int place, int y, const PixelRun& run) {
    const Cover& cover = covers[place];
    const bool is_tint = cover.even < coarsest_tint * cover.strokes && 2 * cover.dots >= cover.strokes;
    if (is_tint) fill_bits(hatched.row(y), run.start, run.end, false);
  });
}

// Letters in grey or in a colour, and the fine parts of black ones, are paler than their stems, but darker than the
// strokes of just this place.
void add_paler_letters(CImage& letters, const CImage& grey, const CImage& hatched, const CImage& strokes) {
  const Components places(hatched);
  std::vector<PixelCounts> levels(places.size());
  places.for_each_run([&](int place, int y, const PixelRun& run) {
    for (const PixelRun& stroke : GetRuns(strokes, y, run.start, run.end)) {
      for (int x = stroke.start; x < stroke.end; ++x) ++levels[place][grey.row(y)[x]];
    }
  });
  constexpr int darkest_spot = 55;  // of a stroke in a JPEG image, next to the others
  struct Shades {
    int palest_letter;
    int palest_fine_part;
  };
  std::vector<Shades> shades;
  std::ranges::transform(levels, std::back_inserter(shades), [](const PixelCounts& counts) {
    const int palest_letter = level_fractile(counts, 0.25) - darkest_spot;
    return Shades{palest_letter, std::max(palest_letter, 9 * level_fractile(counts, 0.05) / 10)};
  });
  CImage with_fine_parts = letters;
  places.for_each_run([&](int place, int y, const PixelRun& run) {
    for (int x = run.start; x < run.end; ++x) {
      const int level = grey.row(y)[x];
      if (level < shades[place].palest_letter) set_bit(letters.row(y), x);
      if (level < shades[place].palest_fine_part) set_bit(with_fine_parts.row(y), x);
    }
  });
  // Here and there, a JPEG image darkens the strokes themselves.
  const Components shapes(with_fine_parts);
  std::vector<bool> are_letters(shapes.size());
  shapes.for_each_run([&](int shape, int y, const PixelRun& run) {
    if (!are_letters[shape]) are_letters[shape] = ink_under(letters, y, run) > 0;
  });
  shapes.for_each_run([&](int shape, int y, const PixelRun& run) {
    if (are_letters[shape]) fill_bits(letters.row(y), run.start, run.end, true);
  });
}

// The shapes that lie on hatched places for the most part.
CImage shapes_on(const CImage& hatched, const CImage& strokes) {
  const Components shapes(strokes);
  std::vector<std::int64_t> covered(shapes.size());
  shapes.for_each_run([&](int shape, int y, const PixelRun& run) { covered[shape] += ink_under(hatched, y, run); });
  CImage found(strokes.size(), {}, 1);
  shapes.for_each_run([&](int shape, int y, const PixelRun& run) {
    if (2 * covered[shape] >= shapes[shape].area) fill_bits(found.row(y), run.start, run.end, true);
  });
  return found;
}

}  // namespace

CImage pale_strokes(const CImage& grey, const StrokeLevels& levels) {
  return without_letters(ImageCutThreshold(grey, levels.palest), ImageCutThreshold(grey, levels.darkest));
}

void wipe_pale_hatching(EditedPage page, const StrokeLevels& levels, int white, int text_height) {
  const EvenStrokes even = even_strokes(pale_strokes(*page, levels), text_height);
  CImage letters = ImageCutThreshold(*page, levels.darkest);
  CImage hatched = hatched_places(even.ground, letters, text_height);
  if (ImageHistogram(hatched)[1] == 0 || has_grain(*page, text_height)) return;
  leave_out_tints(hatched, even, fine_dots(*page, levels));
  if (ImageHistogram(hatched)[1] == 0) return;
  add_paler_letters(letters, *page, hatched, even.strokes);
  const CImage ink = ImageCutThreshold(*page, levels.palest);
  CImage wiped = shapes_on(hatched, without_letters(ink, letters));
  ImgDilatation8(wiped);  // also where they touch letters
  letters.InvertRect();
  AndImgs(wiped, letters);
  spare_frames(wiped, even.strokes, ink, text_height);
  CImage& grey = page.change();
  for (int y = 0; y < grey.height(); ++y) {
    for (const PixelRun& run : GetRuns(wiped, y, 0, wiped.width())) {
      std::fill(grey.row(y) + run.start, grey.row(y) + run.end, static_cast<std::uint8_t>(white));
    }
  }
}

}  // namespace zelk
