#include "reader/mending/typewriter_spaces.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <optional>
#include <string_view>
#include <vector>

#include "host/base/statistics.h"
#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"

namespace zelk::reader {
namespace {

constexpr std::size_t letters_each_side = 6;
constexpr std::size_t shortest_stretch = 5;
constexpr std::size_t shortest_stretch_without_signs = 8;
// Once other words of the page have shown the pitch of its typewriter face.
constexpr std::size_t shortest_words_of_known_pitch = 3;
constexpr std::size_t min_letters_beside_comma = 3;
constexpr std::size_t min_letters_of_cut_word = 4;
constexpr std::size_t shortest_telling_word = 6;
constexpr std::size_t shortest_word_with_one_narrow_letter = 8;
constexpr std::size_t min_letters_of_face = 14;  // in telling words
constexpr double max_spread = 1.015;             // of their pitches

// In cap heights.
constexpr double min_pitch = 0.7;
constexpr double max_pitch = 1.1;
constexpr double min_pitch_of_small_face = 0.6;  // amid larger prose, whose cap height it is given
// In pitches. A typewriter face makes even its i and l wide.
constexpr double narrowest_letter = 0.5;
constexpr double widest_letter = 1.1;
constexpr double centre_tolerance = 0.07;

// These stand off the middle of their cells, in one face or another.
constexpr std::u16string_view leaning_glyphs = u"j()[]{},;'\"‘’“”„";
constexpr double leaning_factor = 2.5;
// The arm of an r takes its middle to the right in some faces.
constexpr double lean_of_r = 0.04;  // in pitches
constexpr double leaning_factor_of_r = 1.4;
constexpr std::u16string_view signs_between_words = u"-–—|";
constexpr std::u16string_view ends_of_phrases = u".;:!?)]";

struct Glyph {
  const LETTER* letter;
  bool space_beyond;  // on the side away from the space in question; so is the end of the line

