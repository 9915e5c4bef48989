// Works out the new order as a list of the zones' old indices.
#include "host/page/tables/table_order.h"

#include <algorithm>
#include <numeric>

#include "host/base/sort.h"
#include "host/page/page.h"

namespace zelk {
namespace {

bool is_found_table(const CZone& zone) {
  return zone.type == ZONETYPE::table && zone.user_zone < 0 && !zone.flags.has(ZoneFlag::tagged);
}

// Each table follows the zone that was read before it.
std::vector<int> order_as_read(const CPage& page) {
  std::vector<int> order(page.OCRZoneCount());
  std::iota(order.begin(), order.end(), 0);
  int previous = -1;
  for (const LETTER& letter : page.GetText()) {
    if (letter.zone == previous || letter.zone >= page.OCRZoneCount()) continue;
    if (is_found_table(page.OCRZone(letter.zone))) {
      std::erase(order, letter.zone);
      order.insert(previous < 0 ? order.begin() : std::ranges::find(order, previous) + 1, letter.zone);
    }
    previous = letter.zone;
  }
  return order;
}

// A wide table starts further left than a centred title, and may have been read before it for that reason.
void bring_forward_zones_above(const CPage& page, int table, std::vector<int>& order) {
  const tagRECT& bounds = page.OCRZone(table).bounds();
  std::stable_partition(std::ranges::find(order, table), order.end(), [&](int index) {
    const CZone& zone = page.OCRZone(index);
    return zone.user_zone < 0 && zone.bounds().centre_y() < bounds.top && zone.bounds().h_overlap(bounds) > 0;
  });
}

}  // namespace

void move_tables_into_reading_order(CPage& page) {
  const int count = page.OCRZoneCount();
  std::vector<int> order = order_as_read(page);
  for (int index = 0; index < count; ++index) {
    if (is_found_table(page.OCRZone(index))) bring_forward_zones_above(page, index, order);
  }

  std::vector<std::uint16_t> new_index(count);
  for (int place = 0; place < count; ++place) new_index[order[place]] = static_cast<std::uint16_t>(place);
  for (LETTER& letter : page.GetText()) {
    if (letter.zone < count) letter.zone = new_index[letter.zone];
  }
  QSort(
      count, [&](int a, int b) { return new_index[a] < new_index[b]; }, [&](int a, int b) { page.SwapOCRZones(a, b); });
}

}  // namespace zelk
