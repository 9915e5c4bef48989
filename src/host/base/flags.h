// A typed set of flags. The enumerators are bit NUMBERS, never masks:
//
//   enum class ClumpFlag { noise = 0, joined = 3 };
//   Flags<ClumpFlag> flags{ClumpFlag::noise};
//   if (flags.has_any({ClumpFlag::noise, ClumpFlag::joined})) ...

#pragma once

#include <concepts>
#include <cstdint>

namespace zelk {

template <class Flag, std::unsigned_integral Word = std::uint32_t>
class Flags {
 public:
  constexpr Flags() = default;
  template <std::same_as<Flag>... More>
  constexpr Flags(Flag first, More... more) : bits_(static_cast<Word>((mask(first) | ... | mask(more)))) {}

  // For files and for records that cross the exported interface.
  static constexpr Flags from_bits(std::uint64_t bits) {
    Flags flags;
    flags.bits_ = static_cast<Word>(bits);
    return flags;
  }
  constexpr Word bits() const { return bits_; }

  constexpr bool has(Flag flag) const { return (bits_ & mask(flag)) != 0; }
  constexpr bool has_any(Flags flags) const { return (bits_ & flags.bits_) != 0; }
  constexpr bool has_all(Flags flags) const { return (bits_ & flags.bits_) == flags.bits_; }
  constexpr bool any() const { return bits_ != 0; }
  constexpr bool none() const { return bits_ == 0; }

  constexpr void set(Flags flags, bool on = true) { *this = on ? *this | flags : without(flags); }
  constexpr void clear(Flags flags) { *this = without(flags); }
  // Takes the state of the flags in `which` from `source`.
  constexpr void copy(Flags which, Flags source) { *this = without(which) | (source & which); }

  [[nodiscard]] constexpr Flags without(Flags flags) const { return from_bits(bits_ & ~std::uint64_t{flags.bits_}); }
  constexpr Flags operator|(Flags other) const { return from_bits(bits_ | other.bits_); }
  constexpr Flags operator&(Flags other) const { return from_bits(bits_ & other.bits_); }
  constexpr Flags operator^(Flags other) const { return from_bits(bits_ ^ other.bits_); }
  constexpr Flags& operator|=(Flags other) { return *this = *this | other; }
  constexpr Flags& operator&=(Flags other) { return *this = *this & other; }
  constexpr bool operator==(const Flags&) const = default;

 private:
  static constexpr Word mask(Flag flag) { return static_cast<Word>(Word{1} << static_cast<int>(flag)); }

  Word bits_ = 0;
};

}  // namespace zelk
