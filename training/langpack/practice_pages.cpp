#include "training/langpack/practice_pages.h"

#include <algorithm>
#include <cmath>

#include "host/language/alphabets.h"
#include "host/language/character_classes.h"
#include "training/corpus/alphabet.h"
#include "training/corpus/jpeg_damage.h"

namespace zelk::training {
namespace {

// The errors of one page are much alike, so many small pages teach more than a few large ones.
constexpr float min_characters = 500;
constexpr float max_characters = 2200;
constexpr int full_page_characters = 4000;

constexpr float unseen_font_share = 0.25f;
constexpr float strange_type_share = 0.3f;
constexpr float strange_type_variation = 1.6f;
constexpr float foreign_share = 0.3f;
constexpr float bilingual_share = 0.35f;  // of the Greek and Cyrillic pages: those that are read as English too
constexpr float quoting_share = 0.12f;    // of the English pages: those that end in a few foreign words
constexpr float faded_share = 0.2f;       // of the old books that lose their hairlines
constexpr float debris_share = 0.2f;
constexpr float compressed_share = 0.2f;  // of the office scans
constexpr float without_dictionary_share = 0.08f;

bool suits(const FontEntry& font, PageKind kind) {
  if (kind == PageKind::old_book) return font.genre == Genre::book;
  return kind == PageKind::mixed || font.genre != Genre::book || font.family == "Times" || font.family == "Century";
}

// Metal type, set by hand and scanned in black and white. Either its hairlines are lost or its ink has spread.
void age(PageDesign& design, Random& random) {
  design.points = random.uniform(8.5f, 14);
  design.title_points = design.points * random.log_uniform(0.7f, 1.6f);
  design.justified = design.hyphenated = design.features.ligatures = true;
  design.word_space = random.uniform(0.7f, 1.5f);
  design.sentence_space = random.chance(0.7f) ? random.uniform(0.2f, 0.7f) : 0;
  design.mark_space = random.chance(0.7f) ? random.uniform(0.08f, 0.3f) : 0;
  design.tracking = random.uniform(-0.025f, 0.025f);
  design.baseline_jitter = random.uniform(0.1f, 0.6f);
  design.sideways_jitter = random.uniform(0, 0.012f);
  design.weight_jitter = random.uniform(0, 0.004f);

  const float scale = design.points / 11;
  Degradation wear{.ink_spread = scale * random.uniform(0, 0.4f),
                   .blur = scale * random.uniform(0.5f, 1.1f),
                   .threshold = random.uniform(0.42f, 0.56f),
                   .grain = random.uniform(0.03f, 0.12f),
                   .grain_size = random.uniform(1.2f, 2.8f),
                   .patchiness = random.uniform(0.03f, 0.18f),
                   .patch_size = random.uniform(3, 9)};
  if (random.chance(0.5f)) {
    wear.hairline = scale * random.uniform(1.2f, 2.4f);
    wear.ink_spread *= 0.4f;
    // Pages that are hard to read must be met too, or every word on them would pass for dirt.
    if (random.chance(faded_share)) {
      wear.hairline *= 1.4f;
      wear.threshold += 0.12f;
    }
  } else if (random.chance(0.45f)) {
    wear.ink_spread = scale * random.uniform(0.4f, 0.9f);
    wear.threshold = random.uniform(0.34f, 0.48f);
  }
  design.degradation = wear;
  // Real pages that are otherwise sound have the odd ruined letter. Without them the model would believe any non-word
  // whose other letters are clear: "eountry", "anthority".
  design.battered_share = random.log_uniform(0.005f, 0.05f);
  design.specks = static_cast<int>(random.log_uniform(10, 500));
  design.smudges = random.chance(0.3f) ? random.between(1, 12) : 0;
}

// Printed from a computer, or copied once or twice.
void modernise(PageDesign& design, Random& random) {
  design.justified = design.justified && random.chance(0.5f);
  design.hyphenated = design.justified && random.chance(0.4f);
  design.features = {.ligatures = random.chance(0.25f)};
  design.word_space = random.uniform(0.85f, 1.15f);
  design.tracking = random.chance(0.25f) ? random.uniform(-0.06f, -0.02f) : random.uniform(-0.015f, 0.015f);
  design.baseline_jitter = 0;
  // Type drawn for a screen snaps to its pixels, and a substituted font does not fit the widths.
  design.sideways_jitter = random.chance(0.3f) ? random.uniform(0.01f, 0.03f) : 0;
  design.degradation.upscaling = 1;
  design.degradation.hairline = 0;
  design.battered_share = random.chance(0.3f) ? 0.01f : 0;
  if (random.chance(0.4f)) {
    design.degradation = {};
    design.specks = 0;
    design.skew_degrees = 0;
  } else if (random.chance(0.2f)) {
    design.degradation.screen = random.uniform(0.2f, 0.6f);
    design.degradation.screen_period = random.uniform(3, 6);
  }
}

}  // namespace

PageDesign design_for(PageKind kind, std::vector<FontEntry> fonts, Random& random) {
  std::erase_if(fonts, [&](const FontEntry& font) { return !suits(font, kind); });
  PageDesign design = random_design(fonts, random, kind == PageKind::office ? 0.7f : 1);
  if (kind == PageKind::old_book) age(design, random);
  if (kind == PageKind::office) modernise(design, random);
  // The classifiers know the catalogue's faces far better than those they will meet.
  if (random.chance(strange_type_share)) design.variation = random_variation(random, strange_type_variation);
  design.columns = 1;
  design.picture = Picture::none;
  design.margin = 90;
  design.width = 2 * design.margin + static_cast<int>(random.uniform(18, 36) * design.em_pixels());
  design.height = 0;
  return design;
}

namespace {

std::u16string foreign_text(const TranslatedText& source, std::size_t length, PageDesign& design,
                            LanguageSet& languages, Random& random) {
  languages = {source.language()};
  const bool is_bilingual = !is_latin(script_group_of(source.language())) && random.chance(bilingual_share);
  if (is_bilingual) languages.insert(LANGUAGES::english);
  if (random.chance(0.6f)) design.title = source.heading(random);
  return source.paragraphs(length, is_bilingual ? 0.12f : 0.01f, random);
}

// Where the language lacks an accent, the bare letter is the best reading there is.
void drop_foreign_accents(RenderedPage& page, const LanguageSet& languages) {
  const auto strip = [&](std::u16string& text) {
    for (char16_t& ch : text) {
      ch = with_cedilla(ch);
      if (ChrUIsAlpha(ch) && !in_alphabet(languages, ch)) ch = U2I(ch).base;
    }
  };
  for (TrueGlyph& glyph : page.glyphs) strip(glyph.text);
  for (TrueWord& word : page.words) strip(word.text);
  for (TrueLine& line : page.lines) strip(line.text);
}

}  // namespace

CImage as_image(const GreyImage& grey) {
  CImage image({grey.width, grey.height}, {}, 8);
  for (int y = 0; y < grey.height; ++y) std::copy_n(grey.row(y), grey.width, image.row(y));
  return image;
}

namespace {

CImage compressed(const CImage& image, int quality) {
  GreyImage grey(image.width(), image.height());
  for (int y = 0; y < grey.height; ++y) std::copy_n(image.row(y), grey.width, grey.row(y));
  add_jpeg_damage(grey, quality);
  return as_image(grey);
}

}  // namespace

// An office scan is grey and has anything from 11 pixels to the em.
void scan(PracticePage& page, float em_pixels, Random& random) {
  page.scan = as_image(page.printed.grey);
  if (page.kind != PageKind::office) {
    page.scan.ConvertImageArea(page.scan, 1);
    return;
  }
  const double factor = std::min(1.f, random.log_uniform(11, 50) / em_pixels);
  const ImageSize full = page.scan.size();
  const ImageSize coarse{static_cast<int>(full.width * factor), static_cast<int>(full.height * factor)};
  page.scan = scale_smoothly(page.scan, coarse);
  if (random.chance(compressed_share)) page.scan = compressed(page.scan, random.between(20, 80));
  page.scan.set_resolution({0, 0});
  page.scan_to_print = {.xx = 1.0 * full.width / coarse.width, .yy = 1.0 * full.height / coarse.height};
}

PageKind kind_of_page(std::uint64_t seed) {
  constexpr PageKind kinds[] = {PageKind::old_book, PageKind::office, PageKind::mixed, PageKind::old_book,
                                PageKind::office};
  return kinds[seed % std::size(kinds)];
}

PracticePages::PracticePages()
    : known_fonts_(font_catalogue(FontSet::training)), unseen_fonts_(font_catalogue(FontSet::held_out)) {}

PracticePage PracticePages::page(std::uint64_t seed) const {
  Random random(seed);
  PracticePage page;
  page.kind = kind_of_page(seed);
  const ForeignSource* foreign = random.chance(foreign_share) ? &foreign_.any(random) : nullptr;
  const std::vector<FontEntry>& known = foreign ? foreign->known_fonts : known_fonts_;
  const std::vector<FontEntry>& unseen = foreign ? foreign->unseen_fonts : unseen_fonts_;
  PageDesign design = design_for(page.kind, random.chance(unseen_font_share) ? unseen : known, random);
  const auto length = static_cast<std::size_t>(random.log_uniform(min_characters, max_characters));
  design.specks = static_cast<int>(design.specks * length / full_page_characters);

  if (design.specks > 0 && random.chance(debris_share)) design.debris_lines = random.between(1, 3);

  std::u16string text;
  if (foreign) {
    text = foreign_text(foreign->text, length, design, page.languages, random);
  } else {
    const bool is_book = page.kind == PageKind::old_book || (page.kind == PageKind::mixed && random.chance(0.5f));
    text = is_book ? english_.book(length, page.kind == PageKind::old_book || random.chance(0.5f), design, random)
                   : english_.office_paper(length, design, random);
    if (random.chance(quoting_share)) text += u' ' + foreign_.western(random).text.paragraphs(length / 10, 0, random);
  }
  page.printed = render_page(text, design);
  drop_foreign_accents(page.printed, page.languages);
  scan(page, design.em_pixels(), random);
  page.has_dictionary = !random.chance(without_dictionary_share);
  return page;
}

}  // namespace zelk::training
