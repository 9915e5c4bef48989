// Takes underlines and other marks that hang below the text out of the lines before their sublines are fitted.

#include "engine/layout/words/underlines/underline_removal.h"

#include <algorithm>
#include <cstdlib>

#include "engine/geometry/region/region_tree.h"
#include "engine/layout/records/region_record.h"
#include "engine/layout/records/region_relations.h"
#include "engine/layout/rules/cutter/line_chop.h"
#include "engine/layout/words/underlines/returned_clumps.h"
#include "engine/layout/words/underlines/stroke_profiles.h"
#include "engine/model/edit/rule_pieces.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

// A mark that has no more of its height below the baseline stands on the line.
DOUBLE_THRESHOLD underline_hanging_share{"underline_hanging_share", 0.5};
// A wider mark on an underline is part of it.
DOUBLE_THRESHOLD underline_max_resting_aspect{"underline_max_resting_aspect", 2.25};
// Strokes half as wide as an x-height may be underlines.
INT_THRESHOLD underline_accept_half_width{"underline_accept_half_width", 1};
// All in x-heights. A narrow mark that starts no further below the baseline stands on the line.
DOUBLE_THRESHOLD underline_max_resting_top{"underline_max_resting_top", 0.25};
// What stands on the line but droops further below it has the underline in it.
DOUBLE_THRESHOLD underline_droop_height{"underline_droop_height", 0.1};
DOUBLE_THRESHOLD underline_droop_height_Arabic{"underline_droop_height_Arabic", 0.05};
DOUBLE_THRESHOLD underline_min_cut_width{"underline_min_cut_width", 2.0};  // if it is also wider than this

constexpr int min_lengths_per_inch = 8;
constexpr int max_bar_height = 9;
constexpr int min_bar_aspect = 5;

void mark_as_underline(POLY_BASE& outline) {
  outline.set_shape(POLY_SHAPE::underline);
  outline.set_flag(POLY_FLAGS::rule_piece);
  outline.set_flag(POLY_FLAGS::in_clump, false);
}

std::unique_ptr<RULE_LINE> rule_along(const POLY_BASE& bar, POLY_SHAPE shape) {
  const I2BOX& box = bar.box;
  const double middle = (box.top + box.bottom) / 2.0;
  auto rule = std::make_unique<RULE_LINE>(shape, F4COORD(box.left, middle), F4COORD(box.right, middle),
                                          static_cast<float>(std::abs(bar.area)) / static_cast<float>(box.width()));
  rule->box = box;
  return rule;
}

// Of an outline that is nothing but a bar.
std::unique_ptr<RULE_LINE> make_underline_rule(POLY_BASE& outline) {
  mark_as_underline(outline);
  auto rule = rule_along(outline, POLY_SHAPE::underline);
  rule->members.push_back(&outline);
  return rule;
}

// Destroys an outline whose pieces replace it. Its holes go to the pieces, or else are dissolved like the `dead` ones.
void dissolve(POLY_STEP& outline, POLY_BASE_LIST& pieces, POLY_BASE_LIST dead) {
  for (POLY_STEP& piece : only<POLY_STEP>(pieces)) {
    POLY_BASE_LIST holes = outline.children.extract_if(
        [&](const POLY_BASE& child) { return child.is_step() && *child.as<POLY_STEP>() < piece; });
    piece.add_children(holes);
  }
  // What lies inside a hole may belong to other clumps.
  dead.splice_back(outline.children);
  for (POLY_BASE& hole : dead) outline.parent->add_children(hole.children);
  outline.parent->children.erase(&outline);
}

class LineCleaner {
 public:
  LineCleaner(LINE_CHOP& cutter, CLASSAPI* classifier, bool arabic, POLY_REGN& region, BK_LINE& line)
      : cutter_(cutter),
        classifier_(classifier),
        arabic_(arabic),
        region_(region),
        line_(line),
        x_height_(bk_regn(region)->typical_height) {}

  void run() {
    for (CLUMP* clump : line_.clumps.pointers()) examine(*clump);
    line_.add_clumps(std::move(freed_));
  }

 private:
  void examine(CLUMP& clump) {
    const I2BOX box = clump.box;
    const double baseline = line_.bottom_at((box.left + box.right) / 2.0);
    if (line_.line->box.top > baseline || clump.flag(CLUMP_FLAGS::nil_sign)) return;
    const double droop = box.bottom - baseline;
    const double top = box.top - baseline;
    const float max_top = dblmuldbl(x_height_, underline_max_resting_top);

    const bool rests = droop <= dblmuldbl(box.height(), underline_hanging_share) ||
                       (box.width() <= dblmuldbl(box.height(), underline_max_resting_aspect) && top <= max_top) ||
                       (top <= max_top && is_foot_of_letter(clump, baseline));
    if (rests) {
      const double max_droop = x_height_ * (arabic_ ? underline_droop_height_Arabic : underline_droop_height);
      if (droop > max_droop && box.width() > dblmuldbl(x_height_, underline_min_cut_width)) {
        cut_underline_from_clump(clump);
      }
    } else if (is_tail(clump)) {
      return;
    } else if (x_height_ <= box.width() * (underline_accept_half_width ? 2 : 1) || top >= 2 * max_top) {
      if (arabic_ && is_plain_bar(clump)) {
        POLY_REGN* home = text_region_around(clump.first_outline());
        (home ? *home : region_).lines.push_back(make_underline_rule(*clump.first_outline()));
      }
      set_aside(clump);
    } else if (!hangs_from_character(clump, baseline)) {
      set_aside(clump);
    }
  }

