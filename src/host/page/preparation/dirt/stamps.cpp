// A stamp joins all the words that it touches into one tangle, which would pass for a picture. Its ink is of one shade,
// and under it the text is still darker.
#include "host/page/preparation/dirt/stamps.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <optional>
#include <utility>
#include <vector>

#include "host/base/vectorised.h"
#include "host/image/image_ops.h"
#include "host/image/morphology.h"
#include "host/image/resample.h"
#include "host/image/text_measures.h"
#include "host/page/preparation/letter_sense.h"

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

constexpr double darkest = 0.02;  // of the ink

struct StampInk {
  PixelCounts all{};
  PixelCounts coloured{};
};

constexpr int min_colour = 60;  // of a stamp; the fringes of black letters have less

// The thin letters of a red "PAID" have less ink than the text below them, but their colour tells them. A blue pen is
// hardly lighter than worn print, and would leave scraps. Stamps are lighter by 90 and more, and a pen by 56.
std::optional<StampShades> coloured_stamp_shades(const StampInk& ink) {
  constexpr double min_share = 0.1;
  constexpr int min_contrast = 70;
  const auto pixels_in = [](const PixelCounts& levels) { return std::accumulate(levels.begin(), levels.end(), 0.0); };
  if (pixels_in(ink.coloured) < min_share * pixels_in(ink.all)) return std::nullopt;
  const StampShades shades{.text = level_fractile(ink.all, darkest), .stamp = level_fractile(ink.coloured, 0.5)};
  return shades.stamp - shades.text >= min_contrast ? std::optional(shades) : std::nullopt;
}

// Nothing unless most of the ink is of one shade and some of it clearly darker.
std::optional<StampShades> stamp_shades(const PixelCounts& levels) {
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

struct Piece {
  int y;
  PixelRun run;
};

// The rules of a blurred grid are dark in some places and paler in others, and those stand in rows as letters do.
bool lies_over_text(const CImage& grey, const tagRECT& box, const std::vector<Piece>& shape, int limit,
                    const LanguageSet& languages) {
  constexpr int min_letters = 6;
  constexpr int min_known_letters = 4;  // most strokes of stamps and signatures lie over more, and grids over 2 at most
  CImage text({box.width(), box.height()}, {}, 1);
  for (const auto& [y, run] : shape) {
    const std::uint8_t* levels = grey.row(y);
    std::uint8_t* bits = text.row(y - box.top);
    for (int x = run.start; x < run.end; ++x) {
      if (levels[x] < limit) set_bit(bits, x - box.left);
    }
  }
  const std::vector<tagRECT> marks = mark_boxes(Components(text));
  if (letters_in_words(marks) < min_letters) return false;
  std::vector<tagRECT> letters;
  const std::vector<bool> are_in_words = stand_in_words(marks);
  for (std::size_t i = 0; i < marks.size(); ++i) {
    if (are_in_words[i]) letters.push_back(marks[i]);
  }
  return std::ranges::count(are_known_letters(text, letters, languages), true) >= min_known_letters;
}

constexpr int narrowest_stroke = 3;  // in pixels of the input; the soft edges of letters are narrower

int narrowest_stroke_at(double enlargement) { return static_cast<int>(std::lround(narrowest_stroke * enlargement)); }

// The letters of a tight table touch its grey rules, and a frame may hold a photograph as grey as itself.
bool is_broad(const CImage& grey, const tagRECT& box, const std::vector<Piece>& shape, int limit, double enlargement) {
  constexpr double min_broad_share = 0.2;  // stamps have 0.5 and more, rules 0.01
  CImage stamp({box.width(), box.height()}, {}, 1);
  for (const auto& [y, run] : shape) {
    const std::uint8_t* levels = grey.row(y);
    std::uint8_t* bits = stamp.row(y - box.top);
    for (int x = run.start; x < run.end; ++x) {
      if (levels[x] >= limit) set_bit(bits, x - box.left);
    }
  }
  const double all = ImageHistogram(stamp)[1];
  open_by_square(stamp, narrowest_stroke_at(enlargement));
  return ImageHistogram(stamp)[1] >= min_broad_share * all;
}

void wipe_stamp(EditedPage grey, const tagRECT& area, const StampShades& shades, double enlargement) {
  constexpr int soft_edge = 2;  // in pixels of the input
  const int white = page_white(grey);
  const int palest = (shades.stamp + white) / 2;
  CImage stamp({area.width(), area.height()}, {}, 1);
  const int limit = shades.limit();
  for (int y = 0; y < area.height(); ++y) {
    const std::uint8_t* levels = grey->row(area.top + y) + area.left;
    std::uint8_t* bits = stamp.row(y);
    for (int x = 0; x < area.width(); ++x) {
      if (levels[x] >= limit && levels[x] < palest) set_bit(bits, x);
    }
  }
  open_by_square(stamp, narrowest_stroke_at(enlargement));
  for (int i = 0; i < soft_edge * enlargement; ++i) ImgDilatation8(stamp);
  for (int y = 0; y < area.height(); ++y) {
    for (const PixelRun& run : GetRuns(stamp, y, 0, stamp.width())) {
      for (int x = area.left + run.start; x < area.left + run.end; ++x) {
        if (grey->row(area.top + y)[x] >= limit) grey.change().row(area.top + y)[x] = static_cast<std::uint8_t>(white);
      }
    }
  }
}

int letters_in(const CImage& grey, int palest_ink) {
  return letters_in_words(mark_boxes(Components(ImageCutThreshold(grey, palest_ink))));
}

// The letters below may be no darker than the stamp, but are grey. Without a stamp more of them stand free, and without
// coloured letters fewer stand there at all.
bool wipe_coloured_stamp(EditedPage grey, const CImage& colours, const tagRECT& area, const StampShades& shades) {
  constexpr int min_colour_of_edge = 25;
  const int white = page_white(grey);
  const int palest_ink = (shades.stamp + white) / 2;
  CImage text;
  text.ConvertImageArea(grey, 8, &area);
  const int letters = letters_in(text, palest_ink);
  for (int y = 0; y < area.height(); ++y) {
    const std::uint8_t* colour = colours.row(area.top + y) + area.left;
    std::uint8_t* level = text.row(y);
    for (int x = 0; x < area.width(); ++x) {
      if (colour[x] >= min_colour_of_edge && level[x] >= shades.limit()) level[x] = static_cast<std::uint8_t>(white);
    }
  }
  if (letters_in(text, palest_ink) <= letters) return false;
  grey.change().nsW32_CopyRect(&area, text, nullptr);
  return true;
}

// Returns how many of the pixels are coloured.
ZELK_VECTORISED int measure_colours(const std::uint8_t* pixels, int width, std::uint8_t* __restrict out) {
  int coloured = 0;
  for (int x = 0; x < width; ++x) {
    const std::uint8_t* pixel = pixels + 3 * x;
    const std::uint8_t least = std::min(std::min(pixel[0], pixel[1]), pixel[2]);
    const std::uint8_t most = std::max(std::max(pixel[0], pixel[1]), pixel[2]);
    out[x] = static_cast<std::uint8_t>(most - least);
  }
  for (int x = 0; x < width; ++x) coloured += out[x] >= min_colour;
  return coloured;
}

}  // namespace

