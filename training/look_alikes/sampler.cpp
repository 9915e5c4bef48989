/*
 * Pairs doubtful characters that the engine reads on a practice scan with the glyphs that were
 * really printed there. The box of each doubt is carried over to the printed page, where a glyph
 * in the same place gives the truth. Doubts without such a glyph, or whose truth is not among the
 * look-alikes of what was read, are dropped. The rest become samples with their surroundings and
 * print measures, with plain letters thinned out.
 */
#include "training/look_alikes/sampler.h"

#include <algorithm>
#include <cmath>

#include "host/language/alphabets.h"
#include "host/language/character_classes.h"
#include "reader/mending/look_alikes/look_alikes.h"
#include "reader/mending/look_alikes/print_measures.h"
#include "training/pages/engine_reading.h"

namespace zelk::training {
namespace {

constexpr std::size_t reach = 24;  // characters on either side

// The glyph whose ink fills the box, both in the pixels of the printed page. None for a piece or a pair.
const TrueGlyph* glyph_in(const tagRECT& box, const RenderedPage& printed) {
  // The slack grows with the height: in a box 50 pixels high, each edge may be off by 2 + 6 = 8
  // pixels.
  const float tolerance = 2 + 0.12F * (box.bottom - box.top);
  const auto is_near = [&](int a, int b) { return std::abs(a - b) <= tolerance; };
  const auto found = std::ranges::find_if(printed.glyphs, [&](const TrueGlyph& glyph) {
    return is_near(glyph.box.left, box.left) && is_near(glyph.box.right, box.right) &&
           is_near(glyph.box.top, box.top) && is_near(glyph.box.bottom, box.bottom);
  });
  return found == printed.glyphs.end() ? nullptr : &*found;
}

}  // namespace

std::vector<LookAlikeSample> samples_of(const PracticeSheet& sheet, std::uint64_t seed) {
  const EngineReading reading = read_scan(sheet.page.scan, sheet.page.languages);
  const PageTransform to_print = reading.to_scan.then(sheet.page.scan_to_print);
  const CPage* page = reading.page.get();

  const CImage* picture = page->GetImage(IMAGEINDEX::preprocessed);
  const CImage* grey = picture && picture->bits_per_pixel() == 8 ? picture : nullptr;
  const std::span<const LETTER> letters = page->GetText();
  const std::u16string text = text_of(letters);
  const std::vector<reader::Doubt> doubts = reader::find_doubts(letters, text);
  const reader::PrintMeasures measures_of =
      reader::print_measures(letters, doubts, grey, page->GetImage(IMAGEINDEX::bilevel));
  std::vector<LookAlikeSample> samples;
  for (const reader::Doubt& doubt : doubts) {
    const std::size_t at = doubt.index;
    const TrueGlyph* glyph = glyph_in(to_print(letters[at].rect()), sheet.page.printed);
    if (!glyph || glyph->text.size() != 1) continue;
    const bool is_small_capital = sheet.page.printed.words[glyph->word].in_small_capitals;
    // A small capital has the shape of a capital even where the page's text holds a small letter,
    // and the shape is what counts.
    const char16_t truth = latin_twin(is_small_capital ? ChrUConv2Upper(glyph->text[0]) : glyph->text[0]);
    if (LookAlikeViews::readings_of(text[at]).find(truth) == std::u16string_view::npos) continue;
    // Stops at the start of the text: index 10 gives 0, and 100 gives 76.
    const std::size_t start = at - std::min(at, reach);
    LookAlikeSample sample{.truth = truth,
                           .read = text[at],
                           .page = seed,
                           .set = sheet.set,
                           .before = text.substr(start, at - start),
                           .after = text.substr(at + 1, reach),
                           .measures = measures_of(doubt)};
    // Goes by position and seed, so a sheet yields the same samples each time. With seed 3, places
    // 2, 7 and 12 stay. Print training makes up for the others by weight, using the same test and
    // number.
    if (is_plain_letter(sample) && (at + seed) % plain_letters_per_sample != 0) continue;
    samples.push_back(std::move(sample));
  }
  return samples;
}

}  // namespace zelk::training
