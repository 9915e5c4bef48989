// Guards data files whose own format has no room for a checksum. A trailer follows the contents: the mark "ZELKSUM1"
// and their checksum (32 bits).
#pragma once

#include <cstdint>
#include <vector>

#include "host/base/data_file.h"

namespace zelk {

std::vector<std::uint8_t> with_checksum_trailer(ByteSpan contents);

// The file without its trailer, or all of it when it has none. Contents that fail their checksum come back empty,
// which no format accepts.
ByteSpan checked_contents(ByteSpan file);

}  // namespace zelk
