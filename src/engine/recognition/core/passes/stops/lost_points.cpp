#include "engine/recognition/core/passes/stops/lost_points.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <span>
#include <string>
#include <string_view>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/model/clump/candidate.h"
#include "engine/model/clump/clump.h"
#include "engine/model/clump/stop_under_arm.h"
#include "engine/model/font/font_manager.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "host/base/histogram.h"
#include "host/language/character_classes.h"
#include "host/language/web_addresses.h"

namespace zelk {
namespace {

constexpr int min_samples_of_font = 5;
constexpr float min_point_width = 4;  // in pixels; smaller ones look like any speck

// Ink of the candidate other than `left_out`.
bool has_ink(const CLUMPGRP& group, const I2BOX& area, const POLY_STEP* left_out = nullptr) {
  for (const CLUMP& clump : group.clumps()) {
    for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) {
      if (&outline != left_out && outline.intersect(area) > 0) return true;
    }
  }
  return false;
}

struct InkSpan {
  int left;
  int right;
};

// Where the ink of these rows begins and ends.
InkSpan ink_span(const CLUMPGRP& group, int top, int bottom) {
  InkSpan span{group.box.left, group.box.right};
  while (span.left < span.right && !has_ink(group, {span.left, top, span.left + 1, bottom})) ++span.left;
  while (span.left < span.right && !has_ink(group, {span.right - 1, top, span.right, bottom})) --span.right;
  return span;
}

// The feet that break off letters are smaller or flatter, the ends of a "y" and an "f" hang lower.
bool is_like_points_of_font(const POLY_STEP& mark, double point_width, int baseline) {
  constexpr double tolerance = 1.5;  // in pixels
  constexpr double min_area = 0.7;   // of a square as wide as the points
  const auto fits = [&](int size) { return std::abs(size - point_width) <= tolerance; };
  return fits(mark.box.width()) && fits(mark.box.height()) && std::abs(mark.box.bottom - baseline) <= 1 &&
         mark.area >= min_area * point_width * point_width;
}

// For a font that has shown too few points, as that of a single line in small print.
bool is_like_any_point(const POLY_STEP& mark, const Sublines& lines) {
  // In x-heights.
  constexpr double min_width = 0.14;
  constexpr double max_width = 0.36;
  const auto fits = [&](int size) {
    return size >= min_width * lines.x_height() && size <= max_width * lines.x_height();
  };
  return lines.known() && fits(mark.box.width()) && fits(mark.box.height()) &&
         std::abs(mark.box.width() - mark.box.height()) <= 1 && std::abs(mark.box.bottom - lines.baseline) <= 1;
}

// "y." or ".f", where a point stands free under the arm or beside the tail of the letter. A width of 0 is unknown.
std::u16string text_with_free_point(const GRPNCH& pair, double point_width) {
  const CLUMPGRP& group = *pair.group;
  const char16_t letter = pair.choice->get_ch();
  const bool has_arm = pair.choice->is_any_of(u"fkrvwyFPTVWY");
  const bool has_tail = pair.choice->is_any_of(u"fj");
  if (!has_arm && !has_tail) return {};
  const Sublines& lines = group.start->sublines;
  for (const CLUMP& clump : group.clumps()) {
    for (const POLY_STEP& mark : only<POLY_STEP>(clump.outlines)) {
      const bool is_point =
          point_width > 0 ? is_like_points_of_font(mark, point_width, lines.baseline) : is_like_any_point(mark, lines);
      if (!is_point) continue;
      const I2BOX& box = mark.box;
      const bool ink_before = has_ink(group, {group.box.left, box.top, box.left, box.bottom}, &mark);
      const bool ink_after = has_ink(group, {box.right, box.top, group.box.right, box.bottom}, &mark);
      if (has_arm && ink_before && !ink_after) return {letter, u'.'};
      if (has_tail && ink_after && !ink_before) return {u'.', letter};
    }
  }
  return {};
}

// "1." or "1,", where the mark touches the foot of the figure.
std::u16string text_with_touching_mark(const CLUMPGRP& one, int usual_width) {
  constexpr double min_width = 1.3;  // of the usual one; the foot of the next figure makes it 1.25
  constexpr int min_drop = 2;        // in pixels, of a comma below the line
  const Sublines& lines = one.start->sublines;
  const I2BOX& box = one.box;
  if (!lines.known() || box.width() < min_width * usual_width) return {};
  const int middle = (lines.x_line + lines.baseline) / 2;
  if (has_ink(one, {box.left + usual_width - 1, box.top, box.right, middle})) return {};
  // The foot of another figure is not so high. That of a wider face may be, but it reaches as far to the left: a "102"
  // in typewriter type amid other print would become "1.02".
  const int point = usual_width / 3;
  const InkSpan foot = ink_span(one, lines.baseline - 3 * point / 4, lines.baseline - point / 2);
  const InkSpan stem = ink_span(one, lines.baseline - 2 * point, lines.baseline - 2 * point + 1);
  if (foot.right <= box.right - point / 2 || (foot.right - stem.right) - (stem.left - foot.left) < point / 2) return {};
  return box.bottom - lines.baseline >= min_drop ? u"1," : u"1.";
}

// "t," where the comma touches the foot of the letter.
std::u16string text_with_touching_comma(const GRPNCH& pair, const WORDGRP& word, double point_width) {
  constexpr std::u16string_view letters_on_the_line = u"acdehiklmnortuxz";
  constexpr double min_drop = 0.6;   // of the width of a point; in these letters only the tail hangs so low
  constexpr double min_extra = 0.5;  // by which the comma widens the letter, in the same measure
  const char16_t letter = pair.choice->get_ch();
  const CLUMPGRP& group = *pair.group;
  const I2BOX& box = group.box;
  const Sublines& lines = group.start->sublines;
  const FontMeasure usual = font_mgr.ch_width(*pair.choice, &word);
  if (!is_one_of(letter, letters_on_the_line) || !lines.known() || usual.count < min_samples_of_font ||
      box.bottom - lines.baseline < min_drop * point_width || box.width() < usual.mean + min_extra * point_width)
    return {};
  const int below = lines.baseline + 2;
  const int tail_start = box.left + static_cast<int>(usual.mean - point_width);
  const int above_comma = lines.baseline - static_cast<int>(2 * point_width);
  const int letter_end = box.left + static_cast<int>(usual.mean) + 2;
  const bool has_tail = has_ink(group, {tail_start, below, box.right, box.bottom});
  const bool is_clear = !has_ink(group, {box.left, below, tail_start, box.bottom}) &&
                        !has_ink(group, {letter_end, box.top, box.right, above_comma});
  return has_tail && is_clear ? std::u16string{letter, u','} : std::u16string();
}

// Specks and broken feet lie beside letters, too. So a point is taken for one only where it is usual: at the end of a
// word, within an address, and before two or three figures.
bool is_usual(std::span<const GRPNCH> pairs, std::size_t at, std::u16string_view text, bool in_address) {
  const auto is_mark = [&](std::size_t i) { return pairs[i].choice && pairs[i].choice->is_any_of(u".,:;"); };
  const auto is_figure = [&](std::size_t i) { return pairs[i].choice && ChrUIsDigit(pairs[i].choice->get_ch()); };
  if (text.front() == u'.') return in_address && !(at > 0 && is_mark(at - 1));
  const std::size_t next = at + 1;
  if (text.back() == u',' && ChrUIsAlpha(text.front()))
    return next == pairs.size() || (pairs[next].choice && pairs[next].choice->is_any_of(u"\"'”’“‘»«)"));
  if (!ChrUIsDigit(text.front())) return next == pairs.size() || (in_address && !is_mark(next));
  std::size_t end = next;
  while (end < pairs.size() && is_figure(end)) ++end;
  return end - next == 2 || end - next == 3;
}

// A stem with a dot beside its middle, which has nothing above it or below.
bool is_stem_with_raised_dot(const CLUMPGRP& group) {
  const Sublines& lines = group.start->sublines;
  for (const CLUMP& clump : group.clumps()) {
    for (const POLY_STEP& mark : only<POLY_STEP>(clump.outlines)) {
      const I2BOX& box = mark.box;
      if (lines.known() && is_compact(mark) && box.top > lines.x_line && box.bottom < lines.baseline &&
          !has_ink(group, {box.left, group.box.top, group.box.right, group.box.bottom}, &mark))
        return true;
    }
  }
  return false;
}

}  // namespace

