// From the page to the records, and the verdicts back into the page.
#include "engine/postprocess/zones/consolidation/zone_list.h"

#include "engine/postprocess/zones/zone_letters.h"

namespace zelk {
namespace {

ZoneKind kind_of(const CZone& zone) {
  if (zone.type == ZONETYPE::text) return ZoneKind::text;
  if (zone.type == ZONETYPE::table) return ZoneKind::table;
  return zone.type == ZONETYPE::graphic ? ZoneKind::graphics : ZoneKind::other;
}

}  // namespace

PconZoneList::PconZoneList(CPage& page) : page_(page) {
  for (const CZone& zone : page.ocr_zones()) add_zone(zone);
  for (const LETTER& letter : page.GetText()) {
    if (letter.zone < records_.size()) records_[letter.zone].letters.push_back(letter);
  }
}

void PconZoneList::add_zone(const CZone& zone) {
  PconZoneRec& record = records_.emplace_back();
  record.rects.assign(zone.rects().begin(), zone.rects().end());
  record.box = zone.bounds();
  for (const tagRECT& rect : zone.rects()) record.area += rect.area();
  record.kind = kind_of(zone);
  record.is_protected = zone.flags.has_any({ZoneFlag::from_user, ZoneFlag::tagged, ZoneFlag::locked});
}

void PconZoneList::apply_decisions(PageDescriptor descriptor) {
  const bool wants_graphics = descriptor.graphics != PageDescriptor::Expect::none;
  // Backwards, so that a deletion moves no zone that is still to come.
  for (int index = static_cast<int>(records_.size()) - 1; index >= 0; --index) {
    const PconZoneRec& record = records_[index];
    CZone& zone = page_.OCRZone(index);
    if (record.is_protected || record.kind == kind_of(zone)) continue;
    if (record.kind == ZoneKind::graphics && wants_graphics) {
      zone.type = ZONETYPE::graphic;
      delete_letters_of_zone(page_, index);
    } else {
      delete_zone_with_letters(page_, index);
    }
  }
}

}  // namespace zelk
