// 64-bit integer and fixed-point arithmetic, with tests that tell beforehand whether a result will fit. A value is its
// two's complement bits divided by 2 to the power `fraction`, which each call names. Results that do not fit wrap.
// For callers of the library; letter style detection needs none of it.
#pragma once

#include <bit>
#include <cstdint>

namespace zelk::style {

struct Fixed64 {
  std::int32_t hi = 0;
  std::uint32_t lo = 0;

  static constexpr Fixed64 from_bits(std::uint64_t bits) {
    return {static_cast<std::int32_t>(bits >> 32), static_cast<std::uint32_t>(bits)};
  }
  constexpr std::uint64_t bits() const { return static_cast<std::uint64_t>(hi) << 32 | lo; }
  constexpr bool negative() const { return hi < 0; }
  constexpr bool operator==(const Fixed64&) const = default;
};

constexpr Fixed64 fx_make(std::int32_t hi, std::uint32_t lo) { return {hi, lo}; }
constexpr Fixed64 fx_neg(Fixed64 a) { return Fixed64::from_bits(-a.bits()); }
constexpr Fixed64 fx_abs(Fixed64 a) { return a.negative() ? fx_neg(a) : a; }
constexpr Fixed64 fx_not(Fixed64 a) { return Fixed64::from_bits(~a.bits()); }
constexpr Fixed64 fx_and(Fixed64 a, Fixed64 b) { return Fixed64::from_bits(a.bits() & b.bits()); }
constexpr Fixed64 fx_or(Fixed64 a, Fixed64 b) { return Fixed64::from_bits(a.bits() | b.bits()); }
constexpr Fixed64 fx_xor(Fixed64 a, Fixed64 b) { return Fixed64::from_bits(a.bits() ^ b.bits()); }
constexpr Fixed64 fx_add(Fixed64 a, Fixed64 b) { return Fixed64::from_bits(a.bits() + b.bits()); }
constexpr Fixed64 fx_sub(Fixed64 a, Fixed64 b) { return Fixed64::from_bits(a.bits() - b.bits()); }
// -1 for 0.
constexpr int fx_highest_bit(Fixed64 a) { return static_cast<int>(std::bit_width(a.bits())) - 1; }

// Left for a positive count. More than 63 places either way give 0.
Fixed64 fx_shift(Fixed64 a, int places);
Fixed64 fx_shift_logical(Fixed64 a, int places);

// Those that end in `_u` take their operands as unsigned. All round towards 0.
Fixed64 fx_mul_u(Fixed64 a, Fixed64 b, int fraction);
Fixed64 fx_mul(Fixed64 a, Fixed64 b, int fraction);
// Dividing by 0 gives all ones, and with more than 256 fraction bits 0.
Fixed64 fx_div_u(Fixed64 a, Fixed64 b, int fraction);
Fixed64 fx_div(Fixed64 a, Fixed64 b, int fraction);
Fixed64 fx_sqrt_u(Fixed64 a, int fraction);
// Of the magnitude.
inline Fixed64 fx_sqrt(Fixed64 a, int fraction) { return fx_sqrt_u(fx_abs(a), fraction); }

constexpr bool fx_add_overflows(Fixed64 a, Fixed64 b) {
  return a.negative() == b.negative() && fx_add(a, b).negative() != a.negative();
}
constexpr bool fx_sub_overflows(Fixed64 a, Fixed64 b) {
  return a.negative() != b.negative() && fx_sub(a, b).negative() != a.negative();
}
inline bool fx_shl_overflows(Fixed64 a, int places) {
  return places > 0 && fx_shift(fx_shift(a, places), -places) != a;
}
constexpr bool fx_shl_u_overflows(Fixed64 a, int places) { return a != Fixed64{} && places > 63 - fx_highest_bit(a); }
bool fx_mul_overflows(Fixed64 a, Fixed64 b, int fraction);
bool fx_mul_u_overflows(Fixed64 a, Fixed64 b, int fraction);
bool fx_div_overflows(Fixed64 a, Fixed64 b, int fraction);
bool fx_div_u_overflows(Fixed64 a, Fixed64 b, int fraction);
// `a` times 2 to the power `exponent` is too large for a float.
constexpr bool fx_exp_overflows(Fixed64 a, int exponent) { return fx_highest_bit(fx_abs(a)) + exponent > 125; }
constexpr bool fx_exp_u_overflows(Fixed64 a, int exponent) { return fx_highest_bit(a) + exponent > 127; }

}  // namespace zelk::style
