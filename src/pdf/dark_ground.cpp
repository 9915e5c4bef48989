// A threshold can part two shades. A timetable or a poster has red, blue and black boxes side by side, with letters
// that may be lighter or darker than their own box, so their ground is wiped box by box. It ends at a sudden change of
// shade.
#include "pdf/dark_ground.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <vector>

#include "host/image/components.h"
#include "host/image/image_ops.h"

namespace zelk::pdf {
namespace {

constexpr int white = 255;
constexpr int paper_white = 250;
constexpr int darkest_light_ground = 205;  // dark text on lighter ground is left as it is
constexpr int min_sure_contrast = 100;
constexpr int tallest_pale_letter = standard_dpi / 4;  // a watermark is taller
constexpr int steepest_gradient = 3;                   // from one pixel to the next
constexpr int max_drawn_letter = 2 * standard_dpi;
constexpr int min_contrast = 40;
constexpr std::array<tagPOINT, 4> sides{{{-1, 0}, {0, -1}, {1, 0}, {0, 1}}};

class GroundRemoval {
 public:
  GroundRemoval(const CImage& picture, const CImage& lettering, std::span<const tagRECT> images)
      : lettering_(lettering), images_(images) {
    grey_.ConvertImageArea(picture, 8);
  }

  void wipe_around(const tagRECT& letter) {
    const tagRECT area = letter.grown(2, 2) & grey_.bounds();
    const Levels levels = levels_in(area);
    const auto [ground, ink] = levels;
    const bool is_pale = ground - ink < min_sure_contrast && letter.height() <= tallest_pale_letter;
    if (ground >= darkest_light_ground && !is_pale) return;
    if (letters_.empty()) prepare_maps();
    letters_.push_back({area, levels});
    if (ground >= paper_white) return;
    // A rule close to the letter is no ground, or it would be wiped off with all the table's others.
    const auto is_ground = [&](int level) { return 2 * std::abs(level - ground) < std::abs(ink - ground); };
    for (int y = area.top; y < area.bottom; ++y) {
      for (int x = area.left; x < area.right; ++x) {
        if (is_ground(grey_.row(y)[x])) take(x, y);
      }
    }
    spread();
  }

  CImage result() && {
    if (letters_.empty()) return {};
    CImage wiped = grey_;
    for (int y = 0; y < grey_.height(); ++y) {
      for (int x = 0; x < grey_.width(); ++x) {
        if (ground_.row(y)[x] || is_soft_edge(x, y)) wiped.row(y)[x] = white;
      }
    }
    redraw_drawn_letters(wiped);
    for (const Letter& letter : letters_) {
      const tagRECT& area = letter.area;
      for (int y = area.top; y < area.bottom; ++y) {
        for (int x = area.left; x < area.right; ++x) wiped.row(y)[x] = white - coverage_at(x, y, letter.levels);
      }
    }
    return wiped;
  }

 private:
  void prepare_maps() {
    ground_ = CImage(grey_.size(), {}, 8);
    in_image_ = CImage(grey_.size(), {}, 1);
    for (const tagRECT& image : images_) in_image_.nsW32_SetRect(&image);
  }

  struct Levels {
    int ground = white;
    int ink = 0;
  };

  struct Letter {
    tagRECT area;
    Levels levels;
  };

  // A paler watermark may run through the letter, or lie unseen below its ground.
  int coverage_at(int x, int y, const Levels& letter) const {
    const int coverage = lettering_.row(y)[x];
    const int expected = coverage * std::abs(letter.ground - letter.ink) / white;
    return 2 * std::abs(letter.ground - grey_.row(y)[x]) < expected ? 0 : coverage;
  }

  // Of a letter that is only outlined nothing is covered, and its ground cannot be told from its ink.
  Levels levels_in(const tagRECT& area) const {
    constexpr int full_coverage = 200;
    PixelCounts ground{}, ink{};
    bool is_covered = false, has_full_ink = false;
    for (int y = area.top; y < area.bottom; ++y) {
      for (int x = area.left; x < area.right; ++x) {
        const int coverage = lettering_.row(y)[x];
        is_covered |= coverage > 0;
        has_full_ink |= coverage >= full_coverage;
        if (coverage == 0) ++ground[grey_.row(y)[x]];
        if (coverage >= full_coverage) ++ink[grey_.row(y)[x]];
      }
    }
    if (!is_covered) return {};
    return {level_fractile(ground, 0.5), has_full_ink ? level_fractile(ink, 0.5) : 0};
  }

