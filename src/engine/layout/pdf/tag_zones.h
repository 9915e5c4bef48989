// The layout that the structure tags of a PDF page prescribe.
#pragma once

#include <memory>

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

class PIXELS;

namespace tagged {
struct TagLayout;
}

class CPdfTagZones {
 public:
  CPdfTagZones();
  ~CPdfTagZones();

  // True when the image's page is to be laid out by its tags; otherwise the other steps do nothing.
  bool ProjectTags(PIXELS& image);
  // Adds regions to the tree for the tagged paragraphs, figures, boxes and table cells. The tree holds the page region
  // and the user zones; the projected image must still exist.
  void BuildParagraphBoxes(POLY_BASE_LIST& tree);
  // After recognition, gives the page a table zone behind the cell zones of each tagged table.
  void WriteZonesToPage();

 private:
  std::unique_ptr<tagged::TagLayout> layout_;
};

}  // namespace zelk
