#include "training/zpx/builtin_tables.h"

#include <algorithm>
#include <ostream>

#include "engine/recognition/zpx/data/vietnamese.h"
#include "engine/recognition/zpx/shape/builtin_data.h"
#include "host/services/log.h"
#include "training/corpus/typeface.h"
#include "training/zpx/examples.h"
#include "training/zpx/networks.h"
#include "training/zpx/prototypes.h"

namespace zelk::training {
namespace {

constexpr int samples_per_mask = 100;
constexpr int mask_height = 32;
constexpr int mask_threshold = 25;
constexpr int vietnamese_mask_count = 77;
constexpr int samples_per_posture = 60;
constexpr int cyrillic_samples = 60'000;

// References that stay the same whatever the corpus measures.
constexpr std::pair<int, int> fixed_slants[] = {{'0', 24}, {'1', 24}, {'2', 24}, {'3', 25}, {'4', 23}, {'5', 26},
                                                {'6', 25}, {'7', 27}, {'8', 24}, {'9', 25}, {'A', 24}, {'I', 27},
                                                {'b', 17}, {'h', 16}, {'p', 30}, {u'ø', 33}};

struct MaskOrder {
  int code;
  char16_t character;
  int count = 1;
};

std::string array_of(const char* declaration, const std::vector<int>& values) {
  constexpr std::size_t per_line = 19;
  std::string text = formatted("constexpr %s[] = {", declaration);
  for (std::size_t i = 0; i < values.size(); ++i) {
    text += formatted(i % per_line == 0 ? "\n    %d," : " %d,", values[i]);
  }
  return text + "\n};\n";
}

std::string mask_row(const ZPX_PROTOTYPE& prototype) {
  const int width = (16 * prototype.aspect_class() + 8) * mask_height / 128;
  std::string text = formatted("    {%d, %d, %d, %d, {", prototype.code(), mask_height, width, mask_threshold);
  const ZPX_BITMAP pixels = zpx_unpack_template(prototype.bits);
  for (int y = 0; y < pixels.height; ++y) {
    int row = 0;
    for (int x = 0; x < pixels.width; ++x) row = row << 1 | pixels.row(y)[x];
    text += formatted(y == 0 ? "0x%03X" : ", 0x%03X", row);
  }
  return text + "}},\n";
}

std::string masks(const char* name, const std::vector<MaskOrder>& orders) {
  const GlyphSampler sampler({.severity = 0.5f, .chopped_share = 0});
  std::string text = formatted("constexpr ZpxMask %s[] = {\n", name);
  for (const auto& [code, character, count] : orders) {
    std::vector<ZpxExample> examples;
    for (int index = 0; index < count * samples_per_mask; ++index) {
      if (const auto reduced = zpx_build_template(to_zpx_bitmap(sampler.sample_of({&character, 1}, index).ink))) {
        examples.push_back({code, reduced->bits, reduced->aspect_code, false, std::nullopt});
      }
    }
    for (const ZPX_PROTOTYPE& prototype : cluster_templates(examples, count)) text += mask_row(prototype);
  }
  return text + "};\n";
}

std::vector<MaskOrder> vietnamese_orders() {
  std::vector<MaskOrder> orders{{u'ú', u'ú'}, {u'ù', u'ù', 2}};
  const std::span letters = vietnamese_letters();
  const int size = static_cast<int>(letters.size());
  const int remaining = vietnamese_mask_count - 3;
  for (int i = 0; i < size; ++i) {
    orders.push_back({letters[i].code, letters[i].unicode, remaining / size + (i < remaining % size)});
  }
  return orders;
}

int median_slant(const GlyphSampler& sampler, const std::u16string& text) {
  std::vector<int> slants;
  for (int index = 0; index < samples_per_posture; ++index) {
    if (const auto reduced = zpx_build_template(to_zpx_bitmap(sampler.sample_of(text, index).ink))) {
      slants.push_back(reduced->slant);
    }
  }
  std::ranges::sort(slants);
  return slants.at(slants.size() / 2);
}

GlyphSampler sampler_of_posture(bool italic) {
  SamplerOptions options{.severity = 0.5f, .variation = 0, .chopped_share = 0};
  std::erase_if(options.fonts, [&](const FontEntry& font) { return Typeface::named(font.name).is_italic() != italic; });
  return GlyphSampler(options);
}

// Halfway between upright and italic, for letters, digits and ligatures.
std::vector<int> slant_references() {
  constexpr int no_reference = 127;
  const ZpxCharacters characters;
  const GlyphSampler upright = sampler_of_posture(false);
  const GlyphSampler italic = sampler_of_posture(true);
  std::vector<int> references(zpx_code_count, no_reference);
  for (const ZPX_SHAPE_RECORD& record : characters.records()) {
    if (record.classes.has(ZpxClass::punctuation)) continue;
    const std::u16string text = characters.text_of(record.code);
    references[record.code] = (median_slant(upright, text) + median_slant(italic, text)) / 2;
  }
  for (const auto& [code, slant] : fixed_slants) references[code] = slant;
  return references;
}

// For each unit its bias, then its weights.
std::vector<int> cyrillic_parameters(std::ostream& log) {
  const std::u16string_view letters_of_output[] = {u"иИ", u"нН", u"пП", u"u", u"n", u"йлмцякдв"};
  const GlyphSampler sampler;
  Random random(1);
  std::vector<NetExample> examples(cyrillic_samples);
  for (int index = 0; NetExample & example : examples) {
    example.code = static_cast<int>(random.below(ZpxCyrillicNet::output_count));
    const GlyphSample sample = sampler.sample_of({&random.pick(letters_of_output[example.code]), 1}, index++);
    std::ranges::transform(ZpxCyrillicNet::inputs(to_zpx_bitmap(sample.ink)), example.inputs.begin(),
                           [](int density) { return std::min(density / 2, 255); });
  }
  const TrainedNet trained = train_zpx_net(examples, {.input_count = ZpxCyrillicNet::input_count,
                                                      .hidden_count = ZpxCyrillicNet::hidden_count,
                                                      .epochs = 10,
                                                      .scales = ZpxCyrillicNet::scales});
  log << formatted("Cyrillic network: %.2f %% right; rounding keeps the winner in %.2f %%\n", trained.right,
                   trained.same_winner_after_rounding);
  std::vector<int> parameters;
  for (const ZPX_NET_LAYER& layer : trained.net.layers) {
    for (int output = 0; output < layer.out_count; ++output) {
      parameters.push_back(layer.bias[output]);
      std::ranges::copy(layer.weights_of(output), std::back_inserter(parameters));
    }
  }
  return parameters;
}

}  // namespace

std::string zpx_builtin_tables(std::ostream& log) {
  std::vector<MaskOrder> base{{'J', u'J', 2}, {'0', u'0', 3}};
  for (const char16_t character : std::u16string_view(u"HU#nátf4@")) base.push_back({character, character});
  return "// Written by `zelk-train zpx-builtin`. Do not edit.\n// clang-format off\n" + masks("base_masks", base) +
         masks("vietnamese_masks", vietnamese_orders()) + masks("arabic_masks", {{zpx_arabic_mask_code, u'§', 19}}) +
         array_of("std::int8_t slant_references", slant_references()) +
         array_of("std::int8_t cyrillic_parameters", cyrillic_parameters(log));
}

}  // namespace zelk::training
