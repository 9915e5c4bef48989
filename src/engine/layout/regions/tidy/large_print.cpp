// The number of a form stands in huge figures before two small lines: "1040" before "Department of the Treasury" and
// "U.S. Individual Income Tax Return". Decomposition traces them as one region. The lines would share the figures out
// among them, and drop them in the end as too tall for any.
#include "engine/layout/regions/tidy/large_print.h"

#include <algorithm>
#include <iterator>
#include <span>
#include <vector>

#include "engine/layout/records/clump_heights.h"
#include "engine/layout/records/region_record.h"
#include "engine/layout/records/region_relations.h"
#include "engine/layout/regions/split_join.h"
#include "engine/layout/textlines/junk_marking.h"

namespace zelk {
namespace {

// In heights of the region's text. A capital beside small letters is up to twice as high.
DOUBLE_THRESHOLD regntidy_large_print{"regntidy_large_print", 2.5};

constexpr int min_letters = 2;  // one is the initial of a paragraph
constexpr int min_small_letters = 6;

struct LargeWord {
  I2BOX box;
  std::vector<CLUMP*> letters{};
  std::vector<CLUMP*> marks{};
};

bool continues_word(const LargeWord& word, const I2BOX& box) {
  const int height = std::max(word.box.height(), box.height());
  return 4 * word.box.v_overlap(box) >= 3 * height && box.left - word.box.right < height;
}

std::vector<LargeWord> large_words(CLUMP_LIST& clumps, int min_height) {
  std::vector<CLUMP*> letters;
  std::vector<CLUMP*> others;
  for (CLUMP& clump : clumps) (clump.box.height() > min_height ? letters : others).push_back(&clump);
  std::ranges::stable_sort(letters, {}, [](const CLUMP* clump) { return clump->box.left; });
  std::vector<LargeWord> words;
  for (CLUMP* letter : letters) {
    auto word = std::ranges::find_if(words, [&](const LargeWord& word) { return continues_word(word, letter->box); });
    if (word == words.end()) word = words.insert(word, LargeWord{});
    word->box |= letter->box;
    word->letters.push_back(letter);
  }
  // As the hyphen of "W-9".
  for (LargeWord& word : words) {
    std::ranges::copy_if(others, std::back_inserter(word.marks),
                         [&](const CLUMP* clump) { return word.box.contains(clump->box); });
  }
  return words;
}

// A drawing holds more marks.
bool is_text(const LargeWord& word) {
  const auto reliable =
      std::ranges::count_if(word.letters, [](const CLUMP* clump) { return has_reliable_choice(*clump); });
  return std::ssize(word.letters) >= min_letters && 2 * reliable >= std::ssize(word.letters) &&
         word.marks.size() < word.letters.size();
}

// A sum in large print on a line of its own has one line beside it at most.
bool stands_beside_lines(const LargeWord& word, const CLUMP_LIST& clumps) {
  int count = 0;
  int highest_bottom = max_coordinate;
  int lowest_top = -max_coordinate;
  for (const CLUMP& clump : clumps) {
    const I2BOX& box = clump.box;
    if (2 * box.height() > word.box.height() || box.v_overlap(word.box) <= 0 || word.box.contains(box)) continue;
    if (box.h_overlap(word.box) > 0) return false;
    if (!has_reliable_choice(clump)) continue;
    ++count;
    highest_bottom = std::min<int>(highest_bottom, box.bottom);
    lowest_top = std::max<int>(lowest_top, box.top);
  }
  return count >= min_small_letters && highest_bottom <= lowest_top;
}

// The new region comes before the old one.
void move_to_new_region(std::span<CLUMP* const> clumps, POLY_BASE_IIT& old_region) {
  POLY_REGN& region = region_at(old_region);
  POLY_REGN& part = *region.parent->children.at(&region).insert(make_region_part(region))->as<POLY_REGN>();
  I2BOX bounds;
  for (CLUMP* clump : clumps) {
    bounds |= clump->box;
    clump->move_region(part);
    part.clumps.push_back(region.clumps.remove(clump));
  }
  part.setup(bounds);
  old_region.insert_before(&part);
}

// A region that reached round the word would be joined to it again.
void part_sides(const I2BOX& word, POLY_BASE_IIT& place) {
  std::vector<CLUMP*> left;
  for (CLUMP& clump : region_at(place).clumps) {
    if (clump.box.h_overlap(word) > 0) return;
    if (clump.box.right <= word.left) left.push_back(&clump);
  }
  if (!left.empty() && std::ssize(left) < region_at(place).clumps.size()) move_to_new_region(left, place);
}

}  // namespace

void part_large_print(POLY_BASE_ILIST& text) {
  for (POLY_BASE_IIT it = text.begin(); it; ++it) {
    POLY_REGN& region = region_at(it);
    if (is_forced_text(region) || !region.parent) continue;
    const HeightCensus heights(region.clumps, box_height, 0, 0);
    const int min_height = static_cast<int>(regntidy_large_print * heights.median(/*ignore_leaders=*/true));
    for (const LargeWord& word : large_words(region.clumps, min_height)) {
      if (!is_text(word) || !stands_beside_lines(word, region.clumps)) continue;
      std::vector<CLUMP*> clumps = word.letters;
      clumps.insert(clumps.end(), word.marks.begin(), word.marks.end());
      move_to_new_region(clumps, it);
      part_sides(word.box, it);
    }
  }
}

}  // namespace zelk
