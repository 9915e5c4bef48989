#include "engine/recognition/core/passes/strokes/slashes_and_bars.h"

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/model/clump/candidate.h"
#include "engine/model/font/font_manager.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/base/median.h"
#include "host/base/statistics.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

constexpr std::u16string_view upright_strokes = u"Il1";

// Shares of the height of a straight stroke.
struct Course {
  double lean = 0;  // to the right
  double width = 0;
};

// Nothing if the stroke has a flag or feet.
std::optional<Course> course_of(const CLUMPGRP& stroke) {
  constexpr int margin_divisor = 6;
  constexpr double max_widening = 1.5;
  const int top = stroke.box.top + stroke.box.height() / margin_divisor;
  const int bottom = stroke.box.bottom - stroke.box.height() / margin_divisor;
  if (bottom - top < margin_divisor) return std::nullopt;
  std::vector<int> right(bottom - top, -max_coordinate);
  std::vector<int> left(right.size(), max_coordinate);
  for (const CLUMP& clump : stroke.clumps()) {
    for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) {
      outline.right_edge_profile(top, bottom, right);
      outline.left_edge_profile(top, bottom, left);
    }
  }
  LINLSQ line;
  std::vector<int> widths;
  for (std::size_t row = 0; row < right.size(); ++row) {
    if (right[row] <= left[row]) return std::nullopt;
    line.add(static_cast<double>(row), (left[row] + right[row]) / 2.0, 1);
    widths.push_back(right[row] - left[row]);
  }
  const int usual = median_of(widths);
  if (std::ranges::max(widths) > std::max<double>(usual + 1, max_widening * usual)) return std::nullopt;
  return Course{-line.m(), static_cast<double>(usual) / stroke.box.height()};
}

// Only a bar goes on below the line. In five typewriter faces and two reports it did so by 0.11 of its height or more,
// and was no wider than 0.15 of it. Hardly any other stroke is so thin and so low, even in a fax.
bool is_thin_and_low(const CLUMPGRP& stroke, double width) {
  constexpr double min_depth = 0.1;
  constexpr double max_width = 0.16;
  const Sublines& lines = stroke.start->sublines;
  return lines.known() && stroke.box.bottom - lines.baseline >= min_depth * stroke.box.height() && width <= max_width;
}

// In a common word it takes more: "fee|" is no "feel". Most faces draw the bar lower by 0.16 of its height or more.
bool is_bar_in_word(const GRPNCH& stroke) {
  constexpr double min_depth = 0.15;
  const I2BOX& box = stroke.group->box;
  return box.bottom - stroke.group->start->sublines.baseline >= min_depth * box.height();
}

bool is_number(const WORD_CH& reading) {
  return std::ranges::all_of(reading.string(),
                             [](char16_t ch) { return !ChrUIsAlpha(ch) || is_one_of(ch, upright_strokes); });
}

bool is_other_figure(char16_t ch) { return ChrUIsDigit(ch) && ch != u'1'; }

// Of the letters of the word, as their font says. Nothing for a word that leans among upright ones.
std::optional<double> slant_of(const WORDGRP& word) {
  const FONT_STAT* font = font_mgr.is_font_italic(word.font) ? font_mgr.nfont_from_index(word.font) : nullptr;
  if (!font) return word.flag(WORDGRP_FLAGS::italic) ? std::nullopt : std::optional(0.0);
  const I2COORD slant = font->italic_vect();
  return slant.y < 0 ? std::optional(static_cast<double>(slant.x) / -slant.y) : std::nullopt;
}

// A slash leans by 0.2 more than the letters, or by that much less. On 60 pages in twelve faces, the strokes of
// letters and figures stayed within 0.15, nearly all within 0.05. In bold print slashes are no wider than other
// strokes: "https:llnews", "C:lwiki".
constexpr double min_difference = 0.16;

// The searches prefer a word, and make "sin" of "s/n" and "kmit" of "km/t".
bool is_clear_slash(const GRPNCH& pair, double slant) {
  const auto is_slash_to = [&](CLASSIFIER_NAME classifier) {
    const CLASS_CH* answer = pair.group->first_choice_of(classifier);
    return answer && answer->is(u'/');
  };
  if (!pair.group || !pair.choice || !ChrUIsAlNum(pair.choice->get_ch())) return false;
  if (!is_slash_to(CLASSIFIER_NAME::CSEL) || !is_slash_to(CLASSIFIER_NAME::PCC) || !is_slash_to(CLASSIFIER_NAME::ZPX))
    return false;
  const std::optional<Course> course = course_of(*pair.group);
  return course && course->lean - slant >= min_difference;
}

