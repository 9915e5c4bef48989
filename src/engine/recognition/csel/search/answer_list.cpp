#include "engine/recognition/csel/search/answer_list.h"

#include <algorithm>

#include "engine/model/characters/subline_classes.h"
#include "engine/recognition/csel/search/letter_alternates.h"

namespace zelk::csel {
namespace {

// A "c" is so often an "e" that lost its bar that the "e" may trail this much further behind.
constexpr int allowance_for_e = 13;

// A rival may be half as bad again as the best, and a little more, as the best may be near 0.
constexpr int cut_off_rating(int best_rating) { return std::min(3 * best_rating / 2 + 6, reject_rating); }

void cs_penalise_sublines(cs_work_struct& work, const cs_context_struct& context) {
  if (work.candidates.size() < 2 || work.top_line == LineCode::none || work.bottom_line == LineCode::none) return;
  const auto reached =
      SublineClass::from_bits(static_cast<int>(work.top_line) << 4 | static_cast<int>(work.bottom_line));
  for (Candidate& candidate : work.candidates) {
    if (!_xsublambiginlang(candidate.code, context.language, context.character_set()).has_any(reached)) {
      candidate.rating = std::min(3 * candidate.rating, reject_rating);
    }
  }
}

void cut_off_poor_candidates(cs_work_struct& work) {
  std::vector<Candidate>& candidates = work.candidates;
  const int cut = work.chosen_group ? reject_rating : cut_off_rating(candidates.front().rating);
  auto end = std::find_if(candidates.begin() + 1, candidates.end(),
                          [&](const Candidate& candidate) { return candidate.rating >= cut; });
  if (candidates.front().code == 'c') {
    const auto e = std::ranges::find(end, candidates.end(), ravlin('e'), &Candidate::code);
    if (e != candidates.end() && e->rating < cut + allowance_for_e) *end++ = *e;
  }
  candidates.erase(end, candidates.end());
  if (candidates.size() > max_answers) candidates.resize(max_answers);
}

bool looks_cut_out_of_more(const cs_work_struct& work, const Answer& best) {
  if (!work.segment.flags.has(SegmentFlag::cut_out)) return false;
  const bool has_two_pieces = best.code == '=' || best.code == 'i' || best.code == 'j' || best.code == '!';
  constexpr int tallest_wide_aspect = 88;  // the height in percent of the width
  constexpr int worst_good_rating = 4;
  constexpr int worst_fair_rating = 20;
  return work.aspect <= tallest_wide_aspect || best.rating > (has_two_pieces ? worst_fair_rating : worst_good_rating);
}

// The wider the segment, the better its rating must be for it to pass as one letter. The aspect is the height in
// percent of the width, and `slack` is in pixels. Below 39 no segment passes, and above 180 every one does.
bool is_wide_for_its_rating(const cs_work_struct& work, int rating, const cs_context_struct& context) {
  const int aspect = work.aspect;
  const auto wider_than_m = [&](int slack) {
    const int excess = work.segment.width - context.wide_letter_width.value_or(work.segment.width);
    return excess > slack && (rating > 5 || excess > 10);
  };
  if (aspect < 39 || (aspect <= 179 && rating > 50)) return true;
  if (work.is_short) return aspect <= 80 && (wider_than_m(2) || aspect * 3 / 4 - 27 < rating);
  return aspect <= 180 && (wider_than_m(5) || aspect * 2 / 7 - 11 < rating);
}

bool may_be_two_letters(const cs_work_struct& work, const Answer& best, const cs_context_struct& context) {
  if (context.mode == Mode::verbatim || work.is_single_character() || best.rating == 0) return false;
  return work.may_be_joined || best.code == Ravlin::reject || looks_cut_out_of_more(work, best) ||
         is_wide_for_its_rating(work, best.rating, context);
}

}  // namespace

int score_horizon(Ravlin code, const cs_work_struct& work, const cs_context_struct& context) {
  const bool cut_follows_scores =
      context.mode == Mode::general && !work.is_single_character() && context.library->groups.empty();
  if (!cut_follows_scores) return no_score;
  const int cut = cut_off_rating(rating_of(work.best_class_score)) + (code == 'e' ? allowance_for_e : 0);
  return (cut - 1) << 8;
}

AnswerList cs_work_finish(cs_work_struct& work, const cs_context_struct& context) {
  if (work.direct) work.candidates = {{work.direct->code, work.direct->match.distance, 0}};
  cs_expand_alternates(work, context);
  if (work.candidates.empty()) return {Answer{}};
  if (work.is_single_character()) cs_penalise_sublines(work, context);
  if (work.candidates.size() > 1) std::ranges::stable_sort(work.candidates, {}, &Candidate::rating);
  cut_off_poor_candidates(work);

  AnswerList answers;
  answers.reserve(max_answers);
  for (const Candidate& candidate : work.candidates) answers.push_back({candidate.code, candidate.rating});
  if (may_be_two_letters(work, answers.front(), context)) {
    if (answers.size() == max_answers) answers.pop_back();
    answers.push_back({Ravlin::join, std::min(answers.back().rating + 1, reject_rating)});
  }
  return answers;
}

}  // namespace zelk::csel
