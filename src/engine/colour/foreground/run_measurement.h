// Measures colours through the bilevel image: ink where that is black, ground where it is white all round.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "engine/colour/foreground/colour_source.h"
#include "host/base/threshold.h"

namespace zelk {

// Strokes are measured by how much of them survives an erosion.
inline BOOL_THRESHOLD foreground_thickness{"foreground_thickness", true};

struct MeasuredColour {
  RGB8 colour;
  bool is_one_colour = false;  // most pixels have exactly that; otherwise it is their mean
};

// Of the page's letters, in their order. The source must have its indexes, also for the next.
std::vector<ColourRun> measure_word_runs(const CForeground& source, bool per_letter);

// White when too little of it shows. `objects` are pictures within the text, which are no ground.
MeasuredColour measure_cell_ground(const CForeground& source, const tagRECT& interior, bool turned_text,
                                   std::span<const tagRECT> objects);

// The pixels of an area in which an image is like the recognition image, and unlike it.
struct Agreement {
  std::int64_t like = 0;
  std::int64_t unlike = 0;
};
Agreement compare_with_ocr_image(const CForeground& source, IMAGEINDEX other, const tagRECT& area);

// Whether the letter was light on dark before it was made fit for recognition.
bool is_negative_initial(const CForeground& source, const tagRECT& box);

}  // namespace zelk
