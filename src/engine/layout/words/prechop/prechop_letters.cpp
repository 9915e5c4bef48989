// Clumps under one letter are joined, a clump under two is chopped, and clumps under several letters that share one
// box are made to spell them.

#include "engine/layout/words/prechop/prechop_letters.h"

#include <cstdlib>
#include <iterator>
#include <string>

#include "engine/geometry/region/region.h"
#include "engine/layout/textlines/baselines/clump_merging.h"
#include "engine/layout/words/clump_gap.h"
#include "engine/layout/words/prechop/letter_chops.h"
#include "engine/model/edit/clump_edit.h"
#include "engine/model/edit/group_order.h"
#include "engine/recognition/classify/registry.h"
#include "engine/recognition/core/core_passes.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/language/character_classes.h"
#include "host/page/letter.h"

namespace zelk {
namespace {

// Also cuts letters that the pitch has parted already.
BOOL_THRESHOLD segment_fixed_pitch{"precore_segment_fixed_pitch", false};
BOOL_THRESHOLD keep_slash_pairs{"precore_keep_slash_pairs", true};  // two strokes that lean alike stay apart

using Letters = Overlapping<const LETTER>;

const I2BOX* box_of(const CLUMP* clump) { return clump ? &clump->box : nullptr; }
CLUMPGRP& group_of(CLUMP& clump) { return *clump.groups.front(); }
// Tops and heights are not compared: letters of one left edge and width count as sharing a box.
bool share_columns(const LETTER& a, const LETTER& b) { return a.left == b.left && a.width == b.width; }

// Gives null_char for a missing clump, group or choice, so neighbours at the ends can be compared
// without a check.
char16_t top_char(const CLUMP* clump) {
  const CLUMPGRP* group = clump ? clump->groups.front() : nullptr;
  return group && group->top_choice ? group->top_choice->get_ch() : null_char;
}

// The gap must be small both straight across and along the slant of italics.
bool nearly_touch(const CLUMP& left, const CLUMP& right) {
  constexpr int max_gap = 2;
  constexpr I2COORD italic_slant{1, -4};
  return !right.is_space() && gap_between(left, right) <= max_gap && left.italic_gap(right, italic_slant) <= max_gap;
}

// Mistakes that the other reading is known to make.
bool is_split_v_or_decimal(const CLUMP& clump, const Letters& over) {
  // A point before a "2" and a "V" that the page spells as two strokes are handled as if no letter
  // lay over them.
  if (top_char(&clump) == u'.') return top_char(clump.next()) == u'2';
  return top_char(&clump) == u'V' && over.second && (over.first->code == u'\\' || over.second->code == u'/');
}

// The top must be nearer the cap line than the x-line: with those at 30 and 20, a top at 27 passes
// and one at 23 does not.
bool is_tall_slash(const CLUMP& clump) {
  return top_char(&clump) == u'/' &&
         std::abs(clump.box.top - clump.sublines.cap_line) < std::abs(clump.box.top - clump.sublines.x_line);
}

// A slash beside a digit or in "c/o" is no piece of a percent sign.
bool slash_pair_test(const CLUMP& first, const CLUMP& last) {
  constexpr double small_ring = 0.6;
  const auto is_c = [](const CLUMP* clump) { return is_one_of(top_char(clump), u"cC"); };
  // With the slash last, a "c" or digit before it keeps the two apart. Otherwise the slash comes
  // first and what follows it decides.
  if (!is_tall_slash(first)) return is_tall_slash(last) && (is_c(&first) || ChrUIsDigit(top_char(&first)));
  if (is_one_of(top_char(&last), u"oO0")) {
    if (is_c(first.previous())) return true;
    // A ring well below the slash's height may belong to a percent sign: beside a slash 40 high,
    // one of 20 is under the limit of 24, so the pair may be joined even if the ring reads as "0".
    if (last.box.height() < small_ring * first.box.height()) return false;
  }
  return ChrUIsDigit(top_char(&last));
}

bool is_italic_digit_and_point(CLUMP& first, const CLUMP& last) {
  return group_of(first).flag(CLUMPGRP_FLAGS::italic_vote) && ChrUIsDigit(top_char(&first)) &&
         top_char(&last) == u'.' && is_tucked_under(last.box, first.box);
}

// The joined group must be classified first, since its top choice is compared with those of its
// ends: "r" and an apostrophe that together read as "e" stay two characters.
bool must_stay_apart(const CLUMPGRP& joined, CLUMP& first, const CLUMP& last) {
  const bool r_and_apostrophe =
      joined.top_choice && joined.top_choice->get_ch() == u'e' && top_char(&first) == u'r' && top_char(&last) == u'\'';
  return r_and_apostrophe || is_italic_digit_and_point(first, last) ||
         (keep_slash_pairs && joined.flag(CLUMPGRP_FLAGS::join_offered) && slash_pair_test(first, last));
}

// Needs a second letter, which the caller has found to share the first one's box. Three letters
// "f", "f" and "i" in one box give "ffi"; text beyond six characters is dropped.
std::u16string collect_letter_string(const Letters& over) {
  constexpr std::size_t max_length = 6;
  std::u16string text{over.first->code, over.second->code};
  for (const LETTER* letter : over.records) {
    if (letter != over.first && letter != over.second && share_columns(*letter, *over.first)) text += letter->code;
  }
  return text.substr(0, max_length);
}

// Walks the clumps from left to right and fits each run of them to the letters above it. The
// walk's position and the columns already covered pass from one visit to the next, so every path
// through a visit must update both. The recheck goes by the classifier's alternatives too and
// leaves clumps without letters as they are.
class LetterGuide {
 public:
  LetterGuide(POLY_REGN& region, const LETTER_GRID& grid, bool recheck)
      : region_(region), grid_(grid), recheck_(recheck), it_(region.clumps) {}

