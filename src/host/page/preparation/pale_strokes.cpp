// A thermal printer's strokes fade within a letter, and at the usual threshold an "E" falls into three dashes. How pale
// they are differs from one roll of paper to the next. So a few thresholds are tried, on pages with many pale pixels
// only, and the letters that come out whole tell which of them suit.
#include "host/page/preparation/pale_strokes.h"

#include <algorithm>
#include <array>
#include <numeric>

#include "host/image/image_ops.h"
#include "host/image/text_measures.h"
#include "host/page/preparation/flatten.h"

namespace zelk {
namespace {

constexpr int lightest_threshold = 208;
constexpr int step = 13;

// Of the pale pixels to the dark ones. The blurred edges of even print make 0.03 to 0.18, and thermal print has 0.2 to
// 0.5.
constexpr double min_pale_share = 0.21;

// Neither the pieces of a broken letter nor letters that have run together.
int whole_letters(const CImage& ink, int text_height) {
  constexpr double lowest = 0.6;  // in text heights
  constexpr double highest = 3;
  constexpr double widest = 1.3;  // in their own heights
  const std::vector<tagRECT> marks = mark_boxes(Components(ink));
  const std::vector<bool> in_word = stand_in_words(marks);
  int count = 0;
  for (std::size_t i = 0; i < marks.size(); ++i) {
    const int height = marks[i].height();
    count += in_word[i] && height >= lowest * text_height && height <= highest * text_height &&
             marks[i].width() <= widest * height;
  }
  return count;
}

}  // namespace

bool has_pale_strokes(const CImage& flattened) {
  const PixelCounts counts = sampled_histogram(flattened);
  const auto ink_end = counts.begin() + ink_threshold;
  const double dark = std::accumulate(counts.begin(), ink_end, 0.0);
  const double pale = std::accumulate(ink_end, counts.begin() + lightest_threshold, 0.0);
  return pale > min_pale_share * dark;
}

int threshold_for(const CImage& flattened, int text_height) {
  if (!has_pale_strokes(flattened)) return ink_threshold;
  std::array<int, (lightest_threshold - ink_threshold) / step + 1> letters;
  for (int i = 0; i < std::ssize(letters); ++i) {
    letters[i] = whole_letters(ImageCutThreshold(flattened, ink_threshold + i * step), text_height);
  }
  const int most = std::ranges::max(letters);
  if (letters.front() >= 0.99 * most) return ink_threshold;
  // Letters break at one end of the range and run together at the other, so its middle is the safest.
  const auto suits = [&](int count) { return count >= 0.98 * most; };
  const auto first = std::ranges::find_if(letters, suits) - letters.begin();
  const auto last = std::find_if(letters.rbegin(), letters.rend(), suits).base() - letters.begin() - 1;
  return ink_threshold + static_cast<int>(step * (first + last) / 2);
}

}  // namespace zelk
