// The way back: a page from layers that were stored as image files.
#pragma once

#include <memory>

#include "engine/run/mrc_layers.h"
#include "host/page/page.h"
#include "host/services/errors.h"

namespace zelk {

// The list has a layer at least. The page's picture is the first layer with the others pasted on; its bilevel image
// is the first layer, with the places of the others thresholded. `page` is set only on success.
RECERR load_mrc_mem_layers(const MrcMemLayerList& list, std::unique_ptr<CPage>& page);

}  // namespace zelk
