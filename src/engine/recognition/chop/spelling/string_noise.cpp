// Searches for the specks without which a run of clumps spells a given text, smallest first and on copies.

#include "engine/recognition/chop/spelling/string_noise.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <utility>

#include "engine/geometry/region/region.h"
#include "engine/model/edit/clump_edit.h"
#include "engine/recognition/chop/chop_manager.h"
#include "engine/recognition/chop/spelling/group_lookup.h"
#include "engine/recognition/classify/registry.h"
#include "engine/recognition/langpack/language_pack.h"

namespace zelk {
namespace {

// Reads a run of clumps against a text, recursing over the candidates whose choices match its next
// letters. Where no candidate even begins the text, the search copies the clumps, drops the
// smallest outlines within reach of the first, classifies what changed and reads again. The real
// clumps change only once their copies spell the text, and success then returns straight up, so a
// failed branch leaves them intact for the next choice.
constexpr int specks_per_x_square = 10;

int max_speck(const CLUMP& clump) {
  return clump.sublines.x_height() * clump.sublines.x_height() / specks_per_x_square;
}

// An empty run answers the largest int, which is above max_speck's limit, so without_smallest then
// makes no copies.
int min_outline(ClumpRun run) {
  int smallest = std::numeric_limits<int>::max();
  for (const CLUMP& clump : run) {
    for (const POLY_BASE& outline : clump.outlines) smallest = std::min(smallest, std::abs(outline.two_level_area()));
  }
  return smallest;
}

int longest_group(const CLUMP& clump) {
  int longest = 0;
  for (const CLUMPGRP& group : clump.groups) longest = std::max(longest, group.clump_count);
  return longest;
}

void set_aside_missing(CLUMP& clump, const CLUMP* twin, CLUMP_LIST& removed) {
  const auto is_missing = [&](const POLY_BASE& outline) { return !twin || !twin->outlines.contains(&outline); };
  for (POLY_BASE& outline : clump.outlines.extract_if(is_missing)) removed.emplace_back(clump)->add_outline(&outline);
}

// Answers the range's first clump, or null if none is left.
CLUMP* reduce_to_twins(CLUMP* twin, CLUMP* first, CLUMP* end, POLY_REGN& region, CLUMP_LIST& removed) {
  // Walks both lists in step, but the twin waits while a clump is destroyed. With clumps A, B, C
  // and twins of A and C, B meets the twin of C, loses all its outlines and goes; C then meets its
  // own twin.
  for (CLUMP* clump = first; clump && clump != end;) {
    set_aside_missing(*clump, twin, removed);
    if (twin && (!clump->outlines.empty() || clump->is_space())) {
      clump->box = twin->box;
      clump = clump->next();
      twin = twin->next();
      continue;
    }
    // Both are asked before destroy, after which the clump is gone.
    const bool was_first = clump == first;
    const bool was_last = clump->next() == end;
    clump = clump->destroy(region, was_last ? -1 : 1);
    if (was_first) first = was_last ? nullptr : clump;
    if (was_last) break;
  }
  return first;
}

void take_over_choices(CLUMP& clump, CLUMP& twin) {
  for (CLUMPGRP& group : clump.groups) {
    CLUMPGRP* lender = std::ranges::find(twin.groups, group.clump_count, &CLUMPGRP::clump_count).get();
    if (!lender || lender->choices.empty()) continue;
    group.box = lender->box;
    group.choices = std::move(lender->choices);
    // Goes along with the choices and is nulled in the copy, which has just given them away.
    group.top_choice = std::exchange(lender->top_choice, nullptr);
    group.amm_choice = std::exchange(lender->amm_choice, nullptr);
  }
}

class NoiseSearch {
 public:
  NoiseSearch(int font, POLY_REGN& region, CLUMP_LIST& removed) : font_(font), region_(region), removed_(removed) {}

  NoiseMatch test_nr_for_string(std::u16string_view text, CLUMP*& first, CLUMP* end) const {
    if (first == end) return text.empty() ? NoiseMatch::matched : NoiseMatch::no_match;
    // A candidate that begins the text but leads nowhere yields no_match, which is final here:
    // specks are removed only if read_on answers nothing.
    if (const std::optional<NoiseMatch> outcome = read_on(text, *first, end)) return *outcome;
    return remove_specks(text, first, end);
  }

