// The settings and the state of the ZPX engine. There is one engine in a process, driven by one caller at a time.
#pragma once

#include <span>

#include "engine/recognition/zpx/runtime/options.h"
#include "engine/recognition/zpx/shape/char_template.h"

namespace zelk {

// The ids that mean something to the engine; the others are only stored.
namespace zpx_setting {
enum { memory_limit = 1, low_memory_threshold = 2, client = 5, buffer_mode = 6 };
}
namespace zpx_option {
enum { recognition_mode = 16, verify = 17, output_style = 26, allow_yen = 71 };
}
namespace zpx_state {
enum {
  flags = 1,
  running_maximum = 6,
  page = 14,
  running = 17,
  version = 19,
  client = 22,
  code_page = 23,
  dictionaries_changed = 24
};
}

inline constexpr int zpx_normal_mode = 1;
inline constexpr int zpx_low_resolution_mode = 3;

enum class ZpxOperation {
  load_file,
  add_user_words,
  begin_recognition,
  inspect_memory,
  stop,
  get_options,
  clear_languages,
  set_memory_limits,
  set_options,
  start,
};

// What the engine's caller knows of the page.
struct ZpxEnvironment {
  ZpxResolution resolution;
  bool vietnamese = false;
  bool arabic = false;
};
inline ZpxEnvironment zpx_environment;

extern ZpxOptions zpx_engine_settings;
extern ZpxOptions zpx_recognition_options;
extern ZpxOptions zpx_state_values;

ZpxStateFlags zpx_state_flags();
void zpx_set_state_flags(ZpxStateFlags flags, bool on = true);
// 0, or wrong_state.
int zpx_check_api_state(ZpxOperation operation);

// Flags are set by a positive value and cleared by a negative one; counters add, and the maximum rises. 0 resets each.
int zpx_set_state_value(int id, int value);
inline int zpx_get_state_value(int id) { return zpx_state_values.value(id); }
inline int zpx_get_state_values(std::span<ZPX_OPTION_ITEM> items) { return zpx_state_values.get(items); }

inline int zpx_get_engine_setting(int id) { return zpx_engine_settings.value(id); }
inline int zpx_get_recognition_option(int id) { return zpx_recognition_options.value(id); }
int zpx_get_recognition_options(std::span<ZPX_OPTION_ITEM> items);
// An option that cannot be set now keeps its value.
void zpx_set_recognition_option(int id, int value);
void zpx_set_recognition_options(std::span<const ZPX_OPTION_ITEM> items);

bool zpx_code_page_compatible(int code_page);
bool zpx_is_low_resolution();

inline bool zpx_in_low_resolution_mode() {
  return zpx_get_recognition_option(zpx_option::recognition_mode) == zpx_low_resolution_mode;
}
inline bool zpx_dictionaries_changed() { return zpx_get_state_value(zpx_state::dictionaries_changed) != 0; }

}  // namespace zelk
