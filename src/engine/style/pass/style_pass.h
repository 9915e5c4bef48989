// The letter-style pass: measures the face, pitch, size, weight and slant of a recognised page's letters in its
// recognition image. It never changes the text. One page runs at a time.
#pragma once

#include <span>

#include "engine/style/letters/character_stream.h"
#include "engine/style/pass/write_back.h"
#include "host/services/errors.h"

namespace zelk::style {

// Of letters that this engine read, only the fields of the tunable fcon_attrib_flag are written; of others, all.
RECERR pcon1(RECPAGESTRUCT* handle);

// The pass knows the shapes of Latin letters only. On a page with any other it merely fills in the spaces.
bool page_has_unstyled_letters(const CPage& page);

// `stream` is the page's, with its templates set. The page must have a recognition image.
void fconForLETTER(CPage& page, std::span<const CPS> stream, StyleFields fields);

}  // namespace zelk::style
