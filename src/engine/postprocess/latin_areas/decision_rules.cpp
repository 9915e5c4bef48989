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

// The two readers have found one place but cut its ink into letters of their own.
class RivalCuts {
 public:
  explicit RivalCuts(const Overlap& overlap)
      : overlap_(overlap),
        latin_(overlap.latin),
        asian_(overlap.asian),
        count_(overlap.latin.size()),
        fit_(fit_of(overlap)) {}

  bool are_latin() const {
    if (are_radicals_of_one_ideograph()) return false;
    if (cross_or_are_finer()) return is_full_latin_line() || is_number_over_ideographs();
    return (is_lone_ideograph() && !are_alike()) || has_latin_sizes(overlap_);
  }

 private:
  bool are_small() const { return fit_.small > 0 && fit_.small >= 2 * count_ / 3; }
  bool are_fragments() const { return are_small() || is_mostly_strokes(latin_); }

  // Each was read as a small letter.
  bool are_radicals_of_one_ideograph() const {
    return fit_.overhang == 0 && !fit_.equal_boxes && (count_ == 2 || count_ == 3) && asian_.non_latin == 1 &&
           are_small();
  }

  // Then it takes a line full of Latin, or a number, to overrule the Asian reader.
  bool cross_or_are_finer() const {
    const bool cross =
        fit_.same < count_ && fit_.overhang > 0 && fit_.outer > 0 && fit_.overhang + fit_.outer >= count_;
    const bool has_strokes = latin_.count_of(narrow_letters) > 1 && are_fragments();
    return cross || (fit_.outer == count_ && (has_strokes || !fit_.equal_boxes));
  }
  bool is_full_latin_line() const {
    return overlap_.latin_line.ascii.count > 9 && overlap_.asian_line.ascii.count > 7 && count_ > 1 &&
           has_latin_sizes(overlap_);
  }
  bool is_number_over_ideographs() const { return count_ >= 3 && asian_.non_latin >= 2 && latin_.is_number(); }

  bool are_alike() const {
    return !are_fragments() && (fit_.same == count_ || (fit_.equal_boxes && fit_.outer == count_));
  }
  bool is_lone_ideograph() const {
    const LineStatistics& line = overlap_.asian_line;
    return fit_.ends_non_latin && line.non_latin.count == 1 && line.ascii.count >= 3;
  }

  const Overlap& overlap_;
  const LetterGroup& latin_;
  const LetterGroup& asian_;
  const int count_;  // of the Latin letters
  const Fit fit_;
};

bool is_latin_by_size_and_fit(const Overlap& overlap) {
  if (spans_two_latin_lines(overlap)) return !line_is_plainly_asian(overlap);
  return RivalCuts(overlap).are_latin();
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
