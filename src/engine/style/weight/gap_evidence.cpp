// Gives single letters evidence of their weight, by their gaps or by the width of their first stem.

#include "engine/style/weight/gap_evidence.h"

#include <algorithm>

#include "engine/style/letters/letter_traits.h"
#include "engine/style/letters/stroke_runs.h"
#include "host/base/threshold.h"

namespace zelk::style {
namespace {

// Tries the ratio of a letter's height to its stem before its gaps.
INT_THRESHOLD fcon_bold_linewidth{"fcon_bold_linewidth", 0};

// Thick strokes leave little white between them. The gaps are in percent of the ink, and a letter between its two
// limits is no evidence. To find the limits anew, take `gap_ratio_of` each character in many typefaces: bold letters
// should hardly ever exceed `regular_above`, nor regular ones stay below `bold_below`.
struct GapLimits {
  char character;
  int regular_above;
  int bold_below;
  int weight;  // of the letter in its word's vote
  // Narrow forms have small gaps in any weight: bold needs a width of at least this many 20ths of the height.
  int min_width = 10;
};

constexpr GapLimits gap_limits[] = {
    {'0', 74, 43, 2},    {'2', 111, 64, 1},   {'3', 100, 68, 1},    {'4', 30, 12, 1},     {'5', 97, 65, 1},
    {'6', 55, 30, 1},    {'8', 64, 33, 1},    {'9', 60, 30, 1},     {'A', 124, 31, 2},    {'B', 53, 38, 3},
    {'C', 191, 11, 1},   {'D', 96, 38, 3},    {'E', 144, 65, 2},    {'F', 124, 29, 1, 8}, {'G', 145, 68, 1},
    {'H', 100, 60, 2},   {'M', 139, 60, 1},   {'N', 139, 68, 1},    {'O', 123, 60, 3},    {'P', 74, 20, 2},
    {'Q', 103, 68, 3},   {'R', 90, 22, 3},    {'S', 121, 55, 1, 1}, {'U', 160, 90, 3, 1}, {'V', 139, 55, 1, 1},
    {'X', 139, 30, 1},   {'Y', 139, 29, 1},   {'Z', 139, 85, 1},    {'a', 56, 18, 1, 8},  {'b', 48, 33, 2, 1},
    {'d', 69, 30, 2, 1}, {'e', 75, 24, 1, 8}, {'g', 65, 23, 1, 1},  {'h', 53, 34, 2, 1},  {'k', 39, 20, 1, 1},
    {'n', 70, 31, 1, 8}, {'o', 77, 44, 2, 8}, {'p', 88, 32, 2, 1},  {'q', 45, 38, 2, 1},  {'u', 63, 40, 1, 8},
    {'v', 70, 33, 1, 8}, {'y', 96, 25, 1, 1}, {'z', 90, 60, 1, 8},
};

// The height in tenths of the first stem's width: at 40, the letter is four stems high. Letters between the limits are
// no evidence here either.
struct StemLimits {
  char character;
  int bold_below;
  int regular_above;
};

constexpr StemLimits stem_limits[] = {
    {'0', 40, 66}, {'1', 37, 66}, {'2', 37, 88}, {'C', 53, 64}, {'D', 52, 64}, {'I', 40, 70}, {'L', 53, 65},
    {'O', 48, 70}, {'Q', 68, 77}, {'T', 43, 80}, {'U', 56, 65}, {'V', 56, 64}, {'Z', 48, 57}, {'b', 20, 76},
    {'c', 36, 58}, {'i', 38, 76}, {'l', 50, 80}, {'n', 32, 50}, {'o', 38, 59}, {'q', 40, 60}, {'u', 40, 52},
};

template <class Limits, std::size_t count>
const Limits* limits_of(Ravlin code, const Limits (&table)[count]) {
  const Limits* found = std::ranges::find_if(table, [&](const Limits& limits) { return code == limits.character; });
  return found == std::end(table) ? nullptr : found;
}

std::optional<int> gap_ratio_of(const GalleyLetter& letter, const CImage& image) {
  if (is_among(letter.code, "235CEFGSZce")) return gap_ink_ratio(letter, image, Along::columns);
  if (is_among(letter.code, "04689ABDHOPQRUVXYabdghknopquvy")) return gap_ink_ratio(letter, image, Along::rows);
  return std::nullopt;
}

// Both answer by how much the ratio is beyond the limit, or 0. `darkness` is the page's, in percent. The limits move
// apart on a dark page, and together on a light one.
int bold_width_limit(Ravlin code, int ratio, int darkness) {
  const StemLimits* limits = limits_of(code, stem_limits);
  return limits ? std::max((100 - darkness) * limits->bold_below / 100 - ratio, 0) : 0;
}

int regular_width_limit(Ravlin code, int ratio, int darkness) {
  const StemLimits* limits = limits_of(code, stem_limits);
  return limits ? std::max(ratio - (100 + darkness) * limits->regular_above / 100, 0) : 0;
}

void measure_line_widths(PageAnalysis& analysis) {
  for (GalleyLetter& letter : analysis.letters) {
    letter.line_width = band_stem_width(letter, analysis.facade.image).value_or(0);
  }
}

// Capitals fill their boxes less. Without an allowance, a page with many of them would pass for thinly printed.
std::optional<int> page_ink(std::span<const GalleyWord> words) {
  constexpr int allowance_for_capitals = 5;  // in percent of ink
  int letters = 0;
  int ink = 0;
  int capitals = 0;
  for (const GalleyWord& word : words) {
    const int weight = word.length() - word_count_ones(word) - word_count_capital_i(word);
    letters += weight;
    ink += weight * word.ink;
    capitals += word.capitals;
  }
  if (letters == 0) return std::nullopt;
  return ink / letters + (capitals > letters / 4 ? allowance_for_capitals : 0);
}

void mark_regular_evidence(BoldPassState& state, int darkness) {
  for (GalleyLetter& letter : state.analysis.letters) {
    if (letter.cluster == no_cluster) continue;
    const auto give_evidence = [&] {
      letter.flags.clear(EntryFlag::bold);
      letter.flags.set(EntryFlag::regular_evidence);
      ++state.regular_evidence;
    };
    if (letter.line_width > 0 && regular_width_limit(letter.code, 10 * letter.height / letter.line_width, darkness)) {
      give_evidence();
    }
    const GapLimits* limits = limits_of(letter.code, gap_limits);
    const std::optional<int> ratio = limits ? gap_ratio_of(letter, state.image()) : std::nullopt;
    if (!ratio || *ratio <= limits->regular_above) continue;
    give_evidence();
    letter.margin = *ratio - limits->regular_above;
  }
}

void mark_bold_evidence(BoldPassState& state, int darkness) {
  constexpr int min_height = 15;                                    // in pixels
  constexpr double slant_allowance[] = {1.0, 1.0, 1.1, 1.15, 1.2};  // on the bold limit, by slant class
  // Where many letters are plainly regular the print is thin, and so is its bold. Its gaps are taken for smaller.
  const int letters = state.analysis.letter_count();
  const double thinness = state.regular_evidence > letters / 8    ? 0.8
                          : state.regular_evidence > letters / 20 ? 0.9
                                                                  : 1.0;
  const double factor = (darkness + 100) / 100.0 * thinness;

  for (GalleyLetter& letter : state.analysis.letters) {
    if (letter.cluster == no_cluster || letter.flags.has(EntryFlag::regular_evidence)) continue;
    if (letter.height < min_height) continue;
    const auto give_evidence = [&] {
      letter.flags.set({EntryFlag::bold, EntryFlag::bold_evidence});
      ++state.bold_evidence;
    };
    if (letter.line_width > 0 && bold_width_limit(letter.code, 10 * letter.height / letter.line_width, darkness)) {
      give_evidence();
    }
    const GapLimits* limits = limits_of(letter.code, gap_limits);
    if (letter.is_bold() || !limits || 20 * letter.width < limits->min_width * letter.height) continue;
    const std::optional<int> ratio = gap_ratio_of(letter, state.image());
    if (!ratio) continue;
    const double margin =
        slant_allowance[std::min(letter.slant_class, min_italic_class)] * limits->bold_below - *ratio * factor;
    if (margin <= 0) continue;
    give_evidence();
    letter.margin = static_cast<int>(margin);
  }
}

}  // namespace

PageEvidence mark_gap_evidence(BoldPassState& state) {
  // In percent of ink.
  constexpr int usual_ink = 45;
  constexpr int max_darkness = 20;
  PageAnalysis& analysis = state.analysis;
  for (GalleyLetter& letter : analysis.letters) {
    letter.flags.clear({EntryFlag::regular_evidence, EntryFlag::bold_evidence});
  }
  if (fcon_bold_linewidth) measure_line_widths(analysis);

  PageEvidence evidence{page_ink(analysis.words)};
  const int darkness = std::clamp(evidence.ink.value_or(0) - usual_ink, -max_darkness, max_darkness);
  mark_regular_evidence(state, darkness);
  evidence.may_be_all_bold = analysis.group_count() == 1 && state.regular_evidence == 0;
  mark_bold_evidence(state, evidence.may_be_all_bold ? 0 : darkness);
  return evidence;
}

void measure_gap_margins(PageAnalysis& analysis, int percent) {
  for (GalleyLetter& letter : analysis.letters) {
    if (letter.cluster == no_cluster) continue;
    letter.margin = letter.weight = 0;
    letter.gap_ratio = gap_ratio_of(letter, analysis.facade.image);
    const GapLimits* limits = limits_of(letter.code, gap_limits);
    if (!letter.gap_ratio || !limits) continue;
    if (*letter.gap_ratio >= limits->regular_above) {
      letter.margin = *letter.gap_ratio - limits->regular_above;
      letter.weight = -limits->weight;
    } else if (const double margin = limits->bold_below - *letter.gap_ratio * ((percent + 100) / 100.0); margin >= 0) {
      letter.margin = static_cast<int>(margin);
      letter.weight = limits->weight;
    }
  }
}

}  // namespace zelk::style
