// The engine's settings and data belong to the process, so its callers take turns.
#pragma once

#include <mutex>

#include "host/language/languages.h"
#include "zelk/reader.h"

namespace zelk::reader {

// Waits until no other thread uses the engine. The first turn starts the engine and gives it the reader's defaults.
[[nodiscard]] std::unique_lock<std::recursive_mutex> take_turn();

// Throws Error for a language that is unknown or has no data, and warns of two that cannot share a page.
LanguageSet languages_named(const std::vector<std::string>& codes);

}  // namespace zelk::reader
