// The decisions on single gaps, and on the gaps in numbers and compounds.
//
// Blocking classes the gaps before the letters and their fonts are known. Here each is held against the spaces and
// kerns of its font. Otherwise typewriter type, with its wide gaps around narrow letters, would fall apart:
// "lint i an", "dp kg". What leans to neither side is left as a doubtful space, for the dictionaries to decide.

#include "engine/recognition/core/spacing/gap_decisions.h"

#include <algorithm>
#include <span>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/region/region.h"
#include "engine/model/font/font_manager.h"
#include "engine/model/font/font_tunables.h"
#include "engine/model/word/word_group.h"
#include "engine/recognition/core/fonts/gap_samples.h"
#include "engine/recognition/core/spacing/digit_cells.h"
#include "engine/recognition/core/spacing/letter_row.h"
#include "engine/recognition/core/spacing/number_gaps.h"
#include "engine/recognition/core/spacing/tunables.h"
#include "host/language/alphabets.h"
#include "host/language/character_classes.h"
#include "host/language/drawn_signs.h"

namespace zelk {
namespace {

// By so many deviations a gap must lean to count as a space, or as a kern.
DOUBLE_THRESHOLD spacing_z_margin{"spacing_z_margin", 1.45};
// The ordinary gap in a compound as a share of the cap height, and by how much a space there exceeds the gaps nearby.
DOUBLE_THRESHOLD spacing_compound_height_ratio{"spacing_compound_height_ratio", 0.125};
DOUBLE_THRESHOLD spacing_compound_gap_ratio{"spacing_compound_gap_ratio", 2.0};

constexpr int number_split_margins = 3;
constexpr int min_number_length = 3;
constexpr int compound_threshold_level = 3;  // of fontmgr_new_fcon

bool are_adjacent(const PlacedChar& left, const PlacedChar& right) { return left.group->end == right.group->start; }

bool is_in_text(const PlacedChar& letter) {
  const FONT_STAT* font = font_mgr.nfont_from_index(letter.word->font);
  return font && font->knows_spaces();
}

// French parts these marks from the word. Old books in other languages did so by a thin space, which the gap tables
// know and which is none.
bool may_follow_space(const PlacedChar& mark) {
  const CLUMP* next = mark.group->end;
  if (next && ChrUIsDigit(next->first_char())) return false;  // as in "1:6"
  const TEXT_LINE* line = mark.word->first_break->line;
  return mark.choice->is_any_of(u";:!?»") && line && line->region && line->region->language == LANGUAGES::french;
}

// A heading of one word has no spaces to measure, so its font may take the gap after the C of "Contents" for one. In
// text, the overhanging letters of "if you" can stand as close.
bool is_too_narrow_for_space(const MeasuredGap& gap, const PlacedChar& left, const PlacedChar& right) {
  constexpr double narrowest_space = 0.3;    // in x-heights
  constexpr float min_share_in_text = 0.6f;  // of the usual space, with the overhangs taken into account
  if (ink_gap(left, right) >= narrowest_space * left.group->start->sublines.x_height()) return false;
  return !is_in_text(left) || gap.narrower() < min_share_in_text * gap.model.space;
}

// A lone word does not show what its spaces would be like, so its font may take the room beside an "l" or an "r" for
// one, as in "I eaders". A true space is wider than that.
bool is_inside_lone_word(const PlacedChar& left, const PlacedChar& right) {
  constexpr double narrowest_space = 0.4;  // in x-heights; the space of "a long" may have 0.43
  const WORD_CH* reading = left.word->hypotheses.front();
  return left.word == right.word && reading && reading->from_dictionary() && !is_in_text(left) &&
         ink_gap(left, right) < narrowest_space * left.group->start->sublines.x_height();
}

// In a word that stands alone, as in the cell of a table, a gap that is no wider than another one is no space. Without
// this, names that no dictionary has would fall apart: "Sel by" and "I lkley".
bool is_even_gap_of_lone_word(const PlacedChar& left, const PlacedChar& right) {
  constexpr double narrowest_space = 0.4;  // in x-heights, as is the next
  constexpr double distance_of_next_cell = 2;
  constexpr double max_excess = 1.35;
  constexpr int longest_word = 12;  // a line of tightly set prose also has spaces as narrow
  // In a heading in small capitals, the space of "AS OF" may be as narrow. An I may be an l.
  const bool may_be_small = ChrUIsLower(right.choice->get_ch()) || right.choice->is(u'I');
  if (is_in_text(left) || !ChrUIsAlpha(left.choice->get_ch()) || !may_be_small) return false;
  const int gap = ink_gap(left, right);
  const int x_height = left.group->start->sublines.x_height();
  if (gap >= narrowest_space * x_height) return false;
  bool has_equal = false;
  int length = 2;
  const auto is_last_word = [&](const CLUMP* clump, auto step) {
    for (const CLUMP* next = step(clump); next; next = step(next)) {
      if (next->is_space()) continue;
      const int other = std::max(next->box.left - clump->box.right, clump->box.left - next->box.right);
      if (other >= narrowest_space * x_height) return other >= distance_of_next_cell * x_height;
      has_equal |= gap <= max_excess * other;
      if (++length > longest_word) return false;
      clump = next;
    }
    return true;
  };
  return is_last_word(left.group->start, [](const CLUMP* clump) { return clump->previous(); }) &&
         is_last_word(right.group->start, [](const CLUMP* clump) { return clump->next(); }) && has_equal;
}

// Without spaces to compare with, a font may take the room beside the V of "Vorfrühling" or "Villeh." for one.
bool is_beside_overhang(const PlacedChar& left, const PlacedChar& right) {
  constexpr double narrowest_space = 0.35;  // in x-heights
  return !is_in_text(left) && ChrUIsUpper(left.choice->get_ch()) && ChrUIsLower(right.choice->get_ch()) &&
         ink_gap(left, right) < narrowest_space * left.group->start->sublines.x_height();
}

// Capitals before a figure are a code, whose upright stems leave much room. A column of nothing but "RR2Y" has no space
// to compare that with, and the heading "Invoice INV/2023" hardly one.
bool is_inside_lone_code(const MeasuredGap&, const PlacedChar& left, const PlacedChar& right) {
  constexpr double narrowest_space = 0.4;  // in x-heights
  const CLUMP* before = left.group->start->previous();
  // A V may consist of two clumps, of which the second passes for a slash or an l.
  const auto may_precede_figure = [](char16_t ch) { return ChrUIsAlpha(ch) || is_one_of(ch, u"/-"); };
  const CLUMP* next = right.group->end;
  while (next && may_precede_figure(next->first_char())) next = next->next();
  const bool begins_word = !before || before->is_space();  // unlike the R of "PAPER A4"
  return !is_in_text(left) && begins_word && ChrUIsUpper(left.choice->get_ch()) &&
         ChrUIsUpper(right.choice->get_ch()) && next && !next->is_space() && ChrUIsDigit(next->first_char()) &&
         ink_gap(left, right) < narrowest_space * left.group->start->sublines.x_height();
}

// The gap tables allow for the room that kerning takes from "VAT" and "SPAN". But a true space is not kerned, and keeps
// its room between two capitals. Only the tail of a J may reach back through that of "XIV Johan".
bool is_kerned_pair(const PlacedChar& left, const PlacedChar& right) {
  constexpr double widest_kerned_gap = 0.2;  // in x-heights; in narrow faces, the space of "AT A" has 0.27
  return ChrUIsUpper(left.choice->get_ch()) && ChrUIsUpper(right.choice->get_ch()) && !right.choice->is(u'J') &&
         ink_gap(left, right) < widest_kerned_gap * left.group->start->sublines.x_height();
}

// Some faces kern the space between a stop and the quotation mark over it, and the dictionaries cannot tell that
// "Kerr.“I’ll" is no word. In German, the mark closes a quotation and no letter follows.
bool is_space_before_quotation(const MeasuredGap& gap, const PlacedChar& left, const PlacedChar& right) {
  constexpr float min_above_kern = 1.5f;
  const CLUMP* before = left.group->start->previous();
  if (before && before->is_space()) before = before->previous();
  const bool may_be_code = before && is_one_of(before->first_char(), u"'\"‘’“”");  // as '"a","b"' and '"a":"b"'
  if (may_be_code && left.choice->is_any_of(u",:;")) return false;
  return left.choice->is_any_of(u".,:;!?") && right.choice->is_any_of(u"“”„‘\"") && right.group->end &&
         ChrUIsAlpha(right.group->end->first_char()) && gap.above_kern(gap.ink) >= min_above_kern;
}

bool is_sign_between_words(const PlacedChar& at) {
  return at.choice->is_any_of(u"≤≥<>=≠≈×÷–—№€£$₺₽₴₹°&") ||
         is_drawn_sign(at.choice->get_ch());
}

// Not the L of "mg/dL", nor an "l" that was read as an I.
bool begins_name(const PlacedChar& letter) {
  const CLUMP* next = letter.group->end;
  return ChrUIsUpper(letter.choice->get_ch()) && !letter.choice->is(u'I') && next && ChrUIsLower(next->first_char());
}

// Beside a sign, between a letter and a figure and before the capital of a name, the dictionaries cannot tell whether
// there is a space: "34 °C", "№ 443", "x ≤ 5", "BG99 RRWZ", "El Salvador".
bool is_unknown_to_dictionaries(const PlacedChar& left, const PlacedChar& right) {
  const auto is_letter = [](const PlacedChar& at) { return ChrUIsAlpha(at.choice->get_ch()); };
  const auto is_figure = [](const PlacedChar& at) { return ChrUIsDigit(at.choice->get_ch()); };
  if (ChrUIsLower(left.choice->get_ch()) && begins_name(right)) return true;
  if (is_sign_between_words(left)) return is_letter(right) || is_figure(right);
  if (is_sign_between_words(right)) return is_letter(left) || is_figure(left);
  return (is_letter(left) && is_figure(right)) || (is_figure(left) && is_letter(right));
}

// Between the part of a letter on the rows of the small letters and all of the next that stands on the baseline, so
// that the bar of a T takes its room.
int gap_below_hook(const CLUMPGRP& left, const CLUMPGRP& right) {
  const Sublines& lines = left.start->sublines;
  const int top = std::min<int>(lines.x_line, right.box.top);
  if (lines.x_height() <= 0) return 0;
  std::vector<int> right_edges(lines.x_height(), -max_coordinate);
  std::vector<int> left_edges(lines.baseline - top, max_coordinate);
  for (const CLUMP& clump : left.clumps()) {
    for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines))
      outline.right_edge_profile(lines.x_line, lines.baseline, right_edges);
  }
  for (const CLUMP& clump : right.clumps()) {
    for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines))
      outline.left_edge_profile(top, lines.baseline, left_edges);
  }
  return std::ranges::min(left_edges) - std::ranges::max(right_edges);
}

