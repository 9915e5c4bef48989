// Tables without a grid: with no rules at all, or with rules of one direction only.
#pragma once

#include <span>

#include "host/base/box.h"
#include "host/page/descriptor.h"
#include "host/services/errors.h"

namespace zelk {

class CPage;

// A value of sts_DecompTableDetectFlags.
inline constexpr int ruled_tables_only = 8;

// Whether they are to be looked for.
bool kRecGetNongriddedTableDetect();

// Finds them among the letters of a recognised page. Each becomes a table zone, in the place of the text zones that
// held its columns. A descriptor that expects one table gets one: the largest, or else all of the page's text. The
// zones are no longer in reading order then. `frames` that stand side by side have tables of their own.
RECERR FindNonGriddedTables(CPage& page, PageDescriptor descriptor, std::span<const tagRECT> frames = {});

}  // namespace zelk
