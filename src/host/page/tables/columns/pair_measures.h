// What the judge of columns is told about a pair.
#pragma once

#include <span>

#include "host/page/tables/columns/column_pairs.h"

namespace zelk {

// Sets their inputs. `pairs` are all of the page, since a column may show by the next but one what it belongs to.
void measure_pairs(std::span<ColumnPair> pairs, std::span<const RLINE> rules);

}  // namespace zelk
