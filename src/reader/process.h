// The engine's settings and data belong to the process, so its callers take turns.
#pragma once

#include "host/language/languages.h"
#include "host/services/engine_lock.h"
#include "zelk/reader.h"

namespace zelk::reader {

// Waits until no other thread uses the engine. The first turn starts the engine and gives it the reader's defaults.
[[nodiscard]] EngineLock take_turn();
// The same, for what would upset a page that is being read. Throws Error when the caller's progress function asks.
[[nodiscard]] EngineLock take_turn_between_pages();

// Throws Error in a child that was forked at work, as do the two above.
void refuse_forked_child();

// Throws Error for a language that is unknown or has no data, and warns of two that cannot share a page.
LanguageSet languages_named(const std::vector<std::string>& codes);

}  // namespace zelk::reader
