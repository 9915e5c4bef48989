#include "engine/recognition/core/passes/stops/worn_commas.h"

#include <algorithm>
#include <cstddef>
#include <map>
#include <span>
#include <string_view>
#include <utility>

#include "engine/model/clump/clump.h"
#include "engine/model/clump/lattice_choices.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

struct TailedMark {
  char16_t without_tail;
  std::u16string_view with_tail;
};

// What PCC thinks of all marks of one size. A single one may deceive it, but not many.
struct Likeness {
  int distance_without_tail = 0;  // the sum, as is the next
  int distance_with_tail = 0;
  int depth = 0;  // likewise, below the baseline
  int count = 0;

  // What is left of a comma hangs at least a pixel below the line. Sharpened stops are ragged, too, and would turn
  // every "888.9" of a scanned table into "888,9", but they stand on the line.
  bool hangs() const {
    constexpr double min_depth = 0.75;
    return depth >= min_depth * count;
  }

  // On average, the heads of commas are nearer to a stop than to a comma by up to 42, and sound stops by 49 or more.
  bool may_have_tail() const {
    constexpr int max_difference = 45;
    return hangs() && distance_without_tail < far_distance * count &&
           distance_with_tail - distance_without_tail < max_difference * count;
  }
  // The blurred stops of receipts, too, look like no stop. But they differ in size, so that few add up, to 12 at most,
  // and they look like no comma either. The heads of a page's commas come to 35 or more.
  bool has_tail() const {
    constexpr int min_nearness = 20;
    return may_have_tail() && far_distance * count - distance_with_tail >= min_nearness;
  }
};

int depth_of(const CLUMPGRP& mark) {
  const Sublines& lines = mark.start->sublines;
  return lines.known() ? mark.box.bottom - lines.baseline : 0;
}

// The marks that were read without a tail, by their width and height.
class Marks {
 public:
  Marks(const POLY_BASE_ILIST& regions, const TailedMark& mark) : regions_(regions), mark_(mark) {
    for_each([&](WORD_CH&, const GRPNCH& pair, char16_t, char16_t) {
      Likeness& all = by_size_[size_of(pair)];
      all.distance_without_tail += pcc_distance(*pair.group, mark.without_tail);
      all.distance_with_tail += pcc_distance(*pair.group, mark.with_tail.front());
      all.depth += depth_of(*pair.group);
      ++all.count;
    });
  }

  // Whether marks have lost their tails, so that all doubtful ones may.
  bool are_worn() const {
    return std::ranges::any_of(by_size_, [](const auto& size) { return size.second.has_tail(); });
  }

  // In the smallest print a stop may be as large as a comma's head, but by itself it is clear enough.
  void restore_tails() {
    constexpr int max_difference = 60;
    for_each([&](WORD_CH& reading, GRPNCH& pair, char16_t before, char16_t next) {
      const int difference =
          pcc_distance(*pair.group, mark_.with_tail.front()) - pcc_distance(*pair.group, mark_.without_tail);
      if (may_stand_between(before, next) && difference < max_difference && by_size_.at(size_of(pair)).may_have_tail())
        read_as(mark_.with_tail, pair, reading);
    });
  }

 private:
  static std::pair<int, int> size_of(const GRPNCH& pair) { return {pair.group->box.width(), pair.group->box.height()}; }

  // A comma within a word stands between figures only: there is none in "libfoo.so.1".
  bool may_stand_between(char16_t before, char16_t next) const {
    if (!ChrUIsAlNum(next)) return next != u',';
    return mark_.without_tail == u'.' && ChrUIsDigit(before) && ChrUIsDigit(next);
  }

  // Calls visit(reading, mark, the characters before and behind it).
  template <class Visit>
  void for_each(Visit visit) {
    for_each_reading(regions_, [&](const WORDGRP&, WORD_CH& reading) {
      const std::span<GRPNCH> pairs = reading.pairs();
      for (std::size_t at = 1; at < pairs.size(); ++at) {
        const bool is_last = at + 1 == pairs.size() || !pairs[at + 1].choice;
        if (pairs[at].group && pairs[at].choice && pairs[at].choice->is(mark_.without_tail))
          visit(reading, pairs[at], pairs[at - 1].choice ? pairs[at - 1].choice->get_ch() : u' ',
                is_last ? u' ' : pairs[at + 1].choice->get_ch());
      }
    });
  }

  const POLY_BASE_ILIST& regions_;
  TailedMark mark_;
  std::map<std::pair<int, int>, Likeness> by_size_;
};

}  // namespace

void restore_worn_commas(const POLY_BASE_ILIST& regions) {
  Marks stops(regions, {u'.', u","});
  if (!stops.are_worn()) return;
  stops.restore_tails();
  Marks(regions, {u':', u";"}).restore_tails();
}

}  // namespace zelk