// Between two words, as in "input / output", it has no letters to lean against, nor do those of "//" and "€/l" have
// any, and the searches prefer the words "I" and "II". In 89 faces, upright and italic, the strokes that PCC took for a
// slash leant by 0.22 at most. Nearly all slashes lean by 0.25 or more, that of a common sans serif by 0.26.
bool is_slash_among_strokes(const GRPNCH& pair) {
  constexpr double min_lean = 0.25;
  if (!pair.group || !pair.choice || !pair.choice->is_any_of(upright_strokes)) return false;
  const CLASS_CH* answer = pair.group->first_choice_of(CLASSIFIER_NAME::PCC);
  const std::optional<Course> course = answer && answer->is(u'/') ? course_of(*pair.group) : std::nullopt;
  return course && course->lean >= min_lean;
}

// The slash of a common bold sans serif leans by 0.16 to 0.2 and has the very shape of an italic "I", but is higher
// than the capitals. In worn print an "I" may be, too, but hardly where no word of the page is in italics. In serif
// type all slashes lean more.
bool is_only_leaning_stroke(const WORDGRP& word, const GRPNCH& pair) {
  constexpr double min_lean = 0.14;
  if (!pair.group || !pair.choice || !pair.choice->is_any_of(upright_strokes)) return false;
  if (pair.group->box.height() <= pair.group->start->sublines.cap_height()) return false;
  if (std::ranges::none_of(pair.group->choices, [](const CLASS_CH& choice) { return choice.is(u'/'); })) return false;
  const POLY_REGN* region = word.first_break->line->region;
  const bool has_serifs = region && font_mgr.font_serifness(region->main_font) > 0;
  const std::optional<Course> course = has_serifs ? std::nullopt : course_of(*pair.group);
  return course && course->lean >= min_lean;
}

// A word beside such a slash may pass for one in italics, but none of its own letters leans.
bool is_in_italics(const WORDGRP& word, const WORD_CH& reading) {
  return word.flag(WORDGRP_FLAGS::italic) && std::ranges::any_of(reading.pairs(), [](const GRPNCH& pair) {
           return pair.group && pair.choice && ChrUIsAlpha(pair.choice->get_ch()) &&
                  !pair.choice->is_any_of(upright_strokes) && pair.group->start->evaluate_italic_vect().x != 0;
         });
}

std::u16string_view slash_for(const GRPNCH& stroke, double slant) {
  constexpr double min_backward_lean = 0.05;  // upright letters may stand in an italic word
  if (!stroke.group || !stroke.choice || !stroke.choice->is_any_of(u"Il1|")) return {};
  const std::optional<Course> course = course_of(*stroke.group);
  if (!course) return {};
  const double lean = course->lean;
  if (lean - slant >= min_difference) return u"/";
  return lean - slant <= -min_difference && lean <= -min_backward_lean ? u"\\" : std::u16string_view();
}

// A slash joins two things, and "html" ends in an l. But a Spanish street is "C/ Mayor".
bool ends_word(std::span<const GRPNCH> pairs, const GRPNCH& stroke) {
  const std::size_t at = &stroke - pairs.data();
  const auto is_figure_or_letter = [](const GRPNCH& pair) { return pair.choice && ChrUIsAlNum(pair.choice->get_ch()); };
  return std::ranges::count_if(pairs.first(at), is_figure_or_letter) > 1 &&
         std::ranges::none_of(pairs.subspan(at + 1), is_figure_or_letter);
}

// As the l of "from=value", where only the second word leans.
bool is_in_listed_part(std::span<const GRPNCH> pairs, const GRPNCH& stroke, const PFSM_FACTORY& factory) {
  constexpr std::size_t min_letters = 4;
  const auto is_letter = [](const GRPNCH& pair) { return pair.choice && ChrUIsAlpha(pair.choice->get_ch()); };
  const auto at = pairs.begin() + (&stroke - pairs.data());
  const auto start = std::find_if_not(std::make_reverse_iterator(at), pairs.rend(), is_letter).base();
  std::u16string part;
  for (auto pair = start; pair != pairs.end() && is_letter(*pair); ++pair) part += pair->choice->get_str();
  return part.size() >= min_letters && langpack.analyse_word_string(part, &factory, nullptr) == WordKind::word;
}