  bool is_sign() const { return !ChrUIsAlNum(letter->code); }
  double centre() const { return letter->left + letter->width / 2.0; }
  double centre_in_cell(double pitch) const { return centre() - (letter->code == u'r' ? lean_of_r * pitch : 0); }
  double slack() const {
    if (letter->code == u'r') return leaning_factor_of_r;
    return is_one_of(letter->code, leaning_glyphs) ? leaning_factor : 1;
  }
};

// From the space outwards, in steps of +1 or -1.
std::vector<Glyph> glyphs_beside(std::span<const LETTER> letters, std::ptrdiff_t space, int step) {
  std::vector<Glyph> glyphs;
  for (auto index = space + step; index >= 0 && index < std::ssize(letters); index += step) {
    const LETTER& letter = letters[index];
    if (letter.is_word_space()) continue;
    if (letter.is_space() || (step < 0 && letter.ends_line())) break;
    const auto beyond = index + step;
    glyphs.push_back({&letter, beyond < 0 || beyond == std::ssize(letters) || letters[beyond].is_space()});
    if (glyphs.size() == letters_each_side || letter.ends_line()) break;
  }
  return glyphs;
}

// A few letters from the middle of any words may happen to keep a pitch, so only whole words count. The brackets and
// stops round them may be in the face of the prose.
bool ends_word_after(const std::vector<Glyph>& side, std::size_t count) {
  return count == side.size() || side[count - 1].space_beyond || (!side[count - 1].is_sign() && side[count].is_sign());
}

// Prose has commas anywhere, and other stops only at the end of a word.
bool is_rare_in_prose(const Glyph& glyph, bool ends_word) {
  if (!glyph.is_sign() || glyph.letter->code == u',') return false;
  return !ends_word || !is_one_of(glyph.letter->code, ends_of_phrases);
}

// As in 'or "Cancel" to'.
bool quotes_word(std::span<const Glyph> side, std::size_t i) {
  const bool is_at_edge = i == 0 || side[i - 1].space_beyond || side[i].space_beyond;
  return is_at_edge && is_one_of(side[i].letter->code, u"\"'“”‘’");
}

bool has_rare_sign(std::span<const Glyph> before, std::span<const Glyph> after) {
  const bool amid_name = before[0].letter->code == u'.' && ChrUIsLower(after[0].letter->code);  // As in "foo.dll".
  for (std::size_t i = 0; i < before.size(); ++i) {
    const bool opens_item = before[i].space_beyond && before[i].letter->code == u'(';  // as in "(a) the"
    if (!opens_item && !quotes_word(before, i) &&
        is_rare_in_prose(before[i], i == 0 && !before[i].space_beyond && !amid_name))
      return true;
  }
  for (std::size_t i = 0; i < after.size(); ++i) {
    const bool begins_word = i == 0 || after[i - 1].space_beyond;
    // As in "V6 (DFU)", but not in "sum(x)".
    const bool opens_remark = i == 0 && after[i].letter->code == u'(' && !ChrUIsLower(before[0].letter->code);
    if (!opens_remark && !quotes_word(after, i) && is_rare_in_prose(after[i], after[i].space_beyond && !begins_word))
      return true;
  }
  return false;
}

// In tightly set prose, a pair of words such as "of the", "R, and", "each; the" or "in 1986." keeps one pitch by
// chance.
bool is_telling(std::span<const Glyph> before, std::span<const Glyph> after) {
  const std::size_t length = before.size() + after.size();
  if (has_rare_sign(before, after)) return length >= shortest_stretch;
  const auto is_suspect = [](const Glyph& glyph) { return glyph.letter->in_suspect_word(); };
  return length >= shortest_stretch_without_signs &&
         (std::ranges::any_of(before, is_suspect) || std::ranges::any_of(after, is_suspect));
}

// Nothing when letters of their height have another pitch in any typewriter face.
std::optional<double> pitch_of(std::span<const Glyph> stretch, double min_pitch) {
  LINLSQ fit;
  int cap_height = 0;
  for (int cell = 0; const Glyph& glyph : stretch) {
    fit.add(cell++, glyph.centre(), 1 / (glyph.slack() * glyph.slack()));
    cap_height = std::max<int>(cap_height, glyph.letter->size);
  }
  const double pitch = fit.m();
  return pitch > min_pitch * cap_height && pitch < max_pitch * cap_height ? std::optional(pitch) : std::nullopt;
}

bool stand_in_cells(std::span<const Glyph> stretch, double pitch) {
  LINLSQ fit;
  for (int cell = 0; const Glyph& glyph : stretch) {
    fit.add(cell++, glyph.centre_in_cell(pitch), 1 / (glyph.slack() * glyph.slack()));
  }
  for (double centre = fit.c(pitch); const Glyph& glyph : stretch) {
    const double width = glyph.letter->width / pitch;
    if (width > widest_letter || (width < narrowest_letter && !glyph.is_sign())) return false;
    if (std::abs(glyph.centre_in_cell(pitch) - centre) > centre_tolerance * glyph.slack() * pitch) return false;
    centre += pitch;
  }
  return true;
}

std::vector<Glyph> stretch_of(std::span<const Glyph> before, std::span<const Glyph> after) {
  std::vector<Glyph> stretch(before.rbegin(), before.rend());
  stretch.insert(stretch.end(), after.begin(), after.end());
  return stretch;
}

bool keeps_one_pitch(std::span<const Glyph> before, std::span<const Glyph> after) {
  if (!is_telling(before, after)) return false;
  // A row of single figures or of spaced dots has a pitch too.
  const auto all_apart = [](std::span<const Glyph> side) {
    return std::ranges::all_of(side.first(side.size() - 1), &Glyph::space_beyond);
  };
  if (all_apart(before) && all_apart(after)) return false;

  const std::vector<Glyph> stretch = stretch_of(before, after);
  const std::optional<double> pitch = pitch_of(stretch, min_pitch);
  return pitch && stand_in_cells(stretch, *pitch);
}

bool keeps_known_pitch(std::span<const Glyph> before, std::span<const Glyph> after, std::span<const double> known) {
  if (before[0].letter->code == u'.' && after[0].letter->code == u'.') return false;  // the prose may have spaced dots
  const std::vector<Glyph> stretch = stretch_of(before, after);
  return stretch.size() >= shortest_words_of_known_pitch &&
         std::ranges::any_of(known, [&](double pitch) { return stand_in_cells(stretch, pitch); });
}

struct TellingWord {
  double pitch;
  std::size_t length;
};

// In prose, only letters of one width keep a pitch, as in "enough". A typewriter face gives narrow ones as much room.
std::optional<double> pitch_of_telling_word(std::span<const Glyph> word) {
  while (!word.empty() && word.front().is_sign()) word = word.subspan(1);
  while (!word.empty() && word.back().is_sign()) word = word.first(word.size() - 1);
  const auto is_narrow = [](const Glyph& glyph) { return is_one_of(glyph.letter->code, u"fijlI.:"); };
  const auto narrow_letters = std::ranges::count_if(word, is_narrow);
  const std::size_t min_length = narrow_letters > 1 ? shortest_telling_word : shortest_word_with_one_narrow_letter;
  if (narrow_letters == 0 || word.size() < min_length) return std::nullopt;
  const std::optional<double> pitch = pitch_of(word, min_pitch_of_small_face);
  return pitch && stand_in_cells(word, *pitch) ? pitch : std::nullopt;
}

// With its two spaces, a dash between words is about as wide as a letter. So are the bar of "ls | head" and the stars
// in a line such as "*/9 * * * *", but not those of "*.txt" and "[0-9]*".
bool is_spaced_sign(const Glyph& glyph, const Glyph& neighbour) {
  const bool is_lone_star = glyph.letter->code == u'*' && !is_one_of(neighbour.letter->code, ends_of_phrases);
  return glyph.space_beyond && (is_lone_star || is_one_of(glyph.letter->code, signs_between_words));
}

// As after "41 °C," and before the colon of "TEL : 03-6057", but not in "https : //" and "tools: : toTitleCase".
bool parts_phrases(const std::vector<Glyph>& before, const std::vector<Glyph>& after) {
  const auto reads = [](const std::vector<Glyph>& side, std::size_t i, std::u16string_view marks) {
    return i < side.size() && is_one_of(side[i].letter->code, marks);
  };
  if (reads(before, 0, u",;") || reads(after, 0, u";")) return true;
  const bool follows_colon = reads(before, 0, u":") && !reads(before, 1, u":") && !reads(after, 0, u"/:");
  const bool precedes_colon = reads(after, 0, u":") && !reads(after, 1, u"/:") && !reads(before, 0, u":");
  return follows_colon || precedes_colon;
}

// Names in a typewriter face stand between the curly marks of the prose: "of ”$PATH” is".
bool parts_quoted_name(const std::vector<Glyph>& before, const std::vector<Glyph>& after) {
  constexpr std::u16string_view curly_marks = u"‘’‚“”„";
  constexpr std::u16string_view signs_after_quotes = u".,;:!?)]‘’“”";
  if (is_one_of(before.front().letter->code, curly_marks) && !before.front().space_beyond && !after.front().is_sign())
    return true;
  return is_one_of(after.front().letter->code, curly_marks) && !after.front().space_beyond && after.size() > 1 &&
         !is_one_of(after[1].letter->code, signs_after_quotes);
}

}  // namespace

std::vector<double> typewriter_pitches(std::span<const LETTER> letters) {
  std::vector<TellingWord> words;
  std::vector<Glyph> word;
  for (const LETTER& letter : letters) {
    if (!letter.is_space()) word.push_back({&letter, false});
    if (!letter.is_space() && !letter.ends_line()) continue;
    if (const std::optional<double> pitch = pitch_of_telling_word(word)) words.push_back({*pitch, word.size()});
    word.clear();
  }
  std::ranges::sort(words, {}, &TellingWord::pitch);
  std::vector<double> pitches;
  for (auto first = words.begin(); first != words.end();) {
    const auto end = std::find_if(first, words.end(),
                                  [&](const TellingWord& other) { return other.pitch > max_spread * first->pitch; });
    const auto length = std::accumulate(first, end, std::size_t{0},
                                        [](std::size_t sum, const TellingWord& each) { return sum + each.length; });
    if (length >= min_letters_of_face) pitches.push_back(first[(end - first) / 2].pitch);
    first = end;
  }
  return pitches;
}

bool is_space_inside_typewriter_word(std::span<const LETTER> letters, std::size_t index,
                                     std::span<const double> known_pitches) {
  if (!letters[index].is_word_space()) return false;
  const std::vector<Glyph> before = glyphs_beside(letters, static_cast<std::ptrdiff_t>(index), -1);
  const std::vector<Glyph> after = glyphs_beside(letters, static_cast<std::ptrdiff_t>(index), +1);
  if (before.empty() || after.empty() || is_spaced_sign(before.front(), after.front()) ||
      is_spaced_sign(after.front(), before.front()))
    return false;
  if (parts_quoted_name(before, after)) return false;
  const bool may_part_phrases = parts_phrases(before, after);
  const bool pitch_is_known = !known_pitches.empty();
  if (may_part_phrases && !pitch_is_known) return false;

  const auto can_end_after = [&](const std::vector<Glyph>& side, std::size_t count) {
    if (may_part_phrases && count < min_letters_beside_comma) return false;
    return ends_word_after(side, count) || (pitch_is_known && count >= min_letters_of_cut_word);
  };
  for (std::size_t left = 1; left <= before.size(); ++left) {
    if (!can_end_after(before, left)) continue;
    for (std::size_t right = 1; right <= after.size(); ++right) {
      if (!can_end_after(after, right)) continue;
      const std::span beginning(before.data(), left);
      const std::span rest(after.data(), right);
      if (pitch_is_known ? keeps_known_pitch(beginning, rest, known_pitches) : keeps_one_pitch(beginning, rest))
        return true;
    }
  }
  return false;
}

}  // namespace zelk::reader
