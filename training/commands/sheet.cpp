// zelk-train sheet: a contact sheet of training glyphs, to compare with real scans by eye.

#include <CLI/CLI.hpp>
#include <algorithm>
#include <map>
#include <memory>

#include "training/commands/command.h"
#include "training/corpus/glyph_sampler.h"

namespace zelk::training {
namespace {

struct SheetOptions {
  std::string output;
  std::string text;
  SampleKind kind = SampleKind::glyph;
  bool receipts = false;
  bool held_out = false;
  SamplerOptions sampler;
};

// Ink is or-ed in, so where two samples overlap both stay visible. Pixels that fall outside the
// sheet are dropped, so a sample may stick out over any edge.
void paste(Bitmap& sheet, const Bitmap& ink, int left, int top) {
  for (int y = 0; y < ink.height; ++y) {
    for (int x = 0; x < ink.width; ++x) {
      if (sheet.contains(left + x, top + y)) sheet.at(left + x, top + y) |= ink.at(x, y);
    }
  }
}

void write_sheet(SheetOptions options) {
  constexpr int gap = 8;
  constexpr int line_pitch = 64;
  // This replaces all the sampler's options, fonts included, so the held-out fonts have to be set
  // after it.
  if (options.receipts) options.sampler = receipt_sampling();
  if (options.held_out) options.sampler.fonts = font_catalogue(FontSet::held_out);
  const GlyphSampler sampler(options.sampler);
  const std::u16string text = to_utf16(options.text);
  Bitmap sheet(1600, 1200);
  std::uint64_t index = 0;
  // Baselines lie at 64, 128 and so on up to 1152, which makes 18 lines on a sheet 1200 pixels
  // high.
  for (int baseline = line_pitch; baseline < sheet.height; baseline += line_pitch) {
    // A line takes samples until `left` reaches 1536. The index runs on from line to line, so no
    // two places on the sheet share one.
    for (int left = gap; left < sheet.width - line_pitch; ++index) {
      // The characters of a given text are repeated in turn: for "abc", indices 0 to 3 draw a, b,
      // c and a. The second a is still asked for with index 3 rather than 0.
      const GlyphSample sample = text.empty() ? sampler.sample(index, options.kind)
                                              : sampler.sample_of(text.substr(index % text.size(), 1), index);
      // The sample's own baseline is a row of its image. Subtracting it puts letters with and
      // without descenders on one line.
      paste(sheet, sample.ink, left, baseline - sample.sublines.baseline);
      left += sample.ink.width + gap;
    }
  }
  write_pbm(sheet, options.output);
}

const Command sheet("sheet", "Draw a contact sheet of training glyphs", [](CLI::App& app) {
  const std::map<std::string, SampleKind> kinds{{"glyph", SampleKind::glyph},
                                                {"touching", SampleKind::touching_pair},
                                                {"loose", SampleKind::loose_pair},
                                                {"fragment", SampleKind::fragment},
                                                {"dirt", SampleKind::dirt}};
  const auto options = std::make_shared<SheetOptions>();
  app.add_option("output", options->output, "The PBM file to write")->required();
  app.add_option("--text", options->text, "Draw only these characters");
  // The transformer turns the name into its enum value and rejects names that are not in the map.
  app.add_option("--kind", options->kind, "What to draw")->transform(CLI::CheckedTransformer(kinds));
  app.add_flag("--receipts", options->receipts, "Draw the worn print of tills");
  app.add_flag("--held-out", options->held_out, "Use the held-out families");
  app.add_option("--severity", options->sampler.severity, "0 is clean, 1 is as in training");
  app.add_option("--seed", options->sampler.seed);
  app.callback([options] { write_sheet(*options); });
});

}  // namespace
}  // namespace zelk::training
