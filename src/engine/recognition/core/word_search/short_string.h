// The few characters that one wildcard step makes up.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "engine/model/choice/choice.h"

namespace zelk {

// What does not fit is dropped.
class SHORT_STRING {
 public:
  static constexpr int capacity = 3;

  SHORT_STRING() = default;
  explicit SHORT_STRING(char16_t ch) { append(ch); }

  int assign(std::u16string_view text) {
    clear();
    for (const char16_t ch : text) append(ch);
    return length();
  }
  void clear() { count_ = 0; }
  void append(char16_t ch) {
    if (count_ < capacity) characters_[count_++] = ch;
  }
  void append_string(SHORT_STRING other) {
    for (const char16_t ch : other.to_wide()) append(ch);
  }

  int length() const { return count_; }
  // These three answer 0 where there is no character.
  char16_t at(int index) const { return index >= 0 && index < count_ ? characters_[index] : null_char; }
  char16_t first() const { return at(0); }
  char16_t last() const { return at(count_ - 1); }
  std::u16string_view to_wide() const { return {characters_.data(), count_}; }

  bool operator==(const SHORT_STRING& other) const { return to_wide() == other.to_wide(); }
  bool equals_choice(const CLASS_CH& choice) const { return to_wide() == choice.get_str(); }

 private:
  std::uint16_t count_ = 0;
  std::array<char16_t, capacity> characters_{};
};

}  // namespace zelk
