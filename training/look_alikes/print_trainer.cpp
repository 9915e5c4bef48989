/*
 * Teaches trees to correct the text witness's judgement of look-alikes by measures of their print,
 * once for strokes and once for rings. Samples are sorted by kind and become boosting examples
 * that start from the likelihoods the text gives, so the trees learn only what the print adds.
 * Training puts the trees of both kinds into one checksummed file. Testing keeps whole sets out of
 * the learning and counts the errors of recognition, of the text alone and of both together.
 */
#include "training/look_alikes/print_trainer.h"

#include <algorithm>
#include <ranges>
#include <stdexcept>

#include "host/base/checksum.h"
#include "host/base/checksum_trailer.h"
#include "host/language/alphabets.h"
#include "host/language/utf8.h"
#include "host/services/trained_file.h"
#include "reader/mending/look_alikes/print_witness.h"
#include "reader/mending/look_alikes/text_witness.h"

namespace zelk::training {
namespace {

using reader::Likelihoods;

constexpr std::uint32_t sets_per_tested = 5;

// The set's own checksum decides, so samples of one set never fall on both sides. A checksum of 36
// gives 36 / 7 = 5 and 5 % 5 = 0, which is tested; 50 gives 7 % 5 = 2, which is learnt from.
bool is_tested(const LookAlikeSample& sample) {
  const auto* bytes = reinterpret_cast<const std::uint8_t*>(sample.set.data());
  return checksum_of({bytes, sample.set.size()}) / 7 % sets_per_tested == 0;
}

BoostingExample example_of(const LookAlikeSample& sample, std::u16string_view kind) {
  const reader::TextWitness* witness = learnt_from_data_folder<reader::TextWitness>();
  if (!witness) throw std::runtime_error("the witness of the text is missing");
  // Puts the character back among its neighbours, so its index is the length of what stands before
  // it.
  const std::u16string text = sample.before + sample.read + sample.after;
  const Likelihoods by_text = reader::TextQuestions(*witness, text).likelihoods(sample.before.size(), kind);
  return {.inputs = reader::print_inputs(sample.measures, by_text, text, sample.before.size()),
          .start = by_text,
          .reading = kind.find(latin_twin(sample.truth)),
          .weight = is_plain_letter(sample) ? plain_letters_per_sample : 1.F};
}

auto of_kind(std::span<const LookAlikeSample> samples, std::u16string_view kind) {
  return samples | std::views::filter(
                       [kind](const LookAlikeSample& sample) { return is_one_of(latin_twin(sample.truth), kind); });
}

}  // namespace

std::vector<std::uint8_t> train_print_witness(std::span<const LookAlikeSample> samples, const BoostingPlan& plan) {
  DataWriter file;
  file.write_text(reader::PrintWitness::signature);
  for (const std::u16string_view kind : {reader::strokes, reader::rings}) {
    std::vector<BoostingExample> examples;
    for (const LookAlikeSample& sample : of_kind(samples, kind)) examples.push_back(example_of(sample, kind));
    // The number of inputs stands once, ahead of the trees of both kinds, so strokes must come
    // first in the loop.
    if (kind == reader::strokes) file.write<std::uint16_t>(examples.empty() ? 0 : examples[0].inputs.size());
    for (const DecisionTrees& trees : boost(examples, reader::reading_count, plan)) write_trees(file, trees);
  }
  return with_checksum_trailer(file.bytes());
}

std::vector<PrintReport> test_print_witness(std::span<const LookAlikeSample> samples, const BoostingPlan& plan) {
  std::vector<PrintReport> reports;
  for (const std::u16string_view kind : {reader::strokes, reader::rings}) {
    std::vector<BoostingExample> learnt;
    std::vector<BoostingExample> tested;
    PrintReport& report = reports.emplace_back(PrintReport{.kind = to_utf8(kind)});
    for (const LookAlikeSample& sample : of_kind(samples, kind)) {
      const BoostingExample example = example_of(sample, kind);
      if (is_tested(sample)) report.misread += latin_twin(sample.read) != latin_twin(sample.truth);
      (is_tested(sample) ? tested : learnt).push_back(example);
    }
    report.examples = static_cast<int>(tested.size());
    const std::vector<DecisionTrees> trees = boost(learnt, reader::reading_count, plan);
    for (const BoostingExample& example : tested) {
      // The trees were boosted from the text's likelihoods, so their answers mean something only
      // when added to these.
      Likelihoods both = example.start;
      for (std::size_t reading = 0; reading < trees.size(); ++reading)
        both[reading] += answer_of(trees[reading], example.inputs);
      report.wrong_by_text += reader::likeliest(example.start) != example.reading;
      report.wrong_by_both += reader::likeliest(both) != example.reading;
    }
  }
  return reports;
}

}  // namespace zelk::training
