// The slices of a pie adjoin, and so do the parts of a bar. At a threshold they are one dark area whose ground is
// uneven. So each area of one shade is found by itself, with the marks that it surrounds. Only where such a mark looks
// like a word is its ground turned to paper: the others are photographs, shaded paper and the strokes of headlines.
#include "host/page/preparation/flat_panels.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "host/base/vectorised.h"
#include "host/image/components.h"
#include "host/image/image_ops.h"
#include "host/image/morphology.h"
#include "host/page/preparation/dark_panels.h"

namespace zelk {
namespace {

// Of the page's white. Letters on a paler one would hardly show, and a darker one may be the ink of an engraving.
constexpr double palest_ground = 0.8;
constexpr double darkest_ground = 0.2;
constexpr int coarsest_flat = 28;  // the difference between two neighbours
constexpr int coarsest_enlarged_flat = 22;
constexpr int widest_shade = 20;  // of the levels of one ground
constexpr int least_word_contrast = 50;
constexpr int soft_rim = 4;  // as wide as a camera blurs the edge of a button

struct FlatGround {
  std::unique_ptr<PixelCounts> shades;  // none if it is too small
  std::unique_ptr<PixelCounts> letter_shades;
  int level = 0;
  int unevenness = 0;
  int letter_level = 255;
  bool even = false;  // in its shade
  int outer = -1;     // the ground around the letter whose counter it is
  bool holds_words = false;
  // How much its words and its other marks differ from it.
  std::int64_t depth_of_words = 0;
  std::int64_t depth_of_others = 0;

  // Shaded paper goes from one shade to another in steps that are too small to see.
  bool is_even() const {
    return shades && level_fractile(*shades, 0.95) - level_fractile(*shades, 0.05) <= widest_shade;
  }
};

// What a ground surrounds: a word, a part of it, or a white box.
struct GroundMark {
  static constexpr int unknown = -2;
  static constexpr int none = -1;

  int ground = unknown;
  int lightest = 0;
  std::int64_t lightness = 0;  // how much lighter than the ground all its pixels are together
  Component light;             // all its light pixels
  bool is_box = false;
  // The levels of the ground right beside it.
  int samples = 0;
  std::int64_t sum = 0;
  std::int64_t sum_of_squares = 0;

