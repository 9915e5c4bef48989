// A word that is struck through is traced as one wide outline. This finds the stroke and frees the letters from it.
#pragma once

#include <memory>
#include <optional>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/region/rule_line.h"

namespace zelk {

// If so, the outline is marked text_on_line.
bool has_strikethrough_line(POLY_STEP& word, int dpi);

struct UnstruckWord {
  POLY_BASE_LIST letters;  // marked in_clump; their parent is the word's, but they are not in its list
  std::unique_ptr<RULE_LINE> line;
};

// Leaves the word as it is. Nothing when the stroke could not be erased over about half of its width. `image` is the
// page, whose ruled lines may tell where the stroke runs.
std::optional<UnstruckWord> split_strikethrough_outline(const POLY_STEP& word, const PIXELS& image);

}  // namespace zelk
