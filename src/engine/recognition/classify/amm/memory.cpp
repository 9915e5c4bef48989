/*
 * Keeps a list of records for each placement, and a table that leads from a class's index straight
 * to its records. find_record only looks, while record_for adds the class and its record when they
 * are new.
 */
#include "engine/recognition/classify/amm/memory.h"

namespace zelk {

AmmMemory amm_memory;

void AmmMemory::forget() {
  tree.reset();
  // Goes before the classes, because each record refers to its label there.
  for (MM_ACHAR_LIST& list : records_) list.clear();
  class_table_ = {};
  classes.clear();
  mm_reset_serials();
}

void AmmMemory::unlink_prototypes() {
  tree.reset();
  for (MM_PROTO* prototype : prototypes(Placement::baseline)) {
    prototype->neighbour.prototype = prototype->sibling.prototype = nullptr;
  }
}

int AmmMemory::class_of(std::u16string_view text) {
  // The index is set up when it is first needed.
  if (classes.capacity() == 0) classes.setup(max_classes);
  return classes.ch_to_index(text);
}

MM_ACHAR* AmmMemory::find_record(std::u16string_view text, Placement placement) const {
  const int index = classes.find(text);
  return index < 0 ? nullptr : class_table_[index][static_cast<int>(placement)];
}

MM_ACHAR* AmmMemory::record_for(std::u16string_view text, Placement placement) {
  const int index = class_of(text);
  if (index < 0) return nullptr;
  MM_ACHAR*& record = class_table_[index][static_cast<int>(placement)];
  if (!record) record = records(placement).emplace_back(*classes.index_to_ch(index), index, placement);
  return record;
}

std::vector<MM_PROTO*> AmmMemory::prototypes(Placement placement) {
  std::vector<MM_PROTO*> all;
  for (MM_ACHAR& record : records(placement)) {
    for (MM_PROTO& prototype : record.prototypes) all.push_back(&prototype);
  }
  return all;
}

}  // namespace zelk
