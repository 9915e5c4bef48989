#include "host/page/preparation/worn_type.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "host/image/components.h"
#include "host/image/image_ops.h"
#include "host/image/resample.h"
#include "host/image/text_measures.h"
#include "host/page/preparation/letter_sense.h"
#include "host/page/preparation/page_scale.h"
#include "host/page/preparation/pale_strokes.h"

namespace zelk {
namespace {

// For each mark.
constexpr double legibility_of_clear_print = 50;

// Small print is judged at the size at which it will be read.
CImage at_reading_size(CImage flattened, int text_height) {
  constexpr double max_enlargement = 3;
  // Less would only blur the weave of a typewriter's ribbon, so that worn letters pass for clear ones.
  constexpr double min_enlargement = 1.25;
  const double factor = std::min(static_cast<double>(usual_text_height) / text_height, max_enlargement);
  if (factor < min_enlargement) return flattened;
  const auto enlarged = [&](int length) { return static_cast<int>(std::lround(factor * length)); };
  return scale_smoothly(flattened, {enlarged(flattened.width()), enlarged(flattened.height())});
}

struct Trial {
  double legibility;
  double marks;  // how many
};

Trial trial_at(const CImage& flattened, int threshold, const LanguageSet& languages, const LegibilityLimits& limits) {
  const CImage ink = ImageCutThreshold(flattened, threshold);
  const std::vector<tagRECT> marks = mark_boxes(Components(ink));
  return {legibility(ink, marks, languages, limits), static_cast<double>(marks.size())};
}

}  // namespace

// The hairlines, points and commas of small print are paler than its stems, and the usual threshold may cut them off.
// In a bold copy the gaps between the letters are darker than the paper, and only a dark threshold parts them. Blurred
// letters, too, stand alone more often at a dark one, but there they break, and commas lose their tails.
int threshold_of_small_print(const CImage& flattened, int text_height, double enlargement,
                             const LanguageSet& languages) {
  // Found on 200 scans and screenshots. Clear print lies between the two.
  constexpr double max_pale_share_of_bold_copies = 0.33;
  constexpr double min_pale_share_of_blurred_print = 0.39;
  constexpr int for_blurred_print = 182;
  const double paleness = pale_share(flattened);
  int clearest = ink_threshold;
  double highest = 0;
  const auto try_threshold = [&](int threshold, double min_gain) {
    const CImage ink = ImageCutThreshold(flattened, threshold);
    std::vector<tagRECT> letters = letter_boxes(mark_boxes(Components(ink), enlargement));
    std::erase_if(letters, [&](const tagRECT& letter) { return 2 * letter.height() < text_height; });
    const double least = min_gain * highest;
    const double value = legibility(ink, letters, languages, {.least = least});
    if (value <= least) return;
    highest = value;
    clearest = threshold;
  };
  try_threshold(ink_threshold, 1);
  if (paleness >= min_pale_share_of_blurred_print) {
    // In a table of figures, each "$" may fill and pass for a 5.
    try_threshold(for_blurred_print, 1);
    return clearest;
  }
  // With less to gain, the comma of "9,890" would run into the figures.
  try_threshold(169, 1.08);
  if (paleness < max_pale_share_of_bold_copies) {
    try_threshold(143, 1.03);
    try_threshold(117, 1.16);
  }
  return clearest;
}

bool is_clear_print(const CImage& ink, std::span<const tagRECT> marks, const LanguageSet& languages) {
  const double enough = legibility_of_clear_print * static_cast<double>(marks.size());
  const double value = legibility(ink, marks, languages, {.enough = enough});
  return value == 0 || value > enough;
}

// A fabric ribbon leaves its weave in each letter, and thin paper its grain around it. Sharpened, such letters break
// up, fill or drown in specks, or pass for the dots of a printer. Faded ones fall to pieces at the usual threshold.
// Other pages are best as they are, so a remedy is kept only where far more of the marks look like characters under it.
// In a blurred photograph it parts letters that run together, and then breaks them: there are more marks than before,
// where worn type has fewer.
std::optional<PrintLook> best_look_of_worn_type(const CImage& unflattened, int text_height, std::size_t marks,
                                                const PrintLook& now, const LanguageSet& languages) {
  struct Remedy {
    PrintLook look;
    double min_gain;
  };
  // A lighter threshold gains up to 3.6 on receipts, whose own search for it (pale_strokes.h) does better.
  constexpr Remedy from_the_mildest[] = {{{Edges::sharp, 180}, 4},
                                         {{Edges::plain, ink_threshold}, 1.8},
                                         {{Edges::soft, 143}, 1.8},
                                         {{Edges::soft, 117}, 1.8}};
  constexpr double min_further_gain = 1.2;
  // Of the marks under the remedy. Typescripts had at least 1.05 times as many before, and photographs 0.74 at most.
  constexpr double min_marks_before = 0.9;
  const CImage plain = flatten(unflattened, text_height, Edges::plain, Print::letters_alone);
  const auto shown_with = [&](Edges edges) {
    return at_reading_size(with_edges(plain, text_height, edges), text_height);
  };
  Edges edges = now.edges;
  CImage flattened = shown_with(edges);
  const double enough = legibility_of_clear_print * static_cast<double>(marks);
  const auto [as_it_is, marks_before] = trial_at(flattened, now.threshold, languages, {.enough = enough});
  if (as_it_is == 0 || as_it_is > enough) return std::nullopt;
  double best = as_it_is;
  PrintLook chosen = now;
  for (const auto& [look, min_gain] : from_the_mildest) {
    if (look.edges != edges) {
      edges = look.edges;
      flattened.Free();  // the page may be large, and one such copy is enough
      flattened = shown_with(edges);
    }
    const double least = std::max(min_gain * as_it_is, min_further_gain * best);
    const auto [value, marks_left] = trial_at(flattened, look.threshold, languages, {.least = least});
    if (value < least || marks_before < min_marks_before * marks_left) continue;
    best = value;
    chosen = look;
  }
  return chosen;
}

}  // namespace zelk
