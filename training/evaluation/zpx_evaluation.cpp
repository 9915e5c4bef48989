// ZPX's section of the evaluation: accuracy with and without its networks, and whether it knows what is no character.

#include <algorithm>
#include <ostream>
#include <stdexcept>

#include "engine/recognition/classify/zpx_face.h"
#include "engine/recognition/zpx/passes/classify_char.h"
#include "host/image/image.h"
#include "host/language/alphabets.h"
#include "host/services/files.h"
#include "host/services/log.h"
#include "training/evaluation/evaluation.h"
#include "training/zpx/examples.h"

namespace zelk::training {
namespace {

// The score must be above this; exactly 700 does not count as good.
constexpr int good_score = 700;
constexpr int coarse_dpi = 200;

struct ZpxReading {
  std::u16string text;
  int score = 0;
  bool is_rejected = false;
};

// Wraps one sample as a character that ZPX can classify without a page around it. The engine must
// have been started before.
ZpxReading read(const GlyphSample& sample) {
  // The edges of the box are inclusive, hence the minus one: ink 30 high and 20 wide gives {0, 29,
  // 0, 19}. The runs below are taken from this bitmap and box, so both have to be filled in first.
  ZPX_CHAR character{.box = {0, sample.ink.height - 1, 0, sample.ink.width - 1}, .bitmap = to_zpx_bitmap(sample.ink)};
  character.run_lists.push_back({character.box, zpx_runs_of(character.bitmap, character.box)});
  const SampleSublines& lines = sample.sublines;
  const bool is_rejected =
      zpx_classify_char(character, {.lines = {lines.cap_line, lines.x_line, lines.baseline, lines.descender_line}});
  // Without a guess the glyph counts as rejected, whatever the classifier returned, and the next
  // line needs a first guess to read.
  if (character.guesses.empty()) return {u"", 0, true};
  return {zpx_text_of(character.guesses.front()), character.guesses.front().score, is_rejected};
}

// Ends the running engine before it starts another, so each section of the report can have its own
// language and resolution.
void start(LANGUAGES language, int dpi) {
  zpx_end_recog();
  if (zpx_init({.dpi = dpi, .languages = {&language, 1}}) != CLASSIFIER_NAME::ZPX) {
    throw std::runtime_error("cannot load the data of ZPX");
  }
}

void report_glyphs(const Evaluation& evaluation, LANGUAGES language, int dpi, std::ostream& report) {
  start(language, dpi);
  SamplerOptions options = evaluation.held_out();
  const ZpxCharacters characters;
  // An entry stays only when its first character is in the language's alphabet and ZPX has a code
  // for the whole text. Others could never be answered rightly and would only lower the score.
  std::erase_if(options.alphabet, [&](const WeightedText& entry) {
    return !in_alphabet(language, entry.text[0]) || characters.code_of(entry.text) == 0;
  });
  const GlyphSampler sampler(options);
  Confusions confusions;
  int good = 0;
  int rejected = 0;
  for (int index = 0; index < evaluation.samples; ++index) {
    const GlyphSample sample = sampler.sample(index);
    const ZpxReading reading = read(sample);
    // The engine spells fractions out.
    const bool is_fraction = std::u16string_view(u"¼½¾").find(sample.text) != std::u16string_view::npos;
    // The code of each fraction fits in one byte, such as 0xBC for ¼. Passing that byte through
    // zpx_text_of spells the truth just as the answer is spelled, so the two can match.
    const std::u16string truth = is_fraction ? zpx_text_of({{static_cast<char>(sample.text[0])}}) : sample.text;
    // The call to add() has to stay on the left of &&, since it tallies the glyph. On the right it
    // would be skipped for every low score, and the accuracy would cover the good scores only.
    good += confusions.add(truth, reading.text) && reading.score > good_score;
    rejected += reading.is_rejected;
  }
  report << formatted("  %s at %d dpi: %.2f %% right; %.1f %% right and above %d; %.2f %% marked as no character\n",
                      language_code(language).data(), dpi, confusions.percent_right(), 100. * good / evaluation.samples,
                      good_score, 100. * rejected / evaluation.samples)
         << "    confusions: " << confusions.commonest(20) << '\n';
}

// Runs on the whole alphabet, since only the mark matters here and not the text that was read.
void report_rejects(const Evaluation& evaluation, std::ostream& report) {
  start(LANGUAGES::english, standard_dpi);
  const GlyphSampler sampler(evaluation.held_out());
  // At least one sample keeps the division below defined: 3 samples would otherwise give a count
  // of 0.
  const int count = std::max(evaluation.samples / 4, 1);
  for (const auto& [kind, name] : non_character_kinds) {
    int rejected = 0;
    for (int index = 0; index < count; ++index) rejected += read(sampler.sample(index, kind)).is_rejected;
    report << formatted("  marks %.1f %% of %s as no character\n", 100. * rejected / count, name);
  }
}

}  // namespace

void evaluate_zpx(const Evaluation& evaluation, std::ostream& report) {
  // Has to come before the first start(), which throws when the data does not load.
  set_data_folder(evaluation.data_folder);
  report << "ZPX (at 200 dpi the templates decide alone)\n";
  report_glyphs(evaluation, LANGUAGES::english, standard_dpi, report);
  report_glyphs(evaluation, LANGUAGES::french, standard_dpi, report);
  report_glyphs(evaluation, LANGUAGES::english, coarse_dpi, report);
  report_rejects(evaluation, report);
  zpx_end_recog();
}

}  // namespace zelk::training
