// What the reader keeps for the whole process: the running engine, its settings and its languages.
#include "reader/process.h"

#include <map>
#include <utility>

#include "engine/face/zelk.h"
#include "host/base/printable.h"
#include "host/language/script_groups.h"
#include "host/language/spell_check.h"
#include "host/services/files.h"
#include "host/services/log.h"
#include "host/services/settings.h"

namespace zelk::reader {
namespace {

// Runs once per process, from take_turn and with the engine's lock held. What it sets up is not
// set up again by later turns.
void start_engine() {
  InitTarvo();
  InitRecognition();
  // The engine's defaults are for callers that know neither. Here a page is read as a person would.
  for (const char* key : {"runSetSmallcaps", "Kernel.Decomp.FindCheckboxes"}) {
    [[maybe_unused]] const SetResult result = set_value(key, "1");
  }
}

std::string listed(const LanguageSet& languages) {
  std::string list;
  for (const LANGUAGES language : languages.list()) list.append(list.empty() ? "" : ", ") += language_code(language);
  return list;
}

// Once, however many pages are then read in these languages.
void warn_of_clashing_scripts(const LanguageSet& languages) {
  // Has no lock of its own: check_languages and read_page both hold the turn when they get here.
  static LanguageSet last_checked;
  // The new set is stored whether or not it clashes. Only the latest is remembered, so reading in
  // sets A, B and then A again checks A twice.
  if (std::exchange(last_checked, languages) == languages) return;
  for (const LANGUAGES first : languages.list()) {
    for (const LANGUAGES second : languages.list()) {
      // Both orders of a pair come up, so returning at the first clash keeps it to one warning.
      if (can_share_page(first, second)) continue;
      return warn(listed({first, second}) + ": Greek and Cyrillic cannot share a page, so one of them will be misread");
    }
  }
}

}  // namespace

void refuse_forked_child() {
  if (forked_at_work()) throw Error("forked while a page was being read; fork between pages, or exec another program");
}

EngineLock take_turn() {
  static std::once_flag started;
  // Must come before the lock: a forked child has only the thread that forked, so a lock held by
  // another thread would never be released there.
  refuse_forked_child();
  EngineLock turn = lock_engine();
  // Under the lock, so no other turn meets a half-started engine. Should the start throw, the flag
  // stays unset and the next turn tries again.
  std::call_once(started, start_engine);
  return turn;
}

EngineLock take_turn_between_pages() {
  EngineLock turn = take_turn();
  // An empty lock means that the call came from within a page. take_turn lets that pass, so a
  // progress function may list the settings but not change them.
  if (!turn) throw Error(describe(RECERR::busy));
  return turn;
}

LanguageSet languages_named(const std::vector<std::string>& codes) {
  if (codes.empty()) throw Error("no language given");
  LanguageSet languages;
  for (const std::string& code : codes) {
    const std::optional<LANGUAGES> language = language_from_code(code);
    if (!language) throw Error("unknown language '" + code + "'; there is " + listed(languages_with_dictionary()));
    if (!has_dictionary(*language)) {
      // A folder without any dictionary is left for the engine to complain about.
      const LanguageSet available = languages_with_dictionary();
      if (!available.empty()) throw Error("no data for '" + code + "'; there is " + listed(available));
    }
    languages.insert(*language);
  }
  // Comes after the loop, so a list that is refused neither warns nor replaces the remembered set.
  warn_of_clashing_scripts(languages);
  return languages;
}

std::string_view version() { return ZELK_VERSION; }

std::string printable(std::string_view text) { return zelk::printable(text); }

std::vector<std::string> available_languages() {
  const auto turn = take_turn();
  std::vector<std::string> codes;
  for (const LANGUAGES language : languages_with_dictionary().list()) codes.emplace_back(language_code(language));
  return codes;
}

void check_languages(const std::vector<std::string>& codes) {
  const auto turn = take_turn();
  languages_named(codes);
}

void use_data_folder(const std::string& path) {
  const auto turn = take_turn_between_pages();
  // Takes a turn within this one, so the lock must allow the same thread in twice. If it throws,
  // the old folder stays set.
  release_data();
  set_data_folder(path);
}

void set(const std::string& key, const std::string& value) {
  const auto turn = take_turn_between_pages();
  const SetResult result = set_value(key, value);
  if (result == SetResult::unknown_key) throw Error("unknown key '" + key + "'");
  if (result != SetResult::bad_value) return;
  // A bad value implies a known key, so there is a first entry to ask.
  const std::string range = THRESHOLD::find(key).front()->range_text();
  throw Error("'" + value + "' is no value for " + key + (range.empty() ? "" : ", which takes " + range));
}

std::vector<Setting> settings() {
  const auto turn = take_turn();
  std::map<std::string, const THRESHOLD*> by_key;  // a tunable that is private to its file may have a namesake
  for (const THRESHOLD* tunable : THRESHOLD::all()) {
    if (tunable->is_setting()) by_key.emplace(tunable->name(), tunable);
  }
  std::vector<Setting> list;
  for (const auto& [key, tunable] : by_key) list.push_back({key, tunable->text(), tunable->range_text()});
  return list;
}

void on_warning(void (*handler)(std::string_view message)) {
  refuse_forked_child();
  set_warning_handler(handler);
}

void release_data() {
  const auto turn = take_turn_between_pages();
  ShutdownRecognition();
  // start_engine will not run again, so the engine has to be made ready for the next page here.
  InitRecognition();
}

}  // namespace zelk::reader
