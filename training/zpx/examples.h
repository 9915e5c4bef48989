// Glyphs of the corpus as the ZPX engine sees them.
#pragma once

#include <optional>
#include <vector>

#include "engine/recognition/zpx/shape/char_template.h"
#include "engine/recognition/zpx/shape/feature_vector.h"
#include "training/corpus/glyph_sampler.h"
#include "training/zpx/characters.h"

namespace zelk::training {

struct ZpxExample {
  int code = 0;  // of its shape, or the reject code
  ZpxTemplateBits bits;
  int aspect_code = 0;
  bool is_small = false;
  std::optional<ZPX_FEATURES> features;
};

ZPX_BITMAP to_zpx_bitmap(const Bitmap& ink);

struct ZpxDraw {
  int count = 0;
  float reject_share = 0;  // pairs, fragments and dirt
  int threads = 1;
};

// Samples that give no template are left out.
std::vector<ZpxExample> draw_zpx_examples(const ZpxCharacters& characters, const SamplerOptions& options, ZpxDraw draw);
// The accent zones of the letters that have a family, each with its accent class as the code.
std::vector<ZpxExample> draw_accent_examples(const ZpxCharacters& characters, SamplerOptions options, ZpxDraw draw);

}  // namespace zelk::training