 private:
  // Nothing if no candidate even begins the text.
  std::optional<NoiseMatch> read_on(std::u16string_view text, CLUMP& first, CLUMP* end) const {
    const int clumps_left = ClumpRun(&first, end).count();
    std::optional<NoiseMatch> outcome;
    for (CLUMPGRP& group : first.groups) {
      if (!group.end || group.clump_count > clumps_left) continue;
      for (const CLASS_CH& choice : group.choices) {
        const int length = choice.is_log_prob() ? matched_length(choice, text) : 0;
        // A match of no length would recurse without using up text.
        if (length == 0) continue;
        CLUMP* rest = group.end;
        outcome = test_nr_for_string(text.substr(length), rest, end);
        if (outcome != NoiseMatch::no_match) return outcome;
      }
    }
    return outcome;
  }

  NoiseMatch remove_specks(std::u16string_view text, CLUMP*& first, CLUMP* end) const {
    // With an x-height of 20 the limit is 400 / 10 = 40. For outlines of 12, 30 and 55 the first
    // round drops the 12, the second drops the 30 from the copies of the first, and the third
    // makes no copies, as 55 is too big.
    CLUMP_LIST copies = without_smallest(*first, end);
    for (; !copies.empty(); copies = without_smallest(*copies.front(), copies.back())) {
      // The end's copy counts too: a text of five letters is still tried with four clumps and the
      // end, but not with three.
      if (copies.size() < std::ssize(text)) break;
      classify_changed(copies);
      if (spells(text, copies)) {
        first = remove_missing_outlines(copies, first, end, region_, removed_);
        return NoiseMatch::matched_without_noise;
      }
    }
    return NoiseMatch::no_match;
  }

  // Copies of the range and its end that lack the smallest outlines of the first character; none if those are no
  // specks.
  static CLUMP_LIST without_smallest(CLUMP& first, CLUMP* end) {
    CLUMP_LIST copies;
    const int reach = longest_group(first);
    const int smallest = min_outline(ClumpRun(&first, end, reach));
    if (reach > 0 && smallest <= max_speck(first)) nr_clump_range(&first, reach, end, smallest, nullptr, copies);
    return copies;
  }

  void classify_changed(CLUMP_LIST& copies) const {
    for (CLUMP& clump : ClumpRun(copies.front(), copies.back())) {
      for (CLUMPGRP& group : clump.groups) {
        if (!group.choices.empty()) continue;
        group.set_flag(CLUMPGRP_FLAGS::zpx_asked, false);
        langpack.classify_and_prune(group, nullptr, font_, class_mgr, region_);
      }
    }
  }

  // What the rest of the search takes out of the copies is set aside for good only when it leaves the real clumps.
  bool spells(std::u16string_view text, CLUMP_LIST& copies) const {
    // Just the end's copy is left, so the whole range was specks, which suits only a text that is
    // used up.
    if (copies.has_one_member()) return text.empty();
    CLUMP_LIST dropped;
    const auto outcome = NoiseSearch(font_, region_, dropped).read_on(text, *copies.front(), copies.back());
    return outcome && outcome != NoiseMatch::no_match;
  }

  int font_;
  POLY_REGN& region_;
  // Receives the outlines taken out: the region's noise_clumps in the real search, a throwaway
  // list when spells searches the copies.
  CLUMP_LIST& removed_;
};

}  // namespace

CLUMP* remove_missing_outlines(CLUMP_LIST& kept, CLUMP* first, CLUMP* end, POLY_REGN& region, CLUMP_LIST& removed) {
  first = reduce_to_twins(kept.front(), first, end, region, removed);
  // Must come before take_over_choices, which pairs candidates by clump count; destroyed clumps
  // make the old counts stale.
  recount_groups(first, end);
  CLUMP* twin = kept.front();
  for (CLUMP& clump : ClumpRun(first, end)) {
    if (!twin) break;
    take_over_choices(clump, *twin);
    twin = twin->next();
  }
  return first;
}

NoiseMatch CHOP_MGR::nr_for_string(std::u16string_view text, CLUMP*& first, CLUMP* end, int font, POLY_REGN& region) {
  recount_groups(first, end);
  return NoiseSearch(font, region, region.noise_clumps).test_nr_for_string(text, first, end);
}

}  // namespace zelk
