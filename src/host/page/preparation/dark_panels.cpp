// A panel is what stays solid of the dark parts of a page once their letter-shaped holes are filled, provided that
// those holes stand in rows and the ground between them is of one shade. Photographs fail both tests.
#include "host/page/preparation/dark_panels.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <span>
#include <utility>
#include <vector>

#include "host/image/components.h"
#include "host/image/image_ops.h"
#include "host/image/morphology.h"
#include "host/image/text_measures.h"

namespace zelk {
namespace {

// What counts as dark, as shares of the page's white: for grey letters on black, and for white letters on a tint.
// A figure in a white disc on a panel is turned over with it, and once more by the second search: the disc, now dark,
// is a badge.
constexpr std::array dark_limits{0.5, 0.84};

constexpr int tallest_letter_in_heights = 10;
constexpr std::size_t min_letters = 3;
constexpr double min_ground_share = 0.55;
constexpr double min_lettering_share = 0.5;
// Icons and logos may take more room than the words beside them. The gaps between the bars of a chart, which stand in
// rows too, were 20 at most, and the letters of photographs took up a quarter at most.
constexpr std::size_t many_letters = 30;
constexpr double min_lettering_share_of_many = 0.35;
// The icons of a side menu may take up far more room than its labels, but most marks are letters of words.
constexpr std::size_t min_letters_of_labels = 12;
constexpr double min_lettering_share_of_labels = 0.1;
constexpr double min_bar_density = 0.9;
constexpr int tallest_bar_in_words = 3;
constexpr int min_contrast = 50;
constexpr double max_unevenness = 0.3;  // of the contrast
constexpr int soft_edge = 3;

// The fractiles that stand for the shades of a ground and of the letters on it.
constexpr double ground_share = 0.5;
constexpr double letter_share = 0.9;

bool may_be_lettering(const Component& hole, const CImage& page, int text_height) {
  return page.bounds().grown(-1, -1).contains(hole.box) &&
         hole.box.height() <= tallest_letter_in_heights * text_height && !is_light_box(hole, text_height);
}

bool has_shape_of_disc(const Component& shape) {
  const tagRECT& box = shape.box;
  return 10 * std::abs(box.width() - box.height()) <= box.width() && shape.density() >= 0.65 && shape.density() <= 0.85;
}

// The counters of bold black letters stand in rows too, but they are blobs.
bool is_made_of_strokes(const Component& hole) {
  constexpr int min_height = 6;
  constexpr int min_intricacy = 30;
  return hole.box.height() >= min_height && hole.intricacy() >= min_intricacy;
}

bool is_plain_bar(const Component& hole) { return hole.density() >= 0.9; }

struct Panel {
  std::vector<tagRECT> strokes;
  std::size_t plain_bars = 0;  // of the strokes
  std::int64_t hole_area = 0;
  std::int64_t hole_box_area = 0;
  bool chosen = false;
  int ground_level = 0;
  int letter_level = 255;
  int unevenness = 0;

  bool holds_text(const Component& shape, int text_height) const {
    if (shape.area - hole_area < min_ground_share * shape.area) return false;
    // The heavy letters of "ssz" run together into a bar as high as an x, and their counters stand in a row.
    if (std::min(shape.box.width(), shape.box.height()) < text_height) return false;
    if (is_label(shape, text_height) || is_badge(shape, text_height)) return true;
    // Between the bars of a chart and its grid, the paper shows in rows of bars. A word has other letters than I and l.
    if (2 * plain_bars > strokes.size()) return false;
    std::vector<tagRECT> turned;
    for (const tagRECT& box : strokes) turned.push_back(box.transposed());
    return are_in_rows(strokes) || are_in_rows(turned);
  }

  // A bar one line high may hold a single short or run-together word.
  bool is_label(const Component& shape, int text_height) const {
    const auto fills_bar = [&](const tagRECT& word) {
      return tallest_bar_in_words * word.height() >= shape.box.height() && 3 * word.height() >= 2 * text_height;
    };
    const bool is_bar = shape.density() >= min_bar_density && shape.box.width() >= 2 * shape.box.height();
    // The small white letters of a button fall to pieces, and no longer make a row.
    const bool is_taller_than_letters = 4 * shape.box.height() >= 5 * text_height;
    return is_bar && (is_taller_than_letters ? !strokes.empty() : std::ranges::any_of(strokes, fills_bar));
  }

  // A box or a disc with a figure, such as the number of a step. The counters of a large bold letter reach nearer to
  // its edges, or are plain blobs.
  bool is_badge(const Component& shape, int text_height) const {
    const int height = shape.box.height();
    const tagRECT inner = shape.box.grown(holds_figures_only() ? -height / 10 : -height / 5, -height / 5);
    return !strokes.empty() && (shape.density() >= 0.85 || has_shape_of_disc(shape)) && 4 * height >= 5 * text_height &&
           std::ranges::all_of(strokes, [&](const tagRECT& stroke) { return inner.contains(stroke); });
  }

