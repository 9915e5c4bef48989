#include "reader/mending/typewriter_spaces.h"

#include <algorithm>
#include <cmath>
#include <string_view>
#include <vector>

#include "host/base/statistics.h"
#include "host/language/character_classes.h"

namespace zelk::reader {
namespace {

using namespace std::string_view_literals;

constexpr std::size_t letters_each_side = 6;
constexpr std::size_t shortest_stretch = 5;
constexpr std::size_t shortest_stretch_without_signs = 8;

// In cap heights.
constexpr double min_pitch = 0.7;
constexpr double max_pitch = 1.1;
// In pitches. A typewriter face makes even its i and l wide.
constexpr double narrowest_letter = 0.5;
constexpr double widest_letter = 1.1;
constexpr double centre_tolerance = 0.07;

// These stand off the middle of their cells.
constexpr std::u16string_view leaning_glyphs = u"j()[]{},;'\"‘’“”";
constexpr double leaning_factor = 2.5;
constexpr std::u16string_view dashes = u"-–—";
constexpr std::u16string_view ends_of_phrases = u".;:!?)]";

struct Glyph {
  const LETTER* letter;
  bool space_beyond;  // on the side away from the space in question; so is the end of the line

  bool is_sign() const { return !ChrUIsAlNum(letter->code); }
  double centre() const { return letter->left + letter->width / 2.0; }
  double slack() const { return leaning_glyphs.find(letter->code) != leaning_glyphs.npos ? leaning_factor : 1; }
};

bool is_word_space(const LETTER& letter) {
  return letter.is_space() && letter.leader == LeaderKind::none && !letter.ends_line();
}

// From the space outwards, in steps of +1 or -1.
std::vector<Glyph> glyphs_beside(std::span<const LETTER> letters, std::ptrdiff_t space, int step) {
  std::vector<Glyph> glyphs;
  for (auto index = space + step; index >= 0 && index < std::ssize(letters); index += step) {
    const LETTER& letter = letters[index];
    if (is_word_space(letter)) continue;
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
  return !ends_word || ends_of_phrases.find(glyph.letter->code) == ends_of_phrases.npos;
}

// As in 'or "Cancel" to'.
bool quotes_word(std::span<const Glyph> side, std::size_t i) {
  const bool is_at_edge = i == 0 || side[i - 1].space_beyond || side[i].space_beyond;
  return is_at_edge && u"\"'“”‘’"sv.find(side[i].letter->code) != std::u16string_view::npos;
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
    if (!quotes_word(after, i) && is_rare_in_prose(after[i], after[i].space_beyond && !begins_word)) return true;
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

bool keeps_one_pitch(std::span<const Glyph> before, std::span<const Glyph> after) {
  std::vector<Glyph> stretch(before.rbegin(), before.rend());
  stretch.insert(stretch.end(), after.begin(), after.end());
  if (!is_telling(before, after)) return false;
  // A row of single figures or of spaced dots has a pitch too.
  const auto all_apart = [](std::span<const Glyph> side) {
    return std::ranges::all_of(side.first(side.size() - 1), &Glyph::space_beyond);
  };
  if (all_apart(before) && all_apart(after)) return false;

  LINLSQ fit;
  int cap_height = 0;
  for (int cell = 0; const Glyph& glyph : stretch) {
    fit.add(cell++, glyph.centre(), 1 / (glyph.slack() * glyph.slack()));
    cap_height = std::max<int>(cap_height, glyph.letter->size);
  }
  const double pitch = fit.m();
  if (pitch <= min_pitch * cap_height || pitch >= max_pitch * cap_height) return false;
  for (double centre = fit.c(pitch); const Glyph& glyph : stretch) {
    const double width = glyph.letter->width / pitch;
    if (width > widest_letter || (width < narrowest_letter && !glyph.is_sign())) return false;
    if (std::abs(glyph.centre() - centre) > centre_tolerance * glyph.slack() * pitch) return false;
    centre += pitch;
  }
  return true;
}

// With its two spaces, a dash between words is about as wide as a letter.
bool is_spaced_dash(const Glyph& glyph) { return glyph.space_beyond && dashes.find(glyph.letter->code) != dashes.npos; }

// As after "41 °C," and before the colon of "TEL : 03-6057", but not in "https : //" and "tools: : toTitleCase".
bool parts_phrases(const std::vector<Glyph>& before, const std::vector<Glyph>& after) {
  const auto reads = [](const std::vector<Glyph>& side, std::size_t i, std::u16string_view marks) {
    return i < side.size() && marks.find(side[i].letter->code) != marks.npos;
  };
  if (reads(before, 0, u",;") || reads(after, 0, u";")) return true;
  const bool follows_colon = reads(before, 0, u":") && !reads(before, 1, u":") && !reads(after, 0, u"/:");
  const bool precedes_colon = reads(after, 0, u":") && !reads(after, 1, u"/:") && !reads(before, 0, u":");
  return follows_colon || precedes_colon;
}

}  // namespace

bool is_space_inside_typewriter_word(std::span<const LETTER> letters, std::size_t index) {
  if (!is_word_space(letters[index])) return false;
  const std::vector<Glyph> before = glyphs_beside(letters, static_cast<std::ptrdiff_t>(index), -1);
  const std::vector<Glyph> after = glyphs_beside(letters, static_cast<std::ptrdiff_t>(index), +1);
  if (before.empty() || after.empty() || is_spaced_dash(before.front()) || is_spaced_dash(after.front())) return false;
  if (parts_phrases(before, after)) return false;

  for (std::size_t left = 1; left <= before.size(); ++left) {
    if (!ends_word_after(before, left)) continue;
    for (std::size_t right = 1; right <= after.size(); ++right) {
      if (ends_word_after(after, right) && keeps_one_pitch({before.data(), left}, {after.data(), right})) return true;
    }
  }
  return false;
}

}  // namespace zelk::reader
