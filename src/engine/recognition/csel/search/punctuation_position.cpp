// Tells hyphens, commas, apostrophes and periods by size and place.
//
// A dozen pixels have no shape that prototypes could tell: left to them, "autotools-dev" gets a long dash or none at
// all. The tests go from the surest to the vaguest, and each may count on those before it having failed. Marks that a
// test excludes are ruled out for the search by prototypes as well, which follows when no test decides.

#include "engine/recognition/csel/search/punctuation_position.h"

#include <algorithm>

#include "engine/recognition/csel/features/comma_period_odds.h"
#include "engine/recognition/csel/search/class_search.h"
#include "engine/recognition/csel/search/library_sets.h"

namespace zelk::csel {
namespace {

constexpr Ravlin hyphen = ravlin('-');
constexpr Ravlin comma = ravlin(',');
constexpr Ravlin period = ravlin('.');

// The size and place of a segment; "unit" is the cap height.
struct Placement {
  int height = 0;        // in 16ths of the unit
  int baseline = 0;      // below the segment's top, in 32nds of the unit
  int tallness = 0;      // height over width, in 16ths
  int lift = 0;          // of its bottom above the baseline, in 16ths of the unit
  int headroom = 0;      // of its top below the ascender line, in 32nds of the unit
  int overshoot = 0;     // of its top above the ascender line, likewise
  int sunk = 0;          // 16ths of it below the baseline
  int below_x_line = 0;  // of its top, in 16ths of the x-height
  bool lines_are_normal = false;

  bool is_high() const { return headroom < 8 && lift > 5; }
};

int update_height_unit(const ReferenceLines& lines, cs_context_struct& context, SizeTable sizes) {
  if (lines.ascender && lines.baseline) {
    context.height_unit = *lines.baseline - *lines.ascender;
  } else if (lines.x_line && lines.descender) {
    context.height_unit = *lines.descender - *lines.x_line;
  }
  // At least 22/300 inch, the capitals of print of seven or eight points. Marks of smaller print are judged once more
  // with the halved sizes.
  return context.height_unit = std::max({context.height_unit, sizes[10] + sizes[12], 1});
}

Placement place(const cs_segment_struct& segment, int unit) {
  const auto& [ascender, x_line, baseline, descender] = segment.lines;
  const int height = segment.height;
  Placement placement;
  placement.height = 16 * height / unit;
  placement.tallness = 16 * height / segment.width;
  placement.headroom = ascender ? std::max(-32 * *ascender / unit, 0) : 32;
  placement.overshoot = ascender ? std::max(32 * *ascender / unit, 0) : 0;
  if (!baseline) return placement;
  placement.baseline = 32 * *baseline / unit;
  placement.lift = std::max(16 * (*baseline - height) / unit, 0);
  placement.sunk = std::max(16 * (height - *baseline) / height, 0);
  if (!x_line) return placement;
  const int x_height = *baseline - *x_line;
  if (x_height > 0) placement.below_x_line = -16 * *x_line / x_height;
  placement.lines_are_normal = ascender && x_height > *x_line - *ascender && x_height < 3 * (*x_line - *ascender);
  return placement;
}

enum class Verdict { no_mark, hyphen, comma, comma_or_period };

// The limits are in the units of `Placement`: a tallness of 16 is that of a square, and a height of 16 that of a
// capital. Absolute sizes are in 300ths of an inch, so that 12 is a millimetre. They hold even where no reference lines
// are known.
class MarkJudge {
 public:
  MarkJudge(cs_work_struct& work, cs_context_struct& context, SizeTable sizes)
      : work_(work),
        context_(context),
        lines_(work.segment.lines),
        sizes_(sizes),
        mark_(place(work.segment, update_height_unit(lines_, context, sizes))) {}

  bool decide() {
    const Verdict verdict = judge();
    if (verdict == Verdict::no_mark) return false;
    if (verdict == Verdict::comma_or_period) {
      cs_comma_period();
    } else {
      answer(verdict == Verdict::hyphen ? hyphen : comma);
    }
    const bool by_position_alone = work_.direct && work_.source != AnswerSource::mark_list_direct;
    if (by_position_alone && context_.mode != Mode::numeric && context_.mode != Mode::alphabetic) try_similar_marks();
    return true;
  }

