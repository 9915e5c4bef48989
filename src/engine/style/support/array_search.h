// Searches over arrays of signed bytes (`sb_`) and of 16-bit words (`sw_`). The ranges `from..to` are inclusive, and
// whatever part of one lies outside the array is left out.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

namespace zelk::style {

using SignedBytes = std::span<const std::int8_t>;
using SignedWords = std::span<const std::int16_t>;

// The index of the first or last value that is at least (`ge`) or at most (`le`) the level.
std::optional<int> sb_first_ge(SignedBytes values, int from, int to, int level);
std::optional<int> sb_last_ge(SignedBytes values, int from, int to, int level);
std::optional<int> sb_first_le(SignedBytes values, int from, int to, int level);
std::optional<int> sb_last_le(SignedBytes values, int from, int to, int level);

// The index of the largest or smallest value, the first or last of equals; -1 for an empty range.
int sb_argmax_first(SignedBytes values, int from, int to);
int sb_argmax_last(SignedBytes values, int from, int to);
int sb_argmin_first(SignedBytes values, int from, int to);
int sb_argmin_last(SignedBytes values, int from, int to);

// The value itself; -1 for an empty range.
int sb_max(SignedBytes values, int from, int to);
int sb_min(SignedBytes values, int from, int to);

// Replaces each value that equals neither neighbour, as the ragged edge of a stroke makes them.
void sb_fill_singletons(std::span<std::int8_t> values);

// The first of equals; the start of an empty array.
const std::int16_t* sw_max_ptr(SignedWords values);
const std::int16_t* sw_min_ptr(SignedWords values);
// Null when no value is below the limit.
const std::int16_t* sw_max_below_ptr(SignedWords values, int limit);
// The bin at which a histogram reaches half of `total`; -1 when the total is below 1 or the half is never reached.
int sw_median_index(SignedWords counts, int total);

}  // namespace zelk::style