  // A scan loses the hairline of a 2 in thin type. Without its foot it looks like a 9: "2023" would be read as "9093".
  // What is over an underline reaches down to the baseline.
  bool is_foot_of_letter(const CLUMP& bar, double baseline) const {
    constexpr double max_width = 1.25;  // in x-heights
    constexpr double min_lift = 0.1;    // likewise
    if (bar.box.width() > max_width * x_height_) return false;
    const auto is_above = [&](const CLUMP& other) {
      return other.box.bottom <= bar.box.top && 3 * bar.box.h_overlap(other.box) >= bar.box.width();
    };
    const auto reaches_down = [&](const CLUMP& other) {
      return &other != &bar && bar.box.h_overlap(other.box) > 0 && other.box.bottom > baseline - min_lift * x_height_;
    };
    return std::ranges::any_of(line_.clumps, is_above) && std::ranges::none_of(line_.clumps, reaches_down);
  }

  void set_aside(CLUMP& clump) {
    region_.removed_underline_pieces.add(std::abs(clump.area()));
    line_.aside_flat.push_back(take_from_list(&clump));
  }

  bool is_plain_bar(const CLUMP& clump) const {
    const auto* outline = clump.outlines.has_one_member() ? clump.first_outline()->as<POLY_STEP>() : nullptr;
    const I2BOX& box = clump.box;
    return outline && box.width() > x_height_ / 2 && box.height() <= max_bar_height &&
           min_bar_aspect * box.height() < box.width() && !is_pinched_stroke(*outline, x_height_);
  }

  // In PT Sans and PT Serif, the tail of a Q hangs free under it, and "Qty" would be read as "Oty". It is a slanting
  // wave, and no bar. In a line of capitals they are the letters of typical height. A line that a pen drew under the O
  // of "BLOCK O" may slant too, but runs under the whole letter. Taken for a tail, it would make a Q.
  bool is_tail(const CLUMP& mark) const {
    constexpr double max_width = 1.6;  // in x-heights
    constexpr double max_filled = 0.73;
    constexpr double max_gap = 0.15;   // in x-heights
    constexpr double max_share = 0.9;  // of the letter's width; the tail of an italic Q has 0.86
    const I2BOX& box = mark.box;
    if (box.width() > max_width * x_height_ || std::abs(mark.area()) > max_filled * box.width() * box.height())
      return false;
    return std::ranges::any_of(line_.clumps, [&](const CLUMP& letter) {
      const int shared = letter.box.h_overlap(box);
      return letter.box.height() >= x_height_ && std::abs(box.top - letter.box.bottom) <= max_gap * x_height_ &&
             2 * shared >= letter.box.width() && shared <= max_share * letter.box.width();
    });
  }

  // The flatter the mark, the further it may be from a character that reaches down to it.
  bool hangs_from_character(const CLUMP& mark, double baseline) const {
    const int reach = std::max(2, 2 * (mark.box.width() - mark.box.height()) + 4);
    return std::ranges::any_of(line_.clumps, [&](const CLUMP& other) {
      return other.box.bottom >= mark.box.top - 1 && other.box.top < baseline &&
             -mark.box.h_overlap(other.box) <= reach && mark.min_approach2(other) <= reach * reach;
    });
  }

  // Leaves only the stroke whose upper edge lies furthest below the baseline, if any does.
  void keep_lowest_stroke(CROSSING_LINE_LIST& strokes, const CLUMP& clump, bool black) const {
    const CROSSING_LINE* lowest = nullptr;
    double lowest_depth = arabic_ && !strokes.empty() && has_double_bar(clump) ? -(x_height_ / 4) : 0;
    for (const CROSSING_LINE& stroke : strokes) {
      const F4COORD middle = (black ? *stroke.partner : stroke).fit_middle();
      const double depth = middle.y - line_.bottom_at(middle.x);
      if (depth <= lowest_depth) continue;
      lowest = &stroke;
      lowest_depth = depth;
    }
    strokes.erase_if([&](const CROSSING_LINE& stroke) { return &stroke != lowest; });
  }

