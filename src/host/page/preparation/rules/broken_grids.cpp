// The pieces of a broken grid would be read as "-", "i" and "T", and the table would lose its columns with its rules.
#include "host/page/preparation/rules/broken_grids.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <utility>
#include <vector>

#include "host/image/image_ops.h"
#include "host/image/morphology.h"

namespace zelk {
namespace {

// In heights of the body text's capitals.
constexpr double thickest_hairline = 0.2;
constexpr double widest_rule_gap = 0.4;  // between its dots and dashes...
constexpr double widest_rule_break = 1;  // ...and between pieces that are long enough to be rules themselves
constexpr double shortest_mended = 3;
constexpr double max_speck = 0.3;
constexpr double widest_speck_gap = 1;
constexpr double min_grid = 8;  // or part of one that hangs together

// In lengths of a rule.
constexpr double min_inked_length = 0.4;
constexpr double min_dotted_length = 0.08;
constexpr double max_ink_beside = 0.15;  // above or below, where a woven surface in a picture has its holes

constexpr double lowest_text = 10;  // in pixels; in smaller print the strokes of letters are as thin as rules
constexpr int fewest_dashes = 60;
constexpr int fewest_specks = 300;
constexpr int fewest_crossings = 16;  // drawings of beams and pipes have a few
constexpr double max_crossed = 0.05;  // of a grid's pixels; the dots of a halftone are aligned everywhere

struct GridMeasures {
  explicit GridMeasures(double text_height)
      : thickness(std::max(static_cast<int>(std::lround(thickest_hairline * text_height)), 3)),
        gap(static_cast<int>(std::lround(widest_rule_gap * text_height))),
        widest_break(static_cast<int>(std::lround(widest_rule_break * text_height))),
        length(static_cast<int>(std::lround(shortest_mended * text_height))) {}

  // Of rules that are left as a row of specks.
  static GridMeasures of_specks(double text_height) {
    GridMeasures measures(text_height);
    measures.gap = static_cast<int>(std::lround(widest_speck_gap * text_height));
    measures.inked = min_dotted_length;
    return measures;
  }

