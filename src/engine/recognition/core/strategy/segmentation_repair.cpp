// Chops the candidates that look like several letters and joins those that look like pieces.

#include "engine/recognition/core/strategy/segmentation_repair.h"

#include "engine/geometry/region/region.h"
#include "engine/model/clump/foreign_letters.h"
#include "engine/model/clump/lattice_choices.h"
#include "engine/model/word/word_group.h"
#include "engine/recognition/chop/chop_manager.h"
#include "engine/recognition/chop/group_joiner.h"
#include "engine/recognition/chop/separation_chopper.h"
#include "engine/recognition/core/strategy/group_grading.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/language/character_classes.h"
#include "host/language/drawn_signs.h"

namespace zelk {
namespace {

// In the region's typical character widths.
FLOAT_THRESHOLD watch_split_width{"watch_split_width", 0.5f};  // wider candidates may be cut, into pieces no narrower
FLOAT_THRESHOLD watch_join_width{"watch_join_width", 1.5f};    // narrower ones are tried with their neighbours

// The candidates on either side in the reading; null at its ends.
struct Neighbours {
  CLUMPGRP* previous;
  CLUMPGRP* next;
};

float width_of(const CLUMPGRP& group) { return static_cast<float>(group.box.width()); }
CLUMPGRP* single_before(const CLUMP* clump) { return clump ? CLUMPGRP::single_group(clump->ending_groups()) : nullptr; }
CLUMPGRP* single_at(const CLUMP* clump) { return clump ? clump->single_group() : nullptr; }

// "Yo" may be a "%" in two parts, and so may a ring before a slash.
bool may_be_percent_sign(char16_t left, char16_t right) {
  return (left == u'Y' && right == u'o') || (right == u'/' && is_one_of(left, u"0o°"));
}

// Upright strokes that may belong to either neighbour when the hairs between them are lost.
bool is_letter_of_stems(char16_t letter) { return is_one_of(letter, u"mnuhiltrHIMNU1[]{}|!"); }

bool is_stem(const POLY_BASE& outline) {
  constexpr double max_width = 0.6;  // of its height; the foot of a stem is wide, and half of a round letter narrow
  return outline.box.width() < max_width * outline.box.height();
}

bool holds_parted_stems(const CLUMP& clump) {
  return !clump.outlines.empty() && !clump.outlines.has_one_member() && std::ranges::all_of(clump.outlines, is_stem);
}

// Half a dash is a clear dash, too, and "-I" would become "--I".
bool is_dash(const CLUMPGRP& group) {
  return group.clump_count == 1 && group.start->outlines.has_one_member() && is_one_of(group.first_char(), u"-–—") &&
         group.box.width() > 2 * group.box.height();
}

// The stem of a "k" or a side of an "X", or what several letters may look like.
bool may_be_miscut(const CLUMP& clump) {
  return clump.first_char() == reject_char || is_one_of(clump.first_char(), u"lI|()<>‹›[]{}=œŒ");
}

class Repair {
 public:
  Repair(WORDGRP& word, const WordContext& context)
      : word_(word),
        context_(context),
        font_(word.first_break->font),
        vintage_(word.get_max_vintage() + 1),
        split_limit_(split_width_limit(context.region)),
        join_limit_(watch_join_width * static_cast<float>(context.region.unit_width)) {}

  void mend(GRPNCH pair, Neighbours neighbours) {
    if (pair.group->flag(CLUMPGRP_FLAGS::suspect_broken)) mend_broken(*pair.group, neighbours);
    if (pair.group->flag(CLUMPGRP_FLAGS::suspect_joined) && !pair.group->is_space()) mend_merged(pair, neighbours);
  }

  // `third` may be null.
  void join_if_suspect(GRPNCH first, GRPNCH second, const GRPNCH* third) {
    const bool is_percent = may_be_percent_sign(first.choice->get_ch(), second.choice->get_ch());
    const auto is_suspect = [](GRPNCH pair) { return is_suspect_char(pair.choice->get_ch()); };
    const auto is_piece = [&](GRPNCH pair) { return is_suspect(pair) && is_narrow(*pair.group); };
    if (!is_percent && !(is_piece(first) && is_piece(second))) return;
    CLUMPGRP* joined = join(*first.group, *second.group);
    if (!joined || !third) return;
    const bool takes_third =
        is_percent ? is_suspect(*third) || third->choice->get_ch() == u'o' : is_piece(*third) && is_narrow(*joined);
    if (takes_third) join(*joined, *third->group);
  }

