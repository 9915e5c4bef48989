/*
 * Keeps language sets, option sets and caller texts in one shared object and answers their
 * numbers. A caller turns language ids into a handle, stores that handle in an option set, and
 * gets the set back through the option set's id. The pointers that come out lead into the
 * registries themselves, so they last no longer than the entries, and the span of all languages
 * may go stale once a new language is added.
 */
#include "engine/recognition/zpx/data/language_sets.h"

#include <algorithm>

#include "engine/recognition/zpx/runtime/results.h"

namespace zelk {
namespace {

constexpr std::size_t longest_text = 257;

struct Registries {
  std::map<int, ZPX_LANGUAGE_SET> sets;
  int last_combination = 255;
  std::vector<int> languages;
  std::map<int, ZPX_LANGUAGE_OPTIONS> options;
  std::map<int, std::string> texts;
} registries;

// A new entry follows the highest one that is still there.
template <class Value>
int append(std::map<int, Value>& registry, Value value) {
  // With entries 1, 2 and 3, removing 3 makes the next number 3 again, while removing 1 still
  // gives 4.
  const int number = registry.empty() ? 1 : registry.rbegin()->first + 1;
  registry.emplace(number, std::move(value));
  return number;
}

template <class Value>
const Value* find(const std::map<int, Value>& registry, int number) {
  const auto found = registry.find(number);
  return found == registry.end() ? nullptr : &found->second;
}

}  // namespace

int zpx_make_language_set(std::span<const int> ids) {
  const ZPX_LANGUAGE_SET set = ids.empty() ? ZPX_LANGUAGE_SET{0} : ZPX_LANGUAGE_SET(ids.begin(), ids.end());
  // An empty list has become language 0, so `front()` exists. Ids are not deduplicated: {5, 5}
  // counts as a combination and takes the next handle, such as 256.
  const int handle = set.size() > 1 ? ++registries.last_combination : set.front();
  // A single language that is registered already keeps its entry, since `emplace` does not
  // overwrite.
  registries.sets.emplace(handle, set);
  for (const int id : set) {
    if (std::ranges::count(registries.languages, id) == 0) registries.languages.push_back(id);
  }
  return handle;
}

const ZPX_LANGUAGE_SET* zpx_get_language_set(int handle) { return find(registries.sets, handle); }

std::span<const int> zpx_all_languages() { return registries.languages; }

int zpx_set_language_options(std::span<const ZpxLanguageOption> items, int tag) {
  ZPX_LANGUAGE_OPTIONS options{.tag = tag};
  for (const auto& [kind, value] : items) {
    if (kind < 1 || kind > ZpxLanguageOption::language_set) return zpx_error::unknown_option;
    // The list starts out as {0}, so it is cleared before each value and the last one given wins.
    if (kind == ZpxLanguageOption::language_set) options.lists[kind].clear();
    options.lists[kind].push_back(value);
  }
  return append(registries.options, std::move(options));
}

void zpx_remove_language_options(int id) { registries.options.erase(id); }

const ZPX_LANGUAGE_OPTIONS* zpx_language_options(int id) { return find(registries.options, id); }

std::vector<ZpxLanguageOption> zpx_flatten_language_options(const ZPX_LANGUAGE_OPTIONS& options) {
  std::vector<ZpxLanguageOption> items;
  for (const int kind : {1, 3, 2, ZpxLanguageOption::language_set}) {
    if (const std::vector<int>* list = find(options.lists, kind)) {
      for (const int value : *list) items.push_back({kind, value});
    }
  }
  return items;
}

const ZPX_LANGUAGE_SET* zpx_current_languages(int options_id) {
  const ZPX_LANGUAGE_OPTIONS* options = zpx_language_options(options_id);
  // `front()` needs no check: the list for this kind starts with one value and is refilled right
  // after each clearing.
  return options ? zpx_get_language_set(options->lists.at(ZpxLanguageOption::language_set).front()) : nullptr;
}

int zpx_text_registry_add(std::string_view text) {
  return append(registries.texts, std::string(text.substr(0, std::min(text.find('\0'), longest_text))));
}

int zpx_text_registry_remove(int number) { return registries.texts.erase(number) > 0 ? 0 : zpx_error::bad_argument; }

std::optional<std::string> zpx_text_registry_copy(int number) {
  const std::string* text = find(registries.texts, number);
  return text ? std::optional(*text) : std::nullopt;
}

void zpx_language_options_init() {
  const ZpxLanguageOption script_only[] = {{ZpxLanguageOption::language_set, zpx_make_language_set({})}};
  zpx_set_language_options(script_only);
}

// This also sets the combination counter back, so the next combination is 256 again.
void zpx_free_language_sets() { registries = {}; }

}  // namespace zelk
