// Joins the bullets of a list to their items. One mark alone proves no list: it takes two alike, one under the other.
#include <cstdlib>

#include "engine/layout/clumplines/line_merge/clump_line_debug.h"
#include "engine/layout/clumplines/line_merge/clump_line_tunables.h"
#include "engine/layout/clumplines/line_merge/line_neighbours.h"
#include "engine/layout/clumplines/line_merge/line_passes.h"

namespace zelk {
namespace {

// Pairs single marks with the text to their right, sorts the pairs into lists by mark and indent,
// and joins those of a list only if the whole list holds up. Lists are taken out one by one, so a
// pair is judged once and a failed list is not tried again. The bullet's record survives and
// receives the text.
constexpr int min_item_chars = 3;
constexpr int indent_slack = 20;

struct ListItem {
  CLUMPLINE* bullet;
  CLUMPLINE* text;
};

std::vector<ListItem> possible_items(const CLUMPLINE_SET& set) {
  std::vector<ListItem> items;
  for (CLUMPLINE* line : set.lines) {
    // A mark without a code is left out, as two such marks would compare as alike.
    if (line->char_count() != 1 || line->chars.front()->code() == null_char) continue;
    CLUMPLINE* text = find_neighbour_line(set, *line, RowSide::right);
    if (text && text->char_count() >= min_item_chars) items.push_back({line, text});
  }
  return items;
}

// Takes out the first item and those with the same mark at its indent.
std::vector<ListItem> take_list(std::vector<ListItem>& items) {
  // This refers to the line and not to its item, so it stays valid while the partition moves the
  // items about.
  const CLUMPLINE& first = *items.front().bullet;
  const auto others = std::ranges::stable_partition(items, [&](const ListItem& item) {
    // Indents are compared with the first bullet and not from one to the next: with bullets at
    // 100, 115 and 130 the third is left for another list. The first matches itself, so at least
    // one item is taken and the caller's loop ends.
    return std::abs(item.bullet->box.left - first.box.left) < indent_slack &&
           item.bullet->chars.front()->code() == first.chars.front()->code();
  });
  std::vector<ListItem> list(items.begin(), others.begin());
  items.erase(items.begin(), others.begin());
  return list;
}

bool is_sound(const std::vector<ListItem>& list) {
  // One bad item refutes the list: a bullet that is not wholly level with its text, or a text that
  // two bullets claim.
  return list.size() > 1 && std::ranges::all_of(list, [&](const ListItem& item) {
           return item.bullet->box.v_overlap(item.text->box) >= item.bullet->box.height() &&
                  std::ranges::count(list, item.text, &ListItem::text) == 1;
         });
}

}  // namespace

int merge_bullets(CLUMPLINE_SET& set) {
  std::vector<ListItem> items = possible_items(set);
  MergePicture picture(clumpline_display_mergebullets && !items.empty(), "merge_bullets", set.lines);
  int merges = 0;
  while (!items.empty()) {
    const std::vector<ListItem> list = take_list(items);
    if (!is_sound(list)) continue;
    for (const auto [bullet, text] : list) {
      absorb_clumpline(*bullet, *text);
      picture.mark(bullet->box);
      ++merges;
    }
    // A mark of another kind may have claimed the same text. That text has now given its
    // characters away, so such an item has nothing left to join.
    std::erase_if(items, [](const ListItem& item) { return item.text->merged; });
  }
  return finish_line_pass(set, merges);
}

}  // namespace zelk
