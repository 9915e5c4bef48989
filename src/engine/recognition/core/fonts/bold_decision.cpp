// Draws the line between the page's regular and bold fonts.

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "engine/model/font/font_stats.h"
#include "engine/model/font/font_tunables.h"
#include "engine/recognition/core/fonts/font_merging.h"
#include "engine/recognition/core/fonts/word_letters.h"

namespace zelk {
namespace {

// Decides by the sign of bold_vote which master fonts count as bold: above zero is bold, below
// zero regular. All steps work on the same font list and pass their results on through its fields.
// measure_ink_spread runs first and may store one correction in all fonts. unify_boldness needs
// the votes left by merging: it moves fonts across a doubtful border until that holds or the
// rounds run out, then puts the undecided masters on the nearer side. fonts4books has to come
// last, as it overwrites votes.
constexpr int max_side_changes = 5;
// Votes from -11 to 11 can still be overturned. From 12 on, either way, a font keeps its side.
constexpr int max_changeable_vote = 11;
constexpr double narrow_margin = 1.1;
constexpr double clear_margin = 1.3;

constexpr int main_book_font_vote = -1000;
constexpr int mixed_book_font_vote = -900;
constexpr double heading_excess = 0.15;

// In x-heights. Sharp regular type has 0.058 to 0.068, and bold type 0.08 to 0.115.
constexpr double regular_stroke = 0.063;
constexpr double widest_regular_stroke = 0.07;
// A shorter text, such as a notice, may be bold throughout.
constexpr int min_letters_of_body = 150;
constexpr double share_of_regular_type = 0.3;  // at least, in a body

// The two fonts nearest to the line.
struct Border {
  // Both point into the list given to find_border and own nothing.
  FONT_STAT* lightest_bold = nullptr;
  FONT_STAT* heaviest_regular = nullptr;
  double bold_weight = 0;
  double regular_weight = 0;