  // Parts all stems from `first` up to `end`, and offers each with the one or two that follow.
  void regroup_stems(CLUMP* first, const CLUMP* end) {
    if (std::ranges::none_of(ClumpRun(first, end), holds_parted_stems)) return;
    for (CLUMP& clump : ClumpRun(first, end)) {
      while (holds_parted_stems(clump)) {
        CLUMPGRP* alone = clump.single_group();
        if (!alone || !test_for_sep_chop(*alone)) break;
        const int made = chop(*alone);
        if (made == 0) break;
        chops_ += made;
      }
    }
    offer_with_next(first, end);
  }

  // Cuts the doubtful pieces from `first` up to `end` along all their seams, and offers each with the one or two that
  // follow.
  void recut(CLUMP* first, const CLUMP* end) {
    constexpr int min_whole_lp = -8000;  // of an "M" that only touches the next letter
    std::vector<CLUMP*> pieces;
    for (CLUMP& clump : ClumpRun(first, end)) {
      const CLUMPGRP& alone = *clump.single_group();
      if (may_be_miscut(clump) || (!alone.is_clear(clump.first_char()) && alone.joined_lp < min_whole_lp))
        pieces.push_back(&clump);
    }
    int made = 0;
    for (CLUMP* piece : pieces)
      made += chop_mgr.cut_all_seams(*piece, font_, vintage_, context_.classifiers, context_.region);
    if (made == 0) return;
    chops_ += made;
    offer_with_next(first, end);
  }

  int finish() {
    langpack.update_and_prune(word_, context_.region);
    if (joins_ + chops_ > 0) word_.set_max_vintage(vintage_);
    return joins_ + chops_;
  }

 private:
  bool is_narrow(const CLUMPGRP& group) const { return width_of(group) < join_limit_; }
  bool is_wide(const CLUMPGRP* group) const { return group && !group->is_space() && width_of(*group) > split_limit_; }
  bool may_join(const CLUMPGRP& group, bool touches) const {
    return is_narrow(group) || (touches && width_of(group) < 2 * join_limit_);
  }

  // But the "œ" of "pharmaœutique" is a "ce".
  bool is_ligature_of_word(const CLUMPGRP& group) const {
    const WORD_CH* best = word_.hypotheses.front();
    return best && best->from_dictionary() && is_ligature(group);
  }

  int chop(CLUMPGRP& group) const {
    if (is_dash(group) || is_raised_figure(group) || is_ligature_of_word(group)) return 0;
    return chop_mgr.chop_group(group, font_, vintage_, context_.classifiers, context_.region,
                               static_cast<int>(split_limit_));
  }

  CLUMPGRP* join(CLUMPGRP& left, CLUMPGRP& right) {
    if (CLUMPGRP* existing = group_between(*left.start, right.end)) return existing;
    CLUMPGRP* made = make_joined_group(left, right, font_, vintage_, context_.region, context_.classifiers);
    joins_ += made != nullptr;
    return made;
  }

  // Answers the candidate that adds just one clump, or null.
  CLUMPGRP* join_previous(CLUMPGRP& group, CLUMPGRP* previous) {
    CLUMPGRP* joined = nullptr;
    joins_ +=
        join_with_previous_group(group, previous, font_, vintage_, context_.region, context_.classifiers, &joined);
    return joined;
  }
  void join_next(CLUMPGRP& group, CLUMPGRP* next) {
    joins_ += join_with_next_group(group, next, font_, vintage_, context_.region, context_.classifiers);
  }

  CLUMPGRP* try_previous(CLUMPGRP* group, CLUMPGRP* previous) {
    const bool wanted = group && previous && may_join(*group, group->box.left <= previous->box.right);
    return wanted ? join_previous(*group, previous) : nullptr;
  }
  bool try_next(CLUMPGRP* group, CLUMPGRP* next) {
    const bool wanted = group && next && may_join(*group, group->box.right >= next->box.left);
    if (wanted) join_next(*group, next);
    return wanted;
  }

  void offer_with_next(CLUMP* first, const CLUMP* end) {
    for (CLUMP& clump : ClumpRun(first, end)) {
      CLUMPGRP* joined = clump.single_group();
      for (int more = 0; joined && joined->end && joined->end != end && more < 2; ++more) {
        CLUMPGRP* next = joined->end->single_group();
        joined = next ? join(*joined, *next) : nullptr;
      }
    }
  }

