// Corpus glyphs as the shape classifier sees them.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "engine/recognition/csel/search/library_sets.h"
#include "training/corpus/glyph_sampler.h"

namespace zelk::training {

struct ShapeExample {
  Ravlin code = Ravlin::join;  // the join code for a touching pair
  csel::ShapeVector shape;
  int aspect = 0;
  csel::LineCodes lines;
  std::array<std::uint8_t, csel::pattern_table_count> patterns{};
};

// Computed, not trained: they give the feature vector the length 256.
csel::NormalisationTables normalisation_tables();

segment_struct segment_of(const GlyphSample& sample);

// The code of a character or ligature; nothing for those that the classifier leaves to others.
std::optional<Ravlin> trained_code(std::u16string_view text);

// `glyphs` single characters, followed by `pairs` touching pairs.
std::vector<ShapeExample> draw_shape_examples(SamplerOptions options, int glyphs, int pairs, int threads);

}  // namespace zelk::training
