// A few glyphs that are set side by side, printed and scanned.
#pragma once

#include <optional>
#include <vector>

#include "training/corpus/degradation.h"
#include "training/corpus/type_variation.h"

namespace zelk::training {

// Distances are in ems.
class Specimen {
 public:
  struct Scan {
    Bitmap ink;
    float cap_line = 0;  // rows of `ink`
    float x_line = 0;
    float baseline = 0;
    float descender_line = 0;

    // Adds paper on all sides.
    void add_margin(int pixels);
  };

  Specimen(const Typeface& typeface, float em_pixels, TypeVariation variation, const Degradation& degradation);

  const Typeface& typeface() const { return typeface_; }

  void append(const GlyphOutline& glyph, float extra_space);
  // Places the glyph so that it runs `overlap` deep into the one before.
  void append_touching(const GlyphOutline& glyph, float overlap);
  // The scan will be cut down to the glyph appended last, each cut missing its edge by the given distance.
  void keep_only_last(float left_error, float right_error);

  // Nothing when so much ink was lost that nobody could read it.
  std::optional<Scan> scan(Random& random) const;

 private:
  struct Cut {
    std::size_t glyph;
    float left_error;
    float right_error;
  };

  const Typeface& typeface_;
  float em_pixels_;
  TypeVariation variation_;
  Degradation degradation_;
  std::vector<std::vector<Contour>> glyphs_;
  float pen_ = 0;
  std::optional<Cut> cut_;
};

}  // namespace zelk::training
