/*
 * Prepares a scan and takes it through the engine's passes in order: zones, recognition,
 * post-processing. A result other than ok from one of them becomes an exception, so a caller gets
 * either a finished page or none.
 */
#include "training/pages/engine_reading.h"

#include <stdexcept>

#include "engine/face/zelk.h"
#include "host/page/page_loader.h"

namespace zelk::training {
namespace {

void require(RECERR result) {
  if (result != RECERR::ok) throw std::runtime_error(describe(result));
}

}  // namespace

void PageDeleter::operator()(CPage* page) const {
  FreeTarvoData(page, false);
  delete page;
}

EngineReading read_scan(const CImage& scan, const LanguageSet& languages) {
  PreparedPage prepared = prepare_page(scan, {.dpi = {}, .turn_upright = false, .keep_colour = false});
  EngineReading reading;
  reading.to_scan = prepared.to_input;
  // The page is handed to PageDeleter before the first pass, so a pass that throws still frees the
  // engine's data. The transform is copied before this line because prepared is moved from here.
  reading.page.reset(make_page(std::move(prepared)).release());
  CPage* page = reading.page.get();
  page->SetEnabledLanguages(languages);
  require(LocateTarvoZones(page, automatic_page.bits(), 0, nullptr, nullptr));
  require(TarvoRecognize(page, nullptr, nullptr, nullptr, &page->GetLetters(), 0));
  require(TarvoPostProcess(0, page, false, false, false, 0));
  return reading;
}

}  // namespace zelk::training
