// Each group of letters is judged by two histograms: of the ink per row, and of the ink's share of the box. A group of
// one weight throughout is held against the bold model and against the other groups of its character.

#include "engine/style/weight/group_density.h"

#include <algorithm>
#include <cstdlib>
#include <functional>

#include "engine/style/letters/letter_traits.h"
#include "engine/style/letters/stroke_runs.h"
#include "engine/style/support/arithmetic.h"
#include "engine/style/weight/histogram_splits.h"
#include "engine/style/weight/model_test.h"
#include "host/image/contour_tracer.h"

namespace zelk::style {
namespace {

constexpr int last_percent = 100;
// No regular letter fills this much of its box, save those of `regular_ink_limit`.
constexpr int dark_percent = 55;
// The least gap between the ink shares of two weights, in percentage points. Italics vary more.
constexpr int min_gap = 5;
constexpr int min_gap_of_italics = 7;

int regular_ink_limit(Ravlin code) { return code == 'a' ? 62 : is_among(code, "emn") ? 60 : dark_percent; }

int ink_per_row(const GalleyLetter& letter) {
  return letter.height > 0 ? round_div(letter.ink_count, letter.height) : 0;
}

// The peaks of the histogram of ink per row, of which the lowest is the regular weight.
struct RowInkPeaks {
  int low = 0;   // the first peak
  int high = 0;  // the last
  // A letter is bold from this ink per row on, if its size differs from the usual one by no more than the limits. They
  // are in pixels.
  std::optional<int> min_bold;
  int width_limit = 0;
  int height_limit = 0;
};

// The last bin of a climb or a descent that starts at `bin`.
template <class Compare>
int end_of_slope(const PercentHistogram& bins, int bin, Compare goes_on) {
  while (bin < last_percent && goes_on(bins[bin], bins[bin + 1])) ++bin;
  return bin;
}

// The last of the emptiest bins.
int deepest_valley(const PercentHistogram& bins, int first, int last) {
  int valley = first;
  for (int bin = first; bin <= last; ++bin) {
    if (bins[bin] <= bins[valley]) valley = bin;
  }
  return valley;
}

// A gap without any letters parts the weights surely. A mere valley does so only where it is trusted.
RowInkPeaks find_row_ink_peaks(const PercentHistogram& bins, bool may_use_valley, const BoldPassState& state) {
  RowInkPeaks peaks;
  const int low = peaks.low = end_of_slope(bins, 0, std::less_equal());
  int& high = peaks.high = last_percent;
  while (high > 0 && bins[high] <= bins[high - 1]) --high;
  if (high <= low) return peaks;

  const auto bold_from = [&](int least, int width_limit, int height_limit) {
    return RowInkPeaks{low, high, least, state.pixels(width_limit), state.pixels(height_limit)};
  };
  const int total = sum_of_bins(bins, 0, last_percent);
  const int valley = deepest_valley(bins, low, high);
  const int gap = static_cast<int>(std::find(bins.begin() + low, bins.begin() + high + 1, 0) - bins.begin());
  if (gap < high) {
    const int below_gap = sum_of_bins(bins, 0, gap - 1);
    if (below_gap > std::min(total / 5, 2)) return bold_from(gap + 1, 4, 3);
    // The first peak is a few broken letters. The second is the regular weight, if there is a third.
    const int rise = end_of_slope(bins, low, std::greater_equal());
    const int second = end_of_slope(bins, rise, std::less_equal());
    const bool second_is_regular = below_gap + sum_of_bins(bins, rise, second) > total / 5 && second < high;
    return may_use_valley && second_is_regular ? bold_from(valley + 1, 4, 4) : peaks;
  }

  constexpr int max_letters_in_valley = 5;
  const int margin = low > 0 && high < last_percent ? 1 : 0;
  const bool is_clear_valley = bins[valley] <= max_letters_in_valley && low < valley && valley < high &&
                               sum_of_bins(bins, low - margin, high + margin) > 3 * total / 4;
  return may_use_valley && is_clear_valley ? bold_from(valley, 6, 4) : peaks;
}

// The letters of one character in one style group.
class CharacterGroup {
 public:
  CharacterGroup(BoldPassState& state, const LetterList& members)
      : state_(state),
        letters_(state.analysis.letters),
        members_(members),
        code_(letters_[members.front()].code),
        font_(state.analysis.group(letters_[members.front()].cluster)) {
    find_usual_size();
    fill_histograms();
  }

