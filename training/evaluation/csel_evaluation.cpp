// CSEL's section of the evaluation: accuracy, the spread of its ratings, and when it offers the join code.

#include <algorithm>
#include <iomanip>
#include <ostream>
#include <stdexcept>

#include "engine/model/choice/choice.h"
#include "engine/model/choice/ravlin_code.h"
#include "engine/recognition/csel/accents/accent_check.h"
#include "engine/recognition/csel/engine_driver.h"
#include "training/csel/examples.h"
#include "training/evaluation/evaluation.h"

namespace zelk::training {
namespace {

// The stream's own precision applies, so figures come out with two decimals only because
// evaluate_csel sets that before the first report.
std::ostream& operator<<(std::ostream& out, Rate rate) { return out << rate.percent() << " %"; }

// Holds one engine and one page for a single language. The page is kept because read() sets the
// engine up with it again for each glyph.
class Reader {
 public:
  Reader(const std::string& folder, RavlinLanguage language) : engine_(folder), page_{language} {
    if (!engine_.cs_engine_page(page_)) throw std::runtime_error("cannot load the CSEL files in " + folder);
  }

  // Each glyph is of another font, so nothing is remembered from the one before.
  csel::AnswerList read(const GlyphSample& sample) {
    engine_.cs_engine_setup();
    engine_.cs_engine_page(page_);
    const segment_struct segment = segment_of(sample);
    csel::AnswerList answers = engine_.cs_classify_segment(engine_.prepare(segment));
    // The accent check gets the segment as sampled, not the prepared one that was classified, and
    // it needs the answers, so it has to come last.
    csel::AccentCheck().cs_verify_accents(segment, answers, page_.language);
    return answers;
  }