  // What is neither ground nor text.
  CImage other_marks() const {
    CImage marks(grey_.size(), {}, 1);
    for (int y = 0; y < grey_.height(); ++y) {
      for (int x = 0; x < grey_.width(); ++x) {
        if (!ground_.row(y)[x] && !lettering_.row(y)[x]) marks.SetPixel(x, y, 1);
      }
    }
    return marks;
  }

  struct Mark {
    std::int64_t ground_sum = 0;
    int ground_count = 0;
    bool holds_text = false;
    int contrast = 0;

    int ground() const { return static_cast<int>(ground_sum / ground_count); }
  };

  std::vector<Mark> marks_on_ground(const Components& shapes) const {
    std::vector<Mark> marks(shapes.size());
    shapes.for_each_run([&](int number, int y, const PixelRun& run) {
      for (const int x : {run.start - 1, run.end}) {
        if (x < 0 || x >= grey_.width()) continue;
        marks[number].holds_text |= lettering_.row(y)[x] > 0;
        if (!ground_.row(y)[x]) continue;
        marks[number].ground_sum += grey_.row(y)[x];
        ++marks[number].ground_count;
      }
    });
    return marks;
  }

  // A headline may be drawn as curves. In white it would vanish with the ground, so every mark of a letter's size on it
  // becomes ink. A box that holds text of its own stays white.
  void redraw_drawn_letters(CImage& wiped) const {
    const Components shapes(other_marks());
    std::vector<Mark> marks = marks_on_ground(shapes);
    const auto for_each_pixel = [&](auto visit) {
      shapes.for_each_run([&](int number, int y, const PixelRun& run) {
        const tagRECT& box = shapes[number].box;
        Mark& mark = marks[number];
        const bool is_small = std::max(box.width(), box.height()) <= max_drawn_letter;
        if (!is_small || mark.holds_text || mark.ground_count == 0) return;
        for (int x = run.start; x < run.end; ++x) {
          visit(mark, std::abs(grey_.row(y)[x] - mark.ground()), wiped.row(y)[x]);
        }
      });
    };
    for_each_pixel([](Mark& mark, int contrast, std::uint8_t&) { mark.contrast = std::max(mark.contrast, contrast); });
    for_each_pixel([](const Mark& mark, int contrast, std::uint8_t& pixel) {
      if (mark.contrast >= min_contrast) pixel = white - white * contrast / mark.contrast;
    });
  }

  void take(int x, int y) {
    if (ground_.row(y)[x] || lettering_.row(y)[x]) return;
    ground_.row(y)[x] = 1;
    front_.push_back({x, y});
  }

  void spread() {
    while (!front_.empty()) {
      const auto [x, y] = front_.back();
      front_.pop_back();
      for (const auto& [dx, dy] : sides) {
        if (!grey_.bounds().contains_pixel(x + dx, y + dy)) continue;
        // A photograph has a place of any shade at its edge.
        if (in_image_.GetPixel(x + dx, y + dy) != in_image_.GetPixel(x, y)) continue;
        if (std::abs(grey_.row(y + dy)[x + dx] - grey_.row(y)[x]) <= steepest_gradient) take(x + dx, y + dy);
      }
    }
  }

  // Between the ground and a lighter neighbour, where it would stay behind as a hairline.
  bool is_soft_edge(int x, int y) const {
    if (!grey_.bounds().grown(-1, -1).contains_pixel(x, y) || lettering_.row(y)[x]) return false;
    const int level = grey_.row(y)[x];
    return std::ranges::any_of(sides, [&](tagPOINT side) {
      return ground_.row(y + side.y)[x + side.x] && grey_.row(y + side.y)[x + side.x] < level &&
             grey_.row(y - side.y)[x - side.x] > level;
    });
  }

  const CImage& lettering_;
  const std::span<const tagRECT> images_;
  CImage grey_;
  CImage ground_;  // 1 where it has been found
  CImage in_image_;
  std::vector<tagPOINT> front_;
  std::vector<Letter> letters_;
};

}  // namespace

CImage without_dark_ground(const CImage& picture, const CImage& lettering, std::span<const Glyph> glyphs,
                           std::span<const tagRECT> images) {
  if (lettering.empty()) return {};
  GroundRemoval removal(picture, lettering, images);
  for (const Glyph& glyph : glyphs) removal.wipe_around(glyph.box);
  return std::move(removal).result();
}

}  // namespace zelk::pdf
