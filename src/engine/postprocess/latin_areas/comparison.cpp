// Walks the Latin reading. Each letter pulls in the Asian letters that it overlaps, and those the Latin letters that
// they overlap, until both readings hold the same ink; then the rules say whose it is. Numbers are tried first and as a
// whole, because digits that touch are what an Asian reader most often takes for ideographs.

#include "engine/postprocess/latin_areas/comparison.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <utility>

#include "engine/postprocess/latin_areas/decision_rules.h"
#include "engine/postprocess/latin_areas/readings.h"
#include "host/image/contour_tracer.h"
#include "host/image/runs.h"

namespace zelk::latin_areas {
namespace {

constexpr int max_growth_passes = 15;
// A gap in the Latin reading that is so many times as wide as high holds something that it could not read.
constexpr int wide_space_ratio = 5;

// Characters whose upright stroke reads as "1", and those that stand beside numbers or pass for digits themselves.
constexpr std::u16string_view ideographs_with_upright = u"上的中";
constexpr std::u16string_view ideographs_near_digits = u"说他件年得担日月";

constexpr bool continues_number(char16_t code) { return is_digit_like(code) || is_point(code); }

class Comparison {
 public:
  Comparison(const CImage& image, Reading& latin, Reading& asian) : image_(image), latin_(latin), asian_(asian) {}

  void run() {
    for (int index = 0; index < latin_.size();) index += judge(latin_[index]);
  }

 private:
  // Answers how many letters it has dealt with.
  int judge(const LETTER& letter) {
    if (letter.is_space() || latin_.mark_of(letter) == AreaMark::latin ||
        last_group_box_.contains(to_box(letter.rect()))) {
      previous_asian_ = nullptr;
      return 1;
    }
    if (const int digits = is_digit(letter.code) ? check_digit_run(letter) : 0; digits > 0) return digits;

    const LETTER* asian_before = std::exchange(previous_asian_, nullptr);
    std::optional<Overlap> overlap = grow_letter_group(to_box(letter.rect()));
    if (!overlap) {
      latin_.mark(letter);
      return 1;
    }
    overlap->latin_line = line_of(letter, latin_, letter, latin_line_);
    overlap->asian_line = line_of(overlap->asian.leftmost(), asian_, letter, asian_line_);
    if (overlap->latin.empty()) return 1;

    if (settle_single_character(letter, *overlap, asian_before)) {
      previous_asian_ = &overlap->asian.leftmost();
      return overlap->latin.size();
    }
    if (decide_letter_group(*overlap, asian_) == Script::latin) mark_both(overlap->latin, overlap->asian);
    return 1;
  }

  // Nothing when the Asian reading has no letter there.
  std::optional<Overlap> grow_letter_group(const I2BOX& start) {
    std::vector<const LETTER*> all_latin, all_asian;
    LetterGroup asian = asian_.overlapping(start);
    I2BOX last_asian_box;
    for (int pass = 0; pass < max_growth_passes && !asian.empty(); ++pass) {
      const LetterGroup latin = latin_.overlapping(asian.box);
      const bool latin_grew = latin.box != last_group_box_, asian_grew = asian.box != last_asian_box;
      if (!latin_grew && !asian_grew) break;
      if (latin_grew) all_latin.insert(all_latin.end(), latin.letters.begin(), latin.letters.end());
      if (asian_grew) all_asian.insert(all_asian.end(), asian.letters.begin(), asian.letters.end());
      last_group_box_ = latin.box;
      last_asian_box = asian.box;
      asian = asian_.overlapping(latin.box);
    }
    if (asian.empty()) return std::nullopt;
    return Overlap{letter_group_box(std::move(all_latin)), letter_group_box(std::move(all_asian))};
  }

  // The statistics at hand serve for as long as the walk stays on their baseline and in their zone.
  static const LineStatistics& line_of(const LETTER& letter, const Reading& reading, const LETTER& walk,
                                       LineStatistics& at_hand) {
    if (at_hand.baseline == 0 || std::abs(walk.baseline - at_hand.baseline) > walk.height / 2 ||
        at_hand.zone != letter.zone)
      at_hand = reading.line_statistics(letter);
    return at_hand;
  }

  // One Asian letter over one or two Latin ones has rules of its own. False when none of them applies.
  bool settle_single_character(const LETTER& letter, const Overlap& overlap, const LETTER* asian_before) {
    if (overlap.asian.size() != 1 || overlap.latin.size() > 2) return false;
    const LETTER& asian = overlap.asian.leftmost();
    if (overlap.latin.size() == 1) {
      const Script script = decide_one_to_one(asian, overlap.latin.leftmost(), overlap.asian_line, asian_);
      if (script == Script::latin) mark_both(overlap.latin, overlap.asian);
      if (script != Script::undecided) return true;
    }
    return asian.code == u'；' || asian_keeps_pair(asian, letter, latin_.neighbour(letter, 1)) ||
           zero_plus_rule(letter, overlap, asian_before);
  }

