// The rows of letters on a page, as far as can be told from shapes alone.
#pragma once

#include <vector>

#include "host/image/components.h"

namespace zelk {

struct LetterRow {
  enum class Kind {
    label,      // a few letters or figures by themselves
    near_line,  // the same beside a line, such as "Fig. 3." or the last word of a paragraph
    line
  };

  tagRECT box;
  int letters = 0;
  std::int64_t ink = 0;
  Kind kind = Kind::label;
};

// The dots of a weave are blobs; letters are made of strokes.
bool is_blob(const Component& shape);

// Or a word whose letters touch.
bool may_be_letter(const Component& shape, int text_height);

std::vector<LetterRow> letter_rows(const Components& shapes, ImageSize size, int text_height);

}  // namespace zelk
