// Completes the records of clusters without heights.

#include "engine/style/groups/cluster_completion.h"

#include <algorithm>
#include <cstdlib>
#include <initializer_list>
#include <utility>

#include "engine/style/groups/cluster_measures.h"
#include "engine/style/letters/letter_traits.h"
#include "engine/style/letters/word_table.h"

namespace zelk::style {
namespace {

// Whether a character is about as high as a capital or as a small letter, and how far that can be trusted.
struct VerticalClass {
  bool tall;
  int weight;
  std::string_view ascii;
  std::initializer_list<std::pair<int, int>> ranges;  // of Ravlin codes beyond ASCII, first and last

  bool holds(Ravlin code) const {
    const auto in_range = [&](const auto& range) {
      return number_of(code) >= range.first && number_of(code) <= range.second;
    };
    return is_among(code, ascii) || std::ranges::any_of(ranges, in_range);
  }
};

// Eight signs count as much as one letter like "O" or "s", whose capital and small form look alike, and eight of those
// as much as one letter of known height.
constexpr int reliable_weight = 64;
constexpr int ambiguous_weight = 8;
constexpr int sign_weight = 1;

const VerticalClass vertical_classes[] = {
    {true, reliable_weight, "023456789ABDEFGHJKLMNPQRTYbdfghkpq", {{129, 129}, {133, 134}, {165, 188}, {225, 231}}},
    {true, ambiguous_weight, "1CIOSUVWXZijlty", {{131, 132}, {135, 136}, {248, 255}}},
    {true, sign_weight, "\a!#$%&()/<>?@[\\]{|}", {{137, 144}, {146, 149}, {155, 158}, {160, 161}}},
    {false, reliable_weight, "aemnr", {{128, 128}, {224, 224}}},
    {false, ambiguous_weight, "cosuvwxz", {{130, 130}}},
    {false, sign_weight, "'*+,-.:;=^_~\"`", {{145, 145}, {150, 154}, {162, 164}, {232, 235}, {242, 242}, {244, 245}}},
};

bool is_incomplete(const StyleGroup& cluster) {
  return (cluster.letter_count == 0 && cluster.has_character_samples()) ||
         (cluster.tall_height == 0 && cluster.x_height == 0) || !cluster.has_height_samples();
}

void guess_heights(StyleGroup& cluster, const LetterList& members, std::span<const GalleyLetter> letters) {
  int highest = 0;
  for (const int i : members) highest = std::max(highest, letters[i].height);
  HeightHistogram tall(HeightHistogram::shift_for(highest));
  HeightHistogram small = tall;
  for (const int i : members) {
    for (const VerticalClass& kind : vertical_classes) {
      if (!kind.holds(letters[i].code)) continue;
      (kind.tall ? tall : small).add(letters[i].height, kind.weight);
      ++(kind.tall ? cluster.tall_count : cluster.x_count);
    }
  }
  if (tall.total() > 0) cluster.tall_height = tall.typical();
  if (small.total() > 0) cluster.x_height = small.typical();
  if (cluster.tall_height == 0 || cluster.x_height == 0) return;

  const bool clear_winner = std::max(tall.total(), small.total()) > 3 * std::min(tall.total(), small.total());
  const bool upside_down = cluster.tall_height < cluster.x_height;
  const bool disagree = !cluster.is_small_capitals() && !heights_agree(cluster.tall_height, cluster.x_height);
  if (!upside_down && !(disagree && clear_winner)) return;
  if (small.total() < tall.total()) {
    cluster.x_height = cluster.x_count = 0;
  } else {
    cluster.tall_height = cluster.tall_count = 0;
  }
}

struct NearestHeight {
  int difference = 65536;  // more than any height
  const StyleGroup* cluster = nullptr;

  void offer(int own, int theirs, const StyleGroup& neighbour) {
    if (own != 0 && theirs != 0 && std::abs(own - theirs) < difference) *this = {std::abs(own - theirs), &neighbour};
  }
};

// Like with like, or each height with what the neighbour's other height suggests: capitals are about half as high again
// as small letters.
enum class Comparison { direct, crosswise };

// False when there was nothing to compare.
bool borrow_neighbour_heights(Comparison comparison, int number, PageAnalysis& analysis) {
  StyleGroup& cluster = analysis.clusters[number];
  NearestHeight tall, small;
  int last_word = -1;
  for (const int i : analysis.cluster_letters[number]) {
    const int word = analysis.letters[i].word;
    if (std::exchange(last_word, word) == word) continue;
    for (const auto beside : {word_prev_in_line(analysis.words, word), word_next_in_line(analysis.words, word)}) {
      const int other = beside ? analysis.words[*beside].letters.front().cluster : no_cluster;
      if (other <= no_cluster) continue;
      const StyleGroup& neighbour = analysis.clusters[other];
      const bool direct = comparison == Comparison::direct;
      tall.offer(cluster.tall_height, direct ? neighbour.tall_height : 3 * neighbour.x_height / 2, neighbour);
      small.offer(cluster.x_height, direct ? neighbour.x_height : 2 * neighbour.tall_height / 3, neighbour);
    }
  }
  // Small letters are two thirds as high, and so are their differences.
  const StyleGroup* lender = small.difference < 2 * tall.difference / 3 ? small.cluster : tall.cluster;
  if (!lender) return false;
  cluster.tall_height = lender->tall_height;
  cluster.x_height = lender->x_height;
  return true;
}

// The largest cluster that has both heights, or else type of about twelve points with serifs.
StyleGroup page_default(const PageAnalysis& analysis) {
  StyleGroup best;
  best.letter_count = -1;
  best.tall_height = analysis.facade.resolution() / 8;
  best.serif_class = SerifClass::serif;
  for (const StyleGroup& cluster : analysis.clusters) {
    const bool measured = std::min({cluster.tall_count, cluster.tall_height, cluster.x_count, cluster.x_height}) > 0;
    if (measured && cluster.letter_count > best.letter_count) best = cluster;
  }
  return best;
}

}  // namespace

void complete_clusters(PageAnalysis& analysis) {
  for (int number = 1; number <= analysis.cluster_count(); ++number) {
    if (!is_incomplete(analysis.clusters[number])) continue;
    guess_heights(analysis.clusters[number], analysis.cluster_letters[number], analysis.letters);
    if (!borrow_neighbour_heights(Comparison::direct, number, analysis)) {
      borrow_neighbour_heights(Comparison::crosswise, number, analysis);
    }
  }

  const StyleGroup usual = page_default(analysis);
  for (StyleGroup& cluster : std::span(analysis.clusters).subspan(1)) {
    if (!is_incomplete(cluster)) continue;
    cluster.tall_count = std::max(cluster.letter_count, 1);
    cluster.tall_height = usual.tall_height;
    cluster.serif_class = usual.serif_class;
  }
}

}  // namespace zelk::style
