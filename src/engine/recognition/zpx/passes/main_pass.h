// Turns template matches, checked by a network, into a character's readings.
#pragma once

#include <optional>
#include <string_view>

#include "engine/recognition/zpx/passes/template_match.h"

namespace zelk {

// Both answer whether the network took the image for no character.
bool zpx_classify_shapes(ZPX_CHAR& character, const ZpxContext* context, int mode);
bool zpx_classify_shapes_alt(ZPX_CHAR& character, const ZpxContext* context, std::string_view allowed, int count);

// Lets the network of the best match's code rescore the matches and add its own two best answers. It cannot reject:
// when it or the best match is unsure, nothing changes. Answers the best score.
int zpx_match_with_network(ZpxMatches& matches, ZPX_CHAR& character);

struct ZpxGuessFilter {
  int min_score = 0;
  bool starts_word = false;
  std::optional<std::string_view> allowed{};
};
// Answers the highest score given.
int zpx_matches_to_guesses(ZPX_CHAR& character, const ZpxMatches& matches, ZpxGuessFilter filter);

}  // namespace zelk
