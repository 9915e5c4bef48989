// The families of the bold model, and the drawing and measuring of one sample.

#include "training/bold/bold_model_trainer.h"

#include <algorithm>
#include <array>
#include <string_view>

#include "engine/model/choice/ravlin_code.h"
#include "engine/style/letters/stroke_runs.h"
#include "training/corpus/degradation.h"
#include "training/corpus/random.h"
#include "training/corpus/rasteriser.h"
#include "training/corpus/typeface.h"

namespace zelk::training {
namespace {

using style::BoldSample;
using style::BoldTable;

// A file name is the stem and an ending: regular, italic, bold, bold italic. A family may stand for one weight only.
struct BoldFamily {
  std::string_view stem;
  std::array<const char*, 4> endings = {"-Regular", "-Italic", "-Bold", "-BoldItalic"};
};

constexpr std::array gyre_endings{"-regular", "-italic", "-bold", "-bolditalic"};
constexpr std::array oblique_endings{"", "-Oblique", "-Bold", "-BoldOblique"};

// Which rows lack a partner is fixed by `partner_row`.
constexpr BoldFamily serif_families[] = {
    {"NimbusRoman"},
    {"C059", {"-Roman", "-Italic", "-Bold", "-BdIta"}},
    {"texgyrebonum", gyre_endings},
    {"texgyrepagella", gyre_endings},
    {"Caladea"},
    {"NotoSerif"},
    {"DejaVuSerif", {"", "-Italic", "-Bold", "-BoldItalic"}},
    {"LinLibertine_", {"R", "RI", "RB", "RBI"}},
    {"cmun", {"rm", "ti"}},
    {"Erewhon"},
    {"GaramondLibre"},
    {"NimbusMonoPS"},
};

constexpr BoldFamily sans_families[] = {
    {"NimbusSans"},
    {"LiberationSans"},
    {"OpenSans", {nullptr, nullptr, "-ExtraBold", "-ExtraBoldItalic"}},
    {"Carlito"},
    {"DejaVuSans", oblique_endings},
    {"OpenSans", {"-Light", "-LightItalic"}},
    {"OpenSans"},
    {"Roboto"},
    {"texgyreheroscn", {"-regular", "-italic"}},
    {"LinBiolinum_", {"R", "RI"}},
    {"texgyreadventor", gyre_endings},
    {"DejaVuSansMono", oblique_endings},
};

// A fair scan of ordinary print.
constexpr Degradation sample_scan{.ink_spread = 0.15f, .blur = 0.7f};

Bitmap scan_glyph(const GlyphOutline& glyph, float em_pixels, Random& random) {
  const Point phase{random.uniform(), random.uniform()};
  std::vector<Contour> contours = glyph.contours;
  for (Contour& contour : contours) {
    embolden(contour, {sample_scan.ink_spread / em_pixels, sample_scan.ink_spread / em_pixels});
    for (Point& point : contour) point = {phase.x + point.x * em_pixels, phase.y - point.y * em_pixels};
  }
  const Rect bounds = bounds_of(contours);
  const int margin = reach_of(sample_scan);
  const Rect area{bounds.left - margin, bounds.top - margin, bounds.right + margin, bounds.bottom + margin};
  const Bitmap scan = binarise(degrade(rasterise(contours, area), sample_scan, random));
  return crop(scan, ink_bounds(scan));
}

BoldSample measure_scan(const Bitmap& scan, Ravlin code, bool serif) {
  PackedBitmap packed = pack(scan);
  CImage image;
  image.Attach({packed.bytes.data(), {scan.width, scan.height}, packed.bytes_per_line, 1, {}});
  style::GalleyLetter letter;
  letter.code = code;
  letter.width = scan.width;
  letter.height = scan.height;
  letter.attributes = serif ? LetterStyle::serif : LetterStyle::sans_serif;
  const int ink = style::measure_letter_ink(letter, image);
  return {static_cast<std::int8_t>(scan.width), static_cast<std::int8_t>(scan.height),
          static_cast<std::int8_t>(letter.stroke_width), static_cast<std::int16_t>(ink)};
}

// A stem gains or loses a whole pixel by where it falls on the grid, so the median of several scans is kept.
BoldSample typical_sample(const GlyphOutline& glyph, float em_pixels, Ravlin code, bool serif, Random& random) {
  std::array<BoldSample, 5> scans;
  for (BoldSample& sample : scans) sample = measure_scan(scan_glyph(glyph, em_pixels, random), code, serif);
  std::ranges::stable_sort(scans, {}, &BoldSample::ink);
  return scans[scans.size() / 2];
}

}  // namespace

std::vector<std::string> bold_model_faces(BoldTable table) {
  using Families = std::span<const BoldFamily>;
  std::vector<std::string> faces;
  for (const BoldFamily& family : table.serif ? Families(serif_families) : Families(sans_families)) {
    if (const char* ending = family.endings[2 * table.bold + table.italic]) {
      faces.push_back(std::string(family.stem) + ending);
    }
  }
  return faces;
}

std::vector<BoldSample> measure_bold_samples(std::span<const std::string> faces, Ravlin code, bool serif) {
  const std::optional<char16_t> character = ChrConvFromRavlin2Unicode(code);
  Random random(number_of(code));
  std::vector<BoldSample> samples;
  for (const std::string& name : faces) {
    const Typeface& face = Typeface::named(name);
    const GlyphOutline* glyph = character ? face.glyph({&*character, 1}) : nullptr;
    if (!glyph && samples.empty()) break;
    for (int column = 0; column < style::bold_model_sizes; ++column) {
      const float em_pixels = static_cast<float>(style::bold_model_cap_height(column)) / face.metrics().cap_height;
      samples.push_back(glyph ? typical_sample(*glyph, em_pixels, code, serif, random)
                              : BoldSample(samples[samples.size() - style::bold_model_sizes]));
    }
  }
  return samples;
}

std::vector<std::uint8_t> train_bold_model() {
  DataWriter file;
  for (int number = 0; number < BoldTable::count; ++number) {
    const BoldTable table = BoldTable::numbered(number);
    const std::vector<std::string> faces = bold_model_faces(table);
    for (int index = 0; index < ravlin_latin_count; ++index) {
      const auto code = static_cast<Ravlin>(index);
      if (!style::BoldModel::index_of(code)) continue;
      const std::vector<BoldSample> samples = measure_bold_samples(faces, code, table.serif);
      if (!samples.empty()) style::BoldModel::write_record(file, table, code, samples);
    }
  }
  return file.bytes();
}

}  // namespace zelk::training