  bool is_on_even_ground() const {
    constexpr int greatest_variance = 64;  // in a photograph, grain and lamplight leave some
    return sum_of_squares * samples - sum * sum <= greatest_variance * static_cast<std::int64_t>(samples) * samples;
  }
};

// Most pages have no panels and should lose no time here. A dark stretch as long as a letter is high covers one of the
// pixels that are looked at.
bool may_hold_ground(const CImage& grey, int limit, int text_height) {
  const int step = std::max(text_height / 2, 1);
  for (int y = step; y < grey.height(); y += step) {
    const auto is_dark = [&, above = grey.row(y - step), row = grey.row(y)](int x) {
      return x >= 0 && x < grey.width() && std::max(above[x], row[x]) < limit;
    };
    for (int x = text_height - 1; x < grey.width(); x += text_height) {
      if (!is_dark(x)) continue;
      int first = x;
      int last = x;
      while (is_dark(first - 1)) --first;
      while (is_dark(last + 1)) ++last;
      if (last - first + 1 >= text_height) return true;
    }
  }
  return false;
}

// Leaves 0 where no neighbour differs much. `lightest` and `darkest` are room for a row and a pixel either side.
ZELK_VECTORISED void find_flat_pixels(const std::uint8_t* above, const std::uint8_t* row, const std::uint8_t* below,
                                      int width, std::uint8_t min_level, std::uint8_t limit, std::uint8_t coarsest,
                                      std::uint8_t* __restrict lightest, std::uint8_t* __restrict darkest,
                                      std::uint8_t* __restrict out) {
  for (int x = 0; x < width; ++x) {
    lightest[x] = std::max(std::max(above[x], row[x]), below[x]);
    darkest[x] = std::min(std::min(above[x], row[x]), below[x]);
  }
  lightest[-1] = lightest[0];
  lightest[width] = lightest[width - 1];
  darkest[-1] = darkest[0];
  darkest[width] = darkest[width - 1];
  for (int x = 0; x < width; ++x) {
    const std::uint8_t high = std::max(std::max(lightest[x - 1], lightest[x]), lightest[x + 1]);
    const std::uint8_t low = std::min(std::min(darkest[x - 1], darkest[x]), darkest[x + 1]);
    const auto difference = static_cast<std::uint8_t>(high - low);
    out[x] = difference <= coarsest && high >= min_level && high < limit ? 0 : 255;
  }
}

// The pixels of a shade darker than paper, less the edges of what has it.
CImage flat_pixels(const CImage& grey, std::uint8_t min_level, std::uint8_t limit, std::uint8_t coarsest) {
  const int width = grey.width();
  std::vector<std::uint8_t> lightest(width + 2);
  std::vector<std::uint8_t> darkest(width + 2);
  std::vector<std::uint8_t> flat(width);
  return cut_rows(grey.size(), grey.resolution(), 1, [&](int y) {
    find_flat_pixels(grey.row(std::max(y - 1, 0)), grey.row(y), grey.row(std::min(y + 1, grey.height() - 1)), width,
                     min_level, limit, coarsest, lightest.data() + 1, darkest.data() + 1, flat.data());
    return flat.data();
  });
}

constexpr int no_panel = 255;

// `nearby` has the level of the nearest panel.
ZELK_VECTORISED void whiten_rims(std::uint8_t* __restrict row, const std::uint8_t* panels, const std::uint8_t* nearby,
                                 int width, std::uint8_t white) {
  for (int x = 0; x < width; ++x) {
    const bool is_beside_panel = nearby[x] != no_panel && panels[x] == no_panel;
    row[x] = is_beside_panel && row[x] >= nearby[x] - coarsest_flat ? white : row[x];
  }
}

class FlatPanels {
 public:
  FlatPanels(const CImage& grey, const CImage& flat, int min_level, int limit, int text_height)
      : min_level_(min_level),
        limit_(limit),
        grey_(grey),
        text_height_(text_height),
        areas_(flat),
        grounds_(areas_.size()),
        filled_(flat) {
    find_shades();
    if (std::ranges::none_of(grounds_, [](const FlatGround& ground) { return ground.shades != nullptr; })) return;
    for (FlatGround& ground : grounds_) ground.even = ground.is_even();
    drop_cut_grounds();
    areas_.for_each_run([&](int number, int y, const PixelRun& run) {
      if (!grounds_[number].shades) fill_bits(filled_.row(y), run.start, run.end, false);
    });
    holes_.emplace(filled_, false);
    marks_.resize(holes_->size());
    find_marks();
    level_grounds();
    find_light_pixels();
    find_words();
    find_initials();
  }

  bool found() const { return std::ranges::any_of(grounds_, &FlatGround::holds_words); }

  void redraw(CImage& grey, int white) const {
    const tagRECT rows = rows_to_redraw();
    CImage levels({rows.width(), rows.height()}, grey.resolution(), 8);
    levels.FillRect(nullptr, no_panel);
    const auto redraw_run = [&](const FlatGround& ground, int y, const PixelRun& run) {
      if (!ground.holds_words) return;
      std::fill_n(levels.row(y - rows.top) + run.start, run.length(), ground.level);
      const int contrast = std::max(ground.letter_level - ground.level, least_word_contrast) - ground.unevenness;
      for (int x = run.start; x < run.end; ++x) {
        const int difference = std::clamp(std::abs(grey_.row(y)[x] - ground.level) - ground.unevenness, 0, contrast);
        grey.row(y)[x] = static_cast<std::uint8_t>(white - white * difference / contrast);
      }
    };
    areas_.for_each_run([&](int number, int y, const PixelRun& run) { redraw_run(grounds_[number], y, run); });
    holes_->for_each_run([&](int number, int y, const PixelRun& run) {
      const GroundMark& mark = marks_[number];
      if (mark.ground >= 0 && !mark.is_box) redraw_run(grounds_[mark.ground], y, run);
    });
    // The axis on which a bar stands is darker than its rim, and stays whole.
    const CImage nearby = local_minimum(levels, soft_rim);
    for (int y = 0; y < rows.height(); ++y) {
      whiten_rims(grey.row(rows.top + y), levels.row(y), nearby.row(y), rows.width(), static_cast<std::uint8_t>(white));
    }
  }

 private:
  // From edge to edge of the page. Most panels are buttons and narrow bars. A mark between two panels of one shade may
  // reach further up or down than the one that it counts for.
  tagRECT rows_to_redraw() const {
    tagRECT panels;
    for (int i = 0; i < areas_.size(); ++i) {
      if (grounds_[i].holds_words) panels |= areas_[i].box;
    }
    for (int i = 0; i < holes_->size(); ++i) {
      const int ground = marks_[i].ground;
      if (ground >= 0 && grounds_[ground].holds_words) panels |= (*holes_)[i].box;
    }
    return panels.grown(grey_.width(), soft_rim) & grey_.bounds();
  }

