/*
 * Checks how letters on a page are gathered into style groups: scoring two groups against each
 * other, merging them, measuring a cluster of letters and limiting the number of groups. The tests
 * start from one plausible serif body font or a small typed batch, change one thing, and compare
 * exact scores or heights. Where several groups are involved, the batch's analysis is the shared
 * state: group 0 is a placeholder, clusters point to groups by number, and each merge must keep
 * those numbers in step.
 */
#include "engine/style/groups/style_groups.h"

#include <gmock/gmock.h>

#include <numeric>
#include <tuple>

#include "engine/style/groups/batch_lines.h"
#include "engine/style/groups/cluster_measures.h"
#include "engine/style/groups/style_matching.h"
#include "tests/support/styled_batch.h"

namespace zelk::style {
namespace {

using test::StyledBatch;

// Every count is well above zero and each property is settled, so a case that changes one field
// tests that field alone. The heights matter to the cases below: 28 is two pixels from the tall
// height 30 and still matches, 27 is three away and does not.
StyleGroup body_text() {
  StyleGroup group;
  group.letter_count = 100;
  group.tall_height = 30;
  group.x_height = 21;
  group.tall_count = group.x_count = group.slant_count = group.mark_count = 20;
  group.slant_class = upright_class;
  group.serif_class = SerifClass::serif;
  group.case_mode = CaseMode::lower_case;
  group.letter_pitch = proportional_pitch;
  group.ink_mean = 40;
  return group;
}

TEST(StyleMatching, OneContradictionKeepsTwoFontsApart) {
  // Zero means the groups may not be joined. Neighbours are judged more mildly than groups from
  // across the page: a face only leaning to sans, or ink at 65 against 40, scores 6 beside the
  // text but 0 in page scope. An x-height of 0 means none was measured, which costs a point but
  // contradicts nothing.
  const struct {
    const char* difference;
    void (*change)(StyleGroup&);
    int as_neighbours, across_page;
  } cases[] = {
      {"two pixels", [](StyleGroup& group) { group.tall_height = 28; }, 6, 6},
      {"three pixels", [](StyleGroup& group) { group.tall_height = 27; }, 0, 0},
      {"x-height", [](StyleGroup& group) { group.x_height = 24; }, 0, 0},
      {"only capitals", [](StyleGroup& group) { group.x_height = 0; }, 5, 5},
      {"italic", [](StyleGroup& group) { group.slant_class = 6; }, 0, 0},
      {"sans", [](StyleGroup& group) { group.serif_class = SerifClass::sans; }, 0, 0},
      {"perhaps sans", [](StyleGroup& group) { group.serif_class = SerifClass::leaning_sans; }, 6, 0},
      {"fixed pitch", [](StyleGroup& group) { group.letter_pitch = 25; }, 0, 0},
      {"small capitals", [](StyleGroup& group) { group.case_mode = CaseMode::small_capitals; }, 0, 0},
      {"much darker", [](StyleGroup& group) { group.ink_mean = 65; }, 6, 0},
  };
  for (const auto& [difference, change, as_neighbours, across_page] : cases) {
    // A fresh copy for each case keeps one change from leaking into the next.
    StyleGroup other = body_text();
    change(other);
    EXPECT_EQ(score_style_match(body_text(), other, MatchScope::neighbours).score, as_neighbours) << difference;
    EXPECT_EQ(score_style_match(body_text(), other, MatchScope::page).score, across_page) << difference;
  }
}

TEST(StyleMatching, AWordInCapitalsJoinsSmallCapitalsAndTheGroupsAreRenumbered) {
  StyledBatch batch({u"a"});
  StyleGroup small_capitals = body_text(), capitals = body_text();
  small_capitals.case_mode = CaseMode::small_capitals;
  // An unknown case mode can join small capitals. The tall height 23 lies near the other group's
  // x-height 21, not near its tall height 30.
  capitals.case_mode = CaseMode::unknown;
  capitals.letter_count = 200;
  capitals.tall_height = 23;
  batch.analysis.groups = {{}, small_capitals, capitals, body_text()};
  // Clusters 1, 2 and 3 point to groups 3, 2 and 1, so the result shows both the redirected
  // cluster and the renumbered one.
  batch.analysis.group_of_cluster = {0, 3, 2, 1};

  // Group 2 goes into group 1 and its slot closes. Cluster 2 therefore moves to group 1, and
  // cluster 1 follows the body text from number 3 down to 2.
  EXPECT_EQ(merge_style_groups(2, 1, batch.analysis), 1);
  EXPECT_THAT(batch.analysis.group_of_cluster, testing::ElementsAre(0, 2, 1, 1));
  const StyleGroup& merged = batch.analysis.groups[1];
  EXPECT_TRUE(merged.is_small_capitals());
  // The capitals pull the x-height from 21 to 22 and leave the tall height at 30. The letter
  // counts add up, 100 + 200.
  EXPECT_EQ(std::tuple(merged.tall_height, merged.x_height, merged.letter_count), std::tuple(30, 22, 300));
}

TEST(ClusterMeasures, HalvesLargeHeightsAndWantsEnoughMarks) {
  for (const auto& [text, face] :
       {std::pair{u"HHHnnnnnnnnnnnnnnnnn", SerifClass::serif},
        {u"HHHnnnnnnnnnnnnnnnnnnnnnnnnnnnnnnnnnnnnnnnnnnnnnnnnnnnnnnnnn", SerifClass::undecided}}) {
    StyledBatch batch({text});
    for (GalleyLetter& letter : batch.entries) {
      // Large heights are kept in steps of two, so 99 is recorded as 100 while the even 70 stays
      // as it is.
      letter.height = letter.code == 'H' ? 99 : 70;
      // Both texts carry just three serif marks. They settle the face of the short text but are
      // too few among the many letters of the long one.
      letter.marks.set(StyleMark::serif, letter.code == 'H');
    }
    LetterList members(batch.analysis.words[0].length());
    // The first word's letters begin at entry 1, so the member list counts from there.
    std::iota(members.begin(), members.end(), 1);
    const StyleGroup record = measure_cluster(members, batch.entries, false);
    EXPECT_EQ(std::tuple(record.tall_height, record.x_height, record.serif_class), std::tuple(100, 70, face));
  }
}

TEST(StyleGroups, APageOfTooManyFontsKeepsToTheLimit) {
  const std::u16string_view line = u"HH HH HH HH HH HH HH HH HH HH HH HH HH HH HH";
  StyledBatch batch({line, line, line});
  for (int number = 0; GalleyWord & word : batch.analysis.words) {
    StyleGroup& cluster = batch.analysis.clusters.emplace_back(body_text());
    // Heights of 13, 16, 19 and so on lie three pixels apart, the distance at which two groups no
    // longer match, so likeness alone would not bring 45 clusters under the limit.
    cluster.tall_height = 10 + 3 * ++number;
    // The letters of word 44 belong to no cluster, which gives assign_unclustered_runs something
    // to place.
    for (GalleyLetter& letter : word.letters) letter.cluster = number == 44 ? held_out : number;
  }
  batch.analysis.groups.resize(1);
  build_style_groups(batch.analysis);
  assign_unclustered_runs(batch.analysis);
  EXPECT_EQ(batch.analysis.group_count(), max_groups);
  for (const GalleyLetter& letter : batch.entries) {
    // After both calls this field must hold a group number, so the held_out value may not survive.
    EXPECT_THAT(letter.cluster, testing::AllOf(testing::Ge(0), testing::Le(max_groups)));
  }
}

TEST(BatchLines, ARuleOfUnderscoresCanCountWithTheLineAbove) {
  StyledBatch batch({u"a long first line", u"Title", u"___"});
  const BatchLine title = batch_lines(batch.analysis).at(1);
  EXPECT_EQ(line_extent(title.first, false, batch.analysis), 5);
  // The 9 is made of 5 letters, 3 underscores and 1 for what lies between the two lines.
  EXPECT_EQ(line_extent(title.first, true, batch.analysis), 9);
}

}  // namespace
}  // namespace zelk::style
