/*
 * Decides which classes a segment is compared with, and in what order. cs_line_codes says which
 * reference lines the top and bottom edges lie on, set_by_lines turns that pair into a library
 * set, and choose_libset puts the classes proposed by the quick classifier and the features ahead
 * of the set's lists. The remaining functions add the classes of dashes, commas and other marks to
 * a list that the caller owns.
 */
#include "engine/recognition/csel/search/library_sets.h"

#include <algorithm>
#include <cstdlib>

#include "host/services/errors.h"

namespace zelk::csel {
namespace {

struct Line {
  std::optional<int> row;
  LineCode code;
};

// The first of the lines that touches the edge, else the nearest.
LineCode line_at(int edge, const std::array<Line, 4>& lines, int resolution_factor) {
  constexpr int touching_distance = 8;  // 1200ths of an inch
  // A missing line counts as farther than any real one. Even times the largest resolution factor,
  // 31, the value is about 520 million and fits an int.
  const auto distance = [&](const Line& line) { return line.row ? std::abs(*line.row - edge) : 1 << 24; };
  for (const Line& line : lines) {
    // At factor 4, a distance of 1 gives 4 and touches, while 2 gives 8 and does not. Among
    // touching lines the order of the array decides, not the distance.
    if (distance(line) * resolution_factor < touching_distance) return line.code;
  }
  return std::ranges::min(lines, {}, distance).code;
}

// The result is a view of lists held by the language data, which must outlive it. Only general
// mode looks at the reference lines.
std::span<const ClassList> library_lists(const cs_work_struct& work, const cs_context_struct& context) {
  const bool single = work.is_single_character();
  switch (context.mode) {
    case Mode::general:
      return context.data->lists_of(set_by_lines({work.top_line, work.bottom_line}, single));
    case Mode::numeric:
      return context.data->lists_of(LibrarySet::all);
    case Mode::alphabetic:
      return context.data->lists_of(single ? LibrarySet::alphabetic_single : LibrarySet::alphabetic);
    default:
      s_halt(7301, "choose_libset content error");
      return {};
  }
}

ClassList proposed_classes(const cs_work_struct& work, const cs_context_struct& context) {
  const auto is_expected = [&](Ravlin code) {
    const CharTypes types = _Xtype(code);
    if (context.mode == Mode::alphabetic && !types.has_any(letter_types)) return false;
    if (context.mode == Mode::numeric && !types.has(CharType::digit)) return false;
    // A single character cannot be a ligature or trigraph, so those are not proposed for one.
    return !work.is_single_character() || !types.has_any({CharType::ligature, CharType::trigraph});
  };
  ClassList classes;
  if (work.quick_class != no_class && is_expected(context.shape_class(work.quick_class).code)) {
    classes.push_back(work.quick_class);
  }
  for (const Ravlin code : work.features.candidates) {
    const ClassId id = context.class_of(code);
    // The quick class already leads the list, so a feature candidate of the same class is left
    // out.
    if (id != no_class && id != work.quick_class && is_expected(code)) classes.push_back(id);
  }
  return classes;
}

void append_mark_classes(LibrarySet marks, const cs_context_struct& context, ClassList& list) {
  const std::vector<ClassList>& lists = context.data->lists_of(marks);
  if (lists.empty()) return;
  // Only the first list of the set is used. Classes already present keep their place, and new ones
  // go to the end.
  for (const ClassId id : lists.front()) {
    if (std::ranges::find(list, id) == list.end()) list.push_back(id);
  }
}

}  // namespace

LibrarySet set_by_lines(LineCodes lines, bool single) {
  using enum LibrarySet;
  const auto [top, bottom] = lines;
  if (top == LineCode::none || bottom == LineCode::none) return single ? unplaced_single : unplaced;
  if (top == LineCode::x_line) {
    if (bottom == LineCode::descender) return single ? descending_single : descending;
    if (bottom == LineCode::baseline) return single ? small_single : small;
    // Reached with the bottom on the x line or the ascender.
    return single ? on_x_line_single : on_x_line;
  }
  if (top == LineCode::ascender) {
    if (bottom == LineCode::descender) return single ? full_height_single : full_height;
    if (bottom == LineCode::baseline) return single ? tall_single : tall;
    return high;
  }
  // The top is now on the baseline or the descender. As descender with descender returns here, the
  // next test can match only baseline with baseline; any other pair has its bottom line above its
  // top line.
  if (bottom == LineCode::descender) return below_baseline;
  if (bottom == top) return on_baseline;
  s_halt(731, "731 csel: subline error");
  return all;
}

LineCodes cs_line_codes(const cs_segment_struct& segment, int resolution_factor) {
  const ReferenceLines& lines = segment.lines;
  // Without a baseline both codes stay at their defaults. With one, line_at always has at least
  // one real row to choose from.
  if (!lines.baseline) return {};
  const Line ascender{lines.ascender, LineCode::ascender};
  const Line x_line{lines.x_line, LineCode::x_line};
  const Line baseline{lines.baseline, LineCode::baseline};
  const Line descender{lines.descender, LineCode::descender};
  // Rows count from the segment's top, so the edges are 0 and height - 1. The two orders differ: a
  // top edge touching several lines prefers the ascender, a bottom edge the baseline.
  return {line_at(0, {ascender, x_line, baseline, descender}, resolution_factor),
          line_at(segment.height - 1, {baseline, descender, x_line, ascender}, resolution_factor)};
}

SearchOrder choose_libset(const cs_work_struct& work, const cs_context_struct& context) {
  return {proposed_classes(work, context), library_lists(work, context)};
}

void cs_dash_classes(const cs_context_struct& context, ClassList& list) {
  append_mark_classes(LibrarySet::dashes, context, list);
}

void cs_high_mark_classes(const cs_context_struct& context, ClassList& list) {
  append_mark_classes(LibrarySet::high_marks, context, list);
}

void cs_low_mark_classes(const cs_context_struct& context, ClassList& list) {
  append_mark_classes(LibrarySet::low_marks, context, list);
}

void cs_comma_classes(bool is_high, const cs_context_struct& context, ClassList& list) {
  append_mark_classes(is_high ? LibrarySet::high_commas : LibrarySet::low_commas, context, list);
}

}  // namespace zelk::csel
