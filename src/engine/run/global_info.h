// What the whole engine knows about the current run and page. One page runs at a time in a process.

#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <vector>

#include "engine/run/progress.h"
#include "host/base/box.h"
#include "host/base/flags.h"
#include "host/base/threshold.h"
#include "host/language/languages.h"
#include "host/services/errors.h"

namespace zelk {

class CPage;

enum class LanguageScript { latin = 0, greek = 1, cyrillic = 2 };

class GlobalInfo {
 public:
  GlobalInfo() = delete;

  // Some traces and debug pictures show only what lies in this box of the prepared image.
  static inline Tunable<I2BOX> area_of_interest{"area_of_interest", {}};

  // Long loops test `cancel` between steps and then answer `cancelRC`, which is never reset.
  static inline std::atomic<bool> cancel = false;
  static inline std::atomic<RECERR> cancelRC = RECERR::ok;
  // Any thread may ask for the stop.
  static void request_cancel(RECERR code) {
    cancelRC = code;
    cancel = true;
  }

  // The recognition run's progress in percent, and its callback (null outside the run).
  static inline int progress = 0;
  static inline ProgressCallback g_pCallBack = nullptr;
  static inline void* g_pUserData = nullptr;
  // Reports to the callback, whose non-zero answer cancels the run. Leaves `progress` alone.
  static void tarvo_progress(int percent);

  static inline CPage* thePage = nullptr;
  static void set_hpage(CPage* page) { thePage = page; }

  // The enabled languages in ascending order; English when the page has none.
  static inline std::vector<LANGUAGES> langs;
  // Takes the languages from `thePage`; true when they changed.
  static bool inherit_langs();
  static bool lang_isnt_latin() { return lang_type.has_any({LanguageScript::greek, LanguageScript::cyrillic}); }
  // The last such language; English when there is none.
  static LANGUAGES nonlatin_lang() { return non_latin_lang; }
  static Flags<LanguageScript> language_type() { return lang_type; }

  // To and from the language pack's own numbers, 0 to 17. Not each other's inverse.
  static int lang_to_ravlin(LANGUAGES language);
  static LANGUAGES ravlin_to_lang(int ravlin_language);

  // A null path gives "none".
  static void set_name(const char* path);
  // The page's file name without folder and extension.
  static const std::string& get_name() { return name; }
  static const std::string& get_full_name() { return fullname; }

 private:
  static inline LANGUAGES non_latin_lang = LANGUAGES::english;
  static inline Flags<LanguageScript> lang_type;
  static inline std::string name;
  static inline std::string fullname;
};

}  // namespace zelk