 private:
  bool lower_than(int size) const { return work_.segment.height < sizes_[size]; }
  bool higher_than(int size) const { return work_.segment.height > sizes_[size]; }

  bool is_possible(Ravlin mark) const {
    return context_.class_of(mark) != no_class && work_.possible[context_.class_of(mark)];
  }
  void rule_out(Ravlin mark) {
    if (is_possible(mark)) work_.possible.reset(context_.class_of(mark));
  }

  // The comma class also stands for the apostrophe, which no period can be.
  Verdict by_height_on_line() const { return mark_.is_high() ? Verdict::comma : Verdict::comma_or_period; }

  // The less flat it is, the clearer it must stand of the baseline and the ascender line.
  bool is_hyphen() const {
    if (lower_than(12) && (mark_.tallness < 8 || (mark_.tallness == 8 && mark_.lift > 1))) return true;
    return lower_than(18) && ((mark_.tallness <= 10 && mark_.lift >= 3 && mark_.headroom >= 3) ||
                              (mark_.tallness <= 15 && mark_.lift >= 4 && mark_.headroom >= 9));
  }

  // An apostrophe.
  bool hangs_from_ascender_line() const {
    return mark_.lines_are_normal && mark_.lift >= 8 && mark_.headroom <= 1 && mark_.overshoot <= 5;
  }

  // No letter is so small and starts so far below the x-line.
  bool is_small_and_low() const { return mark_.lines_are_normal && mark_.height <= 8 && mark_.below_x_line >= 7; }

  // Broad for a comma, but more than a third of it hangs below the baseline.
  bool is_squat_and_sunk() const {
    return lines_.x_line && lines_.ascender && mark_.tallness <= 19 && mark_.height <= 7 && mark_.sunk >= 6;
  }

  bool is_dot_sized() const {
    if ((lower_than(5) && work_.segment.width < sizes_[5]) || (mark_.height <= 6 && lower_than(18))) return true;
    return lines_.baseline && lower_than(11) &&
           ((mark_.sunk <= 2 && mark_.tallness <= 16) || (mark_.sunk == 0 && mark_.tallness <= 20));
  }

  bool may_be_large_period() const {
    return mark_.tallness >= 12 && mark_.lift <= 8 && mark_.headroom >= 18 &&
           (mark_.height == 4 || mark_.height == 5) && !lower_than(5) && !higher_than(17);
  }

  // Long for its width. Quotation marks are two of these: untold, a comma and the mark after it are taken for one sign,
  // and "System,” this" becomes "System,™".
  bool is_comma_shaped() const {
    if (higher_than(5) && mark_.sunk >= 7 && lower_than(13)) return true;
    if (mark_.tallness < 26) return false;
    const bool starts_low = lines_.x_line && -2 * *lines_.x_line > lines_.baseline.value_or(0);
    return (starts_low && higher_than(7) && lower_than(17) && mark_.height <= 7) ||
           (mark_.height <= 9 && mark_.is_high());
  }

  bool is_apostrophe_shaped() const {
    const bool ends_high = work_.bottom_line == LineCode::ascender || work_.bottom_line == LineCode::x_line;
    return higher_than(7) && lower_than(15) && mark_.tallness >= 23 && work_.top_line == LineCode::ascender &&
           ends_high;
  }

  Verdict judge() {
    const auto flags = work_.segment.flags;
    // What was cut out of something larger, and cleanly, is a part of a letter.
    if (flags.has(SegmentFlag::cut_out) && !flags.has(SegmentFlag::uneven_ink)) {
      rule_out(hyphen);
      rule_out(period);
    }
    if (is_hyphen()) return Verdict::hyphen;
    rule_out(hyphen);

    if (hangs_from_ascender_line()) return Verdict::comma;
    if (is_small_and_low()) return Verdict::comma_or_period;
    if (lower_than(12)) return by_height_on_line();
    if (mark_.below_x_line >= 5 && lines_.ascender && lower_than(14)) return Verdict::comma_or_period;
    if (!mark_.is_high() && is_dot_sized()) return Verdict::comma_or_period;
    if (!may_be_large_period()) rule_out(period);

    if (is_comma_shaped()) return Verdict::comma_or_period;
    if (is_apostrophe_shaped()) return Verdict::comma;
    return judge_larger_mark();
  }

