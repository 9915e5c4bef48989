/*
 * Takes the engine from one state to the next, by setting up or releasing what each state needs
 * and then recording it in the state flags. Most entry points first ask zpx_check_api_state, and
 * return its error before they change anything; stopping is the exception. Starting builds the
 * memory pools that later steps allocate from, so language data is dropped before the pools are
 * made or destroyed. Memory limits live in an option set of their own, filled from the engine
 * settings at the start.
 */
#include "engine/recognition/zpx/engine.h"

#include "engine/recognition/zpx/data/charset_table.h"
#include "engine/recognition/zpx/data/language_sets.h"
#include "engine/recognition/zpx/data/shape_tables.h"
#include "engine/recognition/zpx/dictionary/dictionary_registry.h"
#include "engine/recognition/zpx/runtime/host_table.h"
#include "engine/recognition/zpx/runtime/results.h"
#include "engine/recognition/zpx/shape/network_chunk.h"
#include "engine/recognition/zpx/shape/template_tables.h"

namespace zelk {
namespace {

using enum ZpxStateFlag;

constexpr std::size_t working_reserve = 60000;
// State values that zpx_prepare_recognition sets to 0, so that nothing of the page before carries
// over.
constexpr int per_page_values[] = {2, 3, 4, 5, 31, zpx_state::running_maximum, zpx_state::page};

constexpr ZPX_OPTION_DEF memory_limit_table[] = {{zpx_setting::memory_limit}, {zpx_setting::low_memory_threshold}};
ZpxOptions zpx_memory_limits(memory_limit_table);

int set_up_memory() {
  for (const ZPX_OPTION_DEF& row : memory_limit_table) {
    zpx_memory_limits.set_value(row.id, zpx_get_engine_setting(row.id));
  }
  const int limit = zpx_get_engine_setting(zpx_setting::memory_limit);
  if (const int error = zpx_pools_init(limit, zpx_get_engine_setting(zpx_setting::low_memory_threshold))) return error;
  // The reserve is tried only once the heap is there; failure of either is reported as
  // out_of_memory.
  return zpx_heap_init() == 0 && zpx_reserve(working_reserve) ? 0 : zpx_error::out_of_memory;
}

void zpx_unload_language_data() {
  zpx_unload_dictionaries();
  zpx_free_template_tables();
  zpx_free_shape_tables();
  zpx_free_net_chunk();
}

}  // namespace

int zpx_engine_start(std::span<const ZPX_OPTION_ITEM> settings) {
  if (const int error = zpx_check_api_state(ZpxOperation::start)) return error;
  zpx_unload_languages();
  // Without the reset, settings that the caller leaves out would keep their values from an earlier
  // run.
  zpx_engine_settings.reset();
  zpx_state_values.reset();
  if (const int error = zpx_engine_settings.set(settings, {})) return error;
  if (const int error = set_up_memory()) return error;
  zpx_language_options_init();
  zpx_recognition_options.reset();
  const ZpxAllocators pools{zpx_alloc, zpx_alloc_zeroed, zpx_realloc_block, zpx_free_block};
  zpx_host_table = zpx_host_table_fill(pools, pools);

  const ZPX_OPTION_ITEM first_state[] = {
      {.id = zpx_state::version, .text = "ZPX1.0"},
      {zpx_state::running, 1},
      {zpx_state::client, zpx_get_engine_setting(zpx_setting::client)},
  };
  zpx_state_values.set(first_state, {});
  // Comes last, so that a start that fails on the way does not count as started.
  zpx_set_state_flags(started);
  return 0;
}

int zpx_engine_stop() {
  // The result is only kept for the caller: everything is released even when the state check
  // fails.
  const int result = zpx_check_api_state(ZpxOperation::stop);
  zpx_unload_languages();
  zpx_pools_destroy(zpx_all_pools);
  zpx_heap_release();
  zpx_host_table.reset();
  zpx_set_state_value(zpx_state::flags, 0);
  return result;
}

void zpx_set_resolution(int dpi) { zpx_environment.resolution = {dpi, dpi}; }

void zpx_prepare_recognition(int mode) {
  // The normal mode on an ordinary page leaves the option as it is. On a low-resolution page it
  // becomes zpx_low_resolution_mode, while any other mode is set as given, whatever the
  // resolution.
  if (mode != zpx_normal_mode || zpx_is_low_resolution()) {
    zpx_set_recognition_option(zpx_option::recognition_mode, mode == zpx_normal_mode ? zpx_low_resolution_mode : mode);
  }
  zpx_derive_language_tables(true);
  zpx_set_state_flags(prepared);
  for (const int id : per_page_values) zpx_set_state_value(id, 0);
}

int zpx_begin_recognition() {
  if (const int error = zpx_check_api_state(ZpxOperation::begin_recognition)) return error;
  zpx_set_state_flags(recognising);
  zpx_set_state_flags({in_line, in_word}, false);
  return 0;
}

void zpx_end_recognition() {
  // Pointers into this class of pool are dead from here on. The flags started and script_loaded
  // stay set, and the language data stays loaded.
  zpx_pools_free_all(ZpxPoolClass::per_recognition);
  zpx_set_state_flags({recognising, prepared, locked, in_line, in_word}, false);
}

int zpx_clear_languages() {
  if (const int error = zpx_check_api_state(ZpxOperation::clear_languages)) return error;
  zpx_unload_language_data();
  zpx_set_state_value(zpx_state::code_page, 0);
  zpx_set_state_flags(script_loaded, false);
  return 0;
}

// Checks no state and leaves the state values alone; starting and stopping reset those themselves.
void zpx_unload_languages() {
  zpx_unload_language_data();
  zpx_free_language_sets();
  zpx_free_charset_table();
}

int zpx_set_memory_limits(std::span<const ZPX_OPTION_ITEM> items) {
  if (const int error = zpx_check_api_state(ZpxOperation::set_memory_limits)) return error;
  if (const int error = zpx_memory_limits.set(items, {})) return error;
  // Both values are passed on, so a limit that the items leave out keeps its earlier value.
  return zpx_limit_memory(zpx_memory_limits.value(zpx_setting::memory_limit),
                          zpx_memory_limits.value(zpx_setting::low_memory_threshold));
}

int zpx_get_memory_limits(std::span<ZPX_OPTION_ITEM> items) {
  if (const int error = zpx_check_api_state(ZpxOperation::get_options)) return error;
  return zpx_memory_limits.get(items);
}

int zpx_get_memory_stats(ZpxMemoryStats& stats) {
  const int result = zpx_memory_check();
  // On an error the caller gets default statistics instead of whatever stats held before.
  stats = result == 0 ? zpx_memory_stats() : ZpxMemoryStats{};
  return result;
}

}  // namespace zelk
