/*
 * Changes word breaks that already exist, in three passes that are called separately. The first
 * gives each leader one reading and flags its word as fixed, which the other two take as a sign to
 * pass it by. The voting pass walks the clumps, looks up the letter that another reading has in
 * the same place, and either thins the space before a word or puts a probable one inside it. The
 * splitting pass puts in definite spaces that do not show. Both insert through split_word, which
 * also moves the caller's run along, and both end with rebuild_words.
 */
#include "engine/layout/words/post_blocking/space_voting.h"

#include <vector>

#include "engine/geometry/region/region.h"
#include "engine/model/edit/space_edits.h"
#include "engine/model/word/word_group.h"
#include "engine/recognition/classify/registry.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/base/histogram.h"
#include "host/language/character_classes.h"
#include "host/page/letter.h"

namespace zelk {
namespace {

INT_THRESHOLD precore_long_dash{"precore_long_dash", 0};               // a dash wider than an x-height parts words
BOOL_THRESHOLD split_double_dash{"precore_split_double_dash", false};  // as does one made of two hyphens
BOOL_THRESHOLD split_at_scripts{"precore_split_at_scripts", true};     // and the step to a raised or lowered figure

// These have so much room around them that a reader may see a space between two.
constexpr std::u16string_view narrow_marks = u"Iilrt!()1'`\"=[]{}<>/\\,-._:;~*|+^¡";

// split_word takes words.front() without a check, so a run that has no words must be turned down
// here.
bool is_open_to_revision(const WORDBRK& run) {
  return !run.words.empty() && !run.words.front()->flag(WORDGRP_FLAGS::fixed);
}

// Clumps without a first choice have no vote. A mode of 0 or less names no usable class; the
// result is then the last choice for which the language pack had no index, or a full stop if there
// was none.
char16_t commonest_mark(const WORDBRK& leader) {
  HISTOGRAM classes(0, langpack.ch_count() - 1);
  char16_t unknown_mark = u'.';
  for (const CLUMP& clump : leader.clumps()) {
    const CLASS_CH* choice = clump.first_choice();
    if (!choice) continue;
    const int index = langpack.ch_to_index(*choice);
    if (index < 0) unknown_mark = choice->get_ch();
    classes.add(index);
  }
  return classes.mode() > 0 ? langpack.index_to_ch(classes.mode())->get_ch() : unknown_mark;
}

// Each clump must have a single group, as the result is used unchecked. The reading is made of the
// front choices, so a group has to be faked before its choice is collected.
void fix_leader(WORDBRK& leader, POLY_REGN& region) {
  const char16_t mark = commonest_mark(leader);
  std::vector<GRPNCH> pairs;
  for (const CLUMP& clump : leader.clumps()) {
    CLUMPGRP* group = clump.single_group();
    class_mgr.fake_classify_group(*group, mark, region);
    pairs.push_back({group, group->choices.front()});
  }
  auto reading = std::make_unique<WORD_CH>();
  reading->setup(pairs);
  WORDGRP& word = *leader.words.front();
  word.set_flag(WORDGRP_FLAGS::fixed);
  insert_word_into_poset(std::move(reading), word.hypotheses);
}

// Puts a space before `right`, and moves `run` on to the new break that starts there.
CLUMP* split_word(CLUMP_SPACE space, WORDBRK*& run, CLUMP& right, POLY_REGN& region, CLUMPGRP_LIST& parked) {
  CLUMP* inserted = insert_new_space(space, *run->words.front(), *right.previous()->groups.front(),
                                     *right.groups.front(), region, parked);
  // Without this a second split in the same word would be made on the part before the first. Where
  // no break starts at `right`, `run` stays.
  if (run->next() && run->next()->first_clump == &right) run = run->next();
  return inserted;
}

// Votes on one region. The last letter and character are carried from clump to clump and across
// word ends, because a space is judged by the characters on both its sides.
class SpaceVote {
 public:
  SpaceVote(POLY_REGN& region, const LETTER_GRID& grid, std::span<const LETTER> letters)
      : region_(region), grid_(grid), letters_(letters) {}

  void run() {
    CLUMP* space_before = nullptr;
    for (WORDBRK* run = region_.wordbrks.front(); run; run = run->next()) {
      if (!is_open_to_revision(*run) || (run->line && run->line->flag(TEXTLINE_FLAGS::fixed_pitch))) {
        // The characters of a skipped word are not recorded, so the space after it cannot be
        // judged and must not be weakened.
        space_before = nullptr;
        continue;
      }
      vote_on_word(run, space_before);
      space_before = run->end_clump;
    }
  }

 private:
  // Leaves `run` at the last part of the word.
  void vote_on_word(WORDBRK*& run, CLUMP* space_before) {
    const CLUMP* left = nullptr;
    // The range is taken once, from the break that `run` names at the start. Splits move `run` but
    // not the range, and the caller then goes on behind the last part instead of voting on the
    // parts again.
    for (CLUMP& clump : run->clumps()) {
      if (clump.is_space()) continue;
      const CLUMP* right = clump.next() && !clump.next()->is_space() ? clump.next() : nullptr;
      const LETTER* letter =
          grid_.overlapping_boxes(clump.box, left ? &left->box : nullptr, right ? &right->box : nullptr).first;
      // The first clump of a word can only weaken the space before it, and a later one can only
      // gain a space.
      if (letter && !left && space_before && denies_space(*space_before, clump, *letter)) {
        thin_existing_space(CLUMP_SPACE::possible, *space_before);
      } else if (letter && left && calls_for_space(*left, clump, *letter)) {
        split_word(CLUMP_SPACE::probable, run, clump, region_, parked_);
      }
      previous_letter_ = letter;
      previous_char_ = clump.first_char();
      left = &clump;
    }
  }