  PrechopCounts run() {
    for (; it_; ++it_) {
      if (!it_->is_space()) visit();
    }
    return counts_;
  }

 private:
  void visit() {
    CLUMP& clump = *it_;
    // A forced reading is kept, but its box still counts as covered for the next clump.
    if (group_of(clump).flag(CLUMPGRP_FLAGS::forced)) return pass_over();
    // The pitch has set the bounds of this clump, so its letter only confirms the reading and
    // nothing is cut or joined.
    if (clump.flag(CLUMP_FLAGS::fixed_pitch) && !segment_fixed_pitch) {
      counts_.count_sliced_clump(clump);
      if (const LETTER* letter = grid_.overlapping_boxes(clump.box, nullptr, nullptr).first) {
        confirm_by_letter(group_of(clump), letter->code, *letter);
      }
      return pass_over();
    }

    Letters over = letters_over(clump);
    if (recheck_ && !over.first) over = borrow_letters(clump);
    if (!over.first || over.first->in_suspect_word() || is_split_v_or_decimal(clump, over)) return visit_letterless();

    // This may cut, join or replace clumps, so the lines below go by the iterator and not by
    // `clump`.
    segment_run(over);
    covered_ = it_->box;
    // The letter's box may end beyond the ink: if the clump ends at 50 and the letter at 54, the
    // columns up to 54 are covered.
    covered_ |= I2COORD(over.first->right(), covered_.top);
  }

  void pass_over() { covered_ = it_->box; }

  void visit_letterless() {
    covered_ = it_->box;
    if (it_->flag(CLUMP_FLAGS::fixed_pitch)) {
      counts_.count_sliced_clump(*it_);
    } else if (!recheck_) {
      prechop_letterless_run(region_, grid_, it_, counts_);
    }
  }

  // At the start of a line, `covered_` still describes the end of the line before and must not be
  // used.
  Letters letters_over(const CLUMP& clump) const {
    const bool starts_line = !clump.previous() || clump.previous()->flag(CLUMP_FLAGS::line_end);
    return grid_.overlapping_boxes(clump.box, starts_line ? nullptr : &covered_, box_of(clump.next()));
  }

  Letters borrow_letters(const CLUMP& clump) const {
    CLUMP* next = clump.next();
    if (!next || !nearly_touch(clump, *next)) return {};
    // Without this flag have_a_letter_each() says no during a recheck, so the neighbour can be
    // joined to this clump instead of keeping the letter for itself.
    group_of(*next).set_flag(CLUMPGRP_FLAGS::matches_page_letter, false);
    return grid_.overlapping_boxes(next->box, &clump.box, nullptr);
  }

  // The first pass wants the letter as top choice; the recheck is content to find it among the ZPX
  // choices.
  bool reads_as(CLUMP& clump, const LETTER& letter) const {
    return recheck_ ? group_of(clump).is_ch_present(letter.code, CLASSIFIER_NAME::ZPX)
                    : top_char(&clump) == letter.code;
  }

  // The boxes of the letters overlap both clumps, but each clump reads as one of them.
  bool have_a_letter_each(CLUMP& clump, const Letters& over, const Letters& over_next) const {
    CLUMP& next = *clump.next();
    if (recheck_ && !group_of(next).flag(CLUMPGRP_FLAGS::matches_page_letter)) return false;
    // Either the first clump lies under both letters and the next under the second, or the first
    // lies under one letter and the next under both. In "rn" each clump must then read as its own
    // letter.
    const LETTER* second = over.second ? over.second : over_next.second;
    return second && over_next.first == (over.second ? over.second : over.first) && reads_as(clump, *over.first) &&
           reads_as(next, *second);
  }

  // Without a clump behind it there is no gap to compare, and the answer is no.
  bool clings_to_previous(const CLUMP& clump) const {
    const CLUMP& before = *clump.previous();
    return recheck_ && clump.next() && gap_between(before, clump) <= gap_between(clump, *clump.next()) &&
           nearly_touch(before, clump);
  }

