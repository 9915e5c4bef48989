// Reduces a document's structure tree to what the engine lays pages out by: paragraphs, table cells and figures.
#pragma once

#include <PDFDoc.h>

#include <map>
#include <vector>

#include "host/page/pdf_info.h"
#include "pdf/marked_content.h"

namespace zelk::pdf {

struct TaggedContent {
  Mark mark = unmarked;
  PDFTAG tag;  // without a box
};

// For each page that has any, by its number from 1: its marked content in reading order.
std::map<int, std::vector<TaggedContent>> read_structure_tree(PDFDoc& document);

}  // namespace zelk::pdf
