// Counts the straight stretches of a letter's outline that are longer than half its height.

#include "engine/style/weight/upright_test.h"

#include "engine/style/letters/letter_traits.h"
#include "engine/style/letters/stroke_runs.h"
#include "host/image/contour_tracer.h"

namespace zelk::style {
namespace {

// An upright stem has two long edges. A bar or a bowl mostly breaks the one that it joins.
int expected_runs_of(Ravlin code) {
  if (is_among(code, "04569BDEFGKPbdkpq")) return 1;
  if (is_among(code, "1HIJLMNTUaghijlrt")) return 2;
  return is_among(code, "mnu") ? 4 : 0;
}

int count_long_runs(std::span<const std::uint8_t> steps, int long_enough) {
  int runs = 0;
  int length = 0;
  for (const std::uint8_t step : steps) {
    if (length > long_enough) {
      ++runs;
      length = 0;
    }
    const bool is_diagonal = step % 2 != 0;
    length = is_diagonal ? 0 : length + 1;
  }
  return runs;
}

}  // namespace

void mark_italic_candidates(PageAnalysis& analysis) {
  for (GalleyLetter& letter : analysis.letters) {
    if (letter.cluster == no_cluster) continue;
    letter.expected_runs = expected_runs_of(letter.code);
    if (letter.expected_runs > 0) letter.italic_state = {ItalicMark::candidate, ItalicMark::looks_italic};
  }
}

void test_letter_uprightness(PageAnalysis& analysis) {
  constexpr int max_steps = 1000;  // along the outline, from pixel to pixel
  const CImage& image = analysis.facade.image;
  for (GalleyLetter& letter : analysis.letters) {
    if (!letter.italic_state.has(ItalicMark::candidate)) continue;
    tagRECT area = letter.box();
    --area.left;
    const std::optional<tagPOINT> start = edge_run_probe(letter, area, image);
    if (!start) {
      letter.italic_state = ItalicMark::looks_italic;
      continue;
    }
    // A letter that nearly fills its box cannot be slanted, however ragged its edges are.
    const int runs = count_long_runs(ImageContur(image, start->x, start->y, max_steps), letter.height / 2) +
                     (letter.ink_share > 80) + (letter.ink_share > 85);
    if (runs >= letter.expected_runs) letter.italic_state.set(ItalicMark::upright);
  }
}

}  // namespace zelk::style