// In old-style faces the hook of an "f" reaches over the whole space, and the dictionaries that should then decide know
// neither "ofJanuary" nor an English "ifyou" on a page in another language. A tall small letter keeps clear of the hook
// within a word, too, as in the Danish "afbryde".
bool is_space_under_hook(const MeasuredGap& gap, const PlacedChar& left, const PlacedChar& right) {
  constexpr float min_share = 0.7f;  // of the usual space; the letters of a word have up to 0.3
  const Sublines& lines = left.group->start->sublines;
  const bool fits_under_hook = right.group->box.top > lines.x_line - lines.x_height() / 3;
  return left.choice->is(u'f') && ChrUIsAlpha(right.choice->get_ch()) && is_in_text(left) &&
         (fits_under_hook || ChrUIsUpper(right.choice->get_ch())) &&
         static_cast<float>(gap_below_hook(*left.group, *right.group)) >= min_share * gap.model.space;
}

bool is_strong_space(const MeasuredGap& gap) {
  return gap.above_kern(gap.narrower()) > spacing_z_strong && gap.narrower() > gap.model.threshold;
}

// The dictionaries find "511811" as good as "51 1811". In spaced-out numbers, in italics and beside a 1, the gap has up
// to 0.65 of the usual space, and a true space nearly always 0.8 or more. In faces with narrow spaces the room behind a
// 1 has up to 0.8, but no more than that parts the 1 from the next figure's cell.
bool parts_numbers(const MeasuredGap& gap, const PlacedChar& left, const PlacedChar& right) {
  const FONT_STAT* font = font_mgr.nfont_from_index(left.word->font);
  if (!font || !ChrUIsDigit(left.choice->get_ch()) || !ChrUIsDigit(right.choice->get_ch())) return false;
  const bool may_be_room_of_one = left.choice->is(u'1') && are_in_adjacent_cells(font->digit_pitch.mean, left, right);
  const float min_share = may_be_room_of_one ? 0.85f : 0.75f;
  return static_cast<float>(ink_gap(left, right)) >= min_share * std::max(font->space.mean, gap.model.space);
}

