#include "engine/layout/textlines/baselines/clump_merging.h"

#include <algorithm>
#include <tuple>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/region/region.h"
#include "engine/layout/records/clump_order.h"
#include "engine/layout/records/region_relations.h"
#include "engine/model/clump/candidate.h"
#include "engine/recognition/classify/plugin.h"
#include "host/base/arithmetic.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

BOOL_THRESHOLD bkline_merge_slanted{"bkline_merge_slanted", true};  // also joins the pieces of leaning letters
// In text heights: pieces further apart than the first, and together higher than the second, are two glyphs.
DOUBLE_THRESHOLD bkline_piece_gap{"bkline_piece_gap", 0.4};
DOUBLE_THRESHOLD bkline_pieces_height{"bkline_pieces_height", 1.5};
// The dot of a leaning "i" is lower than the first, also in text heights, and its stem slimmer than the second.
DOUBLE_THRESHOLD bkline_small_piece{"bkline_small_piece", 0.6};
DOUBLE_THRESHOLD bkline_stem_aspect{"bkline_stem_aspect", 2.0};

constexpr int slant_rows_per_column = 4;

int slanted_start(const I2BOX& box) { return slant_rows_per_column * box.left + box.top; }
int slanted_end(const I2BOX& box) { return slant_rows_per_column * box.right + box.bottom; }
int slanted_extent(const I2BOX& box) { return slanted_end(box) - slanted_start(box); }
int slanted_overlap(const I2BOX& a, const I2BOX& b) {
  return std::min(slanted_end(a), slanted_end(b)) - std::max(slanted_start(a), slanted_start(b));
}

bool compare_clumps_by_slant(const CLUMP& a, const CLUMP& b) {
  const auto key = [](const I2BOX& box) {
    return std::tuple(slanted_start(box), slanted_end(box), box.bottom, box.top);
  };
  return key(a.box) < key(b.box);
}

void sort_line(BK_LINE& line, bool (*before)(const CLUMP&, const CLUMP&)) {
  line.clumps.sort(before);
  line.baseboxes.sort([&](const BASEBOX& a, const BASEBOX& b) {
    return a.clump == b.clump ? a.box.left < b.box.left : before(*a.clump, *b.clump);
  });
}

bool covers_half_of_either(int overlap, const I2BOX& a, const I2BOX& b) {
  return 2 * overlap >= std::min(a.width(), b.width());
}

// The box of a slanted glyph is mostly empty, so one of its outlines must do the overlapping.
bool really_overlaps(const CLUMP& clump, const I2BOX& box) {
  return !clump.flag(CLUMP_FLAGS::slant_merged) || std::ranges::any_of(clump.outlines, [&](const POLY_BASE& outline) {
    return 2 * outline.box.h_overlap(box) >= box.width();
  });
}

// 0 for clumps that cannot be one glyph.
int pair_overlap(const CLUMP& a, const CLUMP& b, int height) {
  const bool far_apart = -a.box.v_overlap(b.box) > dblmuldbl(bkline_piece_gap, height) &&
                         (a.box | b.box).height() > dblmuldbl(bkline_pieces_height, height);
  return !far_apart && really_overlaps(a, b.box) && really_overlaps(b, a.box) ? a.box.h_overlap(b.box) : 0;
}

// Such a decimal point overlaps its italic digit, but is no part of it.
bool is_digit_and_point(const CLUMP& digit, const CLUMP& point) {
  if (digit.groups.empty() || point.groups.empty()) return false;
  if (!digit.groups.front()->flag(CLUMPGRP_FLAGS::italic_vote)) return false;
  const CLASS_CH* first = digit.groups.front()->top_nonrej();
  const CLASS_CH* second = point.groups.front()->top_nonrej();
  return first && second && is_one_of(first->get_ch(), u"0123456789") && second->get_ch() == u'.' &&
         is_tucked_under(point.box, digit.box);
}

// The letter that the classifier clearly sees in the clump by itself; 0 if it sees none, or a stroke that may be a
// piece of a broken "H".
char16_t whole_letter(const CLUMP& clump) {
  constexpr int max_distance = 15;
  const CLASS_CH* choice = clump.groups.empty() ? nullptr : clump.groups.front()->top_nonrej();
  if (!choice || choice->distance > max_distance) return u'\0';
  const char16_t ch = choice->get_ch();
  return ChrUIsAlNum(ch) && !is_one_of(ch, u"Il1") ? ch : u'\0';
}

// The marks over "äy" and "ij" may belong to either letter.
bool have_mark_above(const CLUMP& a, const CLUMP& b) {
  const I2BOX both = a.box | b.box;
  const int top_of_lower = std::max(a.box.top, b.box.top);
  const auto is_mark = [&](const CLUMP& it) { return it.box.bottom <= top_of_lower && it.box.h_overlap(both) > 0; };
  for (const CLUMP* it = a.previous(); it && it->box.right > both.left; it = it->previous())
    if (is_mark(*it)) return true;
  for (const CLUMP* it = a.next(); it && it->box.left < both.right; it = it->next())
    if (it != &b && is_mark(*it)) return true;
  return false;
}

