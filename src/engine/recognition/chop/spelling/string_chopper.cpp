// Searches, depth first, for cuts and joins that make a run of clumps spell a given text. Cuts are tried on copies and
// carried over only once the rest of the text has been matched, so a failure leaves no trace.

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/region/region.h"
#include "engine/model/clump/lattice_choices.h"
#include "engine/model/edit/clump_edit.h"
#include "engine/model/edit/group_order.h"
#include "engine/recognition/chop/chop_manager.h"
#include "engine/recognition/chop/separation_chopper.h"
#include "engine/recognition/chop/spelling/group_lookup.h"
#include "engine/recognition/chop/vector/seam_cutting.h"
#include "engine/recognition/classify/registry.h"
#include "engine/recognition/langpack/language_pack.h"

namespace zelk {
namespace {

// A run of clumps with the lists that own them and their outlines: the region's, or those of a copy.
struct Range {
  CLUMP* first;
  CLUMP* end;
  CLUMP_LIST& clumps;
  POLY_BASE_LIST& outlines;

  Range from(CLUMP* clump) const { return {clump, end, clumps, outlines}; }
};

struct RangeCopy {
  explicit RangeCopy(const Range& range) {
    copy_clump_range(range.first, range.end, clumps, outlines);
    twins = clumps.pointers();
  }

  Range range() { return {clumps.front(), clumps.back(), clumps, outlines}; }

  POLY_BASE_LIST outlines;
  CLUMP_LIST clumps;
  std::vector<CLUMP*> twins;  // for each clump of the original, and its end, the first piece of its copy
};

struct TrialCut {
  POLY_BASE_LIST outlines;
  CLUMP_LIST clumps;
  ChopPieces pieces;
};

// Makes the range what its copy has become.
void carry_over(RangeCopy& copy, const Range& range) {
  CLUMP* real = range.first;
  for (CLUMP* twin : copy.twins) twin->real_clump = std::exchange(real, real ? real->next() : nullptr);

  CLUMP_IT real_it = range.clumps.at(range.first);
  CLUMP_IT copy_it = copy.clumps.begin();
  for (std::size_t i = 1; i < copy.twins.size(); ++i) {
    real_it->transfer_chop_info(real_it, copy_it, copy.twins[i], range.outlines);
  }
  recount_groups(range.first, range.end);
}

bool can_be_cut(const CLUMP& clump) {
  const auto* outline = outline_cast<POLY_STEP>(clump.first_outline());
  return outline && (!clump.outlines.has_one_member() || !outline->chop_pts().empty());
}

class StringSearch {
 public:
  StringSearch(int font, POLY_REGN& region) : font_(font), region_(region) {}

  bool test_for_string(std::u16string_view text, const Range& range) const {
    if (range.first == range.end || text.empty()) return range.first == range.end && text.empty();
    if (text.size() == 1) return try_group(text, range, range.end);
    if (try_cuts(text, range)) return true;
    for (CLUMP& last : ClumpRun(range.first, range.end)) {
      if (try_group(text, range, last.next())) return true;
    }
    return false;
  }

 private:
  void classify(CLUMPGRP& group) const {
    class_mgr.main_classify_group(group, font_, region_);
    langpack.create_comb_chs(group, font_, LANGPACK::combiner_for_group(group), region_);
  }

  void classify_and_score(CLUMPGRP& group) const {
    classify(group);
    langpack.set_autoseg_lp(group, region_);
  }

  // The first choice that begins the text and lets `rest` spell what remains. It gets a combined choice if it has none.
  bool match(CLUMPGRP& group, std::u16string_view text, const Range& rest) const {
    // A string is listed both raw and combined, and searching on from each would double the work at every character.
    std::vector<int> tried_lengths;
    for (const CLASS_CH& choice : group.choices) {
      const int length = matched_length(choice, text);
      if (length == 0 || std::ranges::count(tried_lengths, length) > 0) continue;
      tried_lengths.push_back(length);
      if (!test_for_string(text.substr(length), rest)) continue;
      if (!choice.is_log_prob()) langpack.create_missing_comb_ch(choice, group, region_);
      return true;
    }
    return false;
  }