  // Two figures, as in a count of messages, take up most of the width. So do the gaps of a square code, but most of
  // them are blobs.
  bool holds_figures_only() const {
    std::int64_t area = 0;
    for (const tagRECT& stroke : strokes) area += stroke.area();
    return 10 * area >= 9 * hole_box_area;
  }

  bool are_in_rows(const std::vector<tagRECT>& boxes) const {
    const std::vector<tagRECT> letters = letter_boxes(boxes);
    std::int64_t letter_area = 0;
    for (const tagRECT& letter : letters) letter_area += letter.area();
    return letters.size() >= min_letters &&
           letter_area >= min_lettering_share_for(letters, boxes.size()) * hole_box_area;
  }

  static double min_lettering_share_for(const std::vector<tagRECT>& letters, std::size_t marks) {
    const bool are_labels = letters.size() >= min_letters_of_labels && 3 * letters.size() >= 2 * marks &&
                            3 * letters_in_words(letters) >= 2 * std::ssize(letters);
    if (are_labels) return min_lettering_share_of_labels;
    return letters.size() < many_letters ? min_lettering_share : min_lettering_share_of_many;
  }
};

struct Shades {
  PixelCounts ground{};
  PixelCounts letters{};

  void add(const CImage& dark, const CImage& grey, int y, const PixelRun& run) {
    for (int x = run.start; x < run.end; ++x) ++(bit_at(dark.row(y), x) ? ground : letters)[grey.row(y)[x]];
  }
};

class PanelSearch {
 public:
  PanelSearch(const CImage& dark, int text_height)
      : dark_(dark), text_height_(text_height), holes_(dark, false), shapes_(solid_parts()), panels_(shapes_.size()) {
    for (const Component& hole : holes_) {
      const int number = shapes_.at(hole.box.centre_x(), hole.box.centre_y());
      if (number < 0 || !may_be_lettering(hole, dark, text_height)) continue;
      panels_[number].hole_area += hole.area;
      panels_[number].hole_box_area += hole.box.area();
      if (!is_made_of_strokes(hole)) continue;
      panels_[number].strokes.push_back(hole.box);
      panels_[number].plain_bars += is_plain_bar(hole);
    }
    for (int i = 0; i < shapes_.size(); ++i) panels_[i].chosen = panels_[i].holds_text(shapes_[i], text_height);
  }

  bool found() const { return std::ranges::any_of(panels_, &Panel::chosen); }

  void redraw_bilevel(CImage& image) const {
    const Components frames(frames_round_bars());  // before the image changes
    for_each_panel_run([&](int, int y, const PixelRun& run) {
      const tagRECT span{run.start, y, run.end, y + 1};
      image.InvertRect(&span);
    });
    for_each_edge_run([&](int y, const PixelRun& run) { fill_bits(image.row(y), run.start, run.end, false); });
    frames.for_each_run([&](int, int y, const PixelRun& run) { fill_bits(image.row(y), run.start, run.end, true); });
  }

  // At a fixed limit, the soft edges of white letters on a mid-tone count as light, and their counters close. So each
  // shape gets a limit halfway between its ground and the light marks on it. Only what surrounds shapes with such marks
  // is kept, and without any the image is empty.
  CImage dark_by_own_contrast(const CImage& grey, int fixed_limit) const {
    std::vector<std::unique_ptr<PixelCounts>> levels(shapes_.size());
    for_each_span([&](int number, int y, const PixelRun& span) {
      if (!levels[number]) levels[number] = std::make_unique<PixelCounts>();
      PixelCounts& counts = *levels[number];
      for (const std::uint8_t level : std::span(grey.row(y) + span.start, span.length())) ++counts[level];
    });
    std::vector<int> limits(shapes_.size());
    for (int i = 0; i < shapes_.size(); ++i) {
      if (!levels[i]) continue;
      PixelCounts dark_ones{};
      std::copy_n(levels[i]->begin(), fixed_limit, dark_ones.begin());
      std::fill_n(levels[i]->begin(), fixed_limit, 0);
      const int ground = level_fractile(dark_ones, ground_share);
      const int letters = level_fractile(*levels[i], letter_share);
      if (letters - ground >= min_contrast) limits[i] = (ground + letters) / 2;
    }
    if (std::ranges::count(limits, 0) == std::ssize(limits)) return {};
    CImage dark(dark_.size(), dark_.resolution(), 1);
    for (int i = 0; i < shapes_.size(); ++i) {
      const tagRECT around = shapes_[i].box.grown(3 * text_height_, 3 * text_height_) & dark_.bounds();
      if (limits[i] > 0) dark.paste(around.left, around.top, dark_, around);
    }
    for_each_span([&](int number, int y, const PixelRun& span) {
      const int limit = limits[number];
      if (limit == 0) return;
      const std::uint8_t* levels = grey.row(y);
      std::uint8_t* bits = dark.row(y);
      int x = span.start;
      const auto mark_until = [&](int end) {
        for (; x < end; ++x) levels[x] < limit ? set_bit(bits, x) : clear_bit(bits, x);
      };
      mark_until(std::min((x + 7) / 8 * 8, span.end));
      for (; x + 8 <= span.end; x += 8) {
        int byte = 0;
        for (int i = 0; i < 8; ++i) byte = 2 * byte + (levels[x + i] < limit);
        bits[x / 8] = static_cast<std::uint8_t>(byte);
      }
      mark_until(span.end);
    });
    return dark;
  }

