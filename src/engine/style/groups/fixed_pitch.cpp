// Histograms the distances between the centres of neighbouring letters, and asks whether they form one sharp peak.

#include "engine/style/groups/fixed_pitch.h"

#include <algorithm>
#include <array>
#include <map>
#include <numeric>
#include <optional>

#include "engine/style/glyph/profiles.h"
#include "engine/style/letters/letter_traits.h"

namespace zelk::style {
namespace {

// Each bin is two pixels wide.
constexpr int distance_bins = 64;

struct Distances {
  std::array<std::int16_t, distance_bins> bins{};
  int count = 0;

  void add(int bin) {
    ++bins[bin];
    ++count;
  }
};

enum class Pairs { digits, letters, all };

struct PairSamples {
  Distances all;
  Distances with_narrow;
  Distances with_wide;
  std::map<Ravlin, int> by_code;

  // A row of dots or of one letter is evenly spaced in any font.
  bool is_varied() const {
    constexpr std::size_t min_characters = 4;
    const auto prevails = [&](const auto& entry) { return entry.second >= 2 * all.count / 3; };
    return by_code.size() >= min_characters && std::ranges::none_of(by_code, prevails);
  }
};

bool counts_as_pair(const GalleyLetter& left, const GalleyLetter& right, Pairs pairs, bool dot_matrix) {
  if (left.code == Ravlin::reject || right.code == Ravlin::reject) return false;
  if (left.ends_word() || left.ends_line() || left.is_left_out() || right.is_left_out()) return false;
  if (pairs == Pairs::all) return true;
  if (!dot_matrix && (is_punctuation(left.code) || is_punctuation(right.code))) return false;
  return pairs == Pairs::digits ? is_digit(left.code) && is_digit(right.code) : !is_digit(left.code);
}

PairSamples sample_pairs(const LetterList& members, Pairs pairs, const PageAnalysis& analysis) {
  PairSamples samples;
  for (const int i : members) {
    if (i + 1 == analysis.letter_count()) continue;
    const GalleyLetter& left = analysis.letters[i];
    const GalleyLetter& right = analysis.letters[i + 1];
    // Half the distance of the centres.
    const int bin = (2 * (right.left - left.left) + right.width - left.width) / 4;
    if (bin < 1 || bin >= distance_bins || !counts_as_pair(left, right, pairs, analysis.facade.dot_matrix)) continue;

    const auto has_one_of = [&](std::string_view set) { return is_among(left.code, set) || is_among(right.code, set); };
    samples.all.add(bin);
    if (has_one_of("Iil1")) samples.with_narrow.add(bin);
    if (has_one_of("MWmw")) samples.with_wide.add(bin);
    ++samples.by_code[left.code];
    ++samples.by_code[right.code];
  }
  return samples;
}

// Closes the dips that chance leaves in a hill, up to a fifth of the pitch wide.
void fill_valleys(std::array<std::int16_t, distance_bins>& bins) {
  const int reach = round_div(static_cast<int>(sw_max_ptr(bins) - bins.data()), 10);
  if (reach < 1) return;
  const auto before = bins;
  for (int bin = reach; bin < distance_bins - reach; ++bin) {
    const std::int16_t left = *sw_max_ptr(std::span(before).subspan(bin - reach, reach));
    const std::int16_t right = *sw_max_ptr(std::span(before).subspan(bin + 1, reach));
    bins[bin] = std::max(bins[bin], std::min(left, right));
  }
}

// Widths and positions are in bins. Heights are on the scale of `log_scale16`: exact for low counts, then four steps to
// each doubling.
class PeakJudge {
 public:
  PeakJudge(const PairSamples& samples, const Facade& facade)
      : samples_(samples), facade_(facade), bins_(samples.all.bins) {
    fill_valleys(bins_);
    row_ink_from_counts(profile_, bins_);
    peak_ = poly_highest(line());
    position_ = line().position[peak_];
  }

