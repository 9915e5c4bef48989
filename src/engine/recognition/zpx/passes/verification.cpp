/*
 * Asks small neural networks for a second opinion on the guesses for a character and moves scores
 * accordingly. There are three checks, for accents, digits and a few Cyrillic letters; the first
 * two have a test that tells whether the check is worth running. A check evaluates its network,
 * reads the verdict from the outputs that the network object keeps, then rescores known guesses or
 * adds a new one, and sorts the list again if it changed anything. A missing network or an image
 * without features leaves the guesses as they were.
 */
#include "engine/recognition/zpx/passes/verification.h"

#include <algorithm>

#include "engine/recognition/zpx/data/char_properties.h"
#include "engine/recognition/zpx/data/vietnamese.h"
#include "engine/recognition/zpx/shape/accent_zone.h"
#include "engine/recognition/zpx/shape/builtin_data.h"
#include "engine/recognition/zpx/shape/network_chunk.h"

namespace zelk {
namespace {

using enum zpx_accent::Class;
using namespace vietnamese_family;

constexpr int overtaking_bonus = 2;

constexpr int accent_check_margin = 300;
constexpr int min_accent_score = 200;
constexpr int hopeless_accent_score = 100;
constexpr int accent_rival_margin = 250;
// A confirmed reading gains its own score times the accent's, divided by one of these.
constexpr int leading_family_divisor = 6000;
constexpr int other_family_divisor = 10000;
constexpr int families_with_hook[] = {'a', 'o', 'u', u_horn, o_horn, a_breve, e_circumflex, o_circumflex};

constexpr int strongest_checked_digit = 700;
constexpr int min_digit_score = 300;
constexpr int min_digit_lead = 200;
constexpr int min_lead_over_seven = 300;

constexpr int small_letter_bit = 32;
constexpr int capital_penalty = 15;
constexpr int cyrillic_letters[] = {232, 237, 239};  // и, н and п, in the order of the network's outputs

using AccentScores = std::array<int, 18>;

bool is_expected(int code) { return zpx_is_recognisable(code) && !zpx_char_excluded_variant(code); }

// Zero stands for no family, which lets the function serve as a predicate when looking for the
// first letter.
int family_of(const ZPX_GUESS& guess) { return guess.is_single() ? zpx_char_accent_family(guess.code()) : 0; }

bool judge(const ZPX_BITMAP& image, std::optional<ZPX_NET>& net) {
  const std::optional<ZPX_FEATURES> features = zpx_extract_features(image);
  // The result stays in the network object, so its sums must be read before the next evaluation.
  return net && features && zpx_net_eval(*features, *net);
}

// Whether another accent above the letter would give a letter of the language too.
bool has_accent_rivals(int code, const ZpxAccentRow& row) {
  // These two hang below the letter, where a look at the accent above cannot decide anything.
  if (row[cedilla] == code || row[ogonek] == code) return false;
  return std::any_of(row.begin() + 1, row.end(), [&](int member) { return member != code && is_expected(member); });
}

// An accent that the script lacks speaks for the one that resembles it.
AccentScores accent_scores(const ZPX_NET& net, int family) {
  AccentScores scores{};
  for (std::size_t output = 0; output < net.codes.size(); ++output) {
    // The codes of this network are accent classes and index the array. Classes without an output
    // keep 0.
    scores[net.codes[output]] = zpx_score_from_net(net.sums()[output]);
  }
  const auto& used = zpx_shapes.active->accent_classes;
  const auto credit = [&](int accent, int look_alike) {
    scores[accent] = std::max(scores[accent], scores[look_alike]);
  };
  if (used[dot]) {
    // The dot of an ordinary i is no evidence for the accent, so it is not credited when a plain i
    // is possible.
    if (family != 'i' || !is_expected('i')) credit(dot, i_dot);
    credit(dot, acute);
  } else {
    credit(i_dot, dot);
  }
  if (!used[double_acute]) credit(diaeresis, double_acute);
  if (used[breve]) scores[breve] = scores[caron];
  if (!used[macron]) credit(tilde, macron);
  return scores;
}

struct AccentVerdict {
  int accent;
  int best_score;
};

// Adjusts `scores` where it overrules them.
std::optional<AccentVerdict> choose_accent(AccentScores& scores, int family) {
  int best = none;
  for (int accent = 1; accent < class_count; ++accent) {
    if (zpx_shapes.active->accent_classes[accent] && scores[accent] > scores[best]) best = accent;
  }
  const int best_score = scores[best];
  if (best_score < min_accent_score || best == none) {
    // With no clear winner, the three blob-like classes are added up, as a hook may be spread over
    // them. Hook 80, i_dot 70 and dot 60 make 210, which beats an acute of 150. The sum is stored
    // as the hook's score, because the rescoring reads it from there.
    const int any_blob = scores[hook] + scores[i_dot] + scores[dot];
    if (std::ranges::count(families_with_hook, family) == 0) return std::nullopt;
    if (any_blob <= std::max({best_score, scores[acute], scores[grave]})) return std::nullopt;
    scores[hook] = any_blob;
    return AccentVerdict{hook, best_score};
  }
  if (family == 'i' && best == tilde) {
    // A tilde on an i is taken for its dot. The score moves along, so that the dotted reading is
    // judged by it.
    scores[i_dot] = best_score;
    best = i_dot;
  }
  return AccentVerdict{best, best_score};
}

// Answers whether a reading of the leading family has the accent.
bool rescore_by_accent(ZpxGuessList& guesses, const ZPX_GUESS& leader, const AccentScores& scores,
                       AccentVerdict verdict) {
  bool is_confirmed = false;
  for (ZPX_GUESS& guess : guesses) {
    if (!zpx_accent_family_row(family_of(guess))) continue;
    const int accent = zpx_char_accent_class(guess.code());
    const int score = scores[accent];
    if (score < hopeless_accent_score ||
        (verdict.accent != i_dot && score < verdict.best_score - accent_rival_margin)) {
      guess.set_score(0, ZpxEvidence::accent);
    } else if (accent == verdict.accent) {
      const bool leads = family_of(guess) == family_of(leader);
      // A confirmed reading of the leading family starts from the leader's score, not its own, so
      // it can overtake the leader. With a leader at 600 and an accent at 900 it gets 600 + 90 =
      // 690. A reading of another family at 500 gets 500 + 45 = 545.
      const int raised = leads ? leader.score + score * leader.score / leading_family_divisor
                               : guess.score + guess.score * score / other_family_divisor;
      guess.set_score(std::min(raised, zpx_full_score), ZpxEvidence::accent);
      is_confirmed |= leads;
    }
  }
  return is_confirmed;
}

struct DigitVerdict {
  int code;
  int score;
  int lead;  // over the runner-up
};

DigitVerdict digit_verdict(const ZPX_NET& net) {
  int first = 0;
  int second = 0;
  std::size_t winner = 0;
  for (std::size_t output = 0; output < net.codes.size(); ++output) {
    const int score = zpx_score_from_net(net.sums()[output]);
    // The smaller of the old best and the new score is a candidate for second place, which has to
    // be settled before `first` changes. Scores of 400, 900 and 600 end with 900 first, 600 second
    // and a lead of 300. Equal best scores give a lead of 0.
    second = std::max(second, std::min(first, score));
    if (score <= first) continue;
    first = score;
    winner = output;
  }
  return {net.codes[winner], first, first - second};
}

int cyrillic_output_of(const ZPX_GUESS& guess) {
  // Setting this bit turns a capital into its small letter in Windows-1251, 200 into 232 for
  // example, so both cases share an output.
  const int* found = std::ranges::find(cyrillic_letters, guess.code() | small_letter_bit);
  return found == std::end(cyrillic_letters) ? ZpxCyrillicNet::other : static_cast<int>(found - cyrillic_letters);
}

int score_from_activation(int activation) {
  // Both branches meet at 250 for an activation of 0. An activation of 200 gives 550 and -100
  // gives 200; below -500 the result is negative, so callers clamp it.
  return activation >= 0 ? 250 + 750 * activation / 500 : (250 * activation + 125000) / 500;
}

// The new readings take their attributes from `model`.
void offer_in_both_cases(ZPX_CHAR& character, int small_letter, int activation, const ZPX_GUESS& model) {
  const auto offer = [&](int code, int score) {
    constexpr ZpxEvidences evidence{ZpxEvidence::template_match, ZpxEvidence::verified};
    zpx_add_guess(character, {{static_cast<char>(code)}, score, evidence, model.attributes});
  };
  const int score = score_from_activation(activation);
  offer(small_letter, score);
  offer(small_letter - small_letter_bit, std::max(score - capital_penalty, 0));
}

}  // namespace

bool zpx_accent_check_applies(const ZPX_CHAR& character) {
  if (character.guesses.empty() || !zpx_accent_switch() || !zpx_networks.accent_check) return false;
  const ZPX_GUESS& best = character.guesses.front();
  if (best.is_single() && zpx_char_has_class(best.code(), ZpxClass::punctuation)) return false;
  const bool is_one_part = character.expected_weight == 1;
  for (const ZPX_GUESS& guess : character.guesses) {
    if (guess.evidence.has(ZpxEvidence::settled) || (is_one_part && guess.text == "i")) continue;
    if (is_one_part && guess.text == "/") return false;
    const ZpxAccentRow* row = zpx_accent_family_row(family_of(guess));
    // The first reading with rivals decides alone. With the guesses sorted best first, later ones
    // are no closer to the best.
    if (row && has_accent_rivals(guess.code(), *row)) return best.score - guess.score <= accent_check_margin;
  }
  return false;
}

void zpx_verify_accents(ZPX_CHAR& character) {
  ZpxGuessList& guesses = character.guesses;
  const auto first_letter = std::ranges::find_if(guesses, family_of);
  if (first_letter == guesses.end()) return;
  // A copy, because the rescoring changes the guesses while it still needs the leader's original
  // score.
  const ZPX_GUESS leader = *first_letter;
  const int family = family_of(leader);
  const bool has_horn = family_of(guesses.front()) == u_horn || family_of(guesses.front()) == o_horn;
  const std::optional<ZPX_BITMAP> zone = zpx_accent_zone_image(character.image(), has_horn);
  if (!zone || !judge(*zone, zpx_networks.accent_check)) return;

  AccentScores scores = accent_scores(*zpx_networks.accent_check, family);
  const std::optional<AccentVerdict> verdict = choose_accent(scores, family);
  if (!verdict) return;
  const ZpxAccentRow* row = zpx_accent_family_row(family);
  // The rescoring has to run even without a row, so it stands first in the condition. If no
  // reading of the leading family was confirmed, the letter with the chosen accent is added just
  // above the leader's old score.
  if (!rescore_by_accent(guesses, leader, scores, *verdict) && row) {
    const int score = std::min(leader.score + overtaking_bonus, zpx_full_score);
    zpx_add_guess(character,
                  {{static_cast<char>((*row)[verdict->accent])}, score, ZpxEvidence::accent, guesses[0].attributes});
  }
  zpx_sort_guesses(guesses);
}

bool zpx_digit_check_applies(const ZPX_CHAR& character) {
  const ZpxGuessList& guesses = character.guesses;
  if (!zpx_networks.digit_check || guesses.empty()) return false;
  if (!guesses.front().is_one_of("0123456789") || guesses.front().score > strongest_checked_digit) return false;
  return std::none_of(guesses.begin() + 1, guesses.end(), [](const ZPX_GUESS& guess) {
    return zpx_char_has_mark3(guess.code(), ZpxAlternate::digit_like);
  });
}

void zpx_verify_digit(ZPX_CHAR& character) {
  if (character.guesses.empty() || !judge(character.image(), zpx_networks.digit_check)) return;
  const DigitVerdict verdict = digit_verdict(*zpx_networks.digit_check);
  const std::string digit{static_cast<char>(verdict.code)};
  const ZPX_GUESS best = character.guesses.front();
  const int min_lead = best.text == "7" ? min_lead_over_seven : min_digit_lead;
  // A weak or narrow verdict changes nothing, and neither does one that agrees with the best
  // guess.
  if (verdict.score < min_digit_score || verdict.lead < min_lead || digit == best.text) return;

  const int score = std::min(best.score + overtaking_bonus, zpx_full_score);
  if (ZPX_GUESS* known = zpx_find_guess(character.guesses, digit)) {
    known->set_score(score, ZpxEvidence::verified);
  } else {
    zpx_add_guess(character, {digit, score, ZpxEvidence::verified, best.attributes});
  }
  zpx_sort_guesses(character.guesses);
}

void zpx_verify_cyrillic(ZPX_CHAR& character) {
  ZpxGuessList& guesses = character.guesses;
  if (guesses.empty() || !guesses.front().is_single()) return;
  const int expected = cyrillic_output_of(guesses.front());
  // Built on the first call and reused; every evaluation overwrites its outputs.
  static ZPX_NET net = ZpxCyrillicNet::make();
  if (expected == ZpxCyrillicNet::other || !zpx_net_eval(ZpxCyrillicNet::inputs(character.image()), net)) return;
  const std::span<const std::int16_t> outputs = net.outputs();
  const auto winner = std::ranges::max_element(outputs) - outputs.begin();
  if (winner == expected || winner == ZpxCyrillicNet::latin_u || winner == ZpxCyrillicNet::latin_n) return;

  const ZPX_GUESS leader = guesses.front();
  // If `other` wins there is no letter to offer, and cyrillic_letters has no entry for it. The
  // known guesses are still rescored.
  bool is_offered = winner == ZpxCyrillicNet::other;
  for (ZPX_GUESS& guess : guesses) {
    if (!guess.is_single()) continue;
    const int output = cyrillic_output_of(guess);
    const int penalty = guess.code() & small_letter_bit ? 0 : capital_penalty;
    // The new score is the mean of the network's and the old one. An activation of 200 counts as
    // 550, so a guess at 650 becomes 600, or 585 for a capital, which lets the small letter win a
    // tie.
    guess.set_score(std::max((score_from_activation(outputs[output]) + guess.score) / 2 - penalty, 0),
                    ZpxEvidence::verified);
    is_offered |= output == winner;
  }
  if (!is_offered) offer_in_both_cases(character, cyrillic_letters[winner], outputs[winner], leader);
  // Of equal scores the later one comes first.
  std::ranges::reverse(guesses);
  zpx_sort_guesses(guesses);
}

}  // namespace zelk
