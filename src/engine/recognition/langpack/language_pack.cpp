// Loads the language pack, and follows the languages of pages and regions.

#include "engine/recognition/langpack/language_pack.h"

#include <algorithm>
#include <exception>

#include "engine/model/font/font_manager.h"
#include "engine/recognition/classify/registry.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "engine/recognition/langpack/choices/retired_choices.h"
#include "engine/recognition/langpack/chop_valuer.h"
#include "engine/recognition/langpack/class_model.h"
#include "engine/recognition/langpack/dictionary_manager.h"
#include "engine/recognition/langpack/model_file.h"
#include "engine/run/global_info.h"
#include "host/language/script_groups.h"
#include "host/language/spell_check.h"
#include "host/page/page.h"
#include "host/services/files.h"
#include "host/services/log.h"
#include "host/services/settings.h"

namespace zelk {

// Owns the global model object and carries it through a run. init_recognition reads the model,
// which stays loaded across documents; the page-parse, document, page and region calls then only
// change the language and dpi state and hand it on to class_mgr, dict_mgr and the ambiguity
// search. The calls that take a page set it first, because the language code reads
// GlobalInfo::thePage. The pparse_ members remember what the last page parse used, so that a
// document differing from it registers its classifiers again.
LANGPACK langpack;

namespace {

INT_THRESHOLD langpack_use_lpdata_file{"langpack_use_lpdata_file", 1};  // 0: the built-in copy
// A character without a class is judged like an unknown one.
INT_THRESHOLD langpack_class_fallback{"langpack_class_fallback", 1};

bool has_engine_number(LANGUAGES language) {
  // A round trip: a language has a number of its own only if that number maps back to the same
  // language. One that shares another's number, or gets a default, fails the test.
  return GlobalInfo::ravlin_to_lang(GlobalInfo::lang_to_ravlin(language)) == language;
}

}  // namespace

void LANGPACK::clear_all() {
  chop_valuer.clear();
  // Assigns to the ModelTables base alone, so the language and dpi state of the current document
  // survives.
  static_cast<ModelTables&>(*this) = {};
  CLASSIND::clear();
  loaded_ = false;
}

RECERR LANGPACK::init_recognition(CPage* page) try {
  // Comes before the test of loaded_, so that a later call still switches to its page although the
  // model is not read again.
  GlobalInfo::set_hpage(page);
  if (loaded_) return RECERR::ok;

  if (page) {
    const SettingsScope with_international{{spell_AddInternationalDict, 1}};
    ChkAddLangDicts(page->GetEnabledLanguages());
  }
  if (!read_vtdata()) {
    log_message(LogLevel::error, "The character-transition model cannot be read");
    return RECERR::language_data_unusable;
  }
  const std::string path = data_path(language_model_file_name);
  return deserialize(langpack_use_lpdata_file ? path.c_str() : nullptr) ? RECERR::ok : RECERR::language_data_unusable;
} catch (const std::exception&) {
  return RECERR::exception_caught;
}

int LANGPACK::ch_to_index(const CLASS_CH& choice) const {
  const int index = find(choice.get_str());
  // Three conditions must hold before the fallback's class is used: the string has no class, a
  // model is loaded, and the setting is on. Otherwise the result of find is returned as it is,
  // even when it has no class.
  return !has_class(index) && loaded_ && langpack_class_fallback ? find({&fallback_char, 1}) : index;
}

bool LANGPACK::set_langs() {
  const LanguageSet& enabled = GlobalInfo::thePage->GetEnabledLanguages();
  // Both tables must match. begin_page_parse replaces pparse_lang_table_ alone, so after a page
  // parse in other languages this reports a change even if the document's own set is the same.
  if (enabled == lang_table_ && enabled == pparse_lang_table_) return false;
  lang_table_ = pparse_lang_table_ = enabled;

  GlobalInfo::inherit_langs();
  const std::vector<LANGUAGES>& languages = GlobalInfo::langs;
  has_unmapped_lang_ = !std::ranges::all_of(languages, has_engine_number);
  main_lang_ = languages.empty() ? LANGUAGES::english : languages.back();
  // The last language with an engine number wins. With three languages of which only the third
  // lacks a number, the second becomes main_lang_; if none has one, the last of the list stays,
  // and an empty list gives English.
  for (const LANGUAGES language : languages) {
    if (has_engine_number(language)) main_lang_ = language;
  }
  latin_lang_ = is_latin(script_group_of(main_lang_)) ? main_lang_ : LANGUAGES::english;
  main_ravlin_lang_ = GlobalInfo::lang_to_ravlin(main_lang_);
  current_lang_ = languages.empty() ? no_language : languages.front();
  return true;
}

// False when the present registration still holds.
bool LANGPACK::register_classifiers(int dpi, bool languages_changed) {
  // The registration is kept only if the dpi equals both that of the last document and that of the
  // last page parse. A document at 300 dpi after a page parse at 200 registers again, even if the
  // previous document also had 300.
  if (dpi == doc_dpi_ && dpi == pparse_dpi_ && !languages_changed && class_mgr.is_inited()) return false;
  doc_dpi_ = dpi;
  class_mgr.init(kRecGetDataPathU8().c_str(), dpi, GlobalInfo::langs);
  return true;
}

void LANGPACK::init_doc(int dpi, CPage* page) {
  GlobalInfo::set_hpage(page);
  const bool changed = set_langs();
  const std::vector<LANGUAGES>& languages = GlobalInfo::langs;
  if (!register_classifiers(dpi, changed)) {
    // With the registration kept, what the classifiers learnt from the previous document has to be
    // dropped separately. The languages are set again only if there are several.
    class_mgr.forget();
    if (languages.size() > 1) class_mgr.init_langs(languages);
  }
  class_mgr.init_debugs();
  // The language of the previous document's last region must not carry over.
  current_lang_ = languages.empty() ? no_language : languages.front();

  dict_mgr.set_langs(languages);
  dict_mgr.init_doc(languages);
  dict_mgr.init_all();
  ambig_set_lang(main_lang_);
}

void LANGPACK::init_page(int dpi, CPage* page) {
  GlobalInfo::set_hpage(page);
  const bool changed = set_langs();
  register_classifiers(dpi, changed);
  // Unchanged languages leave the dictionaries as init_doc or an earlier page set them up.
  if (changed) dict_mgr.init_all();
}

void LANGPACK::begin_page_parse(int dpi) {
  GlobalInfo::inherit_langs();
  pparse_lang_table_ = GlobalInfo::thePage->GetEnabledLanguages();
  pparse_dpi_ = dpi;
}

CLASSIFIER_NAME LANGPACK::init_pparse(int dpi, const CLetterCont* pdf_letters, CPage* page) {
  GlobalInfo::set_hpage(page);
  begin_page_parse(dpi);
  // COUNT means that no classifier has been chosen yet. The letters of a PDF take precedence over
  // Arabic, and if the branch taken also answers COUNT, the backup classifier is set up as for any
  // other page.
  CLASSIFIER_NAME classifier = CLASSIFIER_NAME::COUNT;
  if (pdf_letters) {
    classifier = class_mgr.init_pdf(nullptr, 0, GlobalInfo::langs, pdf_letters);
  } else if (pparse_lang_table_.contains(LANGUAGES::arabic)) {
    classifier = class_mgr.init_dummy(nullptr, 0, GlobalInfo::langs);
  }
  if (classifier != CLASSIFIER_NAME::COUNT) return classifier;
  return class_mgr.init_backup(kRecGetDataPathU8().c_str(), dpi, GlobalInfo::langs);
}

CLASSIFIER_NAME LANGPACK::init_Asian_pparse(int dpi, CPage* page) {
  GlobalInfo::set_hpage(page);
  begin_page_parse(dpi);
  return CLASSIFIER_NAME::COUNT;
}

void LANGPACK::end_doc() {
  font_mgr.shutdown();
  dict_mgr.clear();
  ambig_clear();
  class_mgr.end_doc();
  release_retired_choices();
  tidyup_fastmem();
}

void LANGPACK::set_current_lang(std::optional<LANGUAGES> language) {
  if (language == current_lang_) return;
  current_lang_ = language;
  // no_language is only recorded; the classifiers and dictionaries keep their languages. The next
  // real language then differs from current_lang_ and is applied in full.
  if (language == no_language) return;
  // An empty optional selects all the languages of the page. Otherwise the span covers exactly one
  // element, the member just assigned, which is why the assignment has to come first.
  class_mgr.init_langs(language ? CLASS_MGR::Languages(&*current_lang_, 1) : GlobalInfo::langs);
  dict_mgr.init_lang(language);
  ambig_set_lang(language);
}

}  // namespace zelk
