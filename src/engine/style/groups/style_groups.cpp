// Builds the style groups line by line, and finds a group for the words that were left over.

#include "engine/style/groups/style_groups.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "engine/style/groups/batch_lines.h"
#include "engine/style/groups/cluster_building.h"
#include "engine/style/groups/cluster_measures.h"
#include "engine/style/groups/style_matching.h"
#include "engine/style/letters/letter_traits.h"

namespace zelk::style {
namespace {

constexpr int height_tolerance = 3;  // in pixels
constexpr int no_group = 0;

// Two records that merely do not contradict each other score at least 2, which is enough for neighbours. With a measure
// in common they score at least 4.
constexpr int min_score_for_neighbours = 2;
constexpr int min_score_for_strangers = 4;

bool within(int a, int b, int tolerance) { return std::abs(a - b) < tolerance; }

enum class Nearer { neither, first, second };

Nearer nearer_of(int value, int first, int second, int tolerance) {
  const int to_first = std::abs(first - value);
  const int to_second = std::abs(second - value);
  if (std::min(to_first, to_second) > tolerance) return Nearer::neither;
  return to_second < to_first ? Nearer::second : Nearer::first;
}

void put_in_group(GalleyLetter& letter, int number, const PageAnalysis& analysis) {
  letter.cluster = number;
  const StyleGroup& group = analysis.group(number);
  if (!group.is_small_capitals()) return;
  letter.flags.set(EntryFlag::small_capitals);
  if (is_lower(letter.code)) letter.flags.set(EntryFlag::set_aside);
  if (is_upper(letter.code) &&
      nearer_of(letter.height, group.tall_height, group.x_height, height_tolerance) == Nearer::first) {
    letter.flags.set({EntryFlag::small_capitals_initial, EntryFlag::set_aside});
  }
}

// Whether the height of a word of one letter is a cap height. A lone "l" may be any stroke, and is believed only
// between two words of one cluster and of its height.
bool is_reliable_letter(int position, const PageAnalysis& analysis) {
  const GalleyLetter& letter = analysis.letters[position];
  if (is_tall_letter(letter)) return true;
  if (letter.code != 'l' || letter.ends_line() || position == 0 || position + 1 == analysis.letter_count())
    return false;
  const int cluster = analysis.letters[position - 1].cluster;
  return cluster > no_cluster && cluster == analysis.letters[position + 1].cluster &&
         within(analysis.clusters[cluster].tall_height, letter.height, height_tolerance);
}

class GroupBuilder {
 public:
  explicit GroupBuilder(PageAnalysis& analysis) : analysis_(analysis) {}

  // Stops when the page runs out of groups or clusters; the words not reached are left without a group.
  void build() {
    std::vector<int> line_above;
    for (const BatchLine& line : batch_lines(analysis_)) {
      std::vector<int> clusters;
      if (!gather_line_clusters(line, clusters)) return;
      while (const int best = best_merge_value(clusters)) merge_neighbours(clusters, best);
      drop_unsure_slants(clusters);
      if (!line.starts_block) merge_lines(clusters, line_above);
      line_above = std::move(clusters);
    }
    merge_across_page();
  }

 private:
  int group_of(int cluster) const { return analysis_.group_of_cluster[cluster]; }

  // The clusters of the line's words, each of which has a group afterwards. False when there was no room for one.
  bool gather_line_clusters(const BatchLine& line, std::vector<int>& clusters) {
    for (int i = line.first; i < line.end; ++i) {
      GalleyLetter& first = analysis_.letters[i];
      if (!first.starts_word()) continue;
      if (first.cluster < no_cluster) {
        for (GalleyLetter& letter : rest_of_word(analysis_.letters, i)) letter.cluster = no_cluster;
        continue;
      }
      if (first.cluster == no_cluster && first.ends_word() && !cluster_lone_letter(i)) return false;
      if (first.cluster == no_cluster) continue;

      if (group_of(first.cluster) == no_group) {
        const StyleGroup& cluster = analysis_.clusters[first.cluster];
        if (clusters.empty() && cluster.tall_height == 0 && cluster.x_height == 0) continue;
        if (analysis_.group_count() == max_groups) return false;
        analysis_.groups.push_back(cluster);
        analysis_.group_of_cluster[first.cluster] = analysis_.group_count();
      }
      clusters.push_back(first.cluster);
    }
    return true;
  }

  bool cluster_lone_letter(int position) {
    GalleyLetter& letter = analysis_.letters[position];
    const bool is_tall = is_reliable_letter(position, analysis_);
    if (!is_tall && !spans_x_height(letter.code)) return true;
    if (analysis_.cluster_count() == max_clusters) return false;

    StyleGroup& cluster = analysis_.clusters.emplace_back();
    (is_tall ? cluster.tall_height : cluster.x_height) = letter.height;
    (is_tall ? cluster.tall_count : cluster.x_count) = 1;
    cluster.slant_count = 1;
    cluster.slant_class = letter.slant_class;
    letter.cluster = analysis_.cluster_count();
    return true;
  }

