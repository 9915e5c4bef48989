// Numbers the character classes of a model: maps a character, or a short string such as a ligature, to a small
// integer and back.

#pragma once

#include <array>
#include <deque>
#include <string_view>
#include <vector>

#include "engine/model/choice/choice.h"

namespace zelk {

class BIT_SERIAL;

class CLASSIND {
 public:
  // Empties the index and makes room for `capacity` classes, at least 256. Before that it has room for none.
  void setup(int capacity);
  void clear() { *this = {}; }

  int capacity() const { return capacity_; }
  // One more than the highest index handed out.
  int ch_count() const { return static_cast<int>(entries_.size()); }

  // These ADD a string that is not there yet; -1 when the index is full.
  int ch_to_index(char16_t ch) { return ch_to_index(std::u16string_view(&ch, 1)); }
  int ch_to_index(const CLASS_CH& choice) { return ch_to_index(choice.get_str()); }
  int ch_to_index(std::u16string_view text);
  // Only looks; -1 for an unknown string.
  int find(std::u16string_view text) const;

  // Gives the choice's string that index and returns it; -1 when the index is full or too small.
  int set_index(int index, const CLASS_CH& choice);

  // A choice with the class's string, tagged with its index; null when out of range. Valid until the index is set up,
  // cleared, assigned or read.
  const CLASS_CH* index_to_ch(int index) const { return index >= 0 && index < ch_count() ? &entries_[index] : nullptr; }

  void serialize(BIT_SERIAL& stream) const;
  // On failure the index is empty.
  [[nodiscard]] bool deserialize(BIT_SERIAL& stream);
  [[nodiscard]] static bool deskipize(BIT_SERIAL& stream) { return CLASSIND().deserialize(stream); }

 private:
  static constexpr int bucket_count = 256;

  static int bucket_of(std::u16string_view text) { return text.empty() ? 0 : text[0] % bucket_count; }
  void store(int index, std::u16string_view text);

  int capacity_ = 0;
  std::deque<CLASS_CH> entries_;
  std::array<std::vector<int>, bucket_count> buckets_;
};

}  // namespace zelk
