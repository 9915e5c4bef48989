// Splits a clump in two, at once or as a trial on copies, and keeps the candidates around it consistent.

#include <unordered_set>
#include <utility>
#include <vector>

#include "engine/geometry/cutting/outline_cutter.h"
#include "engine/geometry/region/region.h"
#include "engine/model/edit/clump_edit.h"
#include "engine/model/edit/group_order.h"
#include "engine/model/edit/rule_pieces.h"

namespace zelk {
namespace {

struct Sides {
  POLY_BASE_LIST first;
  POLY_BASE_LIST second;
};

// Each outline is cut by itself, and its parts join the two sides in turn. The lists returned own
// the parts, which have to be given a new owner.
Sides cut_along(CHOP_PT_LIST& seam, POLY_BASE_LIST outlines, I2COORD slant) {
  Sides sides;
  while (!outlines.empty()) {
    Sides own;
    if (chop_pt_outline(outlines.pop_front(), seam, slant, own.first, own.second)) {
      for (CHOP_PT& point : seam) point.outline = nullptr;  // cutting has deleted it
    }
    sides.first.splice_back(own.first);
    sides.second.splice_back(own.second);
  }
  return sides;
}

// Out of the clump and out of the list that owns them.
POLY_BASE_LIST take_outlines(CLUMP& clump) {
  // Comes first, because the search for the rule lines climbs the parents and needs the outlines
  // still in their tree.
  for (POLY_BASE& outline : clump.outlines) forget_rule_pieces(outline);
  POLY_BASE_LIST taken;
  while (POLY_BASE* outline = clump.outlines.pop_front()) taken.push_back(take_from_list(outline));
  return taken;
}

// Changes who owns the outlines; the clump's own list of pointers stays as it is. The parent is
// set anew because copies made for a trial have none.
void rehome_outlines(const CLUMP& clump, POLY_BASE_LIST& owner, POLY_BASE* parent) {
  for (POLY_BASE& outline : clump.outlines) owner.push_back(take_from_list(&outline))->set_parent(parent);
}

void make_piece_group(CLUMP& piece, CLUMP* end) {
  CLUMPGRP* group = piece.make_clumpgrp(end);
  group->count_chops();
  group->set_flag(CLUMPGRP_FLAGS::chopped);
}

// Other seams that run through the point end with it.
void erase_chop_point(CHOP_PT* doomed, POLY_STEP& tree) {
  for_each_in_tree(tree, [&](POLY_BASE& node) {
    for (CHOP_PT& point : node.as<POLY_STEP>()->chop_pts()) {
      if (point.partner != doomed && point.next_chop != doomed) continue;
      if (point.partner == doomed) point.partner = nullptr;
      if (point.next_chop == doomed) point.next_chop = nullptr;
      point.set_flag(CHOP_FLAGS::dead);
    }
  });
  // Comes last, when no other point of the tree refers to it any more.
  take_from_list(doomed);
}

// The points of the seam take the place of their counterparts on the copy.
std::unique_ptr<POLY_STEP> copy_for_seam(POLY_STEP& outline, CHOP_PT_LIST& seam) {
  auto twin = std::make_unique<POLY_STEP>();
  *twin = outline;
  for (CHOP_PT& point : seam) {
    CHOP_PT* source = point.copy;
    // The whole seam is offered for every outline of the clump, so points without a counterpart on
    // this copy are passed over.
    if (!source || !source->copy) continue;
    point.outline = source->copy->outline;
    // The outline is read before this, as the counterpart goes away here. The link to it is
    // cleared in the same step.
    erase_chop_point(std::exchange(source->copy, nullptr), *twin);
  }
  outline.demap_chops();
  twin->set_parent(nullptr);
  return twin;
}

// Gives the pieces of a trial cut something to be judged next to. It has all answers of the clump it stands for: the
// first classifier knows few Cyrillic letters, and beside a reject any piece seems broken. "также" would become
// "таюке".
std::unique_ptr<CLUMP> stand_in_for(const CLUMP* clump) {
  auto copy = clump ? std::make_unique<CLUMP>(*clump) : std::make_unique<CLUMP>();
  if (clump) copy->box = clump->box;
  CLUMPGRP* group = copy->make_clumpgrp();
  if (const CLUMPGRP* model = clump ? clump->groups.front() : nullptr) copy_poset(*model, *group);
  return copy;
}

// Groups made on scratch clumps may end at a copy. Where that copy stands for a real clump, the
// group is led there; other ends stay.
void end_at_real_clump(CLUMPGRP& group) {
  if (group.end && group.end->real_clump) group.set_end(group.end->real_clump);
}

bool has_group_to(const CLUMP& clump, const CLUMP* end) {
  return std::ranges::any_of(clump.groups, [&](const CLUMPGRP& group) { return group.end == end; });
}

}  // namespace

// Rule lines point to their pieces without owning them, so a piece has to be struck off before it
// is cut or deleted. The lines may sit on any region of the tree, hence the climb to the root and
// the walk through all of it.
void forget_rule_pieces(POLY_BASE& outline) {
  for_each_in_tree(outline, [&](POLY_BASE& piece) {
    if (!piece.flag(POLY_FLAGS::rule_piece)) return;
    POLY_BASE* root = &outline;
    while (root->parent) root = root->parent;
    for_each_in_tree(*root, [&](POLY_BASE& node) {
      POLY_REGN* region = node.as<POLY_REGN>();
      if (!region) return;
      for (RULE_LINE& line : region->lines) line.members.erase(&piece);
    });
  });
}

// For pieces that are already gone and can't be asked for their parents. What is still in the tree
// and flagged is collected, and members not among it are dropped; they are compared by address
// only.
void forget_lost_rule_pieces(POLY_BASE_LIST& tree) {
  std::vector<RULE_LINE*> lines;
  std::unordered_set<const POLY_BASE*> pieces;
  for (POLY_BASE& root : tree) {
    for_each_in_tree(root, [&](POLY_BASE& node) {
      if (node.flag(POLY_FLAGS::rule_piece)) pieces.insert(&node);
      if (POLY_REGN* region = node.as<POLY_REGN>()) {
        for (RULE_LINE& line : region->lines) lines.push_back(&line);
      }
    });
  }
  // Waits for the end of the walk, since a line can be met before its pieces.
  for (RULE_LINE* line : lines) {
    line->members.erase_if([&](const POLY_BASE& member) { return !pieces.contains(&member); });
  }
}

// Leaves the clump without outlines. Until share_out hands them on, the two lists are their only
// owners.
void CLUMP::slice(I2COORD start, I2COORD direction, I2COORD side, POLY_BASE_LIST& first, POLY_BASE_LIST& second) {
  for (POLY_BASE_LIST taken = take_outlines(*this); !taken.empty();) {
    Sides own;
    chop_outline(taken.pop_front(), start, direction, side, own.first, own.second);
    first.splice_back(own.first);
    second.splice_back(own.second);
  }
}

std::unique_ptr<CLUMP> CLUMP::share_out(POLY_BASE_LIST& first, POLY_BASE_LIST& second, POLY_BASE& parent) {
  // If all ink fell on the second side, it goes to this clump, so a cut that separates nothing
  // returns null and leaves the clump its ink.
  if (first.empty()) first.splice_back(second);
  // The clump notes its outlines before the parent takes them over from the list.
  add_outlines(first);
  parent.add_children(first);
  if (second.empty()) return nullptr;
  auto piece = std::make_unique<CLUMP>(*this);
  piece->add_outlines(second);
  parent.add_children(second);
  return piece;
}

std::unique_ptr<CLUMP> CLUMP::chop(I2COORD start, I2COORD direction, I2COORD side, POLY_BASE& parent) {
  POLY_BASE_LIST first;
  POLY_BASE_LIST second;
  slice(start, direction, side, first, second);
  return share_out(first, second, parent);
}

CLUMP* CLUMP::chop(I2COORD start, I2COORD direction, I2COORD side, CLUMP_IT& it, POLY_BASE& parent) {
  std::unique_ptr<CLUMP> piece = chop(start, direction, side, parent);
  return piece ? chop2(std::move(piece), it) : nullptr;
}

CLUMP* CLUMP::chop(CHOP_PT_LIST& seam, I2COORD slant, CLUMP_IT& it, POLY_BASE& parent) {
  const int value = seam.front()->value;  // the cutter overwrites it
  auto [first, second] = cut_along(seam, take_outlines(*this), slant);
  std::unique_ptr<CLUMP> piece = share_out(first, second, parent);
  assert_mutuals(*this);
  if (!piece) return nullptr;
  assert_mutuals(*piece);
  piece->cut_value = saturated_byte(value);
  return chop2(std::move(piece), it);
}

// The iterator must stand at this clump, so that the piece lands right behind it and next() below
// gives the proper end for both new groups.
CLUMP* CLUMP::chop2(std::unique_ptr<CLUMP> piece, CLUMP_IT& it) {
  CLUMP* second = it.append(std::move(piece));
  for (CLUMP* part : {this, second}) {
    // Groups that ran over the clump now cover one more: a count of 2 becomes 3.
    for (CLUMPGRP& group : part->groups) ++group.clump_count;
    make_piece_group(*part, part->next());
  }
  // Copied before the right side is marked below. Otherwise the second piece would always count as
  // cut on its right too.
  second->cut_sides_ = cut_sides_ | CLUMP_CHOP::left;
  cut_sides_.set(CLUMP_CHOP::right);
  return second;
}

// Moves the given outline and those after it to a new clump. No outline is cut and none changes
// its owner.
CLUMP* CLUMP::separate(const POLY_BASE* outline, CLUMP_IT& it) {
  auto piece = std::make_unique<CLUMP>(*this);
  POLY_BASE_ILIST moved = outlines.extract(outlines.at(outline), outlines.end());
  piece->add_outlines(moved);
  recompute_box();
  return chop2(std::move(piece), it);
}

// Cuts copies, so the clump keeps its outlines; the points of the seam, however, now refer to the
// copies.
ChopPieces CLUMP::test_chop(CHOP_PT_LIST& seam, I2COORD slant, CLUMP_LIST& scratch_clumps,
                            POLY_BASE_LIST& scratch_outlines) {
  assert_mutuals(*this);
  const int value = seam.front()->value;
  POLY_BASE_LIST copies;
  for (POLY_STEP& outline : only<POLY_STEP>(outlines)) copies.push_back(copy_for_seam(outline, seam));
  auto [first, second] = cut_along(seam, std::move(copies), slant);
  // The seam separated nothing. The scratch lists are still untouched, and the copies end with the
  // local lists.
  if (first.empty() || second.empty()) return {};
  const ChopPieces pieces = test_chop2(first, second, scratch_clumps, scratch_outlines);
  pieces.second->cut_value = saturated_byte(value);
  return pieces;
}

ChopPieces CLUMP::test_chop2(POLY_BASE_LIST& first, POLY_BASE_LIST& second, CLUMP_LIST& scratch_clumps,
                             POLY_BASE_LIST& scratch_outlines) {
  const auto make_piece = [&](POLY_BASE_LIST& ink) {
    CLUMP* piece = scratch_clumps.emplace_back(*this);
    piece->add_outlines(ink);
    scratch_outlines.splice_back(ink);
    assert_mutuals(*piece);
    return piece;
  };
  const ChopPieces pieces{make_piece(first), make_piece(second)};
  pieces.first->cut_from_ = this;
  make_piece_group(*pieces.first, pieces.second);
  make_piece_group(*pieces.second, scratch_clumps.push_back(stand_in_for(next())));
  return pieces;
}

void make_chop_permanent(CLUMP_LIST& scratch_clumps, POLY_BASE_LIST& scratch_outlines, CLUMP_IT& it,
                         POLY_BASE_LIST& region_outlines, POLY_REGN* region) {
  CLUMP& whole = *it;
  CLUMP* const first_piece = scratch_clumps.front();
  // Until now this named the whole clump, which is about to be erased.
  first_piece->cut_from_ = whole.cut_from_;
  redirect_endings(whole.ending_groups_, first_piece);

  // Word breaking may have cut the clump off from its follower, and then the last piece is cut off too.
  CLUMP* const follower = whole.next();
  const bool linked = follower && !follower->ending_groups_.empty();
  redirect_endings(scratch_clumps.pop_back()->ending_groups_, linked ? follower : nullptr);

  // The list returned is dropped, and the old outlines with it. This has to precede the erasure,
  // which takes away the clump that lists them.
  take_outlines(whole);
  it.erase();
  it.insert_list(scratch_clumps);
  it.set_at(first_piece);
  for (POLY_BASE& outline : scratch_outlines) outline.set_parent(region);
  region_outlines.splice_back(scratch_outlines);
}

void CLUMP::transfer_chop_info(CLUMP_IT& real_it, CLUMP_IT& scratch_it, const CLUMP* scratch_end,
                               POLY_BASE_LIST& real_outlines) {
  // The twin stays in the scratch list and gives up only outlines and groups. The pieces behind it
  // move over whole.
  CLUMP& twin = *scratch_it++;
  // Read now, because the clump's old outlines are taken away further down.
  POLY_BASE* const parent = outlines.empty() ? nullptr : first_outline()->parent;
  int pieces_added = 0;
  for (; scratch_it && scratch_it.get() != scratch_end; ++pieces_added) {
    CLUMP* piece = real_it.append(scratch_it.remove());
    rehome_outlines(*piece, real_outlines, parent);
    for (CLUMPGRP& group : piece->groups) end_at_real_clump(group);
  }
  ++real_it;

  // Without new pieces the clump keeps its own outlines, and only the groups of the twin are
  // merged.
  if (pieces_added > 0) {
    take_outlines(*this);
    rehome_outlines(twin, real_outlines, parent);
    add_outlines(twin.outlines);
    for (CLUMPGRP& group : groups) group.clump_count += pieces_added;
  }
  while (std::unique_ptr<CLUMPGRP> group = twin.groups.pop_front()) {
    group->start = this;
    // Must precede the comparison, since an end still at a scratch clump would match no group
    // here. A group over a stretch that already has one is dropped.
    end_at_real_clump(*group);
    if (!has_group_to(*this, group->end)) insert_by_clump_count(std::move(group), groups);
  }
}

}  // namespace zelk