  void mend_broken(CLUMPGRP& group, Neighbours neighbours) {
    CLUMPGRP* joined = try_previous(&group, neighbours.previous);
    if (try_next(&group, neighbours.next) && joined) join_next(*joined, neighbours.next);
    if (group.clump_count >= 2) {
      for (CLUMPGRP* part : group.start->groups.pointers()) try_previous(part, neighbours.previous);
      for (CLUMPGRP* part : group.end->ending_groups().pointers()) try_next(part, neighbours.next);
    }
    const bool is_stop = group.is_clear(u'.') || group.is_clear(u',');
    if (joins_ == 0 && is_narrow(group) && !is_stop) chop_neighbour_for_join(group, neighbours);
  }

  // Half of a "k" is as clear a "d" as any.
  static bool is_whole(const CLUMPGRP& group) {
    return is_clear_capital(group) || (is_clearly_one_letter(group) && !group.flag(CLUMPGRP_FLAGS::chopped));
  }

  // The rest of its letter may be stuck to a neighbour. But a whole one beside a narrow letter stays, as in "dl.",
  // which would become "cll."
  void chop_neighbour_for_join(CLUMPGRP& group, Neighbours neighbours) {
    const auto chopped = [&](CLUMPGRP* neighbour) {
      const int made = is_wide(neighbour) && !is_whole(*neighbour) ? chop(*neighbour) : 0;
      chops_ += made;
      return made > 0;
    };
    if (neighbours.previous && chopped(single_before(group.start))) join_previous(group, single_before(group.start));
    if (neighbours.next && chopped(single_at(group.end))) join_next(group, single_at(group.end));
  }

  // Not the "IV" whose serifs touch and that looks like a "W".
  static bool is_sure_capital(const CLUMPGRP& group) {
    return group.flag(CLUMPGRP_FLAGS::pcc_certain) && is_clear_capital(group);
  }

  static bool has_beside(const CLUMPGRP& group, bool (*is_such)(char16_t)) {
    const CLUMP* before = group.start->previous();
    return (before && is_such(before->first_char())) || (group.end && is_such(group.end->first_char()));
  }

  // The foot of a 1 would make a point: "12" would become "1.2", and "1 onion" "1. onion". Among letters it may as well
  // be an "l" or half of an "m".
  static bool is_one_of_number(const CLUMPGRP& group) {
    return group.is_clear(u'1') && (has_beside(group, ChrUIsDigit) || !has_beside(group, ChrUIsAlpha));
  }

  // Its halves are strokes as well. No dictionary knows the l of "8 l" and the 1 of "1 095", which would become "ll"
  // and "11". In small print the 1 is less clear, but what is narrower than a third of its height has no room for two.
  // Beside other characters it may still be a blurred bracket.
  static bool is_single_stroke(const CLUMPGRP& group) {
    const int width = group.box.width();
    const int height = group.box.height();
    const bool is_clear = group.is_clear(u'l') || group.is_clear(u'I') || group.is_clear(u'1');
    const bool is_thin_and_alone = 3 * width < height && !has_beside(group, ChrUIsAlNum);
    return group.start->outlines.has_one_member() && ((2 * width < height && is_clear) || is_thin_and_alone);
  }

  // No dictionary knows a sign that stands alone, and "†" would become "1.", "&" "81" and "±" "-±". Under the slash of
  // "¾," a comma may hide, so fractions and percent signs are cut. Nor is a "‰" that was joined from its pieces, which
  // takes the answers of the classifiers away: it would become "%o".
  static bool is_clear_sign(const GRPNCH& pair) {
    constexpr std::u16string_view signs = u"&†‡±≤≥≠≈÷§¶€£₺₽₴₹№©®‰?";
    const char16_t sign = pair.choice->get_ch();
    const bool was_joined = sign == u'‰' && !pair.group->first_choice_of(CLASSIFIER_NAME::PCC);
    return was_joined || ((is_one_of(sign, signs) || is_drawn_sign(sign)) && pair.group->is_clear(sign));
  }

  void mend_merged(GRPNCH pair, Neighbours neighbours) {
    CLUMPGRP& group = *pair.group;
    if (!is_wide(&group) && pair.choice->get_ch() != join_char) return;
    if (is_clearly_one_letter(group) || is_sure_capital(group) || is_one_of_number(group) || is_clear_sign(pair) ||
        is_single_stroke(group))
      return;
    if (group.clump_count > 1 && !chop_mgr.chopper_available(group)) {
      if (chops_ == 0) chop_wide_clumps(group);
      return;
    }
    const int made = chop(group);
    chops_ += made;
    if (made > 0) {
      try_previous(single_at(group.start), neighbours.previous);
      try_next(single_before(group.end), neighbours.next);
    }
    if (chops_ == 0) chops_ += chop_wide_clumps(group);
  }

