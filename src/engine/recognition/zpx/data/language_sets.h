// The registries through which a caller tells the ZPX engine which of its languages go together.
#pragma once

#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace zelk {

using ZPX_LANGUAGE_SET = std::vector<int>;

// A single language is its own handle; each combination gets a new one from 256 on.
int zpx_make_language_set(std::span<const int> ids);
// Null for an unknown handle.
const ZPX_LANGUAGE_SET* zpx_get_language_set(int handle);
// Every language of any set, in the order in which they came.
std::span<const int> zpx_all_languages();

struct ZpxLanguageOption {
  static constexpr int language_set = 4;  // the one kind that holds a single value; kinds 1 to 3 are lists

  int kind = 0;
  int value = 0;

  bool operator==(const ZpxLanguageOption&) const = default;
};

struct ZPX_LANGUAGE_OPTIONS {
  std::map<int, std::vector<int>> lists{{ZpxLanguageOption::language_set, {0}}};  // by kind
  int tag = 1;
};

// Answers the new options' id, or unknown_option.
int zpx_set_language_options(std::span<const ZpxLanguageOption> items, int tag = 1);
void zpx_remove_language_options(int id);
const ZPX_LANGUAGE_OPTIONS* zpx_language_options(int id);
std::vector<ZpxLanguageOption> zpx_flatten_language_options(const ZPX_LANGUAGE_OPTIONS& options);
// The set that the options with this id select, or null.
const ZPX_LANGUAGE_SET* zpx_current_languages(int options_id = 0);

// Texts that a caller keeps with the engine, by number.
int zpx_text_registry_add(std::string_view text);
int zpx_text_registry_remove(int number);
std::optional<std::string> zpx_text_registry_copy(int number);

void zpx_language_options_init();
// Empties all of these registries.
void zpx_free_language_sets();

}  // namespace zelk
