#include "engine/recognition/core/passes/strokes/bare_stems.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <map>
#include <optional>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/model/clump/candidate.h"
#include "engine/model/clump/clump.h"
#include "engine/model/clump/lattice_choices.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "host/base/median.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

// All distances are between the middles of the ink.
double middle_of(const GRPNCH& pair) { return (pair.group->box.left + pair.group->box.right) / 2.0; }

// Beside it, specks may lie.
const POLY_STEP* tallest_outline(const CLUMPGRP& group) {
  const POLY_STEP* tallest = nullptr;
  for (const CLUMP& clump : group.clumps()) {
    for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) {
      if (!tallest || outline.box.height() > tallest->box.height()) tallest = &outline;
    }
  }
  return tallest;
}

// The ink of these figures stands in the middle of the cell.
bool is_centred(const GRPNCH& pair) { return is_one_of(char_of(pair), u"0235689"); }
bool is_point(const GRPNCH& pair) { return is_one_of(char_of(pair), u".,"); }
bool is_dash(const GRPNCH& pair) { return is_one_of(char_of(pair), u"-–—"); }
// What the stem of a figure may be taken for.
bool is_stroke(const GRPNCH& pair) { return is_one_of(char_of(pair), u"1Iil|!J[]{}"); }
// Without its hairlines, an 8 is as good as an S.
bool may_be_eight(const GRPNCH& pair) {
  return is_one_of(char_of(pair), u"Ss$") && pair.group->is_ch_present(u'8', CLASSIFIER_NAME::AMBI);
}
bool is_in_cell(const GRPNCH& pair) { return ChrUIsDigit(char_of(pair)) || is_stroke(pair) || may_be_eight(pair); }
bool is_closed_gap(const GRPNCH& pair) { return pair.group && pair.group->is_space(); }

// Of distances that are nearly all the same, the mean. Figures that are set in their own widths have none.
std::optional<double> common_distance(const std::vector<double>& distances) {
  constexpr std::size_t min_samples = 5;
  constexpr double tolerance = 1;  // in pixels
  constexpr double min_share = 0.9;
  if (distances.size() < min_samples) return std::nullopt;
  const double median = median_of(distances);
  double sum = 0;
  int count = 0;
  for (const double distance : distances) {
    if (std::abs(distance - median) > tolerance) continue;
    sum += distance;
    ++count;
  }
  if (count < min_share * static_cast<double>(distances.size())) return std::nullopt;
  return sum / count;
}

// In widths of a cell. What is left of a 1 is wider where it has kept its flag or its foot.
constexpr double max_stem_width = 0.45;

// A 1 that has kept its flag covers two fifths of its box. In TeX Gyre Adventor it stands as far to the right as the
// stem of a 4, and "141.87" would become "444.87".
bool is_bare_stem(const CLUMPGRP& group, double pitch) {
  constexpr double min_ink_share = 0.45;
  return group.box.width() <= max_stem_width * pitch && group.ink_share() >= min_ink_share;
}

// In 32 scanned tables of Latin Modern at 7 to 10 points, the bare stem of a 1 stood at most 0.07 from the middle of
// its cell, and that of a 4 between 0.12 and 0.2 to the right.
constexpr double max_shift_of_one = 0.09;
constexpr double min_shift_of_four = 0.115;
constexpr double max_shift_of_four = 0.25;

// Some faces move a point closer to a 1 than to other figures. There it does not tell where a stem stands in its cell:
// in TeX Gyre Adventor "81,055" would become "84,055". So the page's own 1s have to show that the point keeps its
// distance.
class PointBesideOnes {
 public:
  void add(double shift_of_one) { ++(std::abs(shift_of_one) <= max_shift_of_one ? in_place_ : moved_); }
  void settle() {
    constexpr int min_ones = 3;
    constexpr int min_share = 4;
    keeps_its_distance_ = in_place_ >= std::max(min_ones, min_share * moved_);
  }
  bool keeps_its_distance() const { return keeps_its_distance_; }

 private:
  int in_place_ = 0;
  int moved_ = 0;
  bool keeps_its_distance_ = false;
};

// How the figures and points of a font follow each other.
class FigureCells {
 public:
  void measure(std::span<const GRPNCH> pairs) {
    for (std::size_t i = 0; i < pairs.size(); ++i) {
      if (char_of(pairs[i]) == u'1') ones_.push_back(pairs[i].group);
      if (i == 0) continue;
      const GRPNCH& left = pairs[i - 1];
      const GRPNCH& right = pairs[i];
      if (is_centred(left) && is_centred(right)) between_figures_.push_back(middle_of(right) - middle_of(left));
      if (is_centred(left) && is_point(right)) before_point_.push_back(middle_of(right) - middle_of(left));
      if (is_point(left) && is_centred(right)) after_point_.push_back(middle_of(right) - middle_of(left));
    }
  }

