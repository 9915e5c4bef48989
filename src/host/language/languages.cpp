/*
 * Translates between languages and their three-letter codes by one table, and lists the members of
 * a LanguageSet. Both searches take the first entry that fits, so the order of the table matters:
 * the second codes at its end are found by language_from_code, but language_code does not answer
 * them.
 */
#include "host/language/languages.h"

#include <algorithm>
#include <iterator>

namespace zelk {
namespace {

struct LanguageCode {
  LANGUAGES language;
  std::string_view code;
};

using enum LANGUAGES;

// A language's first entry is its proper code.
constexpr LanguageCode language_codes[] = {
    {english, "eng"},   {german, "deu"},     {french, "fra"},     {dutch, "nld"},      {norwegian, "nor"},
    {swedish, "swe"},   {finnish, "fin"},    {danish, "dan"},     {portuguese, "por"}, {spanish, "spa"},
    {catalan, "cat"},   {italian, "ita"},    {greek, "ell"},      {polish, "pol"},     {czech, "ces"},
    {hungarian, "hun"}, {turkish, "tur"},    {serbian, "srp"},    {bulgarian, "bul"},  {russian, "rus"},
    {brazilian, "pob"}, {slovak, "slk"},     {slovenian, "slv"},  {croatian, "hrv"},   {romanian, "ron"},
    {estonian, "est"},  {latvian, "lav"},    {lithuanian, "lit"}, {ukrainian, "ukr"},  {japanese, "jpn"},
    {arabic, "ara"},    {vietnamese, "vie"}, {german, "ger"},     {french, "fre"},     {dutch, "dut"},
    {greek, "gre"},     {czech, "cze"},      {slovak, "slo"},     {romanian, "rum"},
};

}  // namespace

// German has "deu" and, further down, "ger"; the search stops at "deu". A language that is not in
// the table gets an empty view.
std::string_view language_code(LANGUAGES language) {
  const auto* entry = std::ranges::find(language_codes, language, &LanguageCode::language);
  return entry == std::end(language_codes) ? std::string_view{} : entry->code;
}

// The code must match exactly, in small letters; "ENG" gives nothing.
std::optional<LANGUAGES> language_from_code(std::string_view code) {
  const auto* entry = std::ranges::find(language_codes, code, &LanguageCode::code);
  if (entry == std::end(language_codes)) return std::nullopt;
  return entry->language;
}

// Walks the numbers upwards, which gives the ascending order. Members without a name in the
// enumeration are listed, too.
std::vector<LANGUAGES> LanguageSet::list() const {
  std::vector<LANGUAGES> languages;
  for (int number = 0; number < language_count; ++number) {
    if (members_[number]) languages.push_back(LANGUAGES{number});
  }
  return languages;
}

}  // namespace zelk
