/*
 * Goes through the lines of each region, pairs each with the later line that overlaps it most, and
 * carries out the verdict on the two. Passes repeat while they achieve something, because a repair
 * changes the heights and neighbours that later verdicts depend on. Lines can be deleted or
 * reordered on the way, so every step hands back the line to continue from.
 */
#include "engine/layout/textlines/repair/line_repair.h"

#include <algorithm>
#include <array>

#include "engine/layout/records/region_record.h"
#include "engine/layout/textlines/baselines/baseline_fit.h"
#include "engine/layout/textlines/making/line_merging.h"
#include "engine/layout/textlines/making/row_order.h"
#include "engine/layout/textlines/repair/line_pair_verdict.h"
#include "engine/model/clump/candidate.h"

namespace zelk {
namespace {

// Must come before the verdicts, which read the flags of the choices and the alphanumeric count.
void judge_choices_by_sublines(BK_LINE& line) {
  for (CLUMP& clump : line.clumps) {
    CLUMPGRP* group = clump.groups.front();
    if (!group) continue;
    for (CLASS_CH& choice : group->choices) choice.set_subline_flag(*group);
  }
  line.count_alphanum();
}

bool takes_part(const TEXT_LINE& line) {
  return !line.flag(TEXTLINE_FLAGS::restored) && bk_line(line) && !bk_line(line)->clumps.empty();
}

struct Partner {
  BK_LINE* line = nullptr;
  double overlap = 0;
  PairVerdict verdict;
};

class RegionRepair {
 public:
  explicit RegionRepair(POLY_REGN& region) : region_(region), info_(ensure_bk_regn(region)) {}

  int run() {
    int total = 0;
    do {
      repairs_ = splits_ = 0;
      for (TEXT_LINE* line = region_.textlines.front(); line;) line = repair_line(*line);
      if (repairs_ > 0) {
        info_.compute_line_spacing(region_);
        info_.set_flag(BKREG_SUBLINES_DONE, false);
      }
      // A merge that the refit splits again counts as a split, not a repair. Another pass follows
      // 3 repairs and 1 split, but not 1 and 1.
      total += repairs_;
    } while (repairs_ > splits_);
    return total;
  }

 private:
  using Move = std::pair<const BK_LINE*, const BK_LINE*>;  // Taker and giver.

  // Among the later lines.
  Partner best_partner(BK_LINE& line) const {
    const SizedLine first(line, info_.typical_height);
    Partner best;
    for (TEXT_LINE* later = next_in_list(line.line); later; later = next_in_list(later)) {
      if (!takes_part(*later)) continue;
      const SizedLine second(*bk_line(*later), info_.typical_height);
      if (-line.h_overlap(second.line) > first.xheight + second.xheight) continue;
      const double overlap = line_pair_overlap(first, second);
      // Starting from 0, this drops lines that do not overlap at all, and on a tie the earlier
      // candidate stays.
      if (overlap <= best.overlap) continue;
      const PairVerdict verdict = classify_line_pair(first, second, overlap);
      if (verdict.repair != Repair::none) best = {&second.line, overlap, verdict};
    }
    return best;
  }

  // This and the next two answer the line to go on with.
  TEXT_LINE* repair_line(TEXT_LINE& text_line) {
    const Partner partner = takes_part(text_line) ? best_partner(*bk_line(text_line)) : Partner{};
    // A partner that overlaps a line after it still more is left for that one. If A and B overlap
    // by 6 but B and C by 9, A is passed over and B gets its turn with C.
    if (!partner.line || best_partner(*partner.line).overlap > partner.overlap) return next_in_list(&text_line);
    BK_LINE& line = *bk_line(text_line);
    return partner.verdict.repair == Repair::merge ? merge(line, *partner.line) : move_clumps(line, partner);
  }

  TEXT_LINE* merge(BK_LINE& line, BK_LINE& other) {
    line.merge(other, info_.line_spacing);
    delete_emptied_line(other, line, region_);
    const int splits = refit_merged_line(line, region_);
    // Has to be read before the sort, which may put other lines in between.
    TEXT_LINE* split_off = next_in_list(line.line);
    sort_textlines_into_rows(region_.textlines, info_.skew);

    splits_ += splits;
    if (splits == 0) ++repairs_;
    // An unsplit line is returned itself, to look for a further partner. After one split the pass
    // goes on behind whichever half now comes later; after more it ends.
    if (splits != 1) return splits == 0 ? line.line : nullptr;
    auto later = region_.textlines.last();
    while (later.get() != line.line && later.get() != split_off) --later;
    return later[1];
  }

  TEXT_LINE* move_clumps(BK_LINE& line, const Partner& partner) {
    const auto [repair, second_takes] = partner.verdict;
    BK_LINE& taker = second_takes ? *partner.line : line;
    BK_LINE& giver = second_takes ? line : *partner.line;
    const CLUMP_FLAGS mark = repair == Repair::take_subscripts ? CLUMP_FLAGS::subscript : CLUMP_FLAGS::superscript;
    const int moved =
        repair == Repair::take_punctuation ? taker.steal_punctuation2(giver) : taker.steal_sub_or_super(mark, giver);

    // Fetched before the giver can be deleted, since that may be this very line.
    TEXT_LINE* next = next_in_list(line.line);
    if (moved == 0) return next;
    // Two lines that hand the same clumps back and forth must not keep the passes going.
    if (std::ranges::count(recent_moves_, Move{&giver, &taker}) == 0) ++repairs_;
    // Newest first, and kept from pass to pass. The pointers are only compared, so a line deleted
    // since does no harm here.
    recent_moves_ = {Move{&taker, &giver}, recent_moves_[0]};
    // Indexes move all together and always empty the giver, while punctuation may leave clumps
    // behind.
    if (giver.clumps.empty()) {
      if (next == giver.line) next = next_in_list(next);
      delete_emptied_line(giver, taker, region_);
    }
    return next;
  }

  POLY_REGN& region_;
  BK_REGN& info_;
  int repairs_ = 0;  // In this pass.
  int splits_ = 0;
  std::array<Move, 2> recent_moves_{};
};

}  // namespace

int repair_broken_textlines(POLY_BASE_ILIST& regions) {
  int repairs = 0;
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    // All lines of the region come first, as a verdict looks at both lines of a pair.
    for (BK_LINE& line : bk_lines(region.textlines)) judge_choices_by_sublines(line);
    repairs += RegionRepair(region).run();
  }
  return repairs;
}

}  // namespace zelk