  void settle() {
    pitch_ = common_distance(between_figures_);
    to_point_ = common_distance(before_point_);
    from_point_ = common_distance(after_point_);
    if (!pitch_) return;
    constexpr int min_share = 4;  // one in four
    const auto bare = std::ranges::count_if(ones_, [&](const CLUMPGRP* one) { return is_bare_stem(*one, *pitch_); });
    ones_are_bare_ = bare > 0 && min_share * bare >= std::ssize(ones_);
  }

  // The 1 of some faces is narrower than the other figures, and so never in the middle of a cell of theirs.
  void compare_ones(std::span<const GRPNCH> pairs) {
    for (std::size_t i = 0; pitch_ && i < pairs.size(); ++i) {
      const std::optional<double> shift = char_of(pairs[i]) == u'1' ? shift_of(pairs, i) : std::nullopt;
      if (!shift || *shift > max_shift_of_one) continue;
      ++(*shift < -max_shift_of_one ? ones_on_the_left_ : ones_in_the_middle_);
      if (*shift >= -max_shift_of_one) compare_with_points(pairs, i);
    }
  }

  void settle_points() {
    point_behind_ones_.settle();
    point_before_ones_.settle();
  }

  bool tell_ones_from_fours() const {
    constexpr int min_ones = 3;
    constexpr int min_share = 10;
    return ones_in_the_middle_ >= std::max(min_ones, min_share * ones_on_the_left_);
  }

  std::optional<double> pitch() const { return pitch_; }
  bool ones_are_bare() const { return ones_are_bare_; }

  // The ball of a 5 that has lost its hairline is no point: the 5 follows as closely as any figure.
  bool has_room_for_point(const CLUMPGRP& stem, const GRPNCH& next) const {
    if (!pitch_ || !to_point_ || !from_point_) return false;
    const double distance = middle_of(next) - stem.evaluate_x_cog();
    return 2 * distance > *pitch_ + *to_point_ + *from_point_ - 2 * min_shift_of_four * *pitch_;
  }

  // How far the figure stands to the right of the middle of its cell, by the places of the others.
  std::optional<double> shift_of(std::span<const GRPNCH> pairs, std::size_t figure) const {
    return shift_of(pairs, figure, pairs[figure].group->evaluate_x_cog());
  }
  std::optional<double> shift_of(std::span<const GRPNCH> pairs, std::size_t figure, double middle) const {
    std::vector<double> shifts;
    bool has_figure = false;
    for (const int step : {-1, 1}) {
      double distance = 0;
      std::size_t last = figure;
      for (std::size_t at = figure + step; at < pairs.size(); at += step) {
        if (is_closed_gap(pairs[at])) continue;
        const std::optional<double> next =
            step > 0 ? distance_between(pairs[last], pairs[at]) : distance_between(pairs[at], pairs[last]);
        if (!next) break;
        distance += *next;
        last = at;
        has_figure |= ChrUIsDigit(char_of(pairs[at])) && char_of(pairs[at]) != u'1';
        if (!is_centred(pairs[at]) && !is_point(pairs[at])) continue;
        shifts.push_back(middle - (middle_of(pairs[at]) - step * distance));
      }
    }
    if (shifts.empty() || !has_figure) return std::nullopt;
    return median_of(std::move(shifts)) / *pitch_;
  }

 private:
  void compare_with_points(std::span<const GRPNCH> pairs, std::size_t one) {
    const double middle = pairs[one].group->evaluate_x_cog();
    if (to_point_ && one + 1 < pairs.size() && is_point(pairs[one + 1]))
      point_behind_ones_.add((middle + *to_point_ - middle_of(pairs[one + 1])) / *pitch_);
    if (from_point_ && one > 0 && is_point(pairs[one - 1]))
      point_before_ones_.add((middle - *from_point_ - middle_of(pairs[one - 1])) / *pitch_);
  }

