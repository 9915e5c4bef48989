// The exported entries for pages that another engine has read, and this engine as the host's reader of Latin script.

#include "engine/face/zelk.h"
#include "engine/postprocess/latin_areas/second_recognition.h"
#include "host/page/recognition.h"
#include "host/services/engine_lock.h"
#include "host/services/settings.h"
#include "host/services/threads.h"

namespace zelk {
namespace {

RECERR read_page_for_host(CPage& page) {
  RECERR result = LocateTarvoZones(&page, page.GetPageDescriptor().bits(), ParseFlags().bits(), nullptr, nullptr);
  if (result == RECERR::ok)
    result = TarvoRecognize(&page, nullptr, nullptr, /*zpx_letters=*/nullptr, &page.GetLetters(), /*trade_off=*/0);
  if (result == RECERR::ok && !sts_DisableFullPostProc) {
    result = TarvoPostProcess(/*session=*/0, &page, /*text_only=*/false, /*colour_only=*/false, /*no_bullets=*/false,
                              /*zone_coordinate_mode=*/0);
  }
  FreeTarvoData(&page, /*unlock=*/false);
  return result;
}

[[maybe_unused]] const PageRecogniser recogniser_before_loading = set_page_recogniser(read_page_for_host);

}  // namespace

// The second recognition comes back in through the other entries, on the same thread.
RECERR GetLatinAreas(RECPAGESTRUCT* page, CLetterCont* letters) {
  if (!CPage::CheckHandle(page)) return RECERR::invalid_page_handle;
  if (!letters) return RECERR::bad_parameter;
  const EngineLock lock = lock_engine();
  if (!lock) return kRecSetError(RECERR::busy);
  return catch_exceptions([&] { return get_latin_areas(*page, *letters); });
}

void show_page_iterface() {}
void show_mor_iterface() {}
void show_page_close() {}

}  // namespace zelk
