// Shifts, products, quotients and roots of fixed-point values, by way of exact 128-bit intermediates.

#include "engine/style/support/fixed_point.h"

#include <algorithm>
#include <limits>

namespace zelk::style {
namespace {

__extension__ using DoubleWord = unsigned __int128;

constexpr int max_fraction_bits = 256;
constexpr std::uint64_t all_bits = std::numeric_limits<std::uint64_t>::max();

// The low 64 bits of an unsigned result.
struct Magnitude {
  std::uint64_t bits = 0;
  bool overflow = false;
};

Magnitude exact_product(Fixed64 a, Fixed64 b, int fraction) {
  const DoubleWord product = DoubleWord{a.bits()} * b.bits();
  if (fraction < -63) return {0, product != 0};
  if (fraction < 0) return {static_cast<std::uint64_t>(product) << -fraction, product >> (64 + fraction) != 0};
  const DoubleWord scaled = fraction < 128 ? product >> fraction : 0;
  return {static_cast<std::uint64_t>(scaled), scaled > all_bits};
}

// Long division, which brings down one fraction bit at a time.
Magnitude exact_quotient(Fixed64 a, Fixed64 b, int fraction) {
  if (b.bits() == 0) return {all_bits, true};
  if (fraction + 63 - fx_highest_bit(b) > max_fraction_bits) return {0, a.bits() != 0};
  const std::uint64_t dividend = fx_shift_logical(a, std::min(fraction, 0)).bits();
  Magnitude quotient{dividend / b.bits()};
  DoubleWord remainder = dividend % b.bits();
  for (int bit = 0; bit < fraction; ++bit) {
    remainder <<= 1;
    quotient = {quotient.bits << 1 | (remainder >= b.bits()), quotient.overflow || quotient.bits >> 63 != 0};
    remainder %= b.bits();
  }
  return quotient;
}

Fixed64 with_sign_of(Fixed64 a, Fixed64 b, Magnitude magnitude) {
  const Fixed64 value = Fixed64::from_bits(magnitude.bits);
  return a.negative() != b.negative() ? fx_neg(value) : value;
}

bool overflows_with_sign_of(Fixed64 a, Fixed64 b, Magnitude magnitude) {
  return magnitude.overflow || magnitude.bits > all_bits / 2 + (a.negative() != b.negative());
}

}  // namespace

Fixed64 fx_shift_logical(Fixed64 a, int places) {
  if (places > 63 || places < -63) return {};
  return Fixed64::from_bits(places >= 0 ? a.bits() << places : a.bits() >> -places);
}

Fixed64 fx_shift(Fixed64 a, int places) {
  const bool fills_with_ones = a.negative() && places < 0 && places >= -63;
  return fills_with_ones ? fx_not(fx_shift_logical(fx_not(a), places)) : fx_shift_logical(a, places);
}

Fixed64 fx_mul_u(Fixed64 a, Fixed64 b, int fraction) { return Fixed64::from_bits(exact_product(a, b, fraction).bits); }
Fixed64 fx_div_u(Fixed64 a, Fixed64 b, int fraction) { return Fixed64::from_bits(exact_quotient(a, b, fraction).bits); }

Fixed64 fx_mul(Fixed64 a, Fixed64 b, int fraction) {
  return with_sign_of(a, b, exact_product(fx_abs(a), fx_abs(b), fraction));
}

Fixed64 fx_div(Fixed64 a, Fixed64 b, int fraction) {
  return with_sign_of(a, b, exact_quotient(fx_abs(a), fx_abs(b), fraction));
}

// Newton's steps, from a start above the root, fall until they reach it.
Fixed64 fx_sqrt_u(Fixed64 a, int fraction) {
  if (a.bits() == 0) return {};
  fraction = std::min(fraction, max_fraction_bits);
  const int root_bits = std::max((fx_highest_bit(a) + fraction + 2) / 2, 0);
  std::uint64_t root = root_bits < 64 ? std::uint64_t{1} << root_bits : all_bits;
  while (root > 0) {
    const Magnitude quotient = exact_quotient(a, Fixed64::from_bits(root), fraction);
    if (quotient.overflow || quotient.bits >= root) break;
    root = quotient.bits + (root - quotient.bits) / 2;
  }
  return Fixed64::from_bits(root);
}

bool fx_mul_u_overflows(Fixed64 a, Fixed64 b, int fraction) { return exact_product(a, b, fraction).overflow; }
bool fx_div_u_overflows(Fixed64 a, Fixed64 b, int fraction) { return exact_quotient(a, b, fraction).overflow; }

bool fx_mul_overflows(Fixed64 a, Fixed64 b, int fraction) {
  return overflows_with_sign_of(a, b, exact_product(fx_abs(a), fx_abs(b), fraction));
}

bool fx_div_overflows(Fixed64 a, Fixed64 b, int fraction) {
  return overflows_with_sign_of(a, b, exact_quotient(fx_abs(a), fx_abs(b), fraction));
}

}  // namespace zelk::style
