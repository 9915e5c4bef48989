// The lines and words that layout finds on whole pages, held against the truth about every pixel.

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdio>
#include <set>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/region/region.h"
#include "tests/support/blocked_page.h"

namespace zelk::test {
namespace {

using Clumps = BlockedPage::Clumps;

// Lies below every group index, which judge_lines relies on when it compares positions.
constexpr int nowhere = -1;

// For each true glyph, the group in which most of its left edge lies.
std::vector<int> groups_of_glyphs(const RenderedPage& truth, const std::vector<Clumps>& groups) {
  std::vector<int> homes(truth.glyphs.size(), nowhere);
  std::vector<std::size_t> most(truth.glyphs.size());
  for (int group = 0; group < std::ssize(groups); ++group) {
    // Holds one entry for each step, so count() tells how many steps of a glyph's left edge lie in
    // this group.
    std::multiset<int> owners;
    for (const CLUMP* clump : groups[group]) {
      for (const POLY_STEP& outline : only<POLY_STEP>(clump->outlines)) {
        for (const OutlineStep step : outline.steps()) {
          // Only downward steps count, and each stands for one pixel row of a left edge; the other
          // directions would count the same ink again.
          if (step.code == SOUTH) owners.insert(truth.owners.at(step.x, step.y));
        }
      }
    }
    // Removes all steps that belong to no glyph. This has to precede the loop, which uses the
    // owners as indices.
    owners.erase(training::no_owner);
    // upper_bound skips the repeats, so owners {3, 3, 3, 7} are visited as 3 and then 7.
    for (auto glyph = owners.begin(); glyph != owners.end(); glyph = owners.upper_bound(*glyph)) {
      // A later group must have strictly more steps to take a glyph over. With 12 steps in group 0
      // and 12 in group 1, the glyph stays in group 0.
      if (owners.count(*glyph) <= most[*glyph]) continue;
      most[*glyph] = owners.count(*glyph);
      homes[*glyph] = group;
    }
  }
  return homes;
}

int line_of(const RenderedPage& truth, int glyph) { return truth.words[truth.glyphs[glyph].word].line; }

struct Tally {
  int total = 0;
  int wrong = 0;