  // 0 for clusters that are in one group already or cannot be.
  int merge_value(int left, int right) const {
    if (group_of(left) == group_of(right)) return 0;
    const StyleMatch match =
        score_style_match(analysis_.groups[group_of(left)], analysis_.groups[group_of(right)], MatchScope::neighbours);
    if (match.score < min_score_for_neighbours) return 0;
    // The score counts in hundreds. Between equal scores the nearer height decides, by the pixel.
    const int closeness = match.height_difference < 0 ? 0 : std::max(100 - match.height_difference, 0);
    return std::min(match.score, min_score_for_strangers) * 100 + closeness;
  }

  // The likest neighbours go first, so that a short word between two fonts joins the right one.
  int best_merge_value(std::span<const int> clusters) const {
    int best = 0;
    for (std::size_t i = 1; i < clusters.size(); ++i) best = std::max(best, merge_value(clusters[i - 1], clusters[i]));
    return best;
  }

  void merge_neighbours(std::span<const int> clusters, int min_value) {
    for (std::size_t i = 1; i < clusters.size(); ++i) {
      if (merge_value(clusters[i - 1], clusters[i]) < min_value) continue;
      merge_style_groups(group_of(clusters[i - 1]), group_of(clusters[i]), analysis_);
    }
  }

  void drop_unsure_slants(std::span<const int> clusters) {
    for (const int cluster : clusters) {
      StyleGroup& group = analysis_.groups[group_of(cluster)];
      if (group.slant_count < 0) group.slant_count = group.slant_class = 0;
    }
  }

  void merge_lines(std::span<const int> line, std::span<const int> above) {
    for (std::size_t i = 0; i < line.size(); ++i) {
      if (i > 0 && group_of(line[i]) == group_of(line[i - 1])) continue;
      for (std::size_t j = 0; j < above.size(); ++j) {
        if (j > 0 && group_of(above[j]) == group_of(above[j - 1])) continue;
        if (merge_value(line[i], above[j]) > 0) merge_style_groups(group_of(line[i]), group_of(above[j]), analysis_);
      }
    }
  }

  void merge_across_page() {
    for (int first = 1; first < analysis_.group_count(); ++first) {
      for (int second = std::max(first, analysis_.groups_settled) + 1; second <= analysis_.group_count();) {
        const StyleMatch match = score_style_match(analysis_.groups[first], analysis_.groups[second], MatchScope::page);
        if (match.score >= min_score_for_strangers) {
          merge_style_groups(first, second, analysis_);
        } else {
          ++second;
        }
      }
    }
  }

  PageAnalysis& analysis_;
};

// What the letters of a group say about its face, by their shapes and by recognition.
struct FaceVotes {
  int serif_shapes = 0;
  int sans_shapes = 0;
  int read_as_serif = 0;
  int read_as_sans = 0;

  void add(const GalleyLetter& letter) {
    if (letter.marks.has(StyleMark::serif)) {
      ++serif_shapes;
    } else if (letter.marks.has(StyleMark::sans)) {
      ++sans_shapes;
    }
    read_as_serif += letter.attributes.has(LetterStyle::serif);
    read_as_sans += letter.attributes.has(LetterStyle::sans_serif);
  }

  SerifClass face_of(const StyleGroup& group) const {
    const SerifClass face = group.serif_class;
    const auto unanimous = [&](int votes, int against) {
      return against == 0 && votes > 0 && votes == group.mark_count;
    };
    if (unanimous(serif_shapes, sans_shapes) && !tends_to_serif(face)) return SerifClass::serif;
    if (unanimous(sans_shapes, serif_shapes) && (face == SerifClass::undecided || face == SerifClass::serif)) {
      return SerifClass::sans;
    }
    const auto prevails = [&](int votes, int against) {
      if (serif_shapes == 0 && sans_shapes == 0) return votes > 0 && against == 0;
      constexpr int clear_majority = 10;  // as a ratio, and as a lead in letters
      return votes > clear_majority * against && votes > against + clear_majority;
    };
    if (prevails(read_as_serif, read_as_sans)) return SerifClass::serif;
    return prevails(read_as_sans, read_as_serif) ? SerifClass::sans : face;
  }
};

// How empty the boxes of "i", "l", "I", "O" and "o" are, the first counting most.
struct Lightness {
  int light = 0;
  int total = 0;