  bool is_large(const Component& area) const {
    return std::min(area.box.width(), area.box.height()) >= text_height_ && area.area >= text_height_ * text_height_;
  }

  void find_shades() {
    areas_.for_each_run([&](int number, int y, const PixelRun& run) {
      if (!is_large(areas_[number])) return;
      std::unique_ptr<PixelCounts>& shades = grounds_[number].shades;
      if (!shades) shades = std::make_unique<PixelCounts>();
      for (int x = run.start; x < run.end; ++x) ++(*shades)[grey_.row(y)[x]];
    });
    for (FlatGround& ground : grounds_) {
      if (!ground.shades) continue;
      ground.level = level_fractile(*ground.shades, 0.5);
      ground.unevenness = level_fractile(*ground.shades, 0.75) - level_fractile(*ground.shades, 0.25);
    }
  }

  // A ground that ends where the light falls off, and not at an edge, would leave half a word behind. An even one that
  // fades into white is kept, for no other search turns pale panels.
  void drop_cut_grounds() {
    constexpr int runs_per_cut = 50;  // photographed posters had 3 to 24, and the bars of tickets no cut at all
    std::vector<int> runs(grounds_.size());
    std::vector<int> cut(grounds_.size());
    areas_.for_each_run([&](int number, int y, const PixelRun& run) {
      const FlatGround& ground = grounds_[number];
      if (!ground.shades) return;
      const std::uint8_t* row = grey_.row(y);
      const auto is_cut = [&](int inside, int beyond) {
        if (beyond < 0 || beyond >= grey_.width() || std::abs(row[beyond] - row[inside]) >= coarsest_flat) return false;
        return row[beyond] < min_level_ || (!ground.even && row[beyond] >= limit_);
      };
      ++runs[number];
      cut[number] += is_cut(run.start, run.start - soft_rim) || is_cut(run.end - 1, run.end - 1 + soft_rim);
    });
    for (int i = 0; i < areas_.size(); ++i) {
      if (runs_per_cut * cut[i] > runs[i]) grounds_[i].shades = nullptr;
    }
  }

  // Calls `visit(mark, area)` for what lies left and right of each run of a mark.
  template <typename Visit>
  void for_each_neighbour(Visit visit) {
    holes_->for_each_run([&](int number, int y, const PixelRun& run) {
      GroundMark& mark = marks_[number];
      if (mark.ground == GroundMark::none) return;
      visit(mark, areas_.at(run.start - 1, y));
      visit(mark, areas_.at(run.end, y));
    });
  }

  // A mark has one ground around it, which comes first, and perhaps more of the same in the counters of its letters.
  void find_marks() {
    for_each_neighbour([&](GroundMark& mark, int area) {
      if (mark.ground == GroundMark::unknown) mark.ground = area;
      const bool is_ground = area >= 0 && mark.ground >= 0 && area >= mark.ground &&
                             std::abs(grounds_[area].level - grounds_[mark.ground].level) <= coarsest_flat;
      if (!is_ground) mark.ground = GroundMark::none;
    });
    for_each_neighbour([&](GroundMark& mark, int area) {
      if (area != mark.ground) grounds_[area].outer = mark.ground;
    });
    for (FlatGround& ground : grounds_) {
      if (ground.outer >= 0 && grounds_[ground.outer].outer >= 0) ground.outer = grounds_[ground.outer].outer;
    }
    for (GroundMark& mark : marks_) {
      if (mark.ground >= 0 && grounds_[mark.ground].outer >= 0) mark.ground = grounds_[mark.ground].outer;
      if (mark.ground >= 0 && !grounds_[mark.ground].shades) mark.ground = GroundMark::none;
    }
  }

