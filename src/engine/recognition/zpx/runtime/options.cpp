/*
 * Stores options in a vector indexed by id. Ids that the table skips keep a definition with the id
 * 0, which contains() rejects. A write tests the option's forbidden flags and then touches only
 * the field that its type names.
 */
#include "engine/recognition/zpx/runtime/options.h"

#include <algorithm>

#include "engine/recognition/zpx/runtime/results.h"

namespace zelk {

ZpxOptions::ZpxOptions(std::span<const ZPX_OPTION_DEF> table)
    : options_(std::ranges::max(table, {}, &ZPX_OPTION_DEF::id).id + 1) {
  for (const ZPX_OPTION_DEF& definition : table) options_[definition.id].definition = definition;
  reset();
}

void ZpxOptions::reset() {
  for (auto& [definition, current] : options_) current = {definition.id, definition.default_value};
}

int ZpxOptions::set(std::span<const ZPX_OPTION_ITEM> items, ZpxStateFlags state) {
  for (const ZPX_OPTION_ITEM& item : items) {
    if (item.id == 0) continue;
    if (!contains(item.id)) return zpx_error::unknown_option;
    auto& [definition, current] = options_[item.id];
    // Items before this one stay written.
    if (state.has_any(definition.forbidden)) return zpx_error::wrong_state;
    if (definition.type == ZpxOptionType::integer) current.value = item.value;
    if (definition.type == ZpxOptionType::text) current.text = item.text;
    if (definition.type == ZpxOptionType::object) current.object = item.object;
  }
  return 0;
}

int ZpxOptions::get(std::span<ZPX_OPTION_ITEM> items) const {
  for (ZPX_OPTION_ITEM& item : items) {
    if (item.id == 0) continue;
    if (!contains(item.id)) return zpx_error::unknown_option;
    item = options_[item.id].current;
  }
  return 0;
}

int ZpxOptions::set_value(int id, int value, ZpxStateFlags state) {
  // The item's text is empty, so on a text option this clears the text.
  const ZPX_OPTION_ITEM item{id, value};
  return set({&item, 1}, state);
}

int ZpxOptions::set_default(int id, int value) {
  if (!contains(id)) return zpx_error::unknown_option;
  // The current value stays until reset() is called.
  options_[id].definition.default_value = value;
  return 0;
}

}  // namespace zelk
