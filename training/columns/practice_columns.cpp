/*
 * Draws a whole page from a seed: a typeface and a width, perhaps some opening prose, then two
 * tables or groups of blocks with prose between them. The parts are set down one below the other
 * on a Sheet, with the top of the area moving down, and printed at the end. Each part begun on the
 * sheet needs its name in the list of parts, because the lines carry the part's index.
 */
#include "training/columns/practice_columns.h"

#include <algorithm>
#include <stdexcept>

#include "training/columns/drawn_blocks.h"
#include "training/columns/drawn_tables.h"
#include "training/corpus/font_files.h"

namespace zelk::training {
namespace {

// Gives the first upright bold font of the same family, or an empty name, with which the Sheet
// sets no bold text.
std::string bold_companion(const std::vector<FontEntry>& fonts, const FontEntry& body) {
  for (const FontEntry& font : fonts)
    if (font.family == body.family && Typeface::named(font.name).is_bold() && !Typeface::named(font.name).is_italic())
      return font.name;
  return {};
}

// As a word processor sets it; some of it was printed and scanned.
PageDesign random_type(const FontEntry& font, Random& random) {
  PageDesign design{.font = font.name};
  design.points = random.uniform(7.5F, 13);
  design.leading = random.chance(0.5F) ? 1.2F : random.uniform(1.1F, 1.7F);
  design.hyphenated = random.chance(0.5F);
  if (random.chance(0.25F)) design.degradation = random_degradation(random, design.em_pixels(), 0.5F);
  design.seed = random.bits();
  return design;
}

}  // namespace

PracticeColumns::PracticeColumns() : fonts_(font_catalogue(FontSet::training)) {
  std::erase_if(fonts_, [](const FontEntry& font) { return font.ascii_only || !is_installed(font.name); });
  if (fonts_.empty()) throw std::runtime_error("no fonts are installed");
}

ColumnsPage PracticeColumns::page(std::uint64_t seed) const {
  constexpr float margin = 100;
  // Everything on the page is drawn from this one generator, so a draw added or moved changes the
  // pages of known seeds.
  Random random(seed, 2);
  // Drawn again until a body face turns up, so the fonts must hold at least one.
  const FontEntry* body = &random.pick(fonts_);
  while (!body->is_body_face) body = &random.pick(fonts_);
  Sheet sheet(random_type(*body, random), bold_companion(fonts_, *body));
  Area area{.left = margin, .right = margin + random.uniform(26, 62) * sheet.em(), .top = margin};
  ColumnsPage page;
  const auto set_prose = [&](int sentences) {
    sheet.begin_part();
    page.parts.emplace_back("prose");
    area.top = sheet.set(entries_.prose(sentences, random), area.left, area.top, area.width());
  };
  const auto skip = [&] { area.top += random.uniform(0.7F, 2.5F) * sheet.em(); };
  if (random.chance(0.6F)) {
    set_prose(random.between(1, 4));
    skip();
  }
  for (int count = 2; count > 0; --count) {
    sheet.begin_part();
    const float kind = random.uniform();
    // Of 100 pages' first draws, about 45 are tables, 35 blocks and 20 folded.
    const auto draw = kind < 0.45F ? draw_table : kind < 0.8F ? draw_blocks : draw_folded;
    page.parts.push_back(draw(sheet, area, entries_, random));
    skip();
    if (count > 1 || random.chance(0.5F)) set_prose(random.between(1, 2));
    skip();
  }
  page.printed = std::move(sheet).print(area.right + margin, area.top + margin);
  return page;
}

}  // namespace zelk::training
