// The readings of a character, best first.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "engine/recognition/zpx/data/shape_record.h"

namespace zelk {

inline constexpr int zpx_full_score = 1000;

// Where a score comes from.
enum class ZpxEvidence { template_match = 0, stem_shape = 1, verified = 2, accent = 7, settled = 15 };
using ZpxEvidences = Flags<ZpxEvidence, std::uint16_t>;

enum class ZpxGuessKind {
  split = 1,  // these two keep equal texts apart
  joined = 2,
  dotted = 3,
  provisional = 4,  // these two end with a merge
  doubtful = 5,
  ruled_out = 9,
  from_allowed_list = 11,
};
using ZpxGuessKinds = Flags<ZpxGuessKind, std::uint16_t>;

enum class ZpxAttribute : std::int8_t { no = -1, unset = 0, yes = 1 };

struct ZPX_GUESS {
  static constexpr std::size_t longest_text = 6;

  std::string text;  // in the script's code page
  int score = 0;
  ZpxEvidences evidence{};
  std::array<ZpxAttribute, 2> attributes{};  // bold, italic
  ZpxGuessKinds kind{};

  bool is_single() const { return text.size() <= 1; }
  int code() const { return zpx_code_of(text[0]); }
  bool is_one_of(std::string_view characters) const {
    return text.size() == 1 && characters.find(text[0]) != characters.npos;
  }
  void set_score(int new_score, ZpxEvidences more) {
    score = new_score;
    evidence |= more;
  }
};

using ZpxGuessList = std::vector<ZPX_GUESS>;

inline int zpx_best_score(const ZpxGuessList& guesses) { return guesses.empty() ? 0 : guesses.front().score; }
ZPX_GUESS* zpx_find_guess(ZpxGuessList& guesses, std::string_view text);

// Equal scores keep their order.
void zpx_sort_guesses(ZpxGuessList& guesses);
// Merges the guess into those of the same text, where independent evidence adds up, or else inserts it.
void zpx_readd_guess(ZpxGuessList& guesses, ZPX_GUESS guess);
// Rescores a guess of the list and moves it to the front.
void zpx_promote_result(ZpxGuessList& guesses, ZPX_GUESS& guess, int score, ZpxEvidences evidence);
void zpx_remove_guesses_by_flags(ZpxGuessList& guesses, ZpxGuessKinds kinds);

}  // namespace zelk