// No dictionary will tell where a number ends, so a wide gap in one is decided here and now.
bool clearly_ends_number(const MeasuredGap& gap, const PlacedChar& left, const PlacedChar& right) {
  constexpr std::u16string_view digits = u"0123456789";
  const char16_t left_ch = left.choice->get_ch();
  const char16_t right_ch = right.choice->get_ch();
  const WORD_CH* reading = left.word->hypotheses.front();
  const bool is_wide = gap.leaning(gap.narrower()) >= static_cast<float>(number_split_margins * spacing_z_margin);
  const bool inside_parenthesis = left_ch == u'(' || right_ch == u')';
  const bool beside_digit = is_one_of(left_ch, digits) || is_one_of(right_ch, digits);
  return is_wide && beside_digit && !inside_parenthesis && reading && reading->strlen() >= min_number_length;
}

// A gap about as wide as the usual space is one. The dictionaries find "Kirill Ishanov" no better than "KirillIshanov",
// nor "P. J." than "P.J." or "(b) the" than "(b)the".
bool is_usual_word_space(const MeasuredGap& gap, const PlacedChar& left, const PlacedChar& right) {
  constexpr int min_margins = 3;
  // The hook of the "f" in "if you" reaches far over the arm of the "y".
  const int max_below_space = left.choice->is(u'f') && right.choice->is_any_of(u"vwy") ? 2 : 1;
  const auto is_sign = [](const PlacedChar& at) { return is_sign_between_words(at) || at.choice->is_any_of(u"±+"); };
  const bool may_end = ChrUIsAlNum(left.choice->get_ch()) || is_sign(left) || left.choice->is_any_of(u".,;:)]%");
  const bool is_time = left.choice->is(u':') && ChrUIsDigit(right.choice->get_ch());  // or an address: "d2:ce:10"
  const bool may_begin = (ChrUIsAlNum(right.choice->get_ch()) || is_sign(right)) && !is_time;
  return may_end && may_begin && is_in_text(left) && gap.below_space(gap.narrower()) <= max_below_space &&
         gap.leaning(gap.narrower()) >= static_cast<float>(min_margins * spacing_z_margin);
}

