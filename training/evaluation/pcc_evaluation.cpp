// PCC's section of the evaluation: accuracy, rejects, and whether its scores mean what they promise.

#include <algorithm>
#include <map>
#include <ostream>
#include <stdexcept>

#include "host/pcc/codes.h"
#include "host/pcc/pcc.h"
#include "host/services/log.h"
#include "training/evaluation/evaluation.h"
#include "training/pcc/examples.h"

namespace zelk::training {
namespace {

// The character's code is in the low 16 bits; the rest must be masked off before the lookup, while
// pcc_score takes the whole value.
std::u16string candidate_text(PccCandidate candidate) { return pcc::text_of(candidate & 0xFFFF); }
std::u16string first_text(const PccAnswer& answer) { return candidate_text(answer.candidates[0]); }

// Everything that is measured on whole glyphs with one quality of sublines.
struct Reading {
  Confusions confusions;
  // Wants the very same text, without merging twins, so it can never be higher than the share that
  // confusions calls right.
  Rate exact;
  Rate among_candidates;
  Rate when_certain;
  // The keys are the upper ends of bands, and a glyph counts in one band only: a score of 20 goes
  // to 20, and 45 goes to 70, the first key that is not below it.
  std::map<int, Rate> up_to_score{{20, {}}, {39, {}}, {70, {}}, {91, {}}, {99, {}}};

  void add(const std::u16string& truth, const PccAnswer& answer) {
    const bool is_right = confusions.add(truth, first_text(answer));
    exact.add(first_text(answer) == truth);
    among_candidates.add(std::ranges::any_of(
        answer.candidates, [&](PccCandidate candidate) { return candidate_text(candidate) == truth; }));
    if (answer.certain) when_certain.add(is_right);
    // A hopeless glyph has a score beyond them all.
    const auto range = up_to_score.lower_bound(pcc_score(answer.candidates[0]));
    if (range != up_to_score.end()) range->second.add(is_right);
  }
};

// Each glyph is asked about once for every quality of sublines, so the rows of the report differ
// by the sublines and not by the ink. One generator serves all of them in turn, so another order
// of the qualities would change the positions drawn.
void report_glyphs(const GlyphSampler& sampler, int count, std::ostream& report) {
  using enum SublineQuality;
  const std::map<SublineQuality, const char*> names{
      {unknown, "no"}, {good, "good"}, {sloppy, "sloppy"}, {wrong, "wrong"}};
  std::map<SublineQuality, Reading> readings;
  Random random(1);
  for (int index = 0; index < count; ++index) {
    const GlyphSample sample = sampler.sample(index);
    for (const auto& [quality, name] : names) {
      readings[quality].add(sample.text, ask_pcc(sample.ink, line_position(sample, quality, random)));
    }
  }
  for (const auto& [quality, reading] : readings) {
    report << formatted("  %-6s sublines: %.2f %% right (twins apart %.2f %%, among the candidates %.2f %%)\n",
                        names.at(quality), reading.confusions.percent_right(), reading.exact.percent(),
                        reading.among_candidates.percent());
  }
  // The details below are given for good sublines alone.
  const Reading& usual = readings[good];
  report << "  confusions: " << usual.confusions.commonest(20) << '\n';
  for (const auto& [score, rate] : usual.up_to_score) {
    // The two percentages have different bases. Of 40,000 glyphs, 4,000 in a band print as 10.0 %,
    // and 3,900 right among those print as 97.50 %.
    report << formatted("  scores up to %d: %5.1f %% of the glyphs, %.2f %% right\n", score, 100. * rate.total / count,
                        rate.percent());
  }
  report << formatted("  certain: %.1f %% of the glyphs, %.3f %% right\n", 100. * usual.when_certain.total / count,
                      usual.when_certain.percent());
}

// A glyph counts as rejected when its first candidate has no text, the same sign that Confusions
// reads as a reject.
void report_rejects(const GlyphSampler& sampler, int count, std::ostream& report) {
  Random random(1);
  for (const auto& [kind, name] : non_character_kinds) {
    Rate rejected;
    for (int index = 0; index < count; ++index) {
      const GlyphSample sample = sampler.sample(index, kind);
      rejected.add(first_text(ask_pcc(sample.ink, line_position(sample, SublineQuality::good, random))).empty());
    }
    report << formatted("  rejects %.1f %% of %s\n", rejected.percent(), name);
  }
}

}  // namespace

void evaluate_pcc(const Evaluation& evaluation, std::ostream& report) {
  // The order matters: the folder comes before _pcc_init, and all questions to PCC fall between
  // that and _pcc_end.
  _pcc_set_path(evaluation.data_folder.c_str());
  if (_pcc_init() != 0) throw std::runtime_error(_pcc_error_text());
  const GlyphSampler sampler(evaluation.held_out());
  report << "PCC\n";
  report_glyphs(sampler, evaluation.samples, report);
  // The count is for each kind, so 40,000 samples mean 10,000 of every kind of reject.
  report_rejects(sampler, evaluation.samples / 4, report);
  _pcc_end();
}

}  // namespace zelk::training