  bool is_narrow() const { return bold_weight < narrow_margin * regular_weight; }
  // Beside a regular weight of 1.0, a bold one of 1.05 is too near, 1.2 passes only if the bold
  // font is at least as filled, and 1.4 passes by itself.
  bool is_sound() const {
    return !is_narrow() && (regular_weight * clear_margin <= bold_weight ||
                            heaviest_regular->filledness.mean <= lightest_bold->filledness.mean);
  }
};

// The votes choose the sides, not the weights, so the bold weight can turn out below the regular
// one. Fonts with a vote of 0 take no part.
std::optional<Border> find_border(FONT_STAT_LIST& fonts) {
  Border border;
  for (FONT_STAT& font : fonts) {
    const double weight = font.get_boldness2();
    if (!font.is_master() || weight <= 0) continue;
    if (font.bold_vote > 0 && (!border.lightest_bold || weight < border.bold_weight)) {
      border.lightest_bold = &font;
      border.bold_weight = weight;
    } else if (font.bold_vote < 0 && weight > border.regular_weight) {
      border.heaviest_regular = &font;
      border.regular_weight = weight;
    }
  }
  return border.lightest_bold && border.heaviest_regular ? std::optional(border) : std::nullopt;
}

// Null when the evidence for both is too strong.
FONT_STAT* font_to_change_sides(const Border& border) {
  const bool may_promote = border.heaviest_regular->bold_vote >= -max_changeable_vote;
  const bool may_demote = border.lightest_bold->bold_vote <= max_changeable_vote;
  // The two may be crossed, so they are put in order before they are held against the levels.
  const auto [lighter, heavier] = std::minmax(border.bold_weight, border.regular_weight);
  if (may_promote && heavier > fontmgr_bold_level) return border.heaviest_regular;
  if (may_demote && lighter < fontmgr_regular_level) return border.lightest_bold;
  // Comparing the sums compares the middle of the pair with the middle between the two levels.
  if (may_promote && lighter + heavier > fontmgr_bold_level + fontmgr_regular_level) return border.heaviest_regular;
  return may_demote ? border.lightest_bold : nullptr;
}

// Nothing when all fonts end up on one side.
std::optional<Border> settle_border(FONT_STAT_LIST& fonts) {
  for (int round = 1;; ++round) {
    const std::optional<Border> border = find_border(fonts);
    FONT_STAT* changing = border && !border->is_sound() ? font_to_change_sides(*border) : nullptr;
    if (!changing) return border;
    // A font with a vote of 1 or -1 stays changeable and could go back and forth without end. Four
    // rounds may switch a font; the fifth takes its vote away and leaves it to unify_boldness. The
    // border returned still holds its weight.
    if (round == max_side_changes) {
      changing->bold_vote = 0;
      return border;
    }
    // The old vote is dropped, not negated: 8 becomes -1.
    changing->bold_vote = changing->bold_vote > 0 ? -1 : 1;
  }
}

// By font index.
std::vector<bool> fonts_sharing_lines(const POLY_BASE_ILIST& regions, int font_count) {
  // Slot 0 belongs to runs without a font, so a run's font number is its index here.
  std::vector<bool> shares(font_count + 1);
  for_each_run(regions, [&](const WORDBRK& run, const POLY_REGN&) {
    const WORDBRK* before = run.previous();
    if (before && before->line == run.line && before->font > 0 && run.font > 0 && before->font != run.font)
      shares[before->font] = shares[run.font] = true;
  });
  return shares;
}

}  // namespace

// The lighter type of a longer text is regular, however heavy it has come out.
void measure_ink_spread(FONT_STAT_LIST& fonts) {
  std::vector<const FONT_STAT*> by_spread;
  int letters = 0;
  for (const FONT_STAT& font : fonts) {
    if (!font.is_master() || !font.stroke_width.measured() || font.x_height.mean <= 0) continue;
    by_spread.push_back(&font);
    letters += font.stroke_width.count;
  }
  if (letters < min_letters_of_body) return;

  // The pixels by which a stroke exceeds sharp regular type: 3.2 at an x-height of 40 gives 3.2 -
  // 2.52 = 0.68.
  const auto spread_of = [](const FONT_STAT* font) {
    return font->stroke_width.mean - regular_stroke * font->x_height.mean;
  };
  std::ranges::sort(by_spread, {}, spread_of);
  // Counts letters, not fonts. Of 200 letters in fonts of 40, 50 and 110, the lightest 60 are
  // wanted, and the second font completes them. The search always succeeds, because the fonts
  // together hold more than this share.
  double lighter = share_of_regular_type * letters;
  const auto regular = std::ranges::find_if(by_spread, [&](const FONT_STAT* font) {
    lighter -= font->stroke_width.count;
    return lighter <= 0;
  });
  // At an x-height of 40, strokes up to 2.8 pixels need no correction.
  if ((*regular)->stroke_width.mean <= widest_regular_stroke * (*regular)->x_height.mean) return;
  for (FONT_STAT& font : fonts) font.ink_spread = static_cast<float>(spread_of(*regular));
}

void unify_boldness(FONT_STAT_LIST& fonts) {
  const std::optional<Border> border = settle_border(fonts);
  // A border that stayed narrow says more about this page than the fixed levels do, which also
  // serve when there is no border. Between 1.00 for regular and 1.04 for bold, a font of 1.03
  // becomes bold, and so does one exactly halfway.
  const bool by_border = border && border->is_narrow();
  const double bold = by_border ? border->bold_weight : fontmgr_bold_level.value();
  const double regular = by_border ? border->regular_weight : fontmgr_regular_level.value();
  for (FONT_STAT& font : fonts) {
    if (!font.is_master() || font.bold_vote != 0) continue;
    font.bold_vote = std::abs(font.get_boldness2() - bold) <= std::abs(font.get_boldness2() - regular) ? 1 : -1;
  }
}

// The font with the most filledness samples is taken for the body. It and the fonts merged with it
// become regular whatever their votes were, as does a font marked for sharing a line with another.
void fonts4books(FONT_STAT_LIST& fonts, const POLY_BASE_ILIST& regions) {
  FONT_STAT* main =
      std::ranges::max_element(fonts, {}, [](const FONT_STAT& font) { return font.filledness.count; }).get();
  if (!main || !main->filledness.measured()) return;
  std::vector<bool> shares_lines = fonts_sharing_lines(regions, fonts.size());
  shares_lines[main->index] = false;

  const double main_height = main->get_cap_height();
  for (FONT_STAT& font : fonts) {
    // Type that is not bold and clearly taller than the body keeps its own vote: with a body of
    // 20, a cap height of 24 passes and 23 does not.
    const bool regular_heading =
        font.bold_vote <= 0 && font.get_cap_height() - main_height > heading_excess * main_height;
    if (font.master_index() == main->master_index()) {
      font.bold_vote = main_book_font_vote;
    } else if (shares_lines[font.master_index()] && !regular_heading) {
      font.bold_vote = mixed_book_font_vote;
    }
  }
}

}  // namespace zelk