 private:
  csel::Engine engine_;
  csel::PageControl page_;
};

// The truth itself when the answer stands for it, as "m" does for "M".
std::u16string text_of(Ravlin answer, const std::u16string& truth) {
  // An empty string is how Confusions recognises a reject.
  if (answer == Ravlin::reject) return {};
  // Throws when the truth has no code, so the glyphs must come from a sampler whose alphabet went
  // through sampler_of().
  const Ravlin code = trained_code(truth).value();
  if (_xchrep(answer) == _xchrep(code) && _xaccent(answer).accent == _xaccent(code).accent) return truth;
  CLASS_CH choice;
  RavlinChrConv::Ravlin2CLASS_CH(answer, choice);
  return choice.safe_get_str();
}

// Join is looked for only at the end of the list, while a reject counts when it leads. Both ends
// are read without a check, so the list must hold at least one answer.
bool offers_join(const csel::AnswerList& answers) {
  return answers.back().code == Ravlin::join || answers.front().code == Ravlin::reject;
}

// The options are taken by value, so the erasing leaves the caller's alphabet whole. A text
// without a code is dropped before is_wanted sees it, and therefore the reports may take the code
// of a sampled text for granted.
GlyphSampler sampler_of(SamplerOptions options, const auto& is_wanted) {
  std::erase_if(options.alphabet, [&](const WeightedText& entry) {
    const auto code = trained_code(entry.text);
    return !code || !is_wanted(*code);
  });
  return GlyphSampler(std::move(options));
}

// Goes through single glyphs first, then a quarter as many touching pairs from the same sampler.
// The samples depend on the index, not on earlier answers.
void report_english(const std::string& title, const Evaluation& evaluation, const SamplerOptions& options, int samples,
                    std::ostream& report) {
  const GlyphSampler sampler =
      sampler_of(options, [](Ravlin code) { return _xcinlang(code, RavlinLanguage::english, CharacterSet::all); });
  Reader reader(evaluation.data_folder, RavlinLanguage::english);
  Confusions all, alphanumeric;
  // The shares are cumulative: a rating of 5 is a hit for 10 and 17 and a miss for 0 and 2, so the
  // figures can only rise from one limit to the next.
  std::map<int, Rate> rated_at_most{{0, {}}, {2, {}}, {10, {}}, {17, {}}};
  Rate wrong_when_certain, glyphs_joined, wide_letters_joined, pairs_joined;
  for (int index = 0; index < samples; ++index) {
    const GlyphSample sample = sampler.sample(index);
    const csel::AnswerList answers = reader.read(sample);
    const std::u16string answer = text_of(answers.front().code, sample.text);
    // This tally takes every glyph and so stands above the test for letters and digits, which
    // skips the rest of the loop for punctuation and the like.
    const bool right = all.add(sample.text, answer);
    if (!_Xtype(*trained_code(sample.text)).has_any(alphanumeric_types)) continue;
    alphanumeric.add(sample.text, answer);
    for (auto& [limit, share] : rated_at_most) share.add(answers.front().rating <= limit);
    // A hit is a mistake here, and the total is the number of answers rated 0, so a low percentage
    // is the good result.
    if (answers.front().rating == 0) wrong_when_certain.add(!right);
    glyphs_joined.add(offers_join(answers));
    if (sample.text == u"m" || sample.text == u"w") wide_letters_joined.add(offers_join(answers));
  }
  // With 40,000 samples this makes 10,000 pairs; the clean run passes 10,000 and so gets 2,500.
  for (int index = 0; index < samples / 4; ++index) {
    pairs_joined.add(offers_join(reader.read(sampler.sample(index, SampleKind::touching_pair))));
  }

  report << "CSEL, " << title << ": " << alphanumeric.percent_right() << " % of letters and digits right, "
         << all.percent_right() << " % of all glyphs\n  confusions: " << all.commonest(24) << "\n  rated at most";
  for (const auto& [limit, share] : rated_at_most) report << "  " << limit << ": " << share;
  report << "\n  wrong when rated 0: " << wrong_when_certain << "\n  join code: touching pairs " << pairs_joined
         << ", letters " << glyphs_joined << ", m and w " << wide_letters_joined << '\n';
}

void report_accents(const std::string& title, RavlinLanguage language, const Evaluation& evaluation,
                    std::ostream& report) {
  // The i is let in by name, whatever _xaccent gives for it; other characters need an accent, and
  // both must belong to the language.
  const GlyphSampler sampler = sampler_of(evaluation.held_out(), [&](Ravlin code) {
    return (code == 'i' || _xaccent(code).accent != Ravlin::null) && _xcinlang(code, language, CharacterSet::all);
  });
  Reader reader(evaluation.data_folder, language);
  Confusions confusions;
  // A sixteenth of the samples, so 40,000 give 2,500 for each language.
  for (int index = 0; index < evaluation.samples / 16; ++index) {
    const GlyphSample sample = sampler.sample(index);
    confusions.add(sample.text, text_of(reader.read(sample).front().code, sample.text));
  }
  report << "CSEL, " << title << " accented letters and i: " << confusions.percent_right()
         << " % right\n  confusions: " << confusions.commonest(10) << '\n';
}

}  // namespace

void evaluate_csel(const Evaluation& evaluation, std::ostream& report) {
  // These settings stay on the caller's stream and shape all numbers that follow, in this section
  // and after it.
  report << std::fixed << std::setprecision(2);
  report_english("held-out families", evaluation, evaluation.held_out(), evaluation.samples, report);
  SamplerOptions clean = evaluation.held_out();
  // Only the fonts and the severity change; seed and alphabet stay those of the held-out run, so
  // the two sections can be compared.
  clean.fonts = font_catalogue(FontSet::training);
  clean.severity = 0;
  report_english("trained families, clean", evaluation, clean, evaluation.samples / 4, report);
  report_accents("French", RavlinLanguage::french, evaluation, report);
  report_accents("German", RavlinLanguage::german, evaluation, report);
  report_accents("Spanish", RavlinLanguage::spanish, evaluation, report);
}

}  // namespace zelk::training