  // Can fall below zero for word breaks, where invented breaks add to wrong but not to total: 10
  // true breaks with 1 missed and 2 invented give 1 - 3 / 10 = 0.7. With a total of 0 the result
  // is not finite, and the minimum in the test fails.
  double share_right() const { return 1 - static_cast<double>(wrong) / total; }
};

// A true line is right when one found line holds all its glyphs and no others, and follows that of the line before.
void judge_lines(const RenderedPage& truth, const std::vector<Clumps>& lines, Tally& tally) {
  const std::vector<int> homes = groups_of_glyphs(truth, lines);
  std::vector<std::set<int>> found_in(truth.lines.size());
  std::vector<std::set<int>> made_of(lines.size());
  for (int glyph = 0; glyph < std::ssize(homes); ++glyph) {
    found_in[line_of(truth, glyph)].insert(homes[glyph]);
    // A glyph without a home still enters found_in, where it spoils its line, but it has no entry
    // in made_of to go to.
    if (homes[glyph] != nowhere) made_of[homes[glyph]].insert(line_of(truth, glyph));
  }
  int previous = nowhere;
  for (const std::set<int>& found : found_in) {
    // Takes the highest group found, and needs at least one glyph in every true line.
    const int line = *found.rbegin();
    ++tally.total;
    // The order of the conditions matters. A line found nowhere gives -1, which is never above
    // previous, so the test stops before made_of is indexed with it.
    tally.wrong += found.size() > 1 || line <= previous || made_of[line].size() > 1;
    previous = line;
  }
}

// Within the lines; a break that is missed and one that is made up count alike.
void judge_word_breaks(const RenderedPage& truth, const std::vector<Clumps>& words, Tally& tally) {
  const std::vector<int> homes = groups_of_glyphs(truth, words);
  for (int glyph = 1; glyph < std::ssize(homes); ++glyph) {
    if (line_of(truth, glyph) != line_of(truth, glyph - 1)) continue;
    const bool is_break = truth.glyphs[glyph].word != truth.glyphs[glyph - 1].word;
    tally.total += is_break;
    // Two neighbours without a home count as joined, since only a difference between their homes
    // makes a break.
    tally.wrong += is_break != (homes[glyph] != homes[glyph - 1]);
  }
}

// Those of which more than a crumb, as little as the dot of an "i", lies outside all clumps.
int count_maimed_glyphs(const RenderedPage& truth, const std::vector<Clumps>& lines) {
  constexpr int crumb_pixels = 4;
  constexpr int crumbs_per_glyph = 20;
  // A copy, because the count below wipes each pixel it has taken.
  training::Image<std::int32_t> owners = truth.owners;
  std::vector<int> held(truth.glyphs.size());
  for (const Clumps& line : lines) {
    for (const CLUMP* clump : line) {
      for (int y = clump->box.top; y < clump->box.bottom; ++y) {
        for (int x = clump->box.left; x < clump->box.right; ++x) {
          // Taking the owner out of the image counts a pixel once even where clump boxes overlap.
          // The test for 0 or more keeps unowned pixels from being used as an index.
          if (const int glyph = std::exchange(owners.at(x, y), training::no_owner); glyph >= 0) ++held[glyph];
        }
      }
    }
  }
  int maimed = 0;
  for (std::size_t glyph = 0; glyph < held.size(); ++glyph) {
    const int ink = truth.glyphs[glyph].ink;
    // The larger allowance holds: a glyph of 60 pixels may lose 4, as 60 / 20 is only 3, while one
    // of 300 may lose 15.
    maimed += ink - held[glyph] > std::max(crumb_pixels, ink / crumbs_per_glyph);
  }
  return maimed;
}

int count_outlines_owned_twice(const std::vector<Clumps>& groups) {
  std::set<const POLY_BASE*> seen;
  int twice = 0;
  for (const Clumps& group : groups) {
    for (const CLUMP* clump : group) {
      // Outlines are told apart by address, so equal shapes in different places are not taken for
      // doubles. Each meeting after the first adds one.
      for (const POLY_BASE& outline : clump->outlines) twice += !seen.insert(&outline).second;
    }
  }
  return twice;
}

RenderedPage scanned_page(PageDesign design) {
  design.width = 2400;
  design.title = u"A Title That Spans the Columns of the Page";
  design.title_points = 27;
  design.degradation = ordinary_scan;
  std::u16string text(sample_text);
  // Small type takes less room, so below 12 points the text is set twice.
  if (design.points < 12) text += sample_text;
  return render_page(text, design);
}

TEST(PageGeometry, LinesAreWholeAndInOrderAndWordsBreakWhereTheyShould) {
  const PageDesign designs[] = {
      {.points = 8, .columns = 3, .justified = true, .picture = Picture::halftone, .skew_degrees = 1.5f},
      {.font = sans, .points = 8, .columns = 2, .skew_degrees = -1},
      {.font = book_face,
       .points = 9,
       .columns = 3,
       .indent = 1,
       .picture = Picture::photograph,
       .skew_degrees = -1.5f},
      {.points = 10, .columns = 2, .justified = true, .hyphenated = true, .picture = Picture::halftone},
      {.font = sans, .points = 10, .columns = 3, .paragraph_gap = 1, .skew_degrees = 0.5f},
      {.font = serif_italic, .points = 11, .columns = 2, .justified = true, .skew_degrees = -0.5f},
      {.font = typewriter, .points = 12, .skew_degrees = 1},
      {.font = book_face, .points = 12, .justified = true, .picture = Picture::photograph, .skew_degrees = 1.5f},
      {.font = serif_bold, .points = 14, .columns = 2, .skew_degrees = -1.5f},
      {.font = sans, .points = 18, .columns = 2, .gutter = 120, .picture = Picture::halftone, .skew_degrees = 1},
      {.points = 24, .justified = true, .skew_degrees = -1},
  };
  // The tallies run over all the designs, so the limits apply to the sum and not to each page. Of
  // 500 lines, 2 wrong give 0.996 and pass; 3 give 0.994 and fail.
  Tally lines;
  Tally breaks;
  int maimed = 0;
  for (const PageDesign& design : designs) {
    SCOPED_TRACE(testing::Message() << design.font << " at " << design.points);
    const RenderedPage truth = scanned_page(design);
    BlockedPage page(host_page(truth));
    ASSERT_EQ(page.result, RECERR::ok);
    judge_lines(truth, page.lines(), lines);
    EXPECT_EQ(count_outlines_owned_twice(page.lines()), 0);

    const std::vector<Clumps> words = page.break_into_words();
    judge_word_breaks(truth, words, breaks);
    maimed += count_maimed_glyphs(truth, words);
    // Checked again after the split, when one outline could have gone to two words.
    EXPECT_EQ(count_outlines_owned_twice(words), 0);
  }
  std::printf("wrong: %d of %d lines, %d of %d word breaks\n", lines.wrong, lines.total, breaks.wrong, breaks.total);
  EXPECT_GE(lines.share_right(), 0.995);
  EXPECT_GE(breaks.share_right(), 0.99);
  // At 24 points, decomposition makes a region of an i-dot that has no ascender near it, and that goes as noise.
  EXPECT_LE(maimed, 1);
}

}  // namespace
}  // namespace zelk::test