  // Within a number, the character for "add" is two zeros, and the mark before it the number's separator.
  bool zero_plus_rule(const LETTER& letter, const Overlap& overlap, const LETTER* asian_before) {
    const LETTER *before = latin_.neighbour(letter, -1), *after = latin_.neighbour(letter, 1);
    if (overlap.asian.leftmost().code != u'加' || letter.code != u'0' || !after || after->code != u'0') return false;
    if (!before || (!is_digit(before->code) && !is_one_of(before->code, u",."))) return false;
    mark_both(overlap.latin, overlap.asian);
    if (asian_before && !is_digit(before->code) && asian_before->code == (before->code == u',' ? u'，' : u'．')) {
      latin_.mark(*before);
      asian_.mark(*asian_before);
    }
    return true;
  }

  // Answers how many letters, from this digit on, it has dealt with; 0 leaves the digit to the other rules.
  int check_digit_run(const LETTER& digit) {
    const tagRECT number = number_around(digit), component = component_at(digit);
    if (digit.code == u'1' && is_ideograph_with_upright(component)) {
      latin_.mark(digit, AreaMark::stroke_of_ideograph);
      return 1;
    }
    if (component.width() < number.width() && is_long_number(number)) return mark_number(digit, number);

    // Digits that touch make one flat piece of ink, as no ideograph is.
    const tagRECT chain = component | number;
    const bool touching = component.width() >= component.height() * 3 / 2 && chain.width() > chain.height() * 5 / 2 &&
                          std::abs(chain.height() - digit.height) < 3;
    return touching && latin_.overlapping(to_box(chain)).digit_like > 2 ? mark_number(digit, chain) : 0;
  }

  tagRECT number_around(const LETTER& digit) const {
    tagRECT box = digit.rect();
    for (const int step : {1, -1}) {
      for (const LETTER* next = latin_.neighbour(digit, step);
           next && continues_number(next->code) && latin_.mark_of(*next) != AreaMark::stroke_of_ideograph;
           next = latin_.neighbour(*next, step))
        box |= next->rect();
    }
    return box;
  }

  // The piece of ink that holds the top of the letter; empty when there is no ink.
  tagRECT component_at(const LETTER& letter) const {
    const std::vector<PixelRun> runs = GetRuns(image_, letter.top, letter.left, letter.right());
    return runs.empty() ? tagRECT{} : Kontur1l(image_, runs.front().start, letter.top);
  }

  bool is_ideograph_with_upright(const tagRECT& component) const {
    if (component.width() <= component.height()) return false;
    const LetterGroup asian = asian_.overlapping(to_box(component));
    return !asian.empty() && is_one_of(asian.leftmost().code, ideographs_with_upright) &&
           asian.leftmost().width == component.width();
  }

  bool is_long_number(const tagRECT& box) const {
    const LetterGroup latin = latin_.overlapping(to_box(box)), asian = asian_.overlapping(to_box(box));
    const bool one_ideograph = asian.size() == 1 && asian.box.width() == box.width();
    return latin.size() > 3 && latin.is_number() && !one_ideograph && asian.count_of(ideographs_near_digits) == 0 &&
           asian.size() <= latin.size() + 1;
  }

  // Answers how many of the number's letters are the digit or follow it.
  int mark_number(const LETTER& digit, const tagRECT& box) {
    const LetterGroup latin = latin_.overlapping(to_box(box));
    mark_both(latin, asian_.overlapping(to_box(box)));
    int ahead = latin.size();
    for (int index = latin_.index_of(digit); index > 0 && latin_[index].left > box.left; --index) --ahead;
    return std::max(ahead, 0);
  }

  void mark_both(const LetterGroup& latin, const LetterGroup& asian) {
    latin_.mark(latin);
    asian_.mark(asian);
  }

  const CImage& image_;
  Reading& latin_;
  Reading& asian_;
  I2BOX last_group_box_;  // of its Latin letters
  const LETTER* previous_asian_ = nullptr;
  LineStatistics latin_line_;
  LineStatistics asian_line_;
};

enum class WideSpaces { join, part };

// The marked letters, with the spaces between them and the line ends behind them.
std::vector<bool> finish_latin_marks(const Reading& reading, WideSpaces wide_spaces) {
  const auto marked = [&](int index) { return reading.mark_of(reading[index]) == AreaMark::latin; };
  std::vector<bool> in_area(reading.size());
  for (int index = 0; index < reading.size(); ++index) {
    const LETTER& letter = reading[index];
    const bool can_join =
        letter.is_space() && (wide_spaces == WideSpaces::join || letter.width < wide_space_ratio * letter.height);
    in_area[index] = marked(index) || (can_join && index > 0 && in_area[index - 1] && index + 1 < reading.size() &&
                                       (marked(index + 1) || letter.ends_line()));
  }
  return in_area;
}

}  // namespace

LatinAreas compare_latin_asian_letters(const CImage& image, std::span<const LETTER> latin,
                                       std::span<const LETTER> asian) {
  Reading latin_reading(latin), asian_reading(asian);
  Comparison(image, latin_reading, asian_reading).run();
  return {finish_latin_marks(latin_reading, WideSpaces::part), finish_latin_marks(asian_reading, WideSpaces::join)};
}

}  // namespace zelk::latin_areas
