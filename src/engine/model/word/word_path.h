// The words finally chosen for a region, in reading order.
#pragma once

#include <vector>

namespace zelk {

class WORDGRP;
class WORD_CH;

// Both are null once the word has been deleted.
struct ChosenWord {
  WORDGRP* word = nullptr;
  WORD_CH* reading = nullptr;
};

class PARA_CH {
 public:
  int grp_count() const { return static_cast<int>(words_.size()); }
  void set_count(int count) { words_.resize(count); }
  void clear() { words_.clear(); }
  void push_back(ChosenWord word) { words_.push_back(word); }

  ChosenWord& operator[](int i) { return words_[i]; }
  const ChosenWord& operator[](int i) const { return words_[i]; }
  auto begin() { return words_.begin(); }
  auto end() { return words_.end(); }
  auto begin() const { return words_.begin(); }
  auto end() const { return words_.end(); }

 private:
  std::vector<ChosenWord> words_;
};

}  // namespace zelk