  void add(const GalleyLetter& letter) {
    constexpr std::string_view by_weight = "oOIli";
    // In percent of the box. Between the two a letter proves a little less.
    constexpr int min_half_dark_ink = 20;
    constexpr int min_dark_ink = 25;
    if (!is_among(letter.code, by_weight)) return;
    const int weight = static_cast<int>(by_weight.find(static_cast<char>(letter.code))) + 1;
    total += weight;
    if (letter.ink_share >= min_dark_ink) return;
    light += letter.ink_share < min_half_dark_ink || letter.code == 'o' ? weight : weight - 1;
  }
};

template <class Tally>
std::vector<Tally> tally_by_group(const PageAnalysis& analysis) {
  std::vector<Tally> tallies(analysis.groups.size());
  for (const GalleyLetter& letter : analysis.letters) tallies[letter.cluster].add(letter);
  return tallies;
}

// Entries without a group, between the groups `left` and `right`. At the end of a line `right` is none.
struct UngroupedRun {
  int first = 0;
  int end = 0;
  int left = no_group;
  int right = no_group;
};

bool slants_suit(int vote, int slant) {
  return std::min(vote, slant) >= usual_italic_class || std::abs(vote - slant) < min_italic_class;
}

// Nothing when the run needs a group of its own and there is no room for one.
std::optional<int> group_for_run(const UngroupedRun& run, PageAnalysis& analysis) {
  const int vote = word_slant_majority(rest_of_word(analysis.letters, run.first));
  if (run.left == run.right && slants_suit(vote, analysis.groups[run.left].slant_class)) return run.left;

  LetterList members;
  for (int i = run.first; i < run.end && analysis.letters[i].cluster == no_group; ++i) {
    if (!analysis.letters[i].flags.has(EntryFlag::set_aside)) members.push_back(i);
  }
  if (members.empty()) return run.left;

  const StyleGroup record = measure_cluster(members, analysis.letters, analysis.facade.dot_matrix);
  const auto score = [&](int group) {
    return group == no_group ? 0
                             : score_style_match(record, analysis.groups[group], MatchScope::run_against_group).score;
  };
  const int left_score = score(run.left);
  const int right_score = score(run.right);
  if (left_score > 0 || right_score > 0) return right_score > left_score ? run.right : run.left;

  if (analysis.group_count() == max_groups) return std::nullopt;
  analysis.groups.push_back(record);
  const int own = analysis.group_count();
  for (int group = 1; group < own; ++group) {
    if (score(group) >= min_score_for_strangers) return merge_style_groups(group, own, analysis);
  }
  return own;
}

void assign_runs_of_line(const BatchLine& line, PageAnalysis& analysis) {
  const std::span<GalleyLetter> letters = analysis.letters;
  const auto anchors = [&](int i) { return letters[i].cluster != no_group && is_alphanumeric(letters[i].code); };
  for (int i = line.first; i < line.end; ++i) {
    if (letters[i].cluster != no_group) continue;
    UngroupedRun run{i, i, i > line.first ? letters[i - 1].cluster : no_group};
    while (run.end < line.end && !anchors(run.end)) ++run.end;
    if (run.end < line.end) run.right = letters[run.end].cluster;
    if (run.left == no_group) run.left = run.right;
    if (run.left == no_group) return;

    const std::optional<int> group = group_for_run(run, analysis);
    if (!group) return;
    for (GalleyLetter& letter : letters.subspan(run.first, run.end - run.first)) {
      if (analysis.groups[*group].is_small_capitals()) letter.flags.clear(EntryFlag::set_aside);
      put_in_group(letter, *group, analysis);
    }
  }
}

}  // namespace

void build_style_groups(PageAnalysis& analysis) {
  analysis.group_of_cluster.assign(max_clusters + 1, no_group);
  GroupBuilder(analysis).build();
  for (GalleyLetter& letter : analysis.letters) {
    put_in_group(letter, analysis.group_of_cluster[std::max(letter.cluster, no_cluster)], analysis);
  }
  analysis.groups_settled = analysis.group_count();
}

void decide_group_serif(PageAnalysis& analysis) {
  const std::vector<FaceVotes> votes = tally_by_group<FaceVotes>(analysis);
  for (int number = 1; number <= analysis.group_count(); ++number) {
    analysis.groups[number].serif_class = votes[number].face_of(analysis.groups[number]);
  }
}

void mark_light_serif_groups(PageAnalysis& analysis) {
  constexpr int max_ink = 40;  // in percent of the boxes
  const std::vector<Lightness> lightness = tally_by_group<Lightness>(analysis);
  for (int number = 1; number <= analysis.group_count(); ++number) {
    StyleGroup& group = analysis.groups[number];
    if (group.ink_mean <= max_ink && tends_to_serif(group.serif_class) && group.slant_class <= upright_class &&
        group.letter_pitch <= 0 && 10 * lightness[number].light > 7 * lightness[number].total) {
      group.letter_pitch = 1;
    }
  }
}

void assign_unclustered_runs(PageAnalysis& analysis) {
  for (const BatchLine& line : batch_lines(analysis)) assign_runs_of_line(line, analysis);
}

}  // namespace zelk::style
