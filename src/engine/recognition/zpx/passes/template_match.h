// The first opinion on a character: the prototypes that its template resembles.
#pragma once

#include <algorithm>
#include <string_view>
#include <vector>

#include "engine/recognition/zpx/passes/char_record.h"
#include "engine/recognition/zpx/shape/prototype.h"

namespace zelk {

struct ZPX_MATCH {
  const ZPX_PROTOTYPE* prototype = nullptr;
  int code = 0;  // a network may make it differ from the prototype's
  int score = 0;
  int distance = 0;
  bool network_checked = false;
};

struct ZpxMatches {
  std::vector<ZPX_MATCH> list;
  int slant = 0;
  int first_stage_score = 0;      // the best before thinning, which may lower the scores in the list
  int margin = 0;                 // readings within this much of the best score are worth keeping
  bool network_rejected = false;  // the network took it for no character

  int best_score() const { return list.empty() ? 0 : list.front().score; }
  int best_of_both_stages() const { return std::max(first_stage_score, best_score()); }
};

// The best match of each code, best first. A heavy character that matches badly is thinned and tried again.
// The higher the mode (0 to 2), the wider the search.
ZpxMatches zpx_match_shapes(ZPX_CHAR& character, const ZpxContext* context, int mode);

// The nearest `count` prototypes of the allowed characters, however far they are.
ZpxMatches zpx_match_shapes_alt(ZPX_CHAR& character, std::string_view allowed, int count);

}  // namespace zelk