// The slant of an italic "XX.," leaves as much room before the comma as a narrow space, but more follows. Printed " , "
// has even gaps. The "://" and "~/" of addresses are set wide in some faces.
bool closes_up(const MeasuredGap& gap, const PlacedChar& left, const PlacedChar& right) {
  constexpr double max_share = 0.75;      // of the room behind the mark
  constexpr float widest_in_unit = 0.7f;  // of the usual space; "°F" has up to 0.61, and a space behind "º" 0.8 or more
  // In heights, from the middle of the 1, which may be a bare stem: that of "1º" is up to 0.5, and "1 °C" 0.59 or more.
  constexpr double widest_behind_one = 0.57;
  if (right.choice->is(u'/')) return left.choice->is_any_of(u"/:~");
  if (left.choice->is(u'°')) {  // "°F", but also the Spanish door "4.º F"
    return right.choice->is_any_of(u"CF") &&
           static_cast<float>(ink_gap(left, right)) < widest_in_unit * gap.model.space;
  }
  const Sublines& lines = right.group->start->sublines;
  if (left.choice->is(u'1') && right.choice->is_any_of(u"°º"))
    return right.group->box.left - digit_cell_centre({left.group, left.choice}) <
           widest_behind_one * left.group->box.height();
  const bool is_point =
      right.choice->is(u'.') && !left.choice->is(u'.') && right.group->box.bottom >= lines.baseline - 1;
  if (!is_point && !right.choice->is(u',')) return false;
  const CLUMP* next = right.group->end;
  if (next && next->is_space()) next = next->next();
  const int room_behind = next ? next->box.left - right.group->box.right : 0;
  const bool ends_line = !next || room_behind < 0;
  return ends_line || right.group->box.left - left.group->box.right <= max_share * room_behind;
}

// Where the dictionaries cannot tell, as in the date "03. 11." and the lists "13, 1" and "Zulia, Vargas" too, the bare
// gap does. The gap tables allow for much room beside a "1" and a sign. In ten faces spaces have 0.8 of their usual
// width there, and the room beside the "1" of "494f15" up to 0.7.
bool is_bare_space(const MeasuredGap& gap, const PlacedChar& left, const PlacedChar& right) {
  const float min_share = left.choice->is(u',') && !right.choice->is(u'1') ? min_share_behind_comma : 0.76f;
  const bool is_one_in_code = (left.choice->is(u'1') && ChrUIsAlpha(right.choice->get_ch())) ||
                              (right.choice->is(u'1') && ChrUIsAlpha(left.choice->get_ch()));
  const bool may_end_number = left.choice->is_any_of(u".,") && ChrUIsDigit(right.choice->get_ch());
  const bool parts_list = left.choice->is(u',') && ChrUIsAlpha(right.choice->get_ch());
  return !is_one_in_code && (may_end_number || parts_list || is_unknown_to_dictionaries(left, right)) &&
         is_in_text(left) && gap.leaning(gap.wider()) > -spacing_z_margin &&
         static_cast<float>(ink_gap(left, right)) >= min_share * gap.model.space;
}

// What a 1 leaves empty on the right of its cell, where all figures have one width.
double blank_behind_one(const PlacedChar& figure) {
  const FONT_STAT* font = font_mgr.nfont_from_index(figure.word->font);
  if (!figure.choice->is(u'1') || !font || !font->has_fixed_digits()) return 0;
  const double cell_end = digit_cell_centre({figure.group, figure.choice}) + font->digit_pitch.mean / 2;
  return std::max(0.0, cell_end - figure.group->box.right);
}

