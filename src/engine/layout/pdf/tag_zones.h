// The layout that the structure tags of a PDF page prescribe.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

class PIXELS;

class CPdfTagZones {
 public:
  // True when the image's page is to be laid out by its tags.
  bool ProjectTags(PIXELS& image);
  // Adds a region to the tree for each tagged paragraph and figure.
  void BuildParagraphBoxes(POLY_BASE_LIST& tree);
  // Gives the page zones for its tagged elements; after recognition, those of the tables.
  void WriteZonesToPage(bool after_recognition);
};

}  // namespace zelk
