// Compares a letter with the samples of its character and about its size, by stem width and by ink.

#include "engine/style/weight/model_test.h"

#include <algorithm>
#include <cstdlib>

#include "engine/style/letters/letter_traits.h"

namespace zelk::style {
namespace {

// The samples of one weight whose box is like the letter's.
struct Likeness {
  double stem_difference = 0;  // their mean
  int ink_difference = 0;      // of the nearest
  int nearest = 0;             // its number
  BoldSample sample;
};

class ModelTest {
 public:
  ModelTest(const BoldPassState& state, const GalleyLetter& letter, int index)
      : state_(state), letter_(letter), index_(index), group_(state.analysis.group(letter.cluster)) {
    serif_ = letter.attributes.has(LetterStyle::serif) ||
             (letter.attributes.none() && group_.serif_class == SerifClass::serif);
  }

  bool finds_bold() const {
    // In percent of ink. No bold letter has less.
    constexpr int min_ink = 40;
    constexpr int min_ink_of_large_type = 30;
    if (letter_.ink_share < (group_.tall_height > state_.large_type() ? min_ink_of_large_type : min_ink)) return false;
    if (is_heavy_display_letter()) return true;
    const std::optional<Likeness> regular = likeness_to(false);
    const std::optional<Likeness> bold = likeness_to(true);
    return regular && bold &&
           (has_bold_stems(*regular, *bold) || has_bold_ink(*regular, *bold) || is_bold_sample(*regular, *bold));
  }

 private:
  // The model has no samples so large.
  bool is_heavy_display_letter() const {
    constexpr double max_height = 5.5;  // in widths of a bold stem
    return group_.tall_height > state_.display_type() && letter_.stroke_width >= letter_.height / max_height &&
           letter_.stroke_width > state_.pixels(9);
  }

  std::optional<Likeness> likeness_to(bool bold) const {
    constexpr int columns_searched = 7;
    const std::span<const BoldSample> samples = state_.model->samples({serif_, bold, letter_.is_italic()}, index_);
    const int count = static_cast<int>(samples.size());
    const int tolerance = state_.pixels(3);
    // Cap heights grow by three pixels a column, from 18. This is three columns before the letter's own.
    const int first_column = std::max(0, group_.tall_height / tolerance - 9);

    Likeness likeness;
    int matches = 0;
    for (int first = first_column; first < count; first += bold_model_sizes) {
      for (int number = first; number < std::min(first + columns_searched, count); ++number) {
        const BoldSample& sample = samples[number];
        if (size_difference(sample) > tolerance) continue;
        likeness.stem_difference += std::abs(letter_.stroke_width - sample.stem);
        const int difference = std::abs(letter_.ink_count - sample.ink);
        if (matches++ == 0 || difference < likeness.ink_difference) {
          likeness = {likeness.stem_difference, difference, number, sample};
        }
      }
    }
    if (matches == 0) return std::nullopt;
    likeness.stem_difference /= matches;
    return likeness;
  }

  int size_difference(const BoldSample& sample) const {
    return std::max(std::abs(letter_.width - sample.width), std::abs(letter_.height - sample.height));
  }

  // In small type a pixel of stem is mere noise. The lead is in pixels: by how much nearer the stem is to bold ones.
  bool has_bold_stems(const Likeness& regular, const Likeness& bold) const {
    const double lead = regular.stem_difference - bold.stem_difference;
    const int height = group_.tall_height;
    return (lead > 0.8 && height > state_.large_type()) ||
           (lead > 0.65 && letter_.is_italic() && height >= state_.large_type()) ||
           (lead > 1.4 && is_upper(letter_.code) && height >= state_.text_type());
  }

  // How far the letter's ink is from the sample of the other weight in the family and size of sample `number`.
  std::optional<int> difference_from_partner(bool bold, int number) const {
    const std::optional<int> row = partner_row({serif_, bold}, number / bold_model_sizes);
    if (!row) return std::nullopt;
    const std::span<const BoldSample> samples = state_.model->samples({serif_, !bold}, index_);
    const std::size_t partner = *row * bold_model_sizes + number % bold_model_sizes;
    return partner < samples.size() ? std::optional(std::abs(letter_.ink_count - samples[partner].ink)) : std::nullopt;
  }

  // The regular weight of one family can be as dark as the bold of another, so each of the two nearest samples is held
  // against its own partner.
  bool has_bold_ink(const Likeness& regular, const Likeness& bold) const {
    const std::optional<int> to_bold = difference_from_partner(false, regular.nearest);
    const std::optional<int> to_regular = difference_from_partner(true, bold.nearest);
    if (!to_bold || !to_regular) return regular.ink_difference - bold.ink_difference > state_.pixels(15);
    if (*to_bold >= regular.ink_difference || bold.ink_difference >= *to_regular) return false;

    const int thin = std::max(letter_.width / (letter_.height <= state_.heading_type() ? 4 : 5), state_.pixels(4));
    return letter_.is_italic() || letter_.stroke_width > thin || letter_.stroke_width == 0;
  }

  // The letter is all but the sample itself, in its pixels of ink and in its size.
  bool is_bold_sample(const Likeness& regular, const Likeness& bold) const {
    return bold.ink_difference <= state_.pixels(2) && regular.ink_difference > state_.pixels(20) &&
           size_difference(bold.sample) <= state_.pixels(1);
  }

  const BoldPassState& state_;
  const GalleyLetter& letter_;
  const int index_;
  const StyleGroup& group_;
  bool serif_ = false;
};

// As the letters of a ligature do.
bool shares_its_box(std::span<const GalleyLetter> letters, int position) {
  const int left = letters[position].left;
  return (position < std::ssize(letters) - 2 && letters[position + 1].left == left) ||
         (position >= 2 && letters[position - 1].left == left);
}

}  // namespace

void vote_class_face_bits(PageAnalysis& analysis) {
  std::vector<int> serifs(analysis.groups.size());
  std::vector<int> sans(analysis.groups.size());
  for (const GalleyLetter& letter : analysis.letters) {
    serifs[letter.cluster] += letter.attributes.has(LetterStyle::serif);
    sans[letter.cluster] += letter.attributes.has(LetterStyle::sans_serif);
  }
  for (GalleyLetter& letter : analysis.letters) {
    letter.attributes.set(LetterStyle::serif, serifs[letter.cluster] > 2 * sans[letter.cluster]);
    letter.attributes.set(LetterStyle::sans_serif, sans[letter.cluster] > 2 * serifs[letter.cluster]);
  }
}

void model_bold_test(const BoldPassState& state, int position) {
  GalleyLetter& letter = state.analysis.letters[position];
  const std::optional<int> index = BoldModel::index_of(letter.code);
  if (!state.model || !index || letter.flags.has_any({EntryFlag::small_capitals, EntryFlag::bold})) return;
  if (shares_its_box(state.analysis.letters, position)) return;
  letter.flags.set(EntryFlag::bold, ModelTest(state, letter, *index).finds_bold());
}

}  // namespace zelk::style