  bool looks_merged(CLUMPGRP& group) const {
    if (group.choices.empty()) return false;
    const CLASS_CH& best = *group.choices.front();
    const Grade grade = grade_choice(best, word_.water.count(), group);
    return grade == Grade::bad || (grade != Grade::good && is_suspect_char(best.get_ch())) ||
           choice_starting_with(group, join_char);
  }

  int chop_wide_clumps(const CLUMPGRP& group) const {
    int made = 0;
    for (const CLUMP& clump : group.clumps()) {
      CLUMPGRP* alone = clump.single_group();
      if (is_wide(alone) && looks_merged(*alone)) made += chop(*alone);
    }
    return made;
  }

  WORDGRP& word_;
  const WordContext& context_;
  int font_;
  int vintage_;
  float split_limit_;
  float join_limit_;
  int joins_ = 0;
  int chops_ = 0;
};

bool is_piece(const CLUMP& clump) {
  const CLUMPGRP* alone = clump.single_group();
  return alone && alone->flag(CLUMPGRP_FLAGS::chopped);
}

// In a blurred line, where nearly all letters touch, more cuts only make more pieces.
bool is_worth_recutting(CLUMP* first, const CLUMP* end) {
  constexpr int max_width = 6;  // in x-heights
  bool is_suspect = false;
  int right = first->box.right;
  for (const CLUMP& piece : ClumpRun(first, end)) {
    is_suspect |= may_be_miscut(piece);
    right = piece.box.right;
  }
  return is_suspect && right - first->box.left <= max_width * first->sublines.x_height();
}

// Whether the letters that were not cut are clear, and one of the others is not. No classifier is sure of an upright
// stroke.
bool is_miscut_in_clear_print(const WORD_CH& reading) {
  bool has_doubtful_cut = false;
  for (const GRPNCH& pair : reading.pairs()) {
    if (!pair.choice || pair.group->is_clear(pair.choice->get_ch())) continue;
    const bool was_cut = pair.group->clump_count > 1 || pair.group->flag(CLUMPGRP_FLAGS::chopped);
    if (!was_cut && ChrUIsAlNum(pair.choice->get_ch()) && !pair.choice->is_any_of(u"Il1")) return false;
    has_doubtful_cut |= was_cut;
  }
  return has_doubtful_cut;
}

}  // namespace

float split_width_limit(const POLY_REGN& region) { return watch_split_width * static_cast<float>(region.unit_width); }

int repair_word_segmentation(WORDGRP& word, const WordContext& context) {
  Repair repair(word, context);
  const std::span<const GRPNCH> pairs = word.hypotheses.front()->pairs();
  for (std::size_t i = 0; i < pairs.size(); ++i)
    repair.mend(pairs[i], {i > 0 ? pairs[i - 1].group : nullptr, i + 1 < pairs.size() ? pairs[i + 1].group : nullptr});
  return repair.finish();
}

int regroup_stems(WORDGRP& word, const WordContext& context) {
  Repair repair(word, context);
  const std::vector<GRPNCH> pairs = [&] {
    const auto all = word.hypotheses.front()->pairs();
    return std::vector<GRPNCH>(all.begin(), all.end());
  }();
  for (std::size_t i = 0; i < pairs.size(); ++i) {
    const std::size_t first = i;
    while (i < pairs.size() && is_letter_of_stems(pairs[i].choice->get_ch())) ++i;
    if (i - first > 1) repair.regroup_stems(pairs[first].group->start, pairs[i - 1].group->end);
  }
  return repair.finish();
}

int recut_pieces(WORDGRP& word, const WordContext& context) {
  if (!is_miscut_in_clear_print(*word.hypotheses.front())) return 0;
  Repair repair(word, context);
  const CLUMP* end = word.end_clump();
  for (CLUMP* first = word.first_clump(); first && first != end;) {
    CLUMP* next = first->next();
    if (is_piece(*first)) {
      while (next && next != end && is_piece(*next)) next = next->next();
      if (is_worth_recutting(first, next)) repair.recut(first, next);
    }
    first = next;
  }
  return repair.finish();
}

int join_suspect_pairs(WORDGRP& word, const WordContext& context) {
  Repair repair(word, context);
  const std::span<const GRPNCH> pairs = word.hypotheses.front()->pairs();
  for (std::size_t i = 1; i < pairs.size(); ++i)
    repair.join_if_suspect(pairs[i - 1], pairs[i], i + 1 < pairs.size() ? &pairs[i + 1] : nullptr);
  return repair.finish();
}

}  // namespace zelk
