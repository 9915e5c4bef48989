// What the steps of one MRC separation hand on to each other.
#pragma once

#include <memory>
#include <vector>

#include "engine/colour/mrc/page_layer.h"
#include "engine/face/page_engine.h"

namespace zelk {

class MrcClass : public EngineData {
 public:
  // Takes the three methods from the settings.
  MrcClass();

  // Whether the page's zones say where its text is, so that it need not be parsed.
  bool has_zones_of(const CPage& page) const;
  bool zone_mode(const CPage& page) const { return has_zones_of(page) && !engineDataTaken; }

  int fgMethod;
  int bgMethod;
  int selectorMethod;
  bool multiSelector = true;
  bool bigSelector = false;
  bool engineDataTaken = false;  // zone location left its parse in the page for the layers

  // Of the preprocessed image.
  ImageSize pageSize;
  int pageRes = 0;
  int selectorBaseRes = 0;  // what the selector's sub-sampling starts from

  CImage selectorImage;
  CImage bwImage;        // the bilevel page before it was resampled
  CImage leftoverImage;  // the ink that the selector leaves out; may be empty
  // The outlines that the selector was drawn from. Those of a page parse are shared with its engine object.
  std::shared_ptr<PageRegions> regions = std::make_shared<PageRegions>();
  std::vector<tagRECT> colourMapList;

  std::vector<PageLayer> layers;  // from the bottom up
};

}  // namespace zelk
