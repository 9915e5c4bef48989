// The zones of a page with their letters, for judging whether they really hold text.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "host/page/page.h"

namespace zelk {

enum class ZoneKind { text, table, graphics, noise, other };

struct PconZoneRec {
  std::vector<tagRECT> rects;
  tagRECT box;
  std::int64_t area = 0;  // of the rectangles
  std::vector<LETTER> letters;
  ZoneKind kind = ZoneKind::other;  // the judges change it
  bool is_protected = false;        // whatever they say, the page keeps it as it is
};

class PconZoneList {
 public:
  // Record i describes zone i.
  explicit PconZoneList(CPage& page);

  const CPage& page() const { return page_; }
  std::span<PconZoneRec> records() { return records_; }
  std::span<const PconZoneRec> records() const { return records_; }

  // Deletes the zones judged noise, and the letters of those judged graphics. The records are void afterwards.
  void apply_decisions(PageDescriptor descriptor);

 private:
  void add_zone(const CZone& zone);

  CPage& page_;
  std::vector<PconZoneRec> records_;
};

}  // namespace zelk
