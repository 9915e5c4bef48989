// An endless, reproducible supply of scanned-looking glyphs, and of the things that get mistaken for glyphs.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "training/corpus/alphabet.h"
#include "training/corpus/font_catalogue.h"
#include "training/corpus/image.h"
#include "training/corpus/random.h"

namespace zelk::training {

enum class SampleKind {
  glyph,          // one whole character or ligature
  touching_pair,  // two neighbours, sometimes three, that have run together
  loose_pair,     // two neighbours that stand apart, as a wrong join gives them
  fragment,       // about half a letter
  dirt,           // a blot, a scratch or a bit of a picture
};

// Rows from the top of the sample, on pixel corners: a letter that stands on the baseline has baseline = height.
struct SampleSublines {
  int cap_line = 0;
  int x_line = 0;
  int baseline = 0;
  int descender_line = 0;
};

struct GlyphSample {
  Bitmap ink;           // cropped tightly, never empty
  std::u16string text;  // of a pair: all its letters; of a fragment: the whole letter; of dirt: empty
  SampleKind kind = SampleKind::glyph;
  SampleSublines sublines;
  const FontEntry* font = nullptr;  // owned by the sampler
  float em_pixels = 0;
  bool is_small_capital = false;  // `text` is then the capital
  bool is_old_style_figure = false;
};

struct SamplerOptions {
  std::vector<FontEntry> fonts = font_catalogue(FontSet::training);
  std::vector<WeightedText> alphabet = western_alphabet();
  std::uint64_t seed = 1;
  float severity = 1;          // of the degradation; 0 is clean
  float variation = 1;         // how freely the faces are redrawn; 0 leaves them as they are
  float chopped_share = 0.1f;  // of glyphs that are cut free from touching neighbours
  bool thermal_print = false;  // as tills make it, worn and on a coarse scan
  float min_em = 24;           // pixels; most samples are body text of 32 to 54
  float max_em = 110;
};

// Draws what receipts hold.
SamplerOptions receipt_sampling();

class Typeface;

// A sample depends only on the options and its index, so any number of threads may draw (see parallel.h).
class GlyphSampler {
 public:
  explicit GlyphSampler(SamplerOptions options = {});

  GlyphSample sample(std::uint64_t index, SampleKind kind = SampleKind::glyph) const;
  // The given character or ligature. Throws when hardly any font has it.
  GlyphSample sample_of(std::u16string_view text, std::uint64_t index) const;

 private:
  std::optional<GlyphSample> attempt(SampleKind kind, std::u16string_view text, Random& random) const;
  GlyphSample draw(SampleKind kind, std::u16string_view text, Random& random) const;

  SamplerOptions options_;
  std::vector<const Typeface*> typefaces_;
  Lottery fonts_;
  Lottery texts_;
};

}  // namespace zelk::training
