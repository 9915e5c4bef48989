// Finds the mark above a letter, and counts its ink by rows, by columns and on a small grid.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "engine/recognition/csel/segment.h"

namespace zelk::csel {

enum class Accent { acute, grave, circumflex, diaeresis, ring, tilde, dot, macron };
using Accents = Flags<Accent, std::uint8_t>;

struct AccentZone {
  static constexpr int grid_rows = 4;
  static constexpr int grid_columns = 5;

  int width() const { return right - left; }

  int rows = 0;  // from the segment's top
  int left = 0;
  int right = 0;
  bool is_split = false;        // the mark has two parts, or hardly any ink in its middle
  std::vector<int> row_ink;     // of every row of the segment
  std::vector<int> row_runs;    // likewise
  std::vector<int> column_ink;  // within the zone's rows
  int cell_area = 0;
  std::array<std::array<int, grid_columns>, grid_rows> grid{};
};

enum class MarkPlace { above_letter, standalone };

// Nothing when the zone is empty or too large to be an accent.
std::optional<AccentZone> find_accent_zone(const segment_struct& segment, Accents candidates, MarkPlace place);

}  // namespace zelk::csel