  // The pitch, or nothing when the peak does not decide.
  std::optional<int> judge() const {
    constexpr int min_narrow_pairs = 4;  // in percent of all pairs
    constexpr int min_wide_pairs = 2;    // likewise
    // In percent of the pitch. A fixed pitch sets "mm" no wider than "ll".
    constexpr int min_difference = 26;

    // A top that is broad for its height holds more than one distance.
    const Extent top = extent_at(70);
    if (top.right - top.left >= std::max(2, percent_part(line().height[peak_], 25))) return std::nullopt;
    const int pitch = top.left + top.right;

    const int narrow_percent = relative_distance(samples_.with_narrow, min_narrow_pairs, pitch);
    const int wide_percent = relative_distance(samples_.with_wide, min_wide_pairs, pitch);
    if (wide_percent - narrow_percent >= min_difference) return proportional_pitch;
    if (pitch == 0 || !is_concentrated(pitch, narrow_percent)) return std::nullopt;

    const Hill hill = hill_of_peak();
    if (!is_steep(hill) || !is_plausible(pitch, hill)) return std::nullopt;
    // A hill that is only just steep may be of either kind. In proportional type there are pairs in the valleys beside
    // it, or the narrow pairs stand closer.
    if (hill.depth < 4 * hill.width && !facade_.dot_matrix) {
      if (hill.floor >= 2) return proportional_pitch;
      if (hill.depth == 3 * hill.width) return 0;
      if (narrow_percent < 90) return proportional_pitch;
    }
    return with_other_peaks(pitch, hill);
  }

 private:
  struct Extent {
    int left = 0;
    int right = 0;
  };

  struct Hill {
    VertexRange feet;
    int width = 0;
    int floor = 0;  // the higher of the lowest points on its two sides
    int depth = 0;
  };

  const Polyline& line() const { return profile_.fine; }
  int value(int bin) const { return profile_.values[bin]; }

  // Where the histogram has fallen to a share of the peak.
  Extent extent_at(int percent) const {
    const int level = log_scale16(percent_part(bins_[position_], percent));
    Extent extent{position_, position_};
    while (extent.left > 0 && value(extent.left - 1) > level) --extent.left;
    while (extent.right < line().position[line().last] && value(extent.right) > level) ++extent.right;
    return extent;
  }

  // The usual distance of some pairs in percent of the pitch; 100 when they are too few to tell.
  int relative_distance(const Distances& some, int min_percent, int pitch) const {
    if (some.count < 3 || percent_of(some.count, samples_.all.count) < min_percent) return 100;
    return percent_of(2 * sw_median_index(some.bins, some.count), pitch);
  }

  // Proportional type spreads its distances, so that its peak has a broad base and few of the pairs. The base may have
  // 30 bins to 100 pixels of pitch, and fewer where narrow pairs stand closer.
  bool is_concentrated(int pitch, int narrow_percent) const {
    const Extent half = extent_at(50);
    const Extent base = extent_at(20);
    const int in_peak = std::accumulate(bins_.begin() + half.left, bins_.begin() + half.right + 1, 0);
    return percent_of(base.right - base.left + 1, pitch) <= std::min(narrow_percent, 100) - 70 &&
           percent_of(in_peak, samples_.all.count) >= 30;
  }

  Hill hill_of_peak() const {
    const VertexRange feet = poly_peak_extent(line(), peak_);
    const int left = sb_argmin_last(profile_.values, line().position[feet.from], position_);
    const int right = sb_argmin_first(profile_.values, position_, line().position[feet.to]);
    const int floor = std::max(std::min<int>(value(left), line().height[feet.from]),
                               std::min<int>(value(right), line().height[feet.to]));
    return {feet, right - left - 1, floor, line().height[peak_] - floor};
  }

