#include "engine/postprocess/letters/page_letters.h"

namespace zelk {

const CZone* PageLetters::zone_of(int index) const {
  const int zone = (*this)[index].zone;
  return zone < page_.OCRZoneCount() ? &page_.OCRZone(zone) : nullptr;
}

bool PageLetters::in_table(int index) const {
  const CZone* zone = zone_of(index);
  return zone && zone->type == ZONETYPE::table;
}

tagRECT PageLetters::zone_rect(int index) const {
  const CZone* zone = zone_of(index);
  if (!zone) return {};
  const tagRECT box = (*this)[index].rect();
  const int holder = zone->PntInZone(box.centre_x(), box.centre_y());
  return holder >= 0 ? zone->rects()[holder] : zone->bounds();
}

LetterMeans PageLetters::neighbour_letter_means(int index) const {
  constexpr int reach = 5;
  const LETTER& letter = (*this)[index];
  LetterMeans sums{letter.size, letter.width};
  int counted = 1;
  for (const int step : {-1, 1}) {
    for (int distance = 1; distance <= reach; ++distance) {
      const LETTER* other = at(index + step * distance);
      if (!other || other->zone != letter.zone) break;
      if (other->is_space()) continue;
      sums.size += other->size;
      sums.width += other->width;
      ++counted;
    }
  }
  return {sums.size / counted, sums.width / counted};
}

}  // namespace zelk
