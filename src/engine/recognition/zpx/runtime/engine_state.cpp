/*
 * Keeps three option tables, for settings, recognition options and state values, and decides when
 * the engine's operations are allowed. The state flags are themselves one integer in the state
 * table, so setting a flag goes through the same update as a counter or a maximum. Operations are
 * tested against a table of forbidden and required flags, while single options carry their own
 * forbidden flags, which are tested against the state that a write passes in.
 */
#include "engine/recognition/zpx/runtime/engine_state.h"

#include <algorithm>

#include "engine/recognition/zpx/runtime/results.h"

namespace zelk {
namespace {

using enum ZpxStateFlag;

constexpr int lowest_normal_dpi = 230;
constexpr int counters[] = {2, 3, 4, 5, 28, 29, 31};

// The third column forbids: a write that passes limits_open is refused here, whereas the operation
// set_memory_limits needs that flag.
constexpr ZPX_OPTION_DEF setting_table[] = {
    {zpx_setting::memory_limit, 150 << 20, limits_open},
    {zpx_setting::low_memory_threshold, 50 << 10, limits_open},
    {3, 60000, limits_open},
    {4, 3200, limits_open},
    {zpx_setting::client, 1, limits_open},
    {zpx_setting::buffer_mode, 0, limits_open},
};

std::vector<ZPX_OPTION_DEF> recognition_table() {
  constexpr int option_count = 71;
  constexpr int first_text = 44;
  constexpr int last_text = 63;
  constexpr ZPX_OPTION_DEF with_defaults[] = {
      {zpx_option::recognition_mode, 2, {prepared, locked}},
      {zpx_option::verify, 1, {prepared, locked}},
      // clang-format off
      {1, 5}, {2, 72}, {3, 1, locked}, {4, 1, locked}, {5, 32, locked}, {7, 55}, {8, 109}, {11, 999}, {13, 999},
      {15, -30000}, {18, 1}, {22, 1}, {23, 1}, {25, 102}, {26, 1}, {33, 100}, {34, 1000}, {35, 1}, {40, 1}, {69, 6},
      {70, 1},
      // clang-format on
  };
  std::vector<ZPX_OPTION_DEF> table;
  for (int id = 1; id <= option_count; ++id) {
    table.push_back(
        {.id = id, .type = id >= first_text && id <= last_text ? ZpxOptionType::text : ZpxOptionType::integer});
  }
  // A row replaces the plain one whole. Ids start at 1, so option 16 stands at index 15.
  for (const ZPX_OPTION_DEF& row : with_defaults) table[row.id - 1] = row;
  return table;
}

// The flags are clear until the engine starts.
std::vector<ZPX_OPTION_DEF> state_table() {
  // Ids 25 to 27 are in neither part, so they are answered as unknown.
  std::vector<ZPX_OPTION_DEF> table{{28}, {29}, {30}, {31}};
  for (int id = 1; id <= zpx_state::dictionaries_changed; ++id) {
    table.push_back({.id = id, .type = id == zpx_state::version ? ZpxOptionType::text : ZpxOptionType::integer});
  }
  return table;
}

struct OperationRule {
  ZpxOperation operation;
  ZpxStateFlags forbidden;
  ZpxStateFlags required{};
};

constexpr OperationRule zpx_api_rules[] = {
    {ZpxOperation::load_file, {halted, prepared, locked}},
    {ZpxOperation::add_user_words, halted},
    {ZpxOperation::begin_recognition, halted, prepared},
    {ZpxOperation::inspect_memory, halted, memory_inspectable},
    {ZpxOperation::stop, {}, started},
    {ZpxOperation::get_options, halted},
    {ZpxOperation::clear_languages, {halted, prepared, locked}},
    {ZpxOperation::set_memory_limits, halted, limits_open},
    {ZpxOperation::set_options, halted},
    {ZpxOperation::start, {halted, started}},
};

int updated(int id, int old_value, int value) {
  if (value == 0) return 0;
  // A negative value clears the bits of its magnitude: 7 with -2 gives 5, and 5 with 2 gives 7.
  if (id == zpx_state::flags) return value > 0 ? old_value | value : old_value & ~-value;
  if (id == zpx_state::running_maximum) return value > 0 ? std::max(old_value, value) : 0;
  // A counter stops at 0, so 3 with -5 gives 0. An id with no rule of its own just takes the new
  // value.
  return std::ranges::count(counters, id) > 0 ? std::max(old_value + value, 0) : value;
}

}  // namespace

ZpxOptions zpx_engine_settings(setting_table);
ZpxOptions zpx_recognition_options(recognition_table());
ZpxOptions zpx_state_values(state_table());

ZpxStateFlags zpx_state_flags() { return ZpxStateFlags::from_bits(zpx_get_state_value(zpx_state::flags)); }

void zpx_set_state_flags(ZpxStateFlags flags, bool on) {
  // An empty set sends 0, which clears all the flags whatever `on` says.
  zpx_set_state_value(zpx_state::flags, (on ? 1 : -1) * static_cast<int>(flags.bits()));
}

int zpx_check_api_state(ZpxOperation operation) {
  // The result of the search is used unchecked, so each operation needs a row in the table.
  const OperationRule& rule = *std::ranges::find(zpx_api_rules, operation, &OperationRule::operation);
  const ZpxStateFlags state = zpx_state_flags();
  return !state.has_any(rule.forbidden) && state.has_all(rule.required) ? 0 : zpx_error::wrong_state;
}

int zpx_set_state_value(int id, int value) {
  if (!zpx_state_values.contains(id)) return zpx_error::unknown_option;
  // The version is text, and writing a number would empty it, so the call is ignored and still
  // answers 0.
  return id == zpx_state::version ? 0 : zpx_state_values.set_value(id, updated(id, zpx_get_state_value(id), value));
}

int zpx_get_recognition_options(std::span<ZPX_OPTION_ITEM> items) {
  if (const int error = zpx_check_api_state(ZpxOperation::get_options)) return error;
  return zpx_recognition_options.get(items);
}

void zpx_set_recognition_option(int id, int value) { zpx_recognition_options.set_value(id, value, zpx_state_flags()); }

void zpx_set_recognition_options(std::span<const ZPX_OPTION_ITEM> items) {
  // Options before the first refused one keep their new values, and the error is dropped.
  if (zpx_check_api_state(ZpxOperation::set_options) == 0) zpx_recognition_options.set(items, zpx_state_flags());
}

bool zpx_code_page_compatible(int code_page) {
  const int loaded = zpx_get_state_value(zpx_state::code_page);
  // A value below 1 counts as no code page loaded, and then any is compatible.
  return loaded < 1 || loaded == code_page;
}

bool zpx_is_low_resolution() {
  // The weaker axis decides: 300 by 200 is low.
  return std::min(zpx_environment.resolution.x, zpx_environment.resolution.y) < lowest_normal_dpi;
}

}  // namespace zelk
