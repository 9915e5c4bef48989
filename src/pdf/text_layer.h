// Makes the letters and tags of a page from its glyphs and its share of the structure tree.
#pragma once

#include <map>
#include <span>
#include <vector>

#include "host/page/pdf_info.h"
#include "pdf/glyph.h"
#include "pdf/structure_tree.h"

namespace zelk::pdf {

// Drops the glyphs that leave no trace in the picture: white on white, or under a black bar.
void drop_unseen_glyphs(std::vector<Glyph>& glyphs, const CImage& picture);

IMG_ROTATE prevailing_turn(std::span<const Glyph> glyphs);

// Letters, text areas and, where they account for all the text, tags. `marked_areas` is what the images and paths of
// each mark cover.
PdfContent text_layer(std::span<const Glyph> glyphs, std::span<const TaggedContent> structure,
                      const std::map<Mark, tagRECT>& marked_areas);

}  // namespace zelk::pdf