  const StyleGroup& font() const { return font_; }
  const DensitySplit& density() const { return density_; }
  const RowInkPeaks& peaks() const { return peaks_; }
  int usual_width() const { return usual_width_; }
  int usual_height() const { return usual_height_; }
  bool is_dark_font() const { return font_.ink_mean > dark_percent; }
  bool can_be_compared() const { return !is_dark_font() && typical_letters_ > 0; }

  void mark_letters(bool may_use_valley) {
    peaks_ = find_row_ink_peaks(row_inks_, may_use_valley, state_);
    state_.density.unsplit += !density_.split;
    if (typical_letters_ > 1) threshold_ = density_.split ? threshold_at_split() : threshold_without_split();
    if (threshold_ == above_all() && !is_dark_font()) threshold_.reset();
    for (const int i : members_) mark_letter(i);
  }

  void mark_darker_than(int ink_share) const {
    for (const int i : members_) {
      if (letters_[i].ink_share > ink_share) letters_[i].flags.set(EntryFlag::bold);
    }
  }

 private:
  int above_all() const { return density_.last + 1; }

  bool is_near_usual_size(const GalleyLetter& letter, int width_limit, int height_limit, int sum_limit) const {
    const int width = std::abs(letter.width - usual_width_);
    const int height = std::abs(letter.height - usual_height_);
    return width <= width_limit && height <= height_limit && width + height <= sum_limit;
  }
  // Ink per row grows with a letter's width, and is compared only among letters of the usual size. The ink's share of
  // the box hardly does, and allows more.
  bool has_usual_size(const GalleyLetter& letter) const {
    return is_near_usual_size(letter, state_.pixels(4), state_.pixels(4), state_.pixels(6));
  }
  bool has_typical_size(const GalleyLetter& letter) const {
    return is_near_usual_size(letter, state_.pixels(6), state_.pixels(6), state_.pixels(9));
  }

  void find_usual_size() {
    PercentHistogram widths{}, heights{};
    for (const int i : members_) {
      GalleyLetter& letter = letters_[i];
      if (overlaps_a_neighbour(letters_, i)) letter.ink_share = contour_share(letter, state_.image());
      if (letter.width < std::ssize(widths)) ++widths[letter.width];
      if (letter.height < std::ssize(heights)) ++heights[letter.height];
    }
    usual_width_ = first_maximum(widths);
    usual_height_ = first_maximum(heights);
  }

  void fill_histograms() {
    const auto has_bin = [](int value) { return value >= 1 && value <= last_percent; };
    PercentHistogram shares{};
    std::size_t italics = 0;
    for (const int i : members_) {
      const GalleyLetter& letter = letters_[i];
      if (has_bin(ink_per_row(letter)) && has_usual_size(letter)) ++row_inks_[ink_per_row(letter)];
      if (has_bin(letter.ink_share) && has_typical_size(letter)) ++shares[letter.ink_share];
      italics += letter.is_italic();
    }
    typical_letters_ = sum_of_bins(shares, 0, last_percent);
    density_ = find_density_split(shares, italics > members_.size() / 2 ? min_gap_of_italics : min_gap, code_);
  }

  // An "I" without serifs is all ink, and differs from one with serifs by more than weight does.
  int threshold_at_split() const {
    // In percent of ink.
    constexpr int min_bold = 45;
    constexpr int max_serifed = 60;
    return density_.last < min_bold || (density_.first > max_serifed && code_ == 'I') ? above_all() : *density_.split;
  }

  // The thresholds of a group that has one weight throughout. The page keeps count of such groups.
  int all_regular() {
    ++state_.density.all_regular;
    return above_all();
  }

  int all_bold() {
    ++state_.density.all_bold;
    return density_.first - 1;
  }

  // Without a split the group's darkness decides, unless many of its letters have proved to be regular.
  int threshold_without_split() {
    const auto has_regular_evidence = [&](int i) { return letters_[i].flags.has(EntryFlag::regular_evidence); };
    const bool known_regular =
        std::ranges::count_if(members_, has_regular_evidence) > std::max<std::ptrdiff_t>(20, std::ssize(members_) / 4);

    if (density_.first == density_.last) {
      const int limit = font_.slant_class < min_italic_class ? regular_ink_limit(code_) : dark_percent;
      return density_.last < limit || known_regular ? all_regular() : all_bold();
    }
    if (density_.last > last_percent) return known_regular ? above_all() : 50;
    if (density_.last < dark_percent) return all_regular();
    if (density_.first > regular_ink_limit(code_)) return known_regular ? all_regular() : all_bold();
    if (density_.gap_position <= dark_percent || density_.gap_length < min_gap) return all_regular();
    return known_regular ? above_all() : density_.gap_position;
  }