  // Drops the panels whose ground is uneven or hardly darker than their letters.
  void measure_shades(const CImage& grey) {
    std::vector<std::unique_ptr<Shades>> shades(panels_.size());
    for_each_panel_run([&](int number, int y, const PixelRun& run) {
      if (!shades[number]) shades[number] = std::make_unique<Shades>();
      shades[number]->add(dark_, grey, y, run);
    });
    for (std::size_t i = 0; i < panels_.size(); ++i) {
      if (!shades[i]) continue;
      Panel& panel = panels_[i];
      panel.ground_level = level_fractile(shades[i]->ground, ground_share);
      panel.letter_level = level_fractile(shades[i]->letters, letter_share);
      const int contrast = panel.letter_level - panel.ground_level;
      panel.unevenness = level_fractile(shades[i]->ground, 0.75) - level_fractile(shades[i]->ground, 0.25);
      panel.chosen = contrast >= min_contrast && panel.unevenness <= max_unevenness * contrast;
    }
  }

  // Whatever differs from the ground becomes ink, so black text on the same tint survives.
  void redraw_grey(CImage& grey, int white) const {
    std::vector<std::vector<std::uint8_t>> new_levels(panels_.size());
    for (std::size_t i = 0; i < panels_.size(); ++i) {
      const Panel& panel = panels_[i];
      if (!panel.chosen) continue;
      const int contrast = panel.letter_level - panel.ground_level - panel.unevenness;
      for (int level = 0; level < 256; ++level) {
        const int difference = std::clamp(std::abs(level - panel.ground_level) - panel.unevenness, 0, contrast);
        new_levels[i].push_back(static_cast<std::uint8_t>(white - white * difference / contrast));
      }
    }
    for_each_panel_run([&](int number, int y, const PixelRun& run) {
      const std::uint8_t* levels = new_levels[number].data();
      for (std::uint8_t* pixel = grey.row(y) + run.start; pixel < grey.row(y) + run.end; ++pixel)
        *pixel = levels[*pixel];
    });
    for_each_edge_run([&](int y, const PixelRun& run) { std::fill_n(grey.row(y) + run.start, run.length(), white); });
    Components(frames_round_bars()).for_each_run([&](int, int y, const PixelRun& run) {
      std::fill_n(grey.row(y) + run.start, run.length(), 0);
    });
  }

 private:
  CImage solid_parts() const {
    CImage solid = dark_;
    holes_.paint(solid, true, [&](const Component& hole) { return may_be_lettering(hole, dark_, text_height_); });
    open_by_square(solid, std::max(text_height_ / 2, 5));
    return solid;
  }

  template <typename Visit>
  void for_each_panel_run(Visit visit) const {
    shapes_.for_each_run([&](int number, int y, const PixelRun& run) {
      if (panels_[number].chosen) visit(number, y, run);
    });
  }

  // The rows of each shape that is large enough for a panel, with what stands in it, letter or not.
  template <typename Visit>
  void for_each_span(Visit visit) const {
    const int widest_gap = 3 * tallest_letter_in_heights * text_height_;
    std::vector<tagPOINT> ends(shapes_.size(), tagPOINT{0, -1});
    shapes_.for_each_run([&](int number, int y, const PixelRun& run) {
      const tagRECT& box = shapes_[number].box;
      if (std::min(box.width(), box.height()) < text_height_) return;
      const tagPOINT end = std::exchange(ends[number], {run.end, y});
      const bool holds_gap = end.y == y && run.start - end.x <= widest_gap;
      visit(number, y, PixelRun{holds_gap ? end.x : run.start, run.end});
    });
  }

  // From a soft edge outside the one to a soft edge inside the other.
  static CImage rim_between(CImage outer, CImage inner) {
    for (int i = 0; i < soft_edge; ++i) {
      ImgDilatation8(outer);
      ImgErosion8(inner);
    }
    AndImgs(inner, outer);
    XorImgs(outer, inner);
    return outer;
  }

