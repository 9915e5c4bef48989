// The languages that a page can enable. The numbers cross the exported interface and index the engine's tables.
#pragma once

#include <bitset>
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <string_view>
#include <vector>

namespace zelk {

// Every number below `language_count` is a language; those that can be read or are treated apart have a name.
enum class LANGUAGES : std::int32_t {
  english = 0,
  german = 1,
  french = 2,
  dutch = 3,
  norwegian = 4,
  swedish = 5,
  finnish = 6,
  danish = 7,
  portuguese = 9,
  spanish = 10,
  catalan = 11,
  italian = 13,
  greek = 15,
  polish = 16,
  czech = 17,
  slovak = 18,
  hungarian = 19,
  slovenian = 20,
  croatian = 21,
  romanian = 22,
  turkish = 24,
  estonian = 25,
  latvian = 26,
  lithuanian = 27,
  serbian = 30,
  bulgarian = 33,
  ukrainian = 35,
  russian = 36,
  brazilian = 45,
  japanese = 119,
  arabic = 124,
  vietnamese = 126,
};

inline constexpr int language_count = 127;

constexpr int number_of(LANGUAGES language) { return static_cast<int>(language); }
constexpr bool is_language(int number) { return number >= 0 && number < language_count; }
constexpr bool is_cyrillic(LANGUAGES language) { return number_of(language) >= 30 && number_of(language) <= 38; }

// The three-letter code (ISO 639, "eng", "fra"; Brazilian Portuguese is "pob"); empty for a language without a name.
std::string_view language_code(LANGUAGES language);
// Also knows the bibliographic codes ("fre", "ger").
std::optional<LANGUAGES> language_from_code(std::string_view code);

class LanguageSet {
 public:
  LanguageSet() = default;
  LanguageSet(std::initializer_list<LANGUAGES> languages) {
    for (const LANGUAGES language : languages) insert(language);
  }

  void insert(LANGUAGES language) { members_.set(number_of(language)); }
  void erase(LANGUAGES language) { members_.reset(number_of(language)); }
  bool contains(LANGUAGES language) const { return is_language(number_of(language)) && members_[number_of(language)]; }
  bool empty() const { return members_.none(); }
  int size() const { return static_cast<int>(members_.count()); }
  // The members in ascending order.
  std::vector<LANGUAGES> list() const;

  bool operator==(const LanguageSet&) const = default;

 private:
  std::bitset<language_count> members_;
};

}  // namespace zelk