  Verdict judge_larger_mark() {
    const bool may_be_comma = mark_.tallness >= 11 && (mark_.height < 8 || mark_.sunk > 0 || mark_.is_high());
    if (!may_be_comma) rule_out(comma);
    if (!is_possible(comma) && !is_possible(period)) return Verdict::no_mark;
    if (lower_than(9) && !is_possible(period)) return Verdict::comma;
    if (is_squat_and_sunk()) return Verdict::comma_or_period;

    if (!may_be_comma || higher_than(18) || (mark_.height >= 9 && mark_.baseline > 13)) {
      rule_out(comma);
      rule_out(period);
      return Verdict::no_mark;
    }
    if (lines_.baseline && mark_.height <= 8 && mark_.baseline < 10) return by_height_on_line();
    if (mark_.height > 12 || mark_.baseline < 5 || mark_.baseline + mark_.height > 19) return Verdict::no_mark;
    return by_height_on_line();
  }

  void answer(Ravlin mark) {
    work_.source = AnswerSource::position;
    if (context_.in_language(mark)) work_.answer_directly(mark, AnswerSource::position);
  }

  void cs_comma_period() {
    work_.source = AnswerSource::position;
    if (!context_.in_language(comma)) return answer(period);
    if (!context_.in_language(period)) return answer(comma);
    if (!is_possible(comma) && !is_possible(period)) return;
    if (!is_possible(comma)) return answer(period);
    if (!is_possible(period)) return answer(comma);
    if (const auto mark = cs_comma_or_period(work_.segment, work_.features.zoning)) return answer(*mark);
    cs_test_class_list(std::array{context_.class_of(comma), context_.class_of(period)}, work_, context_);
    work_.source = work_.direct ? AnswerSource::mark_list_direct : AnswerSource::mark_list_candidates;
  }

  // Reaches the baseline and is dark all through its lower part.
  bool is_solid_on_baseline() const {
    constexpr int min_dark_feature = 20;                          // half of what even ink gives
    constexpr std::array lower_features{25, 26, 27, 33, 34, 35};  // from the last three bands
    return lines_.baseline.value_or(0) <= work_.segment.height && std::ranges::all_of(lower_features, [&](int feature) {
             return work_.features.zoning[feature] >= min_dark_feature;
           });
  }

  ClassList marks_similar_to(Ravlin mark) const {
    constexpr std::size_t max_extended_list = 7;  // a longer one goes without the answer's own class
    ClassList classes;
    if (mark == hyphen) {
      cs_dash_classes(context_, classes);
      return classes;
    }
    if (mark == comma) {
      if (mark_.is_high()) cs_high_mark_classes(context_, classes);
      cs_comma_classes(mark_.is_high(), context_, classes);
    }
    if (!is_solid_on_baseline()) {
      cs_low_mark_classes(context_, classes);
    } else if (mark != comma) {
      return classes;
    }
    const ClassId own = context_.class_of(mark);
    if (classes.size() <= max_extended_list && own != no_class && std::ranges::find(classes, own) == classes.end()) {
      classes.push_back(own);
    }
    return classes;
  }

  // Lets the prototypes of marks of the same size and place overrule the answer. Position alone takes a typewriter's
  // straight quotation mark for a curly one.
  void try_similar_marks() {
    const DirectAnswer kept = *work_.direct;
    const ClassList classes = marks_similar_to(kept.code);
    if (classes.empty()) return;
    work_.direct.reset();
    cs_test_class_list(classes, work_, context_);
    if (work_.direct) {
      work_.source = AnswerSource::mark_list_direct;
    } else if (kept.code == hyphen || work_.candidates.empty()) {
      work_.answer_directly(kept.code, AnswerSource::position, kept.match);
    } else {
      work_.source = AnswerSource::mark_list_candidates;
    }
  }

  cs_work_struct& work_;
  const cs_context_struct& context_;
  const ReferenceLines& lines_;
  const SizeTable sizes_;
  const Placement mark_;
};

}  // namespace

bool cs_punct_by_position(cs_work_struct& work, cs_context_struct& context, SizeTable sizes) {
  return MarkJudge(work, context, sizes).decide();
}

}  // namespace zelk::csel
