/*
 * Maintains a list of readings in order of falling score. A new guess is either folded into the
 * entries that say the same or placed by its score; a merged entry is taken out and placed again,
 * because its new score may belong elsewhere. Insertion relies on the list being in order already,
 * which zpx_sort_guesses can restore.
 */
#include "engine/recognition/zpx/passes/guess_list.h"

#include <algorithm>
#include <functional>

namespace zelk {
namespace {

constexpr ZpxGuessKinds distinguishing_kinds{ZpxGuessKind::split, ZpxGuessKind::joined};

void insert_by_score(ZpxGuessList& guesses, ZPX_GUESS guess) {
  const auto place = std::ranges::find_if(guesses, [&](const ZPX_GUESS& other) { return other.score < guess.score; });
  guesses.insert(place, std::move(guess));
}

// Unset agrees with both other values; only yes against no gives a negative product and keeps
// equal texts apart.
bool can_merge(const ZPX_GUESS& a, const ZPX_GUESS& b) {
  const auto agree = [](ZpxAttribute x, ZpxAttribute y) { return static_cast<int>(x) * static_cast<int>(y) >= 0; };
  return a.text == b.text && (a.kind & distinguishing_kinds) == (b.kind & distinguishing_kinds) &&
         std::ranges::equal(a.attributes, b.attributes, agree);
}

void zpx_merge_guess(ZPX_GUESS& known, const ZPX_GUESS& guess) {
  for (std::size_t index = 0; index < known.attributes.size(); ++index) {
    if (guess.attributes[index] != ZpxAttribute::unset) known.attributes[index] = guess.attributes[index];
  }
  // Scores of 600 and 500 make 1100 - 300 = 800, and inputs from 0 to 1000 cannot pass the full
  // score. If the guess brings no new kind of evidence, the higher score, 600, stands instead.
  const int either = known.score + guess.score - known.score * guess.score / zpx_full_score;
  known.set_score(known.evidence.has_all(guess.evidence) ? std::max(known.score, guess.score) : either, guess.evidence);
  known.kind.clear({ZpxGuessKind::provisional, ZpxGuessKind::doubtful});
}

}  // namespace

ZPX_GUESS* zpx_find_guess(ZpxGuessList& guesses, std::string_view text) {
  const auto found = std::ranges::find(guesses, text, &ZPX_GUESS::text);
  return found == guesses.end() ? nullptr : &*found;
}

void zpx_sort_guesses(ZpxGuessList& guesses) {
  if (std::ranges::is_sorted(guesses, std::greater{}, &ZPX_GUESS::score)) return;
  std::ranges::stable_sort(guesses, std::greater{}, &ZPX_GUESS::score);
}

void zpx_readd_guess(ZpxGuessList& guesses, ZPX_GUESS guess) {
  ZpxGuessList merged;
  for (auto known = guesses.begin(); known != guesses.end();) {
    if (!can_merge(*known, guess)) {
      ++known;
      continue;
    }
    zpx_merge_guess(*known, guess);
    merged.insert(merged.begin(), std::move(*known));
    known = guesses.erase(known);
  }
  if (merged.empty()) return insert_by_score(guesses, std::move(guess));
  for (ZPX_GUESS& known : merged) insert_by_score(guesses, std::move(known));
}

void zpx_promote_result(ZpxGuessList& guesses, ZPX_GUESS& guess, int score, ZpxEvidences evidence) {
  guess.set_score(score, evidence);
  // The guess must be an element of this very list. Afterwards the reference names whatever moved
  // into its old place. The new score is not compared with the others, so keeping the order is up
  // to the caller.
  std::rotate(guesses.data(), &guess, &guess + 1);
}

void zpx_remove_guesses_by_flags(ZpxGuessList& guesses, ZpxGuessKinds kinds) {
  std::erase_if(guesses, [&](const ZPX_GUESS& guess) { return guess.kind.has_any(kinds); });
}

}  // namespace zelk
