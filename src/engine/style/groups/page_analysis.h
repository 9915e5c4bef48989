// What the steps of the style pass share while they work on one batch of whole lines.
#pragma once

#include <span>
#include <vector>

#include "engine/style/groups/style_group.h"
#include "engine/style/letters/galley_word.h"
#include "engine/style/support/page_container.h"

namespace zelk::style {

// The page that is being styled.
struct Facade {
  const CPage& page;
  const CImage& image;
  const PageContainer& container;
  bool dot_matrix = false;
  int longest_line = 0;  // in galley entries

  int resolution() const { return container.resolution; }
};

inline constexpr int max_clusters = 499;
inline constexpr int max_groups = 38;

// Clusters and groups are numbered from 1; the blank record 0 stands for none.
struct PageAnalysis {
  explicit PageAnalysis(const Facade& page) : facade(page) {}

  const Facade& facade;
  std::span<GalleyLetter> letters;  // of the batch
  std::vector<GalleyWord> words;

  std::vector<StyleGroup> clusters{1};
  std::vector<LetterList> cluster_letters;

  // The groups last for the whole page.
  std::vector<StyleGroup> groups{1};
  std::vector<int> group_of_cluster;
  int groups_settled = 0;  // these have been compared with each other

  int letter_count() const { return static_cast<int>(letters.size()); }
  int cluster_count() const { return static_cast<int>(clusters.size()) - 1; }
  int group_count() const { return static_cast<int>(groups.size()) - 1; }
  // The blank record for a number that names no group.
  const StyleGroup& group(int number) const { return groups[number > 0 && number <= group_count() ? number : 0]; }
};

}  // namespace zelk::style
