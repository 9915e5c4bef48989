/*
 * Settles which answers a segment ends up with once it has been classified at two scales.
 * cs_answer_merge pairs the two lists, and later a pick for one segment, or one vote for a whole
 * run, leaves a single list in `first`. Both picks rest on cs_second_list_better, which tells
 * whether the second list is worth considering at all; size, position or rating then decides.
 * cs_add_alternates works on a plain list and is independent of the picking.
 */
#include "engine/recognition/csel/answer.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "engine/model/characters/character_tables.h"
#include "host/language/engine_code_page.h"

namespace zelk::csel {
namespace {

consteval Ravlin code_of(char16_t character) {
  return static_cast<Ravlin>(std::ranges::find(engine_code_page, character) - engine_code_page.begin());
}

// The pairs work one way: "o" offers "O", but "O" does not offer "o" unless a pair of its own says
// so.
struct Alternate {
  consteval Alternate(char16_t answered, char16_t offered) : answered(code_of(answered)), offered(code_of(offered)) {}

  Ravlin answered;
  Ravlin offered;
};

constexpr Alternate alternates[] = {{u'-', u'_'}, {u'0', u'O'}, {u'O', u'0'}, {u'o', u'O'}, {u'o', u'0'}, {u'1', u'I'},
                                    {u'1', u'l'}, {u'I', u'1'}, {u'I', u'l'}, {u'l', u'1'}, {u'l', u'I'}, {u'<', u'‹'},
                                    {u'>', u'›'}, {u'c', u'C'}, {u'i', u'¡'}, {u'j', u'J'}, {u'm', u'M'}, {u'p', u'P'},
                                    {u's', u'S'}, {u'u', u'U'}, {u'v', u'V'}, {u'w', u'W'}, {u'x', u'X'}, {u'y', u'Y'},
                                    {u'z', u'Z'}, {u'ø', u'Ø'}, {u'ç', u'Ç'}, {u'ć', u'Ć'}, {u'č', u'Č'}, {u'ś', u'Ś'},
                                    {u'ş', u'Ş'}, {u'š', u'Š'}, {u'ż', u'Ż'}, {u'ž', u'Ž'}};

bool is_alphanumeric(const Answer& answer) { return _Xtype(answer.code).has_any(alphanumeric_types); }
bool is_small_mark(const Answer& answer) { return answer.code == ',' || answer.code == '-' || answer.code == '.'; }

// Rounds to the nearest whole number, halves away from zero: 18 gives 320 / 100 = 3, and -18 gives
// -3.
int fifteen_percent(int value) { return (15 * value + (value < 0 ? -50 : 50)) / 100; }
int ten_percent(int value) { return (value + 5) / 10; }

// Whether the segment is as high as a small letter and stands on the baseline.
bool lies_like_a_letter(const cs_segment_struct& segment) {
  // The lines are measured from the segment's top, so `x_line` is how far the top lies from the
  // x-line, and `baseline` equals the height of a segment that stands on the baseline.
  const auto& [ascender, x_line, baseline, descender] = segment.lines;
  if (!x_line || !baseline) return false;
  const int x_height = *baseline - *x_line;
  int cap_height = 0;
  if (descender) cap_height = *descender - *x_line;
  // The ascender wins when both lines are known; the stretch from x-line to descender merely
  // stands in for it. With neither, the baseline test below is skipped.
  if (ascender) cap_height = *baseline - *ascender;
  // With an x-height of 20 the slack is 3, so a segment of 17 rows may still pass. One below the
  // full 20 must also have its top within 3 rows of the x-line, which the last test checks.
  if (x_height < 1 || x_height - fifteen_percent(x_height) > segment.height) return false;
  if (cap_height > 0 && std::abs(*baseline - segment.height) > ten_percent(cap_height)) return false;
  return x_height <= segment.height || std::abs(*x_line) <= fifteen_percent(x_height);
}

bool prefers_second(const cs_segment_struct& segment, const cs_answer_struct& answer, const SublineFit& fits) {
  if (!cs_second_list_better(answer)) return false;
  if (fits) {
    // The fit decides only when exactly one list has a character that fits. If both or neither do,
    // size and position have to settle it.
    const bool first_fits = std::ranges::any_of(answer.first, fits, &Answer::code);
    const bool second_fits = std::ranges::any_of(answer.second, fits, &Answer::code);
    if (first_fits != second_fits) return second_fits;
  }
  return lies_like_a_letter(segment);
}

// Segments lower than this are unlikely to be letters, going by the run's well-recognised ones.
int lowest_letter_height(std::span<const cs_segment_struct> segments, std::span<const cs_answer_struct> answers) {
  constexpr int unknown = 256;  // in pixels; hardly any segment is as high, so the ratings decide
  const auto is_good_letter = [](const Answer& entry) {
    return is_alphanumeric(entry) && cs_rating_good(entry.rating);
  };
  std::vector<int> heights;
  for (std::size_t index = 0; index < segments.size(); ++index) {
    if (std::ranges::any_of(answers[index].first, is_good_letter)) heights.push_back(segments[index].height);
  }
  const int lowest = heights.empty() ? unknown : std::min(std::ranges::min(heights), unknown);
  const int slack = fifteen_percent(lowest);
  // At least three letters must be about as low as the lowest, so that a single broken one does
  // not set the limit. Heights of 20, 21, 22 and 40 give a slack of 3, three similar letters and a
  // limit of 17.
  const auto similar = std::ranges::count_if(heights, [&](int height) { return height <= lowest + slack; });
  return similar > 2 ? lowest - slack : unknown;
}

}  // namespace

// The steps widen as ratings get worse: 3 and 4 share class 2, 14 to 16 share class 6, and 17 or
// more is class 7. The rating is used as an index, so it must not be negative.
int Answer::cs_rating_class() const {
  constexpr std::array classes{0, 1, 1, 2, 2, 3, 3, 3, 4, 4, 4, 5, 5, 5, 6, 6, 6};
  return rating < std::ssize(classes) ? classes[rating] : 7;
}

cs_answer_struct cs_answer_merge(AnswerList first, AnswerList second) {
  // The second list is dropped whole rather than shortened: 6 and 4 answers are kept, but with 6
  // and 5 only the first list remains. This comes before the flag is worked out, so a dropped list
  // cannot set it.
  if (first.empty() || first.size() + second.size() > max_answers) second.clear();
  const bool second_in_front = std::ranges::any_of(
      second, [](const Answer& answer) { return is_alphanumeric(answer) && !cs_rating_poor(answer.rating); });
  return {std::move(first), std::move(second), second_in_front};
}

void cs_answer_use_first(cs_answer_struct& answer) {
  answer.second.clear();
  answer.second_in_front = false;
}

void cs_answer_use_second(cs_answer_struct& answer) {
  // An empty second list leaves the first untouched, which lets cs_answer_pick_lists apply this to
  // segments that were given one list only.
  if (!answer.second.empty()) answer.first.swap(answer.second);
  cs_answer_use_first(answer);
}

std::optional<int> cs_second_list_better(const cs_answer_struct& answer) {
  const auto letter = std::ranges::find_if(answer.second, is_alphanumeric);
  if (letter == answer.second.end() || std::ranges::any_of(answer.first, is_alphanumeric)) return std::nullopt;
  // A reject counts only when it stands alone, whereas a small mark may be anywhere in the first
  // list.
  const bool lone_reject = answer.first.size() == 1 && answer.first[0].code == Ravlin::reject;
  if (!lone_reject && std::ranges::none_of(answer.first, is_small_mark)) return std::nullopt;
  return letter->rating;
}

void cs_answer_pick_list(const cs_segment_struct& segment, cs_answer_struct& answer, const SublineFit& fits) {
  if (prefers_second(segment, answer, fits)) {
    cs_answer_use_second(answer);
  } else {
    cs_answer_use_first(answer);
  }
}

void cs_answer_pick_lists(std::span<const cs_segment_struct> segments, std::span<cs_answer_struct> answers) {
  // When no limit can be found this is 256, and for lower segments the rating alone decides the
  // vote.
  const int letter_height = lowest_letter_height(segments, answers);
  int lead_of_second = 0;
  for (std::size_t index = 0; index < segments.size(); ++index) {
    const auto rating = cs_second_list_better(answers[index]);
    if (!rating) continue;
    // Height or a good rating is enough for a vote in favour. A low segment with a fair rating
    // abstains, and a tie goes to the first list.
    if (segments[index].height >= letter_height || cs_rating_good(*rating)) {
      ++lead_of_second;
    } else if (cs_rating_poor(*rating)) {
      --lead_of_second;
    }
  }
  std::ranges::for_each(answers, lead_of_second > 0 ? cs_answer_use_second : cs_answer_use_first);
}

void cs_add_alternates(AnswerList& answers) {
  // The count is taken before anything is appended, so alternates get no alternates of their own.
  // An "o" rated 3 adds "O" and "0", both rated 3, behind the existing answers. Nothing is added
  // once the list holds nine.
  const std::size_t count = answers.size();
  for (std::size_t index = 0; index < count; ++index) {
    for (const auto& [answered, offered] : alternates) {
      if (answered == answers[index].code && answers.size() < max_answers - 1) {
        answers.push_back({offered, answers[index].rating});
      }
    }
  }
}

}  // namespace zelk::csel
