// The stroke shows as one peak in the row profile of every stretch of the word. It is erased in a picture of the word.

#include "engine/layout/outlines/strike_through.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "engine/geometry/measure/render.h"
#include "engine/geometry/region/region.h"
#include "engine/geometry/region/trace_page.h"
#include "engine/layout/outlines/levels.h"
#include "engine/layout/outlines/metrics.h"
#include "host/base/arithmetic.h"
#include "host/image/image_ops.h"
#include "host/image/line_search.h"
#include "host/image/pixels.h"
#include "host/page/page.h"
#include "host/services/debug_window.h"

namespace zelk {
namespace {

INT_THRESHOLD pparse_strikethrough_display{"pparse_strikethrough_display", 0};  // draws a debug picture

constexpr int chunk_width = 300;  // short enough for a skewed stroke to show as one peak
constexpr int max_peak_drift = 10;
constexpr double min_chunk_coverage = 0.59;
constexpr double min_word_coverage = 0.74;
constexpr double max_rival_above = 0.86;
constexpr double max_rival_below = 0.77;
constexpr int min_erased_percent = 48;

// The row counts from the top of the profiled window, not of the page. An empty profile gives
// zeros.
struct Peak {
  int row = 0;
  int ink = 0;
};

Peak highest(std::span<const int> profile) {
  const auto peak = std::ranges::max_element(profile);
  return peak == profile.end() ? Peak{} : Peak{static_cast<int>(peak - profile.begin()), *peak};
}

std::vector<int> row_profile(const POLY_STEP& word, const I2BOX& window) {
  std::vector<int> profile(window.height());
  word.horizontal_profile(window, 1, profile);
  return profile;
}

// Each row weighs double against its neighbours, and the divisor shrinks at the ends, where one is
// absent. A lone row of 100 between empty ones drops to 200 / 4 = 50, while the middle of three
// such rows keeps its 100, so a stroke must have some thickness to stay a high peak.
std::vector<int> smoothed(const std::vector<int>& profile) {
  std::vector<int> result(profile.size());
  for (std::size_t i = 0; i < profile.size(); ++i) {
    const bool has_previous = i > 0;
    const bool has_next = i + 1 < profile.size();
    const int sum = 2 * profile[i] + (has_previous ? profile[i - 1] : 0) + (has_next ? profile[i + 1] : 0);
    result[i] = sum / (2 + has_previous + has_next);
  }
  return result;
}

// Serifs along the baseline or the x-line make a peak too, but then there are two.
bool has_rival_peak(std::span<const int> profile, Peak peak, int stroke_width) {
  // Rows close to the peak belong to the stroke itself. With a stroke width of 5 the clearance is
  // 4, so rows at least 4 away compete. Against a peak of 100, 87 above it or 78 below it is a
  // rival.
  const int clearance = stroke_width / 2 + 2;
  for (int row = 0; row < std::ssize(profile); ++row) {
    if (row <= peak.row - clearance && profile[row] > max_rival_above * peak.ink) return true;
    if (row >= peak.row + clearance && profile[row] > max_rival_below * peak.ink) return true;
  }
  return false;
}

bool stroke_runs_through(const POLY_STEP& word, const I2BOX& band, int stroke_row, int stroke_width) {
  const int width = band.width();
  // Rounds to the nearest number of chunks, but at least one: a width of 700 gives 850 / 300 = 2
  // chunks of 350. Neighbouring chunks share the same computed border, so they cover the band
  // without gaps.
  const int chunks = std::max((width + chunk_width / 2) / chunk_width, 1);
  int covered = 0;
  for (int k = 0; k < chunks; ++k) {
    const I2BOX chunk(band.left + k * width / chunks, band.top, band.left + (k + 1) * width / chunks, band.bottom);
    const std::vector<int> profile = smoothed(row_profile(word, chunk));
    const Peak peak = highest(profile);
    if (peak.ink < min_chunk_coverage * chunk.width() || std::abs(peak.row - stroke_row) > max_peak_drift) return false;
    if (has_rival_peak(profile, peak, stroke_width)) return false;
    covered += peak.ink;
  }
  // Stricter than the test of each chunk. Two chunks of 350 with peaks of 210 pass the 59 percent
  // one by one, but 420 of 700 is only 60 percent of the word.
  return covered >= min_word_coverage * width;
}

int count_crossings(const POLY_STEP& word, int stroke_width) {
  std::vector<int> tops(word.box.width());
  std::vector<int> bottoms(tops.size());
  word.tb_profile_box(word.box, tops, bottoms);
  // A column belongs to a letter where its ink spans more than twice the stroke's width, which the
  // bare stroke does not. Each step from a column without to one with a letter is a crossing, so a
  // letter that begins in the very first column is not counted.
  const auto is_letter = [&](std::size_t x) { return bottoms[x] > tops[x] && bottoms[x] - tops[x] > 2 * stroke_width; };
  int crossings = 0;
  for (std::size_t x = 1; x < tops.size(); ++x) crossings += is_letter(x) && !is_letter(x - 1);
  return crossings;
}

// Of the horizontal lines whose band meets the box, takes the one that shares the most width with
// it. Null if there is none.
const RLINE* find_page_line_for_outline(const I2BOX& box, const CPage& page) {
  const RLINE* best = nullptr;
  int best_overlap = 0;
  for (const RLINE& line : page.lines()) {
    const I2BOX band = I2BOX(line.x1, line.y1, line.x2, line.y2).grown(0, (line.width + 1) / 2);
    if (!line.horizontal() || band.bottom <= box.top || band.top >= box.bottom) continue;
    if (band.h_overlap(box) <= best_overlap) continue;
    best = &line;
    best_overlap = band.h_overlap(box);
  }
  return best;
}

std::unique_ptr<RULE_LINE> make_strike_line(const I2BOX& word, const CPage* page) {
  constexpr int end_reach = 20;
  constexpr int min_width = 2;

  const RLINE* known = page ? find_page_line_for_outline(word, *page) : nullptr;
  // The known line gives the height of an end only if it comes within 20 pixels of that side of
  // the word. Otherwise the end is put at the middle of the word's height, so without a known line
  // the stroke is taken as level.
  const I2COORD start(word.left, known && known->x1 < word.left + end_reach ? known->y1 : word.centre_y());
  const I2COORD end(word.right, known && known->x2 > word.right - end_reach ? known->y2 : word.centre_y());
  const int width = std::max(known ? known->width : 0, min_width);

  auto line = std::make_unique<RULE_LINE>();
  line->shape = POLY_SHAPE::strike_through;
  line->box = I2BOX(start, end).grown(0, width / 2);
  line->start = start;
  line->end = end;
  line->width = static_cast<float>(width);
  line->length = static_cast<float>(word.width());
  return line;
}

void show(std::string_view title, const PIXELS& image) {
  if (pparse_strikethrough_display) MANWIN::create_window(title, image)->update();
}

std::optional<POLY_BASE_LIST> remove_strike_line(const POLY_STEP& word, I2COORD from, I2COORD to) {
  const I2COORD origin = word.box.min_corner();
  PIXELS letters(word.box.width() + 1, word.box.height(), 1);
  put_contour_tree(word, origin, letters);
  fill_contour_image(letters);
  show("p", letters);

  // The copy must be made before the line is removed. The XOR then leaves in it just the pixels
  // that the removal changed, and the share of columns holding any shows whether a stroke was
  // really there.
  PIXELS erased = letters;
  ImgRemoveLine(*letters.get_cimage(), {from.x - origin.x, from.y - origin.y}, {to.x - origin.x, to.y - origin.y});
  XorImgs(*erased.get_cimage(), *letters.get_cimage());
  show("p !", letters);
  show("img0", erased);
  const auto columns = std::ranges::count_if(ImageProfileH(*erased.get_cimage()), [](int ink) { return ink > 0; });
  if (columns < min_erased_percent * erased.x_size() / 100) return std::nullopt;

  POLY_BASE_LIST tree;
  POLY_REGN& page = *make_master_outline(letters.x_size(), letters.y_size(), tree);
  complete_outline_tree(letters, tree);
  setup_levels(page);
  // Tracing was done in the coordinates of the picture, so the pieces are moved back to the word's
  // place. The page node belongs to the local tree and goes with it, which is why its children are
  // moved out.
  page.move(origin);
  return std::move(page.children);
}

}  // namespace

bool has_strikethrough_line(POLY_STEP& word, int dpi) {
  constexpr int min_stroke_width = 5;

  const I2BOX& box = word.box;
  const int width = box.width();
  const int height = box.height();
  const int min_height = dpi / 15 + (word.flag(POLY_FLAGS::in_clump) ? 1 : 0);
  if (width < dpi / 4 || height < std::max(min_height, 1)) return false;

  const I2BOX band(box.left, box.top + height / 4, box.right, box.top + 3 * height / 4);
  const Peak peak = highest(row_profile(word, band));
  // The peak's row counts from the top of the band, a quarter down the word. At a height of 40,
  // row 10 of the band is the exact middle, and the peak may lie up to 8 rows from it.
  if (peak.ink < width / 2 || std::abs(peak.row + height / 4 - height / 2) > height / 5) return false;

  const int stroke_width = std::max(min_stroke_width, round_to_int(evaluate_linewidth_metric(word)));
  if (!stroke_runs_through(word, band, peak.row, stroke_width)) return false;
  // A rule with no letters on it also has a single peak, but few crossings. A word of 300 by 50
  // pixels needs at least 6.
  if (count_crossings(word, stroke_width) < width / height) return false;
  word.set_flag(POLY_FLAGS::text_on_line);
  return true;
}

std::optional<UnstruckWord> split_strikethrough_outline(const POLY_STEP& word, const PIXELS& image) {
  std::unique_ptr<RULE_LINE> line = make_strike_line(word.box, image.get_cpage());
  std::optional<POLY_BASE_LIST> letters = remove_strike_line(word, line->start.truncated(), line->end.truncated());
  if (!letters) return std::nullopt;
  for (POLY_BASE& letter : *letters) {
    letter.set_flag(POLY_FLAGS::in_clump);
    // Until now the parent was the temporary page of remove_strike_line, which no longer exists.
    letter.set_parent(word.parent);
  }
  return UnstruckWord{std::move(*letters), std::move(line)};
}

}  // namespace zelk
