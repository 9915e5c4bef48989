// A page's MRC layers as files.
#pragma once

#include <vector>

#include "host/page/page.h"
#include "host/services/errors.h"
#include "zelk/reader.h"

namespace zelk::reader {

// The page's zones have been located, and it will not be read again. A bilevel page gives no files, and that is no
// failure.
RECERR make_layer_files(CPage& page, std::vector<LayerFile>& files);

}  // namespace zelk::reader