  // The last of the clumps that belong to the first letter. Drops a second letter that proves to be the next clump's.
  CLUMP& last_of_run(CLUMP& first, Letters& over) const {
    CLUMP* last = &first;
    for (CLUMP* next = first.next(); next && !next->is_space(); last = next, next = next->next()) {
      const Letters over_next = grid_.overlapping_boxes(next->box, &last->box, box_of(next->next()));
      // A fragment without a letter of its own goes with the run, and the search continues behind
      // it.
      if (!over_next.first && clings_to_previous(*next)) continue;
      if (last == &first && have_a_letter_each(first, over, over_next)) {
        // Otherwise segment_run() would take the second letter as a reason to chop the first
        // clump.
        over.second = nullptr;
        break;
      }
      // Another letter ends the run, unless this clump starts to the left of the first one, as
      // pieces lying over each other may.
      if (over_next.first != over.first && next->box.left >= first.box.left) break;
    }
    return *last;
  }

  void segment_run(Letters& over) {
    CLUMP& first = *it_;
    CLUMP& last = last_of_run(first, over);
    // Shared boxes come first: they give no column at which to part the letters, so neither a join
    // nor a chop by box would do.
    if (over.second && share_columns(*over.first, *over.second)) {
      spell_run(last, over);
    } else if (&last != &first) {
      // The joined clump is wider than the first was, so its letters are looked up afresh; a
      // second one now calls for a cut.
      if (join_run(last, *over.first)) chop(letters_over(first));
    } else if (over.second) {
      // The left piece is visited again, as its letters may differ from those of the whole clump.
      if (chop(over)) visit();
    } else {
      counts_.add_untouched(group_of(first));
      confirm_by_letter(group_of(first), over.first->code, *over.first);
    }
  }

  // The walk stays on the left piece. After a join that piece is not visited again, or it might be joined for ever.
  bool chop(const Letters& over) {
    const bool chopped =
        over.second && chop_between_letters(it_, *over.first, *over.second, over.records.size() > 2, region_);
    counts_.chops += chopped;
    return chopped;
  }

  // A join that is refused stays as an alternative.
  bool join_run(CLUMP& last, const LETTER& letter) {
    // The end is exclusive, hence the clump after the last. Classifying comes before
    // must_stay_apart(), which needs the top choice.
    std::unique_ptr<CLUMPGRP> joined = it_->test_join(last.next());
    class_mgr.pre_classify_group(*joined, 0, region_);
    if (must_stay_apart(*joined, *it_, last)) {
      joined->set_end(last.next());
      insert_by_clump_count(std::move(joined), it_->groups);
      // False keeps segment_run() from chopping clumps that were never joined.
      return false;
    }
    // Scores and letter go in while the group is still held here; the next call takes it away.
    langpack.set_preseg_lp(*joined, region_);
    confirm_by_letter(*joined, letter.code, letter);
    make_join_permanent(std::move(joined), it_);
    ++counts_.joins;
    return true;
  }

  // Ink beyond the letters' common box is cut off first. Leaves the walk on the last clump of what remains.
  void spell_run(CLUMP& last, const Letters& over) {
    const LETTER& letter = *over.first;
    I2BOX ink;
    for (const CLUMP& clump : ClumpRun(it_.get(), last.next())) ink |= clump.box;
    // Cutting and spelling may replace the run's clumps, so its start is found again from the
    // clump before it.
    const CLUMP_IT before = std::prev(it_);
    it_.set_at(&last);
    // Giving the same letter twice asks for a cut at the common box and not between two boxes.
    if (ink.right > letter.right() + precore_letter_margin &&
        chop_between_letters(it_, letter, letter, true, region_)) {
      ++counts_.chops;
    }

    // After a cut this is the piece cut off, which is not spelled and gets a visit of its own as
    // the walk goes on.
    CLUMP* const end = it_[1];
    spell_letter_string(before[1], end, collect_letter_string(over), letter, region_);
    it_ = std::prev(region_.clumps.at(end));
  }

  POLY_REGN& region_;
  const LETTER_GRID& grid_;
  bool recheck_;
  CLUMP_IT it_;
  I2BOX covered_;  // by the character before the current one, and by its letter
  PrechopCounts counts_;
};

}  // namespace

PrechopCounts prechop_with_letters(POLY_REGN& region, const LETTER_GRID& letters) {
  return LetterGuide(region, letters, false).run();
}

// Does nothing without page letters or when the first pass only estimated its counts. The counts
// of this pass are dropped, so the region's fractions and unit width stay as they were.
void recheck_letters(POLY_BASE_ILIST& regions, const LETTER_GRID& letters) {
  if (!letters.non_empty() || coretest_postcore_test != 0) return;
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    // The language pack is shared by the regions, and joins are scored with its current language.
    langpack.set_current_lang(region.language);
    LetterGuide(region, letters, true).run();
  }
}

}  // namespace zelk
