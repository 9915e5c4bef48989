// Progress reports, the page's name, and its languages in the host's and the language pack's numbering.

#include "engine/run/global_info.h"

#include <algorithm>
#include <utility>

#include "host/base/threshold.h"
#include "host/page/page.h"
#include "host/services/engine_lock.h"
#include "host/services/files.h"

namespace zelk {
namespace {

INT_THRESHOLD trv_vie_disables_eng{"trv_vie_disables_eng", 0};  // Vietnamese is not read together with English

// 100 would tell the caller that the page is done.
constexpr int max_reported_percent = 99;

// Host languages, by number, that are all read with one language of the language pack.
struct LanguageRange {
  int first;
  int last;
  int ravlin_language;
};

// For a language that no range covers. host_languages has Portuguese at this number, so going
// there and back turns such a language into Portuguese.
constexpr int other_ravlin_language = 12;
// The ranges do not overlap, so the first hit is the only one.
constexpr LanguageRange ravlin_languages[] = {
    {0, 0, 0},    {1, 1, 2},   {2, 2, 1},   {3, 3, 6},    {4, 4, 9},     {5, 5, 8},    {6, 6, 13},
    {7, 8, 10},   {10, 10, 4}, {13, 13, 5}, {28, 28, 4},  {30, 36, 0},   {39, 39, 6},  {41, 41, 4},
    {45, 45, 15}, {49, 49, 5}, {52, 52, 0}, {56, 57, 0},  {61, 61, 0},   {71, 71, 0},  {73, 73, 1},
    {87, 87, 0},  {88, 88, 1}, {91, 91, 0}, {98, 101, 9}, {113, 113, 0}, {119, 125, 0}};

// By the language pack's number.
constexpr LANGUAGES host_languages[] = {
    LANGUAGES::english,   LANGUAGES::french,  LANGUAGES::german,     LANGUAGES::english, LANGUAGES::spanish,
    LANGUAGES::italian,   LANGUAGES::dutch,   LANGUAGES::french,     LANGUAGES::swedish, LANGUAGES::norwegian,
    LANGUAGES::danish,    LANGUAGES::russian, LANGUAGES::portuguese, LANGUAGES::finnish, LANGUAGES::catalan,
    LANGUAGES::brazilian, LANGUAGES::serbian, LANGUAGES::bulgarian};

// Whatever is neither Greek nor Cyrillic counts as Latin.
LanguageScript script_of(LANGUAGES language) {
  if (language == LANGUAGES::greek) return LanguageScript::greek;
  return is_cyrillic(language) ? LanguageScript::cyrillic : LanguageScript::latin;
}

}  // namespace

void GlobalInfo::tarvo_progress(int percent) {
  if (!g_pCallBack) return;
  const ProgressRecord record{ProgressKind::recognition, std::min(percent, max_reported_percent)};
  const CallBackScope scope;
  // This only records the request and returns; the work stops when a loop next tests `cancel`.
  if (const int answer = g_pCallBack(&record, g_pUserData)) request_cancel(static_cast<RECERR>(answer));
}

bool GlobalInfo::inherit_langs() {
  LanguageSet enabled = thePage ? thePage->GetEnabledLanguages() : LanguageSet();
  // Both values are static and would otherwise keep the scripts of the page before.
  non_latin_lang = LANGUAGES::english;
  lang_type = {};
  for (LANGUAGES language : enabled.list()) {
    lang_type.set(script_of(language));
    // The Cyrillic languages after Russian count as Russian.
    if (script_of(language) != LanguageScript::latin) non_latin_lang = std::min(language, LANGUAGES::russian);
  }
  // Comes after the loop, so a page without languages gets English in `langs` while its set of
  // scripts stays empty.
  if (enabled.empty()) enabled.insert(LANGUAGES::english);

  const bool count_changed = enabled.size() != std::ssize(langs);
  if (trv_vie_disables_eng && enabled.contains(LANGUAGES::vietnamese)) enabled.erase(LANGUAGES::english);
  // The old list is kept for comparison, because a swap of one language for another leaves the
  // count the same.
  const std::vector<LANGUAGES> previous = std::exchange(langs, enabled.list());
  return count_changed || langs != previous;
}

// Number 33 falls in the range 30 to 36 and gives 0. A number outside the ranges gives 12 if
// is_language accepts it, and otherwise 0, the same answer as for English.
int GlobalInfo::lang_to_ravlin(LANGUAGES language) {
  const int number = number_of(language);
  for (const LanguageRange& range : ravlin_languages) {
    if (range.first <= number && number <= range.last) return range.ravlin_language;
  }
  return is_language(number) ? other_ravlin_language : 0;
}

// Numbers outside 0 to 17 give English. Where several host languages share a number, one stands
// for them all: 7 and 8 both become 10, which comes back as Danish.
LANGUAGES GlobalInfo::ravlin_to_lang(int ravlin_language) {
  if (ravlin_language < 0 || ravlin_language >= std::ssize(host_languages)) return LANGUAGES::english;
  return host_languages[ravlin_language];
}

void GlobalInfo::set_name(const char* path) {
  fullname = path ? path : "none";
  name = find_name(fullname);
  // Cuts the extension off by its length, which relies on find_ext answering the tail of `name`.
  // The logger compares this short name to notice a new page, so two pages that differ only in
  // folder or extension are numbered as one.
  name.resize(name.size() - find_ext(name).size());
}

}  // namespace zelk