  std::optional<double> distance_between(const GRPNCH& left, const GRPNCH& right) const {
    const auto tells_place = [](const GRPNCH& figure, const PointBesideOnes& point) {
      return is_centred(figure) || (is_in_cell(figure) && point.keeps_its_distance());
    };
    if (is_in_cell(left) && is_in_cell(right)) return pitch_;
    if (is_point(right) && tells_place(left, point_behind_ones_)) return to_point_;
    if (is_point(left) && tells_place(right, point_before_ones_)) return from_point_;
    return std::nullopt;
  }

  std::vector<const CLUMPGRP*> ones_;
  std::vector<double> between_figures_;
  std::vector<double> before_point_;
  std::vector<double> after_point_;
  std::optional<double> pitch_;
  std::optional<double> to_point_;
  std::optional<double> from_point_;
  bool ones_are_bare_ = false;
  int ones_in_the_middle_ = 0;
  int ones_on_the_left_ = 0;
  PointBesideOnes point_behind_ones_;
  PointBesideOnes point_before_ones_;
};

// The figure whose stem stands there, or nothing.
std::u16string_view figure_with_stem_at(std::optional<double> shift) {
  if (!shift) return {};
  if (*shift >= min_shift_of_four && *shift <= max_shift_of_four) return u"4";
  return std::abs(*shift) <= max_shift_of_one ? u"1" : u"";
}

GRPNCH read_as(std::u16string_view text, CLUMPGRP& group) {
  CLASS_CH& choice = correct_to(text, group);
  if (!group.top_choice) group.top_choice = &choice;
  return {&group, &choice};
}

// With a piece of the next figure, a 1 may pass for an "L": "6815" would be read as "68L5". The foot of a true "L", as
// in the part number "74L25", is one piece with its stem.
std::u16string_view figure_in_l(std::span<const GRPNCH> pairs, std::size_t at, const FigureCells& cells) {
  if (!cells.ones_are_bare()) return {};
  const POLY_STEP* stem = tallest_outline(*pairs[at].group);
  if (!stem || stem->box.width() > max_stem_width * *cells.pitch()) return {};
  std::vector<GRPNCH> with_one(pairs.begin(), pairs.end());
  with_one[at] = read_as(u"1", *pairs[at].group);
  return figure_with_stem_at(cells.shift_of(with_one, at, stem->evaluate_x_cog()));
}

// As the "l" of "Al2(SO4)3", which is no 4.
bool is_beside_letter(std::span<const GRPNCH> pairs, std::size_t at) {
  const auto is_letter = [&](std::size_t i) {
    return i < pairs.size() && ChrUIsAlpha(char_of(pairs[i])) && !is_in_cell(pairs[i]);
  };
  return is_letter(at - 1) || is_letter(at + 1);
}

// What the stroke is left of, or nothing.
std::u16string_view figure_of(std::span<const GRPNCH> pairs, std::size_t at, const FigureCells& cells) {
  if (is_beside_letter(pairs, at)) return {};
  const GRPNCH& stroke = pairs[at];
  if (char_of(stroke) == u'L') return figure_in_l(pairs, at, cells);
  if (may_be_eight(stroke)) {
    const std::optional<double> shift = cells.ones_are_bare() ? cells.shift_of(pairs, at) : std::nullopt;
    return shift && std::abs(*shift) <= max_shift_of_one ? u"8" : u"";
  }
  if (!is_stroke(stroke) || stroke.group->is_clear(char_of(stroke)) || !is_bare_stem(*stroke.group, *cells.pitch()))
    return {};
  if (char_of(stroke) != u'1' && !cells.ones_are_bare()) return {};
  return figure_with_stem_at(cells.shift_of(pairs, at));
}

CLUMPGRP* candidate_over(CLUMP& start, CLUMP* end) {
  CLUMPGRP* present = group_between(start, end);
  return present ? present : start.join(end);
}