// As the l of "3 l mléka". The gap tables allow for much room beside an l, but in a tightly set line, a letter with as
// much room before it as behind it is a word.
bool is_space_before_unit(const MeasuredGap&, const PlacedChar& left, const PlacedChar& right) {
  constexpr double min_share = 0.8;        // of the room behind the letter; that of "36c" has 0.3
  constexpr double narrowest_space = 0.3;  // in x-heights
  const CLUMP* space = right.group->end;
  const CLUMP* next = space && space->is_space() ? space->next() : nullptr;
  const bool may_be_unit = ChrUIsLower(right.choice->get_ch()) || right.choice->is(u'I');  // an I may be an l
  if (!next || !ChrUIsDigit(left.choice->get_ch()) || !may_be_unit || ChrUIsDigit(next->first_char()))  // "59501a162"
    return false;
  const int room_behind = next->box.left - right.group->box.right;
  const double gap = ink_gap(left, right) - blank_behind_one(left);
  return room_behind > 0 && gap >= min_share * room_behind &&
         gap >= narrowest_space * left.group->start->sublines.x_height();
}

// A 0 may still pass for an O, and is put right only once "1 O" is one word. The O of "1 OF 3" is none.
bool may_be_figure(const PlacedChar& letter) {
  const CLUMP* next = letter.group->end;
  const bool ends_word = !next || next->is_space();
  return ChrUIsDigit(letter.choice->get_ch()) || (letter.choice->is(u'O') && ends_word);
}

// In old-style figures the "51" of "513" has room for half a space, and an address leaves as much behind its colons. A
// bare 1 leaves more, and "10 units" would be read as "1 0 units".
bool is_too_narrow_for_figures(const MeasuredGap& gap, const PlacedChar& left, const PlacedChar& right) {
  constexpr float narrowest_space = 0.6f;              // of the usual one
  constexpr float narrowest_space_behind_one = 0.75f;  // on a page that has enough spaces to compare with
  constexpr int enough_spaces = 20 * same_font_space_weight;
  const bool follows_figure = ChrUIsDigit(left.choice->get_ch());
  if (!may_be_figure(right) || !(follows_figure || left.choice->is(u':'))) return false;
  const auto share_of_space = static_cast<float>(ink_gap(left, right)) / gap.model.space;
  const FONT_STAT* font = font_mgr.nfont_from_index(left.word->font);
  const bool has_spaces = font && font->space.count >= enough_spaces;
  if (left.choice->is(u'1') && is_in_cell_beside(left, right) &&
      (!has_spaces || share_of_space < narrowest_space_behind_one))
    return true;
  if (is_in_text(left)) return share_of_space < narrowest_space;
  if (!follows_figure) return false;
  if (are_too_close_for_space(left, right)) return true;
  return font && font->digit_pitch.mean > 0 && is_inside_spaced_out_number(font->digit_pitch.mean, left, right);
}

// In "87LKW-8JVUI" the tail of the J reaches no further than its own cell, so there it takes no room from a space.
bool is_inside_code(const MeasuredGap& gap, const PlacedChar& left, const PlacedChar& right) {
  const CLUMP* next = right.group->end;
  return right.choice->is(u'J') && next && !next->is_space() && !ChrUIsLower(next->first_char()) &&
         !ChrUIsLower(left.choice->get_ch()) && gap.below_space(gap.narrower()) > 1;
}

// Words in typewriter type or in a wider set face have wider gaps than the text around them: "add u se r", "LON DO N".
bool is_inside_word_of_other_face(const MeasuredGap& gap, const PlacedChar& left, const PlacedChar& right) {
  const auto is_figure = [](const PlacedChar& at) { return ChrUIsDigit(at.choice->get_ch()); };
  const auto is_high = [&](const PlacedChar& at) { return ChrUIsUpper(at.choice->get_ch()) || is_figure(at); };
  const LetterRow row(*left.word->first_break->line, left.word->font);
  const int place = row.gap_between(left, right);
  if (row.is_in_even_pitch(place) || row.is_in_address(place, gap.model.space)) return true;
  return is_in_text(left) && is_high(left) && is_high(right) &&
         (row.is_like_others_in_word(place, gap.ink, gap.model.space) ||
          (is_figure(left) && is_figure(right) && row.continues_code(place, gap.model.space)));
}

// As in "site.org".
bool begins_ending(const MeasuredGap&, const PlacedChar&, const PlacedChar& right) {
  const CLUMP* next = right.group->end;
  return right.choice->is(u'.') && next && ChrUIsAlpha(next->first_char());
}

