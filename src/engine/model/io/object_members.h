// What the members of each stored class carry. One `transfer` serves both directions, so the two cannot drift apart.
//
// An Archive, which writes or reads, has:
//   open(StoredClass)     the members of one object, whose `value`, `retired`, `count` and `next` each pass one member;
//                         `next` is true when the caller is to transfer it
//   bits(value, width)    a field of a composite member
//   elements(list, count) the members of a list
//   and the composite members that link objects: chop_links, candidates, outline_count, shape and children.
#pragma once

#include <array>
#include <optional>
#include <string>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/region/region.h"
#include "engine/model/font/font_stats.h"
#include "engine/model/io/object_table.h"
#include "engine/model/word/word_group.h"

namespace zelk {

// The members of one object, with shorthands for their usual kinds.
template <class Archive>
class Members {
 public:
  // Opening the class gives a cursor that passes its members one after another. The order of the
  // calls in each `transfer` is therefore the order of the stored members and cannot be changed
  // freely.
  Members(Archive& archive, StoredClass stored_class) : archive_(archive), cursor_(archive.open(stored_class)) {}

  bool next() { return cursor_.next(); }
  // Uses up one member to which no field corresponds, so that those after it keep their places.
  void retired() { cursor_.retired(); }
  // The caller must go by the result, not by `present`, since on reading the two can differ.
  int count(int present) { return cursor_.count(present); }

  // The comma fold runs from left to right, so the order of the arguments is the order of the
  // members. They are taken by reference because reading assigns to them.
  template <class... Values>
  void values(Values&... each) {
    (cursor_.value(each), ...);
  }
  // Each object takes one member of its owner and then opens a class of its own. When `next` is
  // false the object is left untouched.
  template <class... Objects>
  void embedded(Objects&... each) {
    ((next() ? transfer(archive_, each) : void()), ...);
  }
  template <class Flag>
  void flags(Flags<Flag>& word, std::initializer_list<Flag> stored_flags) {
    for (const Flag which : stored_flags) {
      // Every flag is a member of its own, passed as a bool. Setting it again changes nothing on
      // writing and stores the result on reading, so no test of the direction is needed. The order
      // of `stored_flags` is part of the format.
      bool on = word.has(which);
      values(on);
      word.set(which, on);
    }
  }
  template <class Element>
  void list(DLIST<Element>& elements) {
    // The count is passed as the member before the elements themselves are handled.
    archive_.elements(elements, count(elements.size()));
  }

