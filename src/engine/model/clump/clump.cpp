// The life of a clump: making, copying and merging, its outlines and its attributes.

#include "engine/model/clump/clump.h"

#include <algorithm>
#include <cstdlib>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/region/region.h"
#include "engine/model/clump/candidate.h"
#include "engine/model/clump/clump_pair.h"

namespace zelk {
namespace {

// Bounds the walk from a candidate's start to its end in the integrity check. An end further away
// than this counts as wrongly listed.
constexpr int longest_checked_run = 99;

// A copy that belongs to nobody yet, with copies of the candidates.
std::unique_ptr<CLUMP> copy_without_outlines(const CLUMP& source) {
  // The copy constructor takes the traits only, so outlines and pair stay behind. The copied
  // candidates get the new clump as their start but have no end, and so are listed in no
  // ending_groups().
  auto copy = std::make_unique<CLUMP>(source);
  copy->blocking_line = nullptr;
  copy->line = nullptr;
  copy->real_clump = nullptr;
  for (const CLUMPGRP& group : source.groups) copy->groups.emplace_back(group)->start = copy.get();
  return copy;
}

// The search begins after the start, so a candidate that ends at its own start fails. The end is
// looked up by address first, and is dereferenced only once it has been found in the run.
bool is_listed_at_end(const CLUMPGRP& group) {
  return !group.end || (ClumpRun(group.start->next(), nullptr, longest_checked_run).contains(group.end) &&
                        group.end->ending_groups().contains(&group));
}

bool is_listed_at_start(const CLUMPGRP& group) { return group.start->groups.contains(&group); }

}  // namespace

CLUMP::CLUMP() = default;

// The outline must not be null. Shape and both flags are read from this first outline alone.
CLUMP::CLUMP(POLY_BASE* outline) {
  add_outline(outline);
  shape_ = outline->shape_metric();
  set_flag(CLUMP_FLAGS::inverse, outline->is_hole());
  set_flag(CLUMP_FLAGS::nil_sign, outline->custom_flag(POLY_CUSTOM::nil_sign));
}

// The copy is in no list, and has neither the outlines nor the candidates of the other.
CLUMP::CLUMP(const CLUMP& other) : DLIST_PTR(), ClumpTraits(other) {}

CLUMP& CLUMP::operator=(const CLUMP& other) {
  ClumpTraits::operator=(other);
  cut_value = 0;
  delete pair;
  // The destructor of CLUMP2 clears the pointer in both partners, so `pair` is null afterwards and
  // the partner cannot delete it again.
  return *this;
}

CLUMP::~CLUMP() {
  delete pair;
  // These candidates belong to their start clumps and may live on. Clearing listed_at_ keeps their
  // later set_end from reaching into this dead clump. `end` is cleared only if it points here, as
  // in a trial join it may differ.
  for (CLUMPGRP& group : ending_groups_) {
    group.listed_at_ = nullptr;
    if (group.end == this) group.end = nullptr;
  }
}

// The twins belong to `owner`, and the copy merely points to them, so `owner` must outlive its
// use. Only POLY_STEP outlines are copied, whereas the box is taken over as it stands.
std::unique_ptr<CLUMP> CLUMP::deep_copy(POLY_BASE_LIST& owner) {
  std::unique_ptr<CLUMP> copy = copy_without_outlines(*this);
  for (POLY_STEP& outline : only<POLY_STEP>(outlines)) {
    auto twin = std::make_unique<POLY_STEP>();
    *twin = outline;
    outline.demap_chops();
    twin->set_parent(nullptr);
    copy->outlines.push_back(owner.push_back(std::move(twin)));
  }
  copy->box = box;
  return copy;
}

// The copy shares its outlines with this clump, and its box covers only those that were kept. With
// a min_area of 10, an outline of area -12 stays and one of exactly 10 is dropped.
std::unique_ptr<CLUMP> CLUMP::shallow_copy(const POLY_BASE* leave_out, int min_area) const {
  std::unique_ptr<CLUMP> copy = copy_without_outlines(*this);
  for (POLY_BASE& outline : outlines) {
    if (&outline != leave_out && std::abs(outline.two_level_area()) > min_area) copy->add_outline(&outline);
  }
  return copy;
}

CLUMPGRP* CLUMP::single_group() const { return CLUMPGRP::single_group(groups); }

CLASS_CH* CLUMP::first_choice() const {
  return groups.empty() ? nullptr : const_cast<CLASS_CH*>(groups.front()->choices.front());
}

char16_t CLUMP::first_char() const { return groups.empty() ? null_char : groups.front()->first_char(); }

void CLUMP::add_outline(POLY_BASE* outline) {
  outlines.push_back(outline);
  recompute_box();
}

void CLUMP::add_outlines(POLY_BASE_ILIST& list) {
  outlines.splice_back(list);
  recompute_box();
}

// The list keeps its outlines, and the clump only gets pointers to them.
void CLUMP::add_outlines(POLY_BASE_LIST& list) {
  for (POLY_BASE& outline : list) outlines.push_back(&outline);
  recompute_box();
}

void CLUMP::recompute_box() {
  // Starting from an empty box lets it shrink as well as grow. Without outlines it stays empty.
  box = {};
  for (const POLY_BASE& outline : outlines) box |= outline.box;
  forget_slant();
}

void CLUMP::add_clump(std::unique_ptr<CLUMP> other) {
  line_vote = std::max(line_vote, other->line_vote);
  hline_vote = std::max(hline_vote, other->hline_vote);
  letter_index = std::max(letter_index, other->letter_index);
  outlines.splice_back(other->outlines);
  box |= other->box;
  // Candidates that start here were made for the clump before the merge, so they are destroyed.
  // Those of `other` go with it at the end of this method, when its destructor also detaches the
  // candidates that ended there.
  groups.clear();
  forget_slant();
  // These three flags survive only if both clumps had them. The remaining flags stay as they were
  // in this clump.
  flags.copy({CLUMP_FLAGS::row_repeat, CLUMP_FLAGS::row_repeat_run, CLUMP_FLAGS::nil_sign}, flags & other->flags);
  if (sublines.baseline == Sublines::unset) sublines = other->sublines;
}

void CLUMP::move_region(POLY_REGN& to) {
  // Each outline leaves the list that owns it and becomes a child of the region.
  for (POLY_BASE& outline : outlines) to.add_child(take_from_list(&outline));
}

void CLUMP::rotate_right(I2COORD frame) {
  box.rotate_right(frame);
  // Mirroring swaps the edges, so the old bottom makes the new top. With frame.y at 1000, a band
  // from 100 to 140 becomes 860 to 900. The new bottom is worked out before band_top is
  // overwritten.
  band_top = frame.y - std::exchange(band_bottom, frame.y - band_top);
}

void CLUMP::rotate_left(I2COORD frame) {
  box.rotate_left(frame);
  band_top = frame.x - std::exchange(band_bottom, frame.x - band_top);
}

void CLUMP::reset_pparse_flags() {
  using enum CLUMP_FLAGS;
  flags.clear({line_above, similar_line_above, line_below, similar_line_below, descender});
}

CLUMP_DIR CLUMP::text_direction() const {
  // This flag outranks vertical_text. With neither set, the text counts as horizontal.
  if (flag(CLUMP_FLAGS::no_direction)) return CLUMP_DIR::undecided;
  return flag(CLUMP_FLAGS::vertical_text) ? CLUMP_DIR::vertical : CLUMP_DIR::horizontal;
}

void CLUMP::set_space(CLUMP_SPACE space) {
  // Only one earlier value is kept, so a second call loses the one before it.
  old_space_ = std::exchange(space_, space);
  shape_ = POLY_SHAPE::ragged;
}

bool CLUMP::set_sublines(const Sublines& lines) {
  // Equal lines leave the slant alone, and the result tells the caller that nothing changed.
  if (lines == sublines) return false;
  sublines = lines;
  forget_slant();
  return true;
}

bool CLUMP::update_sublines(const TEXT_LINE& text_line) {
  // The text line's baseline is taken at the clump's left edge, and one whole-number shift is
  // applied to the sublines together.
  const int shift = static_cast<int>(text_line.baseline.evaluate(box.left) - sublines.baseline + 0.5);
  return set_sublines(sublines.shifted(shift));
}

bool ClumpRun::contains(const CLUMP* wanted) const {
  // Compares addresses only, so `wanted` may be null or stale.
  return std::ranges::any_of(*this, [&](const CLUMP& clump) { return &clump == wanted; });
}

CLUMP2& CLUMP2::link(CLUMP& clump, CLUMP& transposed) {
  // Both clumps share one object, and whichever is destroyed first deletes it. Neither may have a
  // pair yet: the old one would be lost, and its destructor would clear the new pointers.
  clump.pair = transposed.pair = new CLUMP2(clump, transposed);
  return *clump.pair;
}

CLUMP2::~CLUMP2() { clump->pair = transposed->pair = nullptr; }

bool assert_integrity(CLUMP* first, const CLUMP* end) {
  // Checks both directions: each candidate that starts here must be known to its end, and each
  // that ends here to its start. During a trial join, where `end` differs from listed_at_, this
  // can fail.
  return std::ranges::all_of(ClumpRun(first, end), [](const CLUMP& clump) {
    return std::ranges::all_of(clump.groups, is_listed_at_end) &&
           std::ranges::all_of(clump.ending_groups(), is_listed_at_start);
  });
}

}  // namespace zelk
