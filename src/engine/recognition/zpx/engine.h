// The life cycle of the ZPX engine: start, load (see data/), prepare, classify (see passes/), stop. Loading is refused
// once the engine is prepared, so other languages need another start. Results are 0 or a zpx_error.
#pragma once

#include <span>

#include "engine/recognition/zpx/runtime/engine_state.h"
#include "engine/recognition/zpx/runtime/memory_pools.h"

namespace zelk {

int zpx_engine_start(std::span<const ZPX_OPTION_ITEM> settings);
int zpx_engine_stop();

void zpx_set_resolution(int dpi);
// The normal mode turns into that for low resolution where the page has one.
void zpx_prepare_recognition(int mode);
int zpx_begin_recognition();
void zpx_end_recognition();

// Forgets the script and the languages, so that others can be loaded.
int zpx_clear_languages();
// Also forgets the character sets and the language sets.
void zpx_unload_languages();

// The items are the settings for the memory limit and the low-memory threshold.
int zpx_set_memory_limits(std::span<const ZPX_OPTION_ITEM> items);
int zpx_get_memory_limits(std::span<ZPX_OPTION_ITEM> items);
int zpx_get_memory_stats(ZpxMemoryStats& stats);
inline int zpx_memory_check() { return zpx_check_api_state(ZpxOperation::inspect_memory); }

}  // namespace zelk
