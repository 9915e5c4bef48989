// A thermal printer's strokes fade within a letter, and at the usual threshold an "E" falls into three dashes. How pale
// they are differs from one roll of paper to the next. So a few thresholds are tried, on pages with many pale pixels
// only, and the letters that come out whole tell which of them suit.
#include "host/page/preparation/pale_strokes.h"

#include <algorithm>
#include <array>
#include <numeric>
#include <vector>

#include "host/image/components.h"
#include "host/image/image_ops.h"
#include "host/image/text_measures.h"
#include "host/page/preparation/flatten.h"

namespace zelk {
namespace {

constexpr int lightest_threshold = 208;
constexpr int step = 13;

// The blurred edges of even print make 0.03 to 0.18, and thermal print has 0.2 to 0.5.
constexpr double min_pale_share = 0.21;

// A pale stroke joins darker ones. What comes up without dark ink is a scrap of a grey rule or the grain of paper, and
// no letter. Upright scraps beside the figures of a spreadsheet would be read: "20,4691" for "20,469".
struct InkedMarks {
  std::vector<tagRECT> boxes;
  int scraps = 0;
};

InkedMarks inked_marks(const Components& ink, const Components& dark_ink) {
  constexpr double min_dark_share = 0.25;  // scraps that touch dark ink have up to 0.1, letters 0.5 and more
  constexpr int min_scrap_size = 3;        // finer grain leaves letters as they are
  std::vector<int> dark_area(ink.size());
  dark_ink.for_each_run([&](int, int y, const PixelRun& run) { dark_area[ink.at(run.start, y)] += run.length(); });
  InkedMarks marks;
  for (int i = 0; i < ink.size(); ++i) {
    const tagRECT& box = ink[i].box;
    if (dark_area[i] >= min_dark_share * ink[i].area) {
      marks.boxes.push_back(box);
    } else {
      marks.scraps += std::max(box.width(), box.height()) >= min_scrap_size;
    }
  }
  return marks;
}

// Neither the pieces of a broken letter nor letters that have run together.
int whole_letters(const std::vector<tagRECT>& marks, int text_height) {
  constexpr double lowest = 0.6;  // in text heights
  constexpr double highest = 3;
  constexpr double widest = 1.3;  // in their own heights
  const std::vector<bool> in_word = stand_in_words(marks);
  int count = 0;
  for (std::size_t i = 0; i < marks.size(); ++i) {
    const int height = marks[i].height();
    count += in_word[i] && height >= lowest * text_height && height <= highest * text_height &&
             marks[i].width() <= widest * height;
  }
  return count;
}

// Holes the size of those in an "O" or an "8".
int counters(const CImage& ink, int text_height) {
  constexpr int min_size = 2;  // in pixels; finer ones are grain
  const Components ground(ink, false);
  return static_cast<int>(std::ranges::count_if(ground, [&](const Component& hole) {
    const int size = std::max(hole.box.width(), hole.box.height());
    return size >= min_size && size <= text_height;
  }));
}

}  // namespace

double pale_share(const CImage& flattened) {
  const PixelCounts counts = sampled_histogram(flattened);
  const auto ink_end = counts.begin() + ink_threshold;
  const double dark = std::accumulate(counts.begin(), ink_end, 0.0);
  const double pale = std::accumulate(ink_end, counts.begin() + lightest_threshold, 0.0);
  return pale / std::max(dark, 1.0);
}

bool has_pale_strokes(const CImage& flattened) { return pale_share(flattened) > min_pale_share; }

int threshold_for(const CImage& flattened, int text_height) {
  if (!has_pale_strokes(flattened)) return ink_threshold;
  // For each letter. With 0.8, a photograph of a receipt is read as garbage, and with 0.2, one is none the worse.
  constexpr double max_scraps = 0.35;
  const auto ink_at = [&](int threshold) { return Components(ImageCutThreshold(flattened, threshold)); };
  const Components dark_ink = ink_at(ink_threshold);
  std::array<int, (lightest_threshold - ink_threshold) / step + 1> letters{};
  for (int i = 0; i < std::ssize(letters); ++i) {
    const InkedMarks marks = inked_marks(i == 0 ? dark_ink : ink_at(ink_threshold + i * step), dark_ink);
    const int count = whole_letters(marks.boxes, text_height);
    if (marks.scraps > max_scraps * count) break;
    letters[i] = count;
  }
  const int most = std::ranges::max(letters);
  if (letters.front() >= 0.99 * most) return ink_threshold;
  // Letters break at one end of the range and run together at the other, so its middle is the safest.
  const auto suits = [&](int count) { return count >= 0.98 * most; };
  const auto first = std::ranges::find_if(letters, suits) - letters.begin();
  const auto last = std::find_if(letters.rbegin(), letters.rend(), suits).base() - letters.begin() - 1;
  const int threshold = ink_threshold + static_cast<int>(step * (first + last) / 2);
  // Where strokes have faded, a lighter threshold closes the rings of letters. In blurred print it fills them, and
  // makes blots of bold figures: of the words of one receipt, 42 % are read instead of 83 %.
  const auto counters_at = [&](int level) { return counters(ImageCutThreshold(flattened, level), text_height); };
  return counters_at(threshold) >= counters_at(ink_threshold) ? threshold : ink_threshold;
}

}  // namespace zelk