// The left end of the crossbar may be left, too, and pass for a hyphen: "4410" would be read as "4-110". But a hyphen
// has room of its own on both sides, as in "773-IG" and "Quarter 2016-I".
bool join_crossbar(std::vector<GRPNCH>& pairs, std::size_t dash, const FigureCells& cells) {
  constexpr double min_shift = 0.08;
  constexpr double max_reach = 0.5;
  // In cells. In a scanned ledger, five crossbars had broken off by up to 0.11. The hyphens of Roboto stand off by
  // 0.17.
  constexpr double max_gap = 0.14;
  const std::size_t stem = dash + 1;
  if (stem >= pairs.size() || !is_dash(pairs[dash]) || !(is_stroke(pairs[stem]) || char_of(pairs[stem]) == u'4') ||
      is_beside_letter(pairs, dash) || is_beside_letter(pairs, stem) ||
      pairs[stem].group->is_clear(char_of(pairs[stem])) || pairs[dash].group->end != pairs[stem].group->start)
    return false;
  if (pairs[stem].group->box.left - pairs[dash].group->box.right > max_gap * *cells.pitch()) return false;
  std::vector<GRPNCH> without_dash = pairs;
  without_dash.erase(without_dash.begin() + static_cast<std::ptrdiff_t>(dash));
  const std::optional<double> shift = cells.shift_of(without_dash, dash);
  if (!shift || *shift < min_shift || *shift > max_shift_of_four) return false;
  const double middle = pairs[stem].group->evaluate_x_cog() - *shift * *cells.pitch();
  if (middle - middle_of(pairs[dash]) > max_reach * *cells.pitch()) return false;

  CLUMPGRP* whole = candidate_over(*pairs[dash].group->start, pairs[stem].group->end);
  if (!whole) return false;
  without_dash[dash] = read_as(u"4", *whole);
  pairs = std::move(without_dash);
  return true;
}

// A point and a stem may pass for what is left of an "A", and a stem and a point for an "L" or a 4: "7.40" would be
// read as "7A0", and "4,860.22" as "4860.22".
bool part_point_from_stem(std::vector<GRPNCH>& pairs, std::size_t at, const FigureCells& cells) {
  constexpr int min_ratio = 3;  // of their heights
  const auto is_figure = [&](std::size_t i) { return i < pairs.size() && ChrUIsDigit(char_of(pairs[i])); };
  const bool stem_first = is_one_of(char_of(pairs[at]), u"L4") && cells.ones_are_bare();
  if (!(stem_first || (char_of(pairs[at]) == u'A' && is_figure(at - 1))) || !is_figure(at + 1)) return false;
  CLUMP& first = *pairs[at].group->start;
  CLUMP* end = pairs[at].group->end;
  if (first.next() == end || !first.next() || first.next()->is_space()) return false;
  CLUMPGRP* left = candidate_over(first, first.next());
  CLUMPGRP* right = candidate_over(*first.next(), end);
  if (!left || !right) return false;
  CLUMPGRP& stem = stem_first ? *left : *right;
  CLUMPGRP& point = stem_first ? *right : *left;
  if (min_ratio * point.box.height() > stem.box.height() || point.box.bottom < stem.box.bottom - 1 ||
      (stem_first && !cells.has_room_for_point(stem, pairs[at + 1]))) {
    return false;
  }
  std::vector<GRPNCH> parted = pairs;
  parted[at] = read_as(stem_first ? u"1" : u".", *left);
  parted.insert(parted.begin() + static_cast<std::ptrdiff_t>(at) + 1, read_as(stem_first ? u"." : u"1", *right));
  const std::size_t figure_at = stem_first ? at : at + 1;
  const std::u16string_view figure = figure_with_stem_at(cells.shift_of(parted, figure_at));
  if (figure.empty()) return false;
  parted[figure_at] = read_as(figure, stem);
  pairs = std::move(parted);
  return true;
}

}  // namespace

void tell_stems_of_fours(const POLY_BASE_ILIST& regions) {
  std::map<int, FigureCells> fonts;
  for_each_reading(regions,
                   [&](const WORDGRP& word, const WORD_CH& reading) { fonts[word.font].measure(reading.pairs()); });
  for (auto& [font, cells] : fonts) cells.settle();
  for_each_reading(
      regions, [&](const WORDGRP& word, const WORD_CH& reading) { fonts.at(word.font).compare_ones(reading.pairs()); });
  for (auto& [font, cells] : fonts) cells.settle_points();

  for_each_reading(regions, [&](const WORDGRP& word, WORD_CH& reading) {
    const FigureCells& cells = fonts.at(word.font);
    if (!cells.tell_ones_from_fours()) return;
    std::vector<GRPNCH> pairs(reading.pairs().begin(), reading.pairs().end());
    bool changed = false;
    for (std::size_t i = 0; i < pairs.size(); ++i) {
      if (join_crossbar(pairs, i, cells) || part_point_from_stem(pairs, i, cells)) {
        changed = true;
        continue;
      }
      const std::u16string_view figure = figure_of(pairs, i, cells);
      if (figure.empty() || pairs[i].choice->is(figure.front())) continue;
      pairs[i] = read_as(figure, *pairs[i].group);
      changed = true;
    }
    if (changed) reading.setup(pairs);
  });
}

}  // namespace zelk
