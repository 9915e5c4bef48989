// The rules that tell Latin text from Asian text, for single letters and for groups.

#include "engine/postprocess/latin_areas/decision_rules.h"

#include <algorithm>
#include <cstdlib>
#include <string>
#include <utility>

namespace zelk::latin_areas {
namespace {

constexpr std::u16string_view asian_punctuation = u"，．：；“”、。〃〝〞！＂％";
constexpr std::u16string_view latin_punctuation = u",.:;°•'\"‘’‚“”„%";
constexpr std::u16string_view narrow_letters = u"!'1:;IJijkl/=-.f";

constexpr std::pair<char16_t, char16_t> look_alikes[] = {{u'B', u'曰'}, {u'B', u'日'}, {u'F', u'厂'}, {u'I', u'一'},
                                                         {u'T', u'丁'}, {u'T', u'下'}, {u'Y', u'丫'}};

bool is_asian_letter(const LETTER* letter) { return letter && is_non_latin(letter->code); }
bool is_line_end(const LETTER* letter) { return letter && letter->width == 0; }

// A small ring is the Asian full stop, or an "o".
Script decide_ring(const LETTER& asian, const LETTER& latin, const LineStatistics& line, const Reading& reading) {
  if (!is_one_of(latin.code, u"0OQeo")) return Script::undecided;
  if (line.lower_case.height != 0 && latin.height > 2 * line.lower_case.height / 3) return Script::latin;
  const LETTER* next = reading.neighbour(asian, 1);
  const bool ends_sentence =
      is_line_end(next) || is_asian_letter(next) || is_asian_letter(reading.neighbour(asian, -1));
  return ends_sentence ? Script::asian : Script::undecided;
}

// An ideograph fills a square and stands among others.
Script decide_look_alike(const LETTER& asian, const LETTER& latin, const LineStatistics& line, const Reading& reading) {
  const LETTER* next = reading.neighbour(asian, 1);
  const bool among_asian = is_asian_letter(next) || (is_line_end(next) && line.non_latin.count > 1) ||
                           is_asian_letter(reading.neighbour(asian, -1));
  const bool square = 9 * latin.height <= 10 * latin.width && 10 * latin.width <= 11 * latin.height;
  return among_asian && square ? Script::asian : Script::latin;
}

struct Neighbours {
  bool latin = false;
  bool asian = false;
};

// The next two letters of the word on one side. Figures and their signs go with either script.
Neighbours neighbours_from(const Reading& reading, int index, int step) {
  Neighbours found;
  for (int seen = 0; seen < 2 && index > 0 && index < reading.size() - 1; ++seen, index += step) {
    const LETTER& letter = reading[index];
    if (letter.is_space() || letter.width == 0) break;
    if (is_non_latin(letter.code)) {
      found.asian = true;
    } else if (!is_digit(letter.code) && !is_one_of(letter.code, u"$%()+")) {
      found.latin = true;
    }
  }
  return found;
}

bool stands_in_latin_word(const LetterGroup& asian, const Reading& reading) {
  const int first = reading.index_of(asian.leftmost());
  const Neighbours left = neighbours_from(reading, first - 1, -1);
  const Neighbours right = neighbours_from(reading, first + asian.size(), 1);
  return (left.latin && (right.latin || !right.asian)) || (right.latin && !left.asian);
}

// How the letters of the two groups lie in each other, counted over their pairs.
struct Fit {
  int small = 0;     // the Latin letter is much lower or narrower
  int outer = 0;     // the Asian letter reaches beyond the Latin one
  int overhang = 0;  // the Latin letter reaches beyond the Asian one
  int same = 0;
  bool equal_boxes = false;
  bool ends_non_latin = false;
};

Fit fit_of(const Overlap& overlap) {
  Fit fit;
  for (const LETTER* latin : overlap.latin.letters) {
    tagRECT scanned = overlap.asian.leftmost().rect();
    for (const LETTER* asian : overlap.asian.letters) {
      if (asian->left > latin->right()) break;
      fit.small += latin->height < 2 * asian->height / 3 || latin->width < 2 * asian->width / 3;
      scanned |= asian->rect();
      fit.ends_non_latin = is_non_latin(asian->code);
      if (!latin->rect().overlaps(asian->rect())) continue;
      const bool outer = !latin->rect().contains(asian->rect()), same = latin->rect() == asian->rect();
      fit.outer += outer;
      fit.same += same;
      fit.overhang += !asian->rect().contains(latin->rect());
      if (outer || same) break;
    }
    fit.equal_boxes = to_box(scanned) == overlap.latin.box;
  }
  return fit;
}

// The strokes of an ideograph come out as narrow letters, and so do ligatures, which do not count.
bool is_mostly_strokes(const LetterGroup& latin) {
  std::u16string text;
  for (const LETTER* letter : latin.letters) text += letter->code;
  const bool ligature = text.find(u"ft") != text.npos || text.find(u"ff") != text.npos;
  return !ligature && latin.count_of(narrow_letters) >= 2 * latin.size() / 3;
}

// The Latin group's letters are on average nearer in a measure to the line's ASCII letters than to its ideographs.
bool is_nearer_to_ascii(const Overlap& overlap, std::uint16_t LETTER::*measure, int LineStatistics::Sizes::*mean) {
  int sum = 0;
  for (const LETTER* letter : overlap.latin.letters) sum += letter->*measure;
  const int own = sum / overlap.latin.size();
  return std::abs(own - overlap.asian_line.ascii.*mean) < std::abs(own - overlap.asian_line.non_latin.*mean);
}

bool has_latin_widths(const Overlap& overlap) {
  return is_nearer_to_ascii(overlap, &LETTER::width, &LineStatistics::Sizes::width);
}

bool has_latin_sizes(const Overlap& overlap) {
  return has_latin_widths(overlap) && is_nearer_to_ascii(overlap, &LETTER::height, &LineStatistics::Sizes::height);
}

// The Asian reader has taken two lines of small Latin print for one line of its own.
bool spans_two_latin_lines(const Overlap& overlap) {
  const auto below = std::ranges::count_if(
      overlap.latin.letters, [&](const LETTER* letter) { return letter->top > overlap.latin_line.baseline; });
  return below > 0 && below < overlap.latin.size() && !overlap.asian_line.vertical && !is_mostly_strokes(overlap.latin);
}

bool line_is_plainly_asian(const Overlap& overlap) {
  const LineStatistics::Sizes &letters = overlap.latin_line.ascii, &ideographs = overlap.asian_line.non_latin;
  return overlap.asian_line.ascii.count == 0 && 2 * letters.count * letters.width < ideographs.count * ideographs.width;
}

bool is_latin_by_size_and_fit(const Overlap& overlap) {
  if (spans_two_latin_lines(overlap)) return !line_is_plainly_asian(overlap);

  const LetterGroup &latin = overlap.latin, &asian = overlap.asian;
  const LineStatistics& line = overlap.asian_line;
  const int count = latin.size();
  const Fit fit = fit_of(overlap);
  const bool small = fit.small > 0 && fit.small >= 2 * count / 3;
  const bool radicals_of_one_ideograph =
      fit.overhang == 0 && !fit.equal_boxes && (count == 2 || count == 3) && asian.non_latin == 1 && small;
  if (radicals_of_one_ideograph) return false;

  // Where the two readers cut the ink differently, it takes a line full of Latin, or a number, to overrule the Asian
  // one.
  const bool fragments = small || is_mostly_strokes(latin);
  const bool cuts_cross = fit.same < count && fit.overhang > 0 && fit.outer > 0 && fit.overhang + fit.outer >= count;
  const bool cut_finer = fit.outer == count && ((latin.count_of(narrow_letters) > 1 && fragments) || !fit.equal_boxes);
  if (cuts_cross || cut_finer) {
    if (overlap.latin_line.ascii.count > 9 && line.ascii.count > 7 && count > 1 && has_latin_sizes(overlap))
      return true;
    return count >= 3 && asian.non_latin >= 2 && latin.is_number();
  }

  const bool cut_alike = !fragments && (fit.same == count || (fit.equal_boxes && fit.outer == count));
  const bool lone_ideograph = fit.ends_non_latin && line.non_latin.count == 1 && line.ascii.count >= 3;
  return (lone_ideograph && !cut_alike) || has_latin_sizes(overlap);
}

}  // namespace

Script decide_one_to_one(const LETTER& asian, const LETTER& latin, const LineStatistics& asian_line,
                         const Reading& asian_reading) {
  if (asian.code == latin.code) return Script::latin;
  if (is_non_latin(asian.code) && asian_line.ascii.count == 0) return Script::asian;
  if (asian.code == u'一' && latin.code == u'I' && asian.width > 2 * asian.height) return Script::latin;

  if (is_one_of(asian.code, asian_punctuation)) {
    const bool tiny_s = latin.code == u'S' && latin.height < asian_line.lower_case.height;
    if (tiny_s || is_one_of(latin.code, latin_punctuation)) return Script::asian;
    if (asian.code == u'。') return decide_ring(asian, latin, asian_line, asian_reading);
  }
  if (std::ranges::count(look_alikes, std::pair(latin.code, asian.code)) == 0) return Script::undecided;
  return decide_look_alike(asian, latin, asian_line, asian_reading);
}

bool asian_keeps_pair(const LETTER& asian, const LETTER& latin, const LETTER* next_latin) {
  if (is_one_of(asian.code, u"“”")) return asian.baseline - asian.height / 3 > asian.bottom();
  if (is_one_of(asian.code, u"「」")) {
    const int middle = asian.baseline - asian.height / 2;
    return asian.top < middle && middle < asian.bottom();
  }
  return asian.code == u'的' && latin.code == u'f' && next_latin && next_latin->code == u'l';
}

bool has_latin_sizes_or_is_pair_with_t(const Overlap& overlap) {
  const bool pair_with_t = overlap.latin.size() == 2 && overlap.latin.count_of(u"t") > 0;
  return pair_with_t ? has_latin_widths(overlap) : has_latin_sizes(overlap);
}

Script decide_letter_group(const Overlap& overlap, const Reading& asian_reading) {
  if (overlap.asian.non_latin == 0) return Script::latin;
  if (overlap.asian.count_of(u"回") > 0 && overlap.latin.count_of(u"[I]") >= 2) return Script::asian;
  return stands_in_latin_word(overlap.asian, asian_reading) || is_latin_by_size_and_fit(overlap) ? Script::latin
                                                                                                 : Script::asian;
}

}  // namespace zelk::latin_areas
