/*
 * Sets stored values by key, and keeps a list of overrides for each thread that a Setting consults
 * whenever it is read. A SettingsScope appends its entries and later cuts the list back to its
 * former length, so scopes must end on their own thread, in reverse order. The stored values stay
 * as they are.
 */
#include "host/services/settings.h"

#include <cmath>

namespace zelk {
namespace {

thread_local std::vector<SettingsScope::Override> thread_overrides;

// The largest number for a tunable without a range. It turns any rule off, and the readers, who multiply it with
// resolutions and sizes, do not overflow.
constexpr double max_number = 1'000'000;

// 1000000 passes and -1000001 does not. Text that is no number passes here and is left to
// set_from_text, as are tunables with a range.
bool is_too_large(const THRESHOLD& tunable, std::string_view text) {
  const bool is_text = dynamic_cast<const Tunable<std::string>*>(&tunable) != nullptr;
  double number = 0;
  return !is_text && tunable.range_text().empty() && parse_value(text, number) && std::abs(number) > max_number;
}

}  // namespace

SetResult set_value(std::string_view key, std::string_view text) {
  std::vector<THRESHOLD*> tunables = THRESHOLD::find(key);
  std::erase_if(tunables, [](const THRESHOLD* tunable) { return !tunable->is_setting(); });
  if (tunables.empty()) return SetResult::unknown_key;
  for (THRESHOLD* tunable : tunables) {
    if (is_too_large(*tunable, text) || !tunable->set_from_text(text)) return SetResult::bad_value;
  }
  return SetResult::done;
}

SettingsScope::SettingsScope(const std::vector<Override>& overrides) : outer_count_(thread_overrides.size()) {
  thread_overrides.insert(thread_overrides.end(), overrides.begin(), overrides.end());
}

// Entries are popped because resize would need a default constructor, which Override lacks.
SettingsScope::~SettingsScope() {
  while (thread_overrides.size() > outer_count_) thread_overrides.pop_back();
}

const std::vector<SettingsScope::Override>& SettingsScope::current() { return thread_overrides; }

int SettingsScope::value_of(const THRESHOLD& setting, int plain_value) {
  int value = plain_value;
  // The search goes on after a match, so the innermost scope wins: 0 outside and 8 inside reads as
  // 8.
  for (const Override& entry : thread_overrides) {
    if (entry.setting == &setting) value = entry.value;
  }
  return value;
}

}  // namespace zelk