  // The blurred or ragged rim of a panel would otherwise stay behind as a broken frame.
  template <typename Visit>
  void for_each_edge_run(Visit visit) const {
    CImage panels(dark_.size(), dark_.resolution(), 1);
    for_each_panel_run([&](int, int y, const PixelRun& run) { fill_bits(panels.row(y), run.start, run.end, true); });
    Components(rim_between(panels, panels)).for_each_run([&](int, int y, const PixelRun& run) { visit(y, run); });
  }

  // A table has rules between its sides as well, and needs no other top.
  bool is_bar_of_frame(const tagRECT& bar) const {
    const int thickest_side = std::max(text_height_ / 2, 5);
    const int near = bar.bottom + soft_edge;
    const int far = near + text_height_;
    const auto is_inked = [&](int y, int start, int end) {
      const tagRECT row{std::max(start, 0), y, std::min(end, dark_.width()), y + 1};
      return ImageHistogram(dark_, &row)[1] > 0;
    };
    // The heading of a table may have a bar for each column, and level rules go on beyond them. Notices stand further
    // apart than its columns.
    const int widest_joint = thickest_side / 2;
    const auto count_white_sides = [&](int top, int bottom) {
      const auto is_white = [&](int start, int end) {
        const tagRECT beside = tagRECT{start, top, end, bottom} & dark_.bounds();
        return beside.width() <= 0 || ImageHistogram(dark_, &beside)[1] == 0;
      };
      return is_white(bar.left - soft_edge - widest_joint, bar.left - soft_edge) +
             is_white(bar.right + soft_edge, bar.right + soft_edge + widest_joint);
    };
    return bar.width() > 2 * thickest_side && far < dark_.height() && count_white_sides(bar.top, bar.bottom) == 2 &&
           count_white_sides(near, near + 2 * bar.height()) > 0 &&
           !is_inked(near, bar.left + thickest_side, bar.right - thickest_side) &&
           std::ranges::all_of(std::array{near, far}, [&](int y) {
             return is_inked(y, bar.left - soft_edge, bar.left + thickest_side) &&
                    is_inked(y, bar.right - thickest_side, bar.right + soft_edge);
           });
  }

  // The dark bar of its heading is the top of the frame of a notice or form. Left open, the sides would be read as "I".
  // So the frame is led on round such a bar. There is no rule under the heading, which would part it from its text.
  CImage frames_round_bars() const {
    CImage bars(dark_.size(), dark_.resolution(), 1);
    CImage bars_and_feet = bars;
    std::vector<bool> is_framed(panels_.size());
    for (int i = 0; i < shapes_.size(); ++i) is_framed[i] = panels_[i].chosen && is_bar_of_frame(shapes_[i].box);
    for_each_span([&](int number, int y, const PixelRun& span) {
      if (!is_framed[number]) return;
      fill_bits(bars.row(y), span.start, span.end, true);
      for (const int row : {y, y + 2 * soft_edge}) fill_bits(bars_and_feet.row(row), span.start, span.end, true);
    });
    CImage frames = rim_between(std::move(bars), std::move(bars_and_feet));
    AndImgs(frames, dark_);
    return frames;
  }

  const CImage& dark_;
  int text_height_;
  Components holes_;
  Components shapes_;
  std::vector<Panel> panels_;
};

}  // namespace

bool is_light_box(const Component& hole, int text_height) {
  const tagRECT& box = hole.box;
  if (3 * std::min(box.width(), box.height()) < 2 * text_height) return false;
  const bool is_stem_of_headline = 2 * box.height() >= 5 * box.width() && box.width() <= 2 * text_height;
  if (is_stem_of_headline) return false;
  // At the size of a letter it may also be a bold B whose counters have closed.
  const bool is_letter_sized = 2 * std::max(box.width(), box.height()) < 3 * text_height;
  if (is_letter_sized) return hole.density() > 0.95;
  return hole.density() > 0.8 || (hole.density() > 0.6 && box.width() > 2 * box.height());
}

void lighten_dark_panels(EditedPage image, int text_height) {
  if (image->bits_per_pixel() == 1) {
    for (std::size_t i = 0; i < dark_limits.size(); ++i) {
      const PanelSearch search(image, text_height);
      if (!search.found()) return;
      search.redraw_bilevel(image.change());
    }
    return;
  }

  const int white = page_white(image);
  for (const double limit : dark_limits) {
    const int level = static_cast<int>(limit * white);
    CImage dark = ImageCutThreshold(image, level);
    dark = PanelSearch(dark, text_height).dark_by_own_contrast(image, level);
    if (dark.empty()) continue;
    PanelSearch search(dark, text_height);
    search.measure_shades(image);
    if (search.found()) search.redraw_grey(image.change(), white);
  }
}

}  // namespace zelk
