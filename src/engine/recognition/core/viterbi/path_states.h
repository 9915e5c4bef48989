// The states that the beam searches leave on the clumps of a word, and the way from a state back to a reading.
#pragma once

#include <algorithm>
#include <array>
#include <memory>
#include <vector>

#include "engine/model/clump/candidate.h"
#include "engine/model/clump/lattice_choices.h"
#include "engine/model/word/hypothesis.h"
#include "engine/model/word/search_state.h"

namespace zelk {

// The best of what was offered, best first and of equals the earlier.
template <class T>
class Shortlist {
 public:
  static constexpr int max_size = 100;

  explicit Shortlist(int limit) : limit_(std::clamp(limit, 1, max_size)) {}

  bool admits(float score) const { return size_ < limit_ || score > scores_[size_ - 1]; }
  void offer(const T& item, float score) {
    if (!admits(score)) return;
    size_ = std::min(size_ + 1, limit_);
    int place = size_ - 1;
    for (; place > 0 && scores_[place - 1] < score; --place) {
      scores_[place] = scores_[place - 1];
      items_[place] = items_[place - 1];
    }
    scores_[place] = score;
    items_[place] = item;
  }

  bool empty() const { return size_ == 0; }
  const T* begin() const { return items_.data(); }
  const T* end() const { return items_.data() + size_; }

 private:
  int limit_;
  int size_ = 0;
  std::array<float, max_size> scores_;
  std::array<T, max_size> items_;
};

using Beam = Shortlist<VIT_STATE*>;

Beam best_vit_states(VIT_STATE_LIST& states, int limit);

// Empties the state lists from `first` to `end`, both included, before and after a search.
class ScopedStateLists {
 public:
  ScopedStateLists(CLUMP* first, CLUMP* end) : first_(first), end_(end) { clear(); }
  ScopedStateLists(const ScopedStateLists&) = delete;
  ScopedStateLists& operator=(const ScopedStateLists&) = delete;
  ~ScopedStateLists() { clear(); }

 private:
  void clear() const;

  CLUMP* first_;
  CLUMP* end_;
};

// Of a longer path only the end is kept.
inline constexpr int max_path_length = 1024;

// These answer a scored reading, or null if the path runs over a line end without a hyphen.
std::unique_ptr<WORD_CH> reading_from_last_to_first(std::vector<GRPNCH>& pairs, WordSource source);
std::unique_ptr<WORD_CH> vit_path_to_word(const VIT_STATE& last, WordSource source);

// Of the leading log-probability choices, the beam searches take these.
inline bool is_open_choice(const CLASS_CH& choice) {
  return !choice.flag({CLASS_CH_FLAGS::duplicate, CLASS_CH_FLAGS::chop_tried});
}

// What it costs a path to read a candidate as a split, a join or a reject.
inline int failure_penalty(const CLASS_CH* choice) {
  constexpr int penalty = -300000;
  return !choice || is_failure_char(choice->get_ch()) ? penalty : 0;
}

}  // namespace zelk