// In italics, an "o" stands under the arm of a "V" and within the reach of an "f". But the C in a ring is a ©.
bool are_kerned_letters(const CLUMP& a, const CLUMP& b, int height) {
  if (2 * std::min(a.box.height(), b.box.height()) < height) return false;
  if (2 * a.box.v_overlap(b.box) < std::min(a.box.height(), b.box.height())) return false;
  const char16_t first = whole_letter(a);
  const char16_t second = whole_letter(b);
  const bool b_is_ringed = is_one_of(first, u"oO0cCQ") && a.box.contains(b.box);
  const bool a_is_ringed = is_one_of(second, u"oO0cCQ") && b.box.contains(a.box);
  return first && second && !a_is_ringed && !b_is_ringed && !have_mark_above(a, b);
}

// As the letters of "QIF" over the long tail of an old-style "Q", which passes for a "c" or for nothing. An accent is
// lower than they are, or reaches higher. The underline of "map", which hangs from the "p", begins further left than a
// tail.
bool stands_over_tail(const CLUMP& letter, const CLUMP& tailed, int height) {
  constexpr int slack = 2;  // in pixels
  const I2BOX& box = letter.box;
  const bool may_be_q = tailed.first_char() == reject_char || is_one_of(tailed.first_char(), u"QCcСс");
  const bool is_letter_beside = box.left > tailed.box.left && 4 * box.height() >= 3 * height;
  const bool reaches_higher = box.top < tailed.box.top - slack;
  const bool has_tail = 4 * (tailed.box.bottom - box.bottom) >= height;
  if (!may_be_q || !is_letter_beside || reaches_higher || !has_tail) return false;
  I2BOX tail;
  tailed.sub_box_tbchop(box.bottom + slack, tailed.box.bottom, tail);
  if (tail.is_unset() || 4 * (tail.left - tailed.box.left) < height) return false;
  I2BOX below;
  tailed.sub_box_lrchop(box.left, box.right, below);
  return !below.is_unset() && below.top >= box.bottom - slack;
}

// The right dot of the "ä" in an italic "äy" stands over the "y". The dots of "ij" are further apart.
bool is_second_dot(const CLUMP& clump, const CLUMP& piece) {
  const I2BOX& dot = piece.box;
  return std::ranges::any_of(clump.outlines, [&](const POLY_BASE& outline) {
    const I2BOX& first = outline.box;
    return first.bottom <= clump.box.centre_y() && std::abs(first.top - dot.top) <= 1 &&
           std::abs(first.width() - dot.width()) <= 1 && std::abs(first.height() - dot.height()) <= 1 &&
           first.right < dot.left && dot.left - first.right <= dot.width();
  });
}

// `piece` must not overlap one of its other neighbours more.
bool is_upright_pair(const CLUMP& clump, const CLUMP& piece, int height) {
  if (piece.box.left >= clump.box.right) return false;
  const int overlap = pair_overlap(clump, piece, height);
  const auto overlaps_more = [&](const CLUMP* other) { return other && other->box.h_overlap(piece.box) > overlap; };
  if (!covers_half_of_either(overlap, clump.box, piece.box)) return false;
  if (is_second_dot(clump, piece)) return true;
  if (overlaps_more(piece.next())) return false;
  if (are_kerned_letters(clump, piece, height) || stands_over_tail(piece, clump, height)) return false;
  return piece.previous() == &clump ? !is_digit_and_point(clump, piece) : !overlaps_more(piece.previous());
}

bool is_slanted_pair(const BK_LINE& line, const CLUMP& a, const CLUMP& b, int height) {
  const float small = dblmuldbl(bkline_small_piece, height);
  if ((a.box.height() < small) == (b.box.height() < small)) return false;
  const int overlap = slanted_overlap(a.box, b.box);
  if (overlap <= 0 || 2 * overlap < std::min(slanted_extent(a.box), slanted_extent(b.box))) return false;

  const CLUMP& stem = a.box.height() >= b.box.height() ? a : b;
  const CLUMP& piece = &stem == &a ? b : a;
  return stem.box.height() > dblmuldbl(bkline_stem_aspect, stem.box.width()) && reasonable_voverlap(stem, piece) &&
         reasonable_vpos(line, stem, piece, height) && reasonable_approach(line, stem, piece, height);
}

// Offers each clump its next neighbours for as long as they are taken, and then those one further on.
template <class TryMerge>
void merge_pairs(BK_LINE& line, TryMerge try_merge) {
  const auto neighbour = [](const CLUMP& clump) { return clump.next(); };
  const auto next_but_one = [](const CLUMP& clump) {
    CLUMP* second = clump.next() ? clump.next()->next() : nullptr;
    return second && second->next() ? second : nullptr;
  };
  for (CLUMP* clump = line.clumps.front(); clump; clump = clump->next()) {
    for (const auto partner_of : {+neighbour, +next_but_one}) {
      while (CLUMP* partner = partner_of(*clump)) {
        CLUMP* merged = try_merge(*clump, *partner);
        if (!merged) break;
        clump = merged;
      }
    }
  }
}

