// Reads a page of columns with the engine.
#pragma once

#include "training/columns/practice_columns.h"
#include "training/columns/samples.h"

namespace zelk::training {

// Throws when the engine fails on the page.
ColumnsSample sample_of(const ColumnsPage& page, std::uint64_t seed);

}  // namespace zelk::training
