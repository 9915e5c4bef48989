// Compares readings stretch by stretch, between the choices that they share.

#include "engine/recognition/langpack/words/amm_word_values.h"

#include <optional>
#include <vector>

#include "engine/model/clump/candidate.h"
#include "engine/model/word/hypothesis.h"
#include "engine/recognition/langpack/choices/choice_zones.h"

namespace zelk {
namespace {

constexpr int max_lexer_readings = 10;

// The pair must have both a group and a choice. A choice without an adaptive rating counts as a
// full reject, so it weighs against its reading.
int amm_rating_of(const GRPNCH& pair) {
  for (const CLASS_CH& answer : answers_in(pair.group->choices)) {
    if (answer == *pair.choice && answer.amm_rating != unset_score) return answer.amm_rating;
  }
  return reject_distance;
}

struct Positions {
  int a = 0;
  int b = 0;
};

// A match is the same choice object, not merely the same letter. The earliest match in `a` wins,
// even if `b` has to skip more pairs to reach it.
std::optional<Positions> next_shared_choice(const WORD_CH& a, const WORD_CH& b, Positions from) {
  for (int i = from.a; i < a.grp_count(); ++i) {
    for (int j = from.b; j < b.grp_count(); ++j) {
      if (a[i].choice == b[j].choice) return Positions{i, j};
    }
  }
  return std::nullopt;
}

}  // namespace

int amm_score_segment(const WORD_CH& reading, int from, int to) {
  int score = 0;
  for (int i = from; i < to; ++i) score += reading[i].group->weight * amm_rating_of(reading[i]);
  return score;
}

int compare_by_amm(const WORD_CH& a, const WORD_CH& b) {
  int balance = 0;
  Positions at;
  while (at.a < a.grp_count() && at.b < b.grp_count()) {
    const std::optional<Positions> shared = next_shared_choice(a, b, at);
    const Positions to = shared.value_or(Positions{a.grp_count(), b.grp_count()});
    // Only the sign counts: scores of 20 for `a` and 60 for `b` give 1, as would 20 and 600. An
    // empty stretch scores 0.
    const int lead = amm_score_segment(b, at.b, to.b) - amm_score_segment(a, at.a, to.a);
    balance += (lead > 0) - (lead < 0);
    at = shared ? Positions{to.a + 1, to.b + 1} : to;
  }
  // One reading may end at a shared choice while the other goes on; the surplus pairs count as one
  // lost stretch.
  return at.a < a.grp_count() ? balance - 1 : balance + (at.b < b.grp_count());
}

void value_word_by_amm(std::span<WORD_CH* const> readings) {
  // All are cleared first, since the loop below changes both sides of a comparison at once.
  for (WORD_CH* reading : readings) reading->word_lp = 0;
  for (std::size_t i = 0; i < readings.size(); ++i) {
    for (WORD_CH* other : readings.subspan(i + 1)) {
      const int balance = compare_by_amm(*readings[i], *other);
      readings[i]->word_lp += balance;
      other->word_lp -= balance;
    }
  }
}

void value_word_poset_amm(WORD_CH_LIST& readings) {
  std::vector<WORD_CH*> eligible;
  int lexer_readings = 0;
  for (WORD_CH& reading : readings) {
    if (reading.flag(WORD_CH_FLAGS::duplicate) || reading.source == WordSource::LEX_JUNK) continue;
    // Lexer readings ranked above 1 do not use up the limit. Those left out keep their old
    // word_lp, which is not comparable with the new balances.
    if (reading.source == WordSource::LEXER && (reading.rank > 1 || ++lexer_readings > max_lexer_readings)) continue;
    eligible.push_back(&reading);
  }
  value_word_by_amm(eligible);
}

}  // namespace zelk
