#include "host/page/preparation/flatten.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>
#include <utility>
#include <vector>

#include "host/base/vectorised.h"
#include "host/image/components.h"
#include "host/image/image_ops.h"
#include "host/image/morphology.h"
#include "host/image/runs.h"
#include "host/page/preparation/letter_sense.h"
#include "host/page/preparation/rules/pale_grids.h"

namespace zelk {
namespace {

// Ground darker than this share of the page's white is no paper but a blot, a picture or a very bold stroke.
constexpr double darkest_paper = 0.25;
constexpr int darkest_white = 64;

// A mark must be this share as deep as the page's usual ink, and stand this far out of the paper's grain.
constexpr double faintest_ink_share = 0.3;
// Words may be fainter, such as the grey dates beside a bold name.
constexpr double faintest_words_share = 0.2;
// In scans such marks are the worn and smeared letters of typescripts, and what shows through. Paper without any grain
// is hardly ever scanned.
constexpr double faintest_drawn_words_share = 0.1;
constexpr int faintest_ink_depth = 24;
constexpr double faintest_ink_in_grains = 1.5;

constexpr int stroke_fringe = 4;

// Paper coarser than this is smoothed first.
constexpr int coarse_grain = 24;
// Where ink is faint, stretching it brings out finer grain, too, and strews receipts in pale violet ink on pink paper
// with specks. They have 0.05 to 0.08, and other receipts in faint ink 0.03 at most. The dots of a worn ribbon make as
// much grain in dark ink, and smoothing would drown them.
constexpr int faint_ink = 170;
constexpr double coarse_share_of_faint_ink = 0.04;

// Sharpening brings back the hairlines and the gaps between letters that scanning blurs; small text loses more of them.
// In large text they are several pixels wide, and there it only brings out the grain: bold letters scanned at 600 dpi
// would become hollow, and "RM" be read as "RIVI".
double sharpening_for(int text_height) {
  constexpr int highest_text_with_narrow_hairlines = 40;
  return text_height > highest_text_with_narrow_hairlines ? 0 : std::clamp(24.0 / text_height, 1.5, 2.5);
}

// JPEG strews the paper round letters with specks. It does so finely, so that only small text is as fine as they are.
constexpr int highest_text_with_fine_specks = 15;

// What lies round the letters, beyond their soft edges.
CImage rim_of(CImage letters, int soft_edge, int width) {
  const auto grow = [](CImage& ink, int steps) {
    for (int i = 0; i < steps; ++i) ImgDilatation8(ink);
  };
  grow(letters, soft_edge);
  CImage rim = letters;
  grow(rim, width);
  XorImgs(rim, letters);
  return rim;
}

PixelCounts levels_in(const CImage& places, const CImage& grey) {
  PixelCounts levels{};
  const RunTable runs(places);
  for (int y = runs.top(); y < runs.bottom(); ++y) {
    for (const PixelRun& run : runs.row(y)) {
      for (int x = run.start; x < run.end; ++x) ++levels[grey.row(y)[x]];
    }
  }
  return levels;
}

// How dark the paper is in a rim round the letters.
int darkness_round_letters(const CImage& flattened) {
  constexpr double darkest_specks_share = 0.02;
  constexpr int soft_edge = 2;
  constexpr int rim_width = 4;
  const CImage rim = rim_of(ImageCutThreshold(flattened, 128), soft_edge, rim_width);
  return 255 - level_fractile(levels_in(rim, flattened), darkest_specks_share);
}

// Sharpening makes ink of specks, too, and then whole lines of a page at 100 dpi run together.
double sharpening_that_spares_specks(const CImage& flattened) {
  constexpr double darkest_speck = 30;
  return std::max(darkest_speck / std::max(darkness_round_letters(flattened), 1) - 1, 0.0);
}

// In text this small a hairline is thinner than a pixel.
constexpr int highest_text_with_faint_hairlines = 10;
// A darker stroke needs no help, and made bolder it runs into the next letter.
constexpr int darkest_hairline = 96;
// JPEG strews the paper round letters with paler specks.
constexpr int palest_hairline = 208;

// A hairline that falls between two pixels leaves both pale, and the threshold then turns a "$" into an "S". So a pixel
// that is darker than those on either side also gets the ink of the darker of them.
CImage with_hairlines_gathered(const CImage& grey) {
  constexpr int white = 255;
  CImage result = grey;
  const auto gathered = [](int before, int level, int after) {
    const bool is_pale_ridge =
        level >= darkest_hairline && level <= palest_hairline && level < before && level <= after;
    return is_pale_ridge ? level - (white - std::min(before, after)) : level;
  };
  for (int y = 1; y + 1 < grey.height(); ++y) {
    const std::uint8_t* above = grey.row(y - 1);
    const std::uint8_t* row = grey.row(y);
    const std::uint8_t* below = grey.row(y + 1);
    std::uint8_t* out = result.row(y);
    for (int x = 1; x + 1 < grey.width(); ++x) {
      const int level = std::min(gathered(row[x - 1], row[x], row[x + 1]), gathered(above[x], row[x], below[x]));
      out[x] = static_cast<std::uint8_t>(std::max(level, 0));
    }
  }
  return result;
}

// Which marks of `after` hold several of those of `before` side by side. The parts of one broken letter mostly lie
// above each other.
std::vector<bool> joined_letters(const Components& before, const Components& after) {
  std::vector<int> first_part(after.size(), -1);
  std::vector<bool> joined(after.size());
  before.for_each_run([&](int part, int y, const PixelRun& run) {
    const int mark = after.at((run.start + run.end) / 2, y);
    if (mark < 0) return;
    if (first_part[mark] < 0) first_part[mark] = part;
    const tagRECT& first = before[first_part[mark]].box;
    const tagRECT& box = before[part].box;
    const int shared_columns = std::min(first.right, box.right) - std::max(first.left, box.left);
    if (2 * shared_columns < std::min(first.width(), box.width())) joined[mark] = true;
  });
  return joined;
}

// The serifs of close letters are hairlines too. Letters that would run together keep them as they were. A large
// initial also has parts side by side, the tips of its own serifs, and would lose them. The lines of graph paper are
// far higher than it.
CImage with_hairlines_gathered_in_letters(const CImage& grey, int text_height, double sharpening) {
  const int highest_letter = 3 * text_height;
  const int highest_initial = 12 * text_height;
  const auto marks_of = [&](const CImage& image) {
    return Components(ImageCutThreshold(sharpened(image, sharpening), ink_threshold));
  };
  CImage result = with_hairlines_gathered(grey);
  const Components marks = marks_of(result);
  const std::vector<bool> joined = joined_letters(marks_of(grey), marks);
  marks.for_each_run([&](int mark, int y, const PixelRun& run) {
    const int height = marks[mark].box.height();
    if (joined[mark] && (height <= highest_letter || height > highest_initial))
      std::copy_n(grey.row(y) + run.start, run.length(), result.row(y) + run.start);
  });
  return result;
}

// Rounded down, as with whole numbers: they are too small for a rounding error to reach the next one. Vectorised, this
// is quicker than a table of the results.
int quotient(int dividend, int divisor) {
  return static_cast<int>(static_cast<float>(dividend) / static_cast<float>(divisor));
}

// Shadow is only half made up for, as its noise would grow with its ink.
ZELK_VECTORISED void find_depths(std::uint8_t* paper, const std::uint8_t* levels, int width, int darkest, int white) {
  for (int x = 0; x < width; ++x) {
    const int light = paper[x] < darkest ? white : paper[x];
    const int depth = quotient(2 * 255 * std::max(light - levels[x], 0), light + white);
    paper[x] = static_cast<std::uint8_t>(std::min(depth, 255));
  }
}

ZELK_VECTORISED void clear_where_faint(std::uint8_t* depths, const std::uint8_t* deepest, int width, int faintest) {
  for (int x = 0; x < width; ++x) depths[x] = deepest[x] < faintest ? 0 : depths[x];
}

// From white at the depth of the grain to black at the deepest nearby.
ZELK_VECTORISED void stretch_contrast(std::uint8_t* deepest, const std::uint8_t* depths, int width, int grain,
                                      int min_range) {
  for (int x = 0; x < width; ++x) {
    const int ink = quotient(255 * std::max(depths[x] - grain, 0), std::max(deepest[x] - grain, min_range));
    deepest[x] = static_cast<std::uint8_t>(255 - std::min(ink, 255));
  }
}

void darken(CImage& grey, const CImage& lines) {
  constexpr int dark = 64;
  std::vector<PixelRun> runs;
  for (int y = 0; y < lines.height(); ++y) {
    runs.clear();
    append_runs(lines.row(y), 0, lines.width(), true, runs);
    for (const PixelRun& run : runs) {
      for (int x = run.start; x < run.end; ++x) grey.row(y)[x] = std::min<std::uint8_t>(grey.row(y)[x], dark);
    }
  }
}

// How far strokes and the paper beside them lie apart.
int reach_for(int text_height) { return std::max(text_height / 2, 4); }

// How much of the paper's light each pixel lacks, from 0 to 255. The paper is found by closing over the strokes, which
// keeps the edges of shaded cells where they are.
CImage ink_depths(const CImage& grey, int radius) {
  CImage depths = local_minimum(local_maximum(grey, radius), radius);
  const int white = std::max(level_fractile(sampled_histogram(depths), 0.9), darkest_white);
  const int darkest = static_cast<int>(std::ceil(darkest_paper * white));
  for (int y = 0; y < grey.height(); ++y) find_depths(depths.row(y), grey.row(y), grey.width(), darkest, white);
  return depths;
}

constexpr double min_bare_paper = 0.45;  // of any page

// The depth of bare paper, which is not 0 because the closing rides on its brightest specks.
int grain_of(const CImage& depths) {
  constexpr int deepest_grain = 100;
  PixelCounts paper = sampled_histogram(depths);
  std::fill(paper.begin() + deepest_grain, paper.end(), 0);
  return level_fractile(paper, min_bare_paper);
}

// Where half of a grainy sheet was scanned as pure white, only neighbours taken together show the grain.
bool is_grainy(const CImage& depths) {
  constexpr int row_step = 7;
  constexpr int neighbours = 3;
  constexpr double min_bare_groups = 0.35;  // the grainy sheets that were drawn had 0.24 at most
  if (grain_of(depths) > 0) return true;
  int groups = 0;
  int bare = 0;
  for (int y = 0; y < depths.height(); y += row_step) {
    const std::uint8_t* row = depths.row(y);
    for (int x = 0; x + neighbours <= depths.width(); x += neighbours) {
      ++groups;
      bare += std::all_of(row + x, row + x + neighbours, [](int depth) { return depth == 0; });
    }
  }
  return bare < min_bare_groups * groups;
}

// On a poster the deepest specks of the paper cover far more of the page than its few words do. Where these specks
// reach beyond the least depth of ink, they would pass for the page's usual ink, and then every speck for a mark.
int end_of_grain(const PixelCounts& deepest, int grain, int min_depth) {
  constexpr int deepest_speck_in_grains = 4;
  constexpr int last_specks_share = 50;  // of the commonest depth
  const int limit = std::min(deepest_speck_in_grains * grain, 255);
  if (limit <= min_depth) return min_depth;
  const auto commonest = *std::max_element(deepest.begin(), deepest.begin() + limit);
  const auto end = std::find_if(deepest.begin() + min_depth, deepest.begin() + limit,
                                [&](auto count) { return last_specks_share * count < commonest; });
  return static_cast<int>(end - deepest.begin());
}

// What tells ink from paper.
struct Ground {
  CImage depths;
  CImage deepest;  // within the radius
  int grain = 0;
  int min_depth = 0;  // of a mark, going by the grain
  int usual_ink = 0;

