// The second opinion on a character: a network's, on the features of its contours.

#include <algorithm>

#include "engine/recognition/zpx/data/char_properties.h"
#include "engine/recognition/zpx/passes/main_pass.h"
#include "engine/recognition/zpx/runtime/engine_state.h"
#include "engine/recognition/zpx/shape/builtin_data.h"
#include "engine/recognition/zpx/shape/network_chunk.h"

namespace zelk {
namespace {

constexpr int max_selector_rows = 11;
// If the best match or the network's answer is below this, the matches keep their scores.
constexpr int min_trusted_score = 200;
constexpr int min_firm_match = 250;
constexpr int min_firm_twin_match = 300;
constexpr int runner_up_margin = 300;

// A match that the network does not confirm keeps at most these shares of the winner's score and of its own.
constexpr double share_of_winner = 0.9;
constexpr double share_of_own_score = 0.75;

// One of the network's two best answers, whose score can still rise while the matches are gone
// through.
struct Answer {
  int code = 0;
  int score = 0;
  bool is_matched = false;

  // Both sides take the higher score, but only the code itself counts as matched. An answer of O
  // at 600 and a match of o at 700 both come to 700, and O still has to be added.
  void lift(ZPX_MATCH& match) {
    score = match.score = std::max(match.score, score);
    is_matched |= match.code == code;
  }
};

// Not symmetric: a bar is accepted as an answer but not as the matched code.
bool are_both_strokes(int answer, int matched) {
  return (matched == 'I' || matched == '1') && (answer == '1' || answer == 'I' || answer == '|');
}

bool is_runner_up_twin(int answer, int matched) {
  return (answer == 'O' && matched == 'o') || (answer == 'U' && matched == 'u') || are_both_strokes(answer, matched);
}

// P and p are twins for the winner only; the runner-up is held to the shorter list.
bool is_twin(int answer, int matched) {
  return (answer == 'P' && matched == 'p') || (answer == 'p' && matched == 'P') || is_runner_up_twin(answer, matched);
}

// The strongest output that the language allows, leaving one out.
std::optional<int> strongest_output(const ZPX_NET& net, std::optional<int> left_out = std::nullopt) {
  const std::span<const std::int32_t> sums = net.sums();
  std::optional<int> best;
  for (int output = 0; output < std::ssize(sums); ++output) {
    // An equal sum does not displace an earlier output, so the first of equals wins.
    if (best && sums[output] <= sums[*best]) continue;
    if (output != left_out && zpx_is_recognisable(net.codes[output])) best = output;
  }
  return best;
}

Answer answer_at(const ZPX_NET& net, int output) { return {net.codes[output], zpx_score_from_net(net.sums()[output])}; }

// The network that has judged the character, or null.
const ZPX_NET* ask_network(int matched_code, ZPX_CHAR& character) {
  if (matched_code == zpx_arabic_mask_code && zpx_environment.arabic) return nullptr;
  if (zpx_in_low_resolution_mode() || zpx_get_recognition_option(zpx_option::verify) == 0) return nullptr;
  ZpxGroup* group = zpx_net_for_code(matched_code, character.box.height() <= max_selector_rows);
  if (!group) return nullptr;
  const std::optional<ZPX_FEATURES> features = zpx_extract_features(character.image());
  // The result stays in the network, where strongest_output and answer_at read it afterwards.
  return features && zpx_net_eval(*features, group->net) ? &group->net : nullptr;
}

int rescore(ZpxMatches& matches, Answer winner, Answer runner_up) {
  // A copy, since the loop rescores the front match and the insertions move it.
  const ZPX_MATCH first = matches.list.front();
  for (ZPX_MATCH& match : matches.list) {
    match.network_checked = true;
    // The winner is tried first, so a match that suits both answers goes to it.
    if (match.code == winner.code || is_twin(winner.code, match.code)) {
      winner.lift(match);
    } else if (match.code == runner_up.code || is_runner_up_twin(runner_up.code, match.code)) {
      runner_up.lift(match);
    } else {
      // With the winner at 600, a match of 640 falls to 480 by its own share, and one of 800 to
      // 540 by the winner's.
      match.score = std::min(static_cast<int>(share_of_winner * winner.score),
                             static_cast<int>(share_of_own_score * match.score));
    }
  }

  const auto add = [&](const Answer& answer) {
    matches.list.insert(matches.list.begin(), {first.prototype, answer.code, answer.score, first.distance, true});
  };
  const bool is_close = runner_up.score > min_trusted_score && winner.score - runner_up.score < runner_up_margin;
  if (!runner_up.is_matched && (runner_up.code == first.code || is_close)) {
    add(runner_up);
    matches.margin = runner_up_margin;
  }
  // Inserted last, so that it ends up in front of the runner-up.
  if (!winner.is_matched) add(winner);
  return winner.score;
}

}  // namespace

int zpx_match_with_network(ZpxMatches& matches, ZPX_CHAR& character) {
  const int match_score = matches.best_score();
  const ZPX_NET* net = matches.list.empty() ? nullptr : ask_network(matches.list.front().code, character);
  const std::optional<int> best = net ? strongest_output(*net) : std::nullopt;
  if (!best) return matches.best_of_both_stages();
  matches.network_rejected = net->codes[*best] == zpx_reject_code;
  // The matches stay untouched, and the caller learns of the rejection through the flag alone.
  if (matches.network_rejected) return matches.best_of_both_stages();
  const std::optional<int> second = strongest_output(*net, best);
  if (match_score < min_trusted_score || !second) return match_score;

  Answer winner = answer_at(*net, *best);
  Answer runner_up = answer_at(*net, *second);
  if (is_twin(winner.code, matches.list.front().code)) {
    // A weak match pulls its twin down to their mean: 700 and 260 give 480.
    if (match_score < min_firm_twin_match) winner.score = (winner.score + match_score) / 2;
  } else if (match_score < min_firm_match) {
    // This branch also covers plain agreement, as a code is not its own twin. A weak match caps
    // the winner's score, and the emptied runner-up has no score with which to come close.
    winner.score = std::min(winner.score, match_score);
    runner_up = {};
  }
  return winner.score < min_trusted_score ? match_score : rescore(matches, winner, runner_up);
}

}  // namespace zelk
