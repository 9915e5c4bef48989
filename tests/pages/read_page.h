// Takes pictures through preparation and the engine's exported entries, as the command does.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "engine/face/zelk.h"
#include "host/page/page_loader.h"
#include "tests/support/rendered_text.h"
#include "training/langpack/page_truth.h"

namespace zelk::test {

inline std::unique_ptr<CPage> load(const CImage& picture, const LanguageSet& languages = {LANGUAGES::english}) {
  // The languages are needed twice, once for preparing the picture and once on the finished page.
  std::unique_ptr<CPage> page = make_page(prepare_page(picture, {.dpi = {}, .languages = languages}));
  page->SetEnabledLanguages(languages);
  return page;
}

// Returns a copy of the image, so the result does not depend on the temporary that held it.
inline CImage bilevel_scan(const RenderedPage& printed) { return *bilevel_pixels(printed).get_cimage(); }
inline CImage grey_scan(const RenderedPage& printed) { return *grey_pixels(printed).get_cimage(); }

// The result of the first step that fails.
inline RECERR run_steps(CPage& page, ProgressCallback callback = nullptr, void* context = nullptr) {
  RECERR result = LocateTarvoZones(&page, automatic_page.bits(), 0, callback, context);
  // The callback goes to the first two steps only, so no cancel can come from it later.
  if (result == RECERR::ok) result = TarvoRecognize(&page, callback, context, nullptr, &page.GetLetters(), 0);
  if (result == RECERR::ok) result = TarvoPostProcess(0, &page, false, false, false, 0);
  if (result == RECERR::ok) result = TarvoPCON1(0, &page);
  // Runs after a failure too. Its own result is dropped, so the caller sees that of the steps.
  FreeTarvoData(&page, false);
  return result;
}

// Each line is ended by a line feed.
inline std::u16string text_of(const CPage& page) {
  std::u16string text;
  for (const LETTER& letter : page.GetText()) {
    // Drops a space that ends a line but keeps any other letter there.
    if (!letter.is_space() || !letter.ends_line()) text += letter.code;
    if (letter.ends_line()) text += u'\n';
  }
  return text;
}

inline double error_percent(std::u16string_view read, std::u16string_view truth) {
  // Needs a truth that is not empty. 3 edits against 200 characters give 1.5, and many extra
  // letters can take it past 100.
  return 100.0 * training::edit_distance(read, truth) / static_cast<double>(truth.size());
}

}  // namespace zelk::test