bool closes_up_narrow_gap(const MeasuredGap& gap, const PlacedChar& left, const PlacedChar& right) {
  return closes_up(gap, left, right) && gap.wider() <= gap.model.space;
}

// As in "x² + 1". A raised figure is small and leaves little room beside it, so that its spaces look like kerns, and no
// dictionary knows what follows.
bool is_space_behind_power(const MeasuredGap& gap, const PlacedChar& left, const PlacedChar& right) {
  constexpr float min_share = 0.7f;  // of the usual space
  const Sublines& lines = left.group->start->sublines;
  return ChrUIsDigit(left.choice->get_ch()) && right.choice->is_any_of(u"+-–−=") && is_in_text(left) &&
         3 * (lines.baseline - left.group->box.bottom) >= lines.x_height() &&
         static_cast<float>(ink_gap(left, right)) >= min_share * gap.model.space;
}

// A page of nothing but "A K 7" or "x + 1" shows no gaps within words, so that its font takes the spaces for kerns. No
// kern is as wide, except in spaced-out words and numbers.
bool is_space_between_lone_characters(const MeasuredGap& gap, const PlacedChar& left, const PlacedChar& right) {
  constexpr double widest_kern = 0.42;      // in x-heights, as is the next
  constexpr double narrowest_space = 0.36;  // that of "A K" in Liberation Serif has 0.39
  const int x_height = left.group->start->sublines.x_height();
  const auto is_word = [](const PlacedChar& at) {
    return ChrUIsAlNum(at.choice->get_ch()) || is_sign_between_words(at) || at.choice->is_any_of(u"+-−");
  };
  // The 1 of "$155.16" may still pass for an l.
  const auto may_be_in_number = [](const PlacedChar& at) {
    return ChrUIsDigit(at.choice->get_ch()) || at.choice->is_any_of(u"lI$€£");
  };
  return !is_in_text(left) && is_word(left) && is_word(right) && !(may_be_in_number(left) && may_be_in_number(right)) &&
         gap.model.kern >= widest_kern * x_height && ink_gap(left, right) >= narrowest_space * x_height &&
         LetterRow(*left.word->first_break->line, left.word->font).mixes_characters();
}

// A space between two brackets adds to the room that both leave beside them. Some faces leave as much in "8(b)(1)" as a
// narrow space between letters has.
bool is_between_brackets(const MeasuredGap& gap, const PlacedChar& left, const PlacedChar& right) {
  constexpr float narrowest_space = 0.95f;  // of the usual one; Caladea leaves up to 0.78
  return left.choice->is_any_of(u")]") && right.choice->is_any_of(u"([") && is_in_text(left) &&
         static_cast<float>(ink_gap(left, right)) < narrowest_space * gap.model.space;
}

struct GapRule {
  const char* name;
  bool (*holds)(const MeasuredGap& gap, const PlacedChar& left, const PlacedChar& right);
};

constexpr GapRule special_spaces[] = {{"before a quotation", is_space_before_quotation},
                                      {"under a hook", is_space_under_hook},
                                      {"before a unit", is_space_before_unit},
                                      {"behind a power", is_space_behind_power},
                                      {"between lone characters", is_space_between_lone_characters}};
constexpr GapRule gaps_without_new_space[] = {{"begins an ending", begins_ending},
                                              {"mark closes up", closes_up},
                                              {"too narrow for figures", is_too_narrow_for_figures},
                                              {"inside a lone code", is_inside_lone_code},
                                              {"inside a code", is_inside_code}};
constexpr GapRule gaps_to_close[] = {{"inside a lone code", is_inside_lone_code},
                                     {"inside a word of another face", is_inside_word_of_other_face},
                                     {"too narrow for figures", is_too_narrow_for_figures},
                                     {"between brackets", is_between_brackets},
                                     {"mark closes up", closes_up_narrow_gap}};

// The name of the first one that holds, or null.
const char* rule_for(const MeasuredGap& gap, const PlacedChar& left, const PlacedChar& right,
                     std::span<const GapRule> rules) {
  const auto rule = std::ranges::find_if(rules, [&](const GapRule& each) { return each.holds(gap, left, right); });
  return rule == rules.end() ? nullptr : rule->name;
}