  void mark_letter(int i) {
    GalleyLetter& letter = letters_[i];
    const bool is_plain_stem = peaks_.low == peaks_.high && is_single_stem(code_);
    // The ink per row of a plain stem is its width. Up to a fifth of the height, it is regular.
    if (is_plain_stem && 5 * peaks_.low <= usual_height_) return;
    if ((is_plain_stem && has_usual_size(letter)) || has_bold_rows(letter)) {
      letter.flags.set(EntryFlag::bold);
      return;
    }
    if (threshold_) {
      const int share = own_ink_share(i);
      if (has_thin_stems(letter)) return;
      if (has_typical_size(letter)) mark_by_share(letter, share);
    }
    if (!density_.split && !is_dark_font()) model_bold_test(state_, i);
  }

  bool has_bold_rows(const GalleyLetter& letter) const {
    return peaks_.min_bold && ink_per_row(letter) >= *peaks_.min_bold &&
           is_near_usual_size(letter, peaks_.width_limit, peaks_.height_limit, state_.pixels(6));
  }

  // A letter of a ligature is measured again, in a box of its character's usual width.
  int own_ink_share(int i) {
    GalleyLetter& letter = letters_[i];
    const bool is_first = std::abs(letter.width - usual_width_) > state_.pixels(6) && i + 1 < std::ssize(letters_) &&
                          letters_[i + 1].left == letter.left;
    if (!is_first && (i < 2 || letters_[i - 1].left != letter.left)) return letter.ink_share;
    GalleyLetter part = letter;
    part.width = usual_width_ + 1;
    part.left += is_first ? 0 : 1;
    const int ink = measure_letter_ink(part, state_.image());
    letter.stroke_width = part.stroke_width;
    return percent_of(ink, letter.height * usual_width_);
  }

  // A bold stem takes a quarter of its letter's width, or a fifth of an upright capital's.
  bool has_thin_stems(const GalleyLetter& letter) const {
    const bool is_upright_capital = is_upper(letter.code) && !letter.is_italic() && letter.stroke_width != 0;
    return letter.stroke_width < std::max(letter.width / (is_upright_capital ? 5 : 4), state_.pixels(4));
  }

  // On a darkly printed page, the lighter side of a clear split is proof of the regular weight. It is not if that side
  // is as dark as bold type: all above 50 percent of ink, and up to 60 or more.
  void mark_by_share(GalleyLetter& letter, int share) const {
    if (share > *threshold_) letter.flags.set(EntryFlag::bold);
    const bool is_certain =
        density_.split == threshold_ && is_dark_font() && (*threshold_ < 60 || density_.first <= 50);
    if (is_certain && share < *threshold_) letter.flags.set(EntryFlag::regular_evidence);
  }

