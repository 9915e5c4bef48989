// The exported entry for a host that knows where a table is.
#include "engine/face/zelk.h"
#include "host/page/page_lines.h"
#include "host/page/tables/ruled/table_finder.h"
#include "host/services/engine_lock.h"
#include "host/services/threads.h"

namespace zelk {
namespace {

RECERR parse_first_user_zone(CPage& page) {
  if (page.UserZoneCount() == 0) return RECERR::ok;
  CZone zone = page.UserZone(0);
  zone.user_zone = 0;
  const tagRECT area = page.TransOcr2Pre(zone.bounds());
  // The table takes the letters that lie in it. The others stay with their zones, which all move up by one.
  for (LETTER& letter : page.GetText()) {
    const bool in_table = zone.PntInZone(letter.rect().centre_x(), letter.rect().centre_y()) >= 0;
    letter.zone = in_table ? 0 : letter.zone + 1;
  }
  page.InsertOCRZone(0, std::move(zone));

  page.DeleteLine(-1);
  DecompSearchLines(page, &area);
  const RECERR result = TableParse(page, false);
  if (result == RECERR::ok) SortLettersByCells(page);
  return result;
}

}  // namespace

RECERR ParseTable(RECPAGESTRUCT* page) {
  const EngineLock lock = lock_engine();
  if (!lock) return kRecSetError(RECERR::busy);
  if (!CPage::CheckHandle(page)) return RECERR::invalid_page_handle;
  return catch_exceptions([&] { return parse_first_user_zone(*page); });
}

}  // namespace zelk