// "XIV.", or what was read as "X/V." or "/.".
bool is_roman_numeral(const WORD_CH& reading) {
  const std::u16string& text = reading.string();
  const std::size_t end = text.find_last_not_of(u".,;:") + 1;
  const std::u16string_view letters = std::u16string_view(text).substr(0, end);
  const bool is_lone_slash = letters.find_first_not_of(u'/') == letters.npos;
  return end > 0 && letters.find_first_not_of(u"IVXl|/") == letters.npos && (!is_lone_slash || end < text.size());
}

// In italics on an upright page, the I of "XIV." and the 1 of "1995." lean like a slash. Upright ones do not, and "/24"
// and "I/V" are what they seem.
void read_slashes_as_strokes(WORD_CH& reading, bool is_numeral) {
  const std::span<GRPNCH> pairs = reading.pairs();
  for (GRPNCH& pair : pairs) {
    if (is_numeral && pair.choice && pair.choice->is(u'/')) read_as(u"I", pair, reading);
  }
  constexpr std::size_t figures_of_year = 4;
  std::size_t end = 1;
  while (ChrUIsDigit(first_char_at(pairs, end))) ++end;
  if (first_char_at(pairs, 0) == u'/' && end == figures_of_year && first_char_at(pairs, 1) >= u'5')
    read_as(u"1", pairs[0], reading);
}

}  // namespace

// A slash may be as thin and low. In 112 italic faces it leans by 0.3 or more, and a bar by 0.24 at most.
bool is_bar(const GRPNCH& stroke, bool is_italic) {
  const double max_lean = is_italic ? 0.27 : 0.1;
  if (!stroke.group || !stroke.choice || !stroke.choice->is_any_of(u"Il1i|/[]")) return false;
  const I2BOX& box = stroke.group->box;
  if (stroke.choice->is_any_of(upright_strokes) &&
      is_thin_and_low(*stroke.group, static_cast<double>(box.width()) / box.height()))
    return true;
  const std::optional<Course> course = course_of(*stroke.group);
  if (!course || std::abs(course->lean) > max_lean || !is_thin_and_low(*stroke.group, course->width)) return false;
  constexpr int tolerance = 1;
  const bool has_feet = box.width() > (course->width + std::abs(course->lean)) * box.height() + tolerance;  // as "["
  return !has_feet;
}

void restore_slashes_and_bars(const CorePage& page) {
  bool has_italics = false;
  for_each_reading(page.regions, [&](const WORDGRP& word, const WORD_CH& reading) {
    has_italics = has_italics || is_in_italics(word, reading);
  });
  for_each_reading(page.regions, [&](const WORDGRP& word, WORD_CH& reading) {
    const std::span<GRPNCH> pairs = reading.pairs();
    const std::optional<double> slant = slant_of(word);
    const bool has_other_letters = !is_number(reading);
    const bool has_only_strokes = !has_other_letters && std::ranges::none_of(reading.string(), is_other_figure);
    const bool is_plain_word = has_other_letters && is_listed_word(reading);
    const bool is_numeral = is_roman_numeral(reading);
    if (!slant || *slant > 0) read_slashes_as_strokes(reading, is_numeral);
    for (GRPNCH& pair : pairs) {
      const bool may_be_letter = is_plain_word && pair.choice && ChrUIsAlpha(pair.choice->get_ch());
      if (is_bar(pair, !slant || *slant > 0) && (!may_be_letter || is_bar_in_word(pair))) read_as(u"|", pair, reading);
      if ((has_only_strokes && is_slash_among_strokes(pair)) || (slant && is_clear_slash(pair, *slant)) ||
          (pairs.size() == 1 && !has_italics && is_only_leaning_stroke(word, pair)))
        read_as(u"/", pair, reading);
      if (!slant || !has_other_letters || is_plain_word || is_numeral || ends_word(pairs, pair)) continue;
      const std::u16string_view slash = slash_for(pair, *slant);
      if (!slash.empty() && !is_in_listed_part(pairs, pair, page.factory)) read_as(slash, pair, reading);
    }
  });
}

}  // namespace zelk