  bool is_coarse() const {
    return grain > coarse_grain || (usual_ink < faint_ink && grain > coarse_share_of_faint_ink * usual_ink);
  }
};

Ground ground_of(const CImage& grey, int radius) {
  Ground ground;
  ground.depths = ink_depths(grey, radius);
  ground.grain = grain_of(ground.depths);
  ground.deepest = local_maximum(ground.depths, radius);
  const int grain = ground.grain;
  ground.min_depth = grain + std::max(faintest_ink_depth, static_cast<int>(faintest_ink_in_grains * grain));
  PixelCounts ink = sampled_histogram(ground.deepest);
  std::fill_n(ink.begin(), end_of_grain(ink, grain, std::min(ground.min_depth, 255)), 0);
  ground.usual_ink = level_fractile(ink, 0.75);
  return ground;
}

// Of marks that are fainter than usual, but not too faint for words.
ZELK_VECTORISED int count_faint_pixels(const std::uint8_t* depths, const std::uint8_t* deepest, int width,
                                       int faintest_word, int faintest) {
  int count = 0;
  for (int x = 0; x < width; ++x) {
    const int is_faint = deepest[x] < faintest;
    const int may_be_word = deepest[x] >= faintest_word;
    const int is_mark = 2 * depths[x] >= deepest[x];
    count += is_faint & may_be_word & is_mark;
  }
  return count;
}

// Leaves 0 where there is a mark.
ZELK_VECTORISED void find_paper(const std::uint8_t* depths, const std::uint8_t* deepest, int width, int faintest,
                                std::uint8_t* paper) {
  for (int x = 0; x < width; ++x) {
    const int is_faint = deepest[x] < faintest;
    const int is_shallow = 2 * depths[x] < deepest[x];
    paper[x] = static_cast<std::uint8_t>(is_faint | is_shallow);
  }
}

// What shows through from the next sheet, or is printed all over security paper, runs under the dark letters, too.
// Words stand clear of them.
bool run_under_letters(const CImage& words, const CImage& depths, int faintest_word, int faintest, int text_height) {
  constexpr int soft_edge = 3;
  constexpr int rim_width = 2;
  constexpr double most_ink_in_rim = 0.025;  // beside pale words 0.018 at most, and over other text 0.035 to 0.3
  CImage letters = ImageCutThreshold(depths, 2 * faintest);
  letters.InvertRect();
  CImage rim = rim_of(std::move(letters), soft_edge, rim_width);
  AndImgs(rim, words);
  // A large "DRAFT" across the page runs under them as well, but in wider strokes than text has.
  CImage beside_wide_strokes = ImageCutThreshold(depths, faintest_word);
  beside_wide_strokes.InvertRect();
  open_by_square(beside_wide_strokes, text_height / 3);
  beside_wide_strokes.InvertRect();
  AndImgs(rim, beside_wide_strokes);
  const PixelCounts rim_depths = levels_in(rim, depths);
  // An icon may touch a search box's pale words, but it has the size of a letter at most.
  const int rim_of_a_letter = 4 * text_height * rim_width;
  return std::accumulate(rim_depths.begin(), rim_depths.end(), 0.0) > rim_of_a_letter &&
         level_fractile(rim_depths, 1 - most_ink_in_rim) >= faintest_word;
}

// The letters of words that are fainter than usual, with their soft edges. What else is as faint are icons, the shades
// of pictures, and what shows through the sheet.
CImage letters_of_faint_words(const CImage& depths, const CImage& deepest, int faintest_word, int faintest,
                              int text_height, const LanguageSet& languages) {
  const int few_letters = text_height * text_height / 2;  // in pixels
  int faint_pixels = 0;
  for (int y = 0; y < depths.height() && faint_pixels < few_letters; ++y)
    faint_pixels += count_faint_pixels(depths.row(y), deepest.row(y), depths.width(), faintest_word, faintest);
  if (faint_pixels < few_letters) return {};

  std::vector<std::uint8_t> paper(depths.width());
  const CImage ink = cut_rows(depths.size(), depths.resolution(), 1, [&](int y) {
    find_paper(depths.row(y), deepest.row(y), depths.width(), faintest_word, paper.data());
    return paper.data();
  });
  // A letter may be faint only in parts, so that its whole shape counts.
  constexpr int min_faint_part = 8;  // one pixel in so many
  const Components shapes(ink);
  std::vector<std::int64_t> faint_parts(shapes.size());
  shapes.for_each_run([&](int shape, int y, const PixelRun& run) {
    const std::span ink_nearby(deepest.row(y) + run.start, run.length());
    faint_parts[shape] += std::ranges::count_if(ink_nearby, [&](int depth) { return depth < faintest; });
  });
  const auto may_be_letter = [&](const tagRECT& box) { return box.height() <= 3 * text_height; };
  std::vector<tagRECT> marks;
  for (int i = 0; i < shapes.size(); ++i) {
    const tagRECT& box = shapes[i].box;
    const bool is_faint = min_faint_part * faint_parts[i] > shapes[i].area;
    if (is_faint && may_be_letter(box) && 3 * box.height() >= text_height) marks.push_back(box);
  }
  const CImage words = places_of_words(ink, marks, languages);
  if (words.empty() || run_under_letters(words, depths, faintest_word, faintest, text_height)) return {};

  // Not all that lies there: identity cards have fine lines between their letters.
  constexpr int soft_edge = 3;
  CImage letters(depths.size(), {}, 1);
  shapes.for_each_run([&](int shape, int y, const PixelRun& run) {
    const tagRECT& box = shapes[shape].box;
    if (may_be_letter(box) && words.GetPixel(box.centre_x(), box.centre_y()))
      fill_bits(letters.row(y), run.start, run.end, true);
  });
  for (int i = 0; i < soft_edge; ++i) ImgDilatation8(letters);
  return letters;
}

// Gives words that would be cleared for faint marks the depth of the usual ink.
void deepen_faint_words(Ground& ground, int faintest, int text_height, const LanguageSet& languages) {
  const int grain = ground.grain;
  const int range = ground.usual_ink - grain;
  const double share = is_grainy(ground.depths) ? faintest_words_share : faintest_drawn_words_share;
  const int faintest_word = std::max(ground.min_depth, grain + static_cast<int>(share * range));
  const RunTable letters(
      letters_of_faint_words(ground.depths, ground.deepest, faintest_word, faintest, text_height, languages));
  for (int y = letters.top(); y < letters.bottom(); ++y) {
    std::uint8_t* depths = ground.depths.row(y);
    std::uint8_t* deepest = ground.deepest.row(y);
    for (const PixelRun& run : letters.row(y)) {
      for (int x = run.start; x < run.end; ++x) {
        if (deepest[x] < faintest_word || deepest[x] >= ground.usual_ink) continue;
        depths[x] = static_cast<std::uint8_t>(grain + std::max(depths[x] - grain, 0) * range / (deepest[x] - grain));
        deepest[x] = static_cast<std::uint8_t>(ground.usual_ink);
      }
    }
  }
}

// Darker letters in the next line would set the range of pale ones where they come near, and take the tops off them. So
// an overshadowed letter is measured by its own deepest ink.
void measure_pale_letters_alone(CImage& deepest, const CImage& depths, int text_height, int faintest) {
  const Components marks(ImageCutThreshold(depths, faintest), false);
  // The rim that is left of a coloured panel is as high, but thinner.
  const auto may_be_letter = [&](const tagRECT& box) {
    return 2 * box.height() >= text_height && box.height() <= 2 * text_height && 5 * box.width() >= box.height();
  };
  std::vector<std::uint8_t> own_deepest(marks.size());
  marks.for_each_run([&](int mark, int y, const PixelRun& run) {
    if (!may_be_letter(marks[mark].box)) return;
    const std::uint8_t* row = depths.row(y);
    own_deepest[mark] = std::max(own_deepest[mark], *std::max_element(row + run.start, row + run.end));
  });
  marks.for_each_run([&](int mark, int y, const PixelRun& run) {
    const std::uint8_t own = own_deepest[mark];
    if (own == 0) return;
    std::uint8_t* row = deepest.row(y);
    std::replace_if(
        row + run.start, row + run.end, [=](int level) { return 5 * own < 3 * level; }, own);
  });
}

}  // namespace

CImage with_edges(const CImage& plain, int text_height, Edges edges) {
  if (edges == Edges::plain) return plain;
  if (edges == Edges::soft) return sharpened(plain, -1);
  const double sharpening = sharpening_for(text_height);
  if (text_height <= highest_text_with_faint_hairlines)
    return sharpened(with_hairlines_gathered_in_letters(plain, text_height, sharpening), sharpening);
  return sharpening > 0 ? sharpened(plain, sharpening) : plain;
}

bool has_grain(const CImage& grey, int text_height) { return is_grainy(ink_depths(grey, reach_for(text_height))); }

CImage flatten(const CImage& grey, int text_height, Edges edges, Print print, const LanguageSet* languages) {
  const int radius = reach_for(text_height);
  Ground ground = ground_of(grey, radius);
  if (ground.is_coarse()) ground = ground_of(sharpened(grey, -1), radius);
  auto& [depths, levels, grain, min_depth, usual_ink] = ground;

  const int faintest = std::max(min_depth, grain + static_cast<int>(faintest_ink_share * (usual_ink - grain)));
  // What only just counts as a mark is not stretched to full black, or the grain round it would follow.
  const int min_range = 3 * (faintest - grain) / 2;

  CImage pale_grids;
  if (print != Print::letters_alone) pale_grids = take_pale_grids(depths, levels, text_height, min_depth, faintest);
  if (languages) deepen_faint_words(ground, faintest, text_height, *languages);
  const int width = grey.width();
  for (int y = 0; y < grey.height(); ++y) clear_where_faint(depths.row(y), levels.row(y), width, faintest);
  // Where only the pale fringe of a stroke is within reach, the stroke itself must still set the range.
  levels = local_maximum(std::move(levels), stroke_fringe);
  if (print == Print::enlarged) measure_pale_letters_alone(levels, depths, text_height, faintest);
  for (int y = 0; y < grey.height(); ++y) stretch_contrast(levels.row(y), depths.row(y), width, grain, min_range);
  depths.Free();
  darken(levels, pale_grids);
  if (edges == Edges::plain) return std::move(levels);
  // Scanned paper has grain everywhere, and small worn letters need all the sharpening that they can get.
  if (edges == Edges::sharp && grain == 0 && text_height <= highest_text_with_fine_specks) {
    const double bearable = sharpening_that_spares_specks(levels);
    if (bearable < sharpening_for(text_height)) return sharpened(levels, bearable);
  }
  return with_edges(levels, text_height, edges);
}

}  // namespace zelk
