// What stands in the columns of tables and lists: figures, dates, names, places, jobs, goods, units, words,
// phrases, sentences.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "training/look_alikes/pattern_grammar.h"
#include "training/pages/running_text.h"

namespace zelk::training {

enum class EntrySort {
  figure,
  date,
  time,
  name,
  surname,
  place,
  job,
  goods,
  phone,
  address,
  street,
  code,
  value,
  unit,
  word,
  label,
  phrase,
  clause,
  sentence,
  sentences,
  question
};
inline constexpr int entry_sorts = static_cast<int>(EntrySort::question) + 1;

inline EntrySort any_sort(Random& random) { return static_cast<EntrySort>(random.below(entry_sorts)); }
// Long enough to run over several lines.
constexpr bool is_text(EntrySort sort) { return sort >= EntrySort::clause; }

class Entries {
 public:
  // Throws when the text is not installed.
  Entries();

  using Maker = std::function<std::u16string(Random&)>;
  // Makes entries of one form, such as dates that are all written alike.
  Maker column(EntrySort sort, Random& random) const;
  // A few towns, grades or shifts that come again and again.
  Maker few(EntrySort sort, Random& random) const;
  std::u16string entry(EntrySort sort, Random& random) const { return column(sort, random)(random); }

  // So many words in a row from a sentence, without the mark at their end.
  std::u16string phrase(int words, Random& random) const;
  std::u16string prose(int sentences, Random& random) const;

 private:
  RunningText text_;
  PatternGrammar grammar_;
};

}  // namespace zelk::training
