// Letters name their zone by its index, which the page does not keep up to date.
#include "engine/postprocess/zones/zone_letters.h"

#include <algorithm>

#include "host/page/page.h"

namespace zelk {

void delete_letters_of_zone(CPage& page, int zone) {
  const int count = static_cast<int>(std::ranges::remove(page.GetText(), zone, &LETTER::zone).size());
  page.GetLetters().DeleteLetters(page.GetLetters().size() - count, count);
}

bool delete_zone_with_letters(CPage& page, int zone) {
  if (!page.DeleteOCRZone(zone)) return false;
  delete_letters_of_zone(page, zone);
  for (LETTER& letter : page.GetText()) {
    if (letter.zone > zone) --letter.zone;
  }
  return true;
}

RECERR delete_empty_ocr_zone(CPage& page, int zone) {
  const bool empty = std::ranges::count(page.GetText(), zone, &LETTER::zone) == 0;
  return empty && delete_zone_with_letters(page, zone) ? RECERR::ok : RECERR::zone_conflict;
}

}  // namespace zelk