 private:
  Archive& archive_;
  typename Archive::Cursor cursor_;
};

void transfer(auto& archive, I2COORD& point) { Members(archive, StoredClass::point).values(point.x, point.y); }

void transfer(auto& archive, F4COORD& point) { Members(archive, StoredClass::float_point).values(point.x, point.y); }

// The box is stored as two points. On writing it is rebuilt from the same corners and so keeps its
// value.
void transfer(auto& archive, I2BOX& box) {
  I2COORD least = box.min_corner();
  I2COORD greatest = box.max_corner();
  Members(archive, StoredClass::box).embedded(least, greatest);
  box = {least.x, least.y, greatest.x, greatest.y};
}

void transfer(auto& archive, RGB8& colour) {
  Members(archive, StoredClass::colour).values(colour.red, colour.green, colour.blue);
}

void transfer(auto& archive, CHOP_PT& point) {
  using enum CHOP_FLAGS;
  Members members(archive, StoredClass::chop_point);
  members.embedded(point.pos);
  // The links are pointers in memory, so the archive has to translate them; they are stored as
  // places in the order of `chop_family`.
  if (members.next()) archive.chop_links(point);
  members.values(point.index, point.value, point.dir, point.type);
  // The flags follow the order of the format, so a new one cannot simply be slipped in between.
  members.flags(point.flags, {ends_flat_run, in_seam, dead, tie_winner, useful_cut, useful_seam, tie_loser});
  members.values(point.kcon, point.lp);
}

// A choice's four score bytes hold either its two log-probabilities or its distance, ratings and rank.
using ScoreBytes = std::array<std::int8_t, 4>;
// On writing, this packs whichever set of scores `is_log_prob` selects; the narrower scores are
// cut to one byte each.
ScoreBytes score_bytes(const CLASS_CH& choice);
void set_scores(CLASS_CH& choice, ScoreBytes bytes);

// The length has four bits, so a stored string has 0 to 15 characters. On reading, the resize
// makes room for the characters before they arrive; on writing it changes nothing.
void transfer_string(auto& archive, CLASS_CH& choice) {
  std::u16string text(choice.get_str());
  std::size_t length = text.size();
  archive.bits(length, 4);
  text.resize(length);
  for (char16_t& ch : text) archive.bits(ch, 16);
  choice.set_string(text);
}

void transfer(auto& archive, CLASS_CH& choice) {
  using enum CLASS_CH_FLAGS;
  Members members(archive, StoredClass::choice);
  members.retired();
  members.values(choice.tag);
  members.retired();
  members.flags(choice.flags, {optimal, rejected, duplicate});
  members.values(choice.classifier);
  if (members.next()) transfer_string(archive, choice);
  // The scores travel as raw bytes because their meaning is not yet known here: the `log_prob`
  // flag is stored after them.
  ScoreBytes scores = score_bytes(choice);
  members.values(scores[0], scores[1], scores[2], scores[3]);
  members.flags(choice.flags, {log_prob, bad_sublines});
  // This has to wait until the flags are in, since `set_scores` asks `is_log_prob` whether the
  // bytes are two log-probabilities or four separate scores.
  if (archive.reading) set_scores(choice, scores);
}

void transfer(auto& archive, CLUMPGRP& group) {
  using enum CLUMPGRP_FLAGS;
  Members members(archive, StoredClass::candidate);
  members.embedded(group.box);
  members.list(group.choices);
  members.values(group.weight, group.clump_count);
  // The flags of a candidate pass in three runs, with other members between them. Gathering them
  // into one call would shift all the members after it.
  members.flags(group.flags, {best_path, optimal});
  members.retired();
  members.values(group.strong_chops, group.strongest_chop);
  members.retired();
  members.retired();
  members.flags(group.flags, {combined, test_made, pcc_fragment, bad_sublines});
  members.values(group.joined_lp, group.broken_lp, group.segmentation_lp, group.vintage, group.chop_state);
  members.flags(group.flags, {separable});
}

void transfer(auto& archive, CLUMP& clump) {
  using enum CLUMP_FLAGS;
  Members members(archive, StoredClass::clump);
  Sublines& lines = clump.sublines;
  members.embedded(clump.box);
  members.values(lines.baseline, lines.descender_line, lines.x_line, lines.cap_line);
  members.values(clump.underline_thickness, clump.underline_offset);
  members.flags(clump.flags, {inverse, row_repeat, row_repeat_run, column_repeat, column_repeat_run});
  members.retired();
  members.flags(clump.flags, {fixed_pitch, line_end, wide_space});
  // The space is reached through a getter and a setter, so a copy is passed and put back only on
  // reading.
  CLUMP_SPACE space = clump.space();
  members.values(space);
  if (archive.reading) clump.set_space(space);
  // Left to the archive, because candidates refer to the clumps where they start and end.
  if (members.next()) archive.candidates(clump);
  // The count is kept by the archive, not by the clump. It must be something that can be assigned
  // to, since `values` takes references.
  members.values(archive.outline_count(clump));
}

void transfer(auto& archive, WORDGRP& word) {
  using enum WORDGRP_FLAGS;
  Members members(archive, StoredClass::word);
  members.embedded(word.box, word.colour);
  members.values(word.break_count);
  members.flags(word.flags, {stored, done, ambiguities_tried});
  members.retired();
  members.flags(word.flags, {fixed});
  members.values(word.font);
  members.flags(word.flags, {noise, italic});
}

void transfer(auto& archive, WORDBRK& word_break) {
  Members members(archive, StoredClass::word_break);
  members.list(word_break.words);
  members.embedded(word_break.box);
  members.values(word_break.clump_count, word_break.vintage, word_break.font);
}

void transfer(auto& archive, BEZIER& curve) {
  Members members(archive, StoredClass::bezier);
  members.values(curve.last);
  // `last` is an index into `points`, so it must lie within the array. All the points are passed
  // whatever it says, which keeps the layout of a curve the same.
  archive.require(curve.last >= 0 && curve.last < std::ssize(curve.points));
  for (F4COORD& point : curve.points) members.embedded(point);
}

void transfer(auto& archive, BSPLINE& spline) {
  Members members(archive, StoredClass::spline);
  // Passed as unsigned so that a count of 8 does not come back negative.
  auto count = static_cast<unsigned>(spline.count);  // 8 has the top bit of its field set
  members.values(count, spline.fit_error);
  // A count beyond the array is not taken over, and the spline keeps the one it had. All segments
  // are passed in either case, used or not.
  if (archive.require(count <= BSPLINE::max_segments)) spline.count = static_cast<int>(count);
  for (BEZIER& segment : spline.segments) members.embedded(segment);
}

void transfer(auto& archive, TEXT_LINE& line) {
  Members members(archive, StoredClass::text_line);
  members.embedded(line.box);
  members.values(line.left_limit, line.left_edge, line.right_limit, line.right_edge);
  members.embedded(line.baseline);
}

// The members that outlines and regions both begin with.
template <class Archive>
void transfer_node(Archive& archive, Members<Archive>& members, auto& node) {
  // Shape, colour and hole are copied out first, because they are passed before the node's shape
  // is set up but can be applied only after it.
  POLY_SHAPE shape = node.shape_metric();
  auto colour = static_cast<std::uint8_t>(node.color());
  bool hole = node.is_hole();
  members.values(shape, colour, hole);
  if (members.next()) archive.shape(node);
  // Only now, since setting the shape up resets them. The two lowest colours stand for the default polarities.
  if (archive.reading) {
    node.set_shape(shape);
    // A stored 0 or 1 becomes `no_outline_color` or the value after it; a colour such as 5 is
    // taken as it is.
    node.set_color(colour <= 1 ? no_outline_color + colour : colour);
    node.set_flag(POLY_FLAGS::hole, hole);
  }
  // The node is handed over along with its list, so that the archive knows whose children they
  // are.
  if (members.next()) archive.children(node.children, &node);
}

void transfer(auto& archive, POLY_STEP& outline) {
  Members members(archive, StoredClass::outline);
  transfer_node(archive, members, outline);
  // The outline's own chop points come after its children in the format, although `chop_family`
  // numbers them before the children's.
  members.list(outline.chop_pts());
}

// The four flags share one member as single bits, hence `bits` here and not `members.flags`, which
// would use up a member for each.
void transfer_region_flags(auto& archive, POLY_REGN& region) {
  using enum REGN_FLAGS;
  for (const REGN_FLAGS which : {fixed_pitch, dot_matrix, fragmented, inverse}) {
    bool on = region.region_flag(which);
    archive.bits(on, 1);
    region.set_region_flag(which, on);
  }
}

// The three controls are one member of three bytes. They go through an array because the region
// takes them back only together, in a single call.
void transfer_parse_controls(auto& archive, POLY_REGN& region) {
  std::array controls{region.textcol_flag(), region.table_flag(), region.graphics_flag()};
  for (PARSE_CONTROL& control : controls) archive.bits(control, 8);
  region.set_parse_controls(controls[0], controls[1], controls[2]);
}

// A region without a language is passed as -2. On reading, any number that `is_language` turns
// down leaves the language undecided, so no invalid enumerator gets into the region.
void transfer_language(auto& members, std::optional<LANGUAGES>& language) {
  constexpr int undecided = -2;
  int number = language ? static_cast<int>(*language) : undecided;
  members.values(number);
  language = is_language(number) ? std::optional(static_cast<LANGUAGES>(number)) : std::nullopt;
}

void transfer(auto& archive, POLY_REGN& region) {
  Members members(archive, StoredClass::region);
  transfer_node(archive, members, region);
  // The members from here on follow those that a region shares with an outline, so `transfer_node`
  // has to run first.
  members.values(region.type);
  members.list(region.clumps);
  members.list(region.wordbrks);
  members.values(region.pitch, region.unit_width, region.text_tally, region.xheight, region.join_fraction,
                 region.chop_fraction);
  transfer_language(members, region.language);
  members.values(region.zone_order, region.character_filter, region.justification);
  members.list(region.textlines);
  members.values(region.kern_gap);
  if (members.next()) transfer_region_flags(archive, region);
  if (members.next()) transfer_parse_controls(archive, region);
  // The format has room for two statistics that no stage keeps.
  int spare_count = 0;
  float spare_measure = 0;
  // The two spare values are locals: zeros are written for them, and whatever is read into them is
  // dropped. They must stay in the list, or the digit pitch and the main font would be taken from
  // the wrong members.
  members.values(region.tiny_outline_rate, region.space_size, spare_count, region.digit_pitch_count, spare_measure,
                 region.digit_pitch, region.main_font);
  members.list(region.noise_clumps);
}

void transfer(auto& archive, CH_METRIC& metric) {
  Members(archive, StoredClass::metric)
      .values(metric.mean, metric.count, metric.reference, metric.spread, metric.sum_of_squares);
}

void transfer(auto& archive, FONT_STAT& font) {
  constexpr int max_classes = 1 << 16;
  Members members(archive, StoredClass::font);
  // Of the digit pitch only the mean and the count are passed; its spread is not, unlike those of
  // the space and the kern below.
  members.values(font.letter_unit, font.digit_pitch.mean, font.digit_pitch.count, font.italic_count,
                 font.fixed_pitch_balance);
  members.embedded(font.x_height);
  for (CH_METRIC& height : font.cap_heights) members.embedded(height);
  members.embedded(font.descender);
  for (FontMeasure* gap : {&font.space, &font.kern}) members.values(gap->mean, gap->spread, gap->count);
  members.embedded(font.stroke_width, font.italic_slope);
  const int class_count = members.count(font.class_count());
  // The count is tested before the vector is resized: above 65536 the classes stay as they were,
  // and the loop below runs over those.
  if (archive.require(class_count <= max_classes)) font.classes.resize(class_count);
  // The width is the only statistic of a class that is passed. The loop relies on the resize above
  // to have made the entries it fills on reading.
  for (FONT_STAT::ClassStats& stats : font.classes) transfer(archive, stats.width);
}

// Chop points link to each other by their place, from 1, in the family of an outline: its own points, then those of
// each of its children.
std::vector<CHOP_PT*> chop_family(POLY_STEP& head);

}  // namespace zelk