  // The table on which a ticket was photographed adjoins its coloured bar, the camera has blurred the edge between
  // them, and the lamp lights one side more than the other. So marks are compared with what is right beside them.
  void level_grounds() {
    constexpr int grain = 8;
    const auto is_uneven = [&](int ground) { return ground >= 0 && grounds_[ground].shades && !grounds_[ground].even; };
    holes_->for_each_run([&](int number, int y, const PixelRun& run) {
      GroundMark& mark = marks_[number];
      if (!is_uneven(mark.ground)) return;
      std::uint8_t* row = grey_.row(y);
      const int beside = (row[run.start - 1] + row[run.end]) / 2;
      ++mark.samples;
      mark.sum += beside;
      mark.sum_of_squares += beside * beside;
      const int shift = grounds_[mark.ground].level - beside;
      for (int x = run.start; x < run.end; ++x) row[x] = static_cast<std::uint8_t>(std::clamp(row[x] + shift, 0, 255));
    });
    areas_.for_each_run([&](int number, int y, const PixelRun& run) {
      if (is_uneven(number)) std::fill_n(grey_.row(y) + run.start, run.length(), grounds_[number].level);
    });
    for (FlatGround& ground : grounds_) {
      if (ground.shades && !ground.even) ground.unevenness = grain;
    }
  }

  void find_light_pixels() {
    holes_->for_each_run([&](int number, int y, const PixelRun& run) {
      GroundMark& mark = marks_[number];
      if (mark.ground < 0) return;
      fill_bits(filled_.row(y), run.start, run.end, true);
      for (int x = run.start; x < run.end; ++x) {
        const int shade = grey_.row(y)[x];
        mark.lightest = std::max(mark.lightest, shade);
        mark.lightness += shade - grounds_[mark.ground].level;
      }
    });
    CImage light(grey_.size(), grey_.resolution(), 1);
    holes_->for_each_run([&](int number, int y, const PixelRun& run) {
      const GroundMark& mark = marks_[number];
      // JPEG leaves a light rim around the dark letters on a tinted card.
      if (mark.ground < 0 || mark.lightness <= 0) return;
      if (mark.lightest - grounds_[mark.ground].level < least_word_contrast) return;
      const int limit = (grounds_[mark.ground].level + mark.lightest) / 2;
      for (int x = run.start; x < run.end; ++x) {
        if (grey_.row(y)[x] > limit) set_bit(light.row(y), x);
      }
    });
    const Components parts(light);
    std::vector<int> owners(parts.size(), GroundMark::unknown);
    parts.for_each_run([&](int part, int y, const PixelRun& run) {
      if (owners[part] == GroundMark::unknown) owners[part] = holes_->at(run.start, y);
    });
    for (int part = 0; part < parts.size(); ++part) {
      Component& all = marks_[owners[part]].light;
      all.area += parts[part].area;
      all.perimeter += parts[part].perimeter;
    }
  }

  void find_words() {
    for (int i = 0; i < holes_->size(); ++i) {
      GroundMark& mark = marks_[i];
      if (mark.light.area == 0) {
        if (mark.ground >= 0) grounds_[mark.ground].depth_of_others += std::abs(mark.lightness);
        continue;
      }
      mark.light.box = (*holes_)[i].box;
      mark.is_box = is_light_box(mark.light, text_height_);
      if (mark.is_box) continue;
      FlatGround& ground = grounds_[mark.ground];
      const bool found = is_word(mark.light) && (ground.even || mark.is_on_even_ground());
      if (found) ground.holds_words = true;
      (found ? ground.depth_of_words : ground.depth_of_others) += std::abs(mark.lightness);
    }
    for (FlatGround& ground : grounds_) {
      if (!ground.even && ground.depth_of_others > ground.depth_of_words) ground.holds_words = false;
    }
    leave_labels_with_cut_words();
    holes_->for_each_run([&](int number, int y, const PixelRun& run) {
      const GroundMark& mark = marks_[number];
      if (mark.ground < 0 || mark.is_box || !grounds_[mark.ground].holds_words) return;
      FlatGround& ground = grounds_[mark.ground];
      if (!ground.letter_shades) ground.letter_shades = std::make_unique<PixelCounts>();
      for (int x = run.start; x < run.end; ++x) {
        const int shade = grey_.row(y)[x];
        if (2 * shade > ground.level + mark.lightest) ++(*ground.letter_shades)[shade];
      }
    });
    for (FlatGround& ground : grounds_) {
      if (ground.letter_shades) ground.letter_level = level_fractile(*ground.letter_shades, 0.9);
      if (ground.outer < 0) continue;
      const FlatGround& outer = grounds_[ground.outer];
      ground.holds_words = outer.holds_words;
      ground.letter_level = outer.letter_level;
      ground.unevenness = outer.unevenness;
    }
  }

