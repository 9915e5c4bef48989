/*
 * Draws labelled training examples by putting sampled glyph images through the engine's own
 * template and feature code. Both drawing functions share one parallel helper, which calls a maker
 * once per index and drops the samples that yield nothing. Character examples carry a shape code
 * or the reject code, accent examples an accent class.
 */
#include "training/zpx/examples.h"

#include "engine/recognition/zpx/shape/accent_zone.h"
#include "host/language/character_classes.h"
#include "training/corpus/parallel.h"

namespace zelk::training {
namespace {

// A waist in a bare letter must not pass for an accent, and bare letters are far commoner.
constexpr float bare_letter_weight = 25;

// Repeats act as weights: touching pairs make up three of the seven entries, fragments and dirt
// one each.
constexpr SampleKind reject_kinds[] = {SampleKind::touching_pair, SampleKind::touching_pair, SampleKind::touching_pair,
                                       SampleKind::loose_pair,    SampleKind::loose_pair,    SampleKind::fragment,
                                       SampleKind::dirt};

// The network looks only above the letter, and the engine reads a breve's score from the output for the caron.
zpx_accent::Class accent_seen_on(char16_t letter) {
  const zpx_accent::Class accent = accent_class_of(letter);
  if (accent == zpx_accent::cedilla || accent == zpx_accent::ogonek) return zpx_accent::none;
  return accent == zpx_accent::breve ? zpx_accent::caron : accent;
}

std::vector<ZpxExample> draw_all(ZpxDraw draw, auto make_example) {
  // Each index writes only its own slot, so the threads need no lock and do not affect the order.
  // Fewer than draw.count examples may come back.
  std::vector<std::optional<ZpxExample>> drawn(draw.count);
  parallel_for(drawn.size(), draw.threads, [&](std::size_t index) { drawn[index] = make_example(index); });
  std::vector<ZpxExample> examples;
  for (const std::optional<ZpxExample>& example : drawn) {
    if (example) examples.push_back(*example);
  }
  return examples;
}

}  // namespace

ZPX_BITMAP to_zpx_bitmap(const Bitmap& ink) {
  ZPX_BITMAP bitmap(ink.width, ink.height);
  bitmap.pixels = ink.pixels;
  return bitmap;
}

std::vector<ZpxExample> draw_zpx_examples(const ZpxCharacters& characters, const SamplerOptions& options,
                                          ZpxDraw draw) {
  const GlyphSampler sampler(options);
  return draw_all(draw, [&](std::size_t index) -> std::optional<ZpxExample> {
    // Seeding by index makes the choice of kind the same whatever the number of threads.
    Random random(~options.seed, index);
    const SampleKind kind = random.chance(draw.reject_share) ? random.pick(reject_kinds) : SampleKind::glyph;
    const GlyphSample sample = sampler.sample(index, kind);
    const int code = kind == SampleKind::glyph ? characters.shape_code_of(sample.text) : zpx_reject_code;
    const ZPX_BITMAP bitmap = to_zpx_bitmap(sample.ink);
    const std::optional<ZPX_TEMPLATE> reduced = zpx_build_template(bitmap);
    // Code 0 means that the script lacks the text, so there is nothing to label the image with.
    if (code == 0 || !reduced) return std::nullopt;
    return ZpxExample{code, reduced->bits, reduced->aspect_code, reduced->is_small, zpx_extract_features(bitmap)};
  });
}

std::vector<ZpxExample> draw_accent_examples(const ZpxCharacters& characters, SamplerOptions options, ZpxDraw draw) {
  options.alphabet.clear();
  for (const ZPX_SHAPE_RECORD& record : characters.records()) {
    const bool is_common = U2I(record.unicode).accent == AccentMark::none;
    // In a family with four accented letters the bare one thus weighs 25 against 4 for the others
    // together.
    if (record.accent_family != 0) options.alphabet.push_back({{record.unicode}, is_common ? bare_letter_weight : 1});
  }
  const GlyphSampler sampler(options);
  return draw_all(draw, [&](std::size_t index) -> std::optional<ZpxExample> {
    const GlyphSample sample = sampler.sample(index);
    const std::optional<ZPX_BITMAP> zone = zpx_accent_zone_image(to_zpx_bitmap(sample.ink), false);
    if (!zone) return std::nullopt;
    return ZpxExample{accent_seen_on(sample.text[0]), {}, 0, false, zpx_extract_features(*zone)};
  });
}

}  // namespace zelk::training