  // Reads the clumps before `boundary` as one candidate.
  bool try_group(std::u16string_view text, const Range& range, CLUMP* boundary) const {
    CLUMPGRP* group = group_between(*range.first, boundary);
    std::unique_ptr<CLUMPGRP> trial = group ? nullptr : range.first->test_join(boundary);
    if (trial) group = trial.get();
    if (!group) return false;

    const bool is_new = !group->flag(CLUMPGRP_FLAGS::classified);
    if (is_new) classify(*group);
    if (!match(*group, text, range.from(boundary))) return false;
    if (trial) range.first->groups.push_back(std::move(trial))->set_end(boundary);
    if (is_new) langpack.set_autoseg_lp(*group, region_);
    return true;
  }

  // Ends the first character at a new cut, in each clump in turn.
  bool try_cuts(std::u16string_view text, const Range& range) const {
    if (std::ranges::none_of(ClumpRun(range.first, range.end), can_be_cut)) return false;
    RangeCopy copy(range);
    for (std::size_t i = 0; i + 1 < copy.twins.size(); ++i) {
      CLUMP* boundary = try_separation(text, copy, i);
      if (!boundary) boundary = try_seams(text, copy, i);
      if (!boundary) continue;
      carry_over(copy, range);
      langpack.set_autoseg_lp(*group_between(*range.first, boundary), region_);
      return true;
    }
    return false;
  }

  // These three answer the second piece of the cut that worked, or null.

  CLUMP* try_separation(std::u16string_view text, RangeCopy& copy, std::size_t index) const {
    CLUMP& clump = *copy.twins[index];
    CLUMPGRP* alone = clump.single_group();
    const std::optional<ChopProposal> proposal = alone ? sep_chop_group(*alone) : std::nullopt;
    if (!proposal) return nullptr;
    TrialCut cut;
    cut.pieces = test_sep_chop_clump(clump, *proposal, cut.clumps, cut.outlines);
    return tfs_try_chop(text, copy, index, cut);
  }

  CLUMP* try_seams(std::u16string_view text, RangeCopy& copy, std::size_t index) const {
    CLUMP& clump = *copy.twins[index];
    for (POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) {
      outline.chop_pts().sort(sort_chop_val);
      for (CHOP_PT& point : outline.chop_pts()) {
        if (!starts_seam(point)) continue;
        CHOP_PT_LIST seam;
        copy_seam(point, seam);
        TrialCut cut;
        cut.pieces = clump.test_chop(seam, clump.evaluate_italic_vect(), cut.clumps, cut.outlines);
        if (CLUMP* boundary = tfs_try_chop(text, copy, index, cut)) return boundary;
      }
    }
    return nullptr;
  }

  CLUMP* tfs_try_chop(std::u16string_view text, RangeCopy& copy, std::size_t index, TrialCut& cut) const {
    if (!cut.pieces) return nullptr;
    const auto [left, right] = cut.pieces;
    CLUMP* const follower = copy.twins[index + 1];
    right->single_group()->set_end(follower);
    cut.clumps.pop_back();
    std::unique_ptr<CLUMP> whole = take_from_list(copy.twins[index]);
    copy.clumps.at(follower).insert_list(cut.clumps);

    CLUMP& first = *copy.clumps.front();
    std::unique_ptr<CLUMPGRP> joined = &first == left ? nullptr : first.test_join(right);
    CLUMPGRP* leading = &first == left ? left->single_group() : joined.get();
    if (leading) classify(*leading);
    if (!leading || !match(*leading, text, copy.range().from(right))) {
      copy.clumps.erase(left);
      copy.clumps.erase(right);
      copy.clumps.at(follower).insert_before(std::move(whole));
      return nullptr;
    }

    whole->groups.clear();
    classify_and_score(*right->single_group());
    if (joined) {
      classify_and_score(*left->single_group());
      first.groups.push_back(std::move(joined))->set_end(right);
    }
    redirect_endings(whole->ending_groups(), left);
    copy.twins[index] = left;
    copy.outlines.splice_back(cut.outlines);
    return right;
  }

  int font_;
  POLY_REGN& region_;
};

}  // namespace

bool CHOP_MGR::chop_for_string(std::u16string_view text, CLUMP* first, CLUMP* end, int font, POLY_REGN& region) {
  if (!end) return false;
  recount_groups(first, end);
  const bool spelt = StringSearch(font, region).test_for_string(text, {first, end, region.clumps, region.children});
  for (CLUMP& clump : ClumpRun(first, end)) LANGPACK::sort_groups_by_prob(clump.groups);
  return spelt;
}

}  // namespace zelk