BASEBOX* own_box(BK_LINE& line, const CLUMP& clump) {
  return std::ranges::find(line.baseboxes, &clump, &BASEBOX::clump).get();
}

bool is_slice(const BASEBOX* box) { return box && box->flag(BASEBOX_FLAGS::slice); }

void absorb(BK_LINE& line, CLUMP& keeper, CLUMP& absorbed) {
  line.baseboxes.erase_if([&](const BASEBOX& box) { return box.clump == &absorbed; });
  keeper.add_clump(line.clumps.remove(&absorbed));
}

}  // namespace

bool is_tucked_under(const I2BOX& point, const I2BOX& glyph) {
  return (glyph.left + 2 * glyph.right) / 3 <= point.left && point.left < glyph.right - 1 &&
         (glyph.top + 2 * glyph.bottom) / 3 <= point.top && point.top < glyph.bottom - 1;
}

bool reasonable_voverlap(const CLUMP& stem, const CLUMP& piece) {
  const I2BOX& box = piece.box;
  return 2 * stem.box.v_overlap(box) >= box.height() &&
         (box.top - box.height() < stem.box.top || box.bottom + box.height() > stem.box.bottom);
}

bool reasonable_vpos(const BK_LINE& line, const CLUMP& stem, const CLUMP& piece, int height) {
  const I2BOX& box = piece.box;
  const int baseline = piece.sublines.baseline != Sublines::unset ? piece.sublines.baseline
                                                                  : static_cast<int>(line.bottom_at(box.left) + 0.5);
  const int rise = baseline - box.centre_y();
  if (rise < -box.height()) return true;
  if (rise > height) return box.width() >= box.height();
  if (rise < height / 2) return false;
  if (box.height() > box.width() && box.h_overlap(stem.box) <= 0) return false;
  return std::ranges::none_of(line.clumps, [&](const CLUMP& other) {
    return &other != &stem && &other != &piece && covers_half_of_either(other.box.h_overlap(box), other.box, box);
  });
}

bool reasonable_approach(const BK_LINE& line, const CLUMP& stem, const CLUMP& piece, int height) {
  constexpr int min_size = 2;
  constexpr int max_speck = 3;
  const I2BOX& box = piece.box;
  const bool high_up = line.bottom_at(box.left) - height > box.centre_y();
  const int size = high_up ? box.width() - box.height() + min_size : box.width();
  const int factor = high_up && std::max(box.width(), box.height()) > max_speck ? 1 : 2;
  const int limit = std::min(stem.box.width(), std::max(size, min_size) * factor);
  for (const POLY_STEP& outline : only<POLY_STEP>(stem.outlines)) {
    if (outline.min_distance2(box.centre()) <= limit * limit) return true;
  }
  return false;
}

CLUMP* merge_clumps(BK_LINE& line, CLUMP& a, CLUMP& b, CLASSAPI* classifier) {
  BASEBOX* box_a = own_box(line, a);
  BASEBOX* box_b = own_box(line, b);
  CLUMP* merged = &a;
  if (is_slice(box_b)) {
    if (a.next() != &b || is_slice(box_a)) return nullptr;
    merged = &b;
    absorb(line, b, a);
  } else if (!box_a && box_b) {
    box_b->clump = &a;
    absorb(line, a, b);
    box_b->set_from_clump(a);
    line.reinsert_basebox(box_b);
  } else {
    absorb(line, a, b);
    if (box_a && !is_slice(box_a)) box_a->set_from_clump(a);
  }

  CLUMPGRP* group = merged->make_clumpgrp();
  if (classifier) classifier->classify_group(*group, 0, text_region_around(merged->first_outline()));
  return merged;
}

void merge_overlapping_clumps_slant(BK_LINE& line, CLASSAPI* classifier, int height) {
  sort_line(line, compare_clumps_by_slant);
  merge_pairs(line, [&](CLUMP& a, CLUMP& b) {
    CLUMP* merged = is_slanted_pair(line, a, b, height) ? merge_clumps(line, a, b, classifier) : nullptr;
    if (merged) merged->set_flag(CLUMP_FLAGS::slant_merged);
    return merged;
  });
  sort_line(line, compare_clumps_by_x);
}

void BK_LINE::merge_overlapping_clumps(PIXELS&, CLASSAPI* classifier, int typical_height) {
  if (bkline_merge_slanted) merge_overlapping_clumps_slant(*this, classifier, typical_height);
  merge_pairs(*this, [&](CLUMP& a, CLUMP& b) {
    return is_upright_pair(a, b, typical_height) ? merge_clumps(*this, a, b, classifier) : nullptr;
  });
}

}  // namespace zelk