  // On a label as tight as those of a calendar's entries, "Annual" may come so near to the edge that it opens to the
  // paper outside. It would stay light beside a redrawn "report", and then no other search could turn it.
  void leave_labels_with_cut_words() {
    // In text heights. Price stickers are higher, and where they overlap, no other search can turn them.
    constexpr int highest_label = 3;
    constexpr int largest_whole = 4;  // times what is cut
    const auto is_label = [&](int ground) {
      return ground >= 0 && grounds_[ground].holds_words && areas_[ground].box.height() < highest_label * text_height_;
    };
    std::vector<std::int64_t> cut(grounds_.size());
    holes_->for_each_run([&](int number, int y, const PixelRun& run) {
      if (marks_[number].ground != GroundMark::none) return;
      const int before = areas_.at(run.start - 1, y);
      const int ground = is_label(before) ? before : areas_.at(run.end, y);
      if (!is_label(ground)) return;
      // The shade of the ground returns beyond a letter, but not beyond the edge.
      const tagRECT& box = areas_[ground].box;
      std::int64_t light = 0;
      const auto add = [&](int x) {
        const int difference = grey_.row(y)[x] - grounds_[ground].level;
        if (difference >= least_word_contrast) light += difference;
        if (std::abs(difference) <= widest_shade) cut[ground] += std::exchange(light, 0);
      };
      if (ground == before) {
        for (int x = run.start; x < std::min(run.end, box.right); ++x) add(x);
      } else {
        for (int x = run.end - 1; x >= std::max(run.start, box.left); --x) add(x);
      }
    });
    for (std::size_t i = 0; i < grounds_.size(); ++i) {
      if (largest_whole * cut[i] > grounds_[i].depth_of_words) grounds_[i].holds_words = false;
    }
  }

  // Dark initials on a disc. Paper is sought by squares, which leave the roundings of the disc as strokes: "I JD I".
  void find_initials() {
    struct Disc {
      int filled = 0;
      int highest_mark = 0;
    };
    std::vector<Disc> discs(grounds_.size());
    for (int i = 0; i < holes_->size(); ++i) {
      const GroundMark& mark = marks_[i];
      if (mark.ground < 0) continue;
      const Component& shape = (*holes_)[i];
      discs[mark.ground].filled += shape.area;
      if (mark.lightness < 0)
        discs[mark.ground].highest_mark = std::max(discs[mark.ground].highest_mark, shape.box.height());
    }
    for (int i = 0; i < areas_.size(); ++i) {
      FlatGround& ground = grounds_[i];
      if (!ground.even || ground.holds_words) continue;
      const auto& [filled, highest_mark] = discs[i];
      const tagRECT& box = areas_[i].box;
      const double density = static_cast<double>(areas_[i].area + filled) / static_cast<double>(box.area());
      const bool is_round = 10 * std::abs(box.width() - box.height()) <= box.width() && density > 0.7 && density < 0.85;
      const bool holds_letters = 2 * highest_mark >= text_height_ && 3 * highest_mark <= 2 * box.height();
      if (!is_round || !holds_letters) continue;
      ground.holds_words = true;
      ground.letter_level = 2 * ground.level;  // so that black letters stay black
    }
  }

  // The counters of large bold letters are no words: they are blobs, or have but a stroke around them.
  bool is_word(const Component& mark) const {
    constexpr int min_height = 6;
    constexpr int min_word_intricacy = 40;
    constexpr double min_ground_around = 0.85;
    if (mark.box.height() < min_height || mark.intricacy() < min_word_intricacy) return false;
    const tagRECT around = mark.box.grown(mark.box.height() / 2, 0);
    return ImageHistogram(filled_, &around)[1] >= min_ground_around * static_cast<double>(around.area());
  }

  const int min_level_;
  const int limit_;
  CImage grey_;
  const int text_height_;
  const Components areas_;  // of one shade each
  std::vector<FlatGround> grounds_;
  CImage filled_;                    // the large areas with their marks
  std::optional<Components> holes_;  // between the large areas
  std::vector<GroundMark> marks_;
};

}  // namespace

void lighten_flat_panels(EditedPage grey, int white, int text_height, bool is_enlarged) {
  const int limit = static_cast<int>(palest_ground * white);
  if (!may_hold_ground(grey, limit, text_height)) return;
  const int min_level = static_cast<int>(darkest_ground * white);
  // Enlarged, the edge between two panels goes from one shade to the other in several steps. But so do the strokes of a
  // letter, and a badge must keep some ground around them.
  const CImage flat = flat_pixels(grey, min_level, limit, is_enlarged ? coarsest_enlarged_flat : coarsest_flat);
  const FlatPanels panels(grey, flat, min_level, limit, text_height);
  if (panels.found()) panels.redraw(grey.change(), white);
}

}  // namespace zelk
