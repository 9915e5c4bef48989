/*
 * Draws corpus samples and turns them into labelled examples for the shape classifier. Each sample
 * is packed into a bitmap, made into an engine segment and measured by the engine's own functions,
 * with tables computed here. The alphabet is first reduced to texts that have a trained code, on
 * which the labelling of single glyphs relies.
 */
#include "training/csel/examples.h"

#include <algorithm>
#include <cmath>

#include "engine/model/choice/choice.h"
#include "engine/model/choice/ravlin_code.h"
#include "host/image/pixels.h"
#include "training/corpus/parallel.h"

namespace zelk::training {
namespace {

// Each has the shape of a far commoner character, and the engine has no rule that would tell them apart.
constexpr std::u16string_view untrained = u"|`·×";

ShapeExample example_of(const GlyphSample& sample, const csel::NormalisationTables& tables) {
  const auto [segment, features] = csel::cs_segment_features(segment_of(sample), tables);
  ShapeExample example;
  // A pair keeps the default join code. For a glyph, value() would throw if its text had no
  // trained code.
  if (sample.kind == SampleKind::glyph) example.code = trained_code(sample.text).value();
  example.shape = csel::cs_proto_setup(features);
  example.aspect = segment.aspect_percent();
  example.lines = csel::cs_line_codes(segment, csel::PageControl{}.resolution_factor);
  std::ranges::copy(csel::dark_patterns(features.zoning), example.patterns.begin());
  return example;
}

}  // namespace

csel::NormalisationTables normalisation_tables() {
  csel::NormalisationTables tables;
  for (std::uint32_t value = 0; value < tables.squares.size(); ++value) tables.squares[value] = value * value;
  for (std::size_t index = 0; index < tables.inverse_roots.size(); ++index) {
    const long root = std::lround(256 * std::sqrt(512.0 / static_cast<double>(index + 128)));
    // Only the part above 256 is stored, so that it fits a byte. Index 128 gives 362 - 256 = 106;
    // index 0 gives 512 - 256 = 256 and is capped at 255.
    tables.inverse_roots[index] = static_cast<std::uint8_t>(std::min(255L, root - 256));
  }
  return tables;
}

segment_struct segment_of(const GlyphSample& sample) {
  PackedBitmap packed = pack(sample.ink);
  PIXELS image;
  image.assign(sample.ink.width, sample.ink.height, packed.bytes_per_line, 1, packed.bytes.data());
  // The sample lists its lines from top to bottom, while the segment wants the baseline first.
  const auto [cap_line, x_line, baseline, descender_line] = sample.sublines;
  return pixels_to_segment(image, {baseline, x_line, cap_line, descender_line});
}

std::optional<Ravlin> trained_code(std::u16string_view text) {
  const CLASS_CH choice(CLASSIFIER_NAME::CSEL, 0, text);
  const auto [code, remaining] = RavlinChrConv::CLASS_CH2Ravlin(choice, 0, true);
  if (remaining != 0 || code == Ravlin::reject || choice.is_any_of(untrained)) return std::nullopt;
  return code;
}

std::vector<ShapeExample> draw_shape_examples(SamplerOptions options, int glyphs, int pairs, int threads) {
  // Has to happen before the options are moved into the sampler.
  std::erase_if(options.alphabet, [](const WeightedText& entry) { return !trained_code(entry.text); });
  const GlyphSampler sampler(std::move(options));
  const csel::NormalisationTables tables = normalisation_tables();
  std::vector<ShapeExample> examples(glyphs + pairs);
  // Every index has its own slot, so the threads need no lock and the glyphs stay ahead of the
  // pairs.
  parallel_for(examples.size(), threads, [&](std::size_t index) {
    const SampleKind kind = static_cast<int>(index) < glyphs ? SampleKind::glyph : SampleKind::touching_pair;
    examples[index] = example_of(sampler.sample(index, kind), tables);
  });
  return examples;
}

}  // namespace zelk::training