// Some faces kern the space itself: in PT Sans, that of ". V" is as narrow as the room beside other letters.
bool is_kerned_space(const PlacedChar& left, const PlacedChar& right) {
  // In x-heights. That of ". V" has 0.33, and the gap of "form.Top" up to 0.22. Other capitals than these keep more
  // room.
  constexpr double narrowest = 0.28;
  constexpr std::u16string_view kerned_capitals = u"AJTVWY";
  const CLUMP* before = left.group->start->previous();
  const CLUMP* next = right.group->end;
  return left.choice->is_any_of(u".,") && before && ChrUIsLower(before->first_char()) &&
         is_one_of(latin_twin(right.choice->get_ch()), kerned_capitals) && next && ChrUIsLower(next->first_char()) &&
         ink_gap(left, right) >= narrowest * left.group->start->sublines.x_height();
}

struct SpaceClass {
  CLUMP_SPACE space = CLUMP_SPACE::none;
  const char* rule = nullptr;
};

SpaceClass new_space_class(const MeasuredGap& gap, const PlacedChar& left, const PlacedChar& right) {
  if (is_space_between_lone_characters(gap, left, right)) return {CLUMP_SPACE::definite, "between lone characters"};
  if (const char* rule = rule_for(gap, left, right, gaps_without_new_space)) return {CLUMP_SPACE::none, rule};
  if (const char* rule = rule_for(gap, left, right, special_spaces)) return {CLUMP_SPACE::definite, rule};
  const float leaning = gap.leaning(gap.narrower());
  if (leaning <= -spacing_z_margin) return {CLUMP_SPACE::none, "as narrow as a kern"};
  if (is_usual_word_space(gap, left, right)) return {CLUMP_SPACE::definite, "usual word space"};
  if (is_bare_space(gap, left, right)) return {CLUMP_SPACE::definite, "bare space"};
  if (is_strong_space(gap) && !is_one_of(left.choice->get_ch(), u"-$,") && !is_one_of(right.choice->get_ch(), u"-$")) {
    if (clearly_ends_number(gap, left, right) || parts_numbers(gap, left, right))
      return {CLUMP_SPACE::definite, "ends a number"};
    if (is_drawn_sign(left.choice->get_ch()) || is_drawn_sign(right.choice->get_ch()))
      return {CLUMP_SPACE::definite, "beside a sign"};
    return {CLUMP_SPACE::probable, "hardly a kern"};
  }
  if (leaning >= spacing_z_margin) return {CLUMP_SPACE::definite, "as wide as a space"};
  return {gap.narrower() > gap.model.threshold ? CLUMP_SPACE::possible : CLUMP_SPACE::none, "between kern and space"};
}

// `otherwise` stands in where there is no neighbour.
float neighbouring_gap(const PlacedChar& left, const PlacedChar& right, float otherwise) {
  if (!left || !right || left.group->is_space() || right.group->is_space()) return otherwise;
  const std::optional<MeasuredGap> gap = measure_gap(left, right);
  return gap ? gap->ink : static_cast<float>(ink_gap(left, right));
}

}  // namespace

bool on_fixed_pitch_line(const WORDGRP& word) { return word.first_break->line->flag(TEXTLINE_FLAGS::fixed_pitch); }

std::optional<MeasuredGap> measure_gap(const PlacedChar& left, const PlacedChar& right, float digit_pitch, float kern) {
  const std::optional<SpaceThreshold> model = langpack.compute_space_thr(
      {left.choice, left.group, left.word}, {right.choice, right.group, right.word}, digit_pitch, kern);
  if (!model) return std::nullopt;
  const auto ink = static_cast<float>(ink_gap(left, right));
  if (on_fixed_pitch_line(*left.word))
    return MeasuredGap{ink, static_cast<float>(width_fp_gap(*left.group, *right.group)), *model};
  const float correction = may_follow_space(right) ? 0 : model->gap_correction;
  return MeasuredGap{ink + correction, width_based_gap(ink, left, right) + correction, *model};
}

bool decide_new_space(float digit_pitch, const PlacedChar& left, const PlacedChar& right, SpacingEdit& edit) {
  if (left.choice->is(u'@') || right.choice->is(u'@')) return false;  // it keeps more distance than letters do
  if (is_kerned_pair(left, right)) return false;
  if (is_pitched_digit(left, digit_pitch) && is_pitched_digit(right, digit_pitch))
    return decide_digit_gap(digit_pitch, left, right, edit);

  const std::optional<MeasuredGap> gap = measure_gap(left, right, digit_pitch);
  auto [space, rule] = gap ? new_space_class(*gap, left, right) : SpaceClass{};
  if (space != CLUMP_SPACE::none && is_inside_word_of_other_face(*gap, left, right)) return false;
  if (space == CLUMP_SPACE::definite && is_inside_lone_word(left, right)) space = CLUMP_SPACE::possible;
  if (space == CLUMP_SPACE::definite) return edit.make_definite(left, right, rule);
  if (space != CLUMP_SPACE::none && !is_even_gap_of_lone_word(left, right) && !is_beside_overhang(left, right)) {
    trace_spacing("doubtful space", rule, left, right);
    insert_new_space(space, *right.word, *left.group, *right.group, edit.region, edit.parked);
  }
  return false;
}

