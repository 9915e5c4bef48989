// The model of which characters follow each other in words.
#pragma once

namespace zelk {

// Loads the model, once; false when its file is missing or damaged.
[[nodiscard]] bool read_vtdata();

}  // namespace zelk