  std::unique_ptr<RULE_LINE> rule_from_stroke(POLY_STEP& outline, CROSSING_LINE& east, POLY_BASE_LIST& bars) const {
    CROSSING_LINE& west = *east.partner;
    cutter_.cleanup_line_membership(EAST, east, outline);
    cutter_.cleanup_line_membership(WEST, west, outline);
    cutter_.match_ends(EAST, east);
    cutter_.match_ends(WEST, west);
    cutter_.remove_overlapping_segments(east, EAST);
    cutter_.remove_overlapping_segments(west, WEST);
    cutter_.remove_out_of_order_segments(east);
    cutter_.repair_underline(outline, east, west, POLY_STEP::step_from_chain(EAST), bars);
    return cutter_.convert_line_list(east, west, bars);
  }

  // If it finds an underline, the clump is destroyed.
  void cut_underline_from_clump(CLUMP& clump) {
    const auto bottom = [](const POLY_BASE& outline) { return outline.box.bottom; };
    auto* outline = outline_cast<POLY_STEP>(std::ranges::max_element(clump.outlines, {}, bottom).get());
    POLY_REGN* home = outline ? enclosing_region(*outline) : nullptr;
    if (!home || (arabic_ && is_pinched_stroke(*outline, x_height_))) return;

    // On a page of 120 dpi the line under "missing" has grown into the "g", and its upper edge is true only up to
    // there. A ruling line's piece would be too short, and the whole word be read as a dash.
    const THR_PARAM limits{.long_piece = static_cast<int>(dblmuldbl(x_height_, underline_min_cut_width))};
    CrossingLines lines;
    cutter_.find_lines(*outline, cutter_.x_resolution() / min_lengths_per_inch, lines, nullptr, limits);
    keep_lowest_stroke(lines[EAST], clump, outline->area > 0);
    POLY_BASE_LIST bars;
    auto rule = lines[EAST].empty() ? nullptr : rule_from_stroke(*outline, *lines[EAST].front(), bars);
    if (!rule) return;
    rule->shape = POLY_SHAPE::underline;
    home->lines.push_back(std::move(rule));

    POLY_BASE_LIST dead;
    POLY_BASE_LIST pieces;
    forget_rule_pieces(*outline);
    cutter_.extract_non_ul_outlines(lines[EAST], POLY_STEP::step_from_chain(EAST), *outline, dead, pieces);
    POLY_BASE& parent = *outline->parent;
    clump.outlines.erase(outline);
    dissolve(*outline, pieces, std::move(dead));
    while (auto piece = pieces.pop_front()) free_outline(*parent.add_child(std::move(piece)));
    while (POLY_BASE* other = clump.outlines.pop_front()) free_outline(*other);
    line_.clumps.erase(&clump);
    while (auto bar = bars.pop_front()) {
      mark_as_underline(*line_.aside_flat.emplace_back(parent.add_child(std::move(bar)))->first_outline());
    }
  }

  void free_outline(POLY_BASE& outline) {
    freed_.push_back(classified_clump(outline, classifier_, text_region_around(outline.parent)));
  }

  LINE_CHOP& cutter_;
  CLASSAPI* classifier_;
  bool arabic_;
  POLY_REGN& region_;
  BK_LINE& line_;
  int x_height_;
  CLUMP_LIST freed_;  // They join the line last, so that they are not examined.
};

// As in "Rate __ of interest". What stays aside with no letter over it underlines nothing, and as a plain line it comes
// back as an underscore or a leader once the letters are known. The piece is no member of the line: its clump may be
// joined to others or deleted.
void keep_blanks(const BK_LINE& line, POLY_REGN& region) {
  for (const CLUMP& piece : line.aside_flat) {
    const auto* outline = piece.outlines.has_one_member() ? piece.first_outline()->as<POLY_STEP>() : nullptr;
    const I2BOX& box = piece.box;
    const auto is_over_it = [&](const CLUMP& clump) { return clump.box.h_overlap(box) > 0; };
    if (!outline || outline->flag(POLY_FLAGS::rule_piece) || min_bar_aspect * box.height() >= box.width() ||
        std::ranges::any_of(line.clumps, is_over_it)) {
      continue;
    }
    region.lines.push_back(rule_along(*outline, POLY_SHAPE::horizontal_line));
  }
}

}  // namespace

void remove_underlines(PIXELS& image, CLASSAPI* classifier, POLY_BASE_ILIST& regions, ParseFlags flags) {
  LINE_CHOP cutter(image);
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    for (BK_LINE& line : bk_lines(region.textlines)) {
      LineCleaner(cutter, classifier, flags.has(ParseFlag::arabic), region, line).run();
    }
  }
}

void restore_and_remerge(POLY_BASE_ILIST& regions, PIXELS& image, CLASSAPI* classifier) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    for (auto position = region.textlines.begin(); position;) {
      BK_LINE& line = *bk_line(*position);
      line.restore_and_remerge(image, classifier, region, typical_height_of(region));
      keep_blanks(line, region);
      if (line.clumps.empty()) {
        position.erase();
        forget_end_lines(region);
      } else {
        ++position;
      }
    }
  }
}

}  // namespace zelk
