// Parts the text of a table from the rules that it stands on.
#pragma once

#include "host/page/preparation/rules/thin_line_tracing.h"

namespace zelk {

struct MovedRules {
  CImage wiped;
  CImage drawn;
};

// Letters on the rules of a table all hang together, and the feet of some lie within the rule, so that no seam would
// free them whole. So the level rules make way by a little. The upright ones, which fewer letters touch, are parted
// from them by a seam. So are all rules where letters lie across them, as on a scrap of graph paper: those would be
// crossed at another place. Empty without rules both ways.
MovedRules move_table_rules(const ThinLines& lines);

}  // namespace zelk
