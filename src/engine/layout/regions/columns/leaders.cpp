/*
 * Finds dotted rules that stand side by side in rows, and widens the text segment before each of
 * them until it covers what follows the dots. The rules are gathered from the region tree and
 * dropped altogether when too few share a row, in which case bridging does nothing. Bridging has
 * to come before the segments are cut into columns, because it works by closing the gaps that
 * would count as gutters.
 */
#include "engine/layout/regions/columns/leaders.h"

#include <algorithm>
#include <cstdlib>

#include "engine/layout/records/region_relations.h"
#include "host/base/band_index.h"

namespace zelk {
namespace {

constexpr int min_shared_rows = 3;
// In heights of the row.
constexpr double farthest_word = 2.5;
constexpr double widest_space = 0.8;

bool is_leader(const RULE_LINE& rule) { return rule.dash_kind != DashKind::solid && is_free_horizontal_rule(rule); }

std::vector<I2BOX> all_leaders(const POLY_BASE_LIST& tree) {
  std::vector<I2BOX> leaders;
  any_region_in_tree(tree, [&](const POLY_REGN& region) {
    for (const RULE_LINE& rule : region.lines) {
      if (is_leader(rule)) leaders.push_back(rule.box);
    }
    return false;
  });
  // Brings the leaders of one row next to each other, which the count of shared rows relies on.
  std::ranges::stable_sort(leaders, {}, &I2BOX::top);
  return leaders;
}

// Keeps pointers into the vectors of segments, so these must not grow or be reordered while it
// lives. Searches use the copied boxes, so stretching a segment does not change what is found
// later.
class WordsInRows {
 public:
  explicit WordsInRows(ColumnSegments& segments) {
    for (std::vector<COLUMN>& block : segments.aligned_blocks) add(block);
    add(segments.floating);
    add(segments.normal);
  }

  // The nearest in the row at `y` that ends left of `x`; null when it is too far off.
  COLUMN* before(int x, int y) const {
    return nearest(y, farthest_word, [&](const I2BOX& word) { return x - word.right; });
  }
  COLUMN* after(int x, int y, double reach) const {
    return nearest(y, reach, [&](const I2BOX& word) { return word.left - x; });
  }

 private:
  void add(std::vector<COLUMN>& segments) {
    for (COLUMN& segment : segments) {
      words_.push_back(&segment);
      boxes_.push_back(segment.box);
      rows_.add(segment.box.top, segment.box.bottom);
    }
  }

  // The reach scales with the height of the candidate: at 2.5 heights a word 20 high may be 50
  // pixels away, at 0.8 only 16. A negative distance means that the word lies on the wrong side or
  // overlaps `x`.
  template <class Distance>
  COLUMN* nearest(int y, double reach, Distance distance_to) const {
    COLUMN* found = nullptr;
    int least = 0;
    for (const int place : rows_.near(y - max_dot_depth, y)) {
      const I2BOX& box = boxes_[place];
      const int distance = distance_to(box);
      if (y < box.top || y > box.bottom + max_dot_depth || distance < 0 || distance > reach * box.height()) continue;
      if (!found || distance < least) {
        found = words_[place];
        least = distance;
      }
    }
    return found;
  }

  // The dots may lie a little below the letters.
  static constexpr int max_dot_depth = 5;

  std::vector<COLUMN*> words_;
  std::vector<I2BOX> boxes_;  // As they were at first.
  BandIndex rows_;
};

}  // namespace

std::vector<I2BOX> leaders_of_lists_side_by_side(const TidyPage& page) {
  std::vector<I2BOX> leaders = all_leaders(page.tree);
  const auto share_row = [](const I2BOX& a, const I2BOX& b) {
    return a.h_overlap(b) < 0 && std::abs(a.centre_y() - b.centre_y()) <= std::max(a.height(), b.height());
  };
  int shared_rows = 0;
  // Counts neighbours in the sorted order, so two lists of three rows give three pairs, just
  // enough.
  for (std::size_t i = 1; i < leaders.size(); ++i) shared_rows += share_row(leaders[i - 1], leaders[i]);
  if (shared_rows < min_shared_rows) leaders.clear();
  return leaders;
}

void bridge_leaders(ColumnSegments& segments, const std::vector<I2BOX>& leaders, double skew) {
  if (leaders.empty()) return;
  const WordsInRows words(segments);
  for (const I2BOX& dots : leaders) {
    const int y = dots.centre_y();
    // The segments are in deskewed coordinates and the dots are not, hence the shift.
    const int shift = static_cast<int>(dots.top * skew);
    COLUMN* entry = words.before(dots.left + shift, y);
    if (!entry) continue;
    int end = dots.right + shift;
    // The first word may stand well off the dots, but further ones must follow at the spacing of
    // words. The end has to move right each time, or the loop would not finish.
    for (const COLUMN* word = words.after(end, y, farthest_word); word && word->box.right > end;
         word = words.after(end, y, widest_space)) {
      entry->box |= word->box;
      end = word->box.right;
    }
    entry->area = entry->box.area();
  }
}

}  // namespace zelk