bool decide_existing_space(float digit_pitch, float kern, const PlacedChar& left, const PlacedChar& right,
                           SpacingEdit& edit) {
  CLUMP& space = *left.group->end;
  if (!space.is_space()) return false;
  if (is_pitched_digit(left, digit_pitch) && is_pitched_digit(right, digit_pitch))
    return decide_digit_gap(digit_pitch, left, right, edit);

  const std::optional<MeasuredGap> gap = measure_gap(left, right, digit_pitch, kern);
  if (!gap) return false;
  if (const char* rule = rule_for(*gap, left, right, special_spaces)) return edit.make_definite(left, right, rule);
  if (const char* rule = rule_for(*gap, left, right, gaps_to_close)) {
    edit.close_gap(left, right, rule);
    return false;
  }
  const float leaning = gap->leaning(gap->wider());
  if (leaning >= spacing_z_margin && !is_too_narrow_for_space(*gap, left, right) && !is_inside_lone_word(left, right))
    return edit.make_definite(left, right, "as wide as a space");
  // Old catalogues have few spaces to compare with, and as much room in a "186".
  if ((is_in_text(left) || leaning > 0) && parts_numbers(*gap, left, right))
    return edit.make_definite(left, right, "parts numbers");
  if (is_kerned_space(left, right)) return edit.make_definite(left, right, "kerned space");
  if (leaning <= -spacing_z_margin || is_even_gap_of_lone_word(left, right)) {
    edit.close_gap(left, right, leaning <= -spacing_z_margin ? "as narrow as a kern" : "even gap of a lone word");
  } else if (leaning > 0 && is_unknown_to_dictionaries(left, right)) {
    return edit.make_definite(left, right, "no dictionary knows");
  } else if (is_bare_space(*gap, left, right)) {
    return edit.make_definite(left, right, "bare space");
  } else {
    trace_spacing("thinned space", "between kern and space", left, right);
    thin_existing_space(is_strong_space(*gap) ? CLUMP_SPACE::probable : CLUMP_SPACE::possible, space);
  }
  return false;
}

bool decide_gap(float digit_pitch, const PlacedChar& left, const PlacedChar& right, SpacingEdit& edit) {
  return are_adjacent(left, right) ? decide_new_space(digit_pitch, left, right, edit)
                                   : decide_existing_space(digit_pitch, 0, left, right, edit);
}

bool split_at_compound_boundary(const PlacedChar& before, const PlacedChar& left, const PlacedChar& right,
                                const PlacedChar& after, SpacingEdit& edit) {
  const auto ordinary = static_cast<float>(left.group->start->sublines.cap_height() * spacing_compound_height_ratio);
  const bool knows_spaces = fontmgr_new_fcon >= compound_threshold_level || edit.region.space_size > 0;
  const std::optional<MeasuredGap> measured = knows_spaces ? measure_gap(left, right) : std::nullopt;
  const float gap = measured ? measured->ink : static_cast<float>(ink_gap(left, right));
  const float kern = measured ? measured->model.kern : ordinary;
  const float nearby = std::max({neighbouring_gap(before, left, ordinary), neighbouring_gap(right, after, ordinary),
                                 ordinary, (ordinary + kern) / 2});
  if (gap <= spacing_compound_gap_ratio * nearby && !(measured && gap > measured->model.threshold)) return false;

  edit.make_space(left, right, "joint of a compound");
  left.group->end->groups.front()->set_flag(CLUMPGRP_FLAGS::forced);
  return true;
}

bool fix_digit_punctuation(float digit_pitch, const PlacedChar& first, const PlacedChar& separator,
                           const PlacedChar& second, SpacingEdit& edit) {
  if (is_one_number(digit_pitch, first, separator, second)) {
    edit.close_gap(first, separator, "one number");
    edit.close_gap(separator, second, "one number");
    return false;
  }
  const bool split_before = decide_gap(digit_pitch, first, separator, edit);
  return decide_gap(digit_pitch, separator, second, edit) || split_before;
}

void demote_fixed_word_space(float digit_pitch, float kern, const PlacedChar& left, const PlacedChar& right) {
  const std::optional<MeasuredGap> gap = measure_gap(left, right, digit_pitch, kern);
  CLUMP& space = *left.group->end;
  if (gap && gap->wider() < gap->model.threshold && space.is_space()) space.first_choice()->set_ch(no_space_char);
}

}  // namespace zelk