  double inked = min_inked_length;
  int thickness;
  int gap;
  int widest_break;
  int length;
};

// Most pages have no rules, and should lose no time here.
bool may_hold_broken_grid(const Components& ink, double text_height) {
  int dashes = 0;
  bool has_grid = false;
  for (const Component& shape : ink) {
    const auto [shorter, longer] = std::minmax({shape.box.width(), shape.box.height()});
    dashes += shorter <= thickest_hairline * text_height && longer >= 3 * shorter;
    has_grid |= shorter >= min_grid * text_height;
  }
  return has_grid || dashes >= fewest_dashes;
}

int ink_in(const CImage& image, int y, const PixelRun& span) {
  if (y < 0 || y >= image.height()) return 0;
  std::vector<PixelRun> runs;
  append_runs(image.row(y), span.start, span.end, true, runs);
  int count = 0;
  for (const PixelRun& run : runs) count += run.length();
  return count;
}

// The level rules of the image, with their gaps closed; empty without any. `thin` holds its ink without the upright
// strokes.
CImage mended_rules(const CImage& image, const CImage& thin, const GridMeasures& measures) {
  CImage rules;
  std::array<std::vector<PixelRun>, 3> rows;
  std::array<int, 3> ink{};
  std::vector<PixelRun> runs;
  for (int y = -1; y + 1 < image.height(); ++y) {
    std::vector<PixelRun>& next = rows[(y + 1) % 3];
    next.clear();
    append_runs(thin.row(y + 1), 0, thin.width(), true, next);
    ink[(y + 1) % 3] = 0;
    for (const PixelRun& run : next) ink[(y + 1) % 3] += run.length();
    if (y < 1 || ink[0] + ink[1] + ink[2] < measures.inked * measures.length) continue;

    // A slanting rule goes on in the next row.
    runs.clear();
    for (const std::vector<PixelRun>& row : rows) runs.insert(runs.end(), row.begin(), row.end());
    std::ranges::sort(runs, {}, &PixelRun::start);
    std::optional<int> last_end;
    for (std::size_t i = 0; i < runs.size();) {
      PixelRun rule = runs[i];
      int inked = rule.length();
      for (++i; i < runs.size() && runs[i].start - rule.end <= measures.gap; ++i) {
        inked += std::max(runs[i].end - std::max(runs[i].start, rule.end), 0);
        rule.end = std::max(rule.end, runs[i].end);
      }
      const auto is_clear = [&](int row) { return ink_in(image, row, rule) <= max_ink_beside * rule.length(); };
      if (rule.length() >= measures.length && inked >= measures.inked * rule.length() &&
          is_clear(y - measures.thickness - 1) && is_clear(y + measures.thickness + 1)) {
        if (rules.empty()) rules = CImage(image.size(), image.resolution(), 1);
        const bool continues = last_end && rule.start - *last_end <= measures.widest_break;
        fill_bits(rules.row(y), continues ? *last_end : rule.start, rule.end, true);
        last_end = rule.end;
      }
    }
  }
  return rules;
}

// What no upright run of more than the thickness of a rule holds.
CImage without_upright_strokes(const CImage& image, const CImage& turned, int thickness) {
  CImage thick = transposed(long_runs(turned, thickness + 1));
  XorImgs(thick, image);
  return thick;
}

// Those parts of the level and upright rules that cross as in a grid, if any.
std::optional<CImage> grids_of(CImage level, const CImage& upright) {
  CImage crossings = level;
  AndImgs(crossings, upright);
  OrImgs(level, upright);

  const Components grids(level);
  std::vector<int> pixels(grids.size());
  std::vector<int> crossed_pixels(grids.size());
  std::vector<int> counts(grids.size());
  grids.for_each_run([&](int number, int, const PixelRun& run) { pixels[number] += run.length(); });
  for (const Component& crossing : Components(crossings)) {
    const tagRECT& box = crossing.box;
    const int number = grids.at((box.left + box.right) / 2, (box.top + box.bottom) / 2);
    if (number < 0) continue;
    crossed_pixels[number] += box.area();
    ++counts[number];
  }
  bool found = false;
  grids.for_each_run([&](int number, int y, const PixelRun& run) {
    const bool is_grid = counts[number] >= fewest_crossings && crossed_pixels[number] < max_crossed * pixels[number];
    found |= is_grid;
    if (!is_grid) fill_bits(level.row(y), run.start, run.end, false);
  });
  if (!found) return std::nullopt;
  return level;
}

// Too little is left of its rules to tell where they ran.
bool wipe_dotted_grid(EditedPage page, const Components& ink, double text_height) {
  const auto is_speck = [&](const Component& shape) {
    return std::max(shape.box.width(), shape.box.height()) <= max_speck * text_height;
  };
  if (std::ranges::count_if(ink, is_speck) < fewest_specks) return false;
  CImage specks(page->size(), page->resolution(), 1);
  ink.paint(specks, true, is_speck);
  const GridMeasures measures = GridMeasures::of_specks(text_height);
  CImage level = mended_rules(specks, specks, measures);
  if (level.empty()) return false;
  const CImage turned = transposed(specks);
  const CImage upright = mended_rules(turned, turned, measures);
  const auto grid = upright.empty() ? std::nullopt : grids_of(std::move(level), transposed(upright));
  if (!grid) return false;
  ink.paint(page.change(), false, [&](const Component& shape) {
    const tagRECT& box = shape.box;
    return is_speck(shape) && grid->GetPixel((box.left + box.right) / 2, (box.top + box.bottom) / 2) == 1;
  });
  return true;
}

}  // namespace

bool mend_broken_grids(EditedPage page, const Components& ink, double text_height) {
  if (text_height < lowest_text) return false;
  if (may_hold_broken_grid(ink, text_height)) {
    const GridMeasures measures(text_height);
    const CImage turned = transposed(*page);
    CImage level = mended_rules(page, without_upright_strokes(page, turned, measures.thickness), measures);
    const CImage upright =
        level.empty() ? CImage()
                      : mended_rules(turned, without_upright_strokes(turned, page, measures.thickness), measures);
    const auto grid = upright.empty() ? std::nullopt : grids_of(std::move(level), transposed(upright));
    if (grid) return OrImgs(page.change(), *grid);
  }
  return wipe_dotted_grid(page, ink, text_height);
}

}  // namespace zelk
