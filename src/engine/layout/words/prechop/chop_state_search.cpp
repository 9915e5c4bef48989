#include "engine/layout/words/prechop/chop_state_search.h"

#include <algorithm>
#include <array>
#include <limits>
#include <utility>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/region/region.h"
#include "engine/model/choice/choice_order.h"
#include "engine/model/edit/clump_edit.h"
#include "engine/recognition/chop/separation_chopper.h"
#include "engine/recognition/chop/vector/seam_cutting.h"
#include "engine/recognition/classify/registry.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

DOUBLE_THRESHOLD chopsearch_piece_width{"chopsearch_piece_width", 1.85};  // in x-heights; no wider piece is cut off
INT_THRESHOLD chopsearch_state_limit{"chopsearch_state_limit", 500};      // ways of cutting a clump that are tried
INT_THRESHOLD chopsearch_cut_margin{"chopsearch_cut_margin", 4};  // pixels that a cut keeps from the clump's ends

// How much more a cut into clear characters may cost than one that leaves scraps. The best seam of "xx" costs 4 more.
INT_THRESHOLD chopsearch_patience{"chopsearch_patience", 5};

constexpr int no_value = std::numeric_limits<int>::max();
constexpr int seam_value_per_cost = 40;

struct CostStep {
  int above_lp;
  int cost;
};
// The first five stand for probabilities of 0.9, 0.75, 0.5, 0.25 and 0.1.
constexpr CostStep cost_steps[] = {{-3748, 0}, {-10234, 1}, {-24660, 2}, {-49320, 3}, {-81919, 4}, {unset_lp, 16}};
constexpr int unscored_cost = 32;

// What it costs to take the piece for one whole character.
int piece_cost(const CLUMP& piece) {
  const CLUMPGRP& group = *piece.groups.front();
  for (const auto [above_lp, cost] : cost_steps) {
    if (group.joined_lp + group.broken_lp > above_lp) return cost;
  }
  return unscored_cost;
}

// What a piece is to PCC, from the best to the worst.
enum class PieceKind { clear_character, doubtful, scrap };

// A partial segmentation: its own cut, and those of its ancestors.
struct CHOP_STATE : DLIST_PTR {
  CHOP_STATE(CHOP_STATE* parent, CLUMP* clump, int value, CHOP_PT* seam = nullptr)
      : value(value), parent(parent), seam(seam), clump(clump) {}

  int value;  // The cost of the pieces cut off so far; an estimate while there is a seam.
  CHOP_STATE* parent;
  CHOP_PT* seam;             // Proposed, but not cut yet.
  CLUMP* clump;              // What is left to cut; null in a complete segmentation.
  CLUMP* cut_off = nullptr;  // The piece on the right of its own cut.
  POLY_BASE_LIST outlines;
  CLUMP_LIST pieces;
};

using CHOP_STATE_LIST = DLIST<CHOP_STATE>;

class CHOP_STATE_SEARCH {
 public:
  CHOP_STATE_SEARCH(CLUMP& clump, int width, POLY_REGN& region) : region(region), width(width) {
    insert(std::make_unique<CHOP_STATE>(nullptr, &clump, 0));
  }

  // The cheapest complete segmentation, or null. One that leaves scraps gives way to one into clear characters.
  CHOP_STATE* run_chop_search();

 private:
  static constexpr int ring_size = 8;

  CHOP_STATE_LIST& bucket(int above_base) { return queue[(base + above_base) % ring_size]; }
  void insert(std::unique_ptr<CHOP_STATE> state);
  void expand_chop_state(CHOP_STATE& state);
  void propose_cuts(CHOP_STATE& state, int left, int right);
  std::unique_ptr<CHOP_STATE> sepchop_child(CHOP_STATE& state);
  bool cut_pending_seam(CHOP_STATE& state);
  bool take_cut(CHOP_STATE& state, ChopPieces pieces);
  CLUMPGRP& specimen_of(CLUMPGRP& group);
  int read_piece(CLUMP& piece);
  PieceKind kind_of(CLUMP& piece);
  PieceKind worst_piece(const CHOP_STATE& goal);

  POLY_REGN& region;
  int width;  // Of the widest piece that may be cut off.
  int created = 0;
  int open = 0;
  int base = 0;          // The value that the current bucket stands for.
  int bound = no_value;  // The value of the best complete segmentation so far.
  std::vector<CLUMPGRP*> specimens;
  CHOP_STATE_LIST closed;
  // Values are small integers, so a ring of buckets serves as the priority queue.
  std::array<CHOP_STATE_LIST, ring_size> queue;
};

