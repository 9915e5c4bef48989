// What the engine answers for a segment. A small mark is classified twice, at its own size and as if the text were
// half as large, and carries both lists until one is picked.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "engine/recognition/csel/features/features.h"

namespace zelk::csel {

inline constexpr std::size_t max_answers = 10;
inline constexpr int reject_rating = 255;

struct Answer {
  Ravlin code = Ravlin::reject;
  int rating = reject_rating;  // 0 is certain
  bool is_added_accent = false;

  // The rating in eight coarse steps.
  int cs_rating_class() const;
};

using AnswerList = std::vector<Answer>;

struct cs_answer_struct {
  AnswerList first;
  AnswerList second;
  bool second_in_front = false;  // it holds a fair letter or digit
};

// Ratings from 4 to 8 are fair.
constexpr bool cs_rating_poor(int rating) { return rating > 8; }
constexpr bool cs_rating_good(int rating) { return rating < 4; }

cs_answer_struct cs_answer_merge(AnswerList first, AnswerList second);
void cs_answer_use_first(cs_answer_struct& answer);
// Afterwards the second list is the first and only one.
void cs_answer_use_second(cs_answer_struct& answer);

// The rating of the second list's letter or digit, when the first list has only a small mark or a reject to offer.
std::optional<int> cs_second_list_better(const cs_answer_struct& answer);

// Whether a character could lie where the segment does; may be empty.
using SublineFit = std::function<bool(Ravlin)>;

// Leaves one list.
void cs_answer_pick_list(const cs_segment_struct& segment, cs_answer_struct& answer, const SublineFit& fits);
// The same choice for all segments of a run.
void cs_answer_pick_lists(std::span<const cs_segment_struct> segments, std::span<cs_answer_struct> answers);

// Appends the characters that only size or position tell from the answers, such as "O" and "0" for "o".
void cs_add_alternates(AnswerList& answers);

}  // namespace zelk::csel