  BoldPassState& state_;
  const std::span<GalleyLetter> letters_;
  const LetterList& members_;
  const Ravlin code_;
  const StyleGroup& font_;
  int usual_width_ = 0;
  int usual_height_ = 0;
  int typical_letters_ = 0;
  PercentHistogram row_inks_{};
  RowInkPeaks peaks_;
  DensitySplit density_;
  std::optional<int> threshold_;  // the ink share above which a letter is bold
};

using GroupEntries = std::vector<const CharacterGroup*>;

// A point of type size makes about three pixels of cap height at 300 dpi.
bool are_of_one_size(const CharacterGroup& a, const CharacterGroup& b, const BoldPassState& state) {
  const int tall = std::abs(a.font().tall_height - b.font().tall_height);
  const int small = std::abs(a.font().x_height - b.font().x_height);
  return std::max(tall, small) <= state.pixels(3) && tall + small <= state.pixels(5);
}

// False when `dark` is not darker throughout.
bool mark_if_all_darker(const CharacterGroup& dark, const CharacterGroup& light) {
  constexpr int max_difference = 10;  // in percent of ink, between fonts of one weight
  if (dark.font().ink_mean <= light.font().ink_mean + max_difference || dark.density().split) return false;
  if (dark.density().first <= light.density().last) return false;
  dark.mark_darker_than(light.density().last + 1);
  return true;
}

void compare_two(const CharacterGroup& first, const CharacterGroup& second, const BoldPassState& state) {
  const bool first_is_darker = first.font().ink_mean > second.font().ink_mean;
  const CharacterGroup& dark = first_is_darker ? first : second;
  const CharacterGroup& light = first_is_darker ? second : first;
  if (are_of_one_size(dark, light, state) && mark_if_all_darker(dark, light)) return;

  const bool same_box = std::abs(dark.usual_width() - light.usual_width()) < 3 &&
                        std::abs(dark.usual_height() - light.usual_height()) < 3;
  // In pixels a row. The ink shares of the dark group, in percent, all exceed it, unless its letters are very wide.
  const int light_peak = std::max(light.peaks().low, light.peaks().high);
  const bool has_fuller_rows = std::min(dark.peaks().low, dark.peaks().high) - light_peak >= 2;
  if (same_box && has_fuller_rows && dark.font().ink_mean > 40) dark.mark_darker_than(light_peak);
}

void compare_three(const GroupEntries& entries, const BoldPassState& state) {
  const auto ink_mean = [](const CharacterGroup* group) { return group->font().ink_mean; };
  const auto darkest = std::ranges::max_element(entries, {}, ink_mean);
  if (std::ranges::count(entries, ink_mean(*darkest), ink_mean) > 1) return;
  constexpr int partners[3][2] = {{1, 2}, {0, 2}, {1, 0}};
  for (const int other : partners[darkest - entries.begin()]) {
    if (!are_of_one_size(**darkest, *entries[other], state)) continue;
    mark_if_all_darker(**darkest, *entries[other]);
    return;
  }
}

// A bold font may have become a style group of its own, in which no letter stands out. It shows against the regular
// font of its size. Four groups are taken for the two weights, upright and italic; more are not compared.
void compare_group_entries(GroupEntries entries, const BoldPassState& state) {
  if (entries.size() == 2) compare_two(*entries[0], *entries[1], state);
  if (entries.size() == 3) compare_three(entries, state);
  if (entries.size() != 4) return;
  const auto is_upright = [](const CharacterGroup* group) { return group->font().slant_class < min_italic_class; };
  if (std::ranges::stable_partition(entries, is_upright).size() != 2) return;
  compare_two(*entries[0], *entries[1], state);
  compare_two(*entries[2], *entries[3], state);
}

}  // namespace

bool overlaps_a_neighbour(std::span<const GalleyLetter> letters, int i) {
  const GalleyLetter& letter = letters[i];
  return (!letter.ends_word() && i + 1 < std::ssize(letters) && letter.right() > letters[i + 1].left + 1) ||
         (!letter.starts_word() && i > 0 && letter.left < letters[i - 1].right() - 1);
}

int contour_share(const GalleyLetter& letter, const CImage& image) {
  const int middle = letter.left + letter.width / 2;
  int area = 0;
  const auto count_contour_area = [&](const Contour& contour) {
    if (contour.box.left > middle || contour.box.right <= middle) return 0;
    area += contour.area;
    for (const Contour* hole = contour.first_inner; hole; hole = hole->next_sibling) area -= hole->area;
    return 0;
  };
  ImageSegmentContour(image, 1, letter.box(), count_contour_area);
  return percent_of(area, letter.width * letter.height);
}

void measure_group_density(BoldPassState& state) {
  constexpr std::size_t max_entries = 32;
  for (const LetterList& bucket : bucket_letters(state.analysis.letters, {.keep_all = true})) {
    const std::vector<LetterList> lists = chain_letters_by_cluster(bucket, state.analysis.letters);
    std::vector<CharacterGroup> groups;
    groups.reserve(lists.size());
    GroupEntries entries;
    for (const LetterList& members : lists) {
      CharacterGroup& group = groups.emplace_back(state, members);
      if (entries.size() < max_entries && group.can_be_compared()) entries.push_back(&group);
      group.mark_letters(entries.size() < max_entries);
    }
    compare_group_entries(entries, state);
    state.density.groups += static_cast<int>(groups.size());
  }
}

}  // namespace zelk::style
