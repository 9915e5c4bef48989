#pragma once

#include <optional>
#include <vector>

#include "host/page/page.h"

namespace zelk::reader {

struct CellPlace {
  int zone = 0;
  int cell = 0;

  auto operator<=>(const CellPlace&) const = default;
};

// The cell of a table that the line stands in.
std::optional<CellPlace> cell_around(const CPage& page, const tagRECT& line);

struct MissedText {
  tagRECT area;
  std::optional<CellPlace> cell;  // if it is the only text there

  bool operator==(const MissedText&) const = default;
};

// The lines of a PDF page of which no letter was read, because layout took them for graphics or rules. Those of a
// paragraph come as one. None on a page without a text layer, or with zones of the caller's.
std::vector<MissedText> missed_text(const CPage& page);

}  // namespace zelk::reader
