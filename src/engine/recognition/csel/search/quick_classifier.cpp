/*
 * Answers a segment from a table that holds one earlier result per signature. `quick_key` reduces
 * the features to that signature and two bit masks; `bquick_entry` looks the signature up and
 * repeats the result if size and masks agree, or else may leave its class as a hint.
 * `bquick_learn` fills the table from finished answers. `bquick_clear` has to run first, since it
 * gives the table its size and neither lookup nor learning checks the index.
 */
#include "engine/recognition/csel/search/quick_classifier.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>

#include "engine/recognition/csel/search/context.h"

namespace zelk::csel {
namespace {

// Values of a feature. In a glyph of even ink all would be 40.
constexpr int surely_light = 9;
constexpr int dark_feature = 25;
constexpr int surely_dark = 40;
constexpr int dark_cell_mean = 30;

// Strokes and dots all look alike once they are stretched over the zones.
bool bquick_thin_code(Ravlin code) {
  return std::ranges::any_of(std::string_view("()*,-./I[]il"), [&](char thin) { return code == thin; });
}

// Whether the left, the middle and the right of each pair of bands is dark.
int bquick_signature(const Zoning& features) {
  int signature = 0;
  for (int pair = 0; pair < band_count / 2; ++pair) {
    const auto column = [&](int zone) {
      return features[feature_at(2 * pair, zone)] + features[feature_at(2 * pair + 1, zone)];
    };
    const int left = column(0) + column(1) >= 4 * dark_cell_mean;
    const int middle = column(2) >= 2 * dark_cell_mean;
    const int right = column(3) + column(4) >= 4 * dark_cell_mean;
    // Three bits a pair, the first pair lowest: if only the left and right of the second pair are
    // dark, it adds (1 | 4) << 3, which is 40. The table's 4096 entries leave room for four pairs.
    signature |= (left | middle << 1 | right << 2) << 3 * pair;
  }
  return signature;
}

// Nothing when a group of classes explains the segment better than any one of them.
std::optional<int> rating_to_learn(const cs_work_struct& work, const AnswerList& answers) {
  if (work.direct) return answers.front().rating;
  if (work.chosen_group) return std::nullopt;
  if (!work.best_groups.empty() && work.best_groups.front().score < work.best_listed_score) return std::nullopt;
  // At least 1 for a score of zero or more, so a stored 0, which `bquick_entry` takes as certain,
  // comes from a direct answer.
  return rating_of(work.best_listed_score);
}

}  // namespace

QuickKey quick_key(const Zoning& features) {
  QuickKey key{bquick_signature(features)};
  for (int feature = 0; feature < feature_count; ++feature) {
    const int value = features[feature];
    key.dark |= std::uint64_t{value >= dark_feature} << feature;
    key.sure |= std::uint64_t{value <= surely_light || value >= surely_dark} << feature;
  }
  return key;
}

// A feature counts against the match only if the two differ in darkness and at least one is sure.
// Values of 24 and 26 pass, both being unsure; 9 and 25 fail, as 9 is surely light.
bool QuickClassifier::Entry::matches(const cs_work_struct& work, int size_tolerance) const {
  return std::abs(work.segment.height - height) <= size_tolerance &&
         std::abs(work.segment.width - width) <= size_tolerance &&
         ((sure | work.key.sure) & (dark ^ work.key.dark)) == 0;
}

void QuickClassifier::bquick_clear() { entries_.assign(signature_count, {}); }

bool QuickClassifier::bquick_entry(cs_work_struct& work, const cs_context_struct& context) const {
  const Entry& entry = entries_[work.key.signature];
  if (!entry.is_valid()) return false;
  const Ravlin code = context.shape_class(entry.shape_class).code;
  if (code == Ravlin::none) return false;
  // Set before the tests below, so that an entry they refuse still names a class to try.
  work.quick_class = entry.shape_class;
  if (entry.in_conflict || !entry.is_single || bquick_thin_code(code)) return false;
  if (!entry.matches(work, context.size_tolerance())) return false;

  if (entry.rating == 0) {
    work.answer_directly(code, AnswerSource::quick_certain);
  } else {
    work.candidates = {{.code = code, .rating = entry.rating}};
    work.source = AnswerSource::quick_rated;
    work.may_be_joined = entry.is_joined;
  }
  return true;
}

void QuickClassifier::bquick_learn(const cs_work_struct& work, const AnswerList& answers,
                                   const cs_context_struct& context) {
  const auto rating = rating_to_learn(work, answers);
  const Ravlin shape = _xchrep(answers.front().code);
  if (!rating || context.class_of(shape) == no_class) return;

  Entry& entry = entries_[work.key.signature];
  if (entry.is_valid()) {
    const Ravlin stored = context.shape_class(entry.shape_class).code;
    // A worse rating changes nothing, not even the conflict mark. An equal or better one for
    // another shape sets the mark but leaves the stored class.
    if ((bquick_thin_code(shape) && !bquick_thin_code(stored)) || *rating > entry.rating) return;
    if (shape != stored) {
      entry.in_conflict = true;
      return;
    }
  } else {
    // An accent hardly shows in the signature, so languages that have them store only good answers.
    const bool is_english = context.language == RavlinLanguage::english || context.language == RavlinLanguage::british;
    if (!is_english && !cs_rating_good(*rating)) return;
  }

  // One character followed by the join code still counts as single below.
  const bool is_joined = answers.back().code == Ravlin::join;
  // The conflict mark is carried over, so a later answer of the stored shape does not lift it;
  // `bquick_clear` does.
  entry = {.dark = work.key.dark,
           .sure = work.key.sure,
           .height = static_cast<std::int8_t>(work.segment.height),
           .width = static_cast<std::int8_t>(work.segment.width),
           .shape_class = context.class_of(shape),
           .rating = static_cast<std::uint8_t>(*rating),
           .is_single = answers.size() == (is_joined ? 2 : 1),
           .is_joined = is_joined,
           .in_conflict = entry.in_conflict};
}

}  // namespace zelk::csel