  bool is_space_at(const LETTER& letter, int offset) const {
    // Pointer subtraction is valid only for a letter that lies in `letters_`. An offset past
    // either end counts as no space.
    const std::ptrdiff_t index = &letter - letters_.data() + offset;
    return index >= 0 && index < std::ssize(letters_) && letters_[index].is_space();
  }

  bool starts_word(const LETTER& letter) const { return &letter == letters_.data() || is_space_at(letter, -1); }

  // Finds text such as "m a n", where spaces part letters and not words. At "a", index 2, a space
  // follows and the index is below 3, so it is spaced. In "of a man" the "a" has index 3 with "f"
  // and "o" at -2 and -3, so it is a word.
  bool is_in_spaced_text(const LETTER& letter) const {
    return is_space_at(letter, 1) &&
           (&letter - letters_.data() < 3 || is_space_at(letter, -2) || is_space_at(letter, -3));
  }

  // Spaces in and around numbers are judged later, by their pitch.
  bool denies_space(const CLUMP& space, const CLUMP& clump, const LETTER& letter) const {
    // I, O and l may be misread figures and do not settle the matter by themselves: "a l" can lose
    // its space, "l O" cannot.
    const auto is_sure_letter = [](char16_t ch) { return ChrUIsAlpha(ch) && !is_one_of(ch, u"IOl"); };
    const char16_t ch = clump.first_char();
    return !space.flag({CLUMP_FLAGS::wide_space, CLUMP_FLAGS::line_end}) && !starts_word(letter) &&
           !ChrUIsDigit(previous_char_) && !ChrUIsDigit(ch) && (is_sure_letter(previous_char_) || is_sure_letter(ch));
  }

  bool calls_for_space(const CLUMP& left, const CLUMP& clump, const LETTER& letter) const {
    const auto is_spaced = [](const CLUMP& c) { return c.groups.front()->flag(CLUMPGRP_FLAGS::spaced_letter); };
    // Two clumps over the same letter are pieces of one character, and no space may come between
    // them.
    return &letter != previous_letter_ && starts_word(letter) && !is_spaced(left) && !is_spaced(clump) &&
           !is_in_spaced_text(letter) &&
           !(is_one_of(previous_char_, narrow_marks) && is_one_of(clump.first_char(), narrow_marks));
  }

  POLY_REGN& region_;
  const LETTER_GRID& grid_;
  std::span<const LETTER> letters_;
  const LETTER* previous_letter_ = nullptr;
  // A figure, so that denies_space refuses until a clump has been read.
  char16_t previous_char_ = u'0';
  CLUMPGRP_LIST parked_;
};

// With the default thresholds both dash rules are off, and only a change of script parts words.
bool starts_new_word(const CLUMP& left, const CLUMP& right) {
  if (left.is_space() || right.is_space()) return false;
  if (left.first_char() == u'-') {
    if (precore_long_dash != 0 && left.box.width() > left.sublines.x_height()) return true;
    if (split_double_dash && right.first_char() == u'-') return true;
  }
  // The exclusive or leaves the flags in which the two differ: "x" before a raised 2 is parted,
  // two raised figures side by side are not.
  return split_at_scripts && (left.flags ^ right.flags).has_any({CLUMP_FLAGS::subscript, CLUMP_FLAGS::superscript});
}

// The space clump stays and keeps the words apart; only its blank choices change to no_space_char.
void make_invisible(CLUMP& space) {
  CLUMPGRP& group = *space.groups.front();
  for (CLASS_CH& choice : group.choices) {
    if (choice.is(u' ')) choice.set_ch(no_space_char);
  }
  group.set_flag(CLUMPGRP_FLAGS::forced);
}

void split_region_words(POLY_REGN& region) {
  CLUMPGRP_LIST parked;
  for (WORDBRK* run = region.wordbrks.front(); run; run = run->next()) {
    if (!is_open_to_revision(*run)) continue;
    const CLUMP* left = nullptr;
    for (CLUMP& clump : run->clumps()) {
      if (left && starts_new_word(*left, clump)) {
        if (CLUMP* space = split_word(CLUMP_SPACE::definite, run, clump, region, parked)) make_invisible(*space);
      }
      left = &clump;
    }
  }
}

}  // namespace

void fix_repeat_words(POLY_BASE_ILIST& regions) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    for (WORDBRK& run : region.wordbrks) {
      if (run.first_clump && run.first_clump->flag(CLUMP_FLAGS::row_repeat) && !run.words.empty()) {
        fix_leader(run, region);
      }
    }
  }
}

void vote_spacing_with_letters(POLY_BASE_ILIST& regions, const LETTER_GRID& grid, std::span<const LETTER> letters) {
  // A new vote for each region keeps the last character of one from judging the first space of the
  // next.
  for (POLY_REGN& region : only<POLY_REGN>(regions)) SpaceVote(region, grid, letters).run();
  rebuild_words(regions);
}

void split_words_at_dashes(POLY_BASE_ILIST& regions) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) split_region_words(region);
  rebuild_words(regions);
}

}  // namespace zelk
