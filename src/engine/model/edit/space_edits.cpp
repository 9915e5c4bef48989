// The edits of a region's clumps, breaks and words that make and remove spaces.

#include "engine/model/edit/space_edits.h"

#include <algorithm>
#include <memory>
#include <string_view>
#include <utility>

#include "engine/geometry/region/region.h"
#include "engine/model/font/font_manager.h"
#include "engine/model/word/word_group.h"
#include "engine/model/word/word_path.h"

namespace zelk {
namespace {

void mark_changed(WORDGRP& word) { word.set_flag(WORDGRP_FLAGS::changed); }

// Path entries are cleared while the word still exists, so that none is left pointing to a deleted
// one.
void delete_word(WORDGRP* word, POLY_REGN& region) {
  replace_path_word(region, word, nullptr);
  take_from_list(word);
}

// Starts from an empty box, because after a split the break covers less than before and a union
// with the old box could not shrink.
void measure(WORDBRK& run) {
  run.box = {};
  for (const CLUMP& clump : run.clumps()) run.box |= clump.box;
}

CLUMP* insert_space_before(CLUMP& following, CLUMP_SPACE space, POLY_REGN& region) {
  // The list is taken before the insertion. These candidates lie wholly before the gap and must
  // end at it, while those that cross it are parked later by `park_overreaching_groups`.
  const std::vector<CLUMPGRP*> ending = following.ending_groups().pointers();
  CLUMP* gap = region.clumps.at(&following).insert(following.previous()->space_clump(&following, space));
  gap->line = following.line;
  gap->set_space(CLUMP_SPACE::none);  // so that old_space tells that it is new
  gap->set_space(space);
  for (CLUMPGRP* group : ending) group->set_end(gap);
  return gap;
}

// Returns null when no break of the word contains the clump. For a new space this works between
// insertion and split, while the gap still counts as one of the break's clumps.
WORDBRK* break_holding(const CLUMP* clump, const WORDGRP& word) {
  for (WORDBRK* run = word.first_break; run && run != word.end_break; run = run->next()) {
    if (run->clumps().contains(clump)) return run;
  }
  return nullptr;
}

// A break of a b c d that ends at the space S becomes a b, ending at the gap, and c d, ending at
// S. Another break must follow `first`, since the words ending there are looked up through it.
void split_break(WORDBRK& first, CLUMP& gap, POLY_REGN& region) {
  WORDBRK* const following = first.next();
  WORDBRK& second = *region.wordbrks.at(&first).append(std::make_unique<WORDBRK>());
  second.first_clump = gap.next();
  // Each exchange hands the old border to the second half and leaves the gap's in the first.
  second.end_clump = std::exchange(first.end_clump, &gap);
  second.space = std::exchange(first.space, gap.space());
  second.line = first.line;
  second.font = first.font;
  if (first.line && first.line->last_word == &first) first.line->last_word = &second;

  measure(first);
  measure(second);
  // Both halves get a word of their own, so either can be read alone.
  first.make_wordgrp(&first, &second, first.box, 1);
  second.make_wordgrp(&second, following, second.box, 1);
  for (WORDGRP& word : following->ending_words()) {
    mark_changed(word);
    word.last_break = &second;
  }
  first.correct_clump_counts();
  second.correct_clump_counts();
}

void park_overreaching_groups(const WORDBRK& run, CLUMPGRP_LIST& parked) {
  // Relies on the count corrected by `split_break`. In a break of three clumps, a candidate of
  // three from the second clump has two left and so reaches past the gap.
  int clumps_left = run.clump_count;
  for (CLUMP& clump : run.clumps()) {
    CLUMPGRP_LIST too_long = clump.groups.extract_if([&](CLUMPGRP& group) { return group.clump_count > clumps_left; });
    // The cleared flag tells `delete_parked_groups` that the start clump still belongs to the
    // region.
    for (CLUMPGRP& group : too_long) group.set_flag(CLUMPGRP_FLAGS::parked, false);
    parked.splice_back(too_long);
    --clumps_left;
  }
}

// All that may reach into the run.
void mark_words_up_to(WORDBRK* run) {
  // Marks the given break in any case, then goes back until a definite space. Words can run across
  // weaker spaces, so those starting earlier may contain the changed break.
  do {
    std::ranges::for_each(run->words, mark_changed);
    run = run->previous();
  } while (run && run->end_clump->space() != CLUMP_SPACE::definite);
}

// The words that end with either break now end with both.
void extend_ending_words(WORDBRK& keep, WORDBRK& remove, POLY_REGN& region) {
  // Must come before the second loop, which adds words to the same ending list. A word over both
  // breaks drops from two breaks to one, whereas a word that ended with `keep` keeps its count and
  // only grows its box.
  WORDBRK* const following = remove.next();
  for (WORDGRP& word : following->ending_words()) {
    word.last_break = &keep;
    --word.break_count;
    mark_changed(word);
  }
  for (WORDGRP* word : remove.ending_words().pointers()) {
    // If a word from the same first break already ends there, the extended one would cover the
    // same text twice.
    if (std::ranges::find(following->ending_words(), word->first_break, &WORDGRP::first_break)) {
      delete_word(word, region);
      continue;
    }
    word->set_end(following);
    word->box |= remove.box;
    mark_changed(*word);
  }
}

void adopt_starting_words(WORDBRK& keep, WORDBRK& remove, const WORDGRP& preferred, POLY_REGN& region) {
  while (std::unique_ptr<WORDGRP> word = remove.words.pop_front()) {
    word->first_break = &keep;
    word->box |= keep.box;
    // The preferred word goes to the front because the search below keeps the first word for each
    // end break and deletes later ones. At the back it could lose to a duplicate.
    auto place = word.get() == &preferred ? keep.words.begin() : keep.words.end();
    place.insert(std::move(word));
  }
  for (WORDGRP* word : keep.words.pointers()) {
    mark_changed(*word);
    if (std::ranges::find(keep.words, word->end_break, &WORDGRP::end_break).get() != word) delete_word(word, region);
  }
}

void park_space(CLUMP& gap, CLUMPGRP_LIST& parked) {
  // Redirected while the gap is still linked, as its neighbour cannot be found afterwards.
  for (CLUMPGRP* group : gap.ending_groups().pointers()) group->set_end(gap.next());
  std::unique_ptr<CLUMP> detached = take_from_list(&gap);
  // Without candidates nothing refers to the space through them, and it is freed on return.
  // Otherwise the first candidate takes over ownership, and its flag makes `delete_parked_groups`
  // free the clump.
  if (gap.groups.empty()) return;
  CLUMPGRP& owner = *gap.groups.front();
  owner.set_flag(CLUMPGRP_FLAGS::parked);
  owner.start = detached.release();
  parked.splice_back(gap.groups);
}

// A mean of 0 stands for a width the fonts do not know, and the box width is used instead.
float advance_width(const PlacedChar& letter, std::u16string_view overhanging) {
  const float usual = letter.choice->is_any_of(overhanging) ? font_mgr.ch_width(*letter.choice, letter.word).mean : 0;
  return usual != 0 ? usual : static_cast<float>(letter.group->box.width());
}

}  // namespace

CLUMP* insert_new_space(CLUMP_SPACE space, WORDGRP& word, CLUMPGRP& left, CLUMPGRP& right, POLY_REGN& region,
                        CLUMPGRP_LIST& parked) {
  if (left.end != right.start) return left.end;
  CLUMP* gap = insert_space_before(*right.start, space, region);
  // The order matters: the split sets the clump count by which overreaching candidates are found.
  // If no break of the word holds the gap, the words are left alone.
  if (WORDBRK* run = break_holding(gap, word)) {
    split_break(*run, *gap, region);
    park_overreaching_groups(*run, parked);
    mark_words_up_to(run);
  }
  return gap;
}

void make_full_space(WORDGRP& word, CLUMPGRP& left, CLUMPGRP& right, POLY_REGN& region, CLUMPGRP_LIST& parked) {
  CLUMP* gap = left.end;
  if (gap == right.start) {
    gap = insert_new_space(CLUMP_SPACE::definite, word, left, right, region, parked);
  } else {
    gap->set_space(CLUMP_SPACE::definite);
  }
  // A definite space may be read as nothing but a blank, so other choices are erased. The space
  // clump must have a candidate by now.
  CLUMPGRP& group = *gap->groups.front();
  for (const CLASS_CH* choice : group.choices.pointers()) {
    if (choice->get_ch() != u' ') group.erase_choice(choice);
  }
}

void thin_existing_space(CLUMP_SPACE space, CLUMP& space_clump) {
  const bool was_definite = space_clump.space() == CLUMP_SPACE::definite;
  space_clump.set_space(space);
  // Adds the reading without a space, which a definite space had lost in `make_full_space`. The
  // old class is therefore read before it is overwritten.
  if (was_definite) space_clump.groups.front()->choices.emplace_back(no_space_char, CLASSIFIER_NAME::SYSTEM, 0);
}

// The words are rearranged first, while both breaks still exist. `remove` is erased once its
// words, its end clump and the line's pointer have passed to `keep`, and the clumps are counted
// last.
void remove_word_break(WORDBRK& keep, WORDBRK& remove, WORDGRP& word, POLY_REGN& region, CLUMPGRP_LIST& parked) {
  extend_ending_words(keep, remove, region);
  adopt_starting_words(keep, remove, word, region);
  park_space(*std::exchange(keep.end_clump, remove.end_clump), parked);
  keep.space = remove.space;
  measure(keep);
  if (remove.line && remove.line->last_word == &remove) remove.line->last_word = &keep;
  region.wordbrks.erase(&remove);
  keep.correct_clump_counts();
}

void delete_parked_groups(CLUMPGRP_LIST& parked) {
  while (const std::unique_ptr<CLUMPGRP> group = parked.pop_front()) {
    if (group->flag(CLUMPGRP_FLAGS::parked)) delete group->start;
  }
}

void replace_path_word(POLY_REGN& region, const WORDGRP* old_word, WORDGRP* new_word) {
  for (ChosenWord& entry : region.para()) {
    // The reading is replaced with the word, by its first hypothesis, so a new word must already
    // have one.
    if (entry.word == old_word) entry = {new_word, new_word ? new_word->hypotheses.front() : nullptr};
  }
}

int italic_or_normal_gap(const CLUMPGRP& left, int left_font, const CLUMPGRP& right, int right_font) {
  const int box_gap = right.box.left - left.box.right;
  if (!font_mgr.is_font_italic(left_font) || !font_mgr.is_font_italic(right_font)) return box_gap;
  const auto lies_beyond_left = [&](const CLUMP* clump) { return clump && clump->box.right > left.box.right; };
  const CLUMP* before = right.start->previous();
  // Looks for the clump that really stands left of the gap, passing over at most one that reaches
  // further right than `left`. If there is none, or a space comes first, the slanted measure has
  // no partner and the box gap is used.
  if (lies_beyond_left(before)) before = before->previous();
  if (!before || before->is_space() || lies_beyond_left(before)) return box_gap;
  return before->italic_gap(*right.start, font_mgr.nfont_from_index(right_font)->italic_vect());
}

// Take a gap of 5, an "f" 20 wide whose usual width is 15, and an "a" 18 wide. The result is 5 +
// (38 - 15 - 18) = 10, as the overhang of the "f" had hidden part of the gap.
float width_based_gap(float gap, const PlacedChar& left, const PlacedChar& right) {
  // Where a touching "if" was cut, the width of the "f" does not tell where it ends.
  const std::u16string_view overhanging = left.group->start->cut_value != 0 ? u"" : u"cfrt";
  const auto boxes = static_cast<float>(left.group->box.width() + right.group->box.width());
  return gap + (boxes - advance_width(left, overhanging) - advance_width(right, u"jy"));
}

int width_fp_gap(const CLUMPGRP& left, const CLUMPGRP& right) { return std::max(0, right.box.left - left.box.right); }

}  // namespace zelk