CImage colourfulness(const CImage& colour) {
  constexpr int min_pixels = 500;
  CImage result = CImage::unset(colour.size(), colour.resolution(), 8);
  int coloured = 0;
  for (int y = 0; y < colour.height(); ++y) coloured += measure_colours(colour.row(y), colour.width(), result.row(y));
  return coloured >= min_pixels ? std::move(result) : CImage();
}

bool wipe_stamps(EditedPage grey, const Components& ink, const CImage& input_colours, int text_height,
                 double enlargement, const LanguageSet& languages) {
  constexpr std::size_t max_candidates = 200;  // a page of noise has thousands, and each costs time
  std::vector<int> candidates;
  std::vector<int> place(ink.size(), -1);  // among the candidates
  for (int number = 0; number < ink.size() && candidates.size() < max_candidates; ++number) {
    if (!is_large_enough_for_stamp(ink[number].box, text_height)) continue;
    place[number] = static_cast<int>(candidates.size());
    candidates.push_back(number);
  }
  if (candidates.empty()) return false;

  const bool has_colours = !input_colours.empty();
  CImage resized;
  if (has_colours && input_colours.size() != grey->size()) resized = scale_smoothly(input_colours, grey->size());
  const CImage& colours = resized.empty() ? input_colours : resized;
  std::vector<StampInk> levels(candidates.size());
  ink.for_each_run([&](int number, int y, const PixelRun& run) {
    if (place[number] < 0) return;
    auto& [all, coloured] = levels[place[number]];
    const std::uint8_t* level = grey->row(y);
    const std::uint8_t* colour = has_colours ? colours.row(y) : nullptr;
    for (int x = run.start; x < run.end; ++x) {
      ++all[level[x]];
      if (colour && colour[x] >= min_colour) ++coloured[level[x]];
    }
  });
  std::vector<std::optional<StampShades>> shades(candidates.size());
  std::ranges::transform(levels, shades.begin(), [](const StampInk& stamp) { return stamp_shades(stamp.all); });
  // To gather the runs of one candidate takes as long as those of all.
  std::vector<std::vector<Piece>> pieces(candidates.size());
  if (std::ranges::any_of(shades, [](const auto& found) { return found.has_value(); })) {
    ink.for_each_run([&](int number, int y, const PixelRun& run) {
      if (place[number] >= 0 && shades[place[number]]) pieces[place[number]].push_back({y, run});
    });
  }
  bool found = false;
  for (std::size_t i = 0; i < candidates.size(); ++i) {
    const tagRECT& box = ink[candidates[i]].box;
    const tagRECT area = box.grown(text_height, text_height) & grey->bounds();
    const std::optional<StampShades> by_colour = coloured_stamp_shades(levels[i]);
    if (by_colour && wipe_coloured_stamp(grey, colours, area, *by_colour)) {
      found = true;
      continue;
    }
    if (shades[i] && lies_over_text(grey, box, pieces[i], shades[i]->limit(), languages) &&
        is_broad(grey, box, pieces[i], shades[i]->limit(), enlargement)) {
      found = true;
      wipe_stamp(grey, area, *shades[i], enlargement);
    }
  }
  return found;
}

}  // namespace zelk