void CHOP_STATE_SEARCH::insert(std::unique_ptr<CHOP_STATE> state) {
  ++created;
  ++open;
  if (!state->clump) bound = std::min(bound, state->value);
  bucket(0).push_front(std::move(state));
}

// Different branches often arrive at the same piece. Its first specimen is read for all of them, and only when a value
// depends on it: most cuts are never followed up, and then nobody asks what was left of the clump.
CLUMPGRP& CHOP_STATE_SEARCH::specimen_of(CLUMPGRP& group) {
  const auto twin = std::ranges::find(specimens, group.box, &CLUMPGRP::box);
  return twin != specimens.end() ? **twin : *specimens.emplace_back(&group);
}

int CHOP_STATE_SEARCH::read_piece(CLUMP& piece) {
  CLUMPGRP& group = *piece.groups.front();
  CLUMPGRP& specimen = specimen_of(group);
  if (specimen.choices.empty()) class_mgr.pre_classify_group(specimen, 0, region);
  if (&specimen != &group) copy_poset(specimen, group);
  langpack.set_preseg_lp(group, region);
  return piece_cost(piece);
}

// False if the state is of no use. No specimen lies in such a state.
bool CHOP_STATE_SEARCH::take_cut(CHOP_STATE& state, ChopPieces pieces) {
  if (!pieces) return false;
  bool has_specimen = false;
  for (CLUMP* piece : {pieces.first, pieces.second}) {
    rebaseline_piece(*piece);
    CLUMPGRP& group = *piece->groups.front();
    has_specimen |= &specimen_of(group) == &group;
  }
  state.value = state.parent->value + read_piece(*pieces.second);
  state.clump = pieces.first;
  state.cut_off = pieces.second;
  return has_specimen || state.value <= bound;
}

std::unique_ptr<CHOP_STATE> CHOP_STATE_SEARCH::sepchop_child(CHOP_STATE& state) {
  const std::optional<ChopProposal> proposal = sep_chop_group(*state.clump->groups.front());
  if (!proposal) return nullptr;
  auto child = std::make_unique<CHOP_STATE>(&state, state.clump, 0);
  if (!take_cut(*child, test_sep_chop_clump(*state.clump, *proposal, child->pieces, child->outlines))) return nullptr;
  return child;
}

bool CHOP_STATE_SEARCH::cut_pending_seam(CHOP_STATE& state) {
  if (!state.seam) return true;
  CHOP_PT_LIST seam;
  copy_seam(*std::exchange(state.seam, nullptr), seam);
  CLUMP& clump = *state.clump;
  return take_cut(state, clump.test_chop(seam, clump.evaluate_italic_vect(), state.pieces, state.outlines));
}

// Only seams whose estimate rivals the best cut so far are cut at once; the others wait for their turn.
void CHOP_STATE_SEARCH::propose_cuts(CHOP_STATE& state, int left, int right) {
  int best = no_value;
  int best_seam_value = 0;
  if (std::unique_ptr<CHOP_STATE> child = sepchop_child(state)) {
    best = child->value;
    insert(std::move(child));
  }
  for (POLY_STEP& outline : only<POLY_STEP>(state.clump->outlines)) {
    outline.chop_pts().sort(sort_chop_val);
    for (CHOP_PT* point : outline.chop_pts().pointers()) {
      if (!starts_seam_within(*point, left, right)) continue;
      const int estimate = state.value + (best_seam_value - point->value) / seam_value_per_cost;
      auto child = std::make_unique<CHOP_STATE>(&state, state.clump, estimate, point);
      if (estimate - 1 <= best) {
        if (!cut_pending_seam(*child)) continue;
        if (child->value < best) {
          best = child->value;
          best_seam_value = point->value;
        }
      }
      insert(std::move(child));
    }
  }
}

void CHOP_STATE_SEARCH::expand_chop_state(CHOP_STATE& state) {
  const I2BOX box = state.clump->box;
  const int left = std::max(box.right - width, box.left + chopsearch_cut_margin);
  const int right = box.right - chopsearch_cut_margin;
  if (left <= right) propose_cuts(state, left, right);

  const int left_whole = state.value + (state.parent ? read_piece(*state.clump) : piece_cost(*state.clump));
  if (left_whole <= bound) insert(std::make_unique<CHOP_STATE>(&state, nullptr, left_whole));
}

