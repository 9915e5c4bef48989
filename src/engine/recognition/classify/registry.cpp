// Registers the classifiers, and tells them about documents, pages and languages.
//
// A classifier is a table of functions in a slot of its own, so the engine never asks for one by type, and a slot can
// be left empty. CSEL alone is indispensable. `init` sets up all of them for a document; the page parse before it makes
// do with one (`init_backup`, `init_pdf`, `init_dummy`).

#include "engine/recognition/classify/registry.h"

#include <utility>

#include "engine/model/choice/choice_order.h"
#include "engine/model/clump/candidate.h"
#include "engine/recognition/chop/truth/ground_truth.h"
#include "engine/recognition/classify/amm/callbacks.h"
#include "engine/recognition/classify/fractions.h"
#include "engine/recognition/classify/parse_classifiers.h"
#include "engine/recognition/classify/pcc_face.h"
#include "engine/recognition/classify/zpx_face.h"
#include "engine/recognition/csel/callbacks.h"
#include "engine/run/global_info.h"
#include "host/page/letter_container.h"

namespace zelk {

CLASS_MGR class_mgr;

namespace {

using enum CLASSIFIER_NAME;

// ZPX reads for the page parse where the script is not Latin.
INT_THRESHOLD pparse_zpx_nonlatin{"pparse_zpx_nonlatin", 0};

// What `enrol` hands to a slot. Callbacks left out are null, and an entry without `init` leaves
// its slot invalid. A null switch keeps the one the slot has.
struct Registration {
  CLASSIFIER_NAME slot;
  const char* name;
  const DEBUGCLASS* enable_switch = nullptr;
  ClassifierCallbacks callbacks{};
};

constexpr Registration csel{CSEL,
                            "csel",
                            &csel_debug_control,
                            {.init = csel_init,
                             .debug = csel_debug,
                             .classify_pixels = csel_classify_pixels,
                             .classify_pixels_as = csel_classify_pixels_as,
                             .end_recog = csel_end_recog}};
constexpr Registration pcc{PCC,
                           "pcc",
                           &pcc_debug_control,
                           {.init = pcc_init,
                            .debug = pcc_debug,
                            .classify_pixels = pcc_classify_pixels,
                            .classify_pixels_as = pcc_classify_pixels_as,
                            .end_recog = pcc_end_recog}};
// There is no rating callback, so when ZPX is asked to rate a proposed choice, the candidate's
// choices stay as they were.
constexpr Registration zpx{
    ZPX,
    "zpx",
    &zpx_debug_control,
    {.init = zpx_init, .debug = zpx_debug, .classify_pixels = zpx_classify_pixels, .end_recog = zpx_end_recog}};
// The only entry with adapt_to_pixels, and so the only classifier here that learns.
constexpr Registration amm{AMM,
                           "amm",
                           &amm_debug_control,
                           {.init = amm_init,
                            .debug = amm_debug,
                            .init_classifier = amm_init_classifier,
                            .adapt_to_pixels = amm_adapt_to_pixels,
                            .classify_pixels = amm_classify_pixels,
                            .classify_pixels_as = amm_classify_pixels_as,
                            .end_recog = amm_end_recog}};
constexpr Registration pclass{
    GROUNDTRUTH,
    "pclass",
    &pclass_debug_control,
    {.init = pclass_init, .classify_pixels = pclass_classify_pixels, .end_recog = pclass_end_recog}};
// Takes the candidate by classify_grp, so no image is rendered for it.
constexpr Registration pdf{PDF,
                           "pdf",
                           &pdf_debug_control,
                           {.init = pdf_init,
                            .debug = pdf_debug,
                            .init_classifier = pdf_init_classifier,
                            .classify_grp = pdf_classify_grp,
                            .end_recog = pdf_end_recog}};
// Has a slot of its own but shares the switch of `pdf`, so switching that off silences both.
constexpr Registration dummy{ARABIC,
                             "dummy",
                             &pdf_debug_control,
                             {.init = dummy_init,
                              .debug = dummy_debug,
                              .init_classifier = dummy_init_classifier,
                              .classify_grp = dummy_classify_grp,
                              .end_recog = dummy_end_recog}};
// Overwrites the slot's callbacks with null ones, so a PCC set up earlier does not stay in force
// when tarvo_uses_pcc is off.
constexpr Registration no_pcc{PCC, "pcc"};
constexpr Registration sisits{SISITS, "sisits"};
constexpr Registration stpm{STPM, "stpm"};

// Returns the slot even if the classifier refused the set-up. Callers learn that from
// get_classifier, which then gives null.
CLASSIFIER_NAME enrol(CLASS_MGR& registry, const Registration& classifier, const char* path, int dpi,
                      CLASS_MGR::Languages languages) {
  registry.slot(classifier.slot)
      .setup(classifier.name, classifier.enable_switch, path, dpi, languages, classifier.callbacks);
  return classifier.slot;
}

// The one letter that has exactly the candidate's box, unless a letter there is in doubt.
const LETTER* trusted_letter(const LETTER_GRID& grid, const CLUMPGRP& group) {
  const LETTER* found = nullptr;
  for (const LETTER* letter : grid.overlapping_boxes(group.box, nullptr, nullptr).records) {
    // Where ZPX reads a "5" and PCC is sure of an "S", neither is trusted.
    if (letter->in_suspect_word() || (letter->code == u'5' && group.pcc_is_sure_of(u'S'))) return nullptr;
    // The first exact match is stored and the exchange yields null, so the search goes on. A
    // second match yields the first, and two letters on one box are as good as none. Letters that
    // merely overlap are passed over, though the test above can still end the search because of
    // them.
    if (letter->rect() == to_rect(group.box) && std::exchange(found, letter)) return nullptr;
  }
  return found && found->code != null_char ? found : nullptr;
}

}  // namespace

// Only CSEL decides the result; another classifier that refuses is left invalid and the document
// goes on without it. inited_ is set in either case.
bool CLASS_MGR::init(const char* path, int dpi, Languages languages) {
  for (const Registration& classifier : {csel, pdf, tarvo_uses_pcc ? pcc : no_pcc, zpx, amm, sisits, stpm, pclass}) {
    enrol(*this, classifier, path, dpi, languages);
  }
  inited_ = true;
  return slot(CSEL).is_valid();
}

CLASSIFIER_NAME CLASS_MGR::init_backup(const char* path, int dpi, Languages languages) {
  if (pparse_zpx_nonlatin && GlobalInfo::lang_isnt_latin()) return enrol(*this, zpx, path, dpi, languages);
  // A changed copy, because the table entry itself must keep its rating callback: `init` later
  // enrols the full CSEL in the same slot. Until then a request to rate a proposed choice brings
  // no answer.
  Registration without_ratings = csel;
  without_ratings.callbacks.classify_pixels_as = nullptr;
  return enrol(*this, without_ratings, path, dpi, languages);
}

// Null or empty `letters` still gives a valid classifier, which then answers each candidate with
// reject_char.
CLASSIFIER_NAME CLASS_MGR::init_pdf(const char* path, int dpi, Languages languages, const CLetterCont* letters) {
  pdf_set_letters(letters);
  return enrol(*this, pdf, path, dpi, languages);
}

CLASSIFIER_NAME CLASS_MGR::init_dummy(const char* path, int dpi, Languages languages) {
  return enrol(*this, dummy, path, dpi, languages);
}

// Names from COUNT on have no slot and are turned away before the lookup. A classifier that is
// switched off is still returned, since validity does not depend on the switch.
CLASSAPI* CLASS_MGR::get_classifier(CLASSIFIER_NAME name) {
  return name < COUNT && slot(name).is_valid() ? &slot(name) : nullptr;
}

// Runs from CSEL up to and including GROUNDTRUTH, and relies on the slots lying side by side in
// the order of the enumeration. Empty slots in between do no harm: without an `init` callback
// there is nothing to call.
std::span<CLASSAPI> CLASS_MGR::document_classifiers() { return {&slot(CSEL), &slot(GROUNDTRUTH) + 1}; }

// The debug level is passed on again here, so AMM gets the value that holds when the page begins.
void CLASS_MGR::init_page(int dpi) {
  for (CLASSAPI& classifier : document_classifiers()) classifier.new_page(dpi);
  init_debugs();
}

void CLASS_MGR::init_debugs() {
  if (CLASSAPI* classifier = get_classifier(AMM)) classifier->set_debug(amm_debug_level);
}

// Each classifier hears only of the languages, with the other news left at its defaults. For PCC a
// list that is not empty also ends its page and begins a new one, whereas init_chars and `forget`
// leave its page alone.
void CLASS_MGR::init_langs(Languages languages) {
  for (CLASSAPI& classifier : document_classifiers()) classifier.set_langs(languages);
}

void CLASS_MGR::init_chars(const char16_t* characters) {
  for (CLASSAPI& classifier : document_classifiers()) classifier.set_chars(characters);
}

void CLASS_MGR::forget() {
  for (CLASSAPI& classifier : document_classifiers()) classifier.forget();
}

void CLASS_MGR::forget_csel() { slot(CSEL).forget(); }

// Ends AMM alone, and only if its switch is above 0. The slot stays set up for the next document,
// and the other classifiers run on until `shutdown`.
void CLASS_MGR::end_doc() {
  if (slot(AMM).is_on()) slot(AMM).end();
}

// Also empties the grid of PDF letters through end_recog. The slot needs init_pdf or `init` before
// it can read again.
void CLASS_MGR::shutdown_pdf() { slot(PDF).shutdown(); }

// Closes a classifier that init_backup or init_pdf set up as well, since they use the same slots
// as `init`.
void CLASS_MGR::shutdown() {
  for (CLASSAPI& classifier : document_classifiers()) classifier.shutdown();
  inited_ = false;
}

// These letters have a grid of their own, so ending the PDF classifier, which empties the other
// one, does not touch them.
void CLASS_MGR::set_zpx_letters(const CLetterCont* letters) {
  if (!letters || letters->empty()) return zpx_letters_.clear();
  zpx_letters_.init(letters->GetText());
}

// Adds the letter found on the candidate's box as a ZPX choice of distance 0, without asking ZPX
// itself. It only joins an existing reading: a candidate without a top choice, or with a reject on
// top, is left alone. True means that a choice was added; on false the candidate is unchanged.
bool CLASS_MGR::zpx_grid_classify(CLUMPGRP& group) const {
  if (!zpx_letters_.non_empty() || !group.top_choice || group.top_choice->is_reject()) return false;
  const LETTER* letter = trusted_letter(zpx_letters_, group);
  if (!letter) return false;
  // A letter ½ enters as the three characters "1/2", while an A enters as it is.
  auto choice = std::make_unique<CLASS_CH>(ZPX, 0, with_fraction_spelt_out(letter->code));
  choice->rank = 0;
  choice->set_subline_flag(group);
  insert_choice_into_poset2(std::move(choice), group.choices);
  return true;
}

}  // namespace zelk