void restore_lost_points(const POLY_BASE_ILIST& regions) {
  constexpr int max_width = 200;
  std::map<int, HISTOGRAM> widths_of_one;
  for_each_reading(regions, [&](const WORDGRP& word, const WORD_CH& reading) {
    for (const auto& [group, choice] : reading.pairs()) {
      if (group && choice && choice->is(u'1') && group->box.width() < max_width)
        widths_of_one.try_emplace(word.font, 0, max_width).first->second.add(group->box.width());
    }
  });

  const CLASS_CH point(CLASSIFIER_NAME::AMBI, 0, u".");
  for_each_reading(regions, [&](const WORDGRP& word, WORD_CH& reading) {
    const FontMeasure point_width = font_mgr.ch_width(point, &word);
    const bool knows_points = point_width.count >= min_samples_of_font && point_width.mean >= min_point_width;
    const auto ones = widths_of_one.find(word.font);
    const bool knows_ones = ones != widths_of_one.end() && ones->second.total_count() >= min_samples_of_font;
    const std::u16string spelling = reading.string();
    const bool in_address = spelling.find(u'@') != spelling.npos || holds_web_address(spelling);
    const std::span<GRPNCH> pairs = reading.pairs();
    for (std::size_t i = 0; i < pairs.size(); ++i) {
      GRPNCH& pair = pairs[i];
      if (!pair.group || !pair.choice || pair.choice->length() != 1) continue;
      std::u16string text;
      if (pair.choice->is(u'1')) {
        if (knows_ones) text = text_with_touching_mark(*pair.group, static_cast<int>(ones->second.median()));
      } else if (knows_points || in_address) {
        text = text_with_free_point(pair, knows_points ? point_width.mean : 0);
        if (text.empty() && knows_points) text = text_with_touching_comma(pair, word, point_width.mean);
      }
      if (!text.empty() && is_usual(pairs, i, text, in_address)) read_as(text, pair, reading);
    }
  });
}

void restore_catalan_dots(const POLY_BASE_ILIST& regions) {
  for_each_reading(regions, [](const WORDGRP&, WORD_CH& reading) {
    const std::span<GRPNCH> pairs = reading.pairs();
    for (std::size_t i = 0; i + 1 < pairs.size(); ++i) {
      const bool has_gap = pairs[i + 1].group && pairs[i + 1].group->is_space();  // that the word closed
      if (char_of(pairs[i]) == u'L' && char_at(pairs, i + 1 + has_gap) == u'l' &&
          is_stem_with_raised_dot(*pairs[i].group))
        read_as(u"l·", pairs[i], reading);
    }
  });
}

}  // namespace zelk
