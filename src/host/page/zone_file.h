// Zones as a text file, for debugging.
#pragma once

#include <span>
#include <string>

#include "host/page/zone.h"

namespace zelk {

// A line for each zone: left, top, width, height and type. False when the file cannot be written.
bool save_UNLV_zones(const std::string& path, std::span<const CZone> zones);

}  // namespace zelk
