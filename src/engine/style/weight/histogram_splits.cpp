// Looks for a gap in a histogram and, in one with many samples, for a valley between two peaks.

#include "engine/style/weight/histogram_splits.h"

#include <algorithm>
#include <numeric>

#include "engine/style/letters/letter_traits.h"

namespace zelk::style {
namespace {

// A bin is an ink share in percent and holds a number of letters, so gaps and distances are in percentage points.
class SplitFinder {
 public:
  explicit SplitFinder(const PercentHistogram& bins) : bins_(bins) {}

  // The lighter side of a gap must hold a fair share of the letters, or it is only a few that were printed badly.
  DensitySplit find(int min_gap, Ravlin code) {
    constexpr int min_range = 3;  // a narrower one holds one weight
    constexpr int max_common_gap = 6;
    if (!find_range() || found_.last - found_.first < min_range) return found_;
    total_ = sum(found_.first, found_.last);
    find_widest_gap();

    const int below = sum(found_.first, found_.gap_position);
    const bool clear_capital = is_upper(code) && found_.gap_length > max_common_gap && below >= total_ / 6;
    if (found_.gap_length >= min_gap && (clear_capital || below > total_ / 5)) {
      found_.split = found_.gap_position;
    } else if (total_ >= min_for_peaks) {
      const int left = left_peak();
      const int right = right_peak();
      // Among very many letters, tops so far apart hint at two weights even without a clear valley: one of boxes that
      // are less than half full, and one of fuller ones.
      if (!split_between(left, right) && left < 50 && right > 50 && total_ > 150 && right - left > 15)
        split_by_halves();
    }
    return found_;
  }

 private:
  static constexpr int top = 100;
  static constexpr int min_for_peaks = 40;  // letters
  static constexpr int min_split = 40;      // lighter letters are never bold
  static constexpr int peak_reach = 3;      // what still belongs to a peak on either side of its top

  int at(int bin) const { return bin >= 0 && bin <= top ? bins_[bin] : 0; }
  int sum(int first, int last) const { return sum_of_bins(bins_, first, last); }
  int next_in_use(int bin, int step) const {
    while (bin >= 1 && bin <= top && at(bin) == 0) bin += step;
    return bin;
  }

  // One broken or blotted letter, far from the rest, is no second weight.
  bool find_range() {
    constexpr int min_whole = 30;  // a broken letter has less ink
    constexpr int max_clean = 60;  // a blotted one has more
    int first = next_in_use(1, 1);
    int last = next_in_use(top, -1);
    if (first < min_whole && at(first) == 1 && sum(first + 1, first + 3) == 0) first = next_in_use(first + 1, 1);
    if (last > max_clean && at(last) == 1 && sum(last - 3, last - 1) == 0) last = next_in_use(last - 1, -1);
    if (first > top || last < 1) return false;
    found_.first = first;
    found_.last = last;
    return true;
  }

  void find_widest_gap() {
    for (int bin = found_.first; bin <= found_.last; ++bin) {
      if (at(bin) == 0 || (bin < found_.last && at(bin + 1) != 0)) continue;
      const int next = bin < found_.last ? next_in_use(bin + 1, 1) : bin + 1;
      if (next - bin < found_.gap_length) continue;
      found_.gap_length = next - bin;
      found_.gap_position = next - 1;
    }
  }

  int first_top(int from, int to, int step) const {
    while (step * from < step * to && at(from) <= at(from + step)) from += step;
    return from;
  }

  // A higher bin close behind the first top is the real peak. Both ends are held against the left top.
  int peak_near(int bin, int step) const {
    constexpr int reach = 5;
    const int level = at(first_top(found_.first, found_.last, 1));
    for (int distance = 0; distance < reach; ++distance) {
      if (at(bin + step * distance) > level) return bin + step * distance;
    }
    return at(bin + step * reach) >= level ? bin + step * reach : bin;
  }
  int left_peak() const { return peak_near(first_top(found_.first, found_.last, 1), 1); }
  int right_peak() const { return peak_near(first_top(found_.last, found_.first, -1), -1); }

  bool peaks_hold_most(int left, int right) const {
    return sum(left - peak_reach, left + peak_reach) + sum(right - peak_reach, right + peak_reach) > 3 * total_ / 4;
  }

  bool split_at(int bin, int peak_distance) {
    if (bin < min_split || sum(found_.first, bin) <= total_ / 5) return false;
    found_.split = found_.gap_position = bin;
    found_.gap_length = peak_distance;
    return true;
  }

  // One stray letter may lie in the valley.
  bool split_between(int left, int right) {
    constexpr int min_distance = 8;
    if (right - left < min_distance || !peaks_hold_most(left, right)) return false;
    const int valley = static_cast<int>(std::min_element(bins_.begin() + left, bins_.begin() + right) - bins_.begin());
    return at(valley) < 2 && split_at(valley, right - left);
  }

  // With very many letters the outermost tops may be stray ones; the highest bin of each half is taken instead.
  void split_by_halves() {
    constexpr int min_distance = 7;
    const int half = (found_.last - found_.first) / 2;
    int left = found_.first;
    int right = found_.last;
    for (int distance = 1; distance <= half; ++distance) {
      if (at(found_.first + distance) > at(left)) left = found_.first + distance;
      if (at(found_.last - distance) > at(right)) right = found_.last - distance;
    }
    int bin = right + peak_reach + 1;
    if (right - left >= min_distance && peaks_hold_most(left, right)) {
      bin = right;
      while (bin >= found_.last - half && at(bin) != 0) --bin;
    }
    if (bin <= top && at(bin) == 0) split_at(bin, right - left);
  }

  const PercentHistogram& bins_;
  DensitySplit found_;
  int total_ = 0;
};

}  // namespace

int sum_of_bins(std::span<const int> bins, int first, int last) {
  first = std::max(first, 0);
  last = std::min(last, static_cast<int>(bins.size()) - 1);
  return first > last ? 0 : std::accumulate(bins.begin() + first, bins.begin() + last + 1, 0);
}

int first_maximum(std::span<const int> bins) {
  if (bins.size() < 2) return 0;
  const auto highest = std::max_element(bins.begin() + 1, bins.end());
  return *highest > 0 ? static_cast<int>(highest - bins.begin()) : 0;
}

DensitySplit find_density_split(const PercentHistogram& shares, int min_gap, Ravlin code) {
  return SplitFinder(shares).find(min_gap, code);
}

std::optional<int> find_histogram_valley(std::span<const int> bins) {
  const int last = static_cast<int>(bins.size()) - 1;
  if (last < 2) return std::nullopt;
  int left = 1;
  while (left < last && bins[left] <= bins[left + 1]) ++left;
  int right = last;
  while (right > 1 && bins[right] <= bins[right - 1]) --right;
  if (right - left < 2) return std::nullopt;

  int valley = left;
  while (valley < right && bins[valley] >= bins[valley + 1]) ++valley;
  if (valley == left || valley == right) return std::nullopt;

  // One weight has chance dips too. A true valley is deep against the samples on both sides, and nearly empty.
  const int below = sum_of_bins(bins, 2, valley - 1);
  const int above = sum_of_bins(bins, valley + 1, last - 1);
  const bool is_deep = std::min(bins[left], bins[right]) - bins[valley] > (below + above) / 10;
  return is_deep && std::max(below, above) / 10 > bins[valley] ? std::optional(valley) : std::nullopt;
}

}  // namespace zelk::style
