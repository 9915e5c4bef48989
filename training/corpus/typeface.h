// A font file as outlines. Lengths are in ems, and y grows upwards from the baseline.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace zelk::training {

struct Point {
  float x = 0;
  float y = 0;
};

using Contour = std::vector<Point>;  // a closed polygon with the ink on its left

struct GlyphOutline {
  std::vector<Contour> contours;
  float advance = 0;
};

struct FontFeatures {
  bool ligatures = true;  // ff, fi, fl, ffi, ffl
  bool small_capitals = false;
  bool old_style_figures = false;
  bool proportional_figures = false;  // a "1" takes less room than the others
};

struct ShapedGlyph {
  const GlyphOutline* outline = nullptr;  // owned by the typeface; null when it lacks the character
  std::u16string text;                    // several letters for a ligature
  float advance = 0;                      // with kerning
};

struct FontMetrics {
  float cap_height = 0;
  float x_height = 0;
  float ascender = 0;
  float descender = 0;  // below the baseline, positive
};

// May be used from several threads at once.
class Typeface {
 public:
  // The installed font of that name, opened once and kept. Throws when it cannot be read.
  static const Typeface& named(const std::string& name);
  ~Typeface();

  const FontMetrics& metrics() const { return metrics_; }
  bool is_italic() const;
  bool is_bold() const;
  bool is_fixed_pitch() const;

  std::vector<ShapedGlyph> shape(std::u16string_view text, FontFeatures features = {}) const;
  // The one glyph that stands for `text`, or null. Remembers its answers.
  const GlyphOutline* glyph(std::u16string_view text, FontFeatures features = {}) const;

 private:
  struct Font;
  explicit Typeface(const std::string& path);

  std::unique_ptr<Font> font_;
  FontMetrics metrics_;
};

}  // namespace zelk::training
