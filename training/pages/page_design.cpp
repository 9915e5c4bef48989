/*
 * Draws the design of a page in three steps: type, then layout, then wear. The order matters, as
 * the size of the type decides whether there may be two columns and how the wear is scaled. The
 * genre of the body font bears on all three: a typescript keeps its own face for code, and has one
 * ragged column without ligatures. Draws behind a condition are skipped when it fails, so one
 * changed choice can shift the later ones.
 */
#include "training/pages/page_design.h"

#include <algorithm>

namespace zelk::training {
namespace {

const FontEntry& random_body_font(const std::vector<FontEntry>& fonts, Random& random) {
  constexpr int body_face_weight = 25;
  constexpr int book_weight = 2;
  Lottery lottery;
  for (const FontEntry& font : fonts) {
    // A body face of a book weighs 50, one of another genre 25, another face of a book 2 and the
    // rest 1.
    const int weight = (font.is_body_face ? body_face_weight : 1) * (font.genre == Genre::book ? book_weight : 1);
    // A font with ASCII only gets no weight but still an entry, because the number drawn is used
    // as an index into fonts.
    lottery.add(font.ascii_only ? 0 : weight);
  }
  return fonts[lottery.draw(random)];
}

// Another face of the family, such as its italic or bold; the font itself when it has none.
std::string random_companion(const std::vector<FontEntry>& fonts, const FontEntry& body, Random& random) {
  std::vector<std::string> names;
  for (const FontEntry& font : fonts) {
    if (font.family == body.family && !font.is_body_face && !font.ascii_only) names.push_back(font.name);
  }
  return names.empty() ? body.name : random.pick(names);
}

std::string random_typewriter(const std::vector<FontEntry>& fonts, const FontEntry& body, Random& random) {
  std::vector<std::string> names;
  for (const FontEntry& font : fonts) {
    if (font.genre == Genre::typewriter && font.is_body_face && !font.ascii_only) names.push_back(font.name);
  }
  // A typescript sets its code in its own face, as does a page for which no typewriter face is
  // found.
  return names.empty() || body.genre == Genre::typewriter ? body.name : random.pick(names);
}

void choose_type(PageDesign& design, const std::vector<FontEntry>& fonts, const FontEntry& body, Random& random) {
  design.font = body.name;
  design.emphasis_font = random_companion(fonts, body, random);
  design.title_font = random_companion(fonts, body, random);
  design.typewriter_font = random_typewriter(fonts, body, random);
  // Three sizes in four lie in the usual range for text; the others spread from 7 to 16 points.
  design.points = random.chance(0.75f) ? random.uniform(8.5f, 12.5f) : random.uniform(7, 16);
  design.title_points = design.points * random.uniform(1.1f, 2);
}

void choose_layout(PageDesign& design, Genre genre, Random& random, float severity) {
  const bool is_typed = genre == Genre::typewriter;
  design.columns = !is_typed && design.points < 11 && random.chance(0.35f) ? 2 : 1;
  design.width = design.columns == 2 ? random.between(2000, 2400) : random.between(1400, 2000);
  design.height = random.between(2000, 2600);
  design.margin = random.between(120, 200);
  design.leading = random.uniform(1.1f, 1.5f);
  design.paragraph_gap = random.chance(0.4f) ? random.uniform(0.4f, 1.2f) : 0;
  // Paragraphs are told apart by a gap or by an indent, not by both: the indent is drawn only
  // where the gap is 0.
  design.indent = design.paragraph_gap == 0 ? random.uniform(1, 2) : 0;
  // Severity makes tight setting more frequent, not tighter: at 1 a quarter of the pages have it,
  // at 0 none.
  design.tracking = random.chance(0.25f * severity) ? random.uniform(-0.05f, -0.015f) : random.uniform(-0.01f, 0.025f);
  design.justified = !is_typed && random.chance(0.7f);
  // Justified text is always hyphenated, ragged text one time in five.
  design.hyphenated = design.justified || random.chance(0.2f);
  design.features = {.ligatures = !is_typed && random.chance(0.6f),
                     .old_style_figures = genre == Genre::book && random.chance(0.4f)};
  design.title_rule = random.chance(0.15f);
  design.column_rules = random.chance(0.2f);
  if (random.chance(0.1f)) design.picture = random.chance(0.5f) ? Picture::halftone : Picture::photograph;
}

void choose_wear(PageDesign& design, Genre genre, Random& random, float severity) {
  design.skew_degrees = random.normal(0.25f);
  design.baseline_jitter = genre == Genre::sans ? 0 : severity * random.uniform(0, 0.5f);
  design.variation = random_variation(random);
  design.degradation = random_degradation(random, design.em_pixels(), severity);
  // A glyph sample that is worn past reading is drawn again, but a page has to stay legible throughout.
  design.degradation.hairline *= 0.65f;
  design.degradation.threshold = std::min(design.degradation.threshold, 0.6f);
  // Drawn on a logarithmic scale, so half of the draws lie below about 77, and then scaled: at
  // severity 0.5 the range is 5 to 300.
  design.specks = random.chance(0.4f) ? static_cast<int>(severity * random.log_uniform(10, 600)) : 0;
}

}  // namespace

PageDesign random_design(const std::vector<FontEntry>& fonts, Random& random, float severity) {
  const FontEntry& body = random_body_font(fonts, random);
  PageDesign design;
  choose_type(design, fonts, body, random);
  choose_layout(design, body.genre, random, severity);
  choose_wear(design, body.genre, random, severity);
  design.seed = random.bits();
  return design;
}

}  // namespace zelk::training