// The costs know scraps only as they come from worn print. To them each half of an "x" is a fine bracket, "c" or
// unknown sign, and "2xx" would become "2)oc". PCC has learnt what wrong cuts leave.
PieceKind CHOP_STATE_SEARCH::kind_of(CLUMP& piece) {
  constexpr int max_distance_of_scrap = 5;
  constexpr int max_distance_of_character = 50;  // an "I" between long serifs has 44, and a "D" made of "MX" 87
  const CLASS_CH* by_pcc = piece.groups.front()->first_choice_of(CLASSIFIER_NAME::PCC);
  std::unique_ptr<CLUMPGRP> copy;
  if (!by_pcc) {
    copy = piece.test_join(piece.next());
    class_mgr.pre_classify_group(*copy, 0, region, /*retry=*/true, PRECLASS_PHASE::pcc);
    by_pcc = copy->first_choice_of(CLASSIFIER_NAME::PCC);
  }
  if (!by_pcc) return PieceKind::doubtful;
  if (by_pcc->is_reject()) return by_pcc->distance <= max_distance_of_scrap ? PieceKind::scrap : PieceKind::doubtful;
  // A speck that was cut off may pass for a stop.
  const bool is_clear = by_pcc->distance <= max_distance_of_character && ChrUIsAlNum(by_pcc->get_ch());
  return is_clear ? PieceKind::clear_character : PieceKind::doubtful;
}

PieceKind CHOP_STATE_SEARCH::worst_piece(const CHOP_STATE& goal) {
  const bool is_whole = !goal.parent->parent;
  if (is_whole) return PieceKind::doubtful;
  PieceKind worst = kind_of(*goal.parent->clump);
  for (const CHOP_STATE* cut = goal.parent; cut->parent; cut = cut->parent) {
    worst = std::max(worst, kind_of(*cut->cut_off));
  }
  return worst;
}

CHOP_STATE* CHOP_STATE_SEARCH::run_chop_search() {
  CHOP_STATE* with_scraps = nullptr;
  while (open > 0) {
    while (bucket(0).empty()) ++base;
    if (with_scraps && base > with_scraps->value + chopsearch_patience) break;
    std::unique_ptr<CHOP_STATE> state = bucket(0).pop_front();
    --open;
    if (state->value <= base && !cut_pending_seam(*state)) continue;
    if (const int excess = state->value - base; excess > 0) {
      bucket(std::min(excess, ring_size - 1)).push_back(std::move(state));
      ++open;
      continue;
    }

    CHOP_STATE* const settled = closed.push_back(std::move(state));
    if (!settled->clump) {
      const PieceKind worst = worst_piece(*settled);
      if (worst == PieceKind::clear_character || (!with_scraps && worst == PieceKind::doubtful)) return settled;
      if (!with_scraps) with_scraps = settled;
      bound = no_value;
      continue;
    }
    if (created < chopsearch_state_limit) expand_chop_state(*settled);
  }
  return with_scraps;
}

}  // namespace

bool starts_seam_within(const CHOP_PT& lower_end, int left, int right) {
  if (!starts_seam(lower_end)) return false;
  const auto inside = [&](const CHOP_PT* point) { return point && left <= point->pos.x && point->pos.x <= right; };
  for (const CHOP_PT* point = &lower_end; point; point = point->partner->next_chop) {
    if (!inside(point) || !inside(point->partner)) return false;
  }
  return true;
}

void rebaseline_piece(CLUMP& piece) {
  if (!piece.line) return;
  const int shift = static_cast<int>(piece.line->baseline.evaluate(piece.box.left) - piece.sublines.baseline + 0.5);
  piece.sublines = piece.sublines.shifted(shift);
}

bool chop_by_state_search(CLUMP_IT& at, POLY_REGN& region) {
  if (at->groups.empty()) return false;
  CHOP_STATE_SEARCH search(*at, static_cast<int>(region.xheight * chopsearch_piece_width + 0.5), region);
  const CHOP_STATE* goal = search.run_chop_search();
  if (!goal || !goal->parent->parent) return false;

  // Each cut replaces a piece of the cut before it, and the first of all replaces the clump.
  CHOP_STATE* cut = goal->parent;
  for (; cut->parent->parent; cut = cut->parent) {
    CLUMP_IT piece = cut->parent->pieces.at(cut->parent->clump);
    make_chop_permanent(cut->pieces, cut->outlines, piece, cut->parent->outlines, nullptr);
  }
  make_chop_permanent(cut->pieces, cut->outlines, at, region.children, &region);
  return true;
}

}  // namespace zelk
