/*
 * Boosted trees correct what the text says of a doubtful character by how it is printed and what
 * stands around it. print_inputs lays out one row of numbers, by_both runs the trees of one kind
 * of look-alikes over that row, and each answer is added to the likelihood from the text. The row
 * has to be laid out just as it was when the trees were learnt, since they know an input by its
 * index alone.
 */
#include "reader/mending/look_alikes/print_witness.h"

#include <algorithm>
#include <utility>

#include "host/base/checksum_trailer.h"
#include "host/language/alphabets.h"
#include "host/language/character_classes.h"

namespace zelk::reader {
namespace {

// In an order that a few questions part: from small letters over capitals to figures, with the doubtful ones between.
enum class Sort { gap, sign, small_letter, doubtful_small_letter, capital, doubtful_capital, doubtful_figure, figure };
// Has to match the number of values in Sort, which index the counts.
constexpr std::size_t sorts = 8;

Sort sort_of(char16_t c) {
  using enum Sort;
  if (is_one_of(c, u" \n")) return gap;
  // Asks about the Latin twin, so that a letter of another script is as doubtful as the one it
  // resembles.
  const bool is_doubtful = !look_alikes_of(latin_twin(c)).empty();
  if (ChrUIsDigit(c)) return is_doubtful ? doubtful_figure : figure;
  if (ChrUIsUpper(c)) return is_doubtful ? doubtful_capital : capital;
  if (ChrUIsAlpha(c)) return is_doubtful ? doubtful_small_letter : small_letter;
  return sign;
}

}  // namespace

std::vector<float> print_inputs(std::vector<float> measures, const Likelihoods& by_text, std::u16string_view text,
                                std::size_t place) {
  constexpr int neighbours = 3;  // on either side
  constexpr int reach = 12;      // of the word
  std::vector<float> inputs = std::move(measures);
  inputs.insert(inputs.end(), by_text.begin(), by_text.end());
  std::array<float, sorts> counts{};
  for (const int direction : {-1, 1}) {
    bool is_in_word = true;
    // The nearest three go in even across a gap, but counting ends at the first one. In "a 10",
    // seen from the 1, the "a" is an input but is not counted.
    for (int step = 1; step <= reach && (is_in_word || step <= neighbours); ++step) {
      const std::size_t at = place + direction * step;  // wraps around before the start
      const Sort sort = at < text.size() ? sort_of(text[at]) : Sort::gap;
      if (step <= neighbours) inputs.push_back(static_cast<float>(sort));
      is_in_word = is_in_word && sort != Sort::gap;
      if (is_in_word) ++counts[static_cast<std::size_t>(sort)];
    }
  }
  // The count of gaps is left out, as it is always zero.
  inputs.insert(inputs.end(), counts.begin() + 1, counts.end());
  return inputs;
}

std::optional<PrintWitness> PrintWitness::parse(ByteSpan file) {
  DataReader reader(checked_contents(file));
  reader.expect(signature);
  PrintWitness witness;
  witness.inputs_ = reader.read<std::uint16_t>();
  for (DecisionTrees& trees : witness.trees_) trees = read_trees(reader, witness.inputs_);
  if (!reader.require(reader.at_end())) return std::nullopt;
  return witness;
}

std::optional<Likelihoods> PrintWitness::by_both(std::u16string_view kind, const Likelihoods& by_text,
                                                 std::span<const float> inputs) const {
  // Only the number of inputs is compared, not their meaning.
  if (inputs.size() != inputs_) return std::nullopt;
  Likelihoods both = by_text;
  for (std::size_t reading = 0; reading < reading_count; ++reading)
    both[reading] += answer_of(trees_[all_readings.find(kind) + reading], inputs);
  return both;
}

}  // namespace zelk::reader