  // A fixed pitch makes a tower, at least three times as deep as wide. From a dot-matrix printer half of that will do.
  bool is_steep(const Hill& hill) const {
    if (hill.floor > hill.width) return false;
    const int higher_foot = std::max(line().height[hill.feet.from], line().height[hill.feet.to]);
    if (hill.depth >= 3 * hill.width && hill.depth >= 5 * higher_foot) return true;
    return facade_.dot_matrix && hill.depth >= percent_part(hill.width, 150);
  }

  // Small proportional type spreads over so few bins that it looks fixed, so a narrow pitch needs more proof.
  bool is_plausible(int pitch, const Hill& hill) const {
    constexpr int min_small_type = 16;  // in letters to the inch
    constexpr int min_pairs = 25;
    const int per_inch = round_div(facade_.resolution(), pitch);
    if (per_inch < min_small_type) return true;
    if (samples_.all.count < min_pairs || hill.depth < 6 * hill.width) return false;
    // At 20 or 21 letters to the inch even that proves nothing without a thousand pairs or a broader hill.
    return !((per_inch == 20 || per_inch == 21) && samples_.all.count <= 1000 && hill.width < 4);
  }

  // The highest vertex beyond the valley to the right of the hill.
  std::optional<int> second_peak(const Hill& hill) const {
    int vertex = hill.feet.to;
    while (vertex < line().last && line().height[vertex + 1] <= line().height[vertex]) ++vertex;
    if (vertex == line().last) return std::nullopt;
    return sb_argmax_first(line().height, vertex + 1, line().last);
  }

  // A second peak at twice the pitch comes from missed spaces. One much nearer puts the pitch in doubt.
  std::optional<int> with_other_peaks(int pitch, const Hill& hill) const {
    constexpr int min_height = 3;             // lower peaks are a stray pair or two
    constexpr int max_position_percent = 64;  // of the second peak's; a missed space puts the first at 50
    const std::optional<int> second = second_peak(hill);
    const int second_height = second ? line().height[*second] : 0;
    const int before = hill.feet.from >= 2 ? sb_max(line().height, 0, hill.feet.from) : 0;
    if (before >= min_height && before > second_height) return std::nullopt;
    const bool is_near =
        second_height >= min_height && percent_of(position_, line().position[*second]) > max_position_percent;
    return is_near ? -pitch : pitch;
  }

  const PairSamples& samples_;
  const Facade& facade_;
  std::array<std::int16_t, distance_bins> bins_;
  InkProfile profile_{};
  int peak_ = 0;      // a vertex
  int position_ = 0;  // its bin
};

// Without proof of a pitch, print is proportional; the output of a dot-matrix printer stays undecided.
int pitch_of(const LetterList& members, Pairs pairs, const PageAnalysis& analysis) {
  const bool dot_matrix = analysis.facade.dot_matrix;
  const PairSamples samples = sample_pairs(members, pairs, analysis);
  const int min_pairs = dot_matrix ? 5 : 15;
  if (samples.all.count < min_pairs) return 0;
  const int unproven = dot_matrix ? 0 : proportional_pitch;
  return samples.is_varied() ? PeakJudge(samples, analysis.facade).judge().value_or(unproven) : unproven;
}

void test_cluster_pitch(int number, PageAnalysis& analysis) {
  const LetterList& members = analysis.cluster_letters[number];
  int digits = pitch_of(members, Pairs::digits, analysis);
  int letters = pitch_of(members, Pairs::letters, analysis);
  if (digits < 0 || letters < 0) {
    digits = -std::abs(digits);
    letters = -std::abs(letters);
  } else if (digits == 0 && letters == 0) {
    letters = std::max(pitch_of(members, Pairs::all, analysis), 0);
  }
  analysis.clusters[number].digit_pitch = digits;
  analysis.clusters[number].letter_pitch = letters;
}

}  // namespace

void test_fixed_pitch(PageAnalysis& analysis, int cluster) {
  for (int number = 1; number < std::ssize(analysis.cluster_letters); ++number) {
    if (cluster == no_cluster || cluster == number) test_cluster_pitch(number, analysis);
  }
}

}  // namespace zelk::style
