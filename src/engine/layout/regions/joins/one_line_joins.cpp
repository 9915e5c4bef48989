/*
 * Repairs small flaws in the text regions in separate passes that share only the page's lists and
 * the region tree. One pass dissolves small containers into their parent. The others find a pair
 * or a stack by its geometry and hand it to join_regions, whose first argument stays while the
 * second is taken in. That matters to the loops, which walk the same lists that the joins change.
 */
#include "engine/layout/regions/joins/one_line_joins.h"

#include <algorithm>
#include <vector>

#include "engine/layout/records/region_record.h"
#include "engine/layout/records/region_relations.h"
#include "engine/layout/regions/split_join.h"

namespace zelk {
namespace {

constexpr int max_line_pieces = 4;
constexpr int max_piece_gap_in_heights = 2;
constexpr int small_frame_inches = 2;
constexpr double max_ring_aspect = 1.3;
constexpr int ring_hole_divisor = 3;

// One that is text itself would take its lines with it.
bool is_small_colour_container(const POLY_REGN& region, int dpi) {
  // Only the shorter side has to be under an inch, so at 300 dpi a strip of 250 by 2000 still
  // counts as small.
  return region.region_flag(REGN_FLAGS::color_container) && region.type != REGN_TYPE::TEXT &&
         std::min(region.box.width(), region.box.height()) < dpi;
}

bool is_free_text(const POLY_BASE& node) {
  const auto* region = node.as<POLY_REGN>();
  return region && region->type == REGN_TYPE::TEXT && !is_forced_text(*region);
}

bool siblings_continue_line(const POLY_REGN& first) {
  if (is_forced_text(first) || !first.textlines.has_one_member() || !first.parent) return false;
  const POLY_BASE_LIST& pieces = first.parent->children;
  // Passes two to four pieces; a fifth one rules the line out.
  if (pieces.has_one_member() || pieces.begin()[max_line_pieces]) return false;
  // All the others must start strictly further right, so that only the leftmost piece can gather
  // the line. Boxes that merely touch in height still pass.
  return std::ranges::all_of(pieces, [&](const POLY_BASE& piece) {
    return &piece == &first || (is_free_text(piece) && piece.as<POLY_REGN>()->textlines.has_one_member() &&
                                piece.box.left > first.box.left && piece.box.v_overlap(first.box) >= 0);
  });
}

// From top to bottom; empty unless all regions in the frame are text and follow each other closely.
std::vector<POLY_REGN*> stacked_text_in(POLY_REGN& frame) {
  std::vector<POLY_REGN*> stack;
  for (POLY_REGN& child : only<POLY_REGN>(frame.children)) {
    if (!is_free_text(child)) return {};
    stack.push_back(&child);
  }
  std::ranges::stable_sort(stack, {}, [](const POLY_REGN* region) { return region->box.top; });
  // Two regions with x-heights of 20 may stand up to 40 apart. An overlap is a break as well, and
  // a single break empties the result.
  const auto is_break = [](const POLY_REGN* upper, const POLY_REGN* lower) {
    const int gap = lower->box.top - upper->box.bottom;
    return gap < 0 || gap > upper->xheight + lower->xheight;
  };
  if (std::ranges::adjacent_find(stack, is_break) != stack.end()) return {};
  return stack;
}

// Null unless the region holds nothing else.
const POLY_BASE* tiny_ring_of(const POLY_REGN& region, int dpi) {
  const auto [shorter, longer] = std::minmax({region.box.width(), region.box.height()});
  // At 300 dpi the longer side may be 20 at most. A ring of 20 by 16 is round enough, as 1.3 * 16
  // = 20.8, but one of 20 by 15 is not.
  if (longer > dpi / 15 || longer > max_ring_aspect * shorter || !region.textlines.has_one_member()) return nullptr;
  const CLUMP_LIST& clumps = bk_line(*region.textlines.front())->clumps;
  if (!clumps.has_one_member() || !clumps.front()->outlines.has_one_member()) return nullptr;

  const POLY_BASE* ring = clumps.front()->first_outline();
  if (!ring->children.has_one_member()) return nullptr;
  const I2BOX& hole = ring->children.front()->box;
  const bool is_open =
      hole.width() >= ring->box.width() / ring_hole_divisor && hole.height() >= ring->box.height() / ring_hole_divisor;
  return is_open ? ring : nullptr;
}

// Null unless the region holds nothing else.
const CLUMP* lone_clump_of(const POLY_REGN& region) {
  if (is_forced_text(region) || region.textlines.empty() || !region.textlines.has_one_member()) return nullptr;
  const CLUMP_LIST& clumps = bk_line(*region.textlines.front())->clumps;
  return clumps.empty() || !clumps.has_one_member() ? nullptr : clumps.front();
}

// Not a speck, and low enough for a full stop. The baseline is not known yet.
bool ends_line(const I2BOX& mark, const I2BOX& line) {
  constexpr int min_marks_per_line = 3;  // in heights, as the next
  constexpr int max_marks_per_line = 10;
  return min_marks_per_line * mark.height() <= line.height() && line.height() <= max_marks_per_line * mark.height() &&
         mark.top > line.centre_y() && mark.bottom <= line.bottom;
}

// At 300 dpi, a mark that starts at 500 needs a text that ends from 463 to 499. The first region
// that covers the mark's rows and ends there decides: if its own line on those rows stops short,
// the answer is null and no other region is tried.
POLY_REGN* text_ending_before(const I2BOX& mark, const TidyPage& page) {
  const int reach = mark.left - page.dpi / 8;
  const auto covers_rows = [&](const I2BOX& box) { return box.top <= mark.top && box.bottom >= mark.bottom; };
  for (POLY_REGN& text : only<POLY_REGN>(page.text)) {
    if (is_forced_text(text) || !covers_rows(text.box) || text.box.right < reach || text.box.right >= mark.left) {
      continue;
    }
    const TEXT_LINE_IT line = std::ranges::find_if(text.textlines, covers_rows, &TEXT_LINE::box);
    return line && line->box.right >= reach ? &text : nullptr;
  }
  return nullptr;
}

}  // namespace

void remove_small_flag128_regions(const TidyPage& page) {
  for (const POLY_BASE& text : page.text) {
    POLY_BASE* parent = text.parent;
    if (!parent) continue;
    for (POLY_BASE_IT it = parent->children.begin(); it;) {
      const POLY_REGN* sibling = it->as<POLY_REGN>();
      if (sibling && is_small_colour_container(*sibling, page.dpi) && text.box.contains(sibling->box)) {
        // The children move up and the entry in the page's list goes while the container still
        // exists; its node in the tree goes last. Erasing leaves the iterator on the next sibling,
        // so only the other branch steps on.
        parent->add_children(it->children);
        page.other.erase(sibling);
        it.erase();
      } else {
        ++it;
      }
    }
  }
}

int join_one_line_siblings(const TidyPage& page) {
  int joins = 0;
  for (POLY_REGN& first : only<POLY_REGN>(page.text)) {
    if (!siblings_continue_line(first)) continue;
    POLY_BASE_LIST& pieces = first.parent->children;
    // Sorting puts `first` in front, as it is strictly the leftmost, so the second entry is the
    // next piece to join. The loop below ends because each join takes that entry out of the
    // parent's children.
    pieces.sort(region_left_cmp);
    const auto is_break = [&](const POLY_BASE& left, const POLY_BASE& right) {
      return right.box.left > left.box.right + max_piece_gap_in_heights * first.box.height();
    };
    // One gap that is too wide leaves the whole line alone. With a first piece 30 high, a gap may
    // be 60.
    if (std::ranges::adjacent_find(pieces, is_break) != pieces.end()) continue;
    for (; !pieces.has_one_member(); ++joins) join_regions(first, *pieces.begin()[1]->as<POLY_REGN>(), page);
  }
  return joins;
}

void join_text_in_small_box(const TidyPage& page) {
  for (POLY_REGN& frame : only<POLY_REGN>(page.other)) {
    if (frame.type != REGN_TYPE::BOXR) continue;
    if (std::max(frame.box.width(), frame.box.height()) >= small_frame_inches * page.dpi) continue;
    const std::vector<POLY_REGN*> stack = stacked_text_in(frame);
    for (std::size_t i = 1; i < stack.size(); ++i) join_regions(*stack.front(), *stack[i], page);
  }
}

int join_box_to_text(const TidyPage& page) {
  int joins = 0;
  for (POLY_REGN& region : only<POLY_REGN>(page.text)) {
    const POLY_BASE* ring = is_forced_text(region) ? nullptr : tiny_ring_of(region, page.dpi);
    if (POLY_REGN* text = ring ? text_ending_before(ring->box, page) : nullptr) {
      // Here the ring's region takes the text in, not the other way round, so the region that the
      // loop stands on stays in the list.
      join_regions(region, *text, page.text, false, page.flags);
      ++joins;
    }
  }
  return joins;
}

int join_final_stops(const TidyPage& page) {
  int joins = 0;
  for (POLY_BASE_IIT it = page.text.begin(); it;) {
    POLY_REGN& region = region_at(it);
    ++it;  // The region may go.
    const CLUMP* mark = lone_clump_of(region);
    POLY_REGN* text = mark ? text_ending_before(mark->box, page) : nullptr;
    // A mark is never joined across the borders of a frame or cell: both must hang from the same
    // parent.
    if (!text || text->parent != region.parent) continue;
    if (std::ranges::any_of(
            text->textlines, [&](const I2BOX& line) { return ends_line(mark->box, line); }, &TEXT_LINE::box)) {
      join_regions(*text, region, page);
      ++joins;
    }
  }
  return joins;
}

}  // namespace zelk
