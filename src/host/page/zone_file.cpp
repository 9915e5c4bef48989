// Writes zones as text.
#include "host/page/zone_file.h"

#include <fstream>

namespace zelk {

bool save_UNLV_zones(const std::string& path, std::span<const CZone> zones) {
  std::ofstream file(path);
  for (const CZone& zone : zones) {
    const tagRECT& box = zone.bounds();
    file << box.left << ' ' << box.top << ' ' << box.width() << ' ' << box.height() << ' ' << zone_type_name(zone.type)
         << '\n';
  }
  return static_cast<bool>(file.flush());
}

}  // namespace zelk
