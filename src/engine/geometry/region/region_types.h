// What a region is, what the stages have noted about it, and what they may still look for inside it.
#pragma once

#include <cstdint>

namespace zelk {

enum class REGN_TYPE : std::int32_t {
  TEXT = 0,
  TABL = 1,    // A table; its cells are its children.
  GRPH = 2,    // Line art.
  PICT = 3,    // A photograph or halftone.
  NOIS = 4,    // Noise, a margin shadow, or a zone that is not to be read.
  BOXR = 5,    // A drawn frame.
  CELL = 6,    // A table cell.
  NONB = 7,    // A graphic that is not box-shaped.
  CONT = 8,    // A container whose content is still to be decided, such as the page.
  CTAB = 9,    // A grid of cells found from ruling lines.
  CGRR = 10,   // Swallowed by the graphic around it: gives no zone of its own.
  CCOLR = 11,  // Swallowed by a colour region.
  IGN = 12,    // Ignored by this pass, as vertical text is by the horizontal one.
  NOPA = 13,   // Not to be parsed.
  SIGN = 14,   // A signature.
};

// The type as debug dumps print it; "UNDF" for a value that is none.
const char* region_type_name(REGN_TYPE type);

enum class REGN_FLAGS {
  fixed_pitch = 0,      // `pitch` is valid.
  dot_matrix = 1,       // Printed in dots.
  fragmented = 2,       // The characters fall into many pieces, so small outlines are no noise.
  inverse = 3,          // Light on dark.
  rectangular = 4,      // The polygon is the box and may still be trimmed.
  retyped = 5,          // Decomposition retyped it or a frame inside it; it keeps its own polygon.
  absorbed_others = 6,  // A graphic that took in other regions and awaits a new polygon.
  color_container = 7,  // Made from a colour outline, so its boundary is drawn on the page.
  tagged = 8,           // From a PDF structure tag; also a frame that stands for its parent frame.
  tagged_complete = 9,  // A tagged text box that is known to be complete.
  tagged_cell = 10,     // A cell of a tagged table.
  vertical_text = 11,   // Written in columns.
  marker = 12,          // Holds only bullets or item numbers.
  caption = 13,         // Small text right below a graphic.
  from_zone = 14,       // Made from a user or grid zone: it does not grow, and others do not grow into it.
  set_aside = 15,       // Stays in the lists unread: an ignore zone, or the stand-in for another pass's text.
  skipped = 16,         // Zone conversion passes over it and its subtree.
  many_outlines = 17,   // Too many outlines to trace its content one by one.
};

// Whether text columns, tables or graphics are looked for inside a region.
enum class PARSE_CONTROL : std::uint8_t {
  off = 0,       // Not looked for.
  forced = 1,    // The whole region is of that kind and is left as it is.
  decide = 2,    // Looked for.
  dissolve = 3,  // Looked for, in a container that is afterwards dissolved into its parent.
};

enum class JUSTIFICATION : std::int32_t {
  none = 0,
  undecided = 1,  // Too few pairs of lines to tell.
  left = 2,
  right = 3,
  justified = 4,
  centred = 5,
  tabular = 6,  // Many lines lie side by side.
};

}  // namespace zelk
