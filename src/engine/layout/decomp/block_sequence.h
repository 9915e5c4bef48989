// Decomposes one block of the outline tree: a region, or a frame, box or hole with outlines inside it.
#pragma once

#include <memory>

#include "engine/layout/decomp/entry.h"
#include "engine/layout/decomp/regions/nontext_regions.h"
#include "engine/layout/records/cell_map.h"

namespace zelk {

// What all blocks of a page share.
struct DecompPage {
  const DecompRequest& request;
  const CellMap* pdf_text = nullptr;    // where the letters of the text layer lie, if the page is a PDF page with one
  POLY_BASE_ILIST* deferred = nullptr;  // if given, blocks only get their clumps and empty maps, and are listed here

  NontextOptions nontext_options() const;
};

// The blocks nested in it come first. A block that is no region yet but has something to decompose hands its children
// to a new region, which is returned for the caller to put in its place; otherwise the answer is null. Siblings that
// lie inside a frame move into it.
std::unique_ptr<POLY_REGN> decomp_inside_block(POLY_BASE& block, const DecompPage& page);

// The same for the member of a list at `it`, which is deleted if a region takes its place. `it` stays on that place.
void decomp_in_place(POLY_BASE_IT& it, const DecompPage& page);

}  // namespace zelk
