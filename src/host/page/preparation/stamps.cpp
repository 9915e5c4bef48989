// A stamp joins all the words that it touches into one tangle, which would pass for a picture. Its ink is of one shade,
// and under it the text is still darker.
#include "host/page/preparation/stamps.h"

#include <algorithm>
#include <numeric>
#include <optional>
#include <vector>

#include "host/image/image_ops.h"
#include "host/image/morphology.h"
#include "host/image/text_measures.h"

namespace zelk {
namespace {

struct StampShades {
  int text = 0;
  int stamp = 0;

  int limit() const { return (text + stamp) / 2; }
};

// In text heights.
bool is_large_enough_for_stamp(const tagRECT& box, int text_height) {
  return box.height() >= 2 * text_height && box.width() >= 4 * text_height;
}

// Nothing unless most of the ink is of one shade and some of it clearly darker.
std::optional<StampShades> stamp_shades(const PixelCounts& levels) {
  constexpr double darkest = 0.02;
  constexpr int min_contrast = 30;
  constexpr int evenness = 24;
  constexpr double min_even_share = 0.4;  // the soft edges of its strokes are paler
  const StampShades shades{.text = level_fractile(levels, darkest), .stamp = level_fractile(levels, 0.5)};
  if (shades.stamp - shades.text < min_contrast) return std::nullopt;
  const auto count = [&](int from, int to) {
    return std::accumulate(levels.begin() + std::max(from, 0), levels.begin() + std::min(to, 256), 0.0);
  };
  const double even = count(shades.stamp - evenness, shades.stamp + evenness);
  return even >= min_even_share * count(0, 256) ? std::optional(shades) : std::nullopt;
}

bool lies_over_text(const CImage& grey, const Components& ink, int number, int limit) {
  constexpr int min_letters = 6;
  const tagRECT& box = ink[number].box;
  CImage text({box.width(), box.height()}, {}, 1);
  ink.for_each_run([&](int component, int y, const PixelRun& run) {
    if (component != number) return;
    for (int x = run.start; x < run.end; ++x) {
      if (grey.row(y)[x] < limit) text.SetPixel(x - box.left, y - box.top, 1);
    }
  });
  return letters_in_words(mark_boxes(Components(text))) >= min_letters;
}

// False, and nothing done, if hardly anything there is broad enough: the letters of a tight table touch its grey rules.
bool wipe_stamp(CImage& grey, const tagRECT& area, const StampShades& shades) {
  constexpr int narrowest_stroke = 3;      // in pixels; the soft edges of letters are narrower
  constexpr double min_broad_share = 0.2;  // stamps have 0.5 and more, rules 0.01
  constexpr int soft_edge = 2;
  const int white = page_white(grey);
  const int palest = (shades.stamp + white) / 2;
  CImage stamp({area.width(), area.height()}, {}, 1);
  const auto level = [&](int x, int y) -> std::uint8_t& { return grey.row(area.top + y)[area.left + x]; };
  for (int y = 0; y < area.height(); ++y) {
    for (int x = 0; x < area.width(); ++x) {
      if (level(x, y) >= shades.limit() && level(x, y) < palest) stamp.SetPixel(x, y, 1);
    }
  }
  const double all = ImageHistogram(stamp)[1];
  open_by_square(stamp, narrowest_stroke);
  if (ImageHistogram(stamp)[1] < min_broad_share * all) return false;
  for (int i = 0; i < soft_edge; ++i) ImgDilatation8(stamp);
  for (int y = 0; y < area.height(); ++y) {
    for (int x = 0; x < area.width(); ++x) {
      if (stamp.GetPixel(x, y) && level(x, y) >= shades.limit()) level(x, y) = static_cast<std::uint8_t>(white);
    }
  }
  return true;
}

}  // namespace

bool wipe_stamps(CImage& grey, const Components& ink, int text_height) {
  constexpr std::size_t max_candidates = 200;  // a page of noise has thousands, and each costs time
  std::vector<int> candidates;
  std::vector<int> place(ink.size(), -1);  // among the candidates
  for (int number = 0; number < ink.size() && candidates.size() < max_candidates; ++number) {
    if (!is_large_enough_for_stamp(ink[number].box, text_height)) continue;
    place[number] = static_cast<int>(candidates.size());
    candidates.push_back(number);
  }
  if (candidates.empty()) return false;

  std::vector<PixelCounts> levels(candidates.size());
  ink.for_each_run([&](int number, int y, const PixelRun& run) {
    if (place[number] < 0) return;
    for (int x = run.start; x < run.end; ++x) ++levels[place[number]][grey.row(y)[x]];
  });
  bool found = false;
  for (const int number : candidates) {
    const std::optional<StampShades> shades = stamp_shades(levels[place[number]]);
    if (!shades || !lies_over_text(grey, ink, number, shades->limit())) continue;
    found |= wipe_stamp(grey, ink[number].box.grown(text_height, text_height) & grey.bounds(), *shades);
  }
  return found;
}

}  // namespace zelk
