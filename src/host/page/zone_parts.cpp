#include "host/page/zone_parts.h"

#include <cstdint>
#include <span>
#include <vector>

#include "host/page/page.h"

namespace zelk {

void part_zone(CPage& page, int index, std::size_t count, const std::function<std::size_t(const LETTER&)>& part_of) {
  std::vector<tagRECT> ink(count);
  std::size_t part = 0;
  LETTER* before = nullptr;
  for (LETTER& letter : page.GetText()) {
    if (letter.zone != index) continue;
    if (!letter.is_space()) {
      const std::size_t next = part_of(letter);
      if (before && before->is_space() && next != part) before->ends.set(LetterEnd::line);
      part = next;
      ink[part] |= letter.rect();
    }
    if (part > 0) letter.zone = static_cast<std::uint16_t>(page.OCRZoneCount() + part - 1);
    before = &letter;
  }
  std::vector<CZone> parts(count, page.OCRZone(index));
  for (std::size_t i = 0; i < count; ++i) parts[i].SetRects({&ink[i], 1});
  page.OCRZone(index) = parts.front();
  for (CZone& zone : std::span(parts).subspan(1)) page.InsertOCRZone(-1, std::move(zone));
}

}  // namespace zelk
